/*
 * Holds the state of one chat thread and runs its requests. A question is added to the thread at
 * once, then streamed steps update the live progress, and the final reply or a local failure turn
 * is appended before live goes back to null. Asking, resuming, stopping and starting over share
 * one work handle, so a result whose signal was aborted is dropped instead of landing in the wrong
 * thread. Changes go through patches that build new objects, which subscribers can compare by
 * reference.
 */
import { idText, textOf } from '@protocol/fields'
import type {
  OxaAbout,
  OxaChatMessage,
  OxaDoneEvent,
  OxaPendingAction,
  OxaStep,
  OxaStepEvent,
} from '@protocol/oxa/records'
import { refusalIn, statusOf } from '@/lib/api/ApiError'
import { createStillWanted } from '@/lib/async/stillWanted'
import { text } from '@/lib/language/text'
import { createLiveRecord, type Live } from '@/lib/live/Live'
import type { DecideOnCard } from '../../face/confirmCardSends'
import { confirmOxaAction, getOxaConversation, streamOxaChat } from '../oxaApi'

const SHOWN_STEPS = 6
const FAILED = text('Something went wrong. Try again?')
/**
 * Refusals with these codes would meet the same answer again, so their failed turn offers no
 * retry.
 */
const OXA_NO_RETRY_CODES = ['OXA_OFF', 'IMPERSONATING', 'limit', 'not_found', 'empty']

/** A turn as the drawer shows it. Failures and "Stopped." are `local`: the server does not know them. */
export interface OxaTurn extends OxaChatMessage {
  local?: boolean
  failed?: boolean
  quiet?: boolean
  code?: string | null
  /** The question to ask again; null where that cannot help. */
  retry?: string | null
  /** The question's id. After a lost answer or a stop, the server recognizes the question by it. */
  questionId?: string
}

export interface OxaThread {
  /** Null until the server has answered a new thread. */
  id: string | null
  about: OxaAbout | null
  messages: readonly OxaTurn[]
  pending: OxaPendingAction | null
}

export interface OxaChatProgress {
  steps: readonly OxaStep[]
  thinking: boolean
}

export interface OxaConversationState {
  thread: OxaThread
  /** Null while no answer runs. */
  live: OxaChatProgress | null
  loading: boolean
  /** When the last answer or decision succeeded. */
  answeredAt: number
}

/**
 * Shared by each reset and spread into a new object there. The freeze is shallow, so code must
 * replace the messages array, not push to it.
 */
const EMPTY_OXA_CONVERSATION: OxaThread = Object.freeze({
  id: null,
  about: null,
  messages: [],
  pending: null,
})

/**
 * Reduces a loose request to one subject with one id. If both ids are present the session wins,
 * and with neither the result is null, whatever the name says.
 */
export function normalizeOxaAbout(about: Partial<OxaAbout> | null | undefined): OxaAbout | null {
  const name = textOf(about?.name)
  if (about?.oxaSessionId) return { oxaSessionId: idText(about.oxaSessionId), name }
  return about?.recordingId ? { recordingId: idText(about.recordingId), name } : null
}

/**
 * The name is left out of the comparison, so a renamed meeting still counts as the same subject
 * and keeps its thread.
 */
export const isSameOxaAbout = (current: OxaAbout | null, next: OxaAbout): boolean =>
  current !== null && current.oxaSessionId === next.oxaSessionId && current.recordingId === next.recordingId

/** Each event means that the steps before it are finished. */
export function applyOxaStep(progress: OxaChatProgress, event: OxaStepEvent): OxaChatProgress {
  const steps = progress.steps.map((step) => ({ ...step, done: true }))
  // An event without text has nothing to list, so it is treated as thinking.
  if (event.kind === 'thinking' || !event.text) return { steps, thinking: true }
  // A workspace step arrives already done; other steps stay open until the next event closes them.
  const step = { text: event.text, vars: event.vars ?? null, done: event.kind === 'workspace' }
  // With six steps shown, a seventh pushes out the oldest: 1 to 7 becomes 2 to 7.
  return { steps: [...steps, step].slice(-SHOWN_STEPS), thinking: false }
}

function failedTurn(error: unknown, question: string, questionId: string): OxaTurn {
  const refusal = refusalIn(error)
  const code = refusal?.code ?? null
  // A failure without a code, such as a lost connection, can be asked again; the code "limit"
  // gives null.
  const retry = code && OXA_NO_RETRY_CODES.includes(code) ? null : question
  return {
    role: 'oxa',
    local: true,
    failed: true,
    code,
    retry,
    questionId,
    text: refusal?.message || FAILED,
  }
}

const newQuestionId = (): string => crypto.randomUUID()

