import type { User } from '@supabase/supabase-js'
import { type Db, signInElsewhere } from '../platform/client.ts'
import { belongTo, logOut } from '../platform/page-person.ts'
import { giveUpTyped } from '../ui/layers/typed.ts'
import { askAgain } from './sign-in-again.ts'

/**
 * From entry on: an open page stays with the person who entered it, or goes. How long a session lasts is a setting of the
 * hosted project; locally, backend/server/auth.ts.
 */
export function keepTo(db: Db, user: User): void {
  const leave = () => {
    giveUpTyped()
    location.replace('/app/')
  }
  let close: () => void
  belongTo({
    db,
    userId: user.id,
    onEnded: () => {
      close = askAgain({
        email: user.email ?? '',
        signIn: async (typed) => {
          // Stored before it is known whose it is, another person's session would send this page away.
          const { auth, session } = await signInElsewhere(typed)
          if (session.user.id !== user.id) {
            await auth.signOut({ scope: 'local' })
            return false
          }
          const { error } = await db.auth.refreshSession(session)
          if (error) throw error
          return true
        },
        leave: () => {
          logOut()
          leave()
        },
      })
    },
    onBack: () => close(),
    onLeave: leave,
  })
}
