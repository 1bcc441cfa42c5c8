import { recordOf } from '@protocol/fields'
import type { OxaCard, OxaCardStatus, OxaCommandOutcome, OxaDecision, OxaLine } from '@protocol/oxa/records'
import type { OxaActionResult } from '@protocol/oxa/tools'
import { text } from '@/lib/language/text'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import type { Errand } from './Errand'
import { executeThrough, hostPageOf, lookThrough, ownPageOf } from './hostPage'
import { englishOf, quotingAnew, updateOxaCard } from './oxaChat'
import type { Presence } from './Presence'
import { type ActionWish, describeWish } from './words/understandAction'

const CARD_LIFE_MS = 60_000

const NO_HOST = text('I need a host or co-host in the room to do that.')

interface OpenCard {
  card: OxaCard
  errand: Errand
  wish: ActionWish
  messageId: string
  askedAt: number
  /**
   * False while the asker, a guest, must not read the card: it may name a contract of the host's.
   */
  isForAsker: boolean
  callOffExpiry: () => void
}

/** How an action has ended, in the words of the card, the log and her face. */
interface Ending {
  status: OxaCardStatus
  outcome: OxaCommandOutcome
  mood: 'done' | 'partial' | 'error'
  line: OxaLine
}

const failure = (line: OxaLine): Ending => ({ status: 'failed', outcome: 'failed', mood: 'error', line })

/** Only the page's answer proves that an action is done. */
function endingOf(result: OxaActionResult | null): Ending {
  if (!result) {
    const line = text("I couldn't confirm that went through. Check the screen.")
    return { status: 'unanswered', outcome: 'unconfirmed', mood: 'error', line }
  }
  const line = result.data?.line ?? result.message
  if (!result.ok) return failure(line || text("That didn't work."))
  const status = result.data?.partial ? 'partial' : 'done'
  return { status, outcome: status, mood: status, line: line || text('Done') }
}

/** What the assistant does through a host's page: she looks, asks for a go-ahead, acts, and says what came of it. */
export class GoAheads {
  readonly #presence: Presence
  #open: OpenCard | null = null

  constructor(presence: Presence) {
    this.#presence = presence
  }

  /** The card that waits for a go-ahead. */
  get card(): OxaCard | null {
    return this.#open?.card ?? null
  }

  async begin(errand: Errand, wish: ActionWish): Promise<void> {
    const { rule, args } = wish
    if (rule.isPrivate && !errand.isFromManager)
      return errand.answer('failed', text('Only the host or a co-host can ask me for that.'))
    errand.isPrivate ||= rule.isPrivate === true
    if (rule.isInstant && errand.isFromManager)
      return this.#conclude(errand, await this.#carryOut(errand, wish, errand.askerId))
    const page = hostPageOf(this.#presence, errand.askerId)
    if (!page) return errand.answer('failed', NO_HOST)
    if (!rule.looks) return this.#askGoAhead(errand, wish)

    // Guests must not read what a look finds, also when a host has asked in front of them.
    errand.namesOwnThings = errand.isFromManager
    const look = await lookThrough(this.#presence, page, rule.action, args)
    if (!errand.isCurrent) return undefined
    if (!look) return errand.answer('failed', text("I couldn't check that."))
    const reason = errand.namesOwnThings ? endingOf(look).line : text("I can't tell which one you mean.")
    if (!look.ok) return errand.answer('failed', reason)
    return this.#askGoAhead(errand, { rule, args: { ...args, targets: look.data?.targets } }, look.data)
  }

  /** Takes a host's decision; false when that card is not the one that waits. */
  decide(confirmId: unknown, decision: OxaDecision, deciderId: string): boolean {
    const open = this.#open
    if (!open || open.card.confirmId !== confirmId) return false
    if (decision === 'cancel') {
      this.withdraw('cancelled')
      return true
    }
    if (this.#isRewritten(open)) {
      this.withdraw('expired')
      return false
    }
    open.callOffExpiry()
    this.#open = null
    void this.#carryOut(open.errand, open.wish, deciderId).then((ending) => {
      const { status, line } = ending
      this.#updateCard({ ...open, isForAsker: true }, { status, result: englishOf(line), resultLine: line })
      return this.#conclude(open.errand, ending, { hasCard: true })
    })
    return true
  }