/** One conversation with the assistant at a time, and at most one answer. */
export class OxaConversationStore implements Live<OxaConversationState> {
  readonly #state = createLiveRecord<OxaConversationState>({
    thread: EMPTY_OXA_CONVERSATION,
    live: null,
    loading: false,
    answeredAt: 0,
  })
  readonly #work = createStillWanted()
  readonly #onActed: () => void

  readonly get = this.#state.get
  readonly subscribe = this.#state.subscribe

  /** `onActed` runs when the assistant may have changed something that the page shows. */
  constructor(onActed: () => void) {
    this.#onActed = onActed
  }

  /** Returns whether the question was sent: none is while an answer runs or a conversation loads. */
  readonly ask = (typed: string, base = this.get().thread, questionId = newQuestionId()): boolean => {
    const question = typed.trim()
    const { live, loading } = this.get()
    if (!question || live || loading) return false
    const turn: OxaTurn = { role: 'user', text: question, at: new Date().toISOString(), questionId }
    // A new question drops the card that was waiting for a decision, so it can no longer be
    // answered from this thread.
    const thread = { ...base, pending: null, messages: [...base.messages, turn] }
    // live must be set before #answer starts: it blocks a second question, and onStep ignores
    // events while it is null.
    this.#state.patch({ thread, live: { steps: [], thinking: true } })
    // Passes base, not thread, so that the search for an earlier question does not find this one.
    void this.#answer(question, questionId, base, this.#work.begin())
    return true
  }

  readonly stop = (): void => {
    // Makes a stop without a running answer harmless: no "Stopped." turn is added, and a
    // conversation that is loading goes on loading.
    if (!this.get().live) return
    this.#work.end()
    this.#append({ role: 'oxa', local: true, quiet: true, text: text('Stopped.') })
    this.#state.patch({ live: null })
  }

  /** Asks again in place of the last question and its failed answer. */
  readonly retry = (question: string): boolean => {
    const { thread } = this.get()
    const { questionId } = thread.messages.at(-1) ?? {}
    // Expects the failed answer to be the last turn. From [Q1, A1, Q2, failure] the base becomes
    // [Q1, A1], and ask adds Q2 again under its old id.
    return this.ask(question, { ...thread, messages: thread.messages.slice(0, -2) }, questionId)
  }

  readonly decide: DecideOnCard = async (actionId, decision) => {
    const { id } = this.get().thread
    if (!id) return { ok: false }
    try {
      const result = await confirmOxaAction(id, actionId, decision)
      // The user may have moved to another thread while the request ran; the result must not be
      // appended there.
      if (this.get().thread.id !== id) return { ok: true }
      const expired: OxaTurn = {
        role: 'oxa',
        local: true,
        text: result?.message || text('That request has expired.'),
      }
      // The card goes away even when the server did not carry out the action, and the thread then
      // shows its message or the expiry text.
      this.#append(result?.reply ?? expired, { pending: null })
      if (result?.ok) this.#noteAnswer(true)
      return { ok: true }
    } catch (error) {
      const refusal = refusalIn(error)
      // The refusal's message is passed on just where it carries a code; other failures leave the
      // wording to the caller.
      return refusal?.code ? { ok: false, message: refusal.message } : { ok: false }
    }
  }

  readonly startOver = (about: OxaAbout | null = null): void => {
    // Ends the running work first, so neither a late answer nor a late load can write into the new
    // thread.
    this.#work.end()
    this.#state.patch({ thread: { ...EMPTY_OXA_CONVERSATION, about }, live: null, loading: false })
  }

  readonly resume = async (id: string): Promise<void> => {
    const wanted = this.#work.begin()
    // Sets the id before the messages arrive, so the history can mark the chosen chat while it
    // loads.
    this.#state.patch({ thread: { ...EMPTY_OXA_CONVERSATION, id }, live: null, loading: true })
    const thread = await this.#load(id)
    if (!wanted.aborted) this.#state.patch({ thread, loading: false })
  }

  async #load(id: string): Promise<OxaThread> {
    try {
      const saved = await getOxaConversation(id)
      const messages = Array.isArray(saved?.messages) ? saved.messages : []
      return {
        id: saved?.id ?? id,
        about: saved?.about ?? null,
        messages,
        pending: saved?.pendingAction ?? null,
      }
    } catch (error) {
      // Failure becomes a thread with one local turn and a null id, so the next question starts a
      // new conversation instead of naming one that did not load.
      const reason = statusOf(error) === 404 ? text("I can't find that chat.") : FAILED
      return {
        ...EMPTY_OXA_CONVERSATION,
        messages: [{ role: 'oxa', local: true, failed: true, text: reason }],
      }
    }
  }

  async #answer(message: string, questionId: string, base: OxaThread, signal: AbortSignal) {
    const { id, about, messages } = base
    const onStep = (event: OxaStepEvent) => {
      const { live } = this.get()
      if (live && !signal.aborted) this.#state.patch({ live: applyOxaStep(live, event) })
    }
    const { oxaSessionId, recordingId } = about ?? {}
    try {
      const done = await streamOxaChat({
        message,
        questionId,
        earlierQuestionId: messages.findLast((turn) => turn.questionId)?.questionId,
        conversationId: id,
        oxaSessionId,
        recordingId,
        signal,
        onStep,
      })
      if (!signal.aborted) this.#finish(done)
    } catch (error) {
      if (!signal.aborted) this.#append(failedTurn(error, message, questionId))
    }
    // Skipped after an abort, because live may by then belong to a newer question.
    if (!signal.aborted) this.#state.patch({ live: null })
  }

  #finish({ reply, conversation, pendingAction = null }: OxaDoneEvent) {
    // Reads the current thread, which already holds the question, and keeps its id and subject
    // where the server sends none.
    const { id, about } = this.get().thread
    this.#append(reply, {
      id: conversation?.id ?? id,
      about: conversation?.about ?? about,
      pending: pendingAction,
    })
    // A reply that lists at least one step counts as having acted; a plain text reply does not run
    // onActed.
    this.#noteAnswer(Boolean(reply?.steps?.length))
  }

  #noteAnswer(hasActed: boolean) {
    this.#state.patch({ answeredAt: Date.now() })
    if (hasActed) this.#onActed()
  }

  #append(turn: OxaTurn | undefined, changes: Partial<OxaThread> = {}) {
    const { thread } = this.get()
    this.#state.patch({
      thread: { ...thread, ...changes, messages: turn ? [...thread.messages, turn] : thread.messages },
    })
  }
}
