/*
 * Writes the text messages with customers, then the chats within the team, as finished
 * conversations around today. Small builders fill in the usual columns, and a last argument
 * overrides them for replies, failures or pictures. Photos, opt-outs, blocks and read marks repeat
 * the paths, numbers and times of those messages, so they have to be changed along with them.
 */
import { DEMO_ID } from '../../src/shared/platform/demo-tenant.ts'
import { CUSTOMER, EMPLOYEE, seedId } from './ids.ts'
import { drawnPhoto } from './photo.ts'
import { type Calendar, type Database, insert, type Row } from './rows.ts'

type Customer = keyof typeof CUSTOMER
type Employee = keyof typeof EMPLOYEE

/**
 * `satisfies` checks the keys against `CUSTOMER` yet keeps the exact list, so `text` accepts only
 * customers who have a number here.
 */
const PHONES = {
  nora: '+17325550121',
  priya: '+17325550126',
  dale: '+17325550127',
  terry: '+17325550128',
  victor: '+17325550132',
  imani: '+17325550131',
  /** Of the contact who writes for the company. */
  bayline: '+17325550141',
} satisfies Partial<Record<Customer, string>>
/**
 * Belongs to no customer. Its messages have a null `customer_id`, and the number itself serves as
 * the thread key below.
 */
const STRANGER = '+17325550199'
/**
 * Used twice: as the media of a message and as the path of the stored file. The two must be equal
 * for the picture to be found.
 */
const PHOTO = `${DEMO_ID}/sms/inbound/${seedId(25, 1)}.png`
const TEAM_PHOTO = `${DEMO_ID}/team/${EMPLOYEE.tech2}/${seedId(25, 2)}.png`

