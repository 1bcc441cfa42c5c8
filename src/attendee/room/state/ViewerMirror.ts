/*
 * Turns join answers, pushes and polls into the room state that the stage reads. All three go
 * through #take, which drops parts that have not changed, remembers the rest and writes only those
 * to the store. Pushes are stamped with their time, so that the answer to an older poll cannot
 * undo them. A join counts as a push, after it has set the session, layout, scene and surface.
 */
import type { ViewerJoinAck, ViewerState } from '@protocol/room/viewers'
import { inOrderShown } from '@/elements/layer/isAnsweredKind'
import { createLive } from '@/lib/live/Live'
import { INITIAL_ROOM_STATE, type RoomState } from '@/realtime/room/client/state/RoomState'
import { RoomStore } from '@/realtime/room/client/state/RoomStore'
import { setStage } from '@/realtime/room/client/state/stages'
import { readActiveScene } from '@/realtime/room/records/session/activeScene'
import { normalizeWhiteboardSession } from '@/realtime/room/records/stage/drawingSurfaces'
import { normalizeLaserPointerState } from '@/realtime/room/records/stage/laserPointer'
import { normalizeScreenShareState } from '@/realtime/room/records/stage/screenShare'
import { mergeSharedStageLayout } from '@/realtime/room/records/stage/sharedStageLayout'

type Part = keyof ViewerState

/**
 * Compares as text, so the order of keys counts: equal data in another order is taken as a change.
 */
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** What an attendee knows of the room, in the shape that the stage and its elements read everywhere. */
export class ViewerMirror {
  readonly store = new RoomStore<RoomState>(INITIAL_ROOM_STATE)
  readonly session = createLive<ViewerState['session'] | null>(null)
  /**
   * The last value taken of each part, against which the next one is compared.
   */
  readonly #parts: Partial<ViewerState> = {}
  /** When the room itself last sent each part. */
  readonly #pushedAt = new Map<string, number>()

  takeJoin({ viewerState, scene, surface, stageLayout, sessionType, sessionId = '' }: ViewerJoinAck): void {
    const { store } = this
    // Each session counts its layouts from the start: those of the last one must not win.
    const isSameSession = store.get().snapshot.sessionId === sessionId
    // Overwrites the held session id, so the comparison above has to come first.
    store.change('snapshot', (held) => ({ ...held, sessionId, sessionType: sessionType ?? null }))
    store.change('stageLayout', (held) => mergeSharedStageLayout(isSameSession ? held : null, stageLayout))
    store.set({ ...readActiveScene(scene ?? {}, sessionType), liveSessionId: sessionId })
    if (surface) {
      setStage(this, '', {
        screenShare: normalizeScreenShareState(surface.screenShare),
        laserPointer: normalizeLaserPointerState(surface.laserPointer),
        whiteboardSession: normalizeWhiteboardSession(surface.whiteboardSession),
        annotation: surface.annotation,
      })
    }
    this.takePush(viewerState ?? {})
  }

  readonly takePush = (parts: Partial<ViewerState>): void => {
    // Stamped even if the value turns out unchanged: it still confirms the part as newer than any
    // poll sent earlier.
    for (const part of Object.keys(parts)) this.#pushedAt.set(part, performance.now())
    this.#take(parts)
  }

  /** Ignores the answer to a poll if the room has pushed this part since the poll was sent. */
  takePolled(part: Part, value: unknown, askedAt: number): void {
    // A part never pushed counts as -1, so its poll is taken. At equal times the push wins.
    if ((this.#pushedAt.get(part) ?? -1) < askedAt) this.#take({ [part]: value })
  }

  takeMicState(agoraUid: string, micMuted: boolean): void {
    const { people } = this.#parts
    const person = people?.participants[agoraUid]
    if (!person) return
    // Copied, not changed in place: #parts holds the same object, so an edit there would compare
    // as equal and never reach the store.
    const participants = { ...people.participants, [agoraUid]: { ...person, micMuted } }
    this.#take({ people: { ...people, participants } })
  }

  #take(parts: Partial<ViewerState>): void {
    // Undefined means that nothing was said of a part, while null is a value and passes.
    const news = Object.entries(parts).filter(
      ([part, value]) => value !== undefined && !isSame(value, this.#parts[part as Part]),
    )
    const changed: Partial<ViewerState> = Object.fromEntries(news)
    // Has to precede #showElements, which reads both lists from #parts.
    Object.assign(this.#parts, changed)

    const { brandKit, raisedHands, spotlight, people, session } = changed
    // An empty list is still truthy, so removing the last poll or element also redraws the stage.
    if (changed.polls ?? changed.elements) this.#showElements()
    if (brandKit !== undefined) this.store.set({ liveBrandKit: brandKit })
    if (raisedHands) this.store.set({ raisedHands })
    if (spotlight) this.store.set({ spotlightedParticipants: spotlight.spotlightedParticipants ?? [] })
    if (people) this.store.change('snapshot', (held) => ({ ...held, ...people }))
    if (session) this.session.set(session)
  }

  /** An element that has not changed stays the same object, so that its player goes on. */
  #showElements(): void {
    // A push may bring only one of the two lists; the other comes from what was taken before.
    const { elements = [], polls = [] } = this.#parts
    const shown = this.store.get().stages['']?.elements ?? []
    const keep = (element: (typeof shown)[number]) =>
      shown.find((other) => other.id === element.id && isSame(other, element)) ?? element
    setStage(this, '', { elements: inOrderShown([...elements, ...polls]).map(keep) })
  }
}
