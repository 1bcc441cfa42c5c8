export const EMAIL_MAX_LENGTH = 254

/**
 * Characters that look like blanks, but aren't matched by `\s`. With them, an address in the signed
 * PDF could read like a sentence.
 */
const HIDDEN_BLANK = /[\p{Default_Ignorable_Code_Point}\u2800]/u

/** The one test of an email address for everything about contracts. It does not trim. */
export const isValidContractEmail = (address: unknown): boolean =>
  typeof address === 'string' &&
  address.length <= EMAIL_MAX_LENGTH &&
  !HIDDEN_BLANK.test(address) &&
  /^[^\s@<>]+@[^\s@<>]+\.[^\s@<>]+$/.test(address)
