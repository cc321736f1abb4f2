import { createInterface } from 'node:readline/promises'
import { Writable } from 'node:stream'
import { deploy, Unanswered } from './hosted.ts'

function fail(message: string): never {
  console.error(message)
  process.exit(1)
}

/** Typed or pasted without being shown. What stands in a command is kept by the shell, and older npm prints it. */
async function asked(): Promise<string> {
  if (!process.stdin.isTTY) return ''
  process.stdout.write('Address of the database (not shown): ')
  const nowhere = new Writable({ write: (_piece, _encoding, done) => done() })
  const lines = createInterface({ input: process.stdin, output: nowhere, terminal: true })
  lines.once('SIGINT', () => process.exit(130))
  const answer = await lines.question('')
  lines.close()
  process.stdout.write('\n')
  return answer.trim()
}

const address = process.argv[2] || process.env.DATABASE_URL || (await asked())
if (!address)
  fail('Name the database in the setting DATABASE_URL, or after the command: npm run deploy -- postgresql://…')

/** A character of the password that belongs to addresses would send half of it to somebody else's server. */
function isAddress(): boolean {
  try {
    decodeURIComponent(address)
  } catch {
    return false
  }
  return /^postgres(ql)?:\/\/[^/?#]*([/?][^@#]*)?$/.test(address) && URL.canParse(address)
}
if (!isAddress())
  fail(
    'The address of a database begins with postgresql:// and has special characters of the password encoded, as %23 for #.',
  )

/** Errors of the connection name the host or repeat the address. */
function told(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error)
  const { hostname, username, password, searchParams } = new URL(address)
  return [address, decodeURIComponent(password), password, searchParams.get('password') ?? '', hostname, username]
    .filter((secret) => secret.length > 3)
    .reduce((text, secret) => text.replaceAll(secret, '…'), message || 'The database does not answer.')
}

try {
  const applied = await deploy(address)
  console.log(applied.length ? `Applied: ${applied.join(', ')}.` : 'The tables were up to date.')
  console.log('Procedures, views, row rules and rights are those of this version.')
} catch (error) {
  fail(`${told(error)}\n${error instanceof Unanswered ? 'Run it again to be sure.' : 'Nothing was changed.'}`)
}
