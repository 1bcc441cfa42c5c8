/*
 * Lets hosts watch a waiting room and decide about its guests over their socket. A host first
 * sends host-join, which registers the connection as a manager and returns the list with its
 * conversations. Later commands pass through carryOut, which checks the manager again before it
 * runs the matching entry of COMMANDS. Commands change the shared waiting entries, tell guests
 * directly where needed, and throw Denied when the host's request no longer fits the state of the
 * queue.
 */
import type { Socket } from 'socket.io'
import { numberOrNull, recordOf } from '@protocol/fields'
import type { WaitingRoomMessage } from '@protocol/room/waitingRoom'
import { text } from '@/lib/language/text'
import { openRegistrationLink } from '../../events/registrations/personalLinks'
import { listPatients } from '../clinic/handoffs'
import { managesDoor } from '../clinic/visitDoor'
import { identifyAsker } from '../doors/identifyAsker'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { callerOfToken } from '../rooms/roomRecords'
import { isEventOver } from '../session/eventProgress'
import { Denied } from '../socket/denied'
import { shortText } from '../socket/roomCaller'
import { admitGuest, isOfEvent } from './reviewWaitingRoom'
import {
  addToTalk,
  listWaitingPatients,
  type WaitingEntry,
  type WaitingManager,
  type WaitingRoom,
} from './waitingRoom'
import { waitingRoomOf } from './waitingRoomOf'

interface Command {
  live: LivePlatform
  room: LiveRoom
  waiting: WaitingRoom
  manager: WaitingManager
  payload: Record<string, unknown>
}

/** Answers hosts who decide about people in the waiting room. */
export function answerWaitingRoomManagers(live: LivePlatform, socket: Socket) {
  // The room this connection joined last. It stays null until a host-join succeeds, so earlier
  // commands are answered with manager_unverified.
  let managed: LiveRoom | null = null

  socket.on('host-join', (value: unknown) => {
    const payload = recordOf(value)
    const found = live.rooms.find(payload.meetingId)
    if (live.isPaused) return socket.emit('waiting-room-access-denied', { retryable: true })
    // Kept as a function, not as a result: it runs again for each command, so a host who loses the
    // right to manage is refused without having to join again.
    const mayManage = () => found !== null && isManager(live, found.room, payload)
    if (!found || !mayManage()) return socket.emit('waiting-room-access-denied', { retryable: false })
    managed = found.room
    const waiting = waitingRoomOf(found.room)
    // Keyed by the connection, so joining the same room again replaces the entry, and two pages of
    // one host are two managers.
    waiting.managers.set(socket.id, { socket, hostId: shortText(payload.hostId, 128), mayManage })
    socket.emit('waiting-room-update', {
      type: 'initial-list',
      ...waiting.list(),
      chatsByParticipant: waiting.chats(),
    })
  })

  socket.on('get-waiting-list', (_: unknown, answer?: unknown) => {
    const waiting = managed && waitingRoomOf(managed)
    if (typeof answer !== 'function' || !waiting) return
    if (!waiting.managers.get(socket.id)?.mayManage()) {
      return socket.emit('waiting-room-access-denied', { retryable: false })
    }
    answer({ ...waiting.list(), confirmed: true })
  })

  for (const [event, run] of Object.entries(COMMANDS)) {
    socket.on(event, (value: unknown, answer?: unknown) => {
      return carryOut(live, socket, managed, { event, run, payload: recordOf(value) }).then((result) => {
        if (typeof answer === 'function') answer(result)
      })
    })
  }

  socket.on('disconnect', () => {
    if (managed) waitingRoomOf(managed).managers.delete(socket.id)
  })
}

function isManager(
  live: LivePlatform,
  room: LiveRoom,
  { authToken, admissionGrant }: Record<string, unknown>,
) {
  // Looks the room up afresh, so that the permission is judged by its present record. A room that
  // is no longer found has no managers.
  const found = live.rooms.find(room.id)
  if (!found) return false
  const caller = callerOfToken(live.platform, authToken)
  return managesDoor(live.platform, room, identifyAsker(live, found, caller, admissionGrant))
}

async function carryOut(
  live: LivePlatform,
  socket: Socket,
  room: LiveRoom | null,
  {
    event,
    run,
    payload,
  }: { event: string; run: (command: Command) => object; payload: Record<string, unknown> },
): Promise<object> {
  if (live.isPaused) return refuse('room_unavailable', text('The waiting room is not available right now.'))
  const waiting = room && waitingRoomOf(room)
  const manager = waiting?.managers.get(socket.id)
  if (!room?.state || !waiting || !manager) return refuse('manager_unverified', OFFLINE)
  if (!manager.mayManage())
    return refuse('manager_denied', 'You do not have permission to manage the waiting room.')
  const work = () => {
    const answer = run({ live, room, waiting, manager, payload })
    // Runs after the command has marked its changes, so that hosts of a short list see the
    // decision without the delay that ordinary changes have. A command that throws does not get
    // here.
    waiting.tellDecision()
    return answer
  }
  const issuedAt = numberOrNull(payload.issuedAt)
  // A command is sent again until its answer gets through, and acts once.
  const id = `${event}:${shortText(payload.odId, 320)}:${issuedAt}`
  // The id joins event, guest and time: admit-participant for guest-1 at 5 gives
  // "admit-participant:guest-1:5", and a resend carries the same id. Without issuedAt a repeat
  // can't be recognised, so the work below runs each time.
  if (issuedAt !== null) return room.presses.run(manager.hostId, { id, sessionId: null, issuedAt }, '', work)
  try {
    return work()
  } catch (error) {
    // A Denied is an expected outcome and becomes the host's answer. Other errors are passed on.
    if (error instanceof Denied) return error.answer()
    throw error
  }
}

