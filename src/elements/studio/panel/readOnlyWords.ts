import { text } from '@/lib/language/text'
import type { LibrarySource } from '../../library/ElementLibraryStore'

export const SIGN_IN_HINT = text('Sign in to create and change elements.')

/** Why this person can't make elements here. */
export const whyReadOnly = (access: LibrarySource['access']): string =>
  access === 'guest' ? SIGN_IN_HINT : text('Only the room’s owner and their team can change its elements.')

/** Why an element or a folder cannot be changed, in two words. */
export function readOnlyMark(access: LibrarySource['access'], isShared: boolean): string {
  if (access === 'guest') return text('Sign in required')
  return isShared ? text('Shared · read only') : text('Read only')
}