export async function seedMessages(db: Database, calendar: Calendar): Promise<void> {
  // Without `more` this is a message received from outside. Hours may be fractions, so 10.4 is
  // 10:24, which puts an answer after its question.
  const text = (who: keyof typeof PHONES | null, day: number, hour: number, body: string, more: Row = {}): Row => ({
    business_id: DEMO_ID,
    customer_id: who && CUSTOMER[who],
    phone: who ? PHONES[who] : STRANGER,
    direction: 'inbound',
    status: 'received',
    body,
    created_at: calendar.past(day, hour),
    ...more,
  })
  // Spread into `more`, it turns a message round to outbound. Keys written after the spread win,
  // which is how the reminder and the campaign text lose their sender and get another `action`.
  const reply = { direction: 'outbound', status: 'delivered', action: 'manual_reply', sent_by: EMPLOYEE.manager }
  await insert(db, 'sms_messages', [
    text('nora', -1, 15, 'Hi Nora, we will see you tomorrow at 8:00 AM.', {
      ...reply,
      action: 'reminder_24h',
      sent_by: null,
    }),
    text('nora', 0, 7, 'Great! Could you also take a look at the scratch on the rear door?'),
    text('priya', -8, 10, 'Is this stain something you can get out?', { media: [PHOTO] }),
    text('priya', -8, 10.4, 'Yes, that comes out with a deep clean. Shall I put you down for next week?', reply),
    text('imani', -2, 13, 'Hi Imani, your estimate is ready.', { ...reply, status: 'failed' }),
    text(null, -3, 9.5, 'Hello, do you also clean motorhomes?'),
    text(null, -3, 9.8, 'We do! How long is it?', reply),
    text('dale', -5, 11, 'Spring is here: 10% off every full detail. Reply STOP to opt out.', {
      ...reply,
      action: 'campaign',
      sent_by: null,
    }),
    text('dale', -5, 11.2, 'STOP'),
    text('terry', -6, 20, 'You missed a spot. AGAIN.'),
    text('terry', -6, 20.1, 'I am telling everybody!!!'),
    text('bayline', -1, 14, 'Can van 3 go first tomorrow? It leaves at 11.'),
    text('bayline', -1, 14.3, 'Sure, Carla. We start with van 3.', reply),
    text('victor', -2, 17, 'The truck looks brand new, thank you!'),
    text('victor', -2, 17.3, 'Thank you, Victor. See you next week.', reply),
  ])
  await insert(
    db,
    'storage.objects',
    [PHOTO, TEAM_PHOTO].map((path) => ({
      bucket: 'message-photos',
      path,
      content_type: 'image/png',
      bytes: `\\x${drawnPhoto().toString('hex')}`,
    })),
  )
  // The same moment as the STOP message above, day -5 at 11.2.
  await insert(db, 'sms_opt_outs', [
    { business_id: DEMO_ID, phone: PHONES.dale, opted_out_at: calendar.past(-5, 11.2) },
  ])
  await insert(db, 'sms_blocks', [{ business_id: DEMO_ID, phone: PHONES.terry }])
  // Flags are kept by thread, here the customer's id, whereas opt-outs and blocks are kept by
  // phone number.
  await insert(db, 'sms_thread_flags', [{ business_id: DEMO_ID, thread_key: CUSTOMER.victor, starred: true }])

  // Everybody is up to date but for Nora's question of this morning.
  const people: Employee[] = ['owner', 'manager', 'tech', 'tech2', 'contractor', 'both']
  // A thread goes by customer id where there is one and by phone number otherwise. The blocked
  // customer's thread is left out and so gets no read mark.
  const threads = [
    CUSTOMER.nora,
    CUSTOMER.priya,
    CUSTOMER.imani,
    CUSTOMER.dale,
    CUSTOMER.victor,
    CUSTOMER.bayline,
    STRANGER,
  ]
  // One mark per person and thread, 6 times 7, or 42 rows. All stand at 18:00 yesterday: the
  // latest text before that is from 14.3 yesterday, and only the one from 7:00 today comes after
  // it.
  await insert(
    db,
    'app.sms_reads',
    people.flatMap((person) =>
      threads.map((thread_key) => ({ employee_id: EMPLOYEE[person], thread_key, read_at: calendar.past(-1, 18) })),
    ),
  )
  // The counts are plain numbers and are not taken from the messages above.
  await insert(db, 'sms_campaigns', [
    {
      business_id: DEMO_ID,
      category: 'promotional',
      body: 'Spring is here: 10% off every full detail.',
      recipient_count: 2,
      sent_count: 2,
      status: 'done',
      created_at: calendar.past(-5, 11),
    },
  ])
  await seedTeamChats(db, calendar)
}

async function seedTeamChats(db: Database, calendar: Calendar): Promise<void> {
  // Read 0.2 hours, or 12 minutes, after it was sent, unless `more` says otherwise. The last
  // message sets `read_at` to null and so stays unread.
  const said = (from: Employee, to: Employee, day: number, hour: number, body: string, more: Row = {}): Row => ({
    business_id: DEMO_ID,
    sender_id: EMPLOYEE[from],
    recipient_id: EMPLOYEE[to],
    body,
    created_at: calendar.past(day, hour),
    read_at: calendar.past(day, hour + 0.2),
    ...more,
  })
  await insert(db, 'team_messages', [
    said('tech', 'tech2', -2, 12, 'Can you bring the extractor tomorrow?'),
    said('tech2', 'tech', -2, 12.1, 'Already in the van.', { media: [TEAM_PHOTO] }),
    said('former', 'manager', -30, 18, 'Thank you all for the good time!'),
    said('manager', 'former', -30, 18.2, 'All the best, Fiona.'),
    said('owner', 'manager', -3, 9, 'Can you take the Saturday shift at the shop?'),
    said('manager', 'owner', -3, 9.4, 'Yes, no problem.'),
    said('contractor', 'manager', -4, 16, 'All done at Bayline, the keys are at the front desk.'),
    said('manager', 'contractor', -4, 16.2, 'Thanks, Cody!'),
    said('tech', 'manager', -1, 17, 'We are low on microfiber towels.'),
    said('manager', 'tech', 0, 7, 'New towels are in the shop. Please take a box before your first job.', {
      read_at: null,
    }),
  ])
}
