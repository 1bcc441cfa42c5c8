/*
 * Exercises NativeSpeechTranslation against a fake room link, a fake media network and fake
 * timers. startListener builds a Spanish listener with a joined media client; startVoice then
 * brings in Hana's translated voice, and the tests look at which speakers are lowered, what status
 * or error is shown and what was sent to the server. Time moves only through pass, so the retries
 * and time limits run without real waiting. The cleanup also resets the audio interruption,
 * because that setting is global and would reach into the next test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { NO_TRANSLATION_SETTINGS, type TranslationTrack } from '@protocol/room/translation'
import { sharedPlacesOf } from '@/realtime/engine/subscriptions/translationVoices'
import { createFakeNetwork, FakeClient } from '@/realtime/engine/testing/FakeClient'
import { createFakeLocalTrack, FakeCapture } from '@/realtime/engine/testing/fakeTracks'
import { Listeners } from '@/realtime/media/Listeners'
import type { EngineEvents, MediaEngine } from '@/realtime/media/MediaEngine'
import { setExternalAudioInterruption } from '@/realtime/playback/stageAudio'
import { createTestLink, SPANISH_LISTENER } from '../testing/createTestLink'
import { ListeningRestore } from './ListeningRestore'
import { NativeSpeechTranslation } from './NativeSpeechTranslation'

const VOICE = 991_000_001
/**
 * The translated voice is a channel user with its own uid; sourceUid and participantId point to
 * the person who is being translated.
 */
const HANA: TranslationTrack = {
  uid: VOICE,
  sourceUid: 2_000_000,
  participantId: 'hana',
  language: 'es',
  spokenLanguage: 'en',
  ready: true,
}
/**
 * The speaker is listed under both ids, the media uid as text and the participant id.
 */
const LOWERED = ['2000000', 'hana']

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  setExternalAudioInterruption(false)
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * The async form also lets pending promises settle between timers, which the chains of requests
 * and retries need.
 */
const pass = (ms = 1_000) => vi.advanceTimersByTimeAsync(ms)

/**
 * Builds a listener whose first state request has been answered. The media client is put into the
 * inputs before NativeSpeechTranslation is created, and one pass lets the start settle.
 */
async function startListener() {
  const test = createTestLink()
  const network = createFakeNetwork()
  const media = new FakeClient(network)
  await media.join('app', 'demo', null, 1_000_001)
  // Playing is a plain flag that play and stop switch, so a test can make playback fail by
  // replacing play.
  const sound = {
    isPlaying: false,
    play: () => void (sound.isPlaying = true),
    stop: () => void (sound.isPlaying = false),
    setVolume: vi.fn<(volume: number) => void>(),
    getVolumeLevel: () => 0.5,
    getMediaStreamTrack: () => new FakeCapture('audio'),
  }
  const subscribe = media.subscribe.bind(media)
  const rtcClient = Object.assign(media.asMediaClient(), {
    // The fake network still does the subscribing; only the audio track it yields is swapped for
    // the sound that the tests watch.
    async subscribe(...call: Parameters<typeof subscribe>) {
      await subscribe(...call)
      return Object.assign(call[0], { audioTrack: sound }).audioTrack
    },
  })
  const places = sharedPlacesOf(rtcClient)
  // Three places are taken by ordinary subscriptions, few enough that a voice finds a free one.
  places.ordinarySubscriptionCount = () => 3
  const audioEvents = new Listeners<EngineEvents>()
  const engine = Object.assign(audioEvents, {
    resumeAudioContext: () => {},
    createCustomAudioTrack: () => createFakeLocalTrack(new FakeCapture('audio')),
  }) as unknown as MediaEngine
  test.inputs.patch({ rtcClient })
  const client = new NativeSpeechTranslation({ ...test, engine, restore: new ListeningRestore() })
  await pass()
  // Announces the track in the list with revision 5, then lets the voice's user publish audio in
  // the channel. Tests that send another list choose their revision relative to 5.
  const startVoice = async (track = HANA) => {
    test.tell('translation:tracks', { revision: 5, tracks: [track] })
    media.meet(VOICE, { audio: true, video: false })
    await pass()
  }
  const lowered = () => client.get().duckedSpeakerIds
  return { ...test, client, media, network, places, sound, audioEvents, startVoice, lowered }
}

type Listener = Awaited<ReturnType<typeof startListener>>

const status = (state: string, more = {}) => ({ participantId: 'hana', state, ...more })

