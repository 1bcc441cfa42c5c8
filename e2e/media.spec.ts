import type { Browser, BrowserContext, Locator, Page } from '@playwright/test'
import type { MediaLab } from '../src/realtime/media/lab/MediaLab'
import { expect, test as base } from './support/test'

const test = base.extend<{ openBrowser: () => Promise<BrowserContext> }>({
  /** A browser of its own for each person, as in life. */
  openBrowser: async ({ playwright, launchOptions, platform, viewport }, provide) => {
    const browsers: Browser[] = []
    await provide(async () => {
      const browser = await playwright.chromium.launch(launchOptions)
      browsers.push(browser)
      return browser.newContext({ baseURL: platform.origin, viewport })
    })
    await Promise.all(browsers.map((browser) => browser.close()))
  },
})

// Each of these meetings keeps several cores busy: side by side they would only make each other late.
test.describe.configure({ mode: 'default', timeout: 120_000 })
test.use({ viewport: { width: 1024, height: 720 } })
/** For sound and picture, which a busy machine brings late. */
const PATIENTLY = { timeout: 30_000 }

let channels = 0
let channel = ''
test.beforeEach(async ({ platform }) => {
  channels += 1
  channel = `media-${process.pid}-${channels}`
  await platform.call('DELETE', '/local/faults')
})

/** One person at `/__media`. */
class Person {
  readonly page: Page
  readonly uid: number

  private constructor(page: Page, uid: number) {
    this.page = page
    this.uid = uid
  }

  static async join(context: BrowserContext, uid: number, role = 'host') {
    const person = new Person(await context.newPage(), uid)
    await person.page.goto(`/__media?channel=${channel}&uid=${uid}&role=${role}`)
    await person.page.getByRole('button', { name: 'Join', exact: true }).click()
    await person.is('CONNECTED')
    return person
  }

  is = (state: string) => expect(this.page.getByRole('banner').getByRole('status')).toHaveText(state)
  tile = (uid: number): Locator => this.page.getByRole('region', { name: String(uid), exact: true })
  press = (name: string) => this.page.getByRole('button', { name, exact: true }).click()
  flip = (name: string) => this.page.getByRole('switch', { name, exact: true }).click()
  events = () => this.page.getByRole('list', { name: 'Events' })

  /** The picture goes on, and is not merely there. */
  async sees(uid: number) {
    const video = this.tile(uid).locator('video')
    const timeOf = () => video.evaluate((element: HTMLVideoElement) => element.currentTime)
    await expect(video).toBeVisible(PATIENTLY)
    const startedAt = await timeOf()
    await expect.poll(timeOf, PATIENTLY).toBeGreaterThan(startedAt + 0.2)
  }

  async hears(uid: number) {
    const meter = this.tile(uid).getByRole('meter')
    const volume = async () => Number(await meter.getAttribute('aria-valuenow'))
    await expect.poll(volume, PATIENTLY).toBeGreaterThan(20)
  }

  async hearsNothing(uid: number) {
    await expect(this.tile(uid).getByText('No sound')).toBeVisible()
    await expect(this.tile(uid).getByRole('meter')).toHaveAttribute('aria-valuenow', '0')
  }

  /** Width of the picture that arrives, as the statistics have it. */
  async receivedWidth(uid: number): Promise<number> {
    const figures = await this.tile(uid).getByText('fps').textContent()
    return Number(figures?.split(' ', 1)[0])
  }

  /** Colour in the upper left of one's own or somebody else's picture, clear of the fake camera's marks. */
  colour(tile: Locator): Promise<number[]> {
    return tile.locator('video').evaluate((video: HTMLVideoElement) => {
      const canvas = new OffscreenCanvas(100, 100).getContext('2d')
      canvas?.drawImage(video, 0, 0, 100, 100)
      return [...(canvas?.getImageData(15, 30, 1, 1).data ?? [])].slice(0, 3)
    })
  }
}

const ANNA = 1_000_001
const BEN = 1_000_002
const CARL = 1_000_003

