import { type AnyRecord, listOf, recordOf } from '@protocol/fields'
import type { WaitingRoomMessage } from '@protocol/room/waitingRoom'
import type { Platform } from '../../platform'
import { personKeysOf } from '../people/personKey'
import type { LiveRoom } from './liveRoom'
import type { KeptMessage, RoomState, Stage } from './roomState'

/** A piece of a session that is stored by itself. */
interface Part {
  /** Its kind and, after a blank, which one of that kind. */
  name: string
  value: unknown
  /**
   * If this is unchanged, so is the value. Then a large part need not be turned into text again.
   */
  version?: unknown
}

const POINTS_TOGETHER = 500

/**
 * A drawing grows by single points. It is stored in pieces, so that a new point only writes its own
 * piece again.
 */
function partsOfDrawing(scope: string, { strokes, ...annotation }: Stage['annotation']): Part[] {
  const outlines = strokes.map((stroke) => ({ ...stroke, points: [] }))
  const drawing = { annotation: { ...annotation, strokes: outlines } }
  return [
    { name: `stage-drawing ${scope}`, value: drawing, version: strokes },
    ...strokes.flatMap(({ id, points }) =>
      Array.from({ length: Math.ceil(points.length / POINTS_TOGETHER) }, (_, index) => {
        const value = points.slice(index * POINTS_TOGETHER, (index + 1) * POINTS_TOGETHER)
        return { name: `stroke ${JSON.stringify([scope, id, index])}`, value, version: value.at(-1) }
      }),
    ),
  ]
}

function partsOf(state: RoomState): Part[] {
  const { messages: _, stages, assistant, attendance, waiting, ...fields } = state
  return [
    ...Object.entries(fields).map(([name, value]) => ({ name: `field ${name}`, value })),
    { name: 'field waiting', value: waiting.map(({ messages: __, ...guest }) => guest) },
    // Anybody may wait and write. Their messages are parts of their own, so that other changes
    // don't write them again.
    ...waiting.map(({ guest: { odId }, messages }) => ({
      name: `waiting-chat ${odId}`,
      value: messages.length > 0 ? messages : undefined,
      version: messages.at(-1)?.id,
    })),
    // Each change replaces these objects, so the object itself is the version.
    { name: 'field assistant', value: assistant, version: assistant },
    { name: 'field attendance', value: attendance, version: attendance },
    ...Object.entries(stages).flatMap(([scope, { elements, annotation, ...surface }]) => [
      { name: `stage ${scope}`, value: surface },
      {
        name: `stage-elements ${scope}`,
        value: { elements },
        version: `${fields.sessionId} ${surface.revision}`,
      },
      ...partsOfDrawing(scope, annotation),
    ]),
  ]
}

type Change = [name: string, body: string | null]

/**
 * The name under which the last session's removals are stored. They are read back with the parts of
 * a session, but belong to none.
 */
const FORMER_REMOVALS = 'former removals'
/** When the last session ended, if its host had shut the door. */
const FORMER_DOOR = 'former door'

/** A busy chat changes all the time and is long, so only what differs is looked at. A changed message is a new object. */
function changesOfChat(before: readonly KeptMessage[], now: readonly KeptMessage[]): Change[] {
  if (before === now) return []
  const [known, kept] = [new Set(before), new Set(now)]
  const nameOf = ({ serverTs }: KeptMessage) => `message ${serverTs}`
  return [
    ...before.filter((one) => !kept.has(one)).map((one): Change => [nameOf(one), null]),
    ...now.filter((one) => !known.has(one)).map((one): Change => [nameOf(one), JSON.stringify(one)]),
  ]
}

/** The stored copy of one room's session. Each save writes only what differs, so it can come before every answer. */
export class KeptSession {
  readonly #room: LiveRoom
  readonly #platform: Pick<Platform, 'records' | 'sessionParts'>
  /** The version, or else the text, of each part as it is stored. */
  #stored = new Map<string, unknown>()
  #messages: readonly KeptMessage[] = []

  constructor(room: LiveRoom, platform: Pick<Platform, 'records' | 'sessionParts'>) {
    this.#room = room
    this.#platform = platform
  }

