import type { Platform } from '../../platform'

/** What the platform knows a person by. A new tab makes a new participant id, and sheds none of these. */
export type PersonKey = `${'account' | 'registration' | 'device'}:${string}`

export interface KnownPerson {
  /** Stands for the device of a page that names none. */
  participantId: string
  accountUserId?: string | null
  registrationId?: string | null
  /** As `deviceMarkOf` answers it. */
  device?: string
}

/** Stands for the id that a browser keeps; that id itself is a secret of its owner. */
export const deviceMarkOf = ({ seals }: Pick<Platform, 'seals'>, registrationDevice: string): string =>
  registrationDevice && seals.fingerprint('device', registrationDevice).slice(0, 22)

/** All that is known of somebody, the surest first. */
export function personKeysOf({ participantId, accountUserId, registrationId, device }: KnownPerson) {
  // A page chooses its id itself, and the marks of browsers are no secret: hosts read them of those who register.
  const keys: [PersonKey, ...PersonKey[]] = [`device:${device || `page ${participantId}`}`]
  if (registrationId) keys.unshift(`registration:${registrationId}`)
  if (accountUserId) keys.unshift(`account:${accountUserId}`)
  return keys
}

/** Those that are one person's alone, on every page and under every name. A browser may have several people. */
export const ownKeysOf = (keys: readonly PersonKey[] = []): PersonKey[] =>
  keys.filter((key) => !key.startsWith('device:'))

/** The registration by which somebody is in the room. */
export const registrationIdIn = (keys: readonly PersonKey[] = []): string | undefined =>
  keys.find((key) => key.startsWith('registration:'))?.slice('registration:'.length)

/** Whether two descriptions may be of one person, though one of them says less. */
export const isSamePerson = (one: readonly PersonKey[] = [], other: readonly PersonKey[] = []): boolean =>
  one.some((key) => other.includes(key))
