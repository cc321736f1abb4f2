// Stands in for the card processor's script: a plain card field that gives one-time tokens.
;(() => {
  // The keys are compared as text. Numbers of 16 digits such as these are still exact in
  // JavaScript, so they turn into the very digits that somebody types.
  const TOKENS = {
    4111111111111111: 'cnon:card-nonce-ok',
    4000000000000002: 'cnon:card-nonce-declined',
  }

  function makeCard() {
    const input = document.createElement('input')
    input.placeholder = 'Card number'
    input.inputMode = 'numeric'
    input.autocomplete = 'off'
    input.setAttribute('aria-label', 'Card number')
    input.style.cssText =
      'box-sizing:border-box;width:100%;padding:12px;font-size:16px;border:1px solid;border-radius:6px'

    return {
      async attach(container) {
        const box = typeof container === 'string' ? document.querySelector(container) : container
        if (!box) throw new Error('The element for the card field was not found.')
        box.append(input)
      },
      // Spaces and dashes don't matter: "4111 1111 1111 1111" gives a token and `last4` "1111".
      // The number ending in 0002 has status OK as well, and only its token differs. A wrong or
      // empty number is returned as an error, not thrown, so callers have to look at `status`.
      async tokenize() {
        const number = input.value.replace(/\D/g, '')
        const token = TOKENS[number]
        if (token) return { status: 'OK', token, details: { card: { brand: 'VISA', last4: number.slice(-4) } } }
        const message = number ? 'Card number is not valid.' : 'Enter a card number.'
        return { status: 'Invalid', errors: [{ type: 'VALIDATION_ERROR', field: 'cardNumber', message }] }
      },
      async destroy() {
        input.remove()
      },
    }
  }

  window.Square = {
    payments(appId, locationId) {
      if (!appId || !locationId) throw new Error('The application id and the location id are needed.')
      return { card: async () => makeCard() }
    },
  }
})()
