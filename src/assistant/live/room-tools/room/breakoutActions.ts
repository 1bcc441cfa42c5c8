/*
 * Opens, closes, messages and fills breakout rooms on the assistant's behalf. The state behind it
 * all is `breakoutSession` on the meeting: opening and closing ask the studio for the change and
 * then wait for that session to show it, so the reply follows the room and not the request. A move
 * can come in two steps. The look turns a spoken room name into a key, and the action finds the
 * room by that key when its arguments carry an approved target, or by name when they don't.
 */
import { cutText, numberOf, textOf, trimmedTextOf } from '@protocol/fields'
import { matchOxaName } from '@protocol/oxa/spokenNames'
import { text } from '@/lib/language/text'
import type { BreakoutPerson, BreakoutPlan } from '@/realtime/room/client/actions/RoomActions'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import {
  approvedTargets,
  oxaActionFailed as failed,
  oxaActionOk as ok,
  type OxaHandlers,
  pinOxaTarget,
  settleOxaOutcome as settle,
  waitForCondition,
} from '../outcomes'
import { onPerson } from '../people/roomPeople'

/**
 * The longest wait, 12 seconds, for the session to become active after opening or to stop being
 * active after closing.
 */
const BREAKOUT_WAIT_MS = 12_000
const LONGEST_TIMER_MINUTES = 240
const LONGEST_MESSAGE = 500
/**
 * Closing returns this as a success, since the wanted state is already there; announcing and
 * moving return it as a failure.
 */
const NONE_OPEN = text('No breakout rooms are open.')

const areOpen = ({ breakoutSession }: MeetingStateValue) => breakoutSession?.status === 'active'
const countRooms = (count: number) => `${count} breakout room${count === 1 ? '' : 's'}`

/** The `key` of a room ties it to this run: the next run may have a room of the same id. */
function openBreakoutRooms({ breakoutSession: run }: MeetingStateValue) {
  // A run that isn't active may still carry its rooms. Returning none keeps them from being
  // matched by name or key.
  if (run?.status !== 'active') return []
  // In a run started at 5 the room `Red` gets the key `5|Red`. If the next run starts at 9, its
  // key is `9|Red`, so an approval from the first run finds nothing in the second.
  return run.rooms
    .filter(({ isActive }) => isActive)
    .map(({ roomId, roomName }) => ({
      roomId,
      name: roomName,
      key: roomId ? `${run.startedAt ?? ''}|${roomId}` : '',
    }))
}

function shuffled(people: readonly BreakoutPerson[]): BreakoutPerson[] {
  // `splice` below removes entries, so it works on a copy and leaves the caller's list as it was.
  const left = [...people]
  // Each pass takes one random person out of those left, and `flatMap` unwraps the one-element
  // array that `splice` returns. Everybody comes out exactly once.
  return people.flatMap(() => left.splice(Math.floor(Math.random() * left.length), 1))
}

/**
 * Deals people out like cards: with 5 people and 2 rooms, indexes 0, 2 and 4 go to Room 1, and 1
 * and 3 to Room 2. Sizes differ by one at most, and no room is empty as long as `count` isn't
 * above the number of people.
 */
function planRooms(people: readonly BreakoutPerson[], count: number, minutes: number): BreakoutPlan {
  const order = shuffled(people)
  // Zero or fewer minutes means no timer, which also switches off closing by itself and the notice
  // before the end.
  const hasTimer = minutes > 0
  return {
    rooms: Array.from({ length: count }, (_, room) => ({
      name: `Room ${room + 1}`,
      participants: order.filter((_person, index) => index % count === room),
    })),
    timerEnabled: hasTimer,
    timerMinutes: hasTimer ? minutes : undefined,
    useIndividualTimers: false,
    autoCloseEnabled: hasTimer,
    notifyBeforeEnd: hasTimer,
    notifyMinutes: 1,
  }
}