// Each case takes away one thing that the playing voice depends on. A speaker who stayed lowered
// without a voice would be hardly audible, so the list has to be empty afterwards.
it.each<[string, (listener: Listener) => unknown]>([
  ['the voice leaves the channel', ({ media }) => media.lose(VOICE)],
  ['the voice is taken off the list', ({ tell }) => tell('translation:tracks', { revision: 6, tracks: [] })],
  ['the service is degraded', ({ tell }) => tell('translation:speaker-status', status('degraded'))],
  ['the service is full', ({ tell }) => tell('translation:speaker-status', status('capacity'))],
  ['the room connection is lost', ({ tell }) => tell('disconnect')],
  ['the session starts anew', ({ tell }) => tell('meeting-state:started-at', { meetingStartedAt: 2 })],
  ['the media client reconnects', ({ media }) => media.moveTo('RECONNECTING')],
  ['the media client goes', ({ inputs }) => inputs.patch({ rtcClient: null })],
  ['a call takes the sound', () => setExternalAudioInterruption(true)],
  [
    'the browser halts sound',
    ({ audioEvents }) => audioEvents.tell('audio-context-state-changed', 'suspended', ''),
  ],
  ['playback is not confirmed', ({ sound }) => Object.assign(sound, { isPlaybackConfirmed: () => false })],
  ['playback cannot start again', ({ sound }) => Object.assign(sound, { isPlaying: false, play: () => {} })],
  ['audio is held', ({ inputs }) => inputs.patch({ holdAudio: true })],
  [
    'the host switches it off, unanswered',
    ({ client }) => void client.get().setHostPolicy({ enabled: false }),
  ],
  [
    'another language is chosen, unanswered',
    ({ client }) => void client.get().setMyChoice({ language: 'fr', voice: '' }),
  ],
])('the speaker is heard in full again when %s', async (_, happen) => {
  const listener = await startListener()
  await listener.startVoice()
  // The voice must be playing with its speaker lowered first, or the empty list at the end would
  // prove nothing.
  expect(listener.sound.setVolume).toHaveBeenLastCalledWith(100)
  expect(listener.client.get()).toMatchObject({
    duckedSpeakerIds: LOWERED,
    originalSpeechVolume: 0.2,
    status: null,
  })
  happen(listener)
  await pass()
  expect(listener.lowered()).toEqual([])
})

it('lowers a speaker for a voice that never comes for 15 seconds only, however often it is announced', async () => {
  const { tell, lowered } = await startListener()
  const announce = () =>
    tell('translation:speaker-status', status('starting', { languages: ['es'], sourceUid: 2_000_000 }))
  announce()
  await pass(14_000)
  // The second announcement comes at 14 seconds and must not start the time afresh: one second
  // later, at 15, the speaker is back in full.
  announce()
  expect(lowered()).toEqual(LOWERED)
  await pass(1_000)
  expect(lowered()).toEqual([])
})

// Each case changes one field of an otherwise wanted track: the listener's own participant id, the
// media uid the listener joined with, or a language other than the chosen Spanish.
it.each([{ participantId: 'me' }, { sourceUid: 1_000_001 }, { language: 'fr' }])(
  'does not subscribe to a voice with %o',
  async (difference) => {
    const { startVoice, places, lowered } = await startListener()
    await startVoice({ ...HANA, ...difference })
    expect([places.translationSubscriptions.size, lowered()]).toEqual([0, []])
  },
)

// With 45 places taken none is left for a voice, with 44 there is one. A count that is not known,
// null, is treated like a full one.
it.each([45, null])(
  'with %s places taken the voice waits for a free one, and the panel says so',
  async (taken) => {
    const { startVoice, places, client, lowered } = await startListener()
    places.ordinarySubscriptionCount = () => taken
    await startVoice()
    expect([client.get().status, lowered()]).toEqual(['degraded', []])
    places.ordinarySubscriptionCount = () => 44
    await pass()
    expect([client.get().status, lowered()]).toEqual([null, LOWERED])
  },
)

// The sound stops at once, but the place stays counted while the channel still holds the
// subscription. Once unsubscribing works again, a later try frees it.
it('gives its places back at the end, also when unsubscribing fails at first', async () => {
  const { startVoice, places, network, sound, end } = await startListener()
  await startVoice()
  network.faults.unsubscribe = new Error('busy')
  end()
  await pass(10)
  expect([sound.isPlaying, places.translationSubscriptions.size]).toEqual([false, 1])
  network.faults.unsubscribe = undefined
  await pass()
  expect(places.translationSubscriptions.size).toBe(0)
})