test('three people see and hear each other, and notice who mutes, leaves the air and goes', async ({
  openBrowser,
}) => {
  const anna = await Person.join(await openBrowser(), ANNA)
  const ben = await Person.join(await openBrowser(), BEN)
  const carl = await Person.join(await openBrowser(), CARL, 'audience')
  for (const [viewer, seen] of [
    [anna, BEN],
    [ben, ANNA],
    [carl, ANNA],
    [carl, BEN],
  ] as const) {
    await viewer.sees(seen)
    await viewer.hears(seen)
  }
  await expect(anna.tile(CARL)).toBeHidden()
  await expect(carl.events()).toContainText(`first-frame-decoded ${ANNA}`)

  await anna.flip('Microphone')
  await Promise.all([ben.hearsNothing(ANNA), carl.hearsNothing(ANNA)])
  await expect(ben.events()).toContainText(`user-info-updated ${ANNA} mute-audio`)
  await anna.flip('Microphone')
  await ben.hears(ANNA)

  await anna.flip('Camera published')
  await expect(ben.tile(ANNA).locator('video')).toBeHidden()
  await ben.hears(ANNA)
  await anna.flip('Camera published')
  await ben.sees(ANNA)

  await anna.press('Leave')
  await expect(ben.tile(ANNA)).toBeHidden()
  await expect(ben.events()).toContainText(`user-left ${ANNA} Quit`)
})

test('somebody comes from the audience onto the stage and goes back', async ({ context }) => {
  const anna = await Person.join(context, ANNA)
  const ben = await Person.join(context, BEN, 'audience')
  await ben.sees(ANNA)
  await ben.press('Go on stage')
  await anna.sees(BEN)
  await anna.hears(BEN)
  await ben.press('Join the audience')
  await expect(anna.tile(BEN)).toBeHidden()
  await expect(anna.events()).toContainText(`user-left ${BEN} BecomeAudience`)
  await ben.sees(ANNA)
})

test('the small stream is small, and the full one comes back', async ({ context }) => {
  const anna = await Person.join(context, ANNA)
  const ben = await Person.join(context, BEN)
  const carl = await Person.join(context, CARL)
  await ben.sees(ANNA)
  const smallStream = ben.tile(ANNA).getByRole('switch', { name: 'Small stream' })
  await smallStream.click()
  await expect.poll(() => ben.receivedWidth(ANNA)).toBe(320)
  await carl.sees(ANNA)
  await expect.poll(() => carl.receivedWidth(ANNA)).toBeGreaterThan(320)
  await smallStream.click()
  await expect.poll(() => ben.receivedWidth(ANNA)).toBeGreaterThan(320)
  await anna.sees(BEN)
})

test('a shared screen is somebody of its own', async ({ context }) => {
  const anna = await Person.join(context, ANNA)
  const ben = await Person.join(context, BEN)
  await anna.flip('Shared screen')
  const share = ben.page.getByRole('region', { name: /^999\d{6}$/ })
  await expect(share.locator('video')).toBeVisible()
  await ben.sees(ANNA)
  await anna.flip('Shared screen')
  await expect(share).toBeHidden()
  await ben.sees(ANNA)
})

test('a cut link stops media both ways; both sides recover when it is back in time', async ({
  context,
  platform,
}) => {
  const anna = await Person.join(context, ANNA)
  const ben = await Person.join(context, BEN)
  await ben.sees(ANNA)
  await platform.call('POST', '/local/faults', { switch: 'media.cut', channel, uid: ANNA, seconds: 3 })
  await anna.is('RECONNECTING')
  await ben.is('CONNECTED')
  await expect(ben.events()).toContainText(`media-reconnect-start ${ANNA}`)
  await anna.is('CONNECTED')
  for (const [viewer, seen] of [
    [anna, BEN],
    [ben, ANNA],
  ] as const) {
    await viewer.sees(seen)
    await viewer.hears(seen)
  }
  await expect(ben.events()).not.toContainText('user-left')
})

test('whoever stays away is gone for the others, and has to join again', async ({ context, platform }) => {
  const anna = await Person.join(context, ANNA)
  const ben = await Person.join(context, BEN)
  await ben.sees(ANNA)
  await platform.call('POST', '/local/faults', { switch: 'media.cut', channel, uid: ANNA, seconds: 60 })
  await anna.is('RECONNECTING')
  await expect(ben.tile(ANNA)).toBeHidden({ timeout: 15_000 })
  await expect(ben.events()).toContainText(`user-left ${ANNA} ServerTimeOut`)
  await expect(anna.events()).toContainText('DISCONNECTED RECONNECTING NETWORK_ERROR', { timeout: 10_000 })
})

test('a token that is renewed in time is not noticed; one that is not ends the call', async ({
  context,
  platform,
}) => {
  const anna = await Person.join(context, ANNA)
  const ben = await Person.join(context, BEN)
  const fault = (body: object) => platform.call('POST', '/local/faults', { channel, ...body })
  await fault({ switch: 'media.renewToken', uid: BEN, code: 'NETWORK_ERROR' })
  await fault({ switch: 'media.tokenLife', seconds: 2, times: 1 })
  await ben.is('DISCONNECTED')
  await expect(ben.events()).toContainText('token-privilege-did-expire')
  await expect(ben.events()).toContainText('TOKEN_EXPIRE')
  await anna.is('CONNECTED')
  await expect(anna.events()).toContainText('token-privilege-will-expire')
})

