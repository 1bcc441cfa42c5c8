import { cutText, idText, recordOf, textOf } from '@protocol/fields'
import { OXA_LONGEST_REQUEST } from '@protocol/oxa/live'
import { wordsToOxa } from '@protocol/oxa/spokenNames'
import type { OxaPerson } from '@protocol/oxa/tools'
import { applyWorkspaceEdit } from '@protocol/oxa/workspaceEdits'
import { isViewerId } from '@protocol/room/viewers'
import { text } from '@/lib/language/text'
import { zonedDayOf } from '@/lib/time/wallClock'
import { idMadeAt } from '../../ground/storage/ids'
import type { Platform } from '../../platform'
import { translateWords } from '../../services/translation/translateWords'
import { areGuestsApart } from '../breakouts/breakoutAssignments'
import { isForAll, mayRead } from '../chat/readableMessages'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { isOnlyCounted } from '../rooms/personForOthers'
import { isLeftToGuests } from '../rooms/roles'
import type { KeptMessage, RoomState } from '../rooms/roomState'
import { type Asked, Errand } from './Errand'
import { GoAheads } from './GoAheads'
import { LONGEST_QUOTE, OXA_MENTION, rewriteQuotes } from './oxaChat'
import { canCommand } from './oxaPresence'
import { Presence } from './Presence'
import { NoteTaker } from './words/NoteTaker'
import { type Surroundings, understandAction } from './words/understandAction'
import { workOnRequest } from './words/workspaceWords'

/** After her name alone, the speaker's next sentence within this time is the request. */
const FOLLOW_UP_MS = 8_000