it('leaves out an older track list, and plays on when a change is refused', async () => {
  const { startVoice, tell, answers, client, lowered } = await startListener()
  await startVoice()
  // Revision 4 is older than the 5 that startVoice sent, so this empty list must not remove the
  // voice.
  tell('translation:tracks', { revision: 4, tracks: [] })
  answers['translation:set-my-language'] = { ok: false, reason: 'not_enabled' }
  await client.get().setMyChoice({ language: 'fr', voice: 'male' })
  await pass()
  expect([client.get().error, lowered()]).toEqual([
    'The host has not turned on translation for this room yet.',
    LOWERED,
  ])
})

it('keeps the last fifty lines of the own language, each replaced where it stands', async () => {
  const { startVoice, tell, client } = await startListener()
  await startVoice()
  const say = (sequence: number, text: string, targetLang = 'es') =>
    tell('translation:caption', { speakerId: 'hana', sequence, text, targetLang })
  // Sequences 0 to 50 are 51 lines, so number 0 drops out and number 1 stands first. Its new text
  // must then appear at index 0, and the French line must not push anything out.
  for (let sequence = 0; sequence <= 50; sequence++) say(sequence, 'Hola')
  say(1, 'Hola a todos')
  say(51, 'Salut', 'fr')
  const { captions, translatedSourceUids } = client.get()
  expect([captions.length, captions[0]?.text, translatedSourceUids]).toEqual([
    50,
    'Hola a todos',
    ['2000000'],
  ])
  // Trouble with the captions alone shows in captionStatus and leaves the status of the voice
  // untouched.
  tell('translation:speaker-status', status('degraded', { scope: 'captions', languages: ['es'] }))
  expect(client.get()).toMatchObject({ captionStatus: 'recovering', translatedSourceUids: [], status: null })
})

// The limit is 120 seconds: 5 seconds away restores the choice with one request, 121 seconds sends
// none. A new session sends none either, however short the loss.
it.each([
  ['soon after a lost connection', 5_000, false, 1],
  ['long after', 121_000, false, 0],
  ['in a new session', 5_000, true, 0],
])('a choice that the server has forgotten %s', async (_, awayMs, isNewSession, restores) => {
  const { tell, answers, sentOf, client } = await startListener()
  tell('disconnect')
  await pass(awayMs)
  answers['translation:get-state'] = { ...SPANISH_LISTENER, settings: NO_TRANSLATION_SETTINGS }
  // The server refuses the restored choice, yet no error may show, since the person did not ask
  // for anything.
  answers['translation:set-listener'] = { ok: false, reason: 'failed' }
  tell('connect')
  // Either event makes the client fetch its state again; the session start also drops the
  // remembered choice.
  tell(isNewSession ? 'meeting-state:started-at' : 'translation:viewer-ready', { meetingStartedAt: 2 })
  await pass()
  expect([sentOf('translation:set-listener').length, client.get().error]).toEqual([restores, null])
})

it('announces the microphone and its mutes, and a stop holds though the server never hears of it', async () => {
  // One fake node stands for both the stream destination and the constant source, so it carries
  // the members of both.
  const node = { connect() {}, start() {}, stop() {}, stream: { getAudioTracks: () => [{}] } }
  const context = { createMediaStreamDestination: () => node, resume: async () => {}, close: async () => {} }
  // Under `new`, a function that returns an object yields that object. An arrow function could not
  // be called with `new`.
  vi.stubGlobal('AudioContext', function () {
    return context
  })
  vi.stubGlobal('ConstantSourceNode', function () {
    return node
  })
  const { audio, inputs, media, client, tell, sentOf } = await startListener()
  const told = () => [
    sentOf('translation:publication').at(-1)?.published,
    sentOf('meeting-state:mic-state').at(-1)?.micMuted,
  ]
  const localAudioTrack = createFakeLocalTrack(new FakeCapture('audio'))
  Object.assign(audio, { localAudioTrack, localMuted: false, localAudioPublished: true })
  await pass(4_000)
  expect([...told(), media.localTracks.length]).toEqual([true, false, 1])
  inputs.patch({ isMuted: true })
  // Checked without a pass in between: a mute has to be announced in the same turn.
  expect(told()).toEqual([false, true])
  inputs.patch({ isMuted: false })

  // The connection drops before the stop is answered, so its reply no longer counts. The stop must
  // hold all the same, and the person must be told that it may not have been saved.
  void client.get().setMyChoice({ language: null, voice: 'female' })
  tell('disconnect')
  tell('connect')
  await pass(10_000)
  expect([...told(), media.localTracks.length]).toEqual([false, false, 0])
  expect(client.get().settings.speaking.consented).toBe(false)
  expect(client.get().error).toMatch(/^Speech translation is paused here/)
})
