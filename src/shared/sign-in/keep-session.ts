import type { User } from '@supabase/supabase-js'
import type { Db } from '../platform/client.ts'
import { belongTo, logOut } from '../platform/page-person.ts'
import { giveUpTyped } from '../ui/layers/typed.ts'
import { askAgain } from './sign-in-again.ts'

/** From entry on: an open page stays with the person who entered it, or goes. */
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
        signIn: async (password) => {
          const { error } = await db.auth.signInWithPassword({ email: user.email ?? '', password })
          if (error) throw error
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
