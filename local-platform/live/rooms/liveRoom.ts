import { idText, recordOf } from '@protocol/fields'
import { OXA_PARTICIPANT_ID } from '@protocol/oxa/live'
import type { RoomNoticeName, RoomNotices, Roster } from '@protocol/room/events'
import type { Server as SocketServer, Socket } from 'socket.io'
import { TryLimit } from '../../ground/http/tryLimit'
import { Steps } from '../../ground/Steps'
import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomRecord'
import type { Stored } from '../../ground/storage/records'
import { isBreakoutOpenTo, isMainStageOpenTo, isSentAway } from '../breakouts/breakoutPlaces'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { OnceOnly } from '../socket/onceOnly'
import { GuestTraffic } from './GuestTraffic'
import { personForOthers } from './personForOthers'
import { type Place, placeRecordOf } from './place'
import { runsRoom, seesAddresses } from './roles'
import { roomKeyOf } from './roomRecords'
import type { RoomState } from './roomState'
import { isRehearsal } from '../session/kinds'
import { Receipts } from './receipts'
import { Audience } from '../audience/Audience'
import { viewerStateOf } from '../audience/viewerState'

export interface Addressees {
  /** Only those who run the room, or only the others. */
  to?: 'managers' | 'others'
  /** With what tells people's addresses: a guest who was made co-host is then one of the others. */
  byAccount?: boolean
  except?: Place
}

