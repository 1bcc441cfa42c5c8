/*
 * Does what a speaker owes the others while their speech may be translated. Three watchers run
 * until the link's signal aborts: one announces to the server whether speech goes out, one keeps a
 * silent track while translation is really on, and one tells the room of a mute. The last two are
 * joined by `isSilenceLive`, which the silent track sets and the mute report reads.
 */
import { toBaseUid, matchesUid } from '@protocol/mediaUids'
import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { createLive, type Live } from '@/lib/live/Live'
import type { RemoteUser } from '@/realtime/media/MediaClient'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import { watchAll } from '../../../../state/watch'
import { repeat, type TranslationInputs } from '../../TranslationClient'
import { sendTranslationRequest, type TranslationLink } from '../../translationLink'
import type { NativeFacts } from '../nativeFacts'
import { SilentTrack } from './SilentTrack'

const ANNOUNCE_AGAIN_MS = 250
const ANNOUNCE_EVERY_MS = 4_000

interface Speaker {
  link: TranslationLink
  inputs: Live<TranslationInputs>
  facts: Live<NativeFacts>
  engine: Pick<MediaEngine, 'createCustomAudioTrack'>
}

/**
 * Stricter than consent alone. Somebody who has consented but whose translation is unavailable or
 * stopped still makes announcements, with `published: false`.
 */
const isTranslated = ({ isLoaded, hasStopped, availability, policy, settings }: NativeFacts) =>
  isLoaded && !hasStopped && availability.available && policy.enabled && settings.speaking.consented

function readPublication({ inputs, facts }: Speaker) {
  const { isMuted, getLocalAudioState } = inputs.get()
  const audio = getLocalAudioState()
  // The native voice has no browser track to look at, so it counts as capturing. In a browser the
  // track must be 'live'; a missing or ended one gives false.
  const isCapturing = audio.nativeVoice || audio.localAudioTrack?.getMediaStreamTrack().readyState === 'live'
  const goesOut = !isMuted && !audio.localMuted && audio.localAudioPublished && isCapturing
  return {
    published: isTranslated(facts.get()) && goesOut,
    ...(audio.nativeVoiceUsesVoiceUid && { source: 'voice' as const }),
  }
}

/**
 * Tells the server again and again whether this person's speech is being sent. The answers don't
 * matter.
 */
function announcePublication(speaker: Speaker, signal: AbortSignal) {
  const { link, inputs } = speaker
  const client = inputs.get().rtcClient
  const announce = () =>
    void sendTranslationRequest(link, 'translation:publication', readPublication(speaker))
  const onPublished = ({ uid }: RemoteUser) => {
    if (matchesUid(toBaseUid(uid), client?.uid)) announce()
  }
  announce()
  void wait(ANNOUNCE_AGAIN_MS, signal).then((isDue) => isDue && announce())
  repeat(ANNOUNCE_EVERY_MS, announce, signal)
  client?.on('user-published', onPublished)
  // The last word is `false` whatever the microphone does, because nothing is announced after it.
  signal.addEventListener('abort', () => {
    client?.off('user-published', onPublished)
    void sendTranslationRequest(link, 'translation:publication', { published: false })
  })
}

/** Beside a silent track a muted microphone still looks live to the others, so the room is told of it. */
function reportMute({ link, inputs }: Speaker, isSilenceLive: Live<boolean>) {
  const { socket, meetingId, signal } = link
  // Null means that the room needs no report. Muted beside a live silent track sends true; when
  // that track ends, the value turns null and a single false takes the mute back. At the start
  // null equals null, so nothing is sent.
  let reported: boolean | null = null
  const report = (micMuted: boolean | null) => {
    if (micMuted !== reported)
      socket.emit('meeting-state:mic-state', { meetingId, micMuted: micMuted ?? false })
    reported = micMuted
  }
  const read = () => ({ micMuted: isSilenceLive.get() ? inputs.get().isMuted : null })
  watchAll([isSilenceLive, inputs], read, ({ micMuted }) => report(micMuted), signal)
  signal.addEventListener('abort', () => report(null))
}

/** The duties of somebody who has consented to be translated, for as long as the link lasts. */
export function followSpeaker(speaker: Speaker): void {
  const { link, inputs, facts, engine } = speaker
  const announcements = createStillWanted(link.signal)
  watchAll(
    [facts, inputs],
    () => {
      // The callback uses only `consented`. The other fields are read so that a change in one of
      // them starts the announcing over, and with it an immediate announcement.
      const { consented, spokenLang } = facts.get().settings.speaking
      const { isMuted, rtcClient } = inputs.get()
      return { consented, spokenLang, isMuted, rtcClient, isTranslated: isTranslated(facts.get()) }
    },
    ({ consented }) => {
      const wanted = announcements.begin()
      if (consented) announcePublication(speaker, wanted)
    },
    link.signal,
  )

  const isSilenceLive = createLive(false)
  const silences = createStillWanted(link.signal)
  watchAll(
    [facts, inputs],
    () => ({ client: isTranslated(facts.get()) ? inputs.get().rtcClient : null }),
    ({ client }) => {
      // Begun before the client is checked, so that the previous silent track ends also when there
      // is no client to follow it.
      const signal = silences.begin()
      const { getLocalAudioState } = inputs.get()
      if (client)
        new SilentTrack({ client, engine, getLocalAudioState, onLive: isSilenceLive.set }).keep(signal)
    },
    link.signal,
  )
  reportMute(speaker, isSilenceLive)
}
