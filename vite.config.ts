import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { appendFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import type { Plugin as PostcssPlugin, Rule } from 'postcss'
import { build, defineConfig, type Plugin, type Rolldown } from 'vite'
import { contentPolicy } from './backend/content-policy.ts'

/** The oldest browsers that people use. The README names them, and the linter refuses what they lack. */
export const BROWSERS = ['safari16.4', 'ios16.4', 'chrome124', 'firefox127']

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))

/** What every page's head begins with stands once, in `src/shared/head.html`. */
const sharedHead: Plugin = {
  name: 'shared-head',
  transformIndexHtml: {
    order: 'pre',
    handler: (html) => html.replace('<!-- shared head -->', () => readFileSync(at('src/shared/head.html'), 'utf8')),
  },
}

/** What can't wait for a page's modules runs inline in its head, where the page asks for it by this mark. */
const INLINE = {
  '<!-- theme first -->': 'src/shared/ui/page/page-first.ts',
  '<!-- load again -->': 'src/shared/ui/page/load-again.ts',
}

const inlineScripts: Plugin = {
  name: 'inline-scripts',
  transformIndexHtml: {
    order: 'pre',
    async handler(html) {
      let page = html
      for (const [mark, path] of Object.entries(INLINE)) {
        if (!page.includes(mark)) continue
        const script = await plainScript(at(path))
        page = page.replace(mark, () => `<script>${script}</script>`)
      }
      return page
    },
  },
}

/**
 * Browsers install the service worker again when its file changed, and it keeps the offline page only then. The page names
 * its stylesheets, so that it changes with them.
 */
const offlinePageAnew: Plugin = {
  name: 'offline-page-anew',
  async writeBundle({ dir }, files) {
    const page = files['app/offline.html']
    if (page?.type !== 'asset') return
    await appendFile(`${dir}/sw.js`, `// ${createHash('sha256').update(page.source).digest('hex')}\n`)
  },
}

/**
 * The built pages name shared styles in the order of their files. Components refine the theme, so that it has to come
 * before them, as it does when the sources are served.
 */
const themeStylesFirst: Plugin = {
  name: 'theme-styles-first',
  transformIndexHtml: {
    order: 'post',
    handler: (html) => {
      const theme = /\s*<link rel="stylesheet"[^>]*\/theme-[^>]*>/.exec(html)?.[0]
      return theme ? html.replace(theme, '').replace(/\s*<link rel="stylesheet"/, (first) => theme + first) : html
    },
  },
}

/**
 * Touch screens go on showing what was touched last as if a pointer lay on it, so that such styles are only for devices
 * with a pointer.
 */
const hoverForPointers: PostcssPlugin = {
  postcssPlugin: 'hover-for-pointers',
  Once(root, { AtRule }) {
    const hovered = (selector: string) => selector.includes(':hover')
    const rules: Rule[] = []
    root.walkRules(/:hover/, (rule) => void rules.push(rule))
    for (const rule of rules) {
      const others = rule.selectors.filter((selector) => !hovered(selector))
      const pointed = new AtRule({ name: 'media', params: '(hover: hover)' })
      rule.after(pointed)
      pointed.append(rule.clone({ selectors: rule.selectors.filter(hovered) }))
      if (others.length > 0) rule.selectors = others
      else rule.remove()
    }
  },
}

/** For the host, which has to send it: the hashes of the scripts in the pages' heads are other ones with each version. */
const policyForHost: Plugin = {
  name: 'policy-for-host',
  writeBundle(_, files) {
    const pages = Object.entries(files).flatMap(([name, file]) =>
      name.endsWith('.html') && file.type === 'asset' ? String(file.source) : [],
    )
    console.log(`\nContent-Security-Policy: ${contentPolicy(pages)}\n`)
  },
}

