/*
 * Answers the pages' translation messages for both transports, and sends out translated captions.
 * A change is read and checked first, then stored in the session's choices, and then the voices
 * are reviewed; a refusal thrown while reading leaves the choices as they were. Over the native
 * transport, pages get orders for voices and report on them by uid. Over the legacy one, the
 * speaker's frames arrive here and go on through a socket voice. `followRoomsAsTranslator` ties
 * this to recognized speech, room changes and people leaving.
 */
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
import type { LivePlatform } from '../live'
import { mediaNetworkOf } from '../media/mediaNetwork'
import { Denied } from '../socket/denied'
import { type Handlers, needManager, type RoomCaller } from '../socket/roomCaller'
import { type HeardSpeech, speechOf } from '../speech/speech'
import { reviewVoices, voicesOf } from './RoomVoices'
import { socketVoiceOf } from './SocketVoice'
import { choicesOf, listenersOf, policyOf, settingsOf, transportOf } from './translationChoices'

/**
 * Somebody who comes back within this time, for example when their laptop wakes up, finds their
 * choice again. Their page asks again for what they hear, but not for how others hear them.
 */
const KEPT_CHOICE_MS = 30 * 60_000

const LANGUAGES = SPEECH_LANGUAGES.map(({ id, label }) => ({ code: id, label }))
const CODES = LANGUAGES.map(({ code }) => code)

const voicesAt = ({ live, room, state }: RoomCaller) => voicesOf(live.platform, room, state)
const isNative = ({ platform }: LivePlatform) => transportOf(platform) === 'native-agora'

function needAvailable({ live }: RoomCaller) {
  if (live.platform.faults.switched('translation.unavailable')) throw new Denied('unavailable')
}

/** A language that the service knows. None is always taken: anybody may stop, whatever the policy says. */
function readLanguage(caller: RoomCaller, value: unknown): string | null {
  // Stopping returns before the checks, so it works even while translation is unavailable or
  // switched off.
  if (value === null || value === undefined) return null
  needAvailable(caller)
  if (!policyOf(caller.state).enabled) throw new Denied('not_enabled')
  const code = CODES.find((one) => one === value)
  if (!code) throw new Denied('unsupported_language')
  return code
}

function readListening(
  caller: RoomCaller,
  language: unknown,
  captions: unknown,
  audio: unknown,
): TranslationListening {
  const targetLang = readLanguage(caller, language)
  if (!targetLang) return { targetLang, captions: false, audio: false }
  if (!allowsTarget(policyOf(caller.state), targetLang)) throw new Denied('unsupported_language')
  // A missing flag means yes; an explicit false declines. The policy's own flags are applied
  // later, in `listenersOf`, so a wish for audio is still there when a host allows audio again.
  return { targetLang, captions: captions !== false, audio: audio !== false }
}

/**
 * A host may send part of a policy: fields left out, and flags that are not boolean, keep their
 * former value. Targets are picked from the known codes, so unknown and repeated ones fall away:
 * ['es', 'nonsense'] becomes ['es'].
 */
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

function changeSettings({ room, state, participant, id }: RoomCaller, change: Partial<TranslationSettings>) {
  // Builds a new object instead of writing into the old one, which may be the shared default. It
  // has to be stored before the review, which would otherwise work from the former choice.
  const settings = { ...settingsOf(state, participant), ...change }
  choicesOf(state).settings[id] = settings
  reviewVoices(room)
  return { ok: true, settings }
}