const KEPT_RECEIPTS = 10_000
/** Of a list that everybody gets whole: few notice the first number, and a crowd is told of in steps. */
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
  readonly key: string
  readonly ownerId: string
  /** Null while no session runs. */
  state: RoomState | null = null
  /** Of the meeting that the next session begins: a host is let in before it does. */
  nextSittingId: string
  /** Whom the last session kept out, for a host who comes back into it from an empty room. */
  formerRemovals: Pick<RoomState, 'eventId' | 'removals' | 'bannedParticipants'> | null = null
  /** When a session ended in which a host had switched the waiting room on; else 0. */
  wasShutAt = 0
  /** Each session starts later than the one before, whatever the clock says. */
  lastStartedAt = 0
  /** Drops the end of the session that was arranged when the room ran empty. */
  stopClosing: (() => void) | null = null
  /** Calls off the next look whether an event can begin for which a host waits in the room. */
  stopAwaiting: (() => void) | null = null
  readonly presses = new OnceOnly(() => this.changed())
  readonly reactionLimit: TryLimit
  readonly chatLimit: TryLimit
  /** Of whatever guests do that others hear of, by person. */
  readonly changeLimit: TryLimit
  readonly guestTraffic: GuestTraffic
  /** How much has gone to more than one person, each notice counted once. */
  toldBytes = 0
  /** When messages were accepted, by sender and message: one that arrives again is not said again. */
  readonly acceptedMessages = new Receipts<number>(KEPT_RECEIPTS)
  /** By media uid. */
  readonly places = new Map<string, Place>()
  /** Whom the door has given each media uid: nobody else may speak under it, though its owner is not in yet. */
  readonly uidOwners = new Receipts<string>(KEPT_RECEIPTS)
  /** What is stored beside the state, by the name that it has there. */
  readonly receipts = new Map<string, Omit<Receipts<unknown>, 'set'>>([
    ['press', this.presses.answers],
    ['accepted', this.acceptedMessages],
    ['uid', this.uidOwners],
  ])
  /** Attendees who watch from the Viewer. They have no place in the room. */
  readonly audience: Audience
  readonly #sockets: SocketServer
  readonly #keep: () => void
  readonly #now: () => number
  readonly #joinLimit: TryLimit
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
    this.#now = clock.now
    this.audience = new Audience(sockets, this.#group('audience'), {
      readState: () => this.state && viewerStateOf(this, this.state),
      isOffAir: () => this.state !== null && isRehearsal(this.state),
      isApart: (id) => this.state !== null && isSentAway(this, this.state.personKeys[id]),
    })
    this.nextSittingId = records.nextId()
    this.reactionLimit = new TryLimit(clock.now, { allowed: 30, windowMs: 3_000 })
    this.chatLimit = new TryLimit(clock.now, { allowed: 40, windowMs: 10_000 })
    // Far above the two before, which count here, too: a class may share one account.
    this.changeLimit = new TryLimit(clock.now, { allowed: 300, windowMs: 10_000 })
    this.guestTraffic = new GuestTraffic(clock.now)
    // After a restart all come back at once, and a class may share one account.
    this.#joinLimit = new TryLimit(clock.now, { allowed: 40, windowMs: 10_000 })
  }

  /** What a grant must name to hold. */
  get sittingId(): string {
    return this.state?.sittingId ?? this.nextSittingId
  }

  /** Call with each change that must outlive a restart: it is then stored before any page hears of it. */
  changed() {
    this.#keep()
  }

  /** Whether somebody joins, or reads a stage, more often than any page does. Each is answered with all that is there. */
  joinsTooOften(personKey: string): boolean {
    if (this.#joinLimit.waitSeconds(personKey) > 0) return true
    this.#joinLimit.failed(personKey)
    return false
  }

  /** Leaves nothing of a session behind. */
  forget() {
    for (const place of this.places.values()) {
      place.stay?.()
      // Their connections would hear whoever comes to the next session under the same id.
      this.deafen(place)
    }
    this.#deafen(this.#group('all'))
    this.places.clear()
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

  placeOf(participantId: string | null | undefined): Place | null {
    if (!participantId) return null
    return [...this.places.values()].find(({ person }) => person.participantId === participantId) ?? null
  }

  /** Also finds an attendee's, who is not on the room's list. */
  placeOfAnybody(participantId: string): Place | null {
    return this.audience.seats.get(participantId)?.place ?? this.placeOf(participantId)
  }

  /** By participant id, else by media uid: events name people either way. */
  find({ participantId, agoraUid }: { participantId?: unknown; agoraUid?: unknown }): Place | null {
    return this.placeOf(idText(participantId)) ?? this.places.get(idText(agoraUid)) ?? null
  }

  /** Tells everybody whom it concerns: what happens on a stage is for those who may be there. */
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
    let target = this.#sockets.to(groups).except(scope === '' ? this.#groupsApart() : [])
    if (to === 'others') target = target.except(managers)
    if (except?.socket) target = target.except(except.socket.id)
    target.emit(name as string, notice)
    this.countTold(notice)
    if (to !== 'managers') this.audience.hear(name, notice, except)
  }

  /** Also call it for what goes to many one by one, because each reads it otherwise. */
  countTold(notice: unknown) {
    this.toldBytes += Buffer.byteLength(JSON.stringify(notice) ?? '-')
  }

  /**
   * Tells of a change to what is sent whole each time, such as a list or the votes of a poll: when hundreds change it at once,
   * one by one would be more than many a line can carry. `tell` says how it stands then. Answers whether it was told at once.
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
      ),
    }
    this.#lists.set(name, list)
    return list.steps.ask()
  }

  tellOne<Name extends RoomNoticeName>(place: Place, name: Name, notice: RoomNotices[Name]) {
    place.socket?.emit(name as string, notice)
  }

  /** Lets a person hear the room; again after each change of their role. */
  listen(place: Place) {
    if (!place.socket || !this.state) return
    const person = this.#personGroup(place)
    void place.socket.join([person, this.#group('all')])
    // While a page moves it has two connections, and both hear.
    const connections = this.#sockets.in(person)
    const groups = { managers: runsRoom, 'managers by account': seesAddresses }
    for (const [name, isIn] of Object.entries(groups))
      if (isIn(this.state, place)) connections.socketsJoin(this.#group(name))
      else connections.socketsLeave(this.#group(name))
  }

  /** Lets a connection without a place hear what everybody hears, until the session ends. */
  letOverhear(socket: Socket) {
    void socket.join(this.#group('all'))
  }

  isHeardBy = (socket: Socket): boolean => socket.rooms.has(this.#group('all'))

  /** Whether a connection belongs to this place, and not to an earlier one of the same id. */
  isConnected = (place: Place, socket: Socket): boolean =>
    place.socket === socket || socket.rooms.has(this.#personGroup(place))

  /** A person hears the room no more, on none of their connections. */
  deafen(place: Place) {
    const person = this.#personGroup(place)
    this.#deafen(person)
    this.#sockets.in(person).socketsLeave(person)
  }

  deafenConnection(socket: Socket) {
    this.#deafen(socket.id)
  }

  /** Who is there, for those who run the room or as one of the others sees it. */
  roster(reader?: { participantId: string | null; runsRoom: boolean }): Roster {
    const { state } = this
    const host = this.placeOf(state?.hostId)
    const isAsIs = (id: string) => !state || !reader || reader.runsRoom || id === reader.participantId
    const shown = ({ person }: Place) =>
      !state || isAsIs(person.participantId) ? person : personForOthers(state, person)
    return {
      participants: Object.fromEntries([...this.places].map(([uid, place]) => [uid, shown(place)])),
      hostId: state?.hostId ?? null,
      hostAgoraUid: host?.person.agoraUid ?? null,
      roleAssignments: state?.roleAssignments ?? {},
      cohostIds: state?.cohostIds ?? [],
    }
  }

  /** Everybody's roster carries the own latest join, by which a page knows that it is in. */
  sendRoster(place: Place, more: Partial<Roster> = {}) {
    const { joinAttemptId, person } = place
    const reader = {
      participantId: person.participantId,
      runsRoom: this.state !== null && runsRoom(this.state, place),
    }
    this.tellOne(place, 'meeting-state:participants-sync', { ...this.roster(reader), joinAttemptId, ...more })
  }

  /** The state with its people, as it is stored. */
  record(): RoomState | null {
    if (!this.state) return null
    const places = [...this.places.values()].map(placeRecordOf)
    const waitingRoom = waitingRoomOf(this)
    const waiting = waitingRoom.records()
    return { ...this.state, storedAt: this.#now(), places, waiting, waitingRevision: waitingRoom.revision }
  }

  /** Socket groups are left by all who are in another one; each connection is a group of its own. */
  #deafen(group: string) {
    this.#sockets.in(group).socketsLeave(['all', 'managers', 'managers by account'].map(this.#group))
  }

  #groupsAt(stageScope: string): string[] {
    const { state } = this
    if (!stageScope) return [this.#group('all')]
    const isThere = (place: Place) => state !== null && isBreakoutOpenTo(state, place, stageScope)
    return [...this.places.values()].filter(isThere).map(this.#personGroup)
  }

  /** Those who sit in breakout rooms, and have nothing to do with what is on the main stage. */
  #groupsApart(): string[] {
    const { state } = this
    if (state?.breakouts?.status !== 'active') return []
    return [...this.places.values()]
      .filter((place) => !isMainStageOpenTo(state, place))
      .map(this.#personGroup)
  }

  #group = (name: string) => `live:${this.id}:${name}`
  #personGroup = ({ person }: Place) => this.#group(`person:${person.participantId}`)
}

/** Whose page it is by its identity. The door gives such a one to nobody else. */
export const accountNamedIn = (participantId: string): string | null =>
  /^(?:user-)?([0-9a-f]{24})(?:-|$)/.exec(participantId)?.[1] ?? null

/** Ids of people become keys of records: none of them may be a name that every object has, or the assistant's. */
export const isPersonId = (id: string, longest = 320) =>
  id !== '' && id.length <= longest && !(id in {}) && id !== OXA_PARTICIPANT_ID
