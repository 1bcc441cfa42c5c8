import { fieldsOf, toKey, type EventFields, type EventLike } from '../eventFields'

const GATED_ACCESS = ['passcode', 'password', 'token_gated', 'token-gated', 'token']

/** Records hold switches as booleans or as texts from older forms. */
export const isSetFlag = (value: unknown): boolean =>
  value === true || (typeof value === 'string' && ['true', '1', 'yes', 'on'].includes(toKey(value)))

const isSetOff = (value: unknown): boolean =>
  value === false || (typeof value === 'string' && toKey(value) === 'false')

export interface OpenAccessOptions {
  /** Also counts a webinar as open if its record doesn't mention registration. */
  allowUnsetRegistration?: boolean
  /** Ignores the room's password, because the room itself asks for it. */
  allowRoomPassword?: boolean
}

/** Whether visitors join a webinar without registering and without a code. */
export function isOpenAccessWebinar(
  webinar: EventLike,
  { allowUnsetRegistration = false, allowRoomPassword = false }: OpenAccessOptions = {},
): boolean {
  if (!webinar) return false
  const fields = fieldsOf(webinar)
  const blocks: EventFields[] = [fields, fields.webinar_settings, fields.webinarSettings].map((block) =>
    fieldsOf(block as EventLike),
  )
  const isAny = (test: (value: unknown) => boolean, ...names: string[]) =>
    blocks.some((block) => names.some((name) => test(block[name])))

  if (GATED_ACCESS.includes(toKey(fields.access_type) || toKey(fields.accessType))) return false
  if (isAny(isSetFlag, 'require_registration', 'requireRegistration')) return false
  const isSaidOpen = isAny(isSetOff, 'require_registration', 'requireRegistration')
  if (!isSaidOpen && !allowUnsetRegistration) return false
  if (isAny(isSetFlag, 'require_passcode', 'requirePasscode')) return false
  const passwordFields = ['require_password', 'requirePassword', 'password_required', 'passwordRequired']
  return allowRoomPassword || !isAny(isSetFlag, ...passwordFields)
}
