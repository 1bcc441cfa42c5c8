import type { Socket } from 'socket.io'
import type { JoinPayload } from '@protocol/room/events'
import type { Platform } from '../../platform'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { Denied } from '../socket/denied'

interface RecorderPass {
  roomId: string
  sittingId: string
}

/** Lets the platform's own browser see a room as an audience does, until this sitting ends. */
export const sealRecorderPass = ({ seals }: Platform, { id, sittingId }: LiveRoom) =>
  seals.seal('recorder', { roomId: id, sittingId } satisfies RecorderPass)

/** The running room that a recorder's pass opens; null for any other text. */
export function roomOfRecorderPass({ platform, rooms }: LivePlatform, sealed: unknown): LiveRoom | null {
  const pass = platform.seals.open<RecorderPass>('recorder', sealed)
  const room = pass && rooms.byId(pass.roomId)
  return room?.state && room.sittingId === pass?.sittingId ? room : null
}

/** The recorder hears what everybody hears. It has no place: nobody sees it, and it can ask for nothing. */
export function joinAsRecorder(
  live: LivePlatform,
  socket: Socket,
  { recorderReadyToken, joinAttemptId }: JoinPayload,
) {
  const room = roomOfRecorderPass(live, recorderReadyToken)
  if (!room) throw new Denied('door_changed')
  room.subscribeRecorder(socket)
  socket.emit('meeting-state:join-saved', { joinAttemptId })
}
