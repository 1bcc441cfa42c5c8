import { listOf, textOf } from '@protocol/fields'
import { toUidKey } from '@protocol/mediaUids'
import {
  allowsTarget,
  type TranslationListening,
  type TranslationPolicy,
  type TranslationSettings,
} from '@protocol/room/translation'
import { SPEECH_LANGUAGES } from '@/realtime/speech/languages/captionLanguages'
import { translateWords } from '../../services/translation/translateWords'
import type { Live } from '../live'
import { mediaNetworkOf } from '../media/mediaNetwork'
import { Denied } from '../socket/denied'
import { type Handlers, needManager, type Seat } from '../socket/seat'
import { type HeardSpeech, speechOf } from '../speech/speech'
import { reviewVoices, voicesOf } from './RoomVoices'
import { socketVoiceOf } from './SocketVoice'
import { choicesOf, listenersOf, policyOf, settingsOf, transportOf } from './translationChoices'

/**
 * Whoever comes back within this time finds their choice again, as after a nap of their laptop: their page asks anew for
 * what they hear, but not for how others hear them.
 */
const KEPT_CHOICE_MS = 30 * 60_000

const LANGUAGES = SPEECH_LANGUAGES.map(({ id, label }) => ({ code: id, label }))
const CODES = LANGUAGES.map(({ code }) => code)

const voicesAt = ({ live, room, state }: Seat) => voicesOf(live.platform, room, state)
const isNative = ({ platform }: Live) => transportOf(platform) === 'native-agora'

function needAvailable({ live }: Seat) {
  if (live.platform.faults.switched('translation.unavailable')) throw new Denied('unavailable')
}

/** A language that the service knows. None is always taken: anybody may stop, whatever the policy says. */
function readLanguage(seat: Seat, value: unknown): string | null {
  if (value === null || value === undefined) return null
  needAvailable(seat)
  if (!policyOf(seat.state).enabled) throw new Denied('not_enabled')
  const code = CODES.find((one) => one === value)
  if (!code) throw new Denied('unsupported_language')
  return code
}

function readListening(
  seat: Seat,
  language: unknown,
  captions: unknown,
  audio: unknown,
): TranslationListening {
  const targetLang = readLanguage(seat, language)
  if (!targetLang) return { targetLang, captions: false, audio: false }
  if (!allowsTarget(policyOf(seat.state), targetLang)) throw new Denied('unsupported_language')
  return { targetLang, captions: captions !== false, audio: audio !== false }
}

function readPolicy(before: TranslationPolicy, sent: Partial<Record<keyof TranslationPolicy, unknown>>) {
  const flag = (name: 'enabled' | 'allowAudio' | 'allowCaptions') =>
    typeof sent[name] === 'boolean' ? sent[name] : before[name]
  const targets = listOf(sent.allowedTargets ?? before.allowedTargets)
  return {
    enabled: flag('enabled'),
    allowAudio: flag('allowAudio'),
    allowCaptions: flag('allowCaptions'),
    allowedTargets: CODES.filter((code) => targets.includes(code)),
  }
}

function changeSettings({ room, state, place, id }: Seat, change: Partial<TranslationSettings>) {
  const settings = { ...settingsOf(state, place), ...change }
  choicesOf(state).settings[id] = settings
  reviewVoices(room)
  return { ok: true, settings }
}

