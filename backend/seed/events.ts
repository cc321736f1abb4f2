/*
 * Fills the events table with a weekly team meeting and four single events, all placed by day
 * offsets from the calendar's today, so the demo looks current whenever it is seeded. Each meeting
 * is stored as its own row, and a shared series id and repeat rule tie the rows together.
 */
import { DEMO_ID } from '../../src/shared/platform/demo-tenant.ts'
import { weekdayOf } from '../../src/shared/rules/time/days.ts'
import { CUSTOMER, EMPLOYEE, EVENT, seedId, VEHICLE } from './ids.ts'
import { type Calendar, type Database, insert, type Row } from './rows.ts'

const WEEKS_BACK = 4
const WEEKS_AHEAD = 8

export async function seedEvents(db: Database, calendar: Calendar): Promise<void> {
  // first and last are day offsets from today and both are part of the event, so 16 and 18 make a
  // three-day show.
  const event = (title: string, event_type: string, first: number, last: number, more: Row): Row => ({
    business_id: DEMO_ID,
    title,
    event_type,
    event_date: calendar.day(first),
    end_date: calendar.day(last),
    ...more,
  })

  // Every Monday; the one that tests name is the next one from today on.
  const monday = (8 - weekdayOf(calendar.today)) % 7
  // With Monday counted as 1, a Wednesday (3) gives (8 - 3) % 7 = 5 days to the next meeting, and
  // a Monday gives 0. The last meeting is then 5 + 56 = 61 days ahead.
  const lastMonday = monday + WEEKS_AHEAD * 7
  // The extra 1 is the coming Monday itself, making 13 rows. Index 0 lies four weeks before it and
  // index 4 is the Monday with the fixed id; the others take theirs from the index, so no two
  // collide.
  const meetings = Array.from({ length: WEEKS_BACK + WEEKS_AHEAD + 1 }, (_, index) => {
    const day = monday + (index - WEEKS_BACK) * 7
    return event('Team meeting', 'Meeting', day, day, {
      id: day === monday ? EVENT.meeting : seedId(19, 101 + index),
      event_time: '7:30 AM',
      end_time: '8:00 AM',
      employee_ids: [EMPLOYEE.owner, EMPLOYEE.manager, EMPLOYEE.tech, EMPLOYEE.tech2],
      repeat_rule: { freq: 'weekly', interval: 1, weekdays: [1], until: calendar.day(lastMonday) },
      series_id: seedId(26, 1),
    })
  })
  await insert(db, 'events', [
    ...meetings,
    event('Dentist', 'Time Off', 2, 2, {
      id: EVENT.timeOff,
      event_time: '3:00 PM',
      end_time: '5:00 PM',
      employee_ids: [EMPLOYEE.tech2],
      is_private: true,
    }),
    event('Inventory day', 'Closed', 12, 12, { id: EVENT.closed, all_day: true, blocks_booking: true }),
    event('Ceramic coating consultation', 'Consultation', 1, 1, {
      id: EVENT.consultation,
      event_time: '2:00 PM',
      end_time: '2:30 PM',
      tags: ['ceramic'],
      employee_ids: [EMPLOYEE.manager],
      customer_id: CUSTOMER.hannah,
      vehicle_id: VEHICLE.hannahSedan,
    }),
    event('Car show at the marina', 'Other', 16, 18, {
      id: EVENT.show,
      all_day: true,
      notes: 'Bring the banner and two folding tables.',
      employee_ids: [EMPLOYEE.owner, EMPLOYEE.contractor],
    }),
  ])
}
