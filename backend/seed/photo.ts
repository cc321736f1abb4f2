/*
 * Draws PNG pictures in memory from a function that gives the colour of each pixel. `png` lays out
 * the raw rows, compresses them and wraps them in chunks; `drawnPhoto` and `drawnSignature` only
 * supply size and colours. Nothing is random, so equal sizes give equal pictures.
 */
import { crc32, deflateSync } from 'node:zlib'

type Colour = readonly [red: number, green: number, blue: number]

/** Pictures are drawn here, so that the repository carries none. */
function png(width: number, height: number, colourAt: (x: number, y: number) => Colour): Buffer {
  // Each row starts with one extra byte, the PNG filter type. `Buffer.alloc` leaves it at 0, which
  // means unfiltered, so only the colours need writing.
  const pixels = Buffer.alloc(height * (1 + width * 3))
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) pixels.set(colourAt(x, y), y * (1 + width * 3) + 1 + x * 3)
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  // Eight bits per channel and colour type 2, plain RGB, which must agree with the three bytes per
  // pixel above.
  header.set([8, 2, 0, 0, 0], 8)
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(pixels)),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

/** A small picture of a sunset over a road. */
export function drawnPhoto(width = 480, height = 320): Buffer {
  return png(width, height, (x, y) => {
    const low = y / height
    // The road widens downwards: at 0.75 of the height it reaches 0.2 of the width to either side,
    // 96 of 480 pixels. Road and grass are tested before the sun, so the horizon cuts off its
    // lower edge.
    if (low > 0.62 && Math.abs(x - width / 2) < (low - 0.55) * width) return [70, 72, 78]
    if (low > 0.62) return [64, 110, 76]
    return Math.hypot(x - width * 0.65, y - height * 0.5) < height * 0.14 ? [255, 214, 120] : SKY(low)
  })
}

/** A name written with a finger, as the signature field keeps it. */
function drawnSignature(width = 360, height = 120): Buffer {
  const ink = new Set<number>()
  for (let step = 0; step < 3000; step++) {
    const way = step / 3000
    // Loops that get flatter towards the end, where the hand hurries.
    const x = Math.round(width * (0.1 + 0.78 * way) + 16 * Math.cos(way * 50))
    // Even at full swing the stroke stays inside the picture, which matters because an x beyond
    // the width would land in the next row of `ink`.
    const y = Math.round(height * (0.52 + 0.34 * (1 - way) ** 1.5 * Math.sin(way * 50) + 0.08 * Math.sin(way * 9)))
    for (const dx of [0, 1, 2]) for (const dy of [0, 1, 2]) ink.add((y + dy) * width + x + dx)
  }
  return png(width, height, (x, y) => (ink.has(y * width + x) ? [26, 32, 48] : [255, 255, 255]))
}

/**
 * Drawn while the module loads, before `SKY` below has its value, so `drawnSignature` must not use
 * `SKY`.
 */
export const SIGNATURE = `data:image/png;base64,${drawnSignature().toString('base64')}`

/**
 * Stays within a byte up to 0.66 of the height; red would then pass 255 and wrap round. The land
 * takes over at 0.62, where red is 245.
 */
const SKY = (low: number): Colour => [90 + low * 250, 120 + low * 60, 200 - low * 130]

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type), data])
  const length = Buffer.alloc(4)
  length.writeUInt32BE(data.length)
  const check = Buffer.alloc(4)
  // The checksum covers type and data, while the length counts the data alone.
  check.writeUInt32BE(crc32(body) >>> 0)
  return Buffer.concat([length, body, check])
}
