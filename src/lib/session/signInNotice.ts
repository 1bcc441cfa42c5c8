import { text } from '@/lib/language/translate'
import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'

const NOTICE_KEY = 'halvo.session.signInNotice'
const SESSION_REJECTED_TEXT = text('Your session has ended. Please sign in again.')

/** Lets the sign-in page, which this tab opens next, say why the user has to sign in again. */
export function noteSessionRejectedForSignIn(): void {
  writeStorageItem('sessionStorage', NOTICE_KEY, '1')
}

/** The sentence that the sign-in page shows first; empty when there is none. Translate it where it is shown. */
export function readSignInNotice(): string {
  return readStorageItem('sessionStorage', NOTICE_KEY) === null ? '' : SESSION_REJECTED_TEXT
}

export function clearSignInNotice(): void {
  removeStorageItem('sessionStorage', NOTICE_KEY)
}
