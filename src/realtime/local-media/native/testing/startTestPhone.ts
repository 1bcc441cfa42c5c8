import { vi } from 'vitest'
import { enterPhoneApp } from '@/lib/platform/testing/fakeNativeRuntime'
import type { RealtimeSessionOptions } from '@/realtime/engine/session/RealtimeSessionOptions'
// Loads the session before any test runs: the first load takes long on a busy machine, and would
// count as test time.
import '@/realtime/engine/testing/startTestSession'
import '@/realtime/engine/thermal/createPhoneCare'
import '@/realtime/engine/transcript/createTranscript'
import '../NativeMedia'
import type { NativeEvents } from '../bridge/nativeEvents'

type Args = Record<string, unknown>
type Answers = Record<string, (args: Args) => unknown>

export const never = () => new Promise(() => {})
export const refusal =
  (code = '') =>
  (): never => {
    throw Object.assign(new Error('Refused'), { code })
  }

interface TestPhone {
  platform?: 'ios' | 'android'
  plugin?: 'NativeMeeting' | 'NativeVoice'
  /** In place of the usual answers; tests may change them later. */
  answers?: Answers
  options?: Partial<RealtimeSessionOptions>
}

/** A whole session in a phone app whose engine takes everything, unless `answers` say otherwise. */
export async function startTestPhone({
  platform = 'ios',
  plugin = 'NativeMeeting',
  answers = {},
  options,
}: TestPhone = {}) {
  const engine = { session: 0, isOnAir: false, isCameraOn: false }
  const usual: Answers = {
    checkPermissions: () => ({ microphone: 'granted', camera: 'granted' }),
    join: ({ session }) => void Object.assign(engine, { session, isOnAir: false }),
    leave: () => void Object.assign(engine, { isOnAir: false, isCameraOn: false }),
    setMuted: ({ muted }) => void (engine.isOnAir = !muted),
    setCamera: ({ on }) => void (engine.isCameraOn = on === true),
    getRoute: () => ({ kind: 'speaker' }),
  }
  const given: [method: string, args: Args][] = []
  const answer = (method: string) => (args: Args) => {
    given.push([method, args])
    return (answers[method] ?? usual[method])?.(args)
  }
  const methods = new Proxy({}, { get: (_, method: string) => answer(method) })
  const phone = enterPhoneApp(platform, { [plugin]: methods })

  // The page decides once, as it loads, whether it is in the phone app.
  vi.resetModules()
  const { startTestSession } = await import('@/realtime/engine/testing/startTestSession')
  // Waits for the modules that a session loads later. They must not arrive while the next test
  // loads its own.
  await Promise.all([
    import('../NativeMedia'),
    import('@/realtime/engine/thermal/createPhoneCare'),
    import('@/realtime/engine/transcript/createTranscript'),
  ])
  const page = startTestSession({
    mode: 'live',
    nativeVoiceToken: async () => ({ token: 'voice', uid: 7 }),
    ...options,
  })
  while (!page.session().joined) await page.waits(1)
  await page.waits()

  return {
    ...page,
    engine,
    answers,
    /** What a method of the engine has been given, in order. */
    asked: (method: string) => given.flatMap(([name, args]) => (name === method ? [args] : [])),
    async tells<Name extends keyof NativeEvents>(event: Name, details: NativeEvents[Name]) {
      phone.emit(plugin, event, { session: engine.session, ...details })
      await page.waits(200)
    },
  }
}
