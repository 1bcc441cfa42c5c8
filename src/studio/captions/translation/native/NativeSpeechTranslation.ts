/*
 * Keeps what is known about a room's live translation in one live record of facts, and derives
 * from it both what the translated voices play and the state that the screens show. Room events
 * and request replies write the facts; #followFacts passes each change on to the voices and to
 * #shown. A person's choice acts here first, is then sent to the server, and ends in a fresh fetch
 * of the state. Since replies can be overtaken, two epoch counters and two StillWanted guards
 * decide whether an answer still counts. The link's signal ends the subscriptions and requests.
 */
import {
  NO_TRANSLATION_POLICY,
  type TranslationListening,
  type TranslationPolicy,
  type TranslationSettings,
  type TranslationStateReply,
} from '@protocol/room/translation'
import { createStillWanted, type StillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { text } from '@/lib/language/text'
import { createLive, createLiveRecord, type Live, type LiveRecord, type WritableLive } from '@/lib/live/Live'
import type { RemoteUser } from '@/realtime/media/MediaClient'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import { without } from '@/realtime/room/client/state/without'
import { watch, watchAll } from '../../../state/watch'
import type { SpeechTranslationState, TranslationChoice } from '../SpeechTranslationState'
import { type TranslationClient, type TranslationInputs } from '../TranslationClient'
import {
  hear,
  sendTranslationRequest,
  type TranslationLink,
  type TranslationPayload,
  type TranslationRequestName,
} from '../translationLink'
import {
  describeNative,
  isListening,
  LOWERED_WHILE_STARTING_MS,
  NATIVE_VOLUMES,
  speakingTracks,
} from './describeNative'
import { RoomEchoReports } from './echo/RoomEchoReports'
import type { ListeningRestore } from './ListeningRestore'
import {
  type NativeFacts,
  NO_FACTS,
  NOTHING_HEARD,
  takeCaption,
  takeSpeakerStatus,
  takeTracks,
  withoutConsent,
} from './nativeFacts'
import { followSpeaker } from './speaker/followSpeaker'
import { TranslatedVoiceTracks } from './voices/TranslatedVoiceTracks'

/**
 * Waits between the tries to fetch the state: five tries with 1 + 2 + 4 + 8 = 15 seconds of
 * waiting between them. The null ends the row without another wait.
 */
const FETCH_AGAIN_MS = [1_000, 2_000, 4_000, 8_000, null]
/**
 * Recognized by identity, not by its reason, so code that passes it on must return this very
 * object.
 */
const IDENTITY_CHANGED = { ok: false, reason: 'identity_changed' }

/**
 * Refusals by the server's reason; other reasons get a general text. The recording text is also
 * compared with the shown error in #followRoom, to take it back when the recording ends.
 */
const POLICY_REFUSALS: Readonly<Record<string, string>> = {
  recording_incompatible: text(
    "Live translation can't be turned on during a recording. Stop the recording, turn translation on, then record again.",
  ),
  unavailable: text('Live translation is not configured for this environment.'),
  not_allowed: text('Only hosts can switch live translation on or off.'),
}

function describeChoiceRefusal(reason: string | undefined, language: string | null): string {
  if (reason === 'not_enabled') return text('The host has not turned on translation for this room yet.')
  return language
    ? text('Your language could not be saved. Try again.')
    : text('Speech translation is paused here. Your stop choice could not be saved. Try again.')
}

interface NativeOptions {
  link: TranslationLink
  inputs: Live<TranslationInputs>
  engine: MediaEngine
  restore: ListeningRestore
  /** What the room has said so far; it is shown until the client has asked for itself. */
  known?: Pick<TranslationStateReply, 'availability' | 'policy' | 'settings'>
}

/** Live translation where translated voices are participants of the media channel. */
export class NativeSpeechTranslation implements TranslationClient {
  readonly #link: TranslationLink
  readonly #inputs: Live<TranslationInputs>
  readonly #restore: ListeningRestore
  readonly #facts: LiveRecord<NativeFacts>
  readonly #voices: TranslatedVoiceTracks
  readonly #echoes: RoomEchoReports
  readonly #shown: WritableLive<SpeechTranslationState>
  readonly #fetches: StillWanted
  readonly #choices: StillWanted
  /** Grows with a lost connection and a new session: answers from before no longer count. */
  #linkEpoch = 0
  /** Grows with each change made here: a state that was asked for before it is out of date. */
  #settingsEpoch = 0
  /** A choice that the server hasn't answered yet. Captions follow it already. */
  #pendingChoice: TranslationListening | null = null

  constructor({ link, inputs, engine, restore, known = {} }: NativeOptions) {
    const { signal } = link
    const {
      availability = NO_FACTS.availability,
      policy = NO_FACTS.policy,
      settings = NO_FACTS.settings,
    } = known
    this.#link = link
    this.#inputs = inputs
    this.#restore = restore
    this.#fetches = createStillWanted(signal)
    this.#choices = createStillWanted(signal)
    this.#facts = createLiveRecord({ ...NO_FACTS, availability, policy, settings })
    this.#voices = new TranslatedVoiceTracks({
      engine,
      signal,
      // Voices and echo reports refer to each other. Both callbacks read the private fields only
      // when called, so #echoes may be set after #voices.
      onRoomEcho: (echo) => this.#echoes.report(echo),
    })
    this.#echoes = new RoomEchoReports(link, this.#facts, () => this.#voices.rearmEcho())
    // #describe reads the facts and the voices, so both must exist by now, and #show writes to
    // #shown, so this must come before #followFacts.
    this.#shown = createLive(this.#describe())
    this.#followFacts()
    this.#followRoom()
    this.#followSession()
    followSpeaker({ link, inputs, engine, facts: this.#facts })
    // Fetches only after the listeners are in place, so that no event is missed while the answer
    // is on its way.
    this.refresh()
  }

  readonly get = () => this.#shown.get()
  readonly subscribe = (onChange: () => void) => this.#shown.subscribe(onChange)
  readonly refresh = (): void => void this.#fetchState()

  /**
   * Switching off translation or its sound silences the voices before the server answers. They may
   * resume after any answer: a confirmed policy then keeps them off through the facts, and after a
   * refusal they play on.
   */
  readonly #setHostPolicy = (fields: Partial<TranslationPolicy>) =>
    this.#change(async () => {
      if (fields.enabled === false || fields.allowAudio === false) this.#voices.stopNow()
      const reply = await this.#ask('translation:set-host-policy', fields)
      this.#voices.resume()
      if (reply === IDENTITY_CHANGED) return reply
      // Fields that the reply leaves out keep their known values.
      const { policy, settings } = { ...this.#facts.get(), ...reply }
      const refusal =
        POLICY_REFUSALS[reply.reason ?? ''] ?? text('That change could not be saved. Try again.')
      this.#facts.patch(
        reply.ok ? { policy, settings: this.#asShown(settings), error: null } : { error: refusal },
      )
      return reply
    })

  /**
   * Sets the person's own language for speaking and listening together. A null language means
   * stop, which takes effect here before the server is asked.
   */
  readonly #setMyChoice = ({ language, captions = true, audio = true, voice }: TranslationChoice) =>
    this.#change(async () => {
      if (!language) this.#stopForMyself()
      const wanted = this.#beginChoice({ targetLang: language, captions, audio })
      // Anything but 'female' is sent as 'male', an empty voice included.
      const choice = { language, captions, audio, voice: voice === 'female' ? voice : 'male' } as const
      const reply = await this.#ask('translation:set-my-language', choice)
      // A newer choice has begun meanwhile and owns #pendingChoice and the voices now, so this one
      // must not finish in its place.
      if (wanted.aborted) return reply
      // An earlier stop is lifted only by a language that the server has confirmed; a refused one
      // leaves it in force.
      if (reply.ok) this.#facts.patch({ hasStopped: !language })
      // A person who wanted to stop translation must learn that the server may not have heard it.
      const isTold = reply !== IDENTITY_CHANGED || !language
      return this.#endChoice(reply, isTold ? describeChoiceRefusal(reply.reason, language) : null)
    })

  /**
   * Sets only what the person hears and reads. With `restore` the choice comes from
   * ListeningRestore, not from the person: a refusal is not shown, and a paused voice stays
   * paused.
   */
  readonly #setListening = (listening: TranslationListening, { restore = false } = {}) =>
    this.#change(async () => {
      const wanted = this.#beginChoice(listening)
      const reply = await this.#ask('translation:set-listener', listening)
      if (wanted.aborted) return reply
      const isTold = reply !== IDENTITY_CHANGED && !restore
      const refusal = isTold ? text('Your listening language could not be saved. Try again.') : null
      return this.#endChoice(reply, refusal, { keepsPause: restore })
    })

  /**
   * Runs without an await, so that unlocking the sound still happens within the person's press.
   */
  readonly #resumeVoice = () => {
    this.#echoes.outdate()
    this.#facts.patch({ pausedBy: null })
    this.#voices.rearmEcho()
    this.#voices.unlock()
  }

  /**
   * Withdraws the consent here and marks the stop, so that #asShown strips the consent from later
   * server answers as well. Nothing waits for the publication request, and the stop doesn't depend
   * on it.
   */
  #stopForMyself() {
    const settings = withoutConsent({ ...this.#facts.get().settings, language: null })
    this.#facts.patch({ hasStopped: true, settings })
    void this.#ask('translation:publication', { published: false })
  }

  /**
   * Stops at once what the new choice doesn't want. Must run while the browser handles the person's
   * press, to be allowed to play sound.
   */
  #beginChoice(choice: TranslationListening): AbortSignal {
    const isOtherLanguage = choice.targetLang !== this.#facts.get().settings.listening.targetLang
    this.#pendingChoice = choice
    this.#echoes.outdate()
    if (!choice.targetLang) this.#restore.forget()
    // A change of captions alone, with the same language and audio still wanted, leaves the voices
    // playing.
    if (isOtherLanguage || !choice.audio) this.#silence()
    if (isOtherLanguage || !choice.captions) this.#facts.patch({ captions: [] })
    this.#voices.unlock()
    // The signal tells the caller later whether another choice has overtaken this one.
    return this.#choices.begin()
  }

  /**
   * Finishes the latest choice. Must be called only after checking that it was not overtaken,
   * because it clears #pendingChoice. A null refusal leaves the shown error as it is.
   */
  #endChoice(reply: TranslationStateReply, refusal: string | null, { keepsPause = false } = {}) {
    const { settings: before, ownId, pausedBy } = this.#facts.get()
    const { settings = before } = reply
    this.#pendingChoice = null
    if (reply.ok) {
      // Only a new listening language lifts a pause: going from 'es' to 'fr' clears pausedBy,
      // while switching captions within 'es' keeps it.
      const isPauseOver = !keepsPause && settings.listening.targetLang !== before.listening.targetLang
      this.#facts.patch({
        settings: this.#asShown(settings),
        error: null,
        pausedBy: isPauseOver ? null : pausedBy,
      })
      // Without an own id nothing is recorded, and a confirmed choice without a language erases
      // the record.
      this.#restore.keep(this.#link, ownId, settings.listening)
    } else if (refusal) this.#facts.patch({ error: refusal })
    // Also after a refusal, since #beginChoice may have stopped voices that are still wanted under
    // the old settings.
    this.#voices.resume()
    return reply
  }

  #asShown = (settings: TranslationSettings) =>
    this.#facts.get().hasStopped ? withoutConsent(settings) : settings

  #silence() {
    this.#voices.stopNow()
    // Speakers who are lowered in expectation of a voice must be let go too, as that voice is no
    // longer wanted.
    this.#facts.patch({ starting: {} })
  }

  /**
   * Wraps every change made here. Raising #settingsEpoch first keeps a fetch already under way
   * from overwriting the change. The state is fetched once when the last change ends: for two
   * overlapping ones the count goes 1, 2, 1, 0, and only the 0 fetches.
   */
  async #change(work: () => Promise<TranslationStateReply>) {
    const count = (step: number) =>
      this.#facts.patch({ changesUnderWay: this.#facts.get().changesUnderWay + step })
    this.#settingsEpoch += 1
    count(1)
    const reply = await work()
    count(-1)
    if (this.#facts.get().changesUnderWay === 0) this.refresh()
    return reply
  }

  /**
   * Sends a request and replaces its answer with IDENTITY_CHANGED if the connection was lost, the
   * session changed or the client ended meanwhile. Callers then take over neither settings nor
   * policy from it.
   */
  async #ask<Name extends TranslationRequestName>(event: Name, payload: TranslationPayload<Name>) {
    const epoch = this.#linkEpoch
    const reply = await sendTranslationRequest(this.#link, event, payload)
    return epoch !== this.#linkEpoch || this.#link.signal.aborted ? IDENTITY_CHANGED : reply
  }

  /**
   * Fetches the state, trying again after failures. A later fetch, a lost connection or the end of
   * the client makes this one give up.
   */
  async #fetchState() {
    const wanted = this.#fetches.begin()
    // Read before the first try, so a change made during any of the tries marks the answer as out
    // of date.
    const epoch = this.#settingsEpoch
    for (const againMs of wanted.aborted ? [] : FETCH_AGAIN_MS) {
      const reply = await sendTranslationRequest(this.#link, 'translation:get-state', {})
      // The server has no translation to offer, so further tries would be pointless.
      if (wanted.aborted || reply.reason === 'unavailable') return
      if (reply.ok) return this.#takeState(reply, epoch === this.#settingsEpoch)
      if (againMs === null || !(await wait(againMs, wanted))) return
    }
  }

  /**
   * Takes over a fetched state. An answer that a local change has overtaken still supplies tracks,
   * availability and the own id, but not policy or settings; the end of that change fetches those
   * again.
   */
  #takeState(reply: TranslationStateReply, isUpToDate: boolean) {
    if (reply.transport !== 'native-agora') return
    const facts = this.#facts.get()
    const {
      availability = facts.availability,
      participantId: ownId = facts.ownId,
      tracks,
      revision = 0,
    } = reply
    const next = { ...(tracks ? takeTracks(facts, tracks, revision) : facts), availability, ownId }
    if (!isUpToDate) return this.#facts.set(next)
    const { policy = facts.policy, settings = facts.settings } = reply
    // The state counts as loaded after one reply that carries all four parts, and stays loaded
    // when later replies are partial.
    const isWhole = Boolean(reply.participantId && reply.policy && reply.settings && reply.availability)
    this.#facts.set({
      ...next,
      policy,
      settings: this.#asShown(settings),
      isLoaded: facts.isLoaded || isWhole,
    })
    // Reviewed after the facts are set, because sending the choice again compares it with the
    // settings shown there.
    const forgotten = this.#restore.review(this.#link, reply)
    if (forgotten) void this.#setListening(forgotten, { restore: true })
  }

  #followRoom() {
    const link = this.#link
    const facts = this.#facts
    hear(link, 'translation:viewer-ready', this.refresh)
    // A message without a policy counts as one that forbids translation.
    hear(link, 'translation:policy-changed', ({ policy = NO_TRANSLATION_POLICY }) => {
      // The voices stop with the policy that forbids them.
      facts.patch(policy.enabled && policy.allowAudio ? { policy } : { policy, starting: {} })
      this.refresh()
    })
    hear(link, 'translation:tracks', ({ tracks, revision }) =>
      facts.set(takeTracks(facts.get(), tracks, revision)),
    )
    hear(link, 'translation:caption', (caption) => {
      const { policy, settings } = facts.get()
      // A pending choice comes before the confirmed settings. After switching from 'es' to 'fr',
      // French lines are taken at once and late Spanish ones are left out.
      const { targetLang, captions } = this.#pendingChoice ?? settings.listening
      const isWanted = policy.enabled && policy.allowCaptions && captions && caption.targetLang === targetLang
      if (isWanted && caption.text.trim()) facts.set(takeCaption(facts.get(), caption))
    })
    hear(link, 'translation:speaker-status', (status) => {
      if (!status.participantId) return
      facts.set(takeSpeakerStatus(facts.get(), status))
      // Nothing else announces that the time for lowering a speaker without a voice is over, so
      // the state is worked out again then.
      if (status.state === 'starting')
        void wait(LOWERED_WHILE_STARTING_MS, link.signal).then((isOver) => isOver && this.#show())
    })
    hear(link, 'meeting-state:recording-changed', ({ isRecording, recordingStatus }) => {
      // While a recording is still stopping the refusal holds. Afterwards only the error about
      // recordings is cleared; any other stays.
      const isOver = !isRecording && recordingStatus !== 'stopping'
      if (isOver && facts.get().error === POLICY_REFUSALS.recording_incompatible) facts.patch({ error: null })
    })
  }

  #followSession() {
    // Drops what was heard over the old connection or session and makes requests under way there
    // count for nothing.
    const forget = (more: Partial<NativeFacts>) => {
      this.#linkEpoch += 1
      this.#fetches.end()
      this.#echoes.outdate()
      this.#facts.patch({ ...NOTHING_HEARD, ...more })
    }
    hear(this.#link, 'meeting-state:started-at', ({ meetingStartedAt }) => {
      this.#restore.noteSessionStart(meetingStartedAt)
      // Revisions start over, or the first track lists of the new session could be taken for old
      // ones. The restore record is checked before this fetch, so that its answer cannot bring
      // back a choice from another session.
      forget({ revision: 0 })
      this.refresh()
    })
    hear(this.#link, 'disconnect', () => {
      this.#restore.noteLostLink()
      // The own id is unknown until the next fetched state supplies it.
      forget({ ownId: null })
    })
  }

  /** Tells the voices what to play, and updates the state for the screens. */
  #followFacts() {
    const { signal } = this.#link
    const readWish = () => {
      const facts = this.#facts.get()
      const inputs = this.#inputs.get()
      const enabled = isListening(facts, inputs)
      // Muted playback only turns the volume to zero; the voices stay enabled.
      const volume = enabled && !inputs.playbackMuted ? NATIVE_VOLUMES.translated : 0
      const { tracks, settings, ownId: participantId } = facts
      return {
        client: inputs.rtcClient,
        tracks,
        language: settings.listening.targetLang,
        enabled,
        participantId,
        volume,
      }
    }
    watchAll([this.#facts, this.#inputs], readWish, (wish) => this.#voices.follow(wish), signal)
    // Each subscribe returns its own unsubscribe function, which serves directly as the abort
    // listener.
    for (const source of [this.#facts, this.#inputs, this.#voices])
      signal.addEventListener('abort', source.subscribe(this.#show))

    // Each new media client aborts the guard of the one before, which takes the listener off the
    // old client.
    const clients = createStillWanted(signal)
    const onLeft = ({ uid }: RemoteUser) =>
      this.#stopAwaiting((id) => this.#facts.get().starting[id]?.sourceUid === Number(uid))
    const listen = (client: TranslationInputs['rtcClient']) => {
      clients.begin().addEventListener('abort', () => client?.off('user-left', onLeft))
      client?.on('user-left', onLeft)
    }
    watch(this.#inputs, ({ rtcClient }) => rtcClient, listen, signal)
  }

  #stopAwaiting(isMeant: (participantId: string) => boolean) {
    const { starting } = this.#facts.get()
    const meant = Object.keys(starting).filter(isMeant)
    // Patches only when an entry really goes. #show runs on every change of the facts and calls
    // this method, so an unconditional patch would never come to rest.
    if (meant.length > 0) this.#facts.patch({ starting: without(starting, ...meant) })
  }

  /**
   * Once a voice is speaking its speaker no longer counts as starting. Removing the entry changes
   * the facts and so runs #show again, and that second run finds nothing left to remove.
   */
  readonly #show = () => {
    const speaking = speakingTracks(this.#facts.get(), this.#voices.get())
    this.#stopAwaiting((id) => speaking.some(({ participantId }) => participantId === id))
    this.#shown.set(this.#describe())
  }

  #describe(): SpeechTranslationState {
    return {
      ...describeNative(this.#facts.get(), this.#voices.get(), this.#inputs.get(), Date.now()),
      setHostPolicy: this.#setHostPolicy,
      setMyChoice: this.#setMyChoice,
      setListening: this.#setListening,
      resumeVoice: this.#resumeVoice,
    }
  }
}
