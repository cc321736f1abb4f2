import { html, nothing } from 'lit-html'
import { nameColour, nameLetters } from '../rules/messages/conversations.ts'
import { avatar } from '../ui/lists/avatar.ts'
import type { Channel, Conversation } from './channel.ts'

/** How people and conversations look, in the list and above their messages. */

export const faceOf = (name: string, size?: 'sm', letters = nameLetters(name)) =>
  avatar({ name, letters, size, colour: nameColour(name) })

export const face = (channel: Channel, conversation: Conversation) =>
  faceOf(channel.nameOf(conversation), undefined, channel.lettersOf(conversation))

/** A number that nobody knows. */
export const unknownMark = (channel: Channel, conversation: Conversation) =>
  channel.isKnown(conversation) ? nothing : html`<span class="badge badge-neutral">Unknown</span>`
