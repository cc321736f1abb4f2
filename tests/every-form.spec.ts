import type { Locator } from '@playwright/test'
import { inEachPane, openPane } from './console.ts'
import { EDITED_FORMS } from './edited-forms.ts'
import { expect, type Page, signIn, test } from './fixtures.ts'
import { type Entry, type Field, fieldsOf, fillIn, type Kind, type Outcome, outcomeOf } from './form-fields.ts'
import { SHEETS } from './sheets.ts'
import { openTeamApp } from './team.ts'

/**
 * What is typed is what is stored: each field takes what people put into it, or says that it doesn't. Forms join by standing
 * in `edited-forms.ts` or `sheets.ts`, panes of Preferences by being there.
 */

test.describe.configure({ mode: 'parallel' })
test.use({ actionTimeout: 20_000 })

interface Form {
  name: string
  open: (page: Page) => Promise<Locator>
  foundBy?: RegExp | undefined
  save: (form: Locator) => Locator
}

type Values = Record<Kind, string>
const ordinary: Values = {
  text: 'Plain words',
  email: 'jo@example.com',
  tel: '(732) 555-0142',
  amount: '12.5',
  number: '3',
  date: '2027-02-03',
  time: '09:30',
  choice: 'first',
  switch: '',
}
const extreme: Values = {
  ...ordinary,
  text: `Ünï "q" & <b>it's</b> 🚗`,
  email: "o'keefe+cars@mail.example.co",
  tel: '+44 20 7946 0958',
  amount: '1,234.56',
  number: '250',
  date: '01/05/27',
  time: '23:45',
  choice: 'last',
}
const wrong: Values = { ...ordinary, email: 'not a mail', amount: '12x', number: '4.6', date: '02/31/2027' }

/** Fields that take no other words. */
const OF_THEIR_OWN: [label: RegExp, ordinary: string, extreme: string][] = [
  [/^VIN/, '1HGCM82633A004352', '5YJ3E1EA7KF317000'],
  [/plate/, 'ABC 123', 'ÄB-C 1'],
  [/^ZIP/, '08701', '08701-1234'],
  [/domains/, 'fleet.example.com', 'mail.example.co'],
  [/^Amounts to choose/, '40, 60', '25, 75, 10000'],
]

/** The first one only helps to fill in the form, the second one stands in two panes. */
const NOT_COMPARED = /^(Size for pricing|Internal Notification Email)/

/** An empty one is that of the customer. */
const HAS_USUAL = /^Service address/

/** What a field gets in a round; null leaves it alone while others change. */
type Round = (field: Field, at: number) => string | null

const taking =
  (values: Values): Round =>
  ({ name, kind, value, choices, longest }) => {
    if (kind === 'switch') return String(value !== 'true')
    if (kind === 'choice')
      return choices.filter((choice) => choice !== value).at(values.choice === 'last' ? -1 : 0) ?? null
    const own = OF_THEIR_OWN.find(([label]) => label.test(name))
    if (own) return values === extreme ? own[2] : own[1]
    // Lists find a record by what its name begins with.
    return (kind === 'text' ? `${value} ${values.text}` : values[kind]).slice(0, longest).trim()
  }
const emptied: Round = ({ kind, choices }) =>
  kind === 'switch' || (kind === 'choice' && !choices.includes('')) ? null : ''
/** What is refused in the first round goes back to what it was, and is thereby left alone. */
const ROUNDS: Round[] = [
  (field, at) => (field.kind === 'text' && at % 2 ? null : taking(wrong)(field, at)),
  (field, at) => (at % 2 ? emptied : taking(extreme))(field, at),
  (field, at) => (at % 2 ? taking(extreme) : emptied)(field, at),
]

/** Two texts that mean the same may be written in another way. */
function meaning({ kind, name }: Field, text: string): string {
  if (kind === 'tel') return text.replace(/\D/g, '').replace(/^1(?=\d{10}$)/, '') || text.trim()
  if (kind === 'amount' || kind === 'number') return String(Number(text.replaceAll(',', '')))
  if (kind === 'date') return text.replace(/^(\d\d)\/(\d\d)\/(\d\d)$/, '20$3-$1-$2')
  return /plate/.test(name) ? text.trim().toUpperCase() : text.trim()
}

