import { loadMaps } from './maps.ts'

const bound = new WeakSet<HTMLInputElement>()

/**
 * Offers addresses while one is typed. A picked one arrives like typed text, as an input event. Without the maps service
 * the field simply stays a text field.
 */
export async function initAddressAutocomplete(input: HTMLInputElement): Promise<void> {
  if (bound.has(input)) return
  bound.add(input)
  const maps = await loadMaps()
  if (!maps?.places || !input.isConnected) return
  const completion = new maps.places.Autocomplete(input, {
    types: ['address'],
    componentRestrictions: { country: 'us' },
    fields: ['formatted_address', 'geometry', 'place_id'],
  })
  completion.addListener('place_changed', () => {
    const { formatted_address, geometry } = completion.getPlace()
    if (!formatted_address || !geometry) return
    input.value = formatted_address
    input.dispatchEvent(new Event('input', { bubbles: true }))
  })
  // The service switches the field off when it does not take the key.
  const typeByHand = () => {
    input.disabled = false
    input.classList.remove('gm-err-autocomplete')
    input.placeholder = 'Street, city, state, ZIP'
  }
  document.addEventListener('tovrena:maps-refused', typeByHand, { once: true })
}
