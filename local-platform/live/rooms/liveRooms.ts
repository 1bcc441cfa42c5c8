import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomsFamily'
import type { Stored } from '../../ground/storage/records'
import { LiveRoom } from './liveRoom'
import { findRoomRecord, roomKeyOf } from './roomRecords'
import type { RoomState } from './roomState'

const KEEP_AFTER_MS = 500

interface KeptSession {
  roomId: string
  state: RoomState
}

/** The rooms that are open or were lately. A session is stored, so that it goes on after a restart. */
export class LiveRooms {
  readonly #platform: Platform
  readonly #rooms = new Map<string, LiveRoom>()
  readonly #waiting = new Map<string, () => void>()
  /** The record of each stored session, by room: looking for it would mean to read them all. */
  readonly #kept = new Map<string, string>()
  /** What a restored room needs done before anybody enters. */
  onRestored: (room: LiveRoom) => void = () => {}

  constructor(platform: Platform) {
    this.#platform = platform
    platform.events.on('platform.reset', () => {
      // Pages are still connected for a moment: their leaving must not write anything into the new records.
      for (const room of this.#rooms.values()) room.forget()
      this.#rooms.clear()
      this.#waiting.clear()
      this.#kept.clear()
    })
  }

  /** By id, path or name; null for a room that does not exist. */
  find(name: unknown): { room: LiveRoom; record: Stored<Room> } | null {
    const record = typeof name === 'string' ? findRoomRecord(this.#platform, name) : null
    return record && { room: this.#open(record), record }
  }

  byId = (id: string): LiveRoom | null => this.#rooms.get(id) ?? this.find(id)?.room ?? null

  /** Rooms that somebody has entered since the start. */
  all = () => [...this.#rooms.values()]

  /** Opens the rooms whose sessions a restart has interrupted. */
  restoreAll() {
    const sessions = this.#platform.records.of<KeptSession>('live-session').list()
    for (const { id, roomId } of sessions) this.#kept.set(roomId, id)
    for (const { roomId } of sessions) this.byId(roomId)
  }

  /** Writes a session now: its start and its end must not be lost. */
  keepNow(room: LiveRoom) {
    this.#waiting.get(room.id)?.()
    this.#waiting.delete(room.id)
    try {
      this.#write(room)
    } catch (error) {
      // A full disk must not end a meeting: the next change tries again.
      console.error('A live session could not be stored:', error)
    }
  }

  #write(room: LiveRoom) {
    const { records } = this.#platform
    const sessions = records.of<KeptSession>('live-session')
    const kept = this.#kept.get(room.id)
    const state = room.record()
    const stored = records.together(() => {
      if (kept) sessions.remove(kept)
      return state && sessions.create({ ownerId: room.ownerId, roomId: room.id, state })
    })
    if (stored) this.#kept.set(room.id, stored.id)
    else this.#kept.delete(room.id)
  }

  /** Writes what still waits to be written. */
  keepAll() {
    for (const room of this.#rooms.values()) if (this.#waiting.has(room.id)) this.keepNow(room)
  }

  #open(record: Stored<Room>): LiveRoom {
    const open = this.#rooms.get(record.id)
    // A room may get another address, but not under the people in it.
    if (open?.state || open?.key === roomKeyOf(record)) return open
    const room = new LiveRoom(record, this.#platform, (changed) => this.#keepSoon(changed))
    this.#rooms.set(record.id, room)
    this.#restore(room)
    return room
  }

  #restore(room: LiveRoom) {
    const keptId = this.#kept.get(room.id)
    const kept = keptId && this.#platform.records.of<KeptSession>('live-session').get(keptId)
    if (!kept) return
    room.state = kept.state
    for (const place of kept.state.places) {
      room.places.set(place.person.agoraUid, { ...place, socket: null, stay: null })
    }
    this.onRestored(room)
  }

  #keepSoon(room: LiveRoom) {
    if (this.#waiting.has(room.id)) return
    const callOff = this.#platform.clock.after(KEEP_AFTER_MS, () => this.keepNow(room))
    this.#waiting.set(room.id, callOff)
  }
}
