import { defineConfig } from 'vitest/config'

const RULES = 'src/shared/rules/**/*.test.ts'

// The rules must not depend on where a person sits; a zone with clock changes shows when they do.
process.env.TZ = 'America/New_York'

export default defineConfig({
  test: {
    // They start in half the time of processes.
    pool: 'threads',
    setupFiles: ['tests/moment.ts', 'tests/own-socket.ts'],
    // Many files open a database of their own, and a busy machine takes several times as long as a quiet one.
    maxWorkers: process.env.WORKERS ? Number(process.env.WORKERS) : undefined,
    testTimeout: 120_000,
    hookTimeout: 120_000,
    projects: [
      // They only calculate, and beginning anew for each file takes ten times as long as its tests.
      { extends: true, test: { name: 'rules', include: [RULES], isolate: false } },
      {
        extends: true,
        test: {
          name: 'others',
          include: ['src/**/*.test.ts', 'backend/**/*.test.ts', 'scripts/**/*.test.ts'],
          exclude: [RULES],
        },
      },
    ],
  },
})
