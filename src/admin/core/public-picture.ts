import { BUSINESS_ID, db } from '../../shared/business/backend.ts'

export const PICTURES = 'catalog-photos'

/** Stores a picture that customers see, and answers with its link. */
export async function storePicture(name: string, picture: Blob): Promise<string> {
  const bucket = db.storage.from(PICTURES)
  const path = `${BUSINESS_ID}/${name}`
  const { error } = await bucket.upload(path, picture, { contentType: picture.type })
  if (error) throw error
  return bucket.getPublicUrl(path).data.publicUrl
}