test('the same uid on a second page pushes out the first', async ({ context }) => {
  const first = await Person.join(context, ANNA)
  const second = await Person.join(context, ANNA)
  await expect(first.events()).toContainText('DISCONNECTED CONNECTED UID_BANNED')
  await second.is('CONNECTED')
})

test('effects change what others get', async ({ context }) => {
  const anna = await Person.join(context, ANNA)
  const ben = await Person.join(context, BEN)
  await ben.sees(ANNA)
  const brightness = async () => Math.max(...(await ben.colour(ben.tile(ANNA))))
  const plain = await brightness()

  await anna.flip('Touch-up')
  await expect.poll(brightness).toBeGreaterThan(plain + 8)
  await anna.flip('Background')
  // Slate, where the fake camera is green.
  await expect
    .poll(async () => {
      const [red = 0, green = 0, blue = 0] = await ben.colour(ben.tile(ANNA))
      return blue > green && green > red
    })
    .toBe(true)
  await anna.flip('Touch-up')
  await anna.flip('Background')
  await expect.poll(async () => Math.abs((await brightness()) - plain)).toBeLessThan(8)

  await anna.flip('Noise suppression')
  await ben.hears(ANNA)
  await ben.sees(ANNA)
})

test('publishing and devices keep their rules', async ({ context, platform }) => {
  const anna = await Person.join(context, ANNA)
  const ben = await Person.join(context, BEN)
  await ben.hears(ANNA)
  const outcomes = await anna.page.evaluate(async () => {
    const { client, engine, get } = (window as unknown as { mediaLab: MediaLab }).mediaLab
    const { camera, microphone } = get()
    if (!client || !engine || !camera || !microphone) throw new Error('Nobody has joined.')
    const codeOf = async (work: Promise<unknown>) =>
      work.then(
        () => 'ok',
        (error: unknown) => (error as { code?: string }).code,
      )
    const silence = new AudioContext().createMediaStreamDestination().stream.getAudioTracks()[0]
    if (!silence) throw new Error('No silence.')
    const quiet = engine.createCustomAudioTrack({ mediaStreamTrack: silence })
    const raw = await engine.createMicrophoneAudioTrack({ bypassWebAudio: true })
    const second = await engine.createCameraVideoTrack()
    let ended = 0
    second.on('track-ended', () => (ended += 1))
    second.getMediaStreamTrack().dispatchEvent(new Event('ended'))
    second.close()
    return {
      again: await codeOf(client.publish(camera)),
      secondCamera: await codeOf(client.publish(await engine.createCameraVideoTrack())),
      rawBesideMicrophone: await codeOf(client.publish(raw)),
      silenceWithCamera: await codeOf(client.publish([quiet, await engine.createCameraVideoTrack()])),
      leftOver: client.pendingLocalTracks?.length,
      silenceBesideMicrophone: await codeOf(client.publish(quiet)),
      closed: await codeOf(client.publish(second)),
      ended,
      published: client.localTracks.length,
    }
  })
  expect(outcomes).toEqual({
    again: 'TRACK_ALREADY_PUBLISHED',
    secondCamera: 'MULTIPLE_VIDEO_TRACKS',
    rawBesideMicrophone: 'MULTIPLE_AUDIO_TRACKS',
    silenceWithCamera: 'MULTIPLE_VIDEO_TRACKS',
    leftOver: 0,
    silenceBesideMicrophone: 'ok',
    closed: 'INVALID_TRACK',
    ended: 1,
    published: 3,
  })
  await ben.hears(ANNA)

  await platform.call('POST', '/local/faults', { switch: 'media.unpublish', channel, never: true })
  const isStillPublished = await anna.page.evaluate(async () => {
    const { client, get } = (window as unknown as { mediaLab: MediaLab }).mediaLab
    const { camera } = get()
    if (!client || !camera) throw new Error('Nobody has joined.')
    await Promise.race([client.unpublish(camera), new Promise((resolve) => setTimeout(resolve, 300))])
    return client.localTracks.includes(camera)
  })
  expect(isStillPublished).toBe(true)
})

