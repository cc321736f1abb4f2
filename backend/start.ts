import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { lock, unlock } from './lock.ts'
import { NotApplied } from './schema/apply.ts'
import { SEED_KINDS } from './server/data.ts'
import { type Pages, serve } from './server/serve.ts'
import { createBackend } from './server/server.ts'
import { newSigningKey } from './server/tokens.ts'
import { sentToFolder, staticSite } from './static-site.ts'

const { values: options } = parseArgs({
  options: {
    port: { type: 'string', default: process.env.PORT || '5173' },
    host: { type: 'string', default: '127.0.0.1' },
    /** Serve this built site instead of the sources. */
    site: { type: 'string' },
    /** Where the business is kept. */
    data: { type: 'string', default: fileURLToPath(new URL('../.data', import.meta.url)) },
    memory: { type: 'boolean', default: false },
    seed: { type: 'string', default: 'demo' },
    'reset-only': { type: 'boolean', default: false },
  },
})

function fail(message: string): never {
  console.error(message)
  process.exit(1)
}

const port = Number(options.port)
if (!Number.isInteger(port) || port < 0 || port > 65535) fail(`"${options.port}" is not a port.`)
if (options.site && !existsSync(options.site)) fail(`There is no built site in ${options.site}.`)
const seed = SEED_KINDS.find((kind) => kind === options.seed) ?? fail(`--seed is one of ${SEED_KINDS.join(', ')}.`)

/** Two processes on the same files would destroy them. */
function claimData(): void {
  mkdirSync(options.data, { recursive: true })
  const file = join(options.data, 'process')
  const taken = lock(file)
  if (taken)
    fail(`Process ${taken.heldBy} is using the data in ${options.data}. Stop it first, or start with --memory.`)
  process.on('exit', () => unlock(file))
}

/** Made once for each data folder, so that people stay signed in over a restart. */
function signingKey(): string {
  const file = join(options.data, 'signing-key')
  if (!existsSync(file)) writeFileSync(file, newSigningKey(), { mode: 0o600 })
  return readFileSync(file, 'utf8')
}

interface Site {
  pages: Pages
  close: () => Promise<void>
}

/** The pages from their sources, rebuilt as they change. */
async function sources(server: Server): Promise<Site> {
  const { createServer: createVite } = await import('vite')
  const vite = await createVite({
    configFile: fileURLToPath(new URL('../vite.config.ts', import.meta.url)),
    server: {
      middlewareMode: true,
      hmr: { server },
      // The first four are its own; the data holds the business and the key that signs sessions.
      fs: { deny: ['.env', '.env.*', '*.{crt,pem}', '**/.git/**', '**/.data/**', join(resolve(options.data), '**')] },
    },
  })
  const pages: Pages = (req, res) => sentToFolder(vite.config.root, req, res) || vite.middlewares(req, res)
  return { pages, close: () => vite.close() }
}

const folder = options.memory ? undefined : join(options.data, 'database')
if (folder) claimData()

if (folder && options['reset-only']) {
  rmSync(folder, { recursive: true, force: true })
  const { ready, close } = createBackend({ folder, seed, origin: () => '' })
  await ready
  await close()
  console.log(`The data in ${options.data} is new (seed "${seed}").`)
  process.exit(0)
}

// The port comes first, so that a taken one is told at once. Early requests wait for what answers them.
const server = createServer()
server.on('error', (error: NodeJS.ErrnoException) =>
  fail(error.code === 'EADDRINUSE' ? `Port ${port} is taken. Choose another with --port.` : error.message),
)
await new Promise<void>((listening) => server.listen(port, options.host, listening))
const origin = () => `http://localhost:${(server.address() as AddressInfo).port}`

const backend = createBackend({ folder, seed, signingKey: folder && signingKey(), origin })
const site: Promise<Site> = options.site
  ? Promise.resolve({ pages: staticSite(options.site), close: async () => {} })
  : sources(server)

serve(
  server,
  backend,
  site.then(({ pages }) => pages),
)

let running = false
let stopping = false
async function stop(): Promise<void> {
  if (stopping) return
  stopping = true
  // What was broken off while starting is made anew next time; there is nothing to wait for.
  if (!running) process.exit(0)
  server.close()
  server.closeAllConnections()
  await Promise.allSettled([backend.close(), site.then(({ close }) => close())])
  process.exit(0)
}
process.on('SIGINT', stop)
process.on('SIGTERM', stop)
process.on('disconnect', stop)

/** Somebody's business may be in there, so that what keeps it is said first. */
const GO_BACK = `
The data stays in ${options.data}. The version that you had before still opens it:
after a "git pull", "git checkout ORIG_HEAD" and "npm ci" bring that version back.
If it is only the demo, "npm run reset" makes a new one.`

await backend.ready.catch((error) => {
  if (!(error instanceof NotApplied)) console.error(error)
  const told =
    error instanceof NotApplied ? `${error.message}\nNothing was changed.` : 'The database could not be opened.'
  fail(folder ? told + GO_BACK : told)
})
await site
running = true

// One request that goes wrong must not end the server for everybody.
process.on('uncaughtException', console.error)
process.on('unhandledRejection', console.error)
// Nor may a terminal that is gone: that nothing can be written there would be written there, without end.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})

console.log(`
  Tovrena runs at ${origin()}

  Sign in as   owner@example.com        the demo business's Owner
               manager@example.com      Manager
               tech@example.com         Technician
               both@example.com         works for two businesses
               fresh.owner@example.com  a new business that has nothing set up yet
  Password     demo-1234

  E-mails and texts stay here: ${origin()}/local/v1/outbox
`)
process.send?.({ port: (server.address() as AddressInfo).port })
