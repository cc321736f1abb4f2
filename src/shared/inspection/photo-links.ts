/*
 * Sets up the one set of signed links that stored inspection photos share.
 */
import { db } from '../business/backend.ts'
import { changed } from '../business/store.ts'
import { SignedLinks } from '../platform/signed-links.ts'

export const BUCKET = 'inspection-photos'

export const photoLinks = new SignedLinks(db, BUCKET, changed)
