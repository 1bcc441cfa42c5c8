/*
 * Holds the rooms that a host sets up before opening them, together with the session settings.
 * Rooms and unassigned people live in one record, and moves between them write both lists in a
 * single update, so readers never see somebody in two places or in none. Changes in who is present
 * come in through a sync that remembers the rooms of those who leave. At the end the draft is
 * turned into a plan, provided that the room names differ.
 */
import { translate } from '@/lib/language/translate'
import { createLiveRecord, type Live } from '@/lib/live/Live'
import { toast } from '@/lib/toasts/toast'
import type { BreakoutPlan } from '@/realtime/room/client/actions/RoomActions'
import { distribute, type BreakoutCandidate, type DistributionMode } from './distribution'
import { nextRoomName, normalizeRoomName, repeatedRoomName, uniqueRoomName } from './roomNames'

export interface DraftRoom {
  id: string
  name: string
  participants: readonly BreakoutCandidate[]
  /** Null follows the session's minutes. */
  timerMinutes: number | null
}

/**
 * Both lists hold the same person objects that the last sync was given, and the methods compare
 * people by identity.
 */
interface Seating {
  rooms: readonly DraftRoom[]
  unassigned: readonly BreakoutCandidate[]
}

const membersOf = (rooms: readonly DraftRoom[]) => rooms.flatMap(({ participants }) => participants)

/** The rooms that a host prepares. Everybody is in one room or unassigned, and there is always a room. */
export class BreakoutDraft {
  readonly #seating = createLiveRecord<Seating>({ rooms: [], unassigned: [] })
  readonly seating: Live<Seating> = this.#seating
  readonly settings = createLiveRecord({
    timerEnabled: true,
    timerMinutes: 15,
    useIndividualTimers: false,
    autoCloseEnabled: true,
    notifyBeforeEnd: true,
    notifyMinutes: 1,
  })
  /** The rooms of those who have left, by person: many have only lost their connection. */
  readonly #roomsOfAbsent = new Map<string, string>()
  /**
   * Only grows, so the id of a removed room is not used again and a remembered place cannot point
   * to a newer room.
   */
  #roomsMade = 0

  constructor() {
    this.addRoom()
    this.addRoom()
  }