async function press(page: Page, form: Locator, { save }: Form): Promise<Outcome> {
  const root = (await form.elementHandle())!
  await save(form).click()
  const until = Date.now() + 20_000
  for (;;) {
    const outcome = await outcomeOf(root)
    if (outcome.state !== 'waits' || Date.now() > until) return outcome
    await page.waitForTimeout(20)
  }
}

/** What people know of a form, by its labels. */
type Known = Map<string, string>

/** What stands in the form before it is saved, with what was typed as it was typed. */
async function seenIn(form: Locator, typed: Known): Promise<Known> {
  const fields = await fieldsOf(form)
  const seen = new Map(
    fields.map((field): [string, string] => {
      const { name, mark, kind, value } = field
      const own = kind === 'switch' || kind === 'choice' ? undefined : typed.get(mark)
      // What has to be there comes back at once, where people see it.
      return [name, own || value]
    }),
  )
  // Entries of a list without a text are none, and the next ones move up.
  for (const [name, value] of seen) {
    const [, list] = /^(Address|Phone|Email) \d$/.exec(name) ?? []
    if (list && !value) for (const other of [...seen.keys()]) if (other.startsWith(`${list} `)) seen.delete(other)
  }
  return seen
}

/** Looks whether the form holds what it got in the last round, fills it in anew and saves it. */
async function goThrough(
  page: Page,
  form: Form,
  round: Round | undefined,
  known: Known,
  tell: (fault: string) => void,
) {
  const shown = await form.open(page)
  await expect(shown).toBeVisible()
  const fields = await fieldsOf(shown)
  for (const field of fields) {
    const wanted = known.get(field.name)
    if (wanted === undefined || meaning(field, wanted) === meaning(field, field.value)) continue
    if (!wanted && HAS_USUAL.test(field.name)) continue
    if (!NOT_COMPARED.test(field.name)) tell(`${field.name} got "${wanted}" and holds "${field.value}"`)
  }
  known.clear()
  if (!round) return
  const typed: Known = new Map()
  const enter = async (entries: Entry[]) => {
    await fillIn(shown, entries)
    // Some choices ask whether to change what was typed.
    const keep = page.locator('.es-ask-no')
    if (await keep.count()) await keep.click()
    for (const { field, value } of entries) typed.set(field.mark, value)
  }
  const entries = fields.flatMap((field, at): Entry[] => {
    const value = round(field, at)
    const isKept = form.foundBy?.test(field.name) && value !== wrong.date && (field.kind !== 'text' || !value)
    return value === null || value === field.value || isKept ? [] : [{ field, value }]
  })
  const isSwitch = ({ field }: Entry) => field.kind === 'switch'
  // What they switch off takes fields with it.
  await enter([...entries.filter((entry) => !isSwitch(entry)), ...entries.filter(isSwitch)])
  for (let tries = 0; tries < 4; tries++) {
    const seen = await seenIn(shown, typed)
    const { state, wrong, told } = await press(page, shown, form)
    if (state === 'saved') {
      for (const [name, value] of seen) known.set(name, value)
      return
    }
    for (const { mark, message } of wrong) if (!message) tell(`${mark} doesn't say what is wrong`)
    const refused = fields.filter(({ mark }) => wrong.some((field) => field.mark === mark))
    // What is wrong with a form as a whole comes from what was chosen.
    const chosen = entries.map(({ field }) => field).filter(({ kind }) => kind === 'switch' || kind === 'choice')
    const back = refused.length ? refused : chosen
    if (!back.length) return tell(`nothing says what is wrong: "${told}"`)
    await enter(back.map((field) => ({ field, value: field.value })))
  }
  tell('it can no longer be saved')
}

