import type { Server as SocketServer, Socket } from 'socket.io'
import { idText, recordOf } from '@protocol/fields'
import { OXA_PARTICIPANT_ID } from '@protocol/oxa/live'
import type { RoomNoticeName, RoomNotices, RosterMessage } from '@protocol/room/events'
import type { Clock } from '../../ground/clock'
import { RateLimit } from '../../ground/http/rateLimit'
import { Steps } from '../../ground/Steps'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomRecord'
import { Audience, OF_STAGE } from '../audience/Audience'
import { viewerStateOf } from '../audience/viewerState'
import { isBreakoutOpenTo, isMainStageOpenTo, isSentAway } from '../breakouts/breakoutAssignments'
import { isForPatients } from '../clinic/isForPatients'
import { isConnected } from '../people/presence'
import { isPaused, isRehearsal } from '../session/kinds'
import { OnceOnly } from '../socket/onceOnly'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { GuestTraffic } from './GuestTraffic'
import { type Participant, participantRecordOf } from './participant'
import { personForOthers } from './personForOthers'
import { Receipts } from './receipts'
import { waitsForStream } from './rights'
import { runsRoom, runsRoomByAccount } from './roles'
import { roomKeyOf } from './roomRecords'
import type { RoomState } from './roomState'

export interface Addressees {
  /** Only those who run the room, or only the others. */
  to?: 'managers' | 'others'
  /** For notices with people's addresses. Guests who were made co-host then count as others. */
  byAccount?: boolean
  except?: Participant
}

const KEPT_RECEIPTS = 10_000
/**
 * This many changes of a list are told at once. After them, a crowd's changes are told in steps.
 */
const TOLD_AT_ONCE = 10
const STEP_MS = 500
/** A long list follows its changes more slowly: a poor line carries it beside sound and pictures. */
const LONG_LIST = 50_000
const BYTES_PER_MS = 200

/** What is sent whole each time. */
interface ToldList {
  tell: () => void
  steps: Steps
  /** How much the last notice was. */
  bytes: number
}

/** One room while people may be in it: its running session, who is there, and how they are told. */
export class LiveRoom {
  readonly id: string
  /**
   * The name by which pages know the room. While people are in it, it stays as it is, although the
   * room may get another address.
   */
  key: string
  readonly ownerId: string
  /** Null while no session runs. */
  state: RoomState | null = null
  /** Whether people are there for the next session, which begins in a moment. */
  isGoingOn = false
  /** The sitting of the next session. A host is let in for it before it begins. */
  nextSittingId: string
  /**
   * The people whom the last session kept out. They stay out if its host comes back to the empty
   * room.
   */
  formerRemovals: Pick<RoomState, 'eventId' | 'removals' | 'bannedParticipants'> | null = null
  /** When a session ended in which a host had switched the waiting room on, otherwise 0. */
  wasShutAt = 0
  /** Each session starts later than the one before, whatever the clock says. */
  lastStartedAt = 0
  /** Cancels the end of the session that was planned when the room ran empty. */
  stopClosing: (() => void) | null = null
  /** Cancels the next look whether an event can begin for which a host waits in the room. */
  stopAwaiting: (() => void) | null = null
  readonly presses = new OnceOnly(() => this.changed())
  readonly reactionLimit: RateLimit
  readonly chatLimit: RateLimit
  /** Counts, by person, all that guests do and others are told of. */
  readonly changeLimit: RateLimit
  readonly guestTraffic: GuestTraffic
  /** The bytes of all notices to more than one person, each notice counted once. */
  toldBytes = 0
  /** When messages were accepted, by sender and message. One that arrives again is not sent again. */
  readonly acceptedMessages = new Receipts<number>(KEPT_RECEIPTS)
  /** By media uid. */
  readonly participants = new Map<string, Participant>()
  /**
   * The owner of each media uid that the door has given. Nobody else may speak under it, even
   * before its owner is in.
   */
  readonly uidOwners = new Receipts<string>(KEPT_RECEIPTS)
  /**
   * The browser in which the door has let a guest in under each participant id, as `deviceMarkOf` returns it. Everybody
   * in a room reads the ids there, and a tab keeps its own for the next session: in another browser, it is a stranger's.
   */
  readonly idBrowsers = new Receipts<string>(KEPT_RECEIPTS)
  /** What is stored beside the state, by the name that it has there. */
  readonly receipts = new Map<string, Omit<Receipts<unknown>, 'set'>>([
    ['press', this.presses.answers],
    ['accepted', this.acceptedMessages],
    ['uid', this.uidOwners],
    ['id', this.idBrowsers],
  ])
  /** Attendees who watch from the Viewer. They have no place in the room. */
  readonly audience: Audience
  /** Whether the next to come is another patient. */
  readonly isForPatients: () => boolean
  readonly #sockets: SocketServer
  readonly #keep: () => void
  readonly #clock: Clock
  readonly #joinLimit: RateLimit
  readonly #lists = new Map<string, ToldList>()

