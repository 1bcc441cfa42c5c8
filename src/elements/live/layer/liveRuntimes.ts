import { recordOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { createLive } from '@/lib/live/Live'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import { followChosen } from '../../records/designed/keepOptionVotes'
import { FRESH_RUNTIME, type LiveCardActions, type LiveElementRuntime } from '../cards/LiveCardProps'
import type { LiveElementModel, LiveElementItem } from '../model/liveElementModel'
import { createSpinPlan, resolveShownSpin, type SpinPlan } from '../model/spinPlan'
import { recallAnswers, rememberAnswers } from './answerMemory'

type PollModel = Extract<LiveElementModel, { key: 'poll' }>

const SPIN_CONFIRMED_WITHIN_MS = 8_000
const SPIN_NOT_CONFIRMED = text("Spin didn't sync with the room. Retry the same result.")
const NO_SPIN = { spin: null, pendingSpin: null, spinError: null, previousSharedSpinId: null }

/** What the page around the cards does with what people do on them. */
export interface LiveElementActions {
  onLinkClick?: (model: LiveElementModel) => void
  onProductClick?: (model: LiveElementModel, productId: string) => void
  /** A rejection takes the vote back, unless its `code` is "ALREADY_VOTED". */
  onVote?: (model: LiveElementModel, optionIndex: number) => Promise<void> | void
  onLeadType?: (model: LiveElementModel, address: string) => void
  onLeadSubmit?: (model: LiveElementModel, address: string) => Promise<unknown> | void
  onSpin?: (model: LiveElementModel, plan: SpinPlan) => void
}

/** The layer's inputs as they are now. */
export interface LayerFacts {
  items: readonly LiveElementItem[]
  actions?: LiveElementActions
  awaitServerSpin?: boolean
  memoryKey?: string
}

/** An element that is put on stage again starts with a fresh record, and so does a poll's next question. */
export const liveRuntimeKey = ({ id, design, pollRound }: LiveElementModel): string =>
  `${id}|${design.startedAt ?? ''}|${pollRound}`

const sharedSpinId = (model: LiveElementModel) => model.spinState?.spinId ?? null

/** Whether the room has got a new spin since this screen planned one. The plan is then void. */
const isOvertaken = (model: LiveElementModel, runtime: LiveElementRuntime) =>
  sharedSpinId(model) !== runtime.previousSharedSpinId

/** A runtime record as its card gets it. */
export function shownRuntime(model: LiveElementModel, runtime = FRESH_RUNTIME): LiveElementRuntime {
  if (model.key !== 'wheel') return runtime
  const spin = resolveShownSpin(runtime.spin, model.spinState, runtime.previousSharedSpinId)
  const kept = isOvertaken(model, runtime) ? { ...runtime, ...NO_SPIN } : runtime
  return { ...kept, spin }
}

/** Keeps what this person did with each card of one layer: the vote, the sign-up, the spin under way. */
export class LiveElementRuntimes {
  readonly records = createLive<Readonly<Record<string, LiveElementRuntime>>>({})
  #facts: LayerFacts = { items: [] }
  readonly #spinTimers = new Map<string, ReturnType<typeof setTimeout>>()
  /** The options of each poll as they were shown last. */
  readonly #pollOptions = new Map<string, unknown>()

  readonly actions = {
    onLinkClick: (model) => this.#facts.actions?.onLinkClick?.(model),
    onProductClick: (model, productId) => this.#facts.actions?.onProductClick?.(model, productId),
    onVote: (model, optionIndex) => void this.#vote(model, optionIndex),
    onLeadType: (model, address) => this.#facts.actions?.onLeadType?.(model, address),
    onLeadSubmit: async (model, address) => {
      await this.#facts.actions?.onLeadSubmit?.(model, address)
      this.#change(model, { leadDone: address })
      this.#remember(model)
    },
  } satisfies LiveCardActions

  /** The same actions with `onSpin`, for a person who may spin. */
  readonly actionsWithSpin = {
    ...this.actions,
    onSpin: (model, segmentCount) => this.#spin(model, segmentCount),
  } satisfies LiveCardActions

  /** Takes the newest inputs: brings back answers from before a reload, and drops plans that the room has settled. */
  follow(facts: LayerFacts): void {
    this.#facts = facts
    for (const { model } of facts.items) {
      const key = liveRuntimeKey(model)
      const runtime = this.records.get()[key]
      if (!runtime) {
        this.#change(model, facts.memoryKey ? recallAnswers(facts.memoryKey, key) : {})
      } else if ((runtime.spin || runtime.pendingSpin) && isOvertaken(model, runtime)) {
        this.#stopSpinTimer(key)
        this.#change(model, NO_SPIN)
      }
      if (model.key === 'poll') this.#followOptions(model)
    }
  }

  /** The host may change a poll's options after people have voted. */
  #followOptions(model: PollModel) {
    const key = liveRuntimeKey(model)
    const { options } = model.content
    const before = this.#pollOptions.get(key) ?? options
    this.#pollOptions.set(key, options)
    const { myVote } = this.#read(model)
    if (myVote === null || before === options) return
    // A vote for an option that is gone is still a vote.
    const [index = -1] = followChosen(before, options)([myVote])
    if (index === myVote) return
    this.#change(model, { myVote: index })
    this.#remember(model)
  }

  /** Forgets an element whose card has left. */
  forget(id: string): void {
    const isItsKey = (key: string) => key.startsWith(`${id}|`)
    for (const key of this.#spinTimers.keys()) if (isItsKey(key)) this.#stopSpinTimer(key)
    for (const key of this.#pollOptions.keys()) if (isItsKey(key)) this.#pollOptions.delete(key)
    this.records.update((all) => Object.fromEntries(Object.entries(all).filter(([key]) => !isItsKey(key))))
  }

  stopTimers(): void {
    for (const key of this.#spinTimers.keys()) this.#stopSpinTimer(key)
  }

  #read(model: LiveElementModel) {
    return this.records.get()[liveRuntimeKey(model)] ?? FRESH_RUNTIME
  }

  #change(model: LiveElementModel, members: Partial<LiveElementRuntime>) {
    this.records.update((all) => ({ ...all, [liveRuntimeKey(model)]: { ...this.#read(model), ...members } }))
  }

  #isPreview({ id }: LiveElementModel) {
    return this.#facts.items.some(({ model, preview }) => preview && model.id === id)
  }

  #remember(model: LiveElementModel) {
    const { memoryKey } = this.#facts
    const { myVote, leadDone } = this.#read(model)
    if (memoryKey && !this.#isPreview(model))
      rememberAnswers(memoryKey, liveRuntimeKey(model), { myVote, leadDone })
  }

  async #vote(model: LiveElementModel, optionIndex: number) {
    this.#change(model, { myVote: optionIndex })
    try {
      await this.#facts.actions?.onVote?.(model, optionIndex)
    } catch (failure) {
      if (recordOf(failure).code !== 'ALREADY_VOTED') this.#change(model, { myVote: null })
    }
    this.#remember(model)
  }

  #spin(model: LiveElementModel, segmentCount: number) {
    const shown = shownRuntime(model, this.#read(model))
    const seen = sharedSpinId(model)
    const isForRoom = this.#facts.awaitServerSpin && !this.#isPreview(model)
    const fresh = createSpinPlan(shown.spin, segmentCount, getServerNow())
    // A retry sends the same result: nobody gets a second draw because the room was slow.
    const plan = isForRoom ? (shown.pendingSpin ?? { ...fresh, baseSpinId: seen }) : fresh
    this.#change(model, {
      ...NO_SPIN,
      previousSharedSpinId: seen,
      [isForRoom ? 'pendingSpin' : 'spin']: plan,
    })
    if (isForRoom) this.#awaitConfirmation(model)
    this.#facts.actions?.onSpin?.(model, plan)
  }

  #awaitConfirmation(model: LiveElementModel) {
    const key = liveRuntimeKey(model)
    this.#stopSpinTimer(key)
    const giveUp = () => this.#change(model, { spinError: SPIN_NOT_CONFIRMED })
    this.#spinTimers.set(key, setTimeout(giveUp, SPIN_CONFIRMED_WITHIN_MS))
  }

  #stopSpinTimer(key: string) {
    clearTimeout(this.#spinTimers.get(key))
    this.#spinTimers.delete(key)
  }
}
