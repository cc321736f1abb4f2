import { html, nothing } from 'lit-html'
import { nameColour, nameLetters } from '../rules/messages/conversations.ts'
import { avatar } from '../ui/lists/avatar.ts'
import { icon } from '../ui/page/icons.ts'
import type { Channel, Conversation } from './channel.ts'

/** How people and conversations look, in the list and above their messages. */

export const faceOf = (name: string, size?: 'sm', letters = nameLetters(name)) =>
  avatar({ name, letters, size, colour: nameColour(name) })

export const face = (channel: Channel, conversation: Conversation) =>
  faceOf(channel.nameOf(conversation), undefined, channel.lettersOf(conversation))

/** Tells a customer from a number that nobody knows. */
export const customerMark = (channel: Channel, conversation: Conversation) =>
  channel.isCustomer(conversation) ? html`<span class="mc-mark" title="Customer">${icon('user', 'sm')}</span>` : nothing
