/*
 * Derives what screens show, and whose original voice is lowered, from the facts, the state of the
 * voice tracks and the playback flags. `describeNative` gathers it all; `isListening` and
 * `tracksInTarget` hold the conditions that its parts share. Nothing is stored and the time comes
 * in as `now`, so a result that depends on time changes only when somebody asks again.
 */
import type { TranslationTrack } from '@protocol/room/translation'
import { DEFAULT_BALANCE, type TranslationInputs, volumesOf } from '../TranslationClient'
import type { NativeFacts } from './nativeFacts'
import type { VoicesState } from './voices/TranslatedVoiceTracks'

/** How long a speaker is lowered for a voice that is about to start. It may never come. */
export const LOWERED_WHILE_STARTING_MS = 15_000
/**
 * Computed once at load from the default balance, so nothing in the facts changes how far a
 * speaker is lowered.
 */
export const NATIVE_VOLUMES = volumesOf(DEFAULT_BALANCE)

type Playback = Pick<TranslationInputs, 'holdAudio' | 'playbackMuted'>
type Voices = Pick<VoicesState, 'subscribedUids' | 'failed'>

/**
 * Numbers become strings before duplicates go, so 7 and '7' count as one. Sorting makes the result
 * independent of track order: ['hana', 2, null, 'hana'] gives ['2', 'hana'].
 */
const sortedOnce = (names: (string | number | null)[]) =>
  [...new Set(names.filter((name) => name !== null).map(String))].toSorted()

/**
 * A speaker without a status does not count as struggling.
 */
const isStruggling = ({ speakerStatus }: NativeFacts, id: string) =>
  speakerStatus[id] === 'degraded' || speakerStatus[id] === 'capacity'

/**
 * The match is exact: a track in 'es-MX' does not serve a listener who chose 'es'.
 */
const tracksInTarget = ({ tracks, settings }: NativeFacts) =>
  tracks.filter(({ language }) => language === settings.listening.targetLang)

/** Whether translated voices are to be heard now. A lost connection ends it through `isLoaded`. */
export function isListening(facts: NativeFacts, { holdAudio }: Playback): boolean {
  const { isLoaded, availability, policy, settings, pausedBy } = facts
  const isAllowed = isLoaded && availability.available && policy.enabled && policy.allowAudio
  return isAllowed && settings.listening.audio && !!settings.listening.targetLang && !pausedBy && !holdAudio
}

/** The voices that now play instead of their speakers. */
export const speakingTracks = (facts: NativeFacts, { subscribedUids }: Voices): TranslationTrack[] =>
  tracksInTarget(facts).filter(
    ({ uid, participantId, language, spokenLanguage }) =>
      spokenLanguage !== language && subscribedUids.includes(uid) && !isStruggling(facts, participantId),
  )

function awaitedSpeakers(facts: NativeFacts, now: number) {
  const target = facts.settings.listening.targetLang ?? ''
  // The limit is exclusive: a speaker announced at 1_000 is lowered up to 15_999 and released at
  // 16_000. The entry in `starting` may outlive that; only this test ends the lowering.
  return Object.entries(facts.starting)
    .filter(([id]) => id !== facts.ownId && !isStruggling(facts, id))
    .filter(
      ([, { languages, since }]) => languages.includes(target) && now - since < LOWERED_WHILE_STARTING_MS,
    )
    .map(([participantId, { sourceUid }]) => ({ participantId, sourceUid }))
}

/**
 * A speaker whose microphone picks up the translation sits in the same room as the listener, who
 * hears them directly.
 */
function echoingSpeakers(facts: NativeFacts) {
  const { pausedBy, policy } = facts
  // `isListening` is not asked here, because it is false as long as `pausedBy` is set. During such
  // a pause this list alone keeps the echoing speaker lowered.
  if (!policy.enabled || !policy.allowAudio) return []
  return tracksInTarget(facts).filter(({ participantId }) => participantId === pausedBy?.participantId)
}

/** Whose own voice is lowered, and how far. */
function describeDucking(facts: NativeFacts, voices: Voices, playback: Playback, now: number) {
  const listens = isListening(facts, playback)
  // With playback muted or the voices failed, nobody is lowered in advance. Voices already
  // subscribed still count through `speakingTracks`.
  const awaitsVoices = listens && !playback.playbackMuted && !voices.failed
  const speakers = [
    ...(listens ? speakingTracks(facts, voices) : []),
    ...(awaitsVoices ? awaitedSpeakers(facts, now) : []),
    ...echoingSpeakers(facts),
  ]
  // Each speaker is listed under both the participant id and the source uid, if there is one.
  // While listening, the lowered volume is given even if the list is empty; 1 means full volume.
  return {
    duckedSpeakerIds: sortedOnce(
      speakers.flatMap(({ participantId, sourceUid }) => [participantId, sourceUid]),
    ),
    originalSpeechVolume: listens || speakers.length > 0 ? NATIVE_VOLUMES.original : 1,
  }
}

function readinessOf({ isLoaded, policy, settings, tracks, starting, ownId }: NativeFacts) {
  if (!isLoaded || !policy.enabled || !settings.speaking.consented) return null
  const own = tracks.filter(({ participantId }) => participantId === ownId)
  // `every` is true for an empty list, hence the check of the length. With two own tracks of which
  // one is ready, the answer is still 'starting'.
  if (own.length > 0) return own.every(({ ready }) => ready) ? 'ready' : 'starting'
  return ownId && starting[ownId] ? 'starting' : null
}

function captionStatusOf(facts: NativeFacts) {
  const { policy, settings, captionGaps } = facts
  if (!policy.enabled || !policy.allowCaptions || !settings.listening.captions) return null
  const others = tracksInTarget(facts).filter(({ participantId }) => participantId !== facts.ownId)
  const hasGap = others.some(({ participantId, language }) => captionGaps[participantId]?.includes(language))
  // This comes before 'live', so a gap shows even while older lines remain: a Spanish track of
  // hana with captionGaps { hana: ['es'] } gives 'recovering'.
  if (!facts.isLoaded || hasGap) return 'recovering'
  if (facts.captions.length > 0) return 'live'
  return others.length > 0 ? 'waiting' : null
}

/** What screens read of the native client. */
export function describeNative(facts: NativeFacts, voices: Voices, playback: Playback, now: number) {
  const { availability, policy, settings, captions, speakerStatus, error, roomEcho } = facts
  // Waiting for the server's state counts as degraded only where translation is enabled and
  // available; otherwise there is nothing to wait for.
  const isLoading = policy.enabled && availability.available && !facts.isLoaded
  const isSomebodyStruggling = Object.keys(speakerStatus).some((id) => isStruggling(facts, id))
  const isDegraded = isLoading || voices.failed || isSomebodyStruggling
  const captioned = tracksInTarget(facts).filter((track) =>
    captions.some(({ speakerId }) => speakerId === track.participantId),
  )
  return {
    ...describeDucking(facts, voices, playback, now),
    transport: 'native',
    availability,
    policy,
    settings,
    captions,
    speakerStatus,
    error,
    roomEcho,
    status: isDegraded ? 'degraded' : null,
    busy: facts.changesUnderWay > 0,
    isTapping: false,
    voicePaused: facts.pausedBy !== null,
    speakingReadiness: readinessOf(facts),
    captionStatus: captionStatusOf(facts),
    translatedSourceUids: sortedOnce(captioned.map(({ sourceUid }) => sourceUid)),
  } as const
}
