import './vehicle-drawing.css'
import { html, nothing, svg as part, type SVGTemplateResult, type TemplateResult } from 'lit-html'
import { type DamageMark, markColor } from '../rules/jobs/inspect.ts'

export { COLORS } from '../rules/jobs/inspect.ts'

/**
 * The car on which damage is marked. Marks are stored as fractions of the whole picture, so the places of its three views
 * must stay where they are.
 */

const WIDTH = 600
const HEIGHT = 520

interface DrawingOptions {
  marks: readonly DamageMark[]
  /** Of the inspection before; faded and out of reach. */
  prevMarks?: readonly DamageMark[]
  selectedId?: string | null
}

export function svg({ marks, prevMarks = [], selectedId }: DrawingOptions): TemplateResult {
  return html`<svg
    class="vd"
    viewBox="0 0 ${WIDTH} ${HEIGHT}"
    role="img"
    aria-label="Vehicle diagram: left side, top and right side"
  >
    <text class="vd-label" x="8" y="22">Left side</text>
    ${side}
    <text class="vd-label" x="8" y="196">Top</text>
    ${top}
    <text class="vd-label" x="8" y="370">Right side</text>
    <g transform="translate(${WIDTH} 340) scale(-1 1)">${side}</g>
    ${prevMarks.map((each, at) => mark(each, at, 'prev'))}
    ${marks.map((each, at) => mark(each, at, each.id === selectedId ? 'sel' : ''))}
  </svg>`
}

const side = part`
  <path class="vd-body" d="M40 114q0-22 24-28l102-13q37-33 76-37h128q48 2 92 36l74 6q26 6 26 32v16q-2 6-12 6h-70a30 30 0 0 0-60 0H180a30 30 0 0 0-60 0H52q-12-2-12-18z" />
  <path class="vd-glass" d="M188 76l38-29q8-5 18-5h69v34zM327 76V42h43q34 2 66 34z" />
  <path class="vd-line" d="M320 80v48M296 88h14M416 88h14" />
  ${[150, 450].map((x) => part`<circle class="vd-wheel" cx=${x} cy="132" r="26" /><circle class="vd-hub" cx=${x} cy="132" r="10" />`)}`

const top = part`
  <rect class="vd-body" x="60" y="190" width="480" height="140" rx="58" />
  <path class="vd-glass" d="M200 208q-26 52 0 104l38-14q-14-38 0-76zM432 210q22 50 0 100l-38-13q12-37 0-74z" />
  <rect class="vd-roof" x="242" y="218" width="148" height="84" rx="14" />
  <path class="vd-line" d="M150 200q-32 60 0 120" />`

function mark({ id, x, y, type }: DamageMark, at: number, look: string): SVGTemplateResult {
  const [cx, cy] = [(x * WIDTH).toFixed(1), (y * HEIGHT).toFixed(1)]
  return part`<g class="vd-mark ${look}" data-mark=${id.replace(/[^\w-]/g, '')}>
    ${look === 'prev' ? nothing : part`<circle class="vd-reach" cx=${cx} cy=${cy} r="34" />`}
    <circle cx=${cx} cy=${cy} r="16" fill=${markColor(type)} />
    <text x=${cx} y=${(y * HEIGHT + 5.5).toFixed(1)}>${at + 1}</text>
  </g>`
}

/** A side has its parts in the same places, seen from the other end. */
const SIDE_PLACES = {
  'front fender': [115, 100],
  'front door': [255, 105],
  'rear door': [375, 105],
  'rear fender': [500, 98],
}
const TOP_PLACES = {
  Hood: [135, 260],
  Windshield: [215, 260],
  Roof: [316, 260],
  'Rear window': [425, 260],
  Trunk: [490, 260],
  'Front bumper': [72, 260],
  'Rear bumper': [530, 260],
}

/** The parts of the car by name, for those who don't point at them. */
export const PLACES: readonly { name: string; x: number; y: number }[] = [
  ...Object.entries(TOP_PLACES),
  ...Object.entries(SIDE_PLACES).map(([name, [x, y]]) => [`Left ${name}`, [x, y]] as const),
  ...Object.entries(SIDE_PLACES).map(([name, [x = 0, y = 0]]) => [`Right ${name}`, [WIDTH - x, y + 340]] as const),
].map(([name, [x = 0, y = 0]]) => ({ name, x: x / WIDTH, y: y / HEIGHT }))

/** The part of the car that a mark is on, or nearest to. */
export function placeOf({ x, y }: Pick<DamageMark, 'x' | 'y'>): string {
  const distance = (place: (typeof PLACES)[number]) => Math.hypot((place.x - x) * WIDTH, (place.y - y) * HEIGHT)
  return PLACES.reduce((nearest, place) => (distance(place) < distance(nearest) ? place : nearest)).name
}

/** Where a press hit the drawing, as fractions of its width and height. */
export function point({ clientX, clientY }: MouseEvent, drawing: Element): { x: number; y: number } {
  const { left, top, width, height } = drawing.getBoundingClientRect()
  const within = (share: number) => Math.min(1, Math.max(0, share))
  return { x: within((clientX - left) / width), y: within((clientY - top) / height) }
}
