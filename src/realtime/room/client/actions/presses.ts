import type { RoomPayload } from '@protocol/room/events'
import { wait } from '@/lib/async/wait'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import {
  sendPressWithDelivery,
  type PressName,
  type PressOutcome,
} from '../../delivery/sendPressWithDelivery'
import type { RoomCore } from '../RoomCore'
import type { RoomState } from '../state/RoomState'
import type { Changes } from '../state/RoomStore'
import { without } from '../state/without'

const REFRESH_WAIT_MS = 1_500

export type PressPayload<Name extends PressName> = Omit<RoomPayload<Name>, 'actionDelivery' | 'meetingId'>

interface ControlPress {
  /** "prefix:target". Presses of one control replace each other. */
  key?: string
  /** What the press does, shown at once. */
  changes?: Changes<RoomState>
  /** Says nothing of a failure. */
  quiet?: boolean
  /** Shows the changes only once the room has confirmed them. */
  waitForRoom?: boolean
  id?: string
}

const notConnected = (): PressOutcome => ({
  ok: false,
  reason: 'no_socket',
  error: translate('Not connected to the meeting server.'),
})

function send<Name extends PressName>(
  room: RoomCore,
  event: Name,
  payload: PressPayload<Name>,
  options: Omit<
    Parameters<typeof sendPressWithDelivery<Name>>[0],
    'socket' | 'event' | 'payload' | 'sessionId' | 'getSessionId'
  >,
): Promise<PressOutcome> {
  const { socket, inputs, getSessionId } = room
  return sendPressWithDelivery<Name>({
    socket,
    event,
    payload: { ...payload, meetingId: inputs.meetingId } as Parameters<
      typeof sendPressWithDelivery<Name>
    >[0]['payload'],
    sessionId: getSessionId(),
    getSessionId,
    waitsForOthers: true,
    ...options,
  })
}

/**
 * Presses a control of the whole room. The change is seen at once; when the room did not take it, only this press is
 * undone, and the room is read again, for it may have done more than this page knows.
 */
export async function pressRoomControl<Name extends PressName>(
  room: RoomCore,
  event: Name,
  payload: PressPayload<Name>,
  { key = `press:${event}`, changes = {}, quiet = false, waitForRoom = false, id }: ControlPress = {},
): Promise<PressOutcome> {
  if (!room.inputs.meetingId || !room.isLive()) {
    if (!quiet) toast.error(translate('Not connected, so that did not reach the room.'))
    return notConnected()
  }
  const shown = waitForRoom ? null : room.store.showAhead(changes)
  const options = { key, supersede: true, sessionless: true, askRoom: true }
  const outcome = await send(room, event, payload, { ...options, ...(id ? { id } : {}) })
  const isDone = outcome.ok && !outcome.unchanged && !outcome.asked
  if (isDone) (shown ?? room.store.showAhead(changes)).confirm()
  else shown?.takeBack()
  if (isDone || outcome.superseded || !room.isLive()) return outcome

  if (room.socket.connected)
    await Promise.race([room.refreshSnapshot('press-not-done'), wait(REFRESH_WAIT_MS, room.stay)])
  if (!quiet && !outcome.ok) toast.error(describeFailure(outcome), { id: 'stage-press' })
  return outcome
}

function describeFailure({ uncertain, error }: PressOutcome): string {
  if (uncertain)
    return translate("Couldn't confirm that reached the room. Your screen shows what the room has.")
  return translate(error || "That didn't go through. Press again.")
}

/** Acts on one person; the room decides, and the answer says what became of it. */
export async function pressOnPerson<Name extends PressName>(
  room: RoomCore,
  participantId: string,
  shown: { action: string; label: string; roleButton?: string },
  event: Name,
  payload: PressPayload<Name>,
): Promise<PressOutcome> {
  if (!room.inputs.meetingId || !room.isLive()) return notConnected()
  const onPending = (isPending: boolean) =>
    room.store.change('participantActions', (held) =>
      isPending ? { ...held, [participantId]: { roleButton: null, ...shown } } : without(held, participantId),
    )
  // The same action pressed twice is one press. Another action on the same person is a second one.
  const wish = encodeURIComponent(JSON.stringify(payload))
  return send(room, event, payload, { key: `${shown.action} ${wish}:${participantId}`, onPending })
}
