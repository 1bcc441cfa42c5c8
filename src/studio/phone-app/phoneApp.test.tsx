/*
 * Runs the phone code against a test studio and a fake engine or native runtime, and checks what
 * reaches the phone and which toasts people see. `start` builds the studio, collects the toasts
 * and makes `page`, whose signal stands for the life of the page. A test patches the live records,
 * waits with `settles` for the promises that follow, and then compares the calls. Later steps of a
 * test build on the state that earlier ones left, so their order matters.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { enterPhoneApp } from '@/lib/platform/testing/fakeNativeRuntime'
import { collectToasts } from '@/lib/testing/collectToasts'
import type { ParticipantTile } from '@/realtime/engine/session/ParticipantTile'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import { NativeVoiceClient } from '@/realtime/local-media/native/bridge/NativeVoiceClient'
import { createTestStudio } from '../testing/createTestStudio'
import { MicrophonePauseGuard } from './android/MicrophonePauseGuard'
import { switchAudioOutput } from './switchAudioOutput'
import { syncNativePlaybackVolumes } from './syncNativePlaybackVolumes'

// Stubs and spies would otherwise leak into the next test.
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * A timer fires only after the promise callbacks that are already queued, and those that they
 * queue in turn, so a chain of awaits on mocks has finished by then.
 */
const settles = () => new Promise((resolve) => setTimeout(resolve))

function start(media: Partial<RealtimeSession>) {
  const page = new AbortController()
  const toasts = collectToasts()
  // Stops the watchers of the test also when an expectation fails halfway.
  onTestFinished(() => page.abort())
  return {
    ...createTestStudio({ media }),
    page,
    told: toasts.titles,
  }
}

it('sends the engine only volumes that changed, again in a new call, and says once when a slider failed', async () => {
  const participants = [{ rawUid: '2000000', participantId: 'nora' } as ParticipantTile]
  const { studio, media, page, told } = start({
    participants,
    nativeVoiceState: 'live',
    nativeVoiceSession: 1,
  })
  // Answering with the same uid is what confirms a volume; any other answer leaves it unconfirmed.
  const engine = vi
    .spyOn(NativeVoiceClient, 'setRemoteVolume')
    .mockImplementation(async (uid) => ({ uid: Number(uid) }))
  // `splice(0)` empties the record of calls, so each answer holds only what was sent since the one
  // before.
  const sent = () =>
    settles().then(() => engine.mock.calls.splice(0).map(([uid, volume]) => `${uid}:${volume}`))
  syncNativePlaybackVolumes(studio, page.signal)
  // Everybody is wanted at 100, which the engine is taken to play by itself, so nothing is sent.
  expect(await sent()).toEqual([])

  studio.stageInputs.patch({ duckedSpeakerIds: ['nora'], originalSpeechVolume: 0.2 })
  // 0.2 becomes 20, for Nora's own uid and for her companion uid.
  expect(await sent()).toEqual(['2000000:20', '1002000000:20'])
  media.patch({ nativeVoiceSession: 2 })
  expect(await sent()).toHaveLength(2)
  // After a change of route, and when Nora's sound starts again, the engine may have forgotten the
  // volumes.
  media.patch({ nativeAudioRoute: { kind: 'bluetooth' } })
  expect(await sent()).toEqual(['2000000:20', '1002000000:20'])
  media.patch({ remoteUsers: [{ uid: 2000000, hasAudio: true } as RealtimeSession['remoteUsers'][number]] })
  // Only the uid that became audible is in doubt; the companion uid keeps its confirmed 20.
  expect(await sent()).toEqual(['2000000:20'])
  media.patch({ participants: [] })
  // Nobody asks for these uids now, but the engine still holds 20 for them, so both go back to the
  // default.
  expect(await sent()).toEqual(['2000000:100', '1002000000:100'])

  // From here the engine refuses. Both uids of the slider fail, yet there is one toast, because
  // the first failure settles the change.
  engine.mockResolvedValue(null)
  const participantPlaybackChange = { channelName: 'demo', uid: '2000000', volume: 250 }
  media.patch({ participantPlaybackVolumes: { 2000000: 250 }, participantPlaybackChange })
  expect(await sent()).toEqual(['2000000:200', '1002000000:200'])
  expect(told()).toEqual(["Couldn't change volume. Try the slider again."])
})

it.each([
  [['speaker'], false, 'No other audio output available'],
  [['speaker', 'earpiece'], false, 'Could not switch audio output'],
  [['speaker', 'earpiece'], true, 'Meeting audio is paused'],
])(
  'says why the sound stays on the loudspeaker (%j, in a call: %s)',
  async (available, nativeVoiceCallInterrupted, title) => {
    const nativeAudioRoute = { kind: 'speaker', available }
    const { studio, told } = start({ nativeVoiceMode: true, nativeAudioRoute, nativeVoiceCallInterrupted })
    await switchAudioOutput(studio)
    expect(told()).toEqual([title])
  },
)

it('pauses the microphone on Android during a call, and finds out by a tap that the call is over', async () => {
  const stopMeetingService = vi.fn<() => void>()
  // The service answers that the sound is free whenever it is asked, so only the emitted event can
  // start a pause.
  const isFree = () => ({ interrupted: false })
  const phone = enterPhoneApp('android', {
    NativeMeeting: { requestAudioFocus: isFree, getAudioFocus: isFree, stopMeetingService },
  })
  const pause = vi.fn<RealtimeSession['setExternalAudioFocusInterrupted']>(async (isPaused) => !isPaused)
  const { studio, page, told } = start({ setExternalAudioFocusInterrupted: pause })
  new MicrophonePauseGuard(studio, page.signal).start()
  await settles()
  phone.emit('NativeMeeting', 'audioFocusChanged', { interrupted: true, callMode: true })
  // There is no wait before this: the pause must go out in the same turn as the event.
  expect(pause.mock.calls).toEqual([[true, { wasMicOn: true, pausePlayback: true, restoreMic: false }]])

  // No event tells that the call has ended. The refused unmute makes the guard ask the service,
  // which answers that it is free.
  window.dispatchEvent(new CustomEvent('halvo:unmute-refused', { detail: {} }))
  await settles()
  expect(pause).toHaveBeenLastCalledWith(false, { restoreMic: true })
  expect(told()).toEqual(['Microphone paused', 'Microphone restored'])
  page.abort()
  expect(stopMeetingService).toHaveBeenCalledOnce()
})
