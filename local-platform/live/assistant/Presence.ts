import { type OxaAssistantState, OXA_PARTICIPANT_ID } from '@protocol/oxa/live'
import type { OxaLine } from '@protocol/oxa/records'
import {
  EMPTY_OXA_WORKSPACE,
  oxaEntriesOf,
  type OxaPresentedPayload,
  oxaPresentedPayload,
  type OxaWorkspace,
} from '@protocol/oxa/workspace'
import type { OxaEditor } from '@protocol/oxa/workspaceEdits'
import { isViewerId } from '@protocol/room/viewers'
import { endOxaSession, type OxaMeeting, saveOxaSession } from '../../assistant/oxaSessions'
import { pickFrom, pickItems } from '../../assistant/pickItems'
import type { Platform } from '../../platform'
import { areGuestsApart } from '../breakouts/breakoutAssignments'
import { nameFor } from '../people/companies'
import { isConnected } from '../people/presence'
import { isWithin, type Stay, staysToRead, wasThereBetween } from '../people/stays'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import type { RoomState } from '../rooms/roomState'
import { isPaused } from '../session/kinds'
import { speechOf } from '../speech/speech'
import { canCommand, forAudience, type OxaPresenceState } from './oxaPresence'

/** How long a passing mood is shown, such as the outcome of a request. */
const PASSING_MOOD_MS = 3_000

/** Each push sends the whole workspace to everybody. So a large one is pushed less often. */
const BYTES_PER_MS = 200

type Mood = 'idle' | 'listening' | 'working' | 'waiting' | 'done' | 'partial' | 'error'
type Look = Pick<OxaAssistantState, 'caption' | 'captionVars'> & { mood: Mood }

const AT_REST: Look = { mood: 'idle' }
const PASSING_MOODS: readonly Mood[] = ['listening', 'done', 'partial', 'error']

function lookOf(mood: Mood, line?: OxaLine): Look {
  if (typeof line === 'object') return { mood, caption: line.text, captionVars: line.vars }
  return { mood, caption: line }
}

/**
 * The accounts that may read her workspace after the visit: people who were there with her, except
 * the audience and those whom a host has put out. A client who has left is no audience of the webinar that hosts start
 * after their call.
 */
function readersOf({ participants }: LiveRoom, state: RoomState, whoWereThere: readonly string[]): string[] {
  const { identities, removals, roleAssignments } = state
  const present = [...participants.values()].filter(isConnected).map(({ person }) => person.accountUserId)
  const isPutOut = (userId: string) =>
    removals.some(({ accountUserId }) => accountUserId === userId) && !present.includes(userId)
  // People who were on a webinar's stage before still have an entry in `roleAssignments`.
  const isAudience = (id: string) => isViewerId(id) || !(canCommand(state, id) || id in roleAssignments)
  const wasThere = (userId: string) => whoWereThere.includes(userId) || present.includes(userId)
  const hasLeft = (userId: string) => whoWereThere.includes(userId) && !present.includes(userId)
  const isReader = (id: string, userId: string) =>
    wasThere(userId) && (!isAudience(id) || hasLeft(userId)) && !isPutOut(userId)
  const readers = Object.entries(identities).flatMap(([id, userId]) =>
    userId && isReader(id, userId) ? userId : [],
  )
  return [...new Set(readers)]
}

/** Her workspace is empty when she comes. People who were there by then have seen all of it. */
function wasThereSince(stays: readonly Stay[], { id }: OxaPresenceState): boolean {
  const last = stays.at(-1)
  return last !== undefined && !last.to && last.from.id < id
}

/**
 * When people with an account were there: they may read what is from that time. Those who ran the
 * room may read all.
 */
function noteAttendance(room: LiveRoom, state: RoomState): Pick<OxaMeeting, 'stays' | 'hostUserIds'> {
  const stays: Record<string, readonly Stay[]> = {}
  const hostUserIds = new Set<string>()
  for (const attendance of Object.values(state.attendance)) {
    // They may have signed out since.
    const id = attendance.pages.findLast((page) => state.identities[page]) ?? ''
    const { [id]: userId } = state.identities
    if (!userId) continue
    const own = staysToRead(room, state, id)
    stays[userId] = [...(stays[userId] ?? []), ...(own ?? attendance.stays)]
    if (!own) hostUserIds.add(userId)
  }
  return { stays, hostUserIds: [...hostUserIds] }
}

const listGuests = ({ attendance }: RoomState) =>
  Object.values(attendance).filter(({ isHostOf }) => !isHostOf)

/** Who was there with her. A patient's name stays out of mails. */
function namesOfGuests(room: LiveRoom, state: RoomState, { startedAt }: OxaPresenceState): string[] {
  if (room.isForPatients()) return []
  const guests = listGuests(state).filter(({ stays }) =>
    wasThereBetween(stays, Date.parse(startedAt), Infinity),
  )
  return [...new Set(guests.flatMap(({ names }) => names.at(-1) ?? []))]
}

