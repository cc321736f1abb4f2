import { html, render } from 'lit-html'
import { icon } from './icons.ts'

/** For the place left of a sheet's title. */
export function backButton(onPress: () => void): Element {
  const place = document.createElement('div')
  render(
    html`<button type="button" class="btn btn-icon" aria-label="Back" @click=${onPress}>${icon('back')}</button>`,
    place,
  )
  return place
}
