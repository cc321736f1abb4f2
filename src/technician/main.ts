import '../shared/platform/config.ts'
