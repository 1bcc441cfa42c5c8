/*
 * Starts the translation client that suits the room's transport and ties it to the rest of the
 * studio. Inputs reach the client through one live record, drawn from media, stage and leaving
 * state. Its own state flows out to the shared translation store, the stage's volumes, the caption
 * bar and toasts. Loading takes time, so a link that ends meanwhile yields null instead of a
 * client. All the wiring hangs on the link's signal.
 */
import { translate } from '@/lib/language/translate'
import { importSpare } from '@/lib/lazy/loadFailure'
import { createLive, createLiveRecord, type Live } from '@/lib/live/Live'
import { toast } from '@/lib/toasts/toast'
import { loadPageMediaEngine } from '@/realtime/media/loadMediaEngine'
import { isLeaving, type Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'
import { watch, watchAll } from '../../state/watch'
import { captionsOf } from '../captionsOf'
import { requestedChannelOf } from '../service/requestedChannel'
import type { TranslationMode } from './followTransport'
import { joinWithCaptions } from './joinWithCaptions'
import { followLocalVoiceOrders } from './local-voice/followLocalVoiceOrders'
import { ListeningRestore } from './native/ListeningRestore'
import { showTranslatedCaptions } from './showTranslatedCaptions'
import { speechTranslationOf, type SpeechTranslationState } from './SpeechTranslationState'
import type { TranslationClient, TranslationInputs } from './TranslationClient'
import type { TranslationLink } from './translationLink'

const restoreOf = studioPart(() => new ListeningRestore())

function followInputs(studio: Studio, signal: AbortSignal): Live<TranslationInputs> {
  const { media, stageInputs, leaving } = studio
  // Defined once, outside the reading, so the record keeps the same function through updates. It
  // looks into the media state when called, so callers get the present publication state without a
  // new record.
  const getLocalAudioState = () => media.get().getRecordingAudioPublicationState()
  const read = () => ({
    getLocalAudioState,
    rtcClient: media.get().rtcClient,
    isMuted: media.get().isMuted,
    // A phone call silences what the phone's engine plays, but not a voice that the page plays beside it.
    playbackMuted: stageInputs.get().speakerMuted === true || media.get().nativeVoiceCallInterrupted,
    holdAudio: isLeaving(studio),
  })
  // A full reading fills the record before any store changes, so a client finds usable values in
  // its constructor.
  const inputs = createLiveRecord<TranslationInputs>(read())
  watchAll([media, stageInputs, leaving], read, inputs.patch, signal)
  return inputs
}

/**
 * The client's module and the page's media engine load side by side, as neither needs the other.
 * Nothing else is set up until both are there.
 */
async function startNative(studio: Studio, link: TranslationLink, { reply }: TranslationMode) {
  const [{ NativeSpeechTranslation }, engine] = await Promise.all([
    importSpare(() => import('./native/NativeSpeechTranslation')),
    loadPageMediaEngine(),
  ])
  // The link may have ended during the loading. Up to here nothing has been attached to it, so
  // there is nothing to undo.
  if (link.signal.aborted) return null
  const inputs = followInputs(studio, link.signal)
  const client = new NativeSpeechTranslation({
    link,
    inputs,
    engine,
    restore: restoreOf(studio),
    known: reply,
  })
  const channel = createLive<string | null>(null)
  // Without consent to speak the name is null, whatever channel was requested. Consent lives in
  // the client's state and the request in the media access, so both are watched: a change in
  // either can open or clear the channel.
  const readChannel = () => ({
    name: client.get().settings.speaking.consented ? requestedChannelOf(studio.mediaAccess.get()) : null,
  })
  watchAll([client, studio.mediaAccess], readChannel, ({ name }) => channel.set(name), link.signal)
  followLocalVoiceOrders({ link, engine, inputs, channel })
  return client
}

/**
 * Keeps the same contract as the native start, with null for an ended link, but needs neither the
 * media engine nor the listening restore.
 */
async function startLegacy(studio: Studio, link: TranslationLink, { reply }: TranslationMode) {
  const { LegacySpeechTranslation } = await importSpare(() => import('./legacy/LegacySpeechTranslation'))
  return link.signal.aborted
    ? null
    : new LegacySpeechTranslation(link, followInputs(studio, link.signal), reply)
}

/** Has the stage lower those whom a translation speaks for; when the client ends, everybody is heard in full again. */
function lowerSpeakers({ stageInputs }: Studio, client: TranslationClient, signal: AbortSignal) {
  const lower = () => {
    const { duckedSpeakerIds, originalSpeechVolume } = client.get()
    stageInputs.patch({ duckedSpeakerIds, originalSpeechVolume })
  }
  // The watched value is a string, such as "0.2 a,b" for volume 0.2 and speakers a and b. A new
  // array with the same ids gives the same string, so it doesn't count as a change.
  watch(client, (state) => `${state.originalSpeechVolume} ${state.duckedSpeakerIds.join()}`, lower, signal)
  signal.addEventListener('abort', () => stageInputs.patch({ duckedSpeakerIds: [], originalSpeechVolume: 1 }))
}

/**
 * With the panel open, only a pause goes without a toast; an echo that hasn't paused the voice is
 * still told. Whether the panel is open is looked up when the echo changes, so closing it later
 * brings no late toast.
 */
function tellOfEcho(studio: Studio, echo: SpeechTranslationState['roomEcho']) {
  // An open panel shows the pause itself.
  if (!echo || (echo.paused && captionsOf(studio).get().isPanelOpen)) return
  toast(
    echo.paused
      ? {
          title: translate('Translated voice paused'),
          description: translate('Your speakers were echoing it back into the meeting. Use headphones.'),
        }
      : {
          title: translate('A translated voice is echoing'),
          description: translate('Use headphones if someone else in the meeting is in the room with you.'),
        },
  )
}

/** Runs the client of the room's transport and joins it to panel, stage and caption bar; null when the link has ended. */
export async function startTranslationClient(
  studio: Studio,
  link: TranslationLink,
  mode: TranslationMode,
): Promise<TranslationClient | null> {
  const { signal } = link
  const client = await (mode.transport === 'native' ? startNative : startLegacy)(studio, link, mode)
  // An abort listener added to a signal that has already aborted is never called. Wiring up a
  // client after its link has ended would therefore leave speakers lowered and their captions
  // marked as translated.
  if (!client || signal.aborted) return null
  watch(client, (state) => state, speechTranslationOf(studio).set, signal)
  // Selects the echo alone, so that a new caption or setting is no reason to tell of the same echo
  // again.
  watch(
    client,
    ({ roomEcho }) => roomEcho,
    (echo) => tellOfEcho(studio, echo),
    signal,
  )
  lowerSpeakers(studio, client, signal)
  showTranslatedCaptions(studio, client, signal)
  joinWithCaptions(studio, client, signal)
  return client
}
