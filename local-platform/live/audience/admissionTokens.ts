import { isViewerId, VIEWER_ID_PREFIX } from '@protocol/room/viewers'
import type { Platform } from '../../platform'
import type { LiveRoom } from '../rooms/liveRoom'
import type { ViewerSeat } from './Audience'

/** Proves that a page was given a seat. Every admitting answer brings a new one. */
export interface AdmissionToken {
  roomId: string
  seatId: string
  serial: string
}

type Ground = Pick<Platform, 'seals'>

const PURPOSE = 'viewer-admission'

/** The id of an attendee in the room. Everybody sees it, so it must not give the viewer session id away. */
export const viewerIdOf = ({ seals }: Ground, viewerSessionId: string): string =>
  VIEWER_ID_PREFIX + seals.fingerprint('viewer', viewerSessionId).slice(0, 22)

/** The id that a participant has as an attendee, if they watch from the Viewer. */
export const attendeeIdOf = (ground: Ground, participantId: string): string =>
  isViewerId(participantId) ? participantId : viewerIdOf(ground, participantId)

export const sealAdmissionToken = ({ seals }: Ground, room: LiveRoom, { id, serial }: ViewerSeat): string =>
  seals.seal(PURPOSE, { roomId: room.id, seatId: id, serial } satisfies AdmissionToken)

/** What a token says, if it was made for this room and seat. */
export function readAdmissionToken({ seals }: Ground, room: LiveRoom, seatId: string, sent: unknown) {
  const token = seals.open<AdmissionToken>(PURPOSE, sent)
  return token?.roomId === room.id && token.seatId === seatId ? token : null
}
