import { describe, expect, test, vi } from 'vitest'
import type { MediaClientEvents } from '../MediaClient'
import { isSameTypePublishConflict } from '../mediaErrors'
import type { LocalTrack } from '../tracks'
import { createVendorMediaEngine, type VendorSdk } from './vendorMediaEngine'

type Listener = (...details: unknown[]) => void

/** The SDK's client as far as events and calls go. */
class FakeClient {
  readonly listeners = new Map<string, Listener[]>()
  readonly calls: unknown[][] = []
  uid = 7
  connectionState = 'CONNECTED'
  remoteUsers = [{ uid: 8, hasAudio: true, hasVideo: false }]
  localTracks: unknown[] = []
  failure: Error | null = null

  /**
   * Several listeners for one event have to fit, because `VendorClient` hooks 'network-quality'
   * twice: once to pass it on and once to ask for the others' quality.
   */
  on = (event: string, listener: Listener) => {
    this.listeners.set(event, [...(this.listeners.get(event) ?? []), listener])
  }
  tell = (event: string, ...details: unknown[]) =>
    this.listeners.get(event)?.forEach((listener) => listener(...details))
  removeAllListeners = () => this.listeners.clear()
  getRemoteNetworkQuality = () => ({ 8: { uplinkNetworkQuality: 2, downlinkNetworkQuality: 3 } })

  publish = async (tracks: unknown[]) => {
    this.calls.push(['publish', ...tracks])
    // The call is noted before it fails, so a refused publish still shows up in `calls`.
    if (this.failure) throw this.failure
  }
  unsubscribe = async (...details: unknown[]) => void this.calls.push(['unsubscribe', ...details])
}

function createEngine() {
  const fake = new FakeClient()
  // Enough for these tests, because the engine reaches for the SDK's other functions only when its
  // own are called.
  const sdk = { createClient: vi.fn(() => fake), onAutoplayFailed: undefined }
  const engine = createVendorMediaEngine(sdk as unknown as VendorSdk)
  return { fake, sdk, engine, client: engine.createClient({ mode: 'live', codec: 'vp8' }) }
}

describe('the client', () => {
  test('tells what the SDK tells, and the connection of each other person', () => {
    const { fake, client } = createEngine()
    const told: unknown[][] = []
    const names = [
      'connection-state-change',
      'user-left',
      'user-published',
      'remote-network-quality',
      'stream-message',
    ] as const satisfies (keyof MediaClientEvents)[]
    for (const name of names) client.on(name, (...details: unknown[]) => told.push([name, ...details]))
    const [user] = fake.remoteUsers
    fake.tell('connection-state-change', 'DISCONNECTED', 'CONNECTED', 'UID_BANNED')
    fake.tell('user-published', user, 'video')
    // Has to vanish on the way: the expected list holds no entry for it.
    fake.tell('user-published', user, 'datachannel')
    fake.tell('user-left', user, 'BecomeAudience')
    // Nobody here listens to 'network-quality' itself, so only the derived event is told. Its 2
    // and 3 come from `getRemoteNetworkQuality`, not from the two 1s here, and the key '8' must
    // arrive as the number 8.
    fake.tell('network-quality', { uplinkNetworkQuality: 1, downlinkNetworkQuality: 1 })
    fake.tell('stream-message', 9, new Uint8Array([1]))
    expect(told).toEqual([
      ['connection-state-change', 'DISCONNECTED', 'CONNECTED', 'UID_BANNED'],
      ['user-published', user, 'video'],
      ['user-left', user, 'BecomeAudience'],
      ['remote-network-quality', { uid: 8, uplinkNetworkQuality: 2, downlinkNetworkQuality: 3 }],
      ['stream-message', 9, new Uint8Array([1])],
    ])
  })

  test('stops telling whoever has had enough', () => {
    const { fake, client } = createEngine()
    const [staying, leaving] = [vi.fn(), vi.fn()]
    client.on('user-joined', leaving)
    client.on('user-joined', staying)
    client.off('user-joined', leaving)
    fake.tell('user-joined', fake.remoteUsers[0])
    client.removeAllListeners()
    // The second event comes after all listeners are gone, so `staying` remains at one call.
    fake.tell('user-joined', fake.remoteUsers[0])
    expect([staying.mock.calls.length, leaving.mock.calls.length]).toEqual([1, 0])
  })

  test('hands the SDK its own users and tracks, and its errors to those who ask', async () => {
    const { fake, client } = createEngine()
    const track = { trackMediaType: 'video' } as LocalTrack
    // The conflict is recognised on the error that `publish` rejects with, so the client must let
    // the SDK's error through with its `code`.
    fake.failure = Object.assign(new Error('refused'), { code: 'CAN_NOT_PUBLISH_MULTIPLE_VIDEO_TRACKS' })
    const refusal = await client.publish(track).catch((error: unknown) => error)
    expect(isSameTypePublishConflict(refusal)).toBe(true)
    const [user] = client.remoteUsers
    if (user) await client.unsubscribe(user, 'audio')
    expect(fake.calls).toEqual([
      ['publish', track],
      ['unsubscribe', fake.remoteUsers[0], 'audio'],
    ])
    // `toEqual` would accept a copy with the same content; `toBe` proves that the SDK gets back
    // its very own user object.
    expect(fake.calls[1]?.[1]).toBe(fake.remoteUsers[0])
  })
})

test('the hook for silenced sound reaches the SDK', () => {
  const { sdk, engine } = createEngine()
  const hook = vi.fn()
  // The assignment runs the engine's setter. With a plain property the SDK's field would stay
  // undefined and the hook would never be called.
  engine.onAutoplayFailed = hook
  expect(sdk.onAutoplayFailed).toBe(hook)
})

test('effects need an address', async () => {
  // Relies on a test environment without MEDIA_EFFECTS_URL: `loadVendorEffect` then throws before
  // it imports anything.
  await expect(createEngine().engine.loadTouchUp()).rejects.toMatchObject({ code: 'NOT_SUPPORTED' })
})