/** Opening and closing breakout rooms, and what is done while they are open. */
export const BREAKOUT_ACTIONS: OxaHandlers = {
  async start_breakouts(context, args) {
    if (areOpen(context.meeting)) return ok(text('Breakout rooms are already open.'))
    const { breakoutPeople: people, breakoutRoomLimit } = context.studio
    if (people.length === 0) return failed(text("There's nobody to send to breakout rooms yet."))
    const limit = breakoutRoomLimit || 1
    const wanted = Math.max(1, Math.round(numberOf(args.rooms, 1)))
    // The limit is held against the wish, before it is lowered to the head count: 4 rooms with a
    // limit of 3 is refused even when 2 people are present.
    if (wanted > limit) return failed(`This room allows up to ${countRooms(limit)}.`)
    // 3 rooms for 2 people become 2, and the reply then adds "(only 2, one per person)".
    const count = Math.min(wanted, people.length)
    const minutes = Math.min(Math.round(numberOf(args.minutes)), LONGEST_TIMER_MINUTES)
    void context.studio.startBreakouts(planRooms(people, count, minutes))
    // The check reads `context.meeting` anew each time, so it also notices a meeting value that
    // was replaced during the wait.
    if (!(await waitForCondition(() => areOpen(context.meeting), BREAKOUT_WAIT_MS)))
      return failed(text("The breakout rooms didn't open. The reason is on screen."))
    const only = count < wanted ? ` (only ${count}, one per person)` : ''
    const closing = minutes > 0 ? `, closing in ${minutes} minutes` : ''
    const dealt = people.length === 1 ? '1 person into it' : `${people.length} people into them`
    return ok(`Opened ${countRooms(count)}${only} and shuffled ${dealt}${closing}.`)
  },

  async close_breakouts(context) {
    if (!areOpen(context.meeting)) return ok(NONE_OPEN)
    void context.studio.endBreakouts()
    return (await waitForCondition(() => !areOpen(context.meeting), BREAKOUT_WAIT_MS))
      ? ok(text("Closed the breakout rooms. Everyone's coming back."))
      : failed(text("The breakout rooms haven't closed yet."))
  },

  breakout_announce({ meeting, studio }, { message }) {
    if (!areOpen(meeting)) return failed(NONE_OPEN)
    const words = cutText(trimmedTextOf(message), LONGEST_MESSAGE)
    if (!words) return failed(text('What should I tell the rooms?'))
    return settle(studio.breakoutBroadcast(words), text('Sent that to every breakout room.'))
  },

  move_to_breakout: onPerson(({ meeting }, { agoraUid, name, role }, args) => {
    const rooms = openBreakoutRooms(meeting)
    const targets = approvedTargets(args)
    const approved = targets && rooms.find(({ key }) => key === targets[0])
    // An approved move stops here and doesn't fall back to the spoken name, which could pick a
    // room that nobody approved. It comes before the check for no open rooms, so a run that has
    // ended gives this reply too.
    if (targets && !approved) return failed(text("That breakout room isn't open anymore, so I left it."))
    if (rooms.length === 0) return failed(NONE_OPEN)
    const spoken = textOf(args.room)
    const { item: room, error } = approved ? { item: approved, error: null } : matchOxaName(rooms, spoken)
    const names = rooms.map((open) => open.name).join(', ')
    if (!room) return failed(error ?? `There's no breakout room called "${spoken}". Rooms: ${names}.`)
    // The move names the person by media uid, so a participant id alone isn't enough.
    if (!agoraUid) return failed(`I can't move ${name} because they aren't connected to audio or video yet.`)
    // The room refuses a move without the start of the run that it belongs to.
    const startedAt = meeting.breakoutSession?.startedAt ?? undefined
    return settle(
      meeting.emitBreakoutMoveParticipant({ odId: agoraUid, name, role }, room.roomId, startedAt),
      { text: text('Moved {name} to {room}.'), vars: { name, room: room.name } },
      { text: text("I couldn't move {name}. Reconnect and try again."), vars: { name } },
    )
  }),
}

export const BREAKOUT_LOOKS: OxaHandlers = {
  move_to_breakout({ meeting }, { room }) {
    const rooms = openBreakoutRooms(meeting)
    if (rooms.length === 0) return failed(NONE_OPEN)
    const { item, error } = matchOxaName(rooms, textOf(room))
    // Pins the key, not just the name, so that the approval holds for this room in this run.
    if (item) return pinOxaTarget({ room: item.name }, item.key)
    return failed(error ?? `There's no breakout room called "${textOf(room)}".`)
  },
}