  /** Ends the waiting card without acting on it. */
  withdraw(status: 'cancelled' | 'expired' | 'replaced'): void {
    const open = this.#open
    if (!open) return
    open.callOffExpiry()
    this.#open = null
    this.#updateCard(open, { status })
    open.errand.log(status === 'cancelled' ? 'declined' : 'unanswered')
    this.#presence.show('idle')
  }

  /** Ends the waiting card of a request whose message was deleted. */
  forgetRequest(messageId: string): void {
    if (this.#open?.errand.asked.messageId === messageId) this.withdraw('cancelled')
  }

  /** Whether the quoted chat message was edited: the host has not agreed to the new words. */
  #isRewritten({ wish, askedAt }: OpenCard): boolean {
    const { id } = recordOf(wish.args.message)
    const message = this.#presence.room.state?.messages.find((one) => one.id === id)
    return (message?.editedAt ?? 0) >= askedAt
  }

  #askGoAhead(errand: Errand, wish: ActionWish, found?: OxaActionResult['data']): void {
    // A guest must not replace a card that a host may be about to press. The host may replace any
    // card, a co-host their own.
    const mayReplace =
      errand.askerId === this.#presence.room.state?.hostId ||
      (errand.isFromManager && errand.askerId === this.#open?.errand.askerId)
    if (this.#open && !mayReplace)
      return errand.answer('failed', text("I'm still waiting for a go-ahead on another request."))
    this.withdraw('replaced')
    const { platform, room } = this.#presence
    const askedAt = platform.clock.now()
    const description = describeWish(wish, found)
    const card: OxaCard = {
      ...description,
      lines: [...(description.lines ?? []), ...this.#listEntering(wish)],
      type: 'confirm',
      confirmId: platform.records.nextId(),
      status: 'pending',
      expiresAt: askedAt + CARD_LIFE_MS,
    }
    const isForAsker = !found || errand.namesOwnThings
    const messageId = errand.say(
      text('I need a go-ahead from a host for this.'),
      isForAsker ? { cards: [card] } : {},
    )
    const callOffExpiry = platform.clock.after(CARD_LIFE_MS, () => this.withdraw('expired'))
    this.#open = { card, errand, wish, messageId, askedAt, isForAsker, callOffExpiry }
    room.tell('oxa:ask', { meetingId: room.key, card }, { to: 'managers' })
    errand.log('waiting')
    this.#showWaiting()
  }

  /** Switching the waiting room off lets in everybody who waits. */
  #listEntering({ args }: ActionWish): OxaLine[] {
    if (recordOf(args.controls).waitingRoomEnabled !== false) return []
    const count = [...waitingRoomOf(this.#presence.room).entries.values()].filter(
      ({ decision, guest }) => !decision && !guest.requiresHostDecision,
    ).length
    if (count === 0) return []
    if (count === 1) return [text('1 waiting guest will enter now.')]
    return [{ text: text('{count} waiting guests will enter now.'), vars: { count } }]
  }

  #showWaiting(): void {
    if (this.#open) this.#presence.show('waiting')
  }

  #updateCard({ card: asked, messageId, isForAsker }: OpenCard, outcome: Partial<OxaCard>): void {
    const { room } = this.#presence
    const card = quotingAnew(room, { ...asked, ...outcome })
    if (isForAsker) updateOxaCard(this.#presence, messageId, card)
    room.tell('oxa:ask', { meetingId: room.key, card }, { to: 'managers' })
  }

  async #carryOut(errand: Errand, { rule, args }: ActionWish, actorId: string): Promise<Ending> {
    const page = ownPageOf(this.#presence, actorId)
    if (!page) return failure(NO_HOST)
    errand.log('running')
    this.#presence.show('working')
    return endingOf(await executeThrough(this.#presence, page, rule.action, args))
  }

  #conclude(errand: Errand, { outcome, mood, line }: Ending, { hasCard = false } = {}): void {
    if (!errand.isCurrent) return
    if (!hasCard) errand.say(line)
    errand.log(outcome, line)
    this.#presence.finish(mood, errand.captionOf(line))
    this.#showWaiting()
  }
}
