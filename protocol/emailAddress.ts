/**
 * Excludes characters that separate addresses in a mail's header, and invisible ones: with these,
 * two different addresses look alike.
 */
const WORD = String.raw`[^\s@,;<>"\p{Cc}\p{Cf}]+`
const ADDRESS = new RegExp(String.raw`^${WORD}@${WORD}\.${WORD}$`, 'u')

/** Whether a text has the form of an email address: a name, an "@", and a domain with a dot. */
export const isEmailAddress = (text: string): boolean => text.length <= 254 && ADDRESS.test(text)

/** Exactly one address, with nothing in it that a mail header could read as a second one. */
export const HANDOFF_EMAIL_PATTERN = /^[^\s@,;<>"']+@[^\s@,;<>"']+\.[^\s@,;<>"']+$/