/** The assistant's presence in one room: her visit with its workspace, her mood, and how the room is told of them. */
export class Presence {
  readonly platform: Platform
  readonly room: LiveRoom
  #look = AT_REST
  /** The mood after a passing one: she may still wait for a decision on a card. */
  #lasting = AT_REST
  #endPassingMood?: () => void
  #pushedPresented = ''
  /** Whether the room was last told that guests are in breakout rooms. */
  #areGuestsApart = false
  /** When guests were last back from breakout rooms. */
  guestsBackAt = 0
  #isPushDue = false
  /** In the time of `performance.now()`. */
  #nextPushAt = 0

  constructor(platform: Platform, room: LiveRoom) {
    this.platform = platform
    this.room = room
  }

  /** Null while she is not in the room. */
  get visit(): OxaPresenceState | null {
    return this.room.state?.assistant ?? null
  }

  get editor(): OxaEditor {
    const { clock, records } = this.platform
    return {
      id: OXA_PARTICIPANT_ID,
      name: 'Oxa',
      isAssistant: true,
      now: clock.now(),
      newId: () => records.nextId(),
    }
  }

  /** Her state as people in the room see it; an audience gets no caption. */
  stateFor(reader: 'room' | 'audience'): OxaAssistantState | null {
    const { visit } = this
    if (!visit) return null
    return {
      oxaSessionId: visit.id,
      paused: visit.paused,
      deaf: this.room.state?.hostControls.transcriptionOff === true,
      guestsApart: areGuestsApart(this.room),
      invitedByName: visit.invitedByName,
      ...(reader === 'room' ? this.#look : { mood: this.#look.mood }),
    }
  }

  join(invitedByName: string): void {
    const { room, platform } = this
    const { state } = room
    if (!state || state.assistant) return
    state.assistant = {
      id: platform.records.nextId(),
      ownerId: room.ownerId,
      // Recordings and the history use this id, too. By it they find her recap.
      meetingId: room.id,
      sessionId: state.sessionId,
      roomName: state.sessionName,
      startedAt: platform.clock.isoNow(),
      invitedByName,
      participantUserIds: [],
      workspace: EMPTY_OXA_WORKSPACE,
      commands: [],
      paused: false,
    }
    state.wasAssistantInvited = true
    this.#pushedPresented = ''
    this.change({})
    speechOf(platform).startAgent(room)
    this.show('idle')
  }

  /** Ends the visit, and hands what she has kept to the recap. */
  leave(reason: string): void {
    const { room, visit } = this
    if (!room.state || !visit) return
    this.change({})
    room.state.assistant = null
    this.#endPassingMood?.()
    const notice = { meetingId: room.key, active: false, reason } as const
    room.tell('oxa:state', notice)
    room.audience.tell('oxa:state', notice)
    speechOf(this.platform).endUnneededAgent(room)
    endOxaSession(this.platform, visit.id, namesOfGuests(room, room.state, visit))
  }

  /** Stores a change of the visit, together with everybody who has been there with her by now. */
  change(fields: Partial<OxaPresenceState>): void {
    const { state } = this.room
    if (!state?.assistant) return
    const participantUserIds = this.#listReaders(state, state.assistant)
    const roomName = nameFor(state)
    const { names = [] } = state.assistant
    const isRenamed = names.at(-1)?.name !== roomName
    state.assistant = {
      ...state.assistant,
      ...fields,
      roomName,
      names: isRenamed ? [...names, { at: this.platform.clock.now(), name: roomName }] : names,
      participantUserIds,
      ...noteAttendance(this.room, state),
    }
    const { paused: _, ...visit } = state.assistant
    saveOxaSession(this.platform, visit)
    this.room.changed()
  }

  /** Updates who may read her workspace, and under which name, after somebody has come or was put out. */
  reviewReaders(): void {
    const { visit, room } = this
    if (!visit || !room.state) return
    const readers = this.#listReaders(room.state, visit)
    const isRenamed = visit.roomName !== nameFor(room.state)
    if (isRenamed || readers.join() !== visit.participantUserIds.join()) this.change({})
  }

  #listReaders = (state: RoomState, { participantUserIds }: OxaPresenceState): string[] =>
    readersOf(this.room, state, participantUserIds)

  /** The workspace as a participant may read it. Guests only get what is from their own time. */
  workspaceFor(participantId: string, visit: OxaPresenceState): OxaWorkspace {
    const { state } = this.room
    const stays = state && staysToRead(this.room, state, participantId)
    return !stays || wasThereSince(stays, visit) ? visit.workspace : pickItems(visit.workspace, stays)
  }

  /**
   * With two or more hosts, the meeting and her visit go on from one guest to the next. What was
   * noted with the last guest is then taken off everybody's screen.
   */
  clearStage(): void {
    const { visit, room } = this
    const { presented } = visit?.workspace ?? {}
    if (!visit || !presented || room.state?.sessionType !== 'meeting') return
    const guests = listGuests(room.state)
    const isOfGuest = ({ id, rewrittenId = id }: { id: string; rewrittenId?: string }) =>
      guests.some(({ stays }) => isWithin(stays, 'id', id) || isWithin(stays, 'id', rewrittenId))
    if (oxaEntriesOf(visit.workspace, presented.view).some(isOfGuest))
      this.setWorkspace({ ...visit.workspace, presented: null, version: visit.workspace.version + 1 })
  }

  /**
   * What is on everybody's screen, and recorded. While guests are there, it leaves out what was
   * noted only with earlier ones.
   */
  get presented(): OxaPresentedPayload | null {
    const { visit, room } = this
    const { workspace } = visit ?? {}
    const guests = room.state?.sessionType === 'meeting' ? listGuests(room.state) : []
    const present = guests.filter(({ stays }) => !stays.at(-1)?.to)
    if (!workspace?.presented || present.length === 0 || present.length === guests.length)
      return oxaPresentedPayload(workspace)
    const isWith = (people: typeof guests, id: string) =>
      people.some(({ stays }) => isWithin(stays, 'id', id))
    return oxaPresentedPayload(pickFrom(workspace, (id) => !isWith(guests, id) || isWith(present, id)))
  }

  setPaused(paused: boolean): void {
    this.change({ paused })
    if (paused) speechOf(this.platform).endUnneededAgent(this.room)
    this.show('idle')
  }

  /** The push follows a moment later: after the editor's acknowledgement, and once for a burst of votes. */
  setWorkspace(workspace: OxaWorkspace): void {
    this.change({ workspace })
    if (this.#isPushDue) return
    this.#isPushDue = true
    const waitMs = this.#nextPushAt - performance.now()
    if (waitMs > 0) setTimeout(() => this.#pushWorkspace(), waitMs).unref()
    else setImmediate(() => this.#pushWorkspace())
  }

  show(mood: Mood, line?: OxaLine): void {
    this.#endPassingMood?.()
    this.#look = lookOf(mood, line)
    if (!PASSING_MOODS.includes(mood)) this.#lasting = this.#look
    else this.#endPassingMood = this.platform.clock.after(PASSING_MOOD_MS, () => this.#settle())
    this.publishState()
  }

  /** Shows how her work has ended, and is at rest after that. */
  finish(mood: 'done' | 'partial' | 'error', line?: OxaLine): void {
    this.#lasting = AT_REST
    this.show(mood, line)
  }

  /** Somebody speaks to her. It does not interrupt what she is showing. */
  listen(): void {
    if (this.visit?.paused === false && ['idle', 'listening'].includes(this.#look.mood))
      this.show('listening')
  }

  publishState(): void {
    const { room } = this
    const [inside, outside] = [this.stateFor('room'), this.stateFor('audience')]
    if (!inside || !outside) return
    if (this.#areGuestsApart && !inside.guestsApart) this.guestsBackAt = this.platform.clock.now()
    this.#areGuestsApart = inside.guestsApart
    const isAmongHosts = room.state !== null && isPaused(room.state)
    const notice = { meetingId: room.key, active: true } as const
    room.tell('oxa:state', { ...notice, ...inside }, { to: 'managers' })
    room.tell('oxa:state', { ...notice, ...(isAmongHosts ? outside : inside) }, { to: 'others' })
    room.audience.tell('oxa:state', { ...notice, ...outside })
  }

  /** While guests sit in breakout rooms she takes no notes, and says so. */
  reviewGuests(): void {
    if (this.visit && areGuestsApart(this.room) !== this.#areGuestsApart) this.publishState()
  }

  #settle(): void {
    this.#look = this.#lasting
    this.publishState()
  }

  #pushWorkspace(): void {
    this.#isPushDue = false
    const { visit } = this
    if (!visit) return
    this.#nextPushAt = performance.now() + Buffer.byteLength(JSON.stringify(visit.workspace)) / BYTES_PER_MS
    this.#tellWorkspace(visit)
    if (JSON.stringify(this.presented) !== this.#pushedPresented) this.publishPresented()
  }

  /** Tells what is on everybody's screen. */
  publishPresented(): void {
    const { room, presented } = this
    const meetingId = room.key
    this.#pushedPresented = JSON.stringify(presented)
    room.tell('oxa:present', { meetingId, presented })
    room.audience.tell('oxa:present', { meetingId, presented: forAudience(presented) })
  }

  /**
   * Only people who may ask things of her get the workspace. A webinar's audience may not, though
   * some of it comes by the Studio's door.
   */
  #tellWorkspace(visit: OxaPresenceState): void {
    const { room } = this
    const { state } = room
    if (!state) return
    const notice = { meetingId: room.key, oxaSessionId: visit.id, workspace: visit.workspace }
    const isWholeFor = ({ person }: Participant) =>
      this.workspaceFor(person.participantId, visit) === visit.workspace
    if (state.sessionType === 'meeting' && [...room.participants.values()].every(isWholeFor))
      return room.tell('oxa:workspace', notice)
    for (const participant of room.participants.values()) {
      const { participantId } = participant.person
      if (canCommand(state, participantId))
        room.tellOne(participant, 'oxa:workspace', {
          ...notice,
          workspace: this.workspaceFor(participantId, visit),
        })
    }
  }
}
