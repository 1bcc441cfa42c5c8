/*
 * Runs subscribeNativeAppUrls against a made-up phone that has a launch address and can deliver
 * further ones on demand. The cases cover the memory in sessionStorage, the race between both
 * kinds of address, and a phone that refuses to listen.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { subscribeNativeAppUrls } from './subscribeNativeAppUrls'

/**
 * A timer runs after the promise callbacks that are already queued, so the chain of plugin calls
 * has finished by then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve))

function makePhone(launchUrl: string) {
  let arrive = (_url: string) => {}
  const remove = vi.fn(() => Promise.resolve())
  const plugin = {
    addListener: (_name: 'appUrlOpen', listener: (event: { url: string }) => void) => {
      arrive = (url) => listener({ url })
      return Promise.resolve({ remove })
    },
    getLaunchUrl: vi.fn(() => Promise.resolve({ url: launchUrl })),
  }
  return { plugin, remove, arrive: (url: string) => arrive(url) }
}

// Followed addresses outlive a subscription. Without this, the last test would find its launch
// address already used by the first.
beforeEach(() => sessionStorage.clear())

it('follows the address that started the app once for each tab', async () => {
  const { plugin } = makePhone('https://app.example.com/demo')
  const onUrl = vi.fn()
  // Stopped before the phone has answered, so nothing is delivered and the address isn't used up.
  // The second subscription follows it, and the third finds it in sessionStorage.
  subscribeNativeAppUrls(plugin, onUrl, vi.fn())()
  await settle()
  expect(onUrl).not.toHaveBeenCalled()
  subscribeNativeAppUrls(plugin, onUrl, vi.fn())
  await settle()
  subscribeNativeAppUrls(plugin, onUrl, vi.fn())
  await settle()
  expect(onUrl.mock.calls).toEqual([['https://app.example.com/demo', 'cold-start']])
})

it('prefers an address that arrives to the one that started the app, and ends with its listener', async () => {
  const phone = makePhone('https://app.example.com/old')
  const onUrl = vi.fn()
  const stop = subscribeNativeAppUrls(phone.plugin, onUrl, vi.fn())
  // This works without waiting because subscribing calls addListener synchronously. The event is
  // thus known before the launch address is asked for.
  phone.arrive('https://app.example.com/new')
  await settle()
  stop()
  phone.arrive('https://app.example.com/late')
  expect(onUrl.mock.calls).toEqual([['https://app.example.com/new', 'appUrlOpen']])
  expect(phone.remove).toHaveBeenCalledOnce()
})

it('goes on without what the phone refuses, and says which part failed', async () => {
  const { plugin } = makePhone('https://app.example.com/demo')
  const onUrl = vi.fn()
  const onError = vi.fn()
  const refuse = () => Promise.reject(new Error('no'))
  subscribeNativeAppUrls({ ...plugin, addListener: refuse }, onUrl, onError)
  await settle()
  // The failed listener is reported once and doesn't keep the launch address from being followed.
  expect(onError.mock.calls).toEqual([['appUrlOpen']])
  expect(onUrl).toHaveBeenCalledOnce()
})
