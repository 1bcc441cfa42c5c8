import { recordOf } from '@protocol/fields'
import type { AnnotationStroke } from '@protocol/room/records'
import type { WaitingRoomMessage } from '@protocol/room/waitingRoom'
import type { Platform } from '../../platform'
import { personKeysOf } from '../people/personKey'
import {
  changesOfGrowing,
  isGrowing,
  markGrowingSaved,
  nothingYet,
  readGrowing,
  type ReadParts,
} from './growingParts'
import type { LiveRoom } from './liveRoom'
import { noteNames, notePeople } from './notePeople'
import type { RoomState, Stage } from './roomState'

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
  const { stages, assistant, places, waiting, ...others } = state
  const growing = nothingYet()
  const fields = Object.entries(others).filter(([name]) => !(name in growing))
  return [
    ...fields.map(([name, value]) => ({ name: `field ${name}`, value })),
    // Each person is stored apart, because a change mostly concerns one of them.
    ...places.map((place) => ({ name: `place ${place.person.agoraUid}`, value: place })),
    ...waiting.flatMap(({ messages, ...entry }) => [
      { name: `waiting ${entry.guest.odId}`, value: entry },
      {
        name: `waiting-chat ${entry.guest.odId}`,
        value: messages.length > 0 ? messages : undefined,
        version: messages.at(-1)?.id,
      },
    ]),
    // Each change replaces this object, so the object itself is the version.
    { name: 'field assistant', value: assistant, version: assistant },
    ...Object.entries(stages).flatMap(([scope, { elements, annotation, ...surface }]) => [
      { name: `stage ${scope}`, value: surface },
      {
        name: `stage-elements ${scope}`,
        value: { elements },
        version: `${others.sessionId} ${surface.revision}`,
      },
      ...partsOfDrawing(scope, annotation),
    ]),
  ]
}

/** Puts the stages together again: their elements, their drawings, and the pieces of each line. */
function readStages(parts: ReadParts): Record<string, Stage> {
  const stages = new Map<string, object>()
  for (const kind of ['stage', 'stage-elements', 'stage-drawing'])
    for (const { key, value } of parts(kind)) stages.set(key, { ...stages.get(key), ...recordOf(value) })
  const points = new Map<string, AnnotationStroke['points']>()
  for (const { key, value } of parts('stroke')) {
    const [scope, id] = JSON.parse(key) as string[]
    const stroke = JSON.stringify([scope, id])
    points.set(stroke, [...(points.get(stroke) ?? []), ...(value as AnnotationStroke['points'])])
  }
  const restored = Object.fromEntries(stages) as Record<string, Stage>
  for (const [scope, { annotation }] of Object.entries(restored))
    for (const stroke of annotation.strokes)
      stroke.points = [...stroke.points, ...(points.get(JSON.stringify([scope, stroke.id])) ?? [])]
  return restored
}

/**
 * The name under which the last session's removals are stored. They are read back with the parts of
 * a session, but belong to none.
 */
const FORMER_REMOVALS = 'removals'
/** When the last session ended, if its host had shut the door. */
const FORMER_DOOR = 'door'

/** The stored copy of one room's session. Each save writes only what differs, so it can come before every answer. */
export class KeptSession {
  readonly #room: LiveRoom
  readonly #platform: Pick<Platform, 'records' | 'sessionParts'>
  /** The version, or else the text, of each part as it is stored. */
  #stored = new Map<string, unknown>()
  #growing = nothingYet()

  constructor(room: LiveRoom, platform: Pick<Platform, 'records' | 'sessionParts'>) {
    this.#room = room
    this.#platform = platform
  }

  save() {
    const { records, sessionParts } = this.#platform
    const [stored, growing] = [this.#stored, this.#growing]
    const state = this.#room.record()
    let unmarks: (() => void)[] = []
    records.onRollback(() => {
      this.#stored = stored
      this.#growing = growing
      for (const unmark of unmarks) unmark()
      this.#room.changed()
    })
    // Nothing stays of a session that is over, also when the next one has begun at once.
    if (stored.size > 0 && stored.get('field sessionId') !== JSON.stringify(state?.sessionId)) {
      const { id, formerRemovals, wasShutAt } = this.#room
      sessionParts.remove(id)
      if (formerRemovals?.removals.length)
        sessionParts.write(id, [[`former ${FORMER_REMOVALS}`, JSON.stringify(formerRemovals)]])
      if (wasShutAt) sessionParts.write(id, [[`former ${FORMER_DOOR}`, JSON.stringify(wasShutAt)]])
      this.#stored = new Map()
      this.#growing = nothingYet()
    }
    if (state) unmarks = this.#saveChanges(state)
  }

  /** Gives the room its stored session back; false when it has none. */
  restore(): boolean {
    const room = this.#room
    const parts = this.#readParts()
    for (const { key, value } of parts('former')) {
      if (key === FORMER_REMOVALS) room.formerRemovals = value as LiveRoom['formerRemovals']
      if (key === FORMER_DOOR) room.wasShutAt = value as number
    }
    for (const [kind, receipts] of room.receipts)
      for (const { key, value } of parts(kind)) receipts.restore(JSON.parse(key) as string, value)
    if (this.#stored.size === 0) return false
    this.#growing = readGrowing(parts)
    // Earlier versions stored all of it as fields.
    const fields = Object.fromEntries(parts('field').map(({ key, value }) => [key, value]))
    room.state = {
      ...this.#growing,
      places: parts('place').map(({ value }) => value),
      waiting: parts('waiting').map(({ value }) => value),
      stages: readStages(parts),
      ...fields,
    } as unknown as RoomState
    notePeople(room.state, parts)
    noteNames(room.state)
    room.key = room.state.key ?? room.key
    const waitingChats = new Map(parts('waiting-chat').map(({ key, value }) => [key, value]))
    for (const entry of room.state.waiting)
      entry.messages =
        (waitingChats.get(entry.guest.odId) as WaitingRoomMessage[] | undefined) ?? entry.messages ?? []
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

  #readParts(): ReadParts {
    const byKind = new Map<string, { key: string; value: unknown }[]>()
    for (const { name, body } of this.#platform.sessionParts.read(this.#room.id)) {
      const [, kind = '', key = ''] = /^(\S+) (.*)$/s.exec(name) ?? []
      const parts = byKind.get(kind) ?? []
      byKind.set(kind, parts)
      parts.push({ key, value: JSON.parse(body) })
      const isOfSession = kind !== 'former' && !this.#room.receipts.has(kind)
      if (isOfSession && !isGrowing(kind)) this.#stored.set(name, body)
    }
    return (kind) => byKind.get(kind) ?? []
  }

  /** Returns functions that take back what is noted as saved. */
  #saveChanges(state: RoomState): (() => void)[] {
    const { id, receipts } = this.#room
    const current = new Map<string, unknown>()
    const changes = changesOfGrowing(this.#growing, state)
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
    this.#growing = state
    return [markGrowingSaved(state), ...Array.from(receipts.values(), (kept) => kept.markSaved())]
  }
}
