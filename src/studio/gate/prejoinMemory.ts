import {
  readStorageItem,
  removeStorageItem,
  STORAGE_KEYS,
  writeStorageItem,
  readStoredRecord,
} from '@/lib/platform/storage'

/** What somebody chose before entering, kept in this tab so that a reload leads straight back into the room. */

const KEYS = {
  joinedAt: 'halvo-prejoin-joined-at',
  cameraToggledAt: 'halvo-studio-camera-toggled-at',
  complete: STORAGE_KEYS.prejoinComplete,
  completion: STORAGE_KEYS.prejoinCompletion,
  name: 'halvo-prejoin-name',
  cameraOn: 'halvo-prejoin-camera-on',
  micOn: 'halvo-prejoin-mic-on',
  micSettled: 'halvo-prejoin-mic-intent-settled',
} as const

const GUEST_NAME_PREFIX = 'halvo-guest-name:'
const GUEST_INVITE_PREFIX = 'halvo-guest-invite:'
const ADMITTED_PREFIX = 'halvo-wr-admitted:'
const ROOM_CHOICES_PREFIX = 'halvo-room-prejoin:'

const read = (key: string) => readStorageItem('sessionStorage', key)
const write = (key: string, value: string | number | boolean) =>
  writeStorageItem('sessionStorage', key, String(value))
const remove = (...keys: string[]) => keys.forEach((key) => removeStorageItem('sessionStorage', key))

/** Which room the stored choices belong to. */
export interface PrejoinCompletion {
  complete?: boolean
  /** They were made by somebody who was signed in. */
  hasAccount?: boolean
  roomScope?: string
  registrationToken?: string
  webinarId?: string
  /** The registrant entered before the event was live. */
  waitingForSession?: boolean
  returnsAfterHostEnd?: boolean
}

/** The choices that a person enters a room with. */
export interface EntryChoices {
  name: string
  isCameraOn: boolean
  /** Null: the room's rule decides. */
  isMicOn: boolean | null
}

interface PrejoinScope {
  roomScope: string
  registrationToken: string
  webinarId: string
}

export const readPrejoinCompletion = (): PrejoinCompletion =>
  readStoredRecord('sessionStorage', KEYS.completion)

const writeCompletion = (completion: PrejoinCompletion) => write(KEYS.completion, JSON.stringify(completion))

const isOfRegistration = (stored: PrejoinCompletion, { registrationToken, webinarId }: PrejoinScope) =>
  stored.registrationToken === registrationToken && (stored.webinarId ?? '') === webinarId

/** The choices made for this room earlier in this tab; null when the prejoin screen has to be shown. */
export function recallPrejoin(scope: PrejoinScope): EntryChoices | null {
  const stored = readPrejoinCompletion()
  const roomScope = scope.roomScope.trim()
  const isForRoom = stored.complete === true && roomScope !== '' && stored.roomScope?.trim() === roomScope
  const isForLink = !scope.registrationToken || (isOfRegistration(stored, scope) && stored.waitingForSession)
  const name = read(KEYS.name)
  if (!isForRoom || !isForLink || !name) return null
  const isCameraOn = (read(`${ROOM_CHOICES_PREFIX}${roomScope}:cameraOn`) ?? read(KEYS.cameraOn)) !== 'false'
  return { name, isCameraOn, isMicOn: read(KEYS.micSettled) === 'true' ? read(KEYS.micOn) === 'true' : null }
}

/** Keeps the camera's state for a room. */
function setRoomPrejoinChoice(room: string, choice: 'cameraOn', value: boolean): void {
  write(`${ROOM_CHOICES_PREFIX}${room}:${choice}`, value)
}

/** The person switched the camera inside the room. */
export function rememberCameraChoice(isOn: boolean): void {
  setRoomPrejoinChoice(readPrejoinCompletion().roomScope ?? '', 'cameraOn', isOn)
  write(KEYS.cameraToggledAt, Date.now())
}

export function rememberMicOn(isOn: boolean | null): void {
  if (isOn === null) remove(KEYS.micOn)
  else write(KEYS.micOn, isOn)
  write(KEYS.micSettled, isOn !== null)
}

/** Keeps what was chosen at the press on Join. */
export function rememberPrejoin(
  { name, isCameraOn, isMicOn }: EntryChoices,
  { isGuest, waitingForSession, ...scope }: PrejoinScope & { isGuest: boolean; waitingForSession: boolean },
): void {
  const { roomScope, registrationToken } = scope
  write(KEYS.joinedAt, Date.now())
  remove(KEYS.cameraToggledAt, KEYS.completion)
  setRoomPrejoinChoice(roomScope, 'cameraOn', isCameraOn)
  write(KEYS.complete, true)
  if (roomScope)
    writeCompletion({
      complete: true,
      hasAccount: !isGuest,
      ...(registrationToken ? { ...scope, waitingForSession } : { roomScope }),
    })
  write(KEYS.name, name)
  write(KEYS.cameraOn, isCameraOn)
  rememberMicOn(isMicOn)
}

/** By the room's one key, as the guest's id is kept: links name it in several ways. */
export const rememberGuestName = (roomKey: string, name: string) => write(GUEST_NAME_PREFIX + roomKey, name)
export const readGuestName = (roomKey: string): string => read(GUEST_NAME_PREFIX + roomKey) ?? ''

/** The invite by which the last guest came into a clinic's visit; empty in other rooms. */
export const rememberGuestInvite = (roomKey: string, invite: string) =>
  write(GUEST_INVITE_PREFIX + roomKey, invite)
export const readGuestInvite = (roomKey: string): string => read(GUEST_INVITE_PREFIX + roomKey) ?? ''

/**
 * Forgets the choices. If they were made for one of the rooms in `returnsTo`, they are kept for its
 * next meeting.
 */
export function forgetPrejoin({ returnsTo = [] }: { returnsTo?: readonly string[] } = {}): void {
  remove(KEYS.micOn, KEYS.micSettled)
  const stored = readPrejoinCompletion()
  if (stored.complete === true && returnsTo.includes(stored.roomScope ?? '')) {
    writeCompletion({ ...stored, returnsAfterHostEnd: true })
  } else remove(...Object.values(KEYS))
}

/** Whether somebody has joined with a personal link before its session began, and has not been let in since. */
export function isWaitingForSession(scope: PrejoinScope): boolean {
  const stored = readPrejoinCompletion()
  return (
    scope.registrationToken !== '' && isOfRegistration(stored, scope) && stored.waitingForSession === true
  )
}

export const wasAdmitted = (room: string): boolean => read(ADMITTED_PREFIX + room) === '1'

/** The waiting room has let this tab in. */
export function rememberAdmission(room: string, scope: PrejoinScope): void {
  const stored = readPrejoinCompletion()
  if (isOfRegistration(stored, scope)) writeCompletion({ ...stored, waitingForSession: false })
  write(ADMITTED_PREFIX + room, '1')
}

export const forgetAdmission = (rooms: readonly string[]): void =>
  remove(...rooms.map((room) => ADMITTED_PREFIX + room))