const POLITE_OPENING = /^(?:(?:please|(?:can|could|would|will) you|let's),? )+/i
const POLITE_ENDING = /(?:,? please)?[.!]*$/i

/** She understands English, and the ready-made requests of her tab in every language of the interface. */
function inEnglish({ words, source }: Asked): string {
  const known = source === 'pill' ? translateWords(words, 'auto', 'en') : words
  return known.includes('[en] ') ? words : known
}

/** A request without its courtesies. A question mark stays where it is part of what she should write down. */
function bareRequest(words: string): string {
  const tidy = words.replaceAll(/\s+/g, ' ').replaceAll('’', "'").trim()
  const request = tidy.replace(POLITE_OPENING, '')
  const keepsQuestion = /\b(?:question|poll)\b.* /i.test(request)
  return (keepsQuestion ? request : request.replace(/\?+$/, '')).replace(POLITE_ENDING, '')
}

const personOf = ({ person: { participantId, agoraUid, name, role } }: Participant): OxaPerson => ({
  participantId,
  agoraUid,
  name,
  role: role ?? undefined,
})

/** The people in a room whose names everybody may read. */
const namedPeople = ({ participants, state }: LiveRoom): OxaPerson[] =>
  [...participants.values()]
    .filter(({ person }) => state && !isOnlyCounted(state, person.participantId))
    .map(personOf)

/** The chat messages that a request may refer to. */
const messagesBefore = (room: LiveRoom, { person }: Participant): Surroundings['messages'] =>
  (room.state?.messages ?? [])
    .filter((one) => isForAll(one) && !one.isDeleted && !one.oxa && mayRead(room, one, person.participantId))
    .filter(({ message }) => !OXA_MENTION.test(message))
    .map(({ id, user, message, isPinned = false }) => ({
      id,
      user: textOf(user),
      words: cutText(message, LONGEST_QUOTE),
      isPinned,
    }))

/** Whether nobody has come since a chat message was written who may not read it. */
function isReadByAll(room: LiveRoom, messageId: unknown): boolean {
  const message = room.state?.messages.find(({ id }) => id === messageId)
  const present = [...room.participants.values(), ...room.audience.present().map((seat) => seat.participant)]
  return !message || present.every(({ person }) => mayRead(room, message, person.participantId))
}

/**
 * Whether somebody was let in while a sentence was said. It may be about them, or about the guest before. They can't read
 * an entry whose id dates from the beginning of the sentence.
 */
const hasComeSince = ({ participants }: LiveRoom, startMs: number): boolean =>
  [...participants.values()].some(({ cameAt = 0 }) => cameAt > startMs)

/** The assistant of one room: she takes what is said and written, and decides what to do about it. */
export class RoomAssistant {
  readonly presence: Presence
  readonly goAheads: GoAheads
  /** The zone of each person's page. */
  readonly timeZones = new WeakMap<Participant, string>()
  #notes = new NoteTaker()
  #called: { participant: Participant; at: number } | null = null

  constructor(platform: Platform, room: LiveRoom) {
    this.presence = new Presence(platform, room)
    this.goAheads = new GoAheads(this.presence)
  }

  leave(reason: 'dismissed' | 'next_guest' | 'meeting_ended'): void {
    this.goAheads.withdraw('expired')
    this.presence.leave(reason)
    this.#notes = new NoteTaker()
  }

  /** Begins a new visit for the hosts' next guest, who must not read what was noted before. */
  beginNextTalk(): void {
    const { visit } = this.presence
    if (!visit) return
    this.leave('next_guest')
    this.presence.join(visit.invitedByName)
    if (visit.paused) this.presence.setPaused(true)
  }

  /**
   * A finished sentence is a request to her, or material for her notes. While she is paused, she
   * only takes typed requests.
   */
  hear(participant: Participant, sentence: string, startMs: number): void {
    const { presence } = this
    const { visit, room, platform } = presence
    if (!visit || visit.paused || !room.state) return
    const now = platform.clock.now()
    const wasCalled = this.#called?.participant === participant && now - this.#called.at < FOLLOW_UP_MS
    const words = wordsToOxa(sentence) ?? (wasCalled ? sentence : null)
    if (words === null || !canCommand(room.state, participant.person.participantId))
      return this.#takeNote(participant, sentence, startMs)
    this.#called = words ? null : { participant, at: now }
    if (!words) return presence.listen()
    // The answer goes into the chat, so a spoken request counts like a message there.
    const saidBefore = hasComeSince(room, startMs) ? startMs : undefined
    if (room.chatLimit.allow(participant.personKey))
      this.request({ participant, words, source: 'voice', saidBefore, isAside: this.#isAside(startMs) })
  }

  /** Takes a request of somebody who may command her. The answer comes as a chat message. */
  request({ words, ...asked }: Asked): void {
    const { visit, room } = this.presence
    const { state } = room
    if (!visit || !state) return
    if (state.shadowBannedParticipants.includes(asked.participant.person.participantId)) return
    const errand = new Errand(this.presence, { ...asked, words: cutText(words, OXA_LONGEST_REQUEST) })
    if (!this.#workOn(errand)) this.#actOn(errand, state)
  }

  /** A chat message was edited or deleted. */
  noteRewriting(message: KeptMessage): void {
    if (message.isDeleted) this.goAheads.forgetRequest(message.id)
    rewriteQuotes(this.presence, message)
  }

  /**
   * Whether a sentence began while guests were in breakout rooms. They would read the note, and hosts may have sent them
   * there to talk alone.
   */
  #isAside(startMs: number): boolean {
    const { room, guestsBackAt } = this.presence
    return areGuestsApart(room) || startMs <= guestsBackAt
  }

  #takeNote({ person }: Participant, sentence: string, startMs: number): void {
    const { visit, editor, room } = this.presence
    // Hosts would read what guests say among themselves once they have gone.
    if (this.#isAside(startMs) || isLeftToGuests(room)) return
    const noteId = hasComeSince(room, startMs) ? idMadeAt(startMs, editor.newId()) : editor.newId()
    const quote = this.#notes.hear(person.name, sentence, noteId)
    if (!quote || !visit) return
    const { id, ...block } = quote
    const result = applyWorkspaceEdit(
      visit.workspace,
      { op: 'notes_update', args: { upsert: [block] } },
      { ...editor, newId: () => id },
    )
    if (result.ok) this.presence.setWorkspace(result.workspace)
  }

  /** False when the request is not about the workspace. */
  #workOn(errand: Errand): boolean {
    const { visit, editor, room } = this.presence
    if (!visit) return false
    const { participant, saidBefore, isAside } = errand.asked
    const newId = () => (saidBefore ? idMadeAt(saidBefore, editor.newId()) : editor.newId())
    const work = workOnRequest(bareRequest(inEnglish(errand.asked)), {
      workspace: visit.workspace,
      editor: { ...editor, newId },
      people: namedPeople(room),
      asker: personOf(participant),
      isManager: errand.isFromManager,
      today: zonedDayOf(editor.now, this.timeZones.get(participant) ?? 'UTC'),
    })
    if (!work) return false
    if (isAside && work.made && work.workspace !== visit.workspace) {
      errand.answer(
        'failed',
        text('I take no notes while guests are in breakout rooms. They could read them.'),
      )
      return true
    }
    if (work.workspace) this.presence.setWorkspace(work.workspace)
    errand.answer(work.workspace ? 'done' : 'failed', work.line, { made: work.made && [work.made] })
    return true
  }

  #actOn(errand: Errand, state: RoomState): void {
    const { room } = this.presence
    const { wish, problem } =
      understandAction(bareRequest(inEnglish(errand.asked)), {
        asker: personOf(errand.asked.participant),
        people: errand.isFromManager ? [...room.participants.values()].map(personOf) : namedPeople(room),
        watching: errand.isFromManager
          ? room.audience.present().map(({ participant }) => personOf(participant))
          : [],
        messages: messagesBefore(room, errand.asked.participant),
      }) ?? {}
    const notUnderstood = text(
      "I don't know how to do that yet. Try “add a to-do …”, “brainstorm ideas for …” or “mute everyone”.",
    )
    if (!wish) {
      // She may ask which of an audience's people is meant.
      errand.isPrivate ||= problem !== undefined && state.hostControls.peopleListHidden === true
      return errand.answer('failed', problem ?? notUnderstood)
    }
    // An audience's names are for the hosts, and the card quotes the message that it is about.
    const personId = idText(recordOf(wish.args.participant).participantId)
    errand.isPrivate ||=
      isViewerId(personId) ||
      (personId !== '' && isOnlyCounted(state, personId)) ||
      !isReadByAll(room, recordOf(wish.args.message).id)
    if (wish.rule.action === 'set_session_title') wish.args.before = state.sessionName
    this.goAheads
      .begin(errand, wish)
      .catch((error: unknown) => console.error('An action of the assistant failed:', error))
  }
}

const assistants = new WeakMap<LiveRoom, RoomAssistant>()

/** The assistant of a room, whether or not she is in it. */
export function assistantOf(platform: Platform, room: LiveRoom): RoomAssistant {
  const assistant = assistants.get(room) ?? new RoomAssistant(platform, room)
  assistants.set(room, assistant)
  return assistant
}
