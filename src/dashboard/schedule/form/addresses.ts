import { isEmailAddress } from '@protocol/emailAddress'
import { text } from '@/lib/language/translate'
import { normalizeEmailList } from '@/public/model/webinar/settingReaders'
import type { Invitee } from './meetingForm'

export const INVALID_ADDRESS = text('Enter a valid email address.')
const REPEATED_ADDRESS = text('That email has already been added.')

/** The list with the typed entries; if they can't be added, the unchanged list and the reason. */
export interface Addition<Entry> {
  list: readonly Entry[]
  error?: typeof INVALID_ADDRESS | typeof REPEATED_ADDRESS
}

/** Adds the typed addresses, one or several. */
export function addAddresses(list: readonly string[], typed: string): Addition<string> {
  const addresses = normalizeEmailList(typed)
  if (!addresses.every(isEmailAddress)) return { list, error: INVALID_ADDRESS }
  const added = addresses.filter((address) => !list.includes(address))
  return addresses.length > 0 && added.length === 0
    ? { list, error: REPEATED_ADDRESS }
    : { list: [...list, ...added] }
}

/** An invitee who is still being typed. */
export type InviteeDraft = Pick<Invitee, 'email' | 'name'>

export const NO_INVITEE: InviteeDraft = { email: '', name: '' }

/** Adds the typed invitee; an empty address adds nobody. */
export function addInvitee(list: readonly Invitee[], draft: InviteeDraft): Addition<Invitee> {
  const email = draft.email.trim().toLowerCase()
  if (!email) return { list }
  if (!isEmailAddress(email)) return { list, error: INVALID_ADDRESS }
  if (list.some((invitee) => invitee.email.toLowerCase() === email)) return { list, error: REPEATED_ADDRESS }
  return { list: [...list, { email, name: draft.name.trim(), status: 'pending' }] }
}