  /** Takes who is present now: newcomers are unassigned, and those who come back get their place again. */
  syncPeople(people: readonly BreakoutCandidate[]): void {
    // Seated people are replaced by their new records, so a changed name or tag shows up in the
    // rooms too.
    const present = new Map(people.map((person) => [person.odId, person]))
    const before = this.#seating.get().rooms
    // Only people who sat in a room are remembered; somebody who was unassigned simply comes back
    // as unassigned.
    for (const { id, participants } of before)
      for (const { odId } of participants) if (!present.has(odId)) this.#roomsOfAbsent.set(odId, id)
    // Those who stayed keep their order, and those who return go to the end of their old room. If
    // that room is gone no id matches, and they end up unassigned.
    const rooms = before.map((room) => ({
      ...room,
      participants: [
        ...room.participants.flatMap(({ odId }) => present.get(odId) ?? []),
        ...people.filter(({ odId }) => this.#roomsOfAbsent.get(odId) === room.id),
      ],
    }))
    // Has to follow the rebuilding, which still reads these entries. People who are still away
    // keep theirs.
    for (const { odId } of people) this.#roomsOfAbsent.delete(odId)
    // Works by object identity, since the rooms now hold the very objects from people. It relies
    // on each odId appearing once in that list.
    const seated = new Set(membersOf(rooms))
    this.#seating.set({ rooms, unassigned: people.filter((person) => !seated.has(person)) })
  }

  addRoom(): void {
    const { rooms } = this.#seating.get()
    const room = {
      id: `room-${++this.#roomsMade}`,
      name: nextRoomName(rooms),
      participants: [],
      timerMinutes: null,
    }
    this.#seating.patch({ rooms: [...rooms, room] })
  }

  removeRoom(roomId: string): void {
    this.#keepRooms(({ id }) => id !== roomId)
  }

  /** Drops the rooms past a limit. */
  limitRooms(limit: number): void {
    this.#keepRooms((_, index) => index < limit)
  }

  changeRoom(roomId: string, changes: Partial<Pick<DraftRoom, 'name' | 'timerMinutes'>>): void {
    // The changed room is a copy and the others stay the same objects; an unknown id changes
    // nothing.
    const rooms = this.#seating
      .get()
      .rooms.map((room) => (room.id === roomId ? { ...room, ...changes } : room))
    this.#seating.patch({ rooms })
  }

  /** Ends the typing of a name: it is tidied, and numbered when another room bears it. */
  commitName(roomId: string): void {
    const { rooms } = this.#seating.get()
    const index = rooms.findIndex(({ id }) => id === roomId)
    const typed = normalizeRoomName(rooms[index]?.name ?? '', index)
    // The room itself is left out of the comparison, or it would clash with its own name.
    const name = uniqueRoomName(
      typed,
      rooms.filter(({ id }) => id !== roomId),
    )
    this.changeRoom(roomId, { name })
    // The host hears about it only when a number was added, not when the name was merely tidied.
    if (name !== typed) toast.error(translate('Room names must be unique. Renamed to "{name}".', { name }))
  }

  /** Moves somebody to the end of a room, or with null to the unassigned. */
  assign(odId: string, roomId: string | null): void {
    const { rooms, unassigned } = this.#seating.get()
    // Somebody who has left in the meantime is not found, and the call does nothing.
    const person = [...unassigned, ...membersOf(rooms)].find((one) => one.odId === odId)
    if (!person) return
    // Run over each list, this removes the person everywhere except in the target. The roomId
    // therefore has to be that of a current room, or null.
    const moved = (people: readonly BreakoutCandidate[], isTarget: boolean) => {
      if (!isTarget) return people.filter((one) => one !== person)
      // Somebody already in the target keeps their position, so dropping them on their own room
      // does not reorder it.
      return people.includes(person) ? people : [...people, person]
    }
    this.#seating.set({
      rooms: rooms.map((room) => ({ ...room, participants: moved(room.participants, room.id === roomId) })),
      unassigned: moved(unassigned, roomId === null),
    })
  }

  distribute(mode: DistributionMode): void {
    // Remembered places belong to the old arrangement. Whoever returns after the deal starts
    // unassigned.
    this.#roomsOfAbsent.clear()
    const { rooms, unassigned } = this.#seating.get()
    // The unassigned come first, followed by the members room by room, so a second deal can start
    // from a different order than the first.
    const dealt = distribute([...unassigned, ...membersOf(rooms)], rooms.length, mode)
    const filled = rooms.map((room, index) => ({ ...room, participants: dealt[index] ?? [] }))
    this.#seating.set({ rooms: filled, unassigned: [] })
    toast.success(translate('Participants distributed automatically'))
  }

  clearAssignments(): void {
    // Without this, somebody who reconnects would be put back in a room that the host has just
    // emptied.
    this.#roomsOfAbsent.clear()
    const { rooms, unassigned } = this.#seating.get()
    this.#seating.set({
      rooms: rooms.map((room) => ({ ...room, participants: [] })),
      unassigned: [...unassigned, ...membersOf(rooms)],
    })
    toast.info(translate('All assignments cleared'))
  }

  /**
   * Tidies the names and returns what to open; null, after telling the host, when two rooms share a
   * name.
   */
  toPlan(): BreakoutPlan | null {
    // The position is passed along so that a blank name can become a numbered one: the second room
    // turns into Room 2.
    const rooms = this.#seating
      .get()
      .rooms.map((room, index) => ({ ...room, name: normalizeRoomName(room.name, index) }))
    // Compares the tidied names, so a difference in spaces alone does not hide a repeat.
    const name = repeatedRoomName(rooms)
    if (name) {
      toast.error(translate('Room names must be unique. "{name}" is used more than once.', { name }))
      // Leaves before the patch, so the names stay in the draft as they were typed.
      return null
    }
    // Writes the tidied names back, so the draft shows the same names that the plan opens.
    this.#seating.patch({ rooms })
    // The plan fills in minutes that the draft leaves as null: with 10 for the session, rooms with
    // null and 3 become 10 and 3. The draft keeps its null, so that room still follows later
    // changes.
    const settings = this.settings.get()
    return {
      ...settings,
      useIndividualTimers: settings.timerEnabled && settings.useIndividualTimers,
      rooms: rooms.map((room) => ({ ...room, timerMinutes: room.timerMinutes ?? settings.timerMinutes })),
    }
  }

  #keepRooms(isKept: (room: DraftRoom, index: number) => boolean): void {
    const { rooms, unassigned } = this.#seating.get()
    const kept = rooms.filter(isKept)
    // A change that would leave no room is refused as a whole, also for a limit of 0. When all
    // rooms are kept, nothing is written.
    if (kept.length === 0 || kept.length === rooms.length) return
    const dropped = rooms.filter((room) => !kept.includes(room))
    // Members of the dropped rooms join the end of the unassigned in the same update, so nobody is
    // lost with a room.
    this.#seating.set({ rooms: kept, unassigned: [...unassigned, ...membersOf(dropped)] })
  }
}