/** Live translation over both transports. */
export const translationHandlers: Handlers = {
  'translation:get-state': (_, seat) => {
    needAvailable(seat)
    const { live, state, place, id } = seat
    if (live.platform.faults.switched('translation.forget', ({ participantId }) => participantId === id))
      delete choicesOf(state).settings[id]
    const availability = { available: true, featureEnabled: true, targets: CODES, sources: CODES }
    const transport = transportOf(live.platform)
    const known = {
      transport,
      participantId: id,
      policy: policyOf(state),
      settings: settingsOf(state, place),
    }
    if (!isNative(live)) return { ok: true, ...known, availability }
    const voices = voicesAt(seat)
    if (known.policy.enabled) voices.sendOrders(id)
    return { ok: true, ...known, ...voices.list, availability: { ...availability, languages: LANGUAGES } }
  },

  'translation:set-host-policy': (sent, seat) => {
    needManager(seat)
    needAvailable(seat)
    const { room, state, place } = seat
    const policy = readPolicy(policyOf(state), sent)
    if (policy.enabled && !policyOf(state).enabled && state.recording.isRecording)
      throw new Denied('recording_incompatible')
    choicesOf(state).policy = policy
    room.tell('translation:policy-changed', { meetingId: room.key, policy })
    reviewVoices(room)
    return { ok: true, policy, settings: settingsOf(state, place) }
  },

  'translation:set-my-language': ({ language: sent, captions, audio, voice }, seat) => {
    const listening = readListening(seat, sent, captions, audio)
    const language = listening.targetLang
    return changeSettings(seat, {
      language,
      listening,
      speaking: {
        consented: language !== null,
        spokenLang: language,
        voice: voice === 'male' ? voice : 'female',
      },
    })
  },

  'translation:set-listener': ({ targetLang, captions, audio }, seat) =>
    changeSettings(seat, { listening: readListening(seat, targetLang, captions, audio) }),

  'translation:set-speaker-consent': (sent, seat) => {
    const { room, state, place, id: participantId } = seat
    const spokenLang = sent.consented === true ? readLanguage(seat, sent.spokenLang) : null
    const consented = spokenLang !== null
    const { speaking } = settingsOf(state, place)
    if (consented !== speaking.consented) {
      const status = { participantId, state: consented ? 'ready' : 'stopped' } as const
      room.tell('translation:speaker-status', { meetingId: room.key, ...status })
    }
    return changeSettings(seat, { speaking: { ...speaking, consented, spokenLang } })
  },

  'translation:publication': ({ published }, seat) => {
    if (isNative(seat.live)) voicesAt(seat).notePublication(seat.id, published === true)
    return { ok: true }
  },

  'translation:local-voice-state': ({ uid, isRunning }, seat) => {
    voicesAt(seat).noteVoiceState(seat.id, uid, isRunning === true)
    return { ok: true }
  },

  'translation:room-echo': ({ speakerId, language }, seat) => ({
    ok: true,
    sole: voicesAt(seat).reportEcho(seat.place, textOf(speakerId), textOf(language)),
  }),

  'translation:audio': ({ pcm }, seat) => {
    const { live, room, state, place } = seat
    const isHeard = place.forceMuteVersion === null && listenersOf(room, state, place).length > 0
    if (pcm instanceof Uint8Array && isHeard && !isNative(live)) socketVoiceOf(seat).hear(pcm)
  },
}

/** Native pages replace a growing line; legacy pages would add each draft, so they get finished sentences only. */
function sendCaptions(
  live: Live,
  { room, place: speaker, sentenceId, text, language, isFinal, startMs }: HeardSpeech,
) {
  const { state } = room
  if (!state) return
  const speakerId = speaker.person.participantId
  // As plain captions: only for those who have heard the sentence from its beginning.
  const seats = mediaNetworkOf(live.platform).find(room.id, room.key)?.seats.values() ?? []
  const listeningSince = new Map(Array.from(seats, ({ uid, hearsSince }) => [toUidKey(uid), hearsSince]))
  for (const { place, language: targetLang, captions } of listenersOf(room, state, speaker)) {
    const isDue = isNative(live) ? voicesOf(live.platform, room, state).find(speakerId, targetLang) : isFinal
    const hasHeardAll = (listeningSince.get(place.person.agoraUid) ?? Infinity) <= startMs
    if (!captions || !isDue || !hasHeardAll) continue
    const line = {
      speakerId,
      sequence: sentenceId,
      targetLang,
      text: translateWords(text, language, targetLang),
    }
    room.tellOne(place, 'translation:caption', { meetingId: room.key, ...line })
  }
}

/** Translates what the transcription agent hears, and forgets the choices of those who have left. */
export function followRoomsAsTranslator(live: Live) {
  const { platform } = live
  speechOf(platform).heard.subscribe((speech) => sendCaptions(live, speech))
  live.rooms.followChanges(reviewVoices)
  platform.events.on('participant.left', ({ data }) => {
    const room = live.rooms.byId(textOf(data.roomId))
    const choices = room?.state?.translation
    const participantId = textOf(data.participantId)
    if (!room || !choices) return
    platform.clock.after(KEPT_CHOICE_MS, () => {
      if (!room.placeOf(participantId)) delete choices.settings[participantId]
    })
  })
}
