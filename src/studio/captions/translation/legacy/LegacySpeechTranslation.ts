/*
 * Runs live translation where the room's socket carries both the microphone's sound and the
 * translated speech. Server replies, room events and this person's actions all change one record,
 * `#facts`; `#describe` derives the published state from it and from the page's inputs. Watchers
 * on the same record open and close the playback queue and the microphone's tap. Nothing restarts
 * after the link's signal aborts, so a new connection needs a new instance.
 */
import {
  NO_TRANSLATION_POLICY,
  NO_TRANSLATION_SETTINGS,
  type TranslatedAudioChunk,
  type TranslationListening,
  type TranslationPolicy,
  type TranslationStateReply,
} from '@protocol/room/translation'
import { createStillWanted } from '@/lib/async/stillWanted'
import { text } from '@/lib/language/text'
import { createLive, createLiveRecord, type Live, type LiveRecord, type WritableLive } from '@/lib/live/Live'
import { chosenSpeaker, sinkIdOf } from '@/realtime/local-media/devices/memory/speaker'
import { watch, watchAll } from '../../../state/watch'
import type { SpeechTranslationState, TranslationChoice } from '../SpeechTranslationState'
import {
  captionOf,
  DEFAULT_BALANCE,
  KEPT_CAPTIONS,
  repeat,
  type TranslationClient,
  type TranslationInputs,
  volumesOf,
} from '../TranslationClient'
import { hear, sendTranslationRequest, type TranslationLink } from '../translationLink'
import { sendMicrophone } from './sendMicrophone'
import { createTranslatedAudioQueue, type TranslatedAudioQueue } from './TranslatedAudioQueue'

/** A speaker stays lowered for this long after their last translated sound. */
const LOWERED_FOR_MS = 5_000
/**
 * Lowering ends by the passing of time, which no event announces, so it is checked regularly.
 */
const REVIEW_EVERY_MS = 1_000

const NOT_SAVED = text('That change could not be saved. Try again.')
const NOT_ON = text('Translation is not switched on for this meeting.')

/** What a refusal says, by its reason. */
type Refusals = Readonly<Record<string, string>> & { otherwise: string }
/**
 * The same reason can need different words: `unavailable` tells whoever sets the policy that the
 * environment lacks translation, but tells a participant that it isn't switched on. Reasons
 * without an entry get `otherwise`.
 */
const REFUSALS = {
  policy: {
    unavailable: text('Live translation is not configured for this environment.'),
    otherwise: NOT_SAVED,
  },
  consent: {
    not_enabled: NOT_ON,
    unavailable: NOT_ON,
    otherwise: text('Your choice could not be saved. Try again.'),
  },
  listening: {
    timeout: text('The room did not respond. Your listening language may not have changed.'),
    otherwise: NOT_SAVED,
  },
} satisfies Record<string, Refusals>

interface LegacyFacts extends Pick<
  SpeechTranslationState,
  'availability' | 'policy' | 'settings' | 'captions' | 'speakerStatus' | 'error' | 'duckedSpeakerIds'
> {
  balance: number
  /**
   * A count and not a flag, because changes can overlap: with two under way, the first answer
   * brings it from 2 to 1 and `busy` stays true.
   */
  changesUnderWay: number
  /** Consent is withdrawn here at once, before the server has answered. */
  hasWithdrawn: boolean
  /**
   * A choice that the server hasn't answered yet. Incoming speech and captions are filtered by it
   * already.
   */
  pendingChoice: TranslationListening | null
}

/** What this person gets: their choice, as far as the policy allows it. */
function effectiveListening({ policy, settings, pendingChoice }: LegacyFacts): TranslationListening {
  const { targetLang, audio, captions } = pendingChoice ?? settings.listening
  // Without a policy or a language this falls back to the settings for no translation. Otherwise
  // the policy can only take away: a choice of audio and captions with `allowAudio` false leaves
  // the captions.
  if (!policy.enabled || !targetLang) return NO_TRANSLATION_SETTINGS.listening
  return { targetLang, audio: audio && policy.allowAudio, captions: captions && policy.allowCaptions }
}

