/** A round logo that was saved on white would stand in a white square wherever the page is dark. */

type Pixels = Pick<ImageData, 'data' | 'width' | 'height'>

interface Circle {
  x: number
  y: number
  radius: number
}

/** Compressed pictures have pale traces of the logo all around it. */
const WHITE = 200
/** Edges are blurred, and few circles are drawn to the pixel. */
const TOLERANCE = 0.02

/** The circle that the logo fills. Null for every picture that would lose something with what lies around it. */
export function circleOnWhite({ data, width, height }: Pixels): Circle | null {
  const isGround = (x: number, y: number) => {
    const at = (y * width + x) * 4
    return Math.min(data[at]!, data[at + 1]!, data[at + 2]!) >= WHITE
  }
  let [left, top, right, bottom] = [width, height, 0, 0]
  each(width, height, (x, y) => {
    if (isGround(x, y)) return
    left = Math.min(left, x)
    right = Math.max(right, x + 1)
    top = Math.min(top, y)
    bottom = Math.max(bottom, y + 1)
  })
  const radius = (right - left + bottom - top) / 4
  const slack = Math.max(2, radius * TOLERANCE)
  if (radius < 10 || Math.abs(right - left - bottom + top) > slack) return null

  const [x, y] = [(left + right) / 2, (top + bottom) / 2]
  let isRound = true
  each(width, height, (column, row) => {
    const beyond = Math.hypot(column + 0.5 - x, row + 0.5 - y) - radius
    if (beyond > slack && !isGround(column, row)) isRound = false
  })
  // Letters or a star on white touch the circle in a few places only.
  const rim = Array.from({ length: 120 }, (_, at) => (at / 60) * Math.PI)
  const filled = rim.filter(
    (angle) =>
      !isGround(Math.floor(x + Math.cos(angle) * (radius - slack)), Math.floor(y + Math.sin(angle) * (radius - slack))),
  )
  return isRound && filled.length > rim.length * 0.95 ? { x, y, radius } : null
}

function each(width: number, height: number, look: (x: number, y: number) => void): void {
  for (let y = 0; y < height; y++) for (let x = 0; x < width; x++) look(x, y)
}

export function clearAroundRoundLogo(paper: CanvasRenderingContext2D): void {
  const { width, height } = paper.canvas
  const circle = circleOnWhite(paper.getImageData(0, 0, width, height))
  if (!circle) return
  paper.globalCompositeOperation = 'destination-in'
  paper.beginPath()
  // Without the edge, which is half white.
  paper.arc(circle.x, circle.y, circle.radius - 1.5, 0, 2 * Math.PI)
  paper.fill()
}
