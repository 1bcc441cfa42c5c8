/*
 * Checks how the runtime is told apart from what the browser reports, and how calls to plugins
 * behave with and without the phone app. The browser rows replace the whole navigator and compare
 * several answers at once; the plugin tests use one handle in both surroundings.
 */
import { describe, expect, it, vi } from 'vitest'
import {
  getNativePlatform,
  isFirefoxDesktop,
  isIosDevice,
  isMobileOrTabletBrowser,
  isMobileRuntime,
  isNativeApp,
} from '@/lib/platform/device'
import { callNativePlugin, registerNativePlugin } from '@/lib/platform/nativePlugins'
import { enterPhoneApp } from '@/lib/platform/testing/fakeNativeRuntime'

/**
 * Shared by the first two rows, which differ only in their touch points: 0 is a Mac, 5 is an iPad.
 */
const MAC = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605 Version/17 Safari/605'

describe('browsers', () => {
  // No single sign decides. Windows with 10 touch points is still a desktop, the Android tablet
  // counts as mobile without "Mobile" in its name, and Firefox on a phone is not desktop Firefox.
  it.each([
    ['a Mac', MAC, 'MacIntel', 0, { mobile: false, ios: false, firefox: false }],
    ['an iPad that says it is a Mac', MAC, 'MacIntel', 5, { mobile: true, ios: true, firefox: false }],
    [
      'an iPhone',
      'Mozilla/5.0 (iPhone; CPU iPhone OS 17_0) Mobile/15E',
      'iPhone',
      5,
      { mobile: true, ios: true, firefox: false },
    ],
    [
      'an Android phone',
      'Mozilla/5.0 (Linux; Android 14) Chrome/120 Mobile',
      'Linux',
      5,
      { mobile: true, ios: false, firefox: false },
    ],
    [
      'an Android tablet',
      'Mozilla/5.0 (Linux; Android 14; SM-X) Chrome/120',
      'Linux',
      5,
      { mobile: true, ios: false, firefox: false },
    ],
    [
      'Windows with a touch screen',
      'Mozilla/5.0 (Windows NT 10.0) Chrome/120',
      'Win32',
      10,
      { mobile: false, ios: false, firefox: false },
    ],
    [
      'Firefox on Linux',
      'Mozilla/5.0 (X11; Linux x86_64; rv:130.0) Gecko Firefox/130.0',
      'Linux',
      0,
      { mobile: false, ios: false, firefox: true },
    ],
    [
      'Firefox on an Android phone',
      'Mozilla/5.0 (Android 14; Mobile) Firefox/130.0',
      'Linux',
      5,
      { mobile: true, ios: false, firefox: false },
    ],
  ])('knows %s', (_name, userAgent, platform, maxTouchPoints, expected) => {
    vi.stubGlobal('navigator', { userAgent, platform, maxTouchPoints })
    expect({ mobile: isMobileOrTabletBrowser(), ios: isIosDevice(), firefox: isFirefoxDesktop() }).toEqual(
      expected,
    )
    // Outside the phone app this must agree with the browser check.
    expect(isMobileRuntime()).toBe(expected.mobile)
    expect([isNativeApp(), getNativePlatform()]).toEqual([false, 'web'])
  })
})

describe('plugins of the phone app', () => {
  // Registered before a phone app exists, so the second test also shows that the handle finds the
  // runtime when it is called, not when it is made.
  const plugin = registerNativePlugin<{ methods: { greet: (args: { name: string }) => string } }>('Greeter')

  it('are not available in a browser', async () => {
    // The failure arrives as a rejected promise with a code, not as an error thrown by the call
    // itself.
    await expect(plugin.greet({ name: 'Ada' })).rejects.toMatchObject({ code: 'UNIMPLEMENTED' })
    await expect(callNativePlugin('Greeter', 'greet')).rejects.toThrow(
      'Greeter is not available on this device',
    )
  })

  it('answer through their handle, which can be passed through a promise', async () => {
    enterPhoneApp('android', { Greeter: { greet: ({ name }: { name: string }) => `Hello ${name}` } })
    // Resolving a promise with an object looks for a `then` method on it. A handle that offered
    // every name as a plugin method would be taken for a promise here, and the wait might never
    // end.
    const handle = await Promise.resolve(plugin)
    await expect(handle.greet({ name: 'Ada' })).resolves.toBe('Hello Ada')
    expect([isNativeApp(), getNativePlatform()]).toEqual([true, 'android'])
  })
})
