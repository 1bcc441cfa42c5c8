import { numberOrNull } from '@protocol/fields'
import {
  NO_TRANSLATION_POLICY,
  NO_TRANSLATION_SETTINGS,
  type TranslationAvailability,
  type TranslationCaptionNotice,
  type TranslationPolicy,
  type TranslationSettings,
  type TranslationSpeakerState,
  type TranslationSpeakerStatus,
  type TranslationTrack,
} from '@protocol/room/translation'
import { without } from '@/realtime/room/client/state/without'
import type { TranslatedCaption } from '../SpeechTranslationState'
import { captionOf, KEPT_CAPTIONS } from '../TranslationClient'

/** A speaker whose translated voices are announced, and not heard yet. */
interface StartingSpeaker {
  languages: readonly string[]
  sourceUid: number | null
  since: number
}

/** All that the native client knows. Records are keyed by participant id. */
export interface NativeFacts {
  availability: TranslationAvailability
  policy: TranslationPolicy
  settings: TranslationSettings
  ownId: string | null
  /** The server has sent its full state on this connection. */
  isLoaded: boolean
  /** This person has stopped translation for themselves, whatever the server says. */
  hasStopped: boolean
  tracks: readonly TranslationTrack[]
  revision: number
  captions: readonly TranslatedCaption[]
  /** The languages in which a speaker's captions fail. */
  captionGaps: Readonly<Record<string, readonly string[]>>
  speakerStatus: Readonly<Record<string, TranslationSpeakerState>>
  starting: Readonly<Record<string, StartingSpeaker>>
  /** The speaker whose room echo has paused all translated voices. */
  pausedBy: Pick<TranslationTrack, 'participantId' | 'sourceUid'> | null
  roomEcho: { at: number; paused: boolean } | null
  changesUnderWay: number
  error: string | null
}

/** Forgotten when the connection is lost and when a session begins. */
export const NOTHING_HEARD = {
  isLoaded: false,
  tracks: [],
  captions: [],
  captionGaps: {},
  speakerStatus: {},
  starting: {},
} satisfies Partial<NativeFacts>

export const NO_FACTS: NativeFacts = {
  ...NOTHING_HEARD,
  availability: { available: false, targets: [], sources: [] },
  policy: NO_TRANSLATION_POLICY,
  settings: NO_TRANSLATION_SETTINGS,
  ownId: null,
  hasStopped: false,
  revision: 0,
  pausedBy: null,
  roomEcho: null,
  changesUnderWay: 0,
  error: null,
}

export const withoutConsent = (settings: TranslationSettings): TranslationSettings => ({
  ...settings,
  speaking: { ...settings.speaking, consented: false },
})

/** Ignores an older list. A list without a revision always counts, and the count starts anew. */
export function takeTracks(
  facts: NativeFacts,
  tracks: readonly TranslationTrack[],
  revision?: number,
): NativeFacts {
  if (revision !== undefined && revision < facts.revision) return facts
  const gone = Object.keys(facts.speakerStatus).filter(
    (id) => !tracks.some((track) => track.participantId === id),
  )
  return {
    ...facts,
    revision: revision ?? 0,
    tracks: JSON.stringify(tracks) === JSON.stringify(facts.tracks) ? facts.tracks : tracks,
    speakerStatus: without(facts.speakerStatus, ...gone),
  }
}

/** A new line is added; a known one gets the new text and keeps its place and time. */
export function takeCaption(facts: NativeFacts, notice: TranslationCaptionNotice): NativeFacts {
  const line = captionOf(notice)
  const known = facts.captions.find(({ id }) => id === line.id)
  const captionGaps = without(facts.captionGaps, line.speakerId)
  if (known?.text === line.text) return { ...facts, captionGaps }
  const captions = known
    ? facts.captions.map((one) => (one === known ? { ...known, text: line.text } : one))
    : [...facts.captions, line].slice(-KEPT_CAPTIONS)
  return { ...facts, captions, captionGaps }
}

export function takeSpeakerStatus(facts: NativeFacts, status: TranslationSpeakerStatus): NativeFacts {
  const { participantId: id, state } = status
  const languages = Array.isArray(status.languages) ? (status.languages as string[]) : []
  const isOfCaptions = status.scope === 'captions'
  const hasEnded = state === 'degraded' || state === 'capacity' || state === 'stopped'
  const next = { ...facts }
  if (state === 'starting') {
    // A repeated notice does not lower the speaker for longer.
    const since = facts.starting[id]?.since ?? Date.now()
    next.starting = {
      ...facts.starting,
      [id]: { languages, sourceUid: numberOrNull(status.sourceUid), since },
    }
  }
  if (hasEnded && !isOfCaptions) next.starting = without(facts.starting, id)
  if (!isOfCaptions) next.speakerStatus = { ...facts.speakerStatus, [id]: state }
  if (isOfCaptions && state === 'degraded') next.captionGaps = { ...facts.captionGaps, [id]: languages }
  if (state === 'stopped' || (isOfCaptions && state === 'ready'))
    next.captionGaps = without(facts.captionGaps, id)
  if (hasEnded) next.captions = facts.captions.filter(({ speakerId }) => speakerId !== id)
  return next
}
