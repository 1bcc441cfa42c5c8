import {
  allowsTarget,
  type TranslationListening,
  type TranslationStateReply,
} from '@protocol/room/translation'
import type { TranslationLink } from '../translationLink'

const RESTORE_WITHIN_MS = 120_000

interface ListeningRestoreRecord extends Pick<TranslationLink, 'socket' | 'meetingId'> {
  participantId: string
  startedAt: string | null
  listening: TranslationListening
  /** Zero while the connection has not been lost. */
  lostAt: number
}

/**
 * Remembers what a listener has chosen, for a server that forgets it over a lost connection. It
 * outlives the client.
 */
export class ListeningRestore {
  #record: ListeningRestoreRecord | null = null
  #startedAt: string | null = null

  forget(): void {
    this.#record = null
  }

  /** Takes a choice that the server has confirmed. */
  keep(
    { socket, meetingId }: TranslationLink,
    participantId: string | null,
    listening: TranslationListening,
    lostAt = 0,
  ) {
    if (!listening.targetLang) this.forget()
    else if (participantId)
      this.#record = { socket, meetingId, participantId, startedAt: this.#startedAt, listening, lostAt }
  }

  noteLostLink(): void {
    if (this.#record) this.#record.lostAt = Date.now()
  }

  /** A choice does not carry over into another session. */
  noteSessionStart(meetingStartedAt: number | undefined): void {
    if (meetingStartedAt !== undefined) this.#startedAt = String(meetingStartedAt)
    if (this.#record?.startedAt !== this.#startedAt) this.forget()
  }

  /**
   * Compares the server's answer with the record; returns the choice that is to be sent again, if
   * any.
   */
  review(link: TranslationLink, reply: TranslationStateReply): TranslationListening | null {
    const { settings, participantId, policy, availability } = reply
    if (!settings || !participantId) return null
    const record = this.#record
    const isJustLost = record?.socket === link.socket && Date.now() - record.lostAt <= RESTORE_WITHIN_MS
    if (settings.listening.targetLang) {
      this.keep(link, participantId, settings.listening, isJustLost ? record.lostAt : 0)
      return null
    }
    if (!isJustLost || record.meetingId !== link.meetingId || record.participantId !== participantId) {
      this.forget()
      return null
    }
    const { listening } = record
    if (!policy?.enabled || !availability?.available || !allowsTarget(policy, listening.targetLang ?? ''))
      return null
    record.lostAt = 0
    return listening
  }
}
