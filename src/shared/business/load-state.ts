/*
 * Fills the screen until `dataState.now` is 'ready': with a loading line or, after 'failed', a
 * message whose button calls `again`.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { emptyState } from '../ui/lists/empty-state.ts'
import { dataState } from './store.ts'

/** In place of all views: until there is something to show, people read why. */
export function loadState(again: () => unknown): TemplateResult | typeof nothing {
  if (dataState.now === 'ready') return nothing
  // Every state besides 'ready' and 'failed' counts as loading, so a new one would show this line.
  if (dataState.now !== 'failed') {
    return html`<p id="loading-overlay" class="loading" role="status">Loading your dashboard...</p>`
  }
  const failure = emptyState({
    icon: 'warn',
    title: 'Your business could not be loaded',
    hint: 'Nothing is lost. Check your connection and try again.',
    button: { label: 'Try again', onPress: again, main: true },
  })
  return html`<div role="alert">${failure}</div>`
}
