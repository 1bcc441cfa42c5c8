import type { Page } from 'playwright-core'
import type { NativeRuntime } from '../../src/lib/platform/nativePlugins'
import type { StandInPhone } from '../../src/realtime/local-media/native/testing/StandInPhone'

interface PhoneModel {
  platform?: 'ios' | 'android'
  /** Older apps have only the voice engine. */
  engine?: 'NativeMeeting' | 'NativeVoice'
  /** Methods that fail. */
  refuses?: string[]
}

type PhoneWindow = typeof window & { standInPhone: Promise<StandInPhone> }
type PhoneOffer = CustomEvent<() => Promise<{ StandInPhone: typeof StandInPhone }>>

/** Runs in the page, before its scripts. The plugins themselves come with the test build. */
function installRuntime({ platform = 'ios', engine = 'NativeMeeting', refuses = [] }: PhoneModel) {
  const events = new EventTarget()
  const plugins = [engine, 'AudioSession']
  const standInPhone = new Promise<Event>((resolve) => addEventListener('halvo:phone-offered', resolve))
    .then((offer) => (offer as PhoneOffer).detail())
    .then(
      (code) =>
        new code.StandInPhone((name, detail) => events.dispatchEvent(new CustomEvent(name, { detail }))),
    )
  const runtime: NativeRuntime = {
    isNativePlatform: () => true,
    getPlatform: () => platform,
    isPluginAvailable: (name) => plugins.includes(name),
    async callPlugin(plugin, method, args) {
      if (!plugins.includes(plugin) || refuses.includes(method)) throw new Error(`${method} refused`)
      return (await standInPhone).answer(method, args)
    },
    async addPluginListener(_plugin, name, listener) {
      const hear = (event: Event) => listener((event as CustomEvent).detail)
      events.addEventListener(name, hear)
      return { remove: async () => events.removeEventListener(name, hear) }
    },
  }
  Object.assign(window, { NativeRuntime: runtime, standInPhone })
}

/** Makes a page believe that it is in the phone app. Call it before the page opens an address. */
export async function runInPhoneApp(page: Page, model: PhoneModel = {}) {
  // Compilers wrap named functions in a helper that the page does not have.
  await page.addInitScript(
    `{ const __name = (value) => value; (${installRuntime.toString()})(${JSON.stringify(model)}) }`,
  )
  const phone = () => page.evaluateHandle(() => (window as PhoneWindow).standInPhone)
  return {
    hasCall: async (isOn: boolean) => (await phone()).evaluate((own, value) => own.setPhoneCall(value), isOn),
    hasHeadset: async (label: string | null) =>
      (await phone()).evaluate((own, value) => own.setHeadset(value), label),
    hasHeat: async (state: number) => (await phone()).evaluate((own, value) => own.setHeat(value), state),
    endsScreenCapture: async () => (await phone()).evaluate((own) => own.endScreenCapture()),
    wasGiven: async (method: string) => (await phone()).evaluate((own, name) => own.given[name], method),
    /** How many videos the engine draws behind the page. */
    drawnVideos: () =>
      page
        .locator('[data-stand-in-screen] video:visible')
        .evaluateAll(
          (videos: HTMLVideoElement[]) => videos.filter(({ videoWidth }) => videoWidth > 0).length,
        ),
  }
}
