/*
 * Connects a domain as the sender and follows it until its DNS records are verified. The form, the
 * check and the removal each run manageSender inside act: act keeps the button busy and tells the
 * outcome, and manageSender copies the answer into the settings row. The table is drawn from that
 * row, so a new answer reaches it without being passed along here.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { listOf } from '../../../../shared/rules/values/stored.ts'
import { copyButton } from '../../../../shared/ui/layers/copy-button.ts'
import { badge } from '../../../../shared/ui/lists/badge.ts'
import { dataTable } from '../../../../shared/ui/lists/data-table.ts'
import { field } from '../../../../shared/ui/sheet/edit-sheet/fields.ts'
import type { Settings } from '../../../core/slots/panes.ts'
import { act, type Fields, leaveButton, PLAIN, submitted } from './actions.ts'
import { type DnsRecord, manageSender } from './calls.ts'

/**
 * The names 'local' and 'domain' are what connect reads the inputs by, so they must change
 * together. With novalidate the browser checks nothing and the refusal in connect speaks instead.
 */
export function connectDomain(): TemplateResult {
  return html`<form id="set-domain-connect" class="stack-4 pane-form" novalidate @submit=${submitted(connect)}>
    <div class="pane-pair">
      ${field({
        id: 'set-domain-local',
        label: 'Address',
        value: 'bookings',
        help: 'The part before the @',
        attrs: { ...PLAIN, name: 'local' },
      })}
      ${field({
        id: 'set-domain-name',
        label: 'Your domain',
        attrs: { ...PLAIN, name: 'domain', inputmode: 'url', placeholder: 'yourbusiness.com' },
      })}
    </div>
    <button type="submit" id="set-domain-add" class="btn">Connect domain</button>
  </form>`
}

async function connect(button: HTMLElement, fields: Fields): Promise<void> {
  const domain = fields.of('domain')
  // The text comes trimmed, so a few spaces count as empty too. Nothing is sent, and the focus
  // moves to the field.
  if (!domain) return fields.refuse('domain', 'Enter your domain, like yourbusiness.com.')
  await act(
    button,
    () => manageSender('add', { domain, fromLocal: fields.of('local') }),
    () => 'Domain added. Now add the DNS records below.',
  )
}

/**
 * Rows are keyed by type and name together, because one name can carry several types: "MX send"
 * and "TXT send" stay two rows. Priority is compared with undefined, so a priority of 0 is still
 * shown.
 */
export function domainRecords({ email_domain_records }: Settings): TemplateResult {
  return html`<p class="fld-help">
      Add these records in your domain's DNS settings (where you bought the domain), then press Check DNS. Changes can
      take from a few minutes to a few hours.
    </p>
    ${dataTable({
      label: 'DNS records',
      rows: listOf(email_domain_records) as DnsRecord[],
      keyOf: ({ type, name }) => `${type} ${name}`,
      columns: [
        {
          label: 'Type',
          cell: ({ type, priority }) =>
            html`${type}${priority === undefined ? nothing : html` <small>(priority ${priority})</small>`}`,
        },
        { label: 'Name', cell: ({ type, name }) => toCopy(name, `name of the ${type} record`) },
        { label: 'Value', cell: ({ type, value }) => toCopy(value, `value of the ${type} record`) },
        { label: 'Status', cell: recordBadge },
      ],
    })}
    <div class="flow">
      <button type="button" id="set-domain-verify" class="btn" @click=${verify}>Check DNS</button>
      ${leaveButton({
        id: 'set-domain-remove',
        label: 'Remove domain',
        again: 'Press again to remove',
        leave: () => manageSender('remove', {}),
        done: 'Domain removed.',
      })}
    </div>`
}

/**
 * An answer without an error does not yet mean success: 'pending' and 'failed' both give the "Not
 * verified yet" text. The button is taken from the event at once, since currentTarget is null
 * after the event has been handled.
 */
const verify = ({ currentTarget }: Event) =>
  act(
    currentTarget as HTMLElement,
    () => manageSender('verify', {}),
    ({ status, fromEmail }) =>
      status === 'verified'
        ? `Verified. Emails now go out from ${fromEmail}.`
        : 'Not verified yet. DNS changes can take a few hours; check again later.',
  )

/** Long names break behind their dots. */
const toCopy = (text: string, what: string) =>
  html`<span class="sender-copy">
    <code>${(text.match(/[^.]+\.?/g) ?? []).map((part) => html`${part}<wbr />`)}</code>${copyButton(text, what)}
  </span>`

/**
 * The status is a plain string, so any value other than 'verified' or 'failed' reads as waiting.
 */
function recordBadge({ status }: DnsRecord): TemplateResult {
  if (status === 'verified') return badge('Verified ✓', 'ok')
  return status === 'failed' ? badge('Failed', 'danger') : badge('Waiting')
}
