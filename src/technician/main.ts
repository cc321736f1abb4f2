import '../shared/ui/theme.css'
import '../shared/platform/pwa.ts'
import { connect } from '../shared/platform/client.ts'
import { APP_CONFIG } from '../shared/platform/config.ts'
import { rowsOf } from '../shared/platform/rows.ts'
import { sameAddress } from '../shared/sign-in/account.ts'
import { AppSignIn } from '../shared/sign-in/app-sign-in.ts'
import { showHome } from './home.ts'

const db = connect(APP_CONFIG.businessId)

void new AppSignIn({
  host: document.getElementById('login-screen')!,
  db,
  app: { name: 'Team', id: 'team', home: '/technician/' },
  findPerson,
  enter: (person) => showHome(db, person),
}).start()

async function findPerson(email: string) {
  const people = rowsOf(await db.from('employees').select('first_name,last_name,role,email').eq('is_active', true))
  return people.find((person) => sameAddress(person.email, email))
}