test('a camera that is switched off lets go of its device, and comes back as a new capture', async ({
  context,
}) => {
  const anna = await Person.join(context, ANNA)
  const ben = await Person.join(context, BEN)
  await ben.sees(ANNA)
  const switchCamera = (isOn: boolean) =>
    anna.page.evaluate(async (enabled) => {
      const { camera } = (window as unknown as { mediaLab: MediaLab }).mediaLab.get()
      const before = camera?.getMediaStreamTrack()
      await camera?.setEnabled(enabled)
      return before?.readyState
    }, isOn)
  expect(await switchCamera(false)).toBe('ended')
  await expect(ben.tile(ANNA).locator('video')).toBeHidden()
  await expect(ben.events()).toContainText(`user-info-updated ${ANNA} disable-local-video`)
  await switchCamera(true)
  await ben.sees(ANNA)
})

test('the figures stand still when nothing arrives, though everybody believes that it does', async ({
  context,
  platform,
}) => {
  await Person.join(context, ANNA)
  const ben = await Person.join(context, BEN)
  await ben.sees(ANNA)
  const received = () =>
    ben.page.evaluate((uid) => {
      const { client } = (window as unknown as { mediaLab: MediaLab }).mediaLab
      const sound = client?.getRemoteAudioStats()[uid]?.receiveBytes ?? 0
      const picture = client?.getRemoteVideoStats()[uid]?.receiveBytes ?? 0
      return { sound, picture }
    }, ANNA)
  /** How much more there is two measurements later. */
  const growth = async () => {
    const before = await received()
    await ben.page.waitForTimeout(2_500)
    const after = await received()
    return { sound: after.sound - before.sound, picture: after.picture - before.picture }
  }
  await expect.poll(async () => (await received()).picture).toBeGreaterThan(0)
  const flowing = await growth()
  expect(Math.min(flowing.sound, flowing.picture)).toBeGreaterThan(0)

  const held = { switch: 'media.holdBack', channel, uid: ANNA }
  await platform.call('POST', '/local/faults', [
    { ...held, media: 'audio' },
    { ...held, media: 'video' },
  ])
  await expect.poll(growth).toEqual({ sound: 0, picture: 0 })
  await expect(ben.tile(ANNA).getByText('No sound')).toBeHidden()
  await platform.call('DELETE', '/local/faults')
  await ben.hears(ANNA)
  await ben.sees(ANNA)
})

test('a chain of effects gives a new live picture at each switch, and none when an effect is stuck', async ({
  context,
  platform,
}) => {
  const anna = await Person.join(context, ANNA)
  await expect(anna.page.getByRole('switch', { name: 'Camera', exact: true })).toBeVisible(PATIENTLY)
  const tryChain = () =>
    anna.page.evaluate(async () => {
      const { engine, get } = (window as unknown as { mediaLab: MediaLab }).mediaLab
      const { camera } = get()
      if (!engine || !camera) throw new Error('Nobody has joined.')
      const touchUp = (await engine.loadTouchUp()).createProcessor()
      const background = (await engine.loadVirtualBackground()).createProcessor()
      camera.unpipe()
      camera.pipe(touchUp).pipe(background).pipe(camera.processorDestination)
      const isAliveWhileOff = (await background.getProcessedTrack())?.readyState === 'live'
      const seen = [camera.getMediaStreamTrack()]
      for (const change of [
        () => background.enable(),
        () => touchUp.enable(),
        () => touchUp.disable(),
        () => background.disable(),
      ]) {
        await change()
        seen.push(camera.getMediaStreamTrack())
      }
      await background.enable()
      const hasPictures = await engine.checkVideoTrackIsActive?.(camera, 1_500)
      await background.release()
      camera.unpipe()
      camera.pipe(camera.processorDestination)
      const isNewEachTime = seen.every((track, index) => index === 0 || track !== seen[index - 1])
      return { isAliveWhileOff, isNewEachTime, hasPictures }
    })
  expect(await tryChain()).toEqual({ isAliveWhileOff: true, isNewEachTime: true, hasPictures: true })
  await platform.call('POST', '/local/faults', {
    switch: 'media.effect',
    effect: 'background',
    problem: 'no-frames',
  })
  expect(await tryChain()).toEqual({ isAliveWhileOff: true, isNewEachTime: true, hasPictures: false })
})

test('what the network and its services say reaches the page', async ({ context, platform }) => {
  const anna = await Person.join(context, ANNA)
  await platform.call('POST', '/local/faults', [
    { switch: 'media.message', channel, uid: 999_001, text: 'Good morning' },
    { switch: 'media.exception', channel, uid: ANNA, code: 1001 },
    { switch: 'media.fallback', channel, uid: ANNA, of: BEN, change: 'fallback' },
  ])
  for (const news of [
    'stream-message 999001 Good morning',
    `exception ${ANNA}`,
    `stream-fallback ${BEN} fallback`,
  ])
    await expect(anna.events()).toContainText(news)
})
