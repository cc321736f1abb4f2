import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'
import { BROWSERS } from './vite.config.ts'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** The public pages of other programs load the configuration as one plain script, `/shared/config.js`. */
export default defineConfig({
  root: at('src'),
  publicDir: false,
  envDir: at('.'),
  build: {
    outDir: at('dist/shared'),
    emptyOutDir: false,
    target: BROWSERS,
    lib: {
      entry: at('src/shared/platform/config.ts'),
      name: 'TovrenaConfig',
      formats: ['iife'],
      fileName: () => 'config.js',
    },
  },
})
