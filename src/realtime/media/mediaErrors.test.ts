/*
 * Runs sample errors through the whole set of error predicates and expects at most one to say yes.
 * The samples come in three shapes: browser errors known by name, vendor errors known by code or
 * message text, and the program's own MediaError. This guards the borders between the predicates,
 * which partly work by matching words in messages.
 */
import { expect, test } from 'vitest'
import {
  isAlreadyPublishedError,
  isConnectionStateError,
  isConstraintError,
  isDeviceBusyError,
  isDeviceNotFoundError,
  isPermissionDeniedError,
  isSameTypePublishConflict,
  isTrackUnusableError,
  MediaError,
} from './mediaErrors'

/**
 * The keys are the labels in the table's first column, and its type rejects a label that is
 * missing here.
 */
const QUESTIONS = {
  permission: isPermissionDeniedError,
  missing: isDeviceNotFoundError,
  busy: isDeviceBusyError,
  constraint: isConstraintError,
  connection: isConnectionStateError,
  published: isAlreadyPublishedError,
  sameType: isSameTypePublishConflict,
  unusable: isTrackUnusableError,
}

/**
 * `more` adds fields such as `constraint`, which tells a missing device from an unmet width.
 */
const browserError = (name: string, message = '', more = {}) =>
  Object.assign(new Error(message), { name, ...more })
/**
 * The code also becomes part of the message, so patterns that search the text see it too.
 */
const vendorError = (code: string, message = '') =>
  Object.assign(new Error(`AgoraRTCError ${code}: ${message}`), { code, name: 'AgoraRTCException' })

// null marks an error that no predicate may claim. 'Client already in connecting/connected state'
// is such a case: it speaks of connection and of 'already', yet means neither a lost connection
// nor a published track.
test.each<[keyof typeof QUESTIONS | null, unknown]>([
  ['permission', browserError('NotAllowedError', 'Permission denied')],
  ['permission', vendorError('PERMISSION_DENIED', 'NotAllowedError: Permission denied')],
  ['missing', browserError('NotFoundError', 'Requested device not found')],
  ['missing', browserError('OverconstrainedError', '', { constraint: 'deviceId' })],
  ['missing', vendorError('DEVICE_NOT_FOUND')],
  ['constraint', browserError('OverconstrainedError', '', { constraint: 'width' })],
  ['busy', browserError('NotReadableError', 'Could not start video source')],
  ['busy', vendorError('NOT_READABLE')],
  ['connection', vendorError('INVALID_OPERATION', "Can't publish stream, haven't joined yet!")],
  ['connection', vendorError('INVALID_OPERATION', "Can't subscribe stream in RECONNECTING state")],
  ['connection', vendorError('INVALID_OPERATION', 'can not publish when connection state is DISCONNECTED')],
  ['connection', new MediaError('INVALID_OPERATION', 'The client is not connected to a channel.')],
  [null, vendorError('INVALID_OPERATION', '[client-1] Client already in connecting/connected state')],
  [null, vendorError('INVALID_OPERATION', 'Dual stream is already enabled')],
  ['published', new MediaError('TRACK_ALREADY_PUBLISHED', 'The track is already published.')],
  ['sameType', vendorError('CAN_NOT_PUBLISH_MULTIPLE_VIDEO_TRACKS')],
  [
    'sameType',
    vendorError(
      'NOT_SUPPORTED',
      'cannot publish multiple tracks which one of them configured with bypassWebAudio',
    ),
  ],
  [
    'sameType',
    new MediaError('MULTIPLE_AUDIO_TRACKS', 'Another audio track is published, and they cannot be mixed.'),
  ],
  ['unusable', vendorError('INVALID_TRACK')],
  ['unusable', new MediaError('INVALID_TRACK', 'The track is closed.')],
  [null, vendorError('NETWORK_ERROR', 'The request failed')],
  [null, null],
])('%s: %s', (kind, error) => {
  const answers = Object.entries(QUESTIONS).filter(([, ask]) => ask(error))
  // Comparing the whole list also catches a second yes: an unmet 'deviceId' must give ['missing'],
  // without 'constraint'.
  expect(answers.map(([name]) => name)).toEqual(kind ? [kind] : [])
})