/**
 * Muting and a withdrawal that is still unanswered are left out on purpose: they only pause the
 * sending through `#maySend`, while a change of this value starts or ends the whole tap.
 */
const shouldTap = ({ availability, policy, settings: { speaking } }: LegacyFacts) =>
  availability.available && policy.enabled && speaking.consented && !!speaking.spokenLang

/**
 * Live translation over the room's socket: the microphone's sound goes up, translated speech comes
 * down.
 */
export class LegacySpeechTranslation implements TranslationClient {
  readonly #link: TranslationLink
  readonly #inputs: Live<TranslationInputs>
  readonly #facts: LiveRecord<LegacyFacts>
  readonly #shown: WritableLive<SpeechTranslationState>
  readonly #maySend = createLive(false)
  /** When a chunk of each speaker was last taken for playback. */
  readonly #heardAt = new Map<string, number>()
  /**
   * Null while no translated audio is wanted, so calls on it are optional throughout.
   */
  #queue: TranslatedAudioQueue | null = null

  constructor(
    link: TranslationLink,
    inputs: Live<TranslationInputs>,
    known: Partial<TranslationStateReply> = {},
  ) {
    this.#link = link
    this.#inputs = inputs
    this.#facts = createLiveRecord<LegacyFacts>({
      availability: known.availability ?? { available: false, targets: [] },
      policy: known.policy ?? NO_TRANSLATION_POLICY,
      settings: known.settings ?? NO_TRANSLATION_SETTINGS,
      captions: [],
      speakerStatus: {},
      duckedSpeakerIds: [],
      error: null,
      balance: DEFAULT_BALANCE,
      changesUnderWay: 0,
      hasWithdrawn: false,
      pendingChoice: null,
    })
    this.#shown = createLive(this.#describe())
    // `subscribe` takes effect at once and returns its own undo function, which is what the abort
    // listener gets.
    for (const source of [this.#facts, inputs])
      link.signal.addEventListener('abort', source.subscribe(this.#show))
    this.#show()
    this.#followRoom()
    this.#keepQueue()
    this.#keepTap()
    void this.#fetchState()
  }

  readonly get = () => this.#shown.get()
  readonly subscribe = (onChange: () => void) => this.#shown.subscribe(onChange)

  readonly #setHostPolicy = (fields: Partial<TranslationPolicy>) =>
    this.#change(sendTranslationRequest(this.#link, 'translation:set-host-policy', fields), REFUSALS.policy)

  readonly #setSpeakerConsent = (consented: boolean, spokenLang: string | null) => {
    // Withdrawing stops the sending before the server knows of it, and the mark stays even if the
    // request is refused. Only a new consent clears it.
    this.#facts.patch({ hasWithdrawn: !consented })
    // Browsers tend to allow sound only in response to a press, so the queue is unlocked before
    // anything is awaited. In `#setMyChoice` the listening request comes after an answer from the
    // server, which may be too late for that.
    if (consented) this.#openQueue()?.unlock()
    const asked = sendTranslationRequest(this.#link, 'translation:set-speaker-consent', {
      consented,
      spokenLang,
    })
    return this.#change(asked, REFUSALS.consent)
  }

  readonly #setListening = async (choice: TranslationListening) => {
    // The old captions may be in another language, so the list starts again with the new choice.
    this.#facts.patch({ pendingChoice: choice, captions: [] })
    this.#silence()
    this.#queue?.unlock()
    const asked = sendTranslationRequest(this.#link, 'translation:set-listener', choice)
    const reply = await this.#change(asked, REFUSALS.listening)
    // Only the latest choice clears itself. If Spanish is chosen and then French, the answer for
    // Spanish finds French pending and leaves it in force. After a refusal, clearing it brings
    // back the listening settings that the server last gave.
    if (this.#facts.get().pendingChoice === choice) this.#facts.patch({ pendingChoice: null })
    return reply
  }

  readonly #setMyChoice = async ({ language, captions = true, audio = true }: TranslationChoice) => {
    // Consent goes first, and a refusal there ends the change before the listening language is
    // touched. A null language withdraws consent and also stops the listening.
    const consent = await this.#setSpeakerConsent(language !== null, language)
    return consent.ok ? this.#setListening({ targetLang: language, captions, audio }) : consent
  }

  async #change(asked: Promise<TranslationStateReply>, refusals: Refusals) {
    // Reads the current count at each step, since another change may have moved it during the
    // wait.
    const count = (step: number) =>
      this.#facts.patch({ changesUnderWay: this.#facts.get().changesUnderWay + step })
    count(1)
    // `asked` has to resolve with a reply even when it fails: a rejection would skip the last step
    // and leave `busy` true.
    const reply = await asked
    if (reply.ok) this.#take(reply)
    this.#facts.patch({ error: reply.ok ? null : (refusals[reply.reason ?? ''] ?? refusals.otherwise) })
    count(-1)
    return reply
  }

  async #fetchState() {
    const reply = await sendTranslationRequest(this.#link, 'translation:get-state', {})
    if (reply.ok) this.#take(reply)
  }

  #take(reply: TranslationStateReply) {
    // Fields that the reply leaves out keep their known values, and picking three by name keeps
    // the rest of the reply out of `#facts`.
    const { availability, policy, settings } = { ...this.#facts.get(), ...reply }
    this.#facts.patch({ availability, policy, settings })
  }

  #followRoom() {
    const link = this.#link
    const facts = this.#facts
    // The news applies at once, and without a policy it counts as switched off. The request that
    // follows brings availability and settings up to date too.
    hear(link, 'translation:policy-changed', ({ policy = NO_TRANSLATION_POLICY }) => {
      facts.patch({ policy })
      void this.#fetchState()
    })
    hear(link, 'meeting-state:started-at', () => {
      // The new session numbers its segments from the start. The queue would drop them all as late.
      this.#silence()
      void this.#fetchState()
    })
    hear(link, 'translation:caption', (caption) => {
      // Read again for each caption, so one that was still on its way in the previous language is
      // dropped.
      const { targetLang, captions } = effectiveListening(facts.get())
      if (captions && caption.targetLang === targetLang)
        facts.patch({ captions: [...facts.get().captions, captionOf(caption)].slice(-KEPT_CAPTIONS) })
    })
    hear(link, 'translation:audio', (chunk) => this.#play(chunk))
    hear(link, 'translation:speaker-status', ({ participantId, state }) => {
      if (!participantId) return
      facts.patch({ speakerStatus: { ...facts.get().speakerStatus, [participantId]: state } })
      this.#reviewLowered()
    })
    repeat(REVIEW_EVERY_MS, () => this.#reviewLowered(), link.signal)
  }

  #play({ pcm, ...chunk }: TranslatedAudioChunk) {
    const { targetLang, audio } = effectiveListening(this.#facts.get())
    if (!audio || chunk.targetLang !== targetLang) return
    // Muted playback still passes the chunk on, at volume 0, so the queue goes on through the
    // segments. The default balance of 0.9 gives 1 here and 0.2 for the speaker's own voice.
    const volume = this.#inputs.get().playbackMuted ? 0 : volumesOf(this.#facts.get().balance).translated
    const isTaken = this.#queue?.play(pcm, { ...chunk, volume })
    // Nothing is heard while the browser blocks sound, so the speaker's own voice must not be
    // lowered.
    if (isTaken && this.#queue?.context.state === 'running') this.#heardAt.set(chunk.speakerId, Date.now())
    // An aborted segment gives the speaker their full volume back at once; a normal end leaves
    // them lowered until the time runs out.
    if (chunk.end && chunk.aborted) this.#heardAt.delete(chunk.speakerId)
    this.#reviewLowered()
  }

  #reviewLowered() {
    const { speakerStatus, duckedSpeakerIds } = this.#facts.get()
    // With a last sound at 10,000 ms, a review at 14,000 keeps the speaker lowered and one at
    // 15,000 releases them. A degraded speaker is released early, as no translation may be coming
    // to replace their voice. Deleting from a map while iterating over it is allowed.
    for (const [id, heardAt] of this.#heardAt)
      if (Date.now() - heardAt >= LOWERED_FOR_MS || speakerStatus[id] === 'degraded') this.#heardAt.delete(id)
    // Sorting makes the comparison independent of who spoke first, and an unchanged list is not
    // written, so the review each second doesn't wake the subscribers for nothing.
    const lowered = [...this.#heardAt.keys()].toSorted()
    if (lowered.join() !== duckedSpeakerIds.join()) this.#facts.patch({ duckedSpeakerIds: lowered })
  }

  #silence() {
    this.#queue?.cancel()
    this.#heardAt.clear()
    this.#reviewLowered()
  }

  #openQueue(): TranslatedAudioQueue | null {
    // Returns the queue that exists, or null after the abort, when `#closeQueue` has already run
    // and nothing would close a new one.
    if (this.#queue || this.#link.signal.aborted) return this.#queue
    this.#queue = createTranslatedAudioQueue()
    this.#routeQueue()
    return this.#queue
  }

  /** Where the browser cannot choose a speaker for an audio context, it stays on the system's. */
  readonly #routeQueue = () => {
    const context: (AudioContext & { setSinkId?: (id: string) => Promise<void> }) | undefined =
      this.#queue?.context
    // A rejected change is ignored, so playback goes on through the output that it had.
    context?.setSinkId?.(sinkIdOf(chosenSpeaker.get())).catch(() => undefined)
  }

  readonly #closeQueue = () => {
    void this.#queue?.close()
    this.#queue = null
  }

  #keepQueue() {
    const { signal } = this.#link
    const read = () => {
      const { targetLang, audio } = effectiveListening(this.#facts.get())
      // `follow` doesn't use `targetLang`, but a change of it must still run `follow`, which
      // silences the sound queued in the old language.
      return { targetLang, isWanted: audio && !this.#inputs.get().holdAudio }
    }
    const follow = ({ isWanted }: ReturnType<typeof read>) => {
      // Comes first in both cases, so that closing the queue leaves no speaker lowered.
      this.#silence()
      if (isWanted) this.#openQueue()
      else this.#closeQueue()
    }
    watchAll([this.#facts, this.#inputs], read, follow, signal)
    // Moves an open queue whenever another speaker is chosen; without a queue the call does
    // nothing.
    signal.addEventListener('abort', chosenSpeaker.subscribe(this.#routeQueue))
    signal.addEventListener('abort', this.#closeQueue)
  }

  #keepTap() {
    const taps = createStillWanted(this.#link.signal)
    const follow = (isWanted: boolean) => {
      // Ends the previous tap even when no new one is wanted, which is how withdrawn consent or a
      // disabled policy stops it.
      const signal = taps.begin()
      if (isWanted) sendMicrophone({ ...this.#link, signal }, this.#inputs, this.#maySend)
    }
    watch(this.#facts, shouldTap, follow, this.#link.signal)
  }

  readonly #show = () => {
    const state = this.#describe()
    // The tap reads this flag separately, so muting can pause the sending without a restart.
    this.#maySend.set(state.isTapping)
    this.#shown.set(state)
  }

  #describe(): SpeechTranslationState {
    const facts = this.#facts.get()
    // Takes the bookkeeping fields out, so that screens see only what `busy` and `isTapping` make
    // of them.
    const { changesUnderWay, hasWithdrawn, pendingChoice: _, ...shown } = facts
    return {
      ...shown,
      transport: 'legacy',
      status: Object.values(facts.speakerStatus).includes('degraded') ? 'degraded' : null,
      originalSpeechVolume: effectiveListening(facts).audio ? volumesOf(facts.balance).original : 1,
      busy: changesUnderWay > 0,
      isTapping: shouldTap(facts) && !hasWithdrawn && !this.#inputs.get().isMuted,
      setHostPolicy: this.#setHostPolicy,
      setSpeakerConsent: this.#setSpeakerConsent,
      setListening: this.#setListening,
      setMyChoice: this.#setMyChoice,
      // The speaker's own volume follows with the next published state, the translation's with the
      // next chunk, as each chunk is given its volume when it is queued.
      setBalance: (balance) => this.#facts.patch({ balance }),
    }
  }
}
