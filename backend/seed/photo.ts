import { crc32, deflateSync } from 'node:zlib'

/** A small picture of a sunset over a road, drawn here so that the repository carries no photos. */
export function drawnPhoto(width = 480, height = 320): Buffer {
  const pixels = Buffer.alloc(height * (1 + width * 3))
  let at = 0
  for (let y = 0; y < height; y++) {
    pixels[at++] = 0
    const low = y / height
    for (let x = 0; x < width; x++) {
      const sun = Math.hypot(x - width * 0.65, y - height * 0.5) < height * 0.14
      const road = low > 0.62 && Math.abs(x - width / 2) < (low - 0.55) * width
      const [red, green, blue] = road ? [70, 72, 78] : low > 0.62 ? [64, 110, 76] : sun ? [255, 214, 120] : SKY(low)
      pixels[at++] = red
      pixels[at++] = green
      pixels[at++] = blue
    }
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  header.set([8, 2, 0, 0, 0], 8)
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(pixels)),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

const SKY = (low: number): [number, number, number] => [90 + low * 250, 120 + low * 60, 200 - low * 130]

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type), data])
  const length = Buffer.alloc(4)
  length.writeUInt32BE(data.length)
  const check = Buffer.alloc(4)
  check.writeUInt32BE(crc32(body) >>> 0)
  return Buffer.concat([length, body, check])
}
