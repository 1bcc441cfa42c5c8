/**
 * Who is who in a media channel. Every client has a number (its uid), and the band that the number lies in says
 * what the client is, so nobody has to ask. Numbers and their decimal texts name the same uid.
 */
export type MediaUid = number | string

type MaybeUid = MediaUid | null | undefined
type Band = readonly [first: number, last: number]

const TRANSLATION_VOICES: Band = [991_000_000, 991_999_999]
const COMPANIONS: Band = [1_001_000_000, 1_989_999_999]
const PEOPLE: Band = [1_000_000, 989_999_999]
const SCREEN_SHARES: Band = [999_000_000, 999_999_999]
const SERVICES: Band = [990_000_000, 990_999_999]
const LOW_SERVICES: Band = [999_000, 999_999]
/** Inside the band of screen shares, but never given to one. */
const RESERVED_SHARES: readonly Band[] = [
  [999_990_001, 999_990_020],
  [999_999_997, 999_999_999],
]

const COMPANION_OFFSET = 1_000_000_000

function isIn(value: number, ...bands: readonly Band[]): boolean {
  return bands.some(([first, last]) => value >= first && value <= last)
}

function isWholeIn(uid: MaybeUid, band: Band): boolean {
  const value = Number(uid)
  return Number.isInteger(value) && isIn(value, band)
}

export function isTranslationVoiceUid(uid: MaybeUid): boolean {
  return isWholeIn(uid, TRANSLATION_VOICES)
}

/** Whether the uid is a person's second media identity. */
function isCompanionUid(uid: MaybeUid): boolean {
  return isWholeIn(uid, COMPANIONS)
}

/** The second media identity of a person; null for a uid that cannot have one. */
export function toCompanionUid(uid: MaybeUid): number | null {
  return isWholeIn(uid, PEOPLE) ? Number(uid) + COMPANION_OFFSET : null
}

/** The person behind a companion; any other uid comes back as it is. */
export function toBaseUid<Uid extends MaybeUid>(uid: Uid): Uid | number {
  return isCompanionUid(uid) ? Number(uid) - COMPANION_OFFSET : uid
}

export function isScreenShareUid(uid: MaybeUid): boolean {
  return isIn(Number(uid), SCREEN_SHARES)
}

/** Whether the uid belongs to anything but a person: a service, a voice, a companion or a screen share. */
export function isServiceUid(uid: MaybeUid): boolean {
  const isInBand = isIn(Number(uid), SCREEN_SHARES, SERVICES, LOW_SERVICES)
  return isInBand || isTranslationVoiceUid(uid) || isCompanionUid(uid)
}

/**
 * Whether only the platform has clients with this uid. Companions, screen shares and voices are
 * people's own: these can send anything under them.
 */
export const isPlatformUid = (uid: MaybeUid): boolean =>
  isIn(Number(uid), SERVICES, LOW_SERVICES, ...RESERVED_SHARES)

/** Like `isServiceUid`, but false for screen shares. These uids never get a picture. */
export function isReservedServiceUid(uid: MaybeUid): boolean {
  return isPlatformUid(uid) || isTranslationVoiceUid(uid) || isCompanionUid(uid)
}

interface ParticipantIdentity {
  kind?: string | null
  isScreenShare?: boolean | null
  rawUid?: MaybeUid
  id?: MaybeUid
}

/**
 * Whether a participant record is a person. Records without a uid are people who haven't joined the
 * media channel yet.
 */
export function isPersonParticipant(participant: ParticipantIdentity | null | undefined): boolean {
  if (!participant || participant.kind === 'screen-share' || participant.isScreenShare === true) return false
  return !isServiceUid(participant.rawUid || participant.id || '')
}

/** 32-bit FNV-1a over the text's UTF-16 code units. */
function fnv1a32(text: string | null | undefined): number {
  const source = text || 'screen-share'
  let hash = 2_166_136_261
  for (let index = 0; index < source.length; index += 1) {
    hash = Math.imul(hash ^ source.charCodeAt(index), 16_777_619)
  }
  return hash >>> 0
}

/** The uid under which somebody joins; the same text gives the same uid on every device. */
export function personUidFor(identity: string): number {
  const [first, last] = PEOPLE
  return first + (fnv1a32(identity) % (last - first + 1))
}

/** The media uid of an attendee who watches; none before the room and the session are known. */
export function viewerMediaUid(
  roomId: string | null | undefined,
  viewerSessionId: string | null | undefined,
) {
  return roomId && viewerSessionId ? personUidFor(`participant:${viewerSessionId}`) : null
}

/**
 * The uid with which a person's screen share joins. Two people can get the same one; this isn't
 * handled.
 */
export function screenShareUidFor(uid: MediaUid): number {
  const [first] = SCREEN_SHARES
  const hash = fnv1a32(`screen:${uid}`)
  const candidate = first + (hash % 999_999)
  return isIn(candidate, ...RESERVED_SHARES) ? first + (hash % 990_001) : candidate
}

export function isSameUid(uid: MaybeUid, other: MaybeUid): boolean {
  return toUidKey(uid) === toUidKey(other)
}

/** Like `isSameUid`, but a missing uid matches nothing, not even another missing one. */
export function matchesUid(uid: MaybeUid, other: MaybeUid): boolean {
  return other !== null && other !== undefined && isSameUid(uid, other)
}

/** The text by which maps and sets name a uid; empty for none. */
export function toUidKey(uid: MaybeUid): string {
  return uid === null || uid === undefined ? '' : String(uid)
}

/** Whose screen share this is: the local person first, then people in the order of the list. */
export function findScreenShareOwnerUid(
  screenShareUid: MediaUid,
  remoteUsers: Iterable<{ uid?: MaybeUid }>,
  localUid?: MaybeUid,
): string | null {
  const people = [...remoteUsers].map((user) => user.uid).filter((uid) => !isServiceUid(uid))
  for (const uid of [localUid, ...people]) {
    if (uid !== null && uid !== undefined && isSameUid(screenShareUidFor(uid), screenShareUid))
      return String(uid)
  }
  return null
}

/**
 * The uid in the form that the media client expects: a number if it can be read as one. Also takes
 * a record with a `uid`.
 */
export function normalizeRtcUid(value: MaybeUid | { uid?: MaybeUid }): MaybeUid {
  const uid = typeof value === 'object' && value !== null ? value.uid : value
  if (uid === null || uid === undefined || uid === '') return uid
  return Number.isFinite(Number(uid)) ? Number(uid) : uid
}
