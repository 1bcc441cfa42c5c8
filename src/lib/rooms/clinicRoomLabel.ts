import type { User } from '../session/user'

export type Account = Pick<User, string> | null | undefined

/** Whether the account belongs to a clinic, whose rooms hold visits. */
export function isClinicTelehealthAccount(account: Account): boolean {
  const profile = account?.partnerProfile as { kind?: unknown } | null | undefined
  return profile?.kind === 'clinic-telehealth'
}

/** A "meeting room" is a clinic room, too; a "waiting room" is not. */
const ROOM_WORDS = /\b(?:(?:waiting|breakout|clinic)[\s-]+rooms?|(?:meeting )?(rooms?))\b/gi

function prefixFor(phrase: string): string {
  if (phrase === phrase.toUpperCase()) return 'CLINIC '
  return /^[MR]/.test(phrase) ? 'Clinic ' : 'clinic '
}

/** A text of the interface as clinics read it: their rooms are "Clinic Rooms". */
export function clinicRoomLabel<Text>(account: Account, text: Text): Text | string {
  const isClinic = isClinicTelehealthAccount(account) || account?.clinicRoomDisplay === true
  if (!isClinic || typeof text !== 'string') return text
  return text.replaceAll(ROOM_WORDS, (phrase: string, word?: string) =>
    word ? prefixFor(phrase) + word : phrase,
  )
}
