import './alert-content.css'
import { html, type TemplateResult } from 'lit-html'
import { type IconName, icon } from '../../../shared/ui/page/icons.ts'

interface AlertContent {
  icon: IconName
  title: unknown
  text: string
  at: string
  when: string
}

/** What a `bell-comment` button says: one line above the views, a card behind the bell. */
export const alertContent = ({ icon: name, title, text, at, when }: AlertContent): TemplateResult =>
  html`${icon(name, 'sm')}
    <strong>${title}</strong>
    <span class="cut al-text">${text}</span>
    <time class="row-sub" datetime=${at}>${when}</time>`
