/*
 * Runs the phone shell against a fake native runtime and reads the result from the root element's
 * attributes, a window event and the list of plugin calls. Each test goes through `startApp` and
 * then, where app states matter, emits plugin events by hand.
 */
import { expect, it, vi } from 'vitest'
import { enterPhoneApp } from '@/lib/platform/testing/fakeNativeRuntime'

async function startApp(platform: 'ios' | 'android') {
  // `isShellInstalled` and `isSplashLeaving` live in the module, so a reused one would skip the
  // install in the next test.
  vi.resetModules()
  vi.stubGlobal('open', vi.fn())
  const phone = enterPhoneApp(platform, { App: {}, SplashScreen: { hide: () => {} } })
  const shell = await import('@/lib/platform/phone/nativeAppShell')
  shell.installNativeAppShell()
  await Promise.resolve()
  return { phone, shell }
}

const rootState = (name: string) => document.documentElement.getAttribute(`data-native-${name}-state`)

it('on iOS keeps camera and microphone while a system dialog covers the app', async () => {
  const { phone } = await startApp('ios')
  // The capture attribute is absent until an event sets it, so `resume` has to come first.
  phone.emit('App', 'resume')
  phone.emit('App', 'appStateChange', { isActive: false })
  expect([rootState('app'), rootState('capture')]).toEqual(['background', 'active'])
  phone.emit('App', 'pause')
  expect(rootState('capture')).toBe('background')
})

it('on Android stops them with the app', async () => {
  const heard: unknown[] = []
  const listen = (event: Event) => heard.push((event as CustomEvent).detail)
  window.addEventListener('halvo:capture-state', listen)
  const { phone } = await startApp('android')
  phone.emit('App', 'appStateChange', { isActive: false })
  window.removeEventListener('halvo:capture-state', listen)
  expect(heard).toEqual([{ isActive: false }])
  expect(rootState('capture')).toBe('background')
})

it('hides the splash screen once, at the latest when the time is up', async () => {
  const { phone, shell } = await startApp('ios')
  // No frame ever comes, so only the 5 ms timer can end the race.
  vi.stubGlobal('requestAnimationFrame', () => 0)
  await Promise.all([shell.hideSplashWhenReady(5), shell.hideSplashWhenReady(5)])
  expect(phone.calls.filter((call) => call === 'SplashScreen.hide')).toHaveLength(1)
})
