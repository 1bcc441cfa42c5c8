import { type AnyRecord, idText, recordOf, textOf } from '@protocol/fields'
import type { OxaActionResult } from '@protocol/oxa/tools'
import { text } from '@/lib/language/text'
import { OXA_BROADCAST_ACTIONS } from './broadcastActions'
import { messageOfError, oxaActionFailed, type OxaHandlers, type OxaToolContext } from './outcomes'
import { OXA_PEOPLE_ACTIONS } from './people/peopleActions'
import { OXA_ROOM_ACTIONS, OXA_ROOM_LOOKS } from './room/roomActions'
import { OXA_STAGE_ACTIONS, OXA_STAGE_LOOKS } from './stage/stageActions'

const OXA_ACTION_TIMEOUT_MS = 25_000
const OXA_RESULT_CACHE_LIMIT = 50

/** Everything that the assistant can do through a host's page. */
const OXA_ACTION_HANDLERS: OxaHandlers = {
  ...OXA_PEOPLE_ACTIONS,
  ...OXA_ROOM_ACTIONS,
  ...OXA_BROADCAST_ACTIONS,
  ...OXA_STAGE_ACTIONS,
}

/**
 * A look prepares an action without changing anything: it finds what the action would touch, for
 * the host to approve.
 */
const OXA_LOOK_HANDLERS: OxaHandlers = { ...OXA_ROOM_LOOKS, ...OXA_STAGE_LOOKS }

const handlerOf = (table: OxaHandlers, { action }: AnyRecord) =>
  Object.hasOwn(table, textOf(action)) ? table[textOf(action)] : undefined

/** An action that takes too long goes on, but its answer is no longer waited for. */
function runOxaActionWithTimeout(running: Promise<OxaActionResult>): Promise<OxaActionResult> {
  const late = oxaActionFailed(text("That's still going. Check the screen to see whether it went through."))
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => resolve(late), OXA_ACTION_TIMEOUT_MS)
    void running.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}

/** Carries out the server's requests on a host's page. No answer ever rejects. */
export class OxaRoomTools {
  readonly #context: OxaToolContext
  readonly #prepare: (action: string) => Promise<unknown>
  /** By request id, oldest first. */
  readonly #answers = new Map<string, Promise<OxaActionResult>>()

  /** `prepare` loads the lists that an action will read. */
  constructor(context: OxaToolContext, prepare: (action: string) => Promise<unknown> = async () => {}) {
    this.#context = context
    this.#prepare = prepare
  }

  /** A request that comes again under its id gets the first answer, and nothing is done twice. */
  async execute(payload: unknown): Promise<OxaActionResult> {
    const request = recordOf(payload)
    if (!this.#isForThisRoom(request)) return oxaActionFailed(text('That request was for a different room.'))
    const id = idText(request.requestId)
    const answer = this.#answers.get(id) ?? runOxaActionWithTimeout(this.#run(request))
    if (id) this.#answers.set(id, answer)
    for (const oldest of [...this.#answers.keys()].slice(0, -OXA_RESULT_CACHE_LIMIT))
      this.#answers.delete(oldest)
    return answer
  }

  async look(payload: unknown): Promise<OxaActionResult> {
    const request = recordOf(payload)
    const look = handlerOf(OXA_LOOK_HANDLERS, request)
    if (!look || !this.#isForThisRoom(request)) return oxaActionFailed(text("I can't check that here."))
    try {
      await this.#prepare(textOf(request.action))
      return await look(this.#context, recordOf(request.args))
    } catch {
      return oxaActionFailed(text("I couldn't check that."))
    }
  }

  #isForThisRoom({ meetingId }: AnyRecord): boolean {
    return idText(meetingId) === this.#context.meeting.meetingId
  }

  async #run(request: AnyRecord): Promise<OxaActionResult> {
    const act = handlerOf(OXA_ACTION_HANDLERS, request)
    if (!act) return oxaActionFailed(text("I can't do that here yet."))
    try {
      await this.#prepare(textOf(request.action))
      return await act(this.#context, recordOf(request.args))
    } catch (error) {
      const reason = messageOfError(error)
      return oxaActionFailed(reason ? `That didn't work: ${reason}` : text("That didn't work."))
    }
  }
}
