import { randomUUID } from 'node:crypto'
import type { JSHandle, Page } from '@playwright/test'
import type { ClientRole, MediaClient } from '../../src/realtime/media/MediaClient'
import type { MediaEngine } from '../../src/realtime/media/MediaEngine'
import type { LocalAudioTrack, LocalVideoTrack } from '../../src/realtime/media/tracks'
import { expect, test as base } from './test'

/** For sound and picture, which arrive late on a busy machine. */
export const PATIENTLY = { timeout: 30_000 }

export const ANNA = 1_000_001
export const BEN = 1_000_002
export const CARL = 1_000_003

interface MediaPeer {
  appId: string
  token: string
  channel: string
  uid: number
  role: ClientRole
}

/**
 * What a peer stores in its page. The devices of an audience member are open, but not published.
 */
interface Holdings {
  engine: MediaEngine
  client: MediaClient
  microphone: LocalAudioTrack
  camera: LocalVideoTrack
  /** One line for each event of the client. */
  events: string[]
}

/** Runs in the page: joins, sends unless it is audience, and plays whatever the others send. */
async function enterChannel({ appId, token, channel, uid, role }: MediaPeer): Promise<Holdings> {
  const page = window as unknown as {
    loadMediaEngine: (credentials: { appId: string }) => Promise<MediaEngine>
  }
  const engine = await page.loadMediaEngine({ appId })
  const client = engine.createClient({ mode: 'live', codec: 'vp8' })
  const events: string[] = []
  const tell = (...words: unknown[]) => events.push(words.join(' '))
  client.on('connection-state-change', tell)
  client.on('user-left', (user, reason) => tell('user-left', user.uid, reason))
  client.on('exception', (exception) => tell('exception', exception.uid))
  client.on('stream-message', (from, bytes) => tell('stream-message', from, new TextDecoder().decode(bytes)))
  for (const name of [
    'user-info-updated',
    'stream-fallback',
    'media-reconnect-start',
    'token-privilege-will-expire',
    'token-privilege-did-expire',
  ] as const)
    client.on(name, (...details: unknown[]) => tell(name, ...details))
  client.on('user-published', async (user, type) => {
    // Subscribing fails if the sender leaves meanwhile.
    await client.subscribe(user, type).catch((error: unknown) => tell('subscribe-failed', type, error))
    if (type === 'audio') return user.audioTrack?.play()
    document.getElementById(`peer-${user.uid}`)?.remove()
    const box = Object.assign(document.createElement('div'), { id: `peer-${user.uid}` })
    box.style.cssText = 'width: 320px; height: 180px'
    document.body.prepend(box)
    user.videoTrack?.on('first-frame-decoded', () => tell('first-frame-decoded', user.uid))
    user.videoTrack?.play(box)
  })
  const [microphone, camera] = await Promise.all([
    engine.createMicrophoneAudioTrack(),
    engine.createCameraVideoTrack({ encoderConfig: { width: 1280, height: 720 } }),
  ])
  await client.setClientRole(role)
  await client.join(appId, channel, token, uid)
  await client.enableDualStream()
  client.setLowStreamParameter({ width: 320, height: 180 })
  if (role === 'host') await client.publish([microphone, camera])
  return { engine, client, microphone, camera, events }
}

/** A bare client of the media network, in a page of its own. */
export class Peer {
  readonly page: Page
  /** Runs a function in the page, with what the peer holds. */
  readonly does: JSHandle<Holdings>['evaluate']

  constructor(page: Page, holdings: JSHandle<Holdings>) {
    this.page = page
    this.does = holdings.evaluate.bind(holdings)
  }

  events = () => this.does(({ events }) => events.join('\n'))
  isTold = (news: string) => expect.poll(this.events, PATIENTLY).toContain(news)
  is = (state: string) =>
    expect.poll(() => this.does(({ client }) => client.connectionState), PATIENTLY).toBe(state)
  video = (uid: number) => this.page.locator(`#peer-${uid} video`)

  /** What the client knows of somebody; null when they are not in the channel. */
  knows = (uid: number) =>
    this.does(({ client }, other) => {
      const user = client.remoteUsers.find((remote) => remote.uid === other)
      return user
        ? { hasAudio: user.hasAudio, hasVideo: user.hasVideo, level: user.audioTrack?.getVolumeLevel() ?? 0 }
        : null
    }, uid)

  /** Checks that the picture moves. */
  async sees(uid: number) {
    const timeOf = () => this.video(uid).evaluate((video: HTMLVideoElement) => video.currentTime)
    await expect(this.video(uid)).toBeVisible(PATIENTLY)
    const startedAt = await timeOf()
    await expect.poll(timeOf, PATIENTLY).toBeGreaterThan(startedAt + 0.2)
  }

  /** The fake microphone only beeps, so it takes many tries to catch a sound. */
  hears = (uid: number) =>
    expect
      .poll(async () => (await this.knows(uid))?.level ?? 0, { ...PATIENTLY, intervals: [50] })
      .toBeGreaterThan(0.2)

  receivedWidth = (uid: number) =>
    this.does(({ client }, other) => client.getRemoteVideoStats()[other]?.receiveResolutionWidth ?? 0, uid)

  /** Color in the upper left of somebody's picture, clear of the fake camera's marks. */
  color = (uid: number): Promise<number[]> =>
    this.video(uid).evaluate((video: HTMLVideoElement) => {
      const canvas = new OffscreenCanvas(100, 100).getContext('2d')
      canvas?.drawImage(video, 0, 0, 100, 100)
      return [...(canvas?.getImageData(15, 30, 1, 1).data ?? [])].slice(0, 3)
    })
}

interface NetworkTools {
  /** Not `channel`: that is an option of the test runner, and would be shared by all tests of a worker. */
  mediaChannel: string
  /** The credentials of a client in the test's channel. */
  credentials: (uid: number, role?: ClientRole) => Promise<MediaPeer>
  join: (uid: number, role?: ClientRole) => Promise<Peer>
}

/** Tests of the media network by itself, without a room around it. */
export const test = base.extend<NetworkTools>({
  mediaChannel: async ({ platform }, provide) => {
    await platform.call('DELETE', '/local/faults')
    await provide(`media-${randomUUID()}`)
  },
  credentials: ({ platform, mediaChannel: channel }, provide) =>
    provide(async (uid, role = 'host') => {
      const client = { channel, uid, role }
      const { appId, token } = await platform.call<MediaPeer>('POST', '/local/media-token', client)
      return { ...client, appId, token }
    }),
  join: ({ person, credentials }, provide) =>
    provide(async (uid, role) => {
      const { page } = await person(String(uid))
      await page.goto('/Login')
      await page.waitForFunction(() => 'loadMediaEngine' in window)
      return new Peer(page, await page.evaluateHandle(enterChannel, await credentials(uid, role)))
    }),
})
