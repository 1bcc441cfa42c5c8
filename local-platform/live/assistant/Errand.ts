import type { OxaCommand, OxaLine, OxaMessagePart } from '@protocol/oxa/records'
import type { Participant } from '../rooms/participant'
import { runsRoom } from '../rooms/roles'
import { englishOf, postOxaMessage, requestIn } from './oxaChat'
import type { Presence } from './Presence'

const KEPT_COMMANDS = 300

export interface Asked {
  participant: Participant
  words: string
  /** "pill" is typed into her own tab, "dm" written to her privately. */
  source: 'voice' | 'chat' | 'pill' | 'dm'
  /** The chat message with the request. */
  messageId?: string
  /** When somebody began to say it, if others have come before its end: it isn't for them. */
  saidBefore?: number
  /** Said aloud while guests were in breakout rooms: they must not read it. */
  isAside?: boolean
}

/** One request on its way: who hears the answer, and its line in the visit's log. */
export class Errand {
  readonly asked: Asked
  /**
   * Keeps the answer out of the room's chat and of her caption. While she is paused, all are
   * private.
   */
  isPrivate: boolean
  /**
   * Whether the answer names things of the host's own library, such as another client's contract.
   * Only the asker reads it, though everybody may have read the request.
   */
  namesOwnThings = false
  readonly #presence: Presence
  readonly #visitId: string | undefined
  readonly #at: string
  /** That of its line in the log. */
  readonly #id: string

  constructor(presence: Presence, asked: Asked) {
    this.asked = asked
    this.isPrivate =
      asked.source === 'dm' ||
      asked.saidBefore !== undefined ||
      asked.isAside === true ||
      presence.visit?.paused === true
    this.#presence = presence
    this.#visitId = presence.visit?.id
    this.#at = presence.platform.clock.isoNow()
    this.#id = presence.platform.records.nextId()
  }

  get askerId(): string {
    return this.asked.participant.person.participantId
  }

  get isFromManager(): boolean {
    const { state } = this.#presence.room
    return !!state && runsRoom(state, this.asked.participant)
  }

  /** False once the visit is over in which it was asked. */
  get isCurrent(): boolean {
    return this.#presence.visit?.id === this.#visitId
  }

  get #isAnswerPrivate(): boolean {
    return this.isPrivate || this.namesOwnThings
  }

  /** The request as it reads now: its message may have been edited or deleted. */
  get #words(): string {
    const { messageId, words } = this.asked
    const message = this.#presence.room.state?.messages.find(({ id }) => id === messageId)
    return message ? requestIn(message) : words
  }

  /** The line as her caption, where the room may read it. */
  captionOf(line: OxaLine): OxaLine | undefined {
    return this.#isAnswerPrivate ? undefined : line
  }

  /** Writes the answer into the chat, under the request. Returns the message's id. */
  say(line: OxaLine, more: OxaMessagePart = {}): string {
    const { participant, source, messageId } = this.asked
    const request = {
      text: this.#words,
      source: source === 'voice' ? source : 'chat',
      by: participant.person.name,
      messageId,
    } as const
    const kind = this.#presence.visit?.paused ? 'paused' : undefined
    return postOxaMessage(
      this.#presence,
      { ...more, line, request, kind },
      this.#isAnswerPrivate ? this.askerId : null,
    )
  }

  /** Replaces the request's entry in the visit's log. */
  log(outcome: OxaCommand['outcome'], line?: OxaLine): void {
    const { visit } = this.#presence
    if (!visit || !this.isCurrent) return
    const { participant, source, messageId } = this.asked
    const command = {
      id: this.#id,
      askerId: this.askerId,
      messageId,
      source: this.isPrivate ? 'dm' : source,
      askerName: participant.person.name,
      askerUserId: participant.person.accountUserId ?? undefined,
      at: this.#at,
      text: this.#words,
      outcome,
      ...(line && !this.namesOwnThings && { result: englishOf(line), resultLine: line }),
    } as const
    const known = visit.commands.findIndex(({ id }) => id === this.#id)
    const commands = known < 0 ? [...visit.commands, command] : visit.commands.with(known, command)
    this.#presence.change({ commands: commands.slice(-KEPT_COMMANDS) })
  }

  /** Ends a request that needed no card. */
  answer(outcome: 'done' | 'failed', line: OxaLine, more?: OxaMessagePart): void {
    this.say(line, more)
    this.log(outcome, line)
    this.#presence.show(outcome === 'done' ? 'done' : 'error', this.captionOf(line))
  }
}
