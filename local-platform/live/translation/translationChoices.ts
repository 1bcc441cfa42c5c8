import {
  allowsTarget,
  NO_TRANSLATION_POLICY,
  NO_TRANSLATION_SETTINGS,
  type TranslationPolicy,
  type TranslationSettings,
  type TranslationTransport,
} from '@protocol/room/translation'
import type { Platform } from '../../platform'
import { breakoutOf } from '../breakouts/breakoutAssignments'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { maySend, waitsForStream } from '../rooms/rights'
import type { RoomState } from '../rooms/roomState'
import { isHeardByAll } from '../speech/speech'

/** What a session keeps of translation: the host's policy, and each person's choice by participant id. */
export interface TranslationChoices {
  policy: TranslationPolicy
  settings: Record<string, TranslationSettings>
}

export const policyOf = (state: RoomState) => state.translation?.policy ?? NO_TRANSLATION_POLICY

export const choicesOf = (state: RoomState): TranslationChoices =>
  (state.translation ??= { policy: NO_TRANSLATION_POLICY, settings: {} })

export const settingsOf = (state: RoomState, { person }: Participant) =>
  state.translation?.settings[person.participantId] ?? NO_TRANSLATION_SETTINGS

/** Native, unless a test has thrown the switch "translation.legacy". */
export const transportOf = ({ faults }: Platform): TranslationTransport =>
  faults.switched('translation.legacy') ? 'legacy-socket' : 'native-agora'

/** Somebody for whom a speaker is translated, and what they may get of it. */
export interface Listener {
  participant: Participant
  language: string
  audio: boolean
  captions: boolean
}

/**
 * The people for whom this person is translated now. Nobody without consent, backstage or in a
 * breakout room; and not a live stream's audience while it is off air.
 */
export function listenersOf(room: LiveRoom, state: RoomState, speaker: Participant): Listener[] {
  const policy = policyOf(state)
  const { consented, spokenLang } = settingsOf(state, speaker).speaking
  const isHeard = isHeardByAll(state, speaker) && maySend(state, speaker.person.participantId)
  if (!policy.enabled || !consented || !isHeard) return []
  return [...room.participants.values()].flatMap((participant) => {
    const { targetLang: language, ...wants } = settingsOf(state, participant).listening
    if (participant === speaker || !language || language === spokenLang) return []
    const audio = wants.audio && policy.allowAudio
    const captions = wants.captions && policy.allowCaptions
    const isThere = !breakoutOf(state, participant) && !waitsForStream(state, participant)
    const isServed = (audio || captions) && allowsTarget(policy, language) && isThere
    return isServed ? [{ participant, language, audio, captions }] : []
  })
}
