export const EMAIL_MAX_LENGTH = 254

/** The one test of an e-mail address for everything about contracts. It does not trim. */
export const isValidContractEmail = (address: unknown): boolean =>
  typeof address === 'string' &&
  address.length <= EMAIL_MAX_LENGTH &&
  /^[^\s@<>]+@[^\s@<>]+\.[^\s@<>]+$/.test(address)
