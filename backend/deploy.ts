import { deploy } from './hosted.ts'

const address = process.argv[2] ?? process.env.DATABASE_URL

function fail(message: string): never {
  console.error(message)
  process.exit(1)
}

if (!address)
  fail('Name the database: npm run deploy -- postgresql://…  (or in the setting DATABASE_URL, which no history keeps).')
if (!/^postgres(ql)?:\/\//.test(address) || !URL.canParse(address))
  fail('The address of a database begins with postgresql:// and has special characters of the password encoded.')

/** Errors of the connection name the host or repeat the address. */
function told(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error)
  const { hostname, username, password } = new URL(address ?? '')
  return [address ?? '', decodeURIComponent(password), password, hostname, decodeURIComponent(username)]
    .filter((secret) => secret.length > 3)
    .reduce((text, secret) => text.replaceAll(secret, '…'), message || 'The database does not answer.')
}

try {
  const applied = await deploy(address)
  console.log(applied.length ? `Applied: ${applied.join(', ')}.` : 'The tables were up to date.')
  console.log('Procedures, views, row rules and rights are those of this version.')
} catch (error) {
  fail(`${told(error)}\nNothing was changed.`)
}
