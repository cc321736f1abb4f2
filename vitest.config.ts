import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['src/**/*.test.ts', 'backend/**/*.test.ts', 'scripts/**/*.test.ts'],
    // The rules must not depend on where a person sits; a zone with clock changes shows when they do.
    env: { TZ: 'America/New_York' },
    setupFiles: ['tests/moment.ts', 'tests/own-socket.ts'],
    // Many files open a database of their own, and a busy machine takes several times as long as a quiet one.
    maxWorkers: process.env.WORKERS ? Number(process.env.WORKERS) : undefined,
    testTimeout: 120_000,
    hookTimeout: 120_000,
  },
})
