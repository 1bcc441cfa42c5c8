import { textOf } from '@protocol/fields'

/** An error of the media network; `code` tells cases apart. */
export class MediaError extends Error {
  readonly code: string

  constructor(code: string, message: string, options?: ErrorOptions) {
    super(message, options)
    this.name = 'MediaError'
    this.code = code
  }
}

interface ErrorFacts {
  name: string
  code: string
  message: string
}

function factsOf(error: unknown): ErrorFacts {
  const facts = typeof error === 'object' && error !== null ? error : { message: error }
  const { name, code, message } = facts as Partial<Record<keyof ErrorFacts, unknown>>
  return { name: textOf(name), code: textOf(code), message: textOf(message) }
}

/** The message of whatever was thrown, for logs. */
export const errorMessageOf = (error: unknown): string => factsOf(error).message

/** Whether the error's name or code is one of these. */
export const hasErrorName = (error: unknown, names: readonly string[]) => {
  const { name, code } = factsOf(error)
  return names.includes(name) || names.includes(code)
}

const PERMISSION = ['NotAllowedError', 'PermissionDeniedError', 'SecurityError', 'PERMISSION_DENIED']
const MISSING = ['NotFoundError', 'DevicesNotFoundError', 'DEVICE_NOT_FOUND']
const BUSY = ['NotReadableError', 'TrackStartError', 'NOT_READABLE']
const UNSATISFIED = ['OverconstrainedError', 'ConstraintNotSatisfiedError', 'CONSTRAINT_NOT_SATISFIED']

/** The person or the browser refused camera or microphone. */
export const isPermissionDeniedError = (error: unknown) => hasErrorName(error, PERMISSION)

/** The wanted device does not exist. Browsers say so for a named device by an unmet constraint. */
export function isDeviceNotFoundError(error: unknown): boolean {
  if (hasErrorName(error, MISSING)) return true
  const constraint = (error as { constraint?: unknown } | null)?.constraint
  const namesDevice = constraint === 'deviceId' || /device ?id/i.test(factsOf(error).message)
  return hasErrorName(error, UNSATISFIED) && namesDevice
}

/** Another program holds the device, or it does not start. */
export const isDeviceBusyError = (error: unknown) => hasErrorName(error, BUSY)

/** The device exists and cannot do what was asked of it. */
export const isConstraintError = (error: unknown) =>
  hasErrorName(error, UNSATISFIED) && !isDeviceNotFoundError(error)

const NOT_CONNECTED =
  /haven't joined|not joined|join channel first|already left|not connected|connection state is|in (?:re|dis)?connect(?:ing|ed) state|before \w+ established/i

/** The client was not connected when it was asked to do something. */
export const isConnectionStateError = (error: unknown) => NOT_CONNECTED.test(factsOf(error).message)

/** This very track is already published, so the caller can treat it as a success. */
export function isAlreadyPublishedError(error: unknown): boolean {
  const { code, message } = factsOf(error)
  return code === 'TRACK_ALREADY_PUBLISHED' || /already\b.*\bpublished|published\b.*\balready/i.test(message)
}

/** Another track of the same kind is in the way. */
export function isSameTypePublishConflict(error: unknown): boolean {
  const { code, message } = factsOf(error)
  if (/(?:^|_)MULTIPLE_(?:VIDEO|AUDIO)_TRACKS$|^EXIST_DISABLED_VIDEO_TRACK$/.test(code)) return true
  return /publish multiple tracks|another (?:video|audio) track/i.test(message)
}

/** The track has ended for good; asking again is useless. */
export function isTrackUnusableError(error: unknown): boolean {
  const { code, message } = factsOf(error)
  return code === 'INVALID_TRACK' || /\b(?:closed|ended|destroyed)\b|INVALID_TRACK/i.test(message)
}