async function closeAll(page: Page): Promise<void> {
  const discard = page.getByRole('alertdialog').getByRole('button', { name: 'Discard' })
  for (let open = 6; open && (await page.getByRole('dialog').count()); open--) {
    await page.keyboard.press('Escape')
    if (await discard.isVisible()) await discard.click()
  }
}

/** Goes through some forms in each round. The page is read anew in between, which shows what the database has. */
async function inRounds(page: Page, go: (through: (form: Form) => Promise<void>) => Promise<void>): Promise<void> {
  const start = page.url().replace(/#.*/, '')
  const restart = async () => {
    await page.goto('about:blank')
    await page.goto(start)
  }
  const faults: string[] = []
  const forms = new Map<string, Known>()
  for (const [at, round] of [...ROUNDS, undefined].entries()) {
    if (at) await restart()
    await go(async (form) => {
      const tell = (fault: string) => faults.push(`${form.name}, round ${at}: ${fault}`)
      const known = forms.get(form.name) ?? new Map()
      forms.set(form.name, known)
      try {
        await goThrough(page, form, round, known, tell)
      } catch (error) {
        tell(String(error).slice(0, 2000))
        known.clear()
        await restart()
      }
    })
  }
  expect(faults).toEqual([])
}

/** Several stand for the same form. */
const EDITED = EDITED_FORMS.filter(
  ({ open, saved }, at) => !saved && EDITED_FORMS.findIndex((other) => other.open === open) === at,
)
const AT_ONCE = 6

for (const [who, signIn_] of [
  ['owner', signIn],
  ['tech', openTeamApp],
] as const) {
  const forms = EDITED.filter(({ as = 'owner' }) => as === who)
  for (let from = 0; from < forms.length; from += AT_ONCE) {
    const some = forms.slice(from, from + AT_ONCE)
    test(`what is typed is what is stored: ${some.map(({ name }) => name).join(', ')}`, async ({ page, owner }) => {
      test.slow()
      for (const { prepare } of some) await prepare?.(owner)
      await signIn_(page, who)
      await inRounds(page, async (through) => {
        for (const { name, open, foundBy, save } of some) {
          await through({ name, open, foundBy, save: (form) => form.getByRole('button', { name: save, exact: true }) })
          await closeAll(page)
        }
      })
    })
  }
}

test('new records take no date, address or amount that isn’t one', async ({ page }) => {
  test.slow()
  await signIn(page, 'owner')
  const refused: Kind[] = ['date', 'email', 'amount']
  for (const [name, open] of SHEETS.filter(([name]) => name.startsWith('new '))) {
    await open(page)
    const form = page.getByRole('dialog').last()
    await expect(form).toBeVisible()
    const fields = (await fieldsOf(form)).filter(({ kind }) => refused.includes(kind))
    if (fields.length) {
      await fillIn(
        form,
        fields.map((field) => ({ field, value: wrong[field.kind] })),
      )
      const outcome = await press(page, form, {
        name,
        open: async () => form,
        save: () => form.locator('.btn-primary').filter({ visible: true }).last(),
      })
      const named = outcome.wrong.filter(({ message }) => message).map(({ mark }) => mark)
      expect.soft(named, name).toEqual(expect.arrayContaining(fields.map(({ mark }) => mark)))
    }
    await closeAll(page)
  }
})

/** How amounts are written changes with it, so the others are gone through before. */
const LOCALE = 'Locale'

test('what is typed into Preferences is what is stored', async ({ page }) => {
  test.slow()
  await signIn(page, 'owner')
  const pane = page.locator('.prefs-pane').filter({ visible: true })
  const form = { open: async () => pane, save: () => pane.locator('.pane-save .btn-primary') }
  await inRounds(page, async (through) => {
    await page.getByRole('button', { name: 'Preferences', exact: true }).click()
    await inEachPane(page, async (text) => {
      const name = text.replace(/\n.*(?=$|, other tab)/s, '')
      if (name !== LOCALE && (await form.save().count())) await through({ name, ...form })
    })
  })
  await inRounds(page, async (through) => {
    await openPane(page, LOCALE)
    await through({ name: LOCALE, ...form })
  })
})
