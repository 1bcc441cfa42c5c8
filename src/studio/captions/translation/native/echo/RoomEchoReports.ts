import type { TranslationTrack } from '@protocol/room/translation'
import { createStillWanted, type StillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import type { LiveRecord } from '@/lib/live/Live'
import { sendTranslationRequest, type TranslationLink } from '../../translationLink'
import type { NativeFacts } from '../nativeFacts'

const WATCH_AGAIN_MS = 60_000
const RETRY_MS = 5_000
const PASSING_REFUSALS = new Set(['too_soon', 'not_fresh', 'changed'])

/** A voice that came back through its speaker's microphone. It is held silent until the report is answered. */
export interface RoomEcho {
  row: TranslationTrack
  isHeld: () => boolean
}

/**
 * Asks the room about an echo. Only if this person is the voice's only listener, it surely comes
 * from their loudspeakers.
 */
export class RoomEchoReports {
  readonly #link: TranslationLink
  readonly #facts: LiveRecord<NativeFacts>
  readonly #watchAgain: () => void
  readonly #reports: StillWanted
  /** Speakers of whose echo this person has been told. */
  readonly #noticed = new Set<string>()
  #isResting = false

  constructor(link: TranslationLink, facts: LiveRecord<NativeFacts>, watchAgain: () => void) {
    this.#link = link
    this.#facts = facts
    this.#watchAgain = watchAgain
    this.#reports = createStillWanted(link.signal)
  }

  /**
   * Call this when the listener's choice or connection has changed. A running report is ignored,
   * and detection goes on.
   */
  outdate(): void {
    this.#reports.end()
    if (this.#isResting) this.#wake()
  }

  /** Returns whether all translated voices are to pause. */
  async report({ row, isHeld }: RoomEcho): Promise<boolean> {
    const wanted = this.#reports.begin()
    const { participantId, sourceUid, language } = row
    const reply = await sendTranslationRequest(this.#link, 'translation:room-echo', {
      speakerId: participantId,
      language,
    })
    if (!isHeld()) return false
    if (wanted.aborted || this.#facts.get().settings.listening.targetLang !== language) {
      this.#wake()
      return false
    }
    if (reply.ok && reply.sole) {
      this.#facts.patch({
        pausedBy: { participantId, sourceUid },
        roomEcho: { at: Date.now(), paused: true },
      })
      return true
    }
    if (reply.ok && !this.#noticed.has(participantId)) {
      this.#noticed.add(participantId)
      this.#facts.patch({ roomEcho: { at: Date.now(), paused: false } })
    }
    void this.#rest(PASSING_REFUSALS.has(reply.reason ?? '') ? RETRY_MS : WATCH_AGAIN_MS, wanted)
    return false
  }

  async #rest(ms: number, wanted: AbortSignal) {
    this.#isResting = true
    if (await wait(ms, wanted)) this.#wake()
  }

  #wake() {
    this.#isResting = false
    this.#watchAgain()
  }
}