/** Whoever hands on a package's code or fonts has to hand on its license. */
const licenses: Plugin = {
  name: 'licenses',
  generateBundle(_, files) {
    const sources = Object.values(files).flatMap((file) =>
      file.type === 'chunk' ? file.moduleIds : file.originalFileNames.map((name) => at(`src/${name}`)),
    )
    const folders = new Set(sources.flatMap((path) => /^.*\/node_modules\/(@[^/]+\/)?[^/]+/.exec(path)?.[0] ?? []))
    const texts = [...folders].sort().map((folder) => {
      const file = readdirSync(folder).find((name) => /^licen[cs]e/i.test(name))
      if (!file) throw new Error(`${folder} has no license to hand on.`)
      return `${folder.replace(/^.*\/node_modules\//, '')}\n\n${readFileSync(`${folder}/${file}`, 'utf8').trim()}\n`
    })
    this.emitFile({ type: 'asset', fileName: 'licenses.txt', source: texts.join(`\n${'='.repeat(80)}\n\n`) })
  },
}

async function plainScript(input: string): Promise<string> {
  const built = await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    build: { write: false, target: BROWSERS, rollupOptions: { input, output: { format: 'iife' } } },
  })
  const [result] = [built].flat()
  if (!result || !('output' in result)) throw new Error(`${input} gave no script`)
  return result.output[0].code
}

/** Developers' pages of single components. */
const patternPages = () =>
  Object.fromEntries(
    readdirSync(at('src/patterns'), { recursive: true, encoding: 'utf8' })
      .filter((name) => name.endsWith('.html'))
      .map((name) => [`patterns/${name}`, at(`src/patterns/${name}`)]),
  )

/** Journeys use them too. Built with the others they would change how the shipped pages are cut into files. */
const patternsAfterwards: Plugin = {
  name: 'patterns-afterwards',
  async closeBundle() {
    await build({ configFile: at('vite.config.ts'), mode: 'patterns', logLevel: 'warn' })
  },
}

const APPS = { console: at('src/admin/index.html'), team: at('src/technician/index.html') }

/** Names a part after the apps that come to it at some time: a phone has no use for the console's. */
function appsThatUse(id: string, graph: Rolldown.ChunkingContext): string | null {
  const users = new Set([id])
  for (const user of users) {
    const { importers = [], dynamicImporters = [] } = graph.getModuleInfo(user) ?? {}
    for (const other of [...importers, ...dynamicImporters]) users.add(other)
  }
  const apps = Object.entries(APPS).filter(([, page]) => users.has(page))
  return apps.length ? `more-${apps.map(([name]) => name).join('-')}` : null
}

/** Shared files would be named after everything that shares them. */
const shortName = (name: string) => name.replace(/~.*/, '').replace(/\.\w+$/, '')

export default defineConfig(({ mode }) => {
  const forJourneys = mode === 'journeys'
  const patterns = mode === 'patterns'
  return {
    root: at('src'),
    publicDir: at('public'),
    envDir: at('.'),
    appType: 'mpa',
    plugins: [
      sharedHead,
      inlineScripts,
      themeStylesFirst,
      offlinePageAnew,
      !patterns && licenses,
      forJourneys ? patternsAfterwards : !patterns && policyForHost,
    ],
    css: { postcss: { plugins: [hoverForPointers] } },
    build: {
      outDir: at(forJourneys || patterns ? '.data/site' : 'dist'),
      emptyOutDir: !patterns,
      copyPublicDir: !patterns,
      target: BROWSERS,
      rollupOptions: {
        output: {
          chunkFileNames: ({ name }) => `assets/${shortName(name)}-[hash].js`,
          assetFileNames: ({ names: [name = ''] }) => `assets/${shortName(name)}-[hash][extname]`,
          // What a page starts with comes in few files: on a phone each one costs more than its size.
          strictExecutionOrder: true,
          codeSplitting: {
            groups: [
              { name: 'theme', test: /theme\.css/, priority: 1 },
              {
                name: 'start',
                test: (id) => !id.includes('/patterns/'),
                tags: ['$initial'],
                entriesAware: true,
                entriesAwareMergeThreshold: 150_000,
              },
              // The rest is fetched ahead.
              {
                name: appsThatUse,
                debugName: 'more',
                entriesAware: true,
                entriesAwareMergeThreshold: 300_000,
                includeDependenciesRecursively: false,
              },
            ],
          },
        },
        input: patterns
          ? patternPages()
          : {
              root: at('src/index.html'),
              signIn: at('src/app/index.html'),
              offline: at('src/app/offline.html'),
              ...APPS,
            },
      },
    },
  }
})
