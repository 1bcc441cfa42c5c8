import { createSignal } from '@/lib/live/Live'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { type Room, ROOMS } from '../../workspace/rooms/roomRecord'
import { KeptSession } from './keptSession'
import { LiveRoom } from './liveRoom'
import { findRoomRecord, roomKeyOf } from './roomRecords'

/** The rooms that are open or were lately. A session is stored, so that it goes on after a restart or a crash. */
export class LiveRooms {
  readonly #platform: Platform
  readonly #rooms = new Map<string, LiveRoom>()
  readonly #unsaved = new Map<LiveRoom, KeptSession>()
  /** Rooms whose last save has failed. */
  readonly #behind = new Map<LiveRoom, KeptSession>()
  /** Something has changed in a room that must outlive a restart; told once, when the running work is done. */
  readonly #changed = createSignal<[LiveRoom]>()
  readonly #untold = new Set<LiveRoom>()
  /** What a restored room needs done before anybody enters. */
  onRestored: (room: LiveRoom) => void = () => {}

  constructor(platform: Platform) {
    this.#platform = platform
    platform.events.on('platform.reset', () => {
      // Pages are still connected for a moment: their leaving must not write anything into the new records.
      for (const room of this.#rooms.values()) room.forget()
      this.#rooms.clear()
      this.#unsaved.clear()
      this.#behind.clear()
    })
  }

  /**
   * Calls a listener after each change. If one fails, the others still run, because some of them
   * end people's rights.
   */
  followChanges(listener: (room: LiveRoom) => void) {
    this.#changed.subscribe((room) => {
      try {
        listener(room)
      } catch (error) {
        console.error('Something that follows the rooms failed:', error)
      }
    })
  }

  /** By id, path or name; null for a room that does not exist. */
  find(name: unknown): { room: LiveRoom; record: Stored<Room> } | null {
    const record =
      typeof name === 'string'
        ? (findRoomRecord(this.#platform, name) ?? this.#findByFormerAddress(name))
        : null
    return record && { room: this.#open(record), record }
  }

  /** People in a running session go on by the address by which they came, whatever its room is called since. */
  #findByFormerAddress(name: string): Stored<Room> | null {
    const running = this.all().find(({ state, key }) => state !== null && key === name.trim().toLowerCase())
    return running ? this.#platform.records.of(ROOMS).get(running.id) : null
  }

  byId = (id: string): LiveRoom | null => this.#rooms.get(id) ?? this.find(id)?.room ?? null

  /** Rooms that somebody has entered since the start. */
  all = () => [...this.#rooms.values()]

  /** Opens the rooms whose sessions a restart has interrupted, and drops the sessions of deleted rooms. */
  restoreAll() {
    const { sessionParts } = this.#platform
    for (const roomId of sessionParts.roomIds()) if (!this.byId(roomId)) sessionParts.remove(roomId)
  }

  /** Stores what has changed. It runs before any answer or notice leaves the platform. */
  saveChanges = () => {
    for (const [room, session] of this.#unsaved) this.#save(room, session)
  }

  /** Whether all that has happened in a room is stored, after one more try where it is not. */
  ensureStored(room: LiveRoom): boolean {
    const session = this.#unsaved.get(room) ?? this.#behind.get(room)
    if (session) this.#save(room, session)
    return !this.#behind.has(room)
  }

  /** Whether a room could not be stored lately. */
  isBehind = (room: LiveRoom): boolean => this.#behind.has(room)

  #tellChange(room: LiveRoom) {
    if (this.#untold.has(room)) return
    this.#untold.add(room)
    queueMicrotask(() => {
      this.#untold.delete(room)
      this.#changed.emit(room)
    })
  }

  #save(room: LiveRoom, session: KeptSession) {
    this.#unsaved.delete(room)
    try {
      session.save()
      this.#behind.delete(room)
    } catch (error) {
      // A full disk must not end a meeting: people go on talking, and the next request tries again.
      if (!this.#behind.has(room)) console.error('A live session could not be stored:', error)
      this.#behind.set(room, session)
    }
  }

  #open(record: Stored<Room>): LiveRoom {
    const open = this.#rooms.get(record.id)
    if (open) {
      // A room may get another address, but not under the people in it.
      if (!open.state && !open.isGoingOn) open.key = roomKeyOf(record)
      return open
    }
    const room: LiveRoom = new LiveRoom(record, this.#platform, () => {
      if (this.#unsaved.size === 0) queueMicrotask(this.saveChanges)
      this.#unsaved.set(room, session)
      this.#tellChange(room)
    })
    const session = new KeptSession(room, this.#platform)
    this.#rooms.set(record.id, room)
    if (session.restore()) this.onRestored(room)
    return room
  }
}