  constructor(
    record: Stored<Room>,
    { sockets, clock, records }: Pick<Platform, 'sockets' | 'clock' | 'records'>,
    keep: () => void,
  ) {
    this.id = record.id
    this.key = roomKeyOf(record)
    this.ownerId = record.ownerId ?? ''
    this.#sockets = sockets
    this.#keep = keep
    this.#clock = clock
    this.isForPatients = () => isForPatients({ records }, this)
    this.audience = new Audience(sockets, this.#group('audience'), {
      readState: () => this.state && viewerStateOf(this, this.state),
      isOffAir: () => this.state !== null && isRehearsal(this.state),
      isApart: (id) => this.state !== null && isSentAway(this, this.state.personKeys[id]),
    })
    this.nextSittingId = records.nextId()
    this.reactionLimit = new RateLimit(clock.now, { allowed: 30, windowMs: 3_000 })
    this.chatLimit = new RateLimit(clock.now, { allowed: 40, windowMs: 10_000 })
    // Far above the two limits before, whose presses count here, too: a class may share one
    // account.
    this.changeLimit = new RateLimit(clock.now, { allowed: 300, windowMs: 10_000 })
    this.guestTraffic = new GuestTraffic(clock.now)
    // After a restart all come back at once, and a class may share one account.
    this.#joinLimit = new RateLimit(clock.now, { allowed: 40, windowMs: 10_000 })
  }

  /** The sitting that a grant must name to be good. */
  get sittingId(): string {
    return this.state?.sittingId ?? this.nextSittingId
  }

  /** Call it with each change that must survive a restart. It is then stored before any page is told. */
  changed() {
    this.#keep()
  }

  /**
   * Whether somebody joins, or reads a stage, more often than any page does. Each answer contains
   * everything that is there.
   */
  joinsTooOften(personKey: string): boolean {
    return !this.#joinLimit.allow(personKey)
  }

  /** Leaves nothing of a session behind. */
  forget() {
    for (const participant of this.participants.values()) {
      participant.cancelDeparture?.()
      // Otherwise their connections would also get the notices for somebody who comes to the next
      // session under the same id.
      this.unsubscribe(participant)
    }
    this.#unsubscribe(this.#group('all'))
    this.participants.clear()
    this.audience.clear()
    for (const receipts of this.receipts.values()) receipts.clear()
    this.reactionLimit.clear()
    this.chatLimit.clear()
    this.changeLimit.clear()
    this.guestTraffic.clear()
    this.#joinLimit.clear()
    this.#lists.clear()
    this.state = null
  }

  participantOf(participantId: string | null | undefined): Participant | null {
    if (!participantId) return null
    return (
      [...this.participants.values()].find(({ person }) => person.participantId === participantId) ?? null
    )
  }

  /** Also finds attendees in the Viewer, who are not on the room's list. */
  anyParticipantOf(participantId: string): Participant | null {
    return this.audience.seats.get(participantId)?.participant ?? this.participantOf(participantId)
  }

  /** Finds somebody by participant id, or else by media uid, because events name people either way. */
  find({ participantId, agoraUid }: { participantId?: unknown; agoraUid?: unknown }): Participant | null {
    return this.participantOf(idText(participantId)) ?? this.participants.get(idText(agoraUid)) ?? null
  }

  /** Sends a notice to everybody whom it concerns. What happens on a stage is for people who may be there. */
  tell<Name extends RoomNoticeName>(
    name: Name,
    notice: RoomNotices[Name],
    { to, byAccount, except }: Addressees = {},
  ) {
    const managers = this.#group(byAccount ? 'managers by account' : 'managers')
    const { _stageScope: scope } = recordOf(notice)
    const groups = to === 'managers' ? [managers] : this.#groupsAt(idText(scope))
    // Without a group it would go to everybody on the platform.
    if (groups.length === 0) return
    let target = this.#sockets.to(groups).except(this.#groupsApart(name, scope))
    if (to === 'others') target = target.except(managers)
    if (except?.socket) target = target.except(except.socket.id)
    target.emit(name as string, notice)
    this.countTold(notice)
    if (to !== 'managers') this.audience.passOn(name, notice, except)
  }

  /** Counts a notice as sent. Call it also for a notice of which each person gets their own version. */
  countTold(notice: unknown) {
    this.toldBytes += Buffer.byteLength(JSON.stringify(notice) ?? '-')
  }

  /**
   * Tells of a change to something that is sent whole each time, such as a list or a poll's votes.
   * When hundreds change it at once, it is told in steps, because slow connections could not carry
   * every change. `tell` sends it as it is by then. Returns whether it was told at once.
   */
  tellInSteps(name: string, tell: () => void): boolean {
    const known = this.#lists.get(name)
    if (known) known.tell = tell
    const list: ToldList = known ?? {
      tell,
      bytes: 0,
      steps: new Steps(
        () => {
          if (this.#lists.get(name) !== list) return
          const before = this.toldBytes
          list.tell()
          list.bytes = this.toldBytes - before
        },
        () => Math.max(STEP_MS, list.bytes / BYTES_PER_MS),
        () => (list.bytes > LONG_LIST ? 1 : TOLD_AT_ONCE),
        (delayMs, run) => this.#clock.after(delayMs, run),
      ),
    }
    this.#lists.set(name, list)
    return list.steps.ask()
  }

  tellOne<Name extends RoomNoticeName>(participant: Participant, name: Name, notice: RoomNotices[Name]) {
    participant.socket?.emit(name as string, notice)
  }

  /** Sends a person the room's notices from now on. Call it again after each change of their role. */
  subscribe(participant: Participant) {
    if (!participant.socket || !this.state) return
    const person = this.#personGroup(participant)
    void participant.socket.join([person, this.#group('all')])
    // While a page moves, it has two connections, and both get the notices.
    const connections = this.#sockets.in(person)
    const groups = { managers: runsRoom, 'managers by account': runsRoomByAccount }
    for (const [name, isIn] of Object.entries(groups))
      if (isIn(this.state, participant)) connections.socketsJoin(this.#group(name))
      else connections.socketsLeave(this.#group(name))
  }

  /** Sends the recorder, which has no place, the notices for everybody, until the session ends. */
  subscribeRecorder(socket: Socket) {
    void socket.join([this.#group('all'), this.#group('recorders')])
  }

  isRecorder = (socket: Socket): boolean => socket.rooms.has(this.#group('recorders'))

  /** Whether a connection belongs to this place, and not to an earlier one of the same id. */
  isSocketOf = (participant: Participant, socket: Socket): boolean =>
    participant.socket === socket || socket.rooms.has(this.#personGroup(participant))

  /** Stops all notices to a person, on all of their connections. */
  unsubscribe(participant: Participant) {
    const person = this.#personGroup(participant)
    this.#unsubscribe(person)
    this.#sockets.in(person).socketsLeave(person)
  }

  unsubscribeSocket(socket: Socket) {
    this.#unsubscribe(socket.id)
  }

  /**
   * The people in the room: as those who run it see them, or as `reader` may see them. Whoever comes while somebody's
   * connection is lost reads of them once they are back: it may be the client before.
   */
  roster(reader?: { participantId: string | null; runsRoom: boolean }): RosterMessage {
    const { state } = this
    const host = this.participantOf(state?.hostId)
    const { cameAt = 0 } = this.participantOf(reader?.participantId) ?? {}
    const hasMissed = (one: Participant) =>
      !one.standing && !isConnected(one) && (one.person.disconnectedAt ?? Infinity) <= cameAt
    const listed = [...this.participants].filter(([, one]) => !reader || reader.runsRoom || !hasMissed(one))
    const isAsIs = (id: string) => !state || !reader || reader.runsRoom || id === reader.participantId
    const shown = ({ person }: Participant) =>
      !state || isAsIs(person.participantId) ? person : personForOthers(state, person)
    return {
      participants: Object.fromEntries(listed.map(([uid, participant]) => [uid, shown(participant)])),
      hostId: state?.hostId ?? null,
      hostAgoraUid: host?.person.agoraUid ?? null,
      roleAssignments: state?.roleAssignments ?? {},
      cohostIds: state?.cohostIds ?? [],
    }
  }

  /** Sends a page the people in the room, with its own latest join, by which the page knows that it is in. */
  sendRoster(participant: Participant, more: Partial<RosterMessage> = {}) {
    const { joinAttemptId, person } = participant
    const reader = {
      participantId: person.participantId,
      runsRoom: this.state !== null && runsRoom(this.state, participant),
    }
    this.tellOne(participant, 'meeting-state:participants-sync', {
      ...this.roster(reader),
      joinAttemptId,
      ...more,
    })
  }

  /** The state with its people, as it is stored. */
  record(): RoomState | null {
    if (!this.state) return null
    const places = [...this.participants.values()].map(participantRecordOf)
    const waitingRoom = waitingRoomOf(this)
    const waiting = waitingRoom.records()
    return {
      ...this.state,
      key: this.key,
      storedAt: this.#clock.now(),
      places,
      waiting,
      waitingRevision: waitingRoom.revision,
    }
  }

  /**
   * Takes all connections of a group out of the groups that get the room's notices. A socket's id
   * is a group of one.
   */
  #unsubscribe(group: string) {
    const names = ['all', 'managers', 'managers by account', 'recorders']
    this.#sockets.in(group).socketsLeave(names.map(this.#group))
  }

  #groupsAt(stageScope: string): string[] {
    const { state } = this
    if (!stageScope) return [this.#group('all')]
    const isThere = (participant: Participant) =>
      state !== null && isBreakoutOpenTo(state, participant, stageScope)
    return [...this.participants.values()].filter(isThere).map(this.#personGroup)
  }

  /**
   * The groups of people who get nothing of the main stage: they are in breakout rooms, or wait for a
   * live stream to go on. Those in breakout rooms are told of scenes, though, and find them when they
   * are back.
   */
  #groupsApart(name: string, stageScope: unknown): string[] {
    const { state } = this
    const isOfScene = stageScope === undefined && OF_STAGE.has(name)
    if (!state || !(stageScope === '' || isOfScene)) return []
    if (state.breakouts?.status !== 'active' && !isPaused(state)) return []
    const isApart = (participant: Participant) =>
      isOfScene ? waitsForStream(state, participant) : !isMainStageOpenTo(state, participant)
    return [...this.participants.values()].filter(isApart).map(this.#personGroup)
  }

  #group = (name: string) => `live:${this.id}:${name}`
  #personGroup = ({ person }: Participant) => this.#group(`person:${person.participantId}`)
}

/** The account that a participant id names, if any. The door gives such an id to nobody else. */
export const accountNamedIn = (participantId: string): string | null =>
  /^(?:user-)?([0-9a-f]{24})(?:-|$)/.exec(participantId)?.[1] ?? null

/** Ids of people become keys of records: none of them may be a name that every object has, or the assistant's. */
export const isPersonId = (id: string, longest = 320) =>
  id !== '' && id.length <= longest && !(id in {}) && id !== OXA_PARTICIPANT_ID
