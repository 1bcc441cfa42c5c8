/*
 * Checks how the page picks the phone's media engine, calls it with a time limit and asks it for
 * the camera. The tests go through `openPage`, which installs a fake phone app and then imports
 * the module anew, because the engine is chosen while the module loads. Stored settings are
 * cleared and time is faked before each test, so the eight-second limit passes at once.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { enterPhoneApp } from '@/lib/platform/testing/fakeNativeRuntime'

/**
 * A static import at the top would fix the engine before a fake phone exists, and without the
 * reset a later case would get the engine of an earlier one.
 */
async function openPage(plugins: Parameters<typeof enterPhoneApp>[1], platform: 'ios' | 'android' = 'ios') {
  vi.resetModules()
  const phone = enterPhoneApp(platform, plugins)
  return { phone, voice: await import('@/lib/platform/nativeVoice') }
}

beforeEach(() => {
  window.localStorage.clear()
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

it.each([
  ['both engines', { NativeVoice: {}, NativeMeeting: {} }, 'ios', 'NativeMeeting', true, true],
  ['an older iOS app', { NativeVoice: {} }, 'ios', 'NativeVoice', false, false],
  ['an older Android app', { NativeVoice: {} }, 'android', 'NativeVoice', true, false],
  ['no engine', {}, 'ios', null, false, false],
] as const)(
  'with %s picks engine, permissions and video',
  async (_name, plugins, platform, engine, asks, video) => {
    const { voice } = await openPage(plugins, platform)
    // Storing this after the import is early enough, since it is read on each call. It overrides
    // the build's video setting, yet `NativeVoice` still gives false: only `NativeMeeting` carries
    // pictures.
    window.localStorage.setItem('halvo.nativeVideo', 'on')
    expect(voice.NATIVE_MEDIA_PLUGIN).toBe(engine)
    expect(voice.NATIVE_PERMISSION_PREP).toBe(asks)
    expect(voice.isNativeVideoEnabled()).toBe(video)
  },
)

it('can be switched off on one device', async () => {
  const { voice } = await openPage({ NativeMeeting: {} })
  window.localStorage.setItem('halvo.nativeVideo', 'off')
  expect([voice.isNativeVoiceAvailable(), voice.isNativeVideoEnabled()]).toEqual([true, false])
  window.localStorage.setItem('halvo.nativeVoice', 'off')
  expect(voice.getNativeVoiceUnavailableReason()).toBe('device-disabled')
})

it('stops waiting after 8 seconds, and still hears of what the engine opened late', async () => {
  const { voice } = await openPage({
    NativeMeeting: { join: () => new Promise((resolve) => setTimeout(resolve, 9000, 'channel')) },
  })
  const onSettled = vi.fn()
  const call = voice.callNativeVoice('join', {}, undefined, onSettled)
  // Attached before time moves, or the rejection at 8000 ms would find no handler. The answer at
  // 9000 ms then reaches `onSettled` alone.
  const failure = expect(call).rejects.toThrow('NativeVoice.join timed out')
  await vi.advanceTimersByTimeAsync(8000)
  await failure
  expect(onSettled).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(onSettled).toHaveBeenCalledWith('channel')
})

it('answers null for a quiet call that fails', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { voice } = await openPage({ NativeMeeting: {} })
  await expect(voice.tryNativeVoice('mute')).resolves.toBeNull()
  expect(warn).toHaveBeenCalledWith('[WARN]', '[NativeVoice] mute failed:', expect.any(String))
})

it.each([
  ['granted', true],
  ['denied', false],
])('asks for the camera; the person says %s', async (decision, isAllowed) => {
  let camera = 'prompt'
  const { phone, voice } = await openPage({
    NativeMeeting: {
      checkPermissions: () => ({ camera }),
      // Resolves to nothing, as its result isn't read: the second `checkPermissions` finds the
      // changed `camera` and decides.
      requestPermissions: () => void (camera = decision),
    },
  })
  const outcome = voice.ensureNativeCameraPermission().then(
    () => 'allowed',
    (error: { code?: string }) => error.code,
  )
  await expect(outcome).resolves.toBe(isAllowed ? 'allowed' : 'CAMERA_PERMISSION_DENIED')
  expect(phone.argsOf('NativeMeeting.requestPermissions')).toEqual({ permissions: ['camera'] })
})