/** Live translation over both transports. */
export const translationHandlers: Handlers = {
  'translation:get-state': (_, caller) => {
    needAvailable(caller)
    const { live, state, participant, id } = caller
    if (live.platform.faults.switched('translation.forget', ({ participantId }) => participantId === id))
      delete choicesOf(state).settings[id]
    const availability = { available: true, featureEnabled: true, targets: CODES, sources: CODES }
    const transport = transportOf(live.platform)
    const known = {
      transport,
      participantId: id,
      policy: policyOf(state),
      settings: settingsOf(state, participant),
    }
    if (!isNative(live)) return { ok: true, ...known, availability }
    const voices = voicesAt(caller)
    if (known.policy.enabled) voices.sendOrders(id)
    return { ok: true, ...known, ...voices.list, availability: { ...availability, languages: LANGUAGES } }
  },

  'translation:set-host-policy': (sent, caller) => {
    needManager(caller)
    needAvailable(caller)
    const { room, state, participant } = caller
    const policy = readPolicy(policyOf(state), sent)
    // Refuses the change from off to on. While translation is already on, its other settings can
    // still be changed during a recording.
    if (policy.enabled && !policyOf(state).enabled && state.recording.isRecording)
      throw new Denied('recording_incompatible')
    choicesOf(state).policy = policy
    room.tell('translation:policy-changed', { meetingId: room.key, policy })
    reviewVoices(room)
    return { ok: true, policy, settings: settingsOf(state, participant) }
  },

  'translation:set-my-language': ({ language: sent, captions, audio, voice }, caller) => {
    // One language serves for hearing and for speaking, so choosing it is consent as well. An
    // error here is thrown before anything is stored.
    const listening = readListening(caller, sent, captions, audio)
    const language = listening.targetLang
    return changeSettings(caller, {
      language,
      listening,
      speaking: {
        consented: language !== null,
        spokenLang: language,
        voice: voice === 'male' ? voice : 'female',
      },
    })
  },

  'translation:set-listener': ({ targetLang, captions, audio }, caller) =>
    changeSettings(caller, { listening: readListening(caller, targetLang, captions, audio) }),

  'translation:set-speaker-consent': (sent, caller) => {
    const { room, state, participant, id: participantId } = caller
    // Consent without a spoken language counts as none, and raises no error. The language need
    // only be known: the allowed targets limit what people listen in, not what they speak.
    const spokenLang = sent.consented === true ? readLanguage(caller, sent.spokenLang) : null
    const consented = spokenLang !== null
    const { speaking } = settingsOf(state, participant)
    // Repeating the same consent tells the room nothing, though a change of the spoken language
    // alone is still stored.
    if (consented !== speaking.consented) {
      const status = { participantId, state: consented ? 'ready' : 'stopped' } as const
      room.tell('translation:speaker-status', { meetingId: room.key, ...status })
    }
    return changeSettings(caller, { speaking: { ...speaking, consented, spokenLang } })
  },

  'translation:publication': ({ published }, caller) => {
    if (isNative(caller.live)) voicesAt(caller).notePublication(caller.id, published === true)
    return { ok: true }
  },

  'translation:local-voice-state': ({ uid, isRunning }, caller) => {
    voicesAt(caller).noteVoiceState(caller.id, uid, isRunning === true)
    return { ok: true }
  },

  'translation:room-echo': ({ speakerId, language }, caller) => ({
    ok: true,
    sole: voicesAt(caller).reportEcho(caller.participant, textOf(speakerId), textOf(language)),
  }),

  'translation:audio': ({ pcm }, caller) => {
    const { live, room, state, participant } = caller
    // Frames are dropped while the speaker has no listener. A segment that is already open needs
    // no closing here, because its pause timer ends it once loud frames stop coming.
    const isHeard = participant.forceMuteVersion === null && listenersOf(room, state, participant).length > 0
    if (pcm instanceof Uint8Array && isHeard && !isNative(live)) socketVoiceOf(caller).hear(pcm)
  },
}

/** Native pages replace a growing line; legacy pages would add each draft, so they get finished sentences only. */
function sendCaptions(
  live: LivePlatform,
  { room, participant: speaker, sentenceId, text, language, isFinal, startMs }: HeardSpeech,
) {
  const { state } = room
  if (!state) return
  const speakerId = speaker.person.participantId
  // Like plain captions, these are only for people who have heard the sentence from its beginning.
  const seats = mediaNetworkOf(live.platform).find(room.id, room.key)?.clients.values() ?? []
  const listeningSince = new Map(Array.from(seats, ({ uid, hearsSince }) => [toUidKey(uid), hearsSince]))
  for (const { participant, language: targetLang, captions } of listenersOf(room, state, speaker)) {
    // Native captions, drafts included, need an existing voice for this speaker and language. The
    // legacy transport waits for the finished sentence instead.
    const isDue = isNative(live) ? voicesOf(live.platform, room, state).find(speakerId, targetLang) : isFinal
    // Somebody without a seat in the media gets Infinity, and so no caption. For a sentence begun
    // at 4,000, a listener since 3,000 gets it, and one since 5,000 does not.
    const hasHeardAll = (listeningSince.get(participant.person.agoraUid) ?? Infinity) <= startMs
    if (!captions || !isDue || !hasHeardAll) continue
    const line = {
      speakerId,
      sequence: sentenceId,
      targetLang,
      text: translateWords(text, language, targetLang),
    }
    room.tellOne(participant, 'translation:caption', { meetingId: room.key, ...line })
  }
}

/** Translates what the transcription agent hears, and forgets the choices of those who have left. */
export function followRoomsAsTranslator(live: LivePlatform) {
  const { platform } = live
  speechOf(platform).heard.subscribe((speech) => sendCaptions(live, speech))
  live.rooms.followChanges(reviewVoices)
  platform.events.on('participant.left', ({ data }) => {
    const room = live.rooms.byId(textOf(data.roomId))
    // Holds on to the choices of this session, so the timer below cannot touch those of a later
    // one.
    const choices = room?.state?.translation
    const participantId = textOf(data.participantId)
    if (!room || !choices) return
    platform.clock.after(KEPT_CHOICE_MS, () => {
      // Presence is checked when the time is up, so somebody who is back by then keeps their
      // choice.
      if (!room.participantOf(participantId)) delete choices.settings[participantId]
    })
  })
}
