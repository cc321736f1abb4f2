/*
 * Checks the rendered invoice as a reader sees it: a helper strips the tags and squeezes white
 * space, and the cases compare the words that are left. Others look at the raw markup, for
 * escaping and for the slots that a payment form can fill. The small helpers for ink, initials and
 * money are tested directly.
 */
import { describe, expect, it } from 'vitest'
import type { InvoiceModel } from '../rules/invoices/invoice-model.ts'
import { bandInk, initials, money, render } from './invoice-doc.ts'

/** What a reader sees, on one line. */
const textOf = (model: InvoiceModel) =>
  render(model)
    .replace(/<[^>]*>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()

// An empty model still gives a whole invoice: the dot stands for the missing initials, dashes for
// the dates, and each sum is zero.
it('says what there is to say about nothing', () => {
  expect(textOf({})).toBe(
    '· INVOICE Issued — Due — Amount due $0.00 Item Qty Amount Subtotal $0.00 Total $0.00 BALANCE $0.00',
  )
})

describe('shows', () => {
  // `regular` is a price per unit, `amount` the sum of the line. Paper therefore compares 120 with
  // 100, and the phone layout 2 × 120 = 240 with 200.
  const item = { name: 'Wash', qty: 2, price: 100, amount: 200, regular: 120 }
  it.each<[string, InvoiceModel, string]>([
    [
      'the regular unit price on paper',
      { layout: 'paper', items: [item] },
      'Wash 2 Regular price $120.00 , now $100.00 $200.00',
    ],
    ['the regular amount on a phone', { items: [item] }, 'Wash 2 Regular price $240.00 , now $200.00'],
    ['no sale where nothing is saved', { items: [{ ...item, regular: 100 }] }, 'Wash 2 $200.00'],
    ['amounts without quantities', { layout: 'paper', items: [item], hide: { qty: true } }, 'Item Amount Wash Regular'],
    ['no money at all', { items: [item], hide: { pricing: true } }, 'Item Wash'],
    [
      'signs',
      {
        lines: [
          { label: 'Code', amount: -15 },
          { label: 'Fee', amount: 0 },
        ],
      },
      'Code −$15.00 Fee +$0.00',
    ],
    [
      'money that went back',
      { layout: 'paper', payments: [{ label: 'Refund', amount: -30 }] },
      'Payments Refund −$30.00',
    ],
    ['a late invoice', { state: 'past_due', meta: { due: 'Jun 12' } }, 'Due Past due · Jun 12'],
    [
      'no due day once everything went back',
      { state: 'refunded', meta: { issued: 'Jun 1', due: 'Jun 12' } },
      'REFUNDED Issued Jun 1 Balance $0.00 Item',
    ],
    ['a company', { billTo: { name: 'Bay', company: 'Bay', attention: 'Carla', ein: '1' } }, 'Bay Attn: Carla EIN 1'],
    [
      'no contact details',
      {
        layout: 'paper',
        billTo: { name: 'Bay', phone: '555' },
        service: { location: '1 Home St', tech: 'Tech: Tess' },
        hide: { customerInfo: true },
      },
      'Billed to Bay Service location Tech: Tess Item',
    ],
    [
      'the way to the shop all the same',
      { service: { location: 'Drop-off at Main Street', atShop: true }, hide: { customerInfo: true } },
      'Service Drop-off at Main Street Item',
    ],
  ])('%s', (_, model, text) => expect(textOf(model)).toContain(text))
})

it('escapes whatever customers and businesses typed', () => {
  // Holds a tag and both kinds of quotes, so it tries to break out of text as well as out of
  // attributes. As a colour it has to give way to the standard one.
  const evil = `<img src=x onerror="alert('1')">`
  const markup = render({
    layout: 'paper',
    number: evil,
    state: evil,
    terms: evil,
    biz: { name: evil, logoUrl: `"${evil}`, primary: `red;${evil}` },
    items: [{ name: evil }, { group: evil }],
    billTo: { name: evil },
  })
  expect(markup).not.toContain('<img src=x')
  expect(markup).not.toContain(`alert('`)
  expect(markup).toContain('--idoc-primary:#104872')
})

it('takes a card only for what is still owed', () => {
  // Lists the slot names in document order: "after" is there in all four states, "pay" only while
  // something is owed.
  const slots = (state: string) => [...render({ state }).matchAll(/data-slot="(\w+)"/g)].map(([, name]) => name)
  expect(['unpaid', 'past_due', 'paid', 'refunded'].map(slots)).toEqual([
    ['pay', 'after'],
    ['pay', 'after'],
    ['after'],
    ['after'],
  ])
})

it.each([
  ['#104872', '#ffffff'],
  ['#FF8C00', '#1b2430'],
  ['fff', '#1b2430'],
  ['red', '#ffffff'],
])('writes on %s in %s', (colour, ink) => expect(bandInk(colour)).toBe(ink))

it('writes names and amounts', () => {
  // `money` drops the sign, so the minus in the refund and code rows above comes from the
  // rendering. What is no number counts as zero, and "&" counts as a word for the initials.
  expect([initials(' shine & co'), initials(''), money(-1234.5), money('x')]).toEqual(['S&', '·', '$1,234.50', '$0.00'])
})
