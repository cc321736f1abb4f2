/** Turns a canvas into a pad for finger, pen and mouse, and its ink into a picture. */
export interface SignaturePad {
  isEmpty(): boolean
  clear(): void
  /** Fits the canvas to its place on the screen, and empties it. */
  resize(): void
  /** A PNG on white that is never wider than it was drawn. */
  toDataURL(maxWidth?: number): string
}

interface Point {
  x: number
  y: number
}

const INK = '#0f1b2a'
const INK_WIDTH = 2.6

export function attach(canvas: HTMLCanvasElement): SignaturePad {
  const context = canvas.getContext('2d')!
  let strokes: Point[][] = []
  let pointer: number | null = null
  let isSized = false

  /** In the canvas's own pixels; none while it is hidden. */
  function room(): { width: number; height: number; ratio: number } | null {
    const { width, height } = canvas.getBoundingClientRect()
    const ratio = window.devicePixelRatio || 1
    return width ? { width: Math.round(width * ratio), height: Math.round(height * ratio), ratio } : null
  }

  function size(): void {
    const box = room()
    if (!box) return
    isSized = true
    canvas.width = box.width
    canvas.height = box.height
    context.scale(box.ratio, box.ratio)
    Object.assign(context, { lineWidth: INK_WIDTH, lineCap: 'round', lineJoin: 'round', strokeStyle: INK })
  }

  function resize(): void {
    if (!room()) return
    size()
    strokes = []
  }

  /** A phone that is turned must not lose the signature: it stays, smaller if it would not fit. */
  function follow(): void {
    const box = room()
    if (!box || (isSized && box.width === canvas.width && box.height === canvas.height)) return
    size()
    const points = strokes.flat()
    const scale = Math.min(
      1,
      box.width / box.ratio / Math.max(...points.map(({ x }) => x)),
      box.height / box.ratio / Math.max(...points.map(({ y }) => y)),
    )
    strokes = strokes.map((stroke) => stroke.map(({ x, y }) => ({ x: x * scale, y: y * scale })))
    for (const stroke of strokes) stroke.reduce(drawSegment)
  }

  function drawSegment(from: Point, to: Point): Point {
    context.beginPath()
    context.moveTo(from.x, from.y)
    context.lineTo(to.x, to.y)
    context.stroke()
    return to
  }

  function pointOf({ clientX, clientY }: PointerEvent): Point {
    const { left, top } = canvas.getBoundingClientRect()
    return { x: clientX - left, y: clientY - top }
  }

  canvas.style.touchAction = 'none'
  canvas.addEventListener('pointerdown', (event) => {
    // A palm that comes to rest beside the finger writes nothing.
    if (pointer !== null || event.button > 0) return
    follow()
    pointer = event.pointerId
    strokes.push([pointOf(event)])
    try {
      canvas.setPointerCapture(pointer)
    } catch {
      // The pointer has left already.
    }
  })
  canvas.addEventListener('pointermove', (event) => {
    const stroke = strokes.at(-1)
    if (event.pointerId !== pointer || !stroke) return
    const point = pointOf(event)
    drawSegment(stroke.at(-1)!, point)
    stroke.push(point)
    canvas.dispatchEvent(new Event('signature-ink'))
  })
  for (const end of ['pointerup', 'pointercancel', 'pointerleave'] as const) {
    canvas.addEventListener(end, (event) => {
      if (event.pointerId === pointer) pointer = null
    })
  }
  resize()
  new ResizeObserver(follow).observe(canvas)

  return {
    isEmpty: () => !strokes.some((stroke) => stroke.length > 1),
    clear: () => {
      context.save()
      context.resetTransform()
      context.clearRect(0, 0, canvas.width, canvas.height)
      context.restore()
      strokes = []
    },
    resize,
    toDataURL: (maxWidth = 600) => {
      const scale = Math.min(1, maxWidth / canvas.width)
      const picture = document.createElement('canvas')
      picture.width = Math.round(canvas.width * scale)
      picture.height = Math.round(canvas.height * scale)
      const drawing = picture.getContext('2d')!
      drawing.fillStyle = '#fff'
      drawing.fillRect(0, 0, picture.width, picture.height)
      drawing.drawImage(canvas, 0, 0, picture.width, picture.height)
      return picture.toDataURL('image/png')
    },
  }
}
