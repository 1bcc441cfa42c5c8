import type { Platform } from '../../platform'

/**
 * By these the platform knows a person. A new tab has another participant id, but the same keys.
 */
export type PersonKey = `${'account' | 'registration' | 'device'}:${string}`

export interface KnownPerson {
  /** Stands for the device of a page that names none. */
  participantId: string
  accountUserId?: string | null
  registrationId?: string | null
  /** As `deviceMarkOf` returns it. */
  device?: string
}

/** Stands for the id that a browser keeps; that id itself is a secret of its owner. */
export const deviceMarkOf = ({ seals }: Pick<Platform, 'seals'>, registrationDevice: string): string =>
  registrationDevice && seals.fingerprint('device', registrationDevice).slice(0, 22)

/** All that is known of somebody, the surest first. */
export function personKeysOf({ participantId, accountUserId, registrationId, device }: KnownPerson) {
  // "page" keeps a participant id apart from the mark of a browser. Pages choose their ids, and
  // hosts can read the marks of people who register.
  const keys: [PersonKey, ...PersonKey[]] = [`device:${device || `page ${participantId}`}`]
  if (registrationId) keys.unshift(`registration:${registrationId}`)
  if (accountUserId) keys.unshift(`account:${accountUserId}`)
  return keys
}

/**
 * The keys that belong to one person alone, on every page and under every name. Several people may
 * use one browser.
 */
export const ownKeysOf = (keys: readonly PersonKey[] = []): PersonKey[] =>
  keys.filter((key) => !key.startsWith('device:'))

/** The registration by which somebody is in the room. */
export const registrationIdIn = (keys: readonly PersonKey[] = []): string | undefined =>
  keys.find((key) => key.startsWith('registration:'))?.slice('registration:'.length)

/** The mark of somebody's browser, as `deviceMarkOf` returns it. Undefined if their page has named none. */
export const deviceIn = (keys: readonly PersonKey[] = []): string | undefined =>
  keys.find((key) => /^device:(?!page )/.test(key))?.slice('device:'.length)

/** Whether two descriptions may be of one person, though one of them says less. */
export const isSamePerson = (one: readonly PersonKey[] = [], other: readonly PersonKey[] = []): boolean =>
  one.some((key) => other.includes(key))
