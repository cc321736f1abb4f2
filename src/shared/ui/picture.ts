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
