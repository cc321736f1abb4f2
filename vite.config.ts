import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { defineConfig, type Plugin } from 'vite'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** What every page's head begins with stands once, in `src/shared/head.html`. */
const sharedHead: Plugin = {
  name: 'shared-head',
  transformIndexHtml: {
    order: 'pre',
    handler: (html) => html.replace('<!-- shared head -->', () => readFileSync(at('src/shared/head.html'), 'utf8')),
  },
}

export default defineConfig({
  root: at('src'),
  publicDir: at('public'),
  envDir: at('.'),
  appType: 'mpa',
  plugins: [sharedHead],
  build: {
    outDir: at('dist'),
    emptyOutDir: true,
    target: 'es2022',
    rollupOptions: {
      input: {
        root: at('src/index.html'),
        signIn: at('src/app/index.html'),
        offline: at('src/app/offline.html'),
        console: at('src/admin/index.html'),
        team: at('src/technician/index.html'),
      },
    },
  },
})
