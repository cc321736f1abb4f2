// Stands in for the maps service's script: a plain map with pins, and look-ups that know the addresses of the seed.
;(() => {
  // `document.currentScript` is set only while the script first runs, so both addresses are read
  // here and kept for later calls. With the script at `/local/maps.js`, `base` is `/local/` and a
  // geocode call goes to `/local/maps/geocode`.
  const base = new URL('.', document.currentScript.src)
  const callback = new URL(document.currentScript.src).searchParams.get('callback')

  // An answer outside the 2xx range throws, so callers handle a refused call and a broken
  // connection in the same `catch`.
  async function ask(call, query) {
    const answer = await fetch(new URL(`maps/${call}?${new URLSearchParams(query)}`, base))
    if (!answer.ok) throw new Error('UNKNOWN_ERROR')
    return answer.json()
  }

  class LatLng {
    /**
     * Takes two numbers, a literal `{ lat, lng }` or another `LatLng`. In the last case `lat` and
     * `lng` are methods, so `read` calls them with the point as `this`; numeric text such as
     * '40.5' becomes 40.5.
     */
    constructor(lat, lng) {
      const point = typeof lat === 'object' ? lat : { lat, lng }
      const read = (value) => Number(typeof value === 'function' ? value.call(point) : value)
      this.point = { lat: read(point.lat), lng: read(point.lng) }
    }
    lat() {
      return this.point.lat
    }
    lng() {
      return this.point.lng
    }
    toJSON() {
      return this.point
    }
  }

  class LatLngBounds {
    points = []
    extend(point) {
      this.points.push(new LatLng(point))
      return this
    }
    isEmpty() {
      return !this.points.length
    }
    /**
     * `axis` is the name of a `LatLng` method, 'lat' or 'lng'. Without points `Math.min` gives
     * Infinity, which is why `fitBounds` asks `isEmpty` first.
     */
    edge(pick, axis) {
      return pick(...this.points.map((point) => point[axis]()))
    }
    getCenter() {
      // Halfway between the outermost points, not their average: longitudes 0, 1 and 10 give 5.
      const middle = (axis) => (this.edge(Math.min, axis) + this.edge(Math.max, axis)) / 2
      return new LatLng(middle('lat'), middle('lng'))
    }
  }

  class Listening {
    listeners = {}
    addListener(name, listener) {
      this.listeners[name] ??= []
      const list = this.listeners[name]
      list.push(listener)
      return { remove: () => list.splice(list.indexOf(listener), 1) }
    }
    fire(name) {
      // Runs over a copy, so a listener that removes itself does not make the next one be skipped.
      // Listeners get no arguments.
      for (const listener of [...(this.listeners[name] ?? [])]) listener()
    }
  }

  const TILE = 256

  class GoogleMap extends Listening {
    /**
     * Filled and emptied by `Marker.setMap`; `draw` places the pins of the markers in it.
     */
    markers = new Set()
    constructor(element, { center = { lat: 0, lng: 0 }, zoom = 10 } = {}) {
      super()
      this.element = element
      this.center = new LatLng(center)
      this.zoom = zoom
      element.style.position = 'relative'
      element.style.overflow = 'hidden'
      element.style.background = '#dfe7ea'
    }
    getDiv() {
      return this.element
    }
    getCenter() {
      return this.center
    }
    getZoom() {
      return this.zoom
    }
    setCenter(point) {
      this.center = new LatLng(point)
      this.draw()
    }
    panTo(point) {
      this.setCenter(point)
    }
    setZoom(zoom) {
      this.zoom = zoom
      this.draw()
    }
    setOptions() {}
    fitBounds(bounds) {
      if (bounds.isEmpty()) return
      const wide = bounds.edge(Math.max, 'lng') - bounds.edge(Math.min, 'lng')
      const high = bounds.edge(Math.max, 'lat') - bounds.edge(Math.min, 'lat')
      // Height weighs 1.4 times as much as width, the lower bound keeps a single point from
      // dividing by zero, and the last factor leaves a margin. A width of 0.1 and a height of 0.05
      // degrees give 0.13; on an element 512 pixels wide that is log2(2 × 360 / 0.13) ≈ 12.4, so
      // zoom 12. Rounding down shows more rather than less.
      const degrees = Math.max(wide, high * 1.4, 0.0001) * 1.3
      this.zoom = Math.floor(Math.log2((Math.max(this.element.clientWidth, TILE) / TILE) * (360 / degrees)))
      // `setCenter` also draws, so the zoom has to be set before it.
      this.setCenter(bounds.getCenter())
    }
    draw() {
      // At zoom 0 the 360 degrees take 256 pixels, and each step doubles that. At zoom 10 a degree
      // is about 728 pixels, so a place 0.1 degrees east of the centre lies 73 pixels to the
      // right.
      const pixelsPerDegree = (TILE * 2 ** this.zoom) / 360
      for (const { place, pin } of this.markers) {
        const x = (place.lng() - this.center.lng()) * pixelsPerDegree
        // Latitude grows upwards but `top` grows downwards, so the subtraction is the other way
        // round than for `x`.
        const y = (this.center.lat() - place.lat()) * pixelsPerDegree * 1.3
        pin.style.left = `calc(50% + ${Math.round(x)}px)`
        pin.style.top = `calc(50% + ${Math.round(y)}px)`
      }
    }
  }

  class Marker extends Listening {
    constructor({ position, map, label, icon, title } = {}) {
      super()
      this.place = new LatLng(position)
      this.pin = document.createElement('button')
      this.pin.type = 'button'
      this.pin.title = title ?? ''
      this.pin.textContent = typeof label === 'object' ? label.text : (label ?? '')
      this.pin.style.cssText =
        'position:absolute;transform:translate(-50%,-50%);width:28px;height:28px;padding:0;border:2px solid #fff;border-radius:50%'
      this.pin.style.background = icon?.fillColor ?? '#c00'
      this.pin.style.color = label?.color ?? '#fff'
      this.pin.addEventListener('click', () => this.fire('click'))
      // Comes last, because `setMap` draws at once and needs both the place and the pin.
      if (map) this.setMap(map)
    }
    getPosition() {
      return this.place
    }
    /**
     * Leaves the former map before joining the new one, so a marker is never in two sets. Calling
     * it with null only takes the pin away.
     */
    setMap(map) {
      this.map?.markers.delete(this)
      this.pin.remove()
      this.map = map
      if (!map) return
      map.markers.add(this)
      map.element.append(this.pin)
      map.draw()
    }
  }

  class Geocoder {
    /**
     * Serves callers with a callback and callers that await. With `done`, a failure arrives as a
     * status and the promise still resolves; without it, anything but 'OK' rejects with the status
     * as `code`.
     */
    async geocode({ address }, done) {
      let results = []
      // Stays like this when `ask` throws, since the `catch` below leaves it alone.
      let status = 'UNKNOWN_ERROR'
      try {
        const found = await ask('geocode', { address })
        results = found.map((point) => ({ geometry: { location: new LatLng(point) }, formatted_address: address }))
        status = results.length ? 'OK' : 'ZERO_RESULTS'
      } catch {}
      if (done) done(results, status)
      else if (status !== 'OK') throw Object.assign(new Error(`GEOCODER: ${status}`), { code: status })
      return { results }
    }
  }

  class DistanceMatrixService {
    async getDistanceMatrix({ origins, destinations }, done) {
      // An address is sent as it is, a point as 'lat,lng', for example '40.1,-75.2', the form that
      // `find` on the server reads as coordinates.
      const text = (place) => (typeof place === 'string' ? place : Object.values(new LatLng(place).toJSON()).join())
      try {
        // Asks once for each pair, so two origins and three destinations make six requests, and
        // one that fails fails the whole matrix. Rows follow the origins and elements the
        // destinations.
        const answer = {
          rows: await Promise.all(
            origins.map(async (from) => ({
              elements: await Promise.all(destinations.map((to) => ask('drive', { from: text(from), to: text(to) }))),
            })),
          ),
        }
        done?.(answer, 'OK')
        return answer
      } catch (error) {
        if (!done) throw error
        done(null, 'UNKNOWN_ERROR')
      }
    }
  }

  class Autocomplete extends Listening {
    constructor(input) {
      super()
      const list = document.createElement('div')
      list.className = 'pac-container'
      list.style.cssText = 'position:absolute;z-index:100000;background:#fff;color:#111;border:1px solid #999'
      // Counts the requests, so that a slow answer to earlier typing cannot replace the
      // suggestions for later typing.
      let asked = 0
      const close = () => list.remove()
      input.addEventListener('blur', () => setTimeout(close, 200))
      input.addEventListener('input', async (event) => {
        // A picked address is written by the page itself and asks for no more suggestions.
        if (!event.isTrusted) return
        const mine = ++asked
        const places = await ask('places', { typed: input.value }).catch(() => [])
        if (mine !== asked) return
        list.replaceChildren(...places.map((place) => this.suggestion(place, input, close)))
        if (!places.length) return close()
        // The rectangle is measured from the visible window, while the list is positioned in the
        // page, hence the added scroll offsets.
        const { left, bottom, width } = input.getBoundingClientRect()
        list.style.left = `${left + window.scrollX}px`
        list.style.top = `${bottom + window.scrollY}px`
        list.style.width = `${width}px`
        document.body.append(list)
      })
    }
    suggestion(place, input, close) {
      const item = document.createElement('div')
      item.className = 'pac-item'
      item.textContent = place.address
      item.style.cssText = 'padding:8px;cursor:pointer'
      item.addEventListener('mousedown', (event) => {
        // Keeps the focus in the input while a suggestion is pressed, so the press does not set
        // off the `blur` that closes the list.
        event.preventDefault()
        this.place = {
          formatted_address: place.address,
          place_id: `local-${place.id}`,
          geometry: { location: new LatLng(place.lat, place.lng) },
        }
        // Writing the value from a script raises no `input` event. The place is stored before
        // 'place_changed' fires, because listeners read it through `getPlace`.
        input.value = place.address
        close()
        this.fire('place_changed')
      })
      return item
    }
    getPlace() {
      return this.place
    }
  }

  window.google = {
    maps: {
      LatLng,
      LatLngBounds,
      Map: GoogleMap,
      Marker,
      Geocoder,
      DistanceMatrixService,
      GeocoderStatus: { OK: 'OK', ZERO_RESULTS: 'ZERO_RESULTS' },
      DistanceMatrixStatus: { OK: 'OK' },
      TravelMode: { DRIVING: 'DRIVING' },
      UnitSystem: { METRIC: 0, IMPERIAL: 1 },
      SymbolPath: { CIRCLE: 0 },
      places: { Autocomplete },
      event: {
        addListener: (target, name, listener) => target.addListener(name, listener),
        clearInstanceListeners: (target) => {
          // The pin of a marker keeps its own click handler, but `fire` then finds nobody to call.
          target.listeners = {}
        },
        trigger: (target, name) => {
          target.fire(name)
          if (name === 'resize') target.draw()
        },
      },
    },
  }
  // Runs last, because the page's callback may use `window.google` right away.
  if (callback && typeof window[callback] === 'function') window[callback]()
})()
