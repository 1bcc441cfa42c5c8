import type { WaitingRoomRequests } from '@protocol/room/waitingRoom'
import { wait } from '@/lib/async/wait'
import { text } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import {
  isServerClockFresh,
  requestServerClockPing,
  serverTimeAtPerfStamp,
} from '@/realtime/room/socket/serverClock'
import type { WaitingRoomSocket } from '../socket/createWaitingRoomSocket'
import { COMMAND_NOT_IN_TIME, type HostCommandResult } from './HostCommandResult'

/** A command is sent within this time of the press, or not at all. */
const HOST_COMMAND_DEADLINE_MS = 12_000
const HOST_COMMAND_ACK_GRACE_MS = 2_000
const HOST_COMMAND_RETRY_PAUSE_MS = 700
const READY_CHECK_MS = 100

const OFFLINE = text('Waiting room connection is offline. Try again in a moment.')
const DENIED = text('You do not have permission to manage the waiting room.')

const COMMAND_UNCONFIRMED: HostCommandResult = {
  ok: false,
  code: 'unconfirmed',
  uncertain: true,
  message: text("Couldn't confirm that reached the room. Your screen shows what the room has."),
}
const COMMAND_MANAGER_DENIED: HostCommandResult = {
  ok: false,
  code: 'manager_denied',
  message: DENIED,
}
const COMMAND_REFUSED: HostCommandResult = {
  ok: false,
  code: 'refused',
  message: text("That didn't go through. Try again."),
}

const PASSING_CODES: readonly string[] = [
  'waiting_room_offline',
  'room_unavailable',
  'manager_unverified',
  'manager_check_unavailable',
]

/** Whether the server turned a command away only for the moment. */
function isRetryableCommandRefusal({ ok, code, message }: HostCommandResult): boolean {
  if (ok !== false) return false
  return code ? PASSING_CODES.includes(code) : message === OFFLINE || message === DENIED
}

/** Reads the server's answer to a command. An empty answer means success, like `true`. */
export function readCommandAnswer(answer: unknown): HostCommandResult {
  if (answer === true || answer === undefined || answer === null) return { ok: true }
  if (typeof answer === 'object' && !Array.isArray(answer)) return answer
  return typeof answer === 'string' && answer.trim()
    ? { ...COMMAND_REFUSED, message: answer }
    : COMMAND_REFUSED
}

type CommandName =
  | 'admit-participant'
  | 'admit-all-participants'
  | 'deny-participant'
  | 'send-message-to-waiting'
/** Sends one command of a host over a connection that is open already. */
export type SendHostCommand = <Name extends CommandName>(
  event: Name,
  payload: CommandPayload<Name>,
) => Promise<HostCommandResult>
export type CommandPayload<Name extends CommandName> = Omit<WaitingRoomRequests[Name]['payload'], 'issuedAt'>

interface Press {
  event: CommandName
  payload: Record<string, unknown>
  /** By the monotonic clock. */
  pressedAt: number
  deadline: number
}

const isReady = ({ connected, roomServicePaused, hostChecked }: WaitingRoomSocket): boolean =>
  connected && !roomServicePaused && hostChecked === true

function send(socket: WaitingRoomSocket, { event, payload, deadline }: Press): Promise<HostCommandResult> {
  const patienceMs = Math.max(deadline + HOST_COMMAND_ACK_GRACE_MS - Date.now(), HOST_COMMAND_ACK_GRACE_MS)
  // The four commands differ in their payloads alone, which the callers have checked.
  const emit = socket.timeout(patienceMs).emit as (
    name: string,
    command: object,
    answer: (error: Error | null, reply?: unknown) => void,
  ) => void
  return new Promise((resolve) => {
    emit(event, payload, (error, reply) => resolve(error ? COMMAND_UNCONFIRMED : readCommandAnswer(reply)))
  })
}

/** Waits until the room can take the command, then sends it with the server's time of the press. */
async function attempt(socket: WaitingRoomSocket, press: Press): Promise<HostCommandResult> {
  for (;;) {
    if (socket.hostRefused) return COMMAND_MANAGER_DENIED
    if (isReady(socket)) {
      if (press.payload.issuedAt !== undefined || isServerClockFresh()) {
        press.payload.issuedAt ??= serverTimeAtPerfStamp(press.pressedAt)
        return send(socket, press)
      }
      requestServerClockPing(socket)
    }
    if (Date.now() >= press.deadline) return COMMAND_NOT_IN_TIME
    await wait(READY_CHECK_MS)
  }
}

/** Sends a host's command, and tries again through short failures. Always answers with a result. */
export async function sendHostCommand<Name extends CommandName>(
  socket: WaitingRoomSocket,
  event: Name,
  payload: CommandPayload<Name>,
): Promise<HostCommandResult> {
  const deadline = Date.now() + HOST_COMMAND_DEADLINE_MS
  const press: Press = { event, payload: { ...payload }, pressedAt: performance.now(), deadline }
  for (;;) {
    const result = await attempt(socket, press)
    if (!isRetryableCommandRefusal(result)) return result
    if (Date.now() + HOST_COMMAND_RETRY_PAUSE_MS >= deadline) return COMMAND_NOT_IN_TIME
    logger.warn(`[WaitingRoom] ${event} turned away for now, trying again`, result.code)
    await wait(HOST_COMMAND_RETRY_PAUSE_MS)
  }
}