  save() {
    const { records, sessionParts } = this.#platform
    const [stored, messages] = [this.#stored, this.#messages]
    const state = this.#room.record()
    // Nothing stays of a session that is over, also when the next one has begun at once.
    if (stored.size > 0 && stored.get('field sessionId') !== JSON.stringify(state?.sessionId)) {
      const { id, formerRemovals, wasShutAt } = this.#room
      sessionParts.remove(id)
      if (formerRemovals?.removals.length)
        sessionParts.write(id, [[FORMER_REMOVALS, JSON.stringify(formerRemovals)]])
      if (wasShutAt) sessionParts.write(id, [[FORMER_DOOR, JSON.stringify(wasShutAt)]])
      this.#stored = new Map()
      this.#messages = []
    }
    const unmarks = state ? this.#saveChanges(state) : []
    records.onRollback(() => {
      this.#stored = stored
      this.#messages = messages
      for (const unmark of unmarks) unmark()
      this.#room.changed()
    })
  }

  /** Gives the room its stored session back; false when it has none. */
  restore(): boolean {
    const room = this.#room
    const messages: KeptMessage[] = []
    const stages: AnyRecord = {}
    const fields: AnyRecord = {}
    const waitingChats = new Map<string, WaitingRoomMessage[]>()
    const strokes = new Map<string, unknown[]>()
    for (const { name, body } of this.#platform.sessionParts.read(room.id)) {
      const [, kind = '', key = ''] = /^(\S+) (.*)$/s.exec(name) ?? []
      const value: unknown = JSON.parse(body)
      if (name === FORMER_REMOVALS) {
        room.formerRemovals = value as LiveRoom['formerRemovals']
        continue
      }
      if (name === FORMER_DOOR) {
        room.wasShutAt = value as number
        continue
      }
      const receipts = room.receipts.get(kind)
      if (receipts) receipts.restore(JSON.parse(key) as string, value)
      else if (kind === 'field') fields[key] = value
      else if (kind === 'message') messages.push(value as KeptMessage)
      else if (kind === 'stroke') {
        const [scope, id] = JSON.parse(key) as string[]
        const stroke = JSON.stringify([scope, id])
        strokes.set(stroke, [...(strokes.get(stroke) ?? []), ...listOf(value)])
      } else if (kind === 'waiting-chat') waitingChats.set(key, value as WaitingRoomMessage[])
      else stages[key] = { ...recordOf(stages[key]), ...recordOf(value) }
      if (!receipts && kind !== 'message') this.#stored.set(name, body)
    }
    if (this.#stored.size === 0) return false
    messages.sort((one, other) => one.serverTs - other.serverTs)
    this.#messages = messages
    // Sessions from before the keys of people were kept have none.
    room.state = { personKeys: {}, ...fields, messages, stages } as unknown as RoomState
    for (const [scope, { annotation }] of Object.entries(room.state.stages))
      for (const stroke of annotation.strokes)
        stroke.points = [...stroke.points, ...(strokes.get(JSON.stringify([scope, stroke.id])) ?? [])]
    for (const entry of room.state.waiting ?? [])
      entry.messages = waitingChats.get(entry.guest.odId) ?? entry.messages ?? []
    for (const participant of room.state.places) {
      participant.personKey ??= personKeysOf(participant.person)[0]
      room.participants.set(participant.person.agoraUid, {
        ...participant,
        socket: null,
        cancelDeparture: null,
      })
    }
    return true
  }

  #saveChanges(state: RoomState) {
    const { id, receipts } = this.#room
    const current = new Map<string, unknown>()
    const changes = changesOfChat(this.#messages, state.messages)
    for (const { name, value, version } of partsOf(state)) {
      if (value === undefined) continue
      const mark = version ?? JSON.stringify(value)
      current.set(name, mark)
      if (this.#stored.get(name) !== mark) changes.push([name, JSON.stringify(value)])
    }
    for (const name of this.#stored.keys()) if (!current.has(name)) changes.push([name, null])
    for (const [kind, kept] of receipts) {
      for (const [key, value] of kept.unsaved()) {
        changes.push([`${kind} ${JSON.stringify(key)}`, value === undefined ? null : JSON.stringify(value)])
      }
    }
    if (changes.length > 0) this.#platform.sessionParts.write(id, changes)
    this.#stored = current
    this.#messages = state.messages
    return [...receipts.values()].map((kept) => kept.markSaved())
  }
}
