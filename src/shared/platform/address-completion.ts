import { loadMaps } from './maps.ts'

/** What the maps service knows of an address, under the names that an address entry stores. */
export interface PickedPlace {
  place_id: string | null
  lat: number
  lng: number
}

const bound = new WeakSet<HTMLInputElement>()
const picked = new WeakMap<HTMLInputElement, PickedPlace & { address: string }>()

/** The place of the suggestion that was picked in a field; null as soon as its text says something else. */
export function pickedPlace(input: HTMLInputElement): PickedPlace | null {
  const known = picked.get(input)
  if (known?.address !== input.value) return null
  const { address, ...place } = known
  return place
}

/**
 * Offers addresses while one is typed. A picked one arrives like typed text, as an input event. Without the maps service
 * the field simply stays a text field.
 */
export async function initAddressAutocomplete(input: HTMLInputElement): Promise<void> {
  if (bound.has(input)) return
  bound.add(input)
  const maps = await loadMaps()
  if (!maps?.places || !input.isConnected) {
    // The service may be there the next time.
    bound.delete(input)
    return
  }
  const completion = new maps.places.Autocomplete(input, {
    types: ['address'],
    componentRestrictions: { country: 'us' },
    fields: ['formatted_address', 'geometry', 'place_id'],
  })
  completion.addListener('place_changed', () => {
    const { formatted_address: address, geometry, place_id = null } = completion.getPlace()
    if (!address || !geometry?.location) return
    input.value = address
    picked.set(input, { address, place_id, ...geometry.location.toJSON() })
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
