import { clearAroundRoundLogo } from './round-logo.ts'

/** Photos as phones take them are too large to send: what goes out is made smaller on the device. */

export interface PictureOptions {
  /** Pixels of the longer side; smaller pictures keep their size. */
  longest?: number
  /** From 0 to 1. */
  quality?: number
}

export function fitWithin(width: number, height: number, longest: number): [width: number, height: number] {
  const scale = Math.min(1, longest / Math.max(width, height))
  return [Math.max(1, Math.round(width * scale)), Math.max(1, Math.round(height * scale))]
}

/** A picture file as a JPEG, which is white where the picture was transparent. */
export async function smallerJpeg(file: Blob, { longest = 1600, quality = 0.82 }: PictureOptions = {}): Promise<Blob> {
  const jpeg = await redrawn(file, longest, quality).catch(() => null)
  if (!jpeg) throw new Error('Could not read the photo.')
  return jpeg
}

async function redrawn(file: Blob, longest: number, quality: number): Promise<Blob | null> {
  const image = await createImageBitmap(file)
  const canvas = document.createElement('canvas')
  ;[canvas.width, canvas.height] = fitWithin(image.width, image.height, longest)
  const paper = canvas.getContext('2d')!
  paper.fillStyle = '#fff'
  paper.fillRect(0, 0, canvas.width, canvas.height)
  paper.drawImage(image, 0, 0, canvas.width, canvas.height)
  image.close()
  return new Promise((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality))
}

const PNG_LONGEST = 1200
const PNG_BYTES = 3 * 1024 * 1024
const PNG_TRIES = 6

/** A logo or a drawing (SVG) as a PNG, which stays transparent where it was. */
export async function transparentPng(file: Blob): Promise<Blob> {
  const png = await drawnPng(file).catch(() => null)
  if (!png) throw new Error('Could not read that image.')
  return png
}

async function drawnPng(file: Blob): Promise<Blob | null> {
  const link = URL.createObjectURL(file)
  try {
    const image = new Image()
    image.src = link
    await image.decode()
    // Drawings need not have a size of their own.
    const [width, height] = [image.naturalWidth || 600, image.naturalHeight || 200]
    const canvas = document.createElement('canvas')
    let png: Blob | null = null
    let longest = Math.min(PNG_LONGEST, Math.max(width, height))
    for (let tries = 0; tries < PNG_TRIES && !(png && png.size <= PNG_BYTES); tries++, longest *= 0.7) {
      ;[canvas.width, canvas.height] = fitWithin(width, height, longest)
      const paper = canvas.getContext('2d')!
      paper.drawImage(image, 0, 0, canvas.width, canvas.height)
      clearAroundRoundLogo(paper)
      png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
    }
    return png
  } finally {
    URL.revokeObjectURL(link)
  }
}
