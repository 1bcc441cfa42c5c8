/*
 * Asks the room over the socket for the elements and surface of the stage on show, and writes the
 * answer into the store. While a request is open, `#reading` collects the element changes that
 * arrive, so they can be replayed over the answer, which may be older. Starting another read
 * replaces that object, and the earlier answer is then ignored. A failed answer is retried after
 * growing pauses.
 */
import { numberOrNull, recordOf } from '@protocol/fields'
import { sendWithAnswer } from '../../delivery/sendWithAnswer'
import { NO_ANNOTATION, normalizeWhiteboardSession } from '../../records/stage/drawingSurfaces'
import { normalizeLaserPointerState } from '../../records/stage/laserPointer'
import { normalizeScreenShareState } from '../../records/stage/screenShare'
import { Timer } from '../connection/Timer'
import type { RoomCore } from '../RoomCore'
import type { RoomStage } from '../state/RoomState'
import { currentScope, setStage, stageIn } from '../state/stages'
import { untouched } from '../state/untouched'
import { type ElementChange, replayChanges } from './elementChanges'

const ANSWER_WAIT_MS = 8_000
/**
 * Pauses before the second, third and fourth request; after that the read gives up until `run` is
 * called again.
 */
const RETRIES_MS = [350, 650, 1_000]

/** A stage that is being read, with the changes to its elements since the request. */
interface Reading {
  readonly scope: string
  readonly changes: ElementChange[]
  /** The room has sent the whole list since the request, so the answer's list is older. */
  wasReplaced: boolean
}

/**
 * Surface members that an answer may change, each with its reader. Elements are missing here
 * because they go through the replay.
 */
const SURFACES: { [Name in keyof RoomStage]?: (value: unknown) => RoomStage[Name] } = {
  screenShare: normalizeScreenShareState,
  laserPointer: normalizeLaserPointerState,
  contractShare: (value) => (value ? recordOf(value) : null),
  annotation: (value) => (value as RoomStage['annotation'] | null) ?? NO_ANNOTATION,
  whiteboardSession: normalizeWhiteboardSession,
}

/**
 * Reads the whole stage that this page shows: after a join, a change of stage, and a pause of the
 * room's connection.
 */
export class StageSync {
  readonly #room: RoomCore
  readonly #timer: Timer
  /**
   * Null while no answer is awaited. The object's identity also tells whether an answer still
   * belongs to the latest request.
   */
  #reading: Reading | null = null

  constructor(room: RoomCore) {
    this.#room = room
    this.#timer = new Timer(room.stay)
  }

  noteChange(scope: string, change: ElementChange): void {
    if (this.#reading?.scope === scope) this.#reading.changes.push(change)
  }

  /**
   * Only the answer's elements are discarded then; its surface is still used.
   */
  noteReplacement(): void {
    if (this.#reading) this.#reading.wasReplaced = true
  }

  readonly run = (): void => {
    this.#timer.stop()
    void this.#read(RETRIES_MS)
  }

  /**
   * Takes the first pause for its own retry and passes on the rest: [350, 650, 1000] leaves [650,
   * 1000], and an empty list ends the retries.
   */
  async #read([retryMs, ...laterMs]: readonly number[]): Promise<void> {
    const room = this.#room
    const { socket, inputs, store } = room
    if (!socket.connected || !socket.roomJoinConfirmed || !room.isLive()) return
    const scope = currentScope(room)
    const reading: Reading = { scope, changes: [], wasReplaced: false }
    // Must be set before sending, or changes arriving during the wait would be lost.
    this.#reading = reading
    const since = stageIn(store.getConfirmed().stages, scope)
    const question = { meetingId: inputs.meetingId, stageScope: scope }
    const answer = await sendWithAnswer(socket, 'meeting-state:stage-sync', question, ANSWER_WAIT_MS)
    // A newer read owns `#reading` now, so it must not be cleared here.
    if (this.#reading !== reading) return
    this.#reading = null
    // The page may have moved to another stage during the wait.
    if (!room.isLive() || currentScope(room) !== scope) return
    if (!answer?.ok || !Array.isArray(answer.elements)) {
      if (retryMs !== undefined) this.#timer.start(retryMs, () => void this.#read(laterMs))
      return
    }
    if ((answer.scope ?? '') !== scope) return

    const surface = recordOf(answer.surface)
    // A surface missing from the answer stays as held, while one sent as null goes through its
    // reader and can be cleared.
    const values = Object.entries(SURFACES)
      .filter(([name]) => name in surface)
      .map(([name, normalize]) => [name, normalize(surface[name])] as const)
    // Read again after the wait, so that comparing with `since` reveals what the socket changed
    // meanwhile.
    const held = stageIn(store.getConfirmed().stages, scope)
    const elements = replayChanges(answer.elements, reading.changes, numberOrNull(answer.stageRevision))
    setStage(room, scope, {
      ...untouched(Object.fromEntries(values) as Partial<RoomStage>, held, since),
      ...(reading.wasReplaced ? {} : { elements }),
    })
  }
}
