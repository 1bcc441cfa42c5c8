import { refuseUnless } from './refusals'

/** For each account. An upload stays in memory until it is saved, or has had its turn to be prepared. */
const MAX_AT_ONCE = 20
/** The accounts of the uploads that are being saved now. */
const uploaders: string[] = []

/** Saves an upload, unless too many others of its account are under way. */
export async function saveUpload<Saved>(ownerId: string, save: () => Promise<Saved>): Promise<Saved> {
  refuseUnless(uploaders.filter((one) => one === ownerId).length < MAX_AT_ONCE, 'uploads_busy')
  uploaders.push(ownerId)
  try {
    return await save()
  } finally {
    uploaders.splice(uploaders.indexOf(ownerId), 1)
  }
}
