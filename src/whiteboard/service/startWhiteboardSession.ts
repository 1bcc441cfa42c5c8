/*
 * Turns a meeting and a stage into a joined board. The server is asked for a room token, either
 * for a new request by stage or for a known room, while the service's script loads. Both answers
 * then meet in `joinRoom`, and later refusals from the board appear as toasts.
 */
import { textOf, trimmedTextOf } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { text, translate } from '@/lib/language/translate'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { toast } from '@/lib/toasts/toast'
import { admissionGrantHeaders } from '@/realtime/room/credentials/admissionGrants'
import { loadWhiteboardSdk } from './loadWhiteboardSdk'
import type { BoardRoom } from './WhiteboardSdk'

export interface JoinOptions {
  meetingId: string
  stageScope: string
  canDraw: boolean
  /** Null asks for the stage's board, which is made when there is none. */
  existingRoomUUID: string | null
}

export interface JoinedBoard {
  room: BoardRoom
  roomUUID: string
  /**
   * The server's verdict alone: a writer who joins with `canDraw` false has the role 'writer', yet
   * `isWritable` is false.
   */
  role: 'writer' | 'reader'
  isWritable: boolean
}

/**
 * Looked up by the reason that `onRefused` receives, and translated only at that moment.
 */
const REFUSALS = {
  board_full: text('The whiteboard is full. Remove something or clear it to go on drawing.'),
  board_gone: text('This whiteboard has ended with its session. What you drew last could not be saved.'),
  failed: text('What you drew last could not be saved.'),
  too_large: text('What you drew last could not be saved.'),
  not_allowed: text('You may not draw on this board any more. What you drew last was not saved.'),
}

const ask = (path: string, meetingId: string, body: object) =>
  requestJson(`/agora/whiteboard/${path}`, {
    method: 'POST',
    body: { meetingId, ...body },
    headers: admissionGrantHeaders(meetingId),
  })

/**
 * No role is read from this answer: whoever gets the stage's board this way counts as a writer, so
 * `canDraw` alone decides whether they draw.
 */
async function createWhiteboardRoom(meetingId: string, stageScope: string) {
  const { uuid, roomToken, appIdentifier } = await ask('create-room', meetingId, { stageScope })
  return { uuid: textOf(uuid), roomToken: textOf(roomToken), isWriter: true, appIdentifier }
}

/**
 * Any role but 'writer', even a missing one, makes the caller a reader.
 */
async function fetchWhiteboardRoomToken(roomUUID: string, meetingId: string) {
  const { token, role, appIdentifier } = await ask('room-token', meetingId, { roomUUID })
  return { uuid: roomUUID, roomToken: textOf(token), isWriter: role === 'writer', appIdentifier }
}

/** Joins a board with the rights that the server gives; drawing also needs the caller's `canDraw`. */
export async function startWhiteboardSession(options: JoinOptions): Promise<JoinedBoard> {
  const { meetingId, stageScope, canDraw, existingRoomUUID } = options
  if (!meetingId) throw new Error(text('Meeting ID is required to start whiteboard'))
  // Neither request waits for the other, and the first failure rejects the whole join.
  const [{ uuid, roomToken, isWriter, ...answer }, openSdk] = await Promise.all([
    existingRoomUUID
      ? fetchWhiteboardRoomToken(existingRoomUUID, meetingId)
      : createWhiteboardRoom(meetingId, stageScope),
    loadWhiteboardSdk(),
  ])
  const appIdentifier = trimmedTextOf(answer.appIdentifier)
  if (!appIdentifier)
    throw new Error(text('Whiteboard App ID not configured. The server must answer with an app identifier.'))
  const isWritable = canDraw && isWriter
  // `new URL` resolves a relative base against the page's address and leaves an absolute one on
  // its own host.
  const room = await openSdk({
    appIdentifier,
    serviceUrl: new URL(API_BASE_URL, location.href).href,
  }).joinRoom({
    uuid,
    roomToken,
    isWritable,
    textBoxLabel: translate('Text box'),
    onRefused: (reason) => void toast.error(translate(REFUSALS[reason])),
  })
  return { room, roomUUID: uuid, role: isWriter ? 'writer' : 'reader', isWritable }
}