const OFFLINE = 'Waiting room connection is offline. Try again in a moment.'
const refuse = (code: string, message: string) => ({ ok: false, code, message })

function notWaiting(): Denied {
  const message = text('This guest is not waiting any more.')
  return new Denied('guest_not_waiting', message, { message })
}

function needEntry({ waiting, payload }: Command): WaitingEntry {
  const entry = waiting.entries.get(shortText(payload.odId, 320))
  if (entry) return entry
  throw notWaiting()
}

function admitThose(
  { live, room, waiting }: Command,
  isMeant: (entry: WaitingEntry) => boolean,
  how?: { isByRule: boolean },
) {
  // Guests who already have a decision are skipped, so admitting somebody twice answers ok with a
  // count of 0. Collecting them first also keeps the loop independent of what admitting does to
  // the entries.
  const admitted = [...waiting.entries.values()].filter((entry) => !entry.decision && isMeant(entry))
  for (const entry of admitted) admitGuest(live, room, entry, how)
  if (admitted.length > 0) waiting.changed()
  return { ok: true, count: admitted.length }
}

/**
 * Patients who wait for different visits must not meet. Relatives come by the link of one appointment.
 * People who are registered for a class come together, but not to a patient who is still there.
 */
function needOneVisit(
  { live: { platform }, room, waiting }: Command,
  isMeant: (entry: WaitingEntry) => boolean,
) {
  if (!room.isForPatients()) return
  const isPatientThere = listPatients(platform, room).length > 0
  // While a patient is still there, a class gives no common ground, so registered people without
  // an appointment count as unrelated.
  const classOf = ({ proofs }: WaitingEntry) =>
    isPatientThere ? undefined : openRegistrationLink(platform, proofs.registrationToken)?.session?.id
  const [first, ...others] = listWaitingPatients(waiting)
    .filter(isMeant)
    .map((entry) => entry.appointmentId ?? classOf(entry))
  // One patient alone passes, as there are no others to compare. Two with appointment "a1" pass,
  // "a1" and "a2" do not, and neither do two with no known visit, because undefined never counts
  // as a match.
  if (others.every((event) => event !== undefined && event === first)) return
  const message = text('Admit patients one by one. Otherwise they would meet in one visit.')
  throw new Denied('several_patients', message, { message })
}

const COMMANDS: Record<string, (command: Command) => object> = {
  'admit-participant': (command) => {
    const wanted = needEntry(command)
    // Another host has turned them away meanwhile.
    if (wanted.decision?.admitted === false) throw notWaiting()
    return admitThose(command, (entry) => entry === wanted)
  },

  'admit-all-participants': (command) => {
    const { odIds } = command.payload
    // With a list of ids, only those guests are meant, so somebody who joined after the host's
    // page made the list goes on waiting. Without a list, everybody is meant.
    const isMeant = ({ guest }: WaitingEntry) => !Array.isArray(odIds) || odIds.includes(guest.odId)
    // Has to come before admitting: it throws while nobody has been let in yet, so a refused
    // command leaves the queue as it was.
    needOneVisit(command, isMeant)
    return admitThose(command, isMeant)
  },

  'auto-admit-registered': (command) => {
    const { live, room } = command
    const isOver = isEventOver(live.platform, room)
    // The rule lets in people of the event, but not those who need a host's own word, and nobody
    // once the event is over.
    const isMeant = (entry: WaitingEntry) =>
      isOfEvent(live, room, entry) && !entry.guest.requiresHostDecision && !isOver
    return admitThose(command, isMeant, { isByRule: true })
  },

  'deny-participant': (command) => {
    const { live, room, waiting, payload } = command
    const entry = needEntry(command)
    // wasPending says that the host's page still showed the guest as waiting. The host meant to
    // refuse them, so they learn that it is too late.
    if (entry.decision?.admitted && payload.wasPending === true) {
      const message = text('Another host has just let them in. You can remove them from the meeting.')
      throw new Denied('already_admitted', message, { message })
    }
    if (entry.decision?.admitted) {
      // They are on their way in: the host only clears the reminder.
      entry.isDismissed = true
    } else {
      const reason = shortText(payload.reason) || undefined
      // The entry stays in the queue with its refusal. A guest who joins again gets the same
      // answer until they send this eventId back as retryDeniedEventId, which puts them in the
      // queue anew.
      entry.decision = { admitted: false, eventId: live.platform.records.nextId(), reason }
      entry.socket?.emit('admission-response', entry.decision)
    }
    waiting.changed()
    live.peopleChanged.emit(room)
    return { ok: true }
  },

  'send-message-to-waiting': (command) => {
    const { live, room, waiting, payload } = command
    const text = shortText(payload.message, 2000).trim()
    if (!text) throw new Denied('invalid', '', { message: 'Message cannot be empty' })
    const message: WaitingRoomMessage = {
      id: live.platform.records.nextId(),
      odId: shortText(payload.odId, 320),
      message: text,
      senderName: shortText(payload.senderName, 60) || 'Host',
      fromHost: true,
      sentAt: new Date(live.platform.clock.now()).toISOString(),
    }
    // With an odId the message goes to that guest, and an unknown one throws. Without it,
    // everybody in the queue gets the message, including guests who already have a decision.
    const addressees = payload.odId ? [needEntry(command)] : [...waiting.entries.values()]
    for (const { guest, messages, socket } of addressees) {
      // Each guest gets a copy under their own id for their own conversation, while the message id
      // is the same in all copies.
      const own = { ...message, odId: guest.odId }
      addToTalk(messages, own)
      socket?.emit('waiting-room-chat', own)
      const notice = { ...own, targetOdId: guest.odId }
      waiting.tellManagers('waiting-room-chat-from-host', notice)
    }
    room.changed()
    return { ok: true }
  },
}
