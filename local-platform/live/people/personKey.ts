import type { Platform } from '../../platform'

/** What the platform knows a person by. A new tab makes a new participant id, and sheds none of these. */
export type PersonKey = `${'account' | 'registration' | 'device'}:${string}`

interface Known {
  participantId: string
  accountUserId?: string | null
  registrationId?: string | null
  /** As `deviceMarkOf` answers it. */
  device?: string
}

/** Stands for the id that a browser keeps; that id itself is a secret of its owner. */
export const deviceMarkOf = ({ seals }: Pick<Platform, 'seals'>, registrationDevice: string): string =>
  registrationDevice && seals.fingerprint('device', registrationDevice).slice(0, 22)

/** All that is known of somebody, the surest first. A page that names no device is one of its own. */
export function personKeysOf({ participantId, accountUserId, registrationId, device }: Known) {
  const keys: [PersonKey, ...PersonKey[]] = [`device:${device || participantId}`]
  if (registrationId) keys.unshift(`registration:${registrationId}`)
  if (accountUserId) keys.unshift(`account:${accountUserId}`)
  return keys
}
