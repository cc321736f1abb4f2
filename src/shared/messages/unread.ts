import { db } from '../business/backend.ts'
import { onStir } from '../business/feeds.ts'
import { canDo } from '../business/person.ts'
import { askAgain } from '../platform/ask-again.ts'
import { oneAtATime } from '../platform/one-at-a-time.ts'
import { messageOf } from '../platform/rows.ts'
import { within } from '../platform/within.ts'

/** How many messages the signed-in person has not read, for the dot in the menus. */

/** Several messages that arrive together are one question. */
const PAUSE_MS = 300
const LIMIT_MS = 30_000
let isSoon = false

const counted = { texts: 0, chats: 0 }
let show: (unread: number) => void = () => undefined
let center: { reload: () => Promise<void> } | null = null

/** The app says where its dots are; from then on they follow every message. */
export function followMessages(showUnread: (unread: number) => void): void {
  show = showUnread
  refreshSoon()
  const texts = canDo('messages', 'view') ? (['sms_messages'] as const) : []
  onStir('tovrena-msg-dot', ['team_messages', ...texts], refreshSoon)
}

function refreshSoon(): void {
  if (isSoon) return
  isSoon = true
  setTimeout(() => {
    isSoon = false
    void refreshUnread()
  }, PAUSE_MS)
}

/** While the center is open it reads the messages themselves, and it alone knows what was just looked at. */
export function letCenterCount(open: typeof center): void {
  center = open
}

/** What is not known stays as it was counted last. */
export function tellUnread({ texts = counted.texts, chats = counted.chats }: Partial<typeof counted>): void {
  if (texts === counted.texts && chats === counted.chats) return
  Object.assign(counted, { texts, chats })
  show(texts + chats)
}

export const refreshUnread = oneAtATime(async () => {
  const open = center
  if (open) {
    await within(LIMIT_MS, () => open.reload())
    return
  }
  const [texts, chats] = await Promise.all([
    canDo('messages', 'view') ? answerOf(db.rpc('sms_unread_count')) : 0,
    answerOf(db.rpc('team_unread_count')),
  ])
  if (!center) tellUnread({ texts, chats })
})

async function answerOf(question: PromiseLike<{ data: number | null; error: unknown }>): Promise<number | undefined> {
  const answer = await within(LIMIT_MS, async () => question)
  if (!answer || answer.error) {
    console.warn('[msgcenter] unread messages not counted:', messageOf(answer?.error))
    askAgain(answer?.error, refreshSoon)
  }
  return answer?.data ?? undefined
}
