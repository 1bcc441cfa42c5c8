import { idText } from '@protocol/fields'
import { createLiveRecord, type Live } from '@/lib/live/Live'
import { HypeTrain } from './HypeTrain'

export interface Reaction {
  senderKey: string
  userName: string
  emoji: string
  boosted?: boolean
  points?: number
  participantId?: string | null
}

/** A reaction for the three seconds in which it is shown. */
export interface LiveReaction extends Required<Reaction> {
  id: string
}

export interface Tally {
  score: number
  reactionsCount: number
  boostedReactionsCount: number
}

export interface ParticipantEngagement extends Tally {
  senderKey: string
  userName: string
}

/** The viewer's own tally, with their last reactions. */
interface EngagementTally extends Tally {
  reactionHistory: readonly { emoji: string; boosted: boolean; timestamp: number }[]
}

interface ReactionStreamState {
  engagement: EngagementTally
  participantEngagement: ReadonlyMap<string, ParticipantEngagement>
  activeReactions: readonly LiveReaction[]
}

type Count = 'reactionsCount' | 'boostedReactionsCount'

const SHOWN_MS = 3_000
const MAX_ACTIVE = 5
const LONGEST_HISTORY = 50
/** The sender of all reactions that the room has counted but this page has missed. */
const MISSED = '__server__'
const NOTHING: Tally = { score: 0, reactionsCount: 0, boostedReactionsCount: 0 }

const plus = <Sum extends Tally>(tally: Sum, gain: Tally): Sum => ({
  ...tally,
  score: tally.score + gain.score,
  reactionsCount: tally.reactionsCount + gain.reactionsCount,
  boostedReactionsCount: tally.boostedReactionsCount + gain.boostedReactionsCount,
})

/** The page's account of a session's reactions: those on show, everybody's counts, and the hype train. */
export class ReactionStream implements Live<ReactionStreamState> {
  readonly combo = new HypeTrain()
  readonly #localSenderKey: string
  readonly #state = createLiveRecord<ReactionStreamState>({
    engagement: { ...NOTHING, reactionHistory: [] },
    participantEngagement: new Map(),
    activeReactions: [],
  })
  #count = 0

  constructor(localSenderKey: string) {
    this.#localSenderKey = localSenderKey
  }

  readonly get = this.#state.get
  readonly subscribe = this.#state.subscribe

  addReaction(given: Reaction): LiveReaction {
    const reaction = {
      boosted: false,
      points: 1,
      participantId: null,
      ...given,
      id: `reaction-${++this.#count}`,
    }
    const { senderKey, userName, emoji, boosted, points } = reaction
    const { engagement, activeReactions } = this.get()
    const gain = { score: points, reactionsCount: 1, boostedReactionsCount: Number(boosted) }
    const at = Date.now()
    const reactionHistory = [...engagement.reactionHistory, { emoji, boosted, timestamp: at }].slice(
      -LONGEST_HISTORY,
    )
    this.#state.patch({
      activeReactions: [...activeReactions, reaction].slice(-MAX_ACTIVE),
      participantEngagement: this.#credit(senderKey, userName, gain),
      ...(senderKey === this.#localSenderKey && {
        engagement: { ...plus(engagement, gain), reactionHistory },
      }),
    })
    this.combo.note({ at, emoji, userName, senderKey })
    setTimeout(
      () =>
        this.#state.patch({ activeReactions: this.get().activeReactions.filter((one) => one !== reaction) }),
      SHOWN_MS,
    )
    return reaction
  }

  /** Counts somebody's raised hand like a reaction, but shows nothing, and starts no hype train. */
  countHand(senderKey: string, userName: string): void {
    const gain = { ...NOTHING, score: 1, reactionsCount: 1 }
    this.#state.patch({ participantEngagement: this.#credit(senderKey, userName, gain) })
  }

  /** The newest reaction on show of whoever goes by one of the ids. */
  getActiveReactionForUser(ids: readonly unknown[]): LiveReaction | null {
    const known = new Set(ids.map(idText).filter(Boolean))
    const isTheirs = ({ senderKey, participantId }: LiveReaction) =>
      known.has(senderKey) || known.has(participantId ?? '')
    return this.get().activeReactions.findLast(isTheirs) ?? null
  }

  /** Everybody who has reacted, the most active first. */
  getTopParticipants(count?: number): ParticipantEngagement[] {
    return [...this.get().participantEngagement.values()]
      .filter(({ senderKey }) => senderKey !== MISSED)
      .toSorted((one, other) => other.score - one.score)
      .slice(0, count)
  }

  readonly getTotalScore = (): number => this.#sumOf('score')
  readonly getTotalReactions = (): number => this.#sumOf('reactionsCount')
  readonly getTotalBoostedReactions = (): number => this.#sumOf('boostedReactionsCount')

  /** Tops the counts up to the room's totals, which include what was sent while the page was away. */
  reconcileFromServer(totalReactions: number, totalBoosted = 0): void {
    this.#topUp('reactionsCount', totalReactions)
    this.#topUp('boostedReactionsCount', totalBoosted)
  }

  #topUp(count: Count, total: number): void {
    const missing = total - this.#sumOf(count)
    if (!Number.isFinite(missing) || missing <= 0) return
    const gainOf = (amount: number) => ({ ...NOTHING, score: amount, [count]: amount })
    const { engagement } = this.get()
    this.#state.patch({
      participantEngagement: this.#credit(MISSED, 'Reconnected', gainOf(missing)),
      engagement: plus(engagement, gainOf(Math.max(0, total - engagement[count]))),
    })
  }

  #sumOf(count: keyof Tally): number {
    return [...this.get().participantEngagement.values()].reduce((sum, tally) => sum + tally[count], 0)
  }

  #credit(senderKey: string, userName: string, gain: Tally) {
    const tallies = new Map(this.get().participantEngagement)
    return tallies.set(senderKey, plus(tallies.get(senderKey) ?? { ...NOTHING, senderKey, userName }, gain))
  }
}
