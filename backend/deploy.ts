/*
 * Brings a hosted database to this version from the command line and then, if it has no business
 * yet, asks for one. The address comes from the command, the setting or a hidden prompt, and must
 * pass `isAddress` before anything connects, because `told` takes it apart again for its messages.
 * `deploy` and `beginBusiness` run one after the other, each in its own `try`, so that a failure
 * in the second step isn't reported as if the tables had stayed unchanged.
 */
import { createInterface } from 'node:readline/promises'
import { Writable } from 'node:stream'
import { isZone } from '../src/shared/rules/time/zones.ts'
import { isMailAddress } from '../src/shared/rules/values/text.ts'
import { addBusiness, deploy, hasBusiness, Unanswered } from './hosted.ts'
import { NotApplied } from './schema/apply.ts'

function fail(message: string): never {
  console.error(message)
  process.exit(1)
}

async function ask(question: string, output: Writable = process.stdout): Promise<string> {
  const lines = createInterface({ input: process.stdin, output, terminal: true })
  lines.once('SIGINT', () => process.exit(130))
  const answer = await lines.question(question)
  lines.close()
  return answer.trim()
}

/** Typed or pasted without being shown. What stands in a command is kept by the shell, and older npm prints it. */
async function askForAddress(): Promise<string> {
  // Without a terminal nobody can answer, so the empty result leads to the message on how to name
  // the database.
  if (!process.stdin.isTTY) return ''
  process.stdout.write('Address of the database (not shown): ')
  // Readline echoes what is typed to its output, so an output that drops each piece keeps the
  // address off the screen. It would drop a question as well, which is why that is written to
  // stdout beforehand.
  const answer = await ask('', new Writable({ write: (_piece, _encoding, done) => done() }))
  process.stdout.write('\n')
  return answer
}

const address = process.argv[2] || process.env.DATABASE_URL || (await askForAddress())
if (!address)
  fail('Name the database in the setting DATABASE_URL, or after the command: npm run deploy -- postgresql://…')

/** A character of the password that belongs to addresses would send half of it to somebody else's server. */
function isAddress(): boolean {
  // A malformed escape such as %zz throws here. `told` decodes the password while it reports an
  // error, and would throw itself if such an address got through.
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
  // The whole address goes first, while it can still be found in one piece; then its parts, with
  // the password both decoded and as written. The length filter also drops empty parts, for which
  // `replaceAll` would put a … between all characters.
  return [address, decodeURIComponent(password), password, searchParams.get('password') ?? '', hostname, username]
    .filter((secret) => secret.length > 3)
    .reduce((text, secret) => text.replaceAll(secret, '…'), message || 'The database does not answer.')
}

try {
  const applied = await deploy(address)
  console.log(applied.length ? `Applied: ${applied.join(', ')}.` : 'The tables were up to date.')
  console.log('Procedures, views, row rules and rights are those of this version.')
} catch (error) {
  const next =
    error instanceof NotApplied ? ' The version that was deployed before goes on working: keep its site.' : ''
  // After `Unanswered` the outcome is unknown, so the message doesn't claim that nothing was
  // changed.
  fail(`${told(error)}\n${error instanceof Unanswered ? 'Run it again to be sure.' : `Nothing was changed.${next}`}`)
}

async function beginBusiness(): Promise<void> {
  if (await hasBusiness(address)) return
  console.log('\nThere is no business yet.')
  if (!process.stdin.isTTY) return console.log('Run this once in a terminal: it asks for the name and the Owner.')
  const name = await ask('Name of the business (empty for later): ')
  if (!name) return
  let timeZone = ''
  while (!isZone(timeZone)) timeZone = await ask('Its time zone, such as America/Chicago: ')
  const owner = { name: '', email: '' }
  // `ask` trims its answer, so a space can only stand between two words: "Ann" is asked for again,
  // "Ann Lee" passes.
  while (!owner.name.includes(' ')) owner.name = await ask('First and last name of its Owner: ')
  while (!isMailAddress(owner.email)) owner.email = await ask('E-mail address of its Owner: ')
  const id = await addBusiness(address, { name, timeZone }, owner)
  console.log(`\n${name} stands, as "${id}" in addresses. Its Owner signs in as ${owner.email}.
The account for that is made in the project, as everybody else's: Authentication → Users → Add user.`)
}

try {
  await beginBusiness()
} catch (error) {
  fail(`${told(error)}\nThe tables are up to date. Run it again for the business.`)
}
