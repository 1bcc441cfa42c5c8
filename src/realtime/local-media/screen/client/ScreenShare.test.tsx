/*
 * Runs the screen share through a test session with fake tracks, clients and network, and checks
 * what is captured, joined, sent and reported. join sets up a page with a capture ready to share,
 * and sharing goes on until the share is published. Tests then cause an event, let time pass with
 * page.waits and compare the session's facts. Those waits are chosen to fall before or after the
 * deadlines in the code, so changing a timing constant can break a test.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { screenShareUidFor } from '@protocol/mediaUids'
import type { RealtimeSessionOptions } from '@/realtime/engine/session/RealtimeSessionOptions'
import { createFakeLocalTrack, FakeCapture } from '@/realtime/engine/testing/fakeTracks'
import { OWN_UID, startTestSession } from '@/realtime/engine/testing/startTestSession'
import { loadMediaEngine } from '@/realtime/media/loadMediaEngine'
import type { LocalVideoTrack } from '@/realtime/media/tracks'
import type { ShareOptions } from './shareTracks'

/**
 * The share sends under a uid derived from the person's own, so tests can tell the two clients
 * apart.
 */
const SHARE_UID = screenShareUidFor(OWN_UID)

beforeEach(() => {
  // Many of these tests provoke failures that get logged; the mocks keep the output readable.
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})

/**
 * Gives a promise that the test settles when it likes. The executor runs at once, so the real
 * resolve is in place before the function returns.
 */
function later<Value>() {
  let resolve = (_value: Value) => {}
  const promise = new Promise<Value>((settle) => (resolve = settle))
  return { promise, resolve }
}

/**
 * Stopping a track from code fires no ended event in a browser, so the event is dispatched by hand
 * to play a capture that ends by itself.
 */
function end(capture: FakeCapture) {
  capture.stop()
  capture.dispatchEvent(new Event('ended'))
}

/**
 * Given options override the defaults, which are a live session and a token callback that
 * succeeds.
 */
async function join(options: Partial<RealtimeSessionOptions> = {}) {
  const fetchToken = vi.fn<() => Promise<string | null>>(async () => 'share-token')
  const page = startTestSession({ mode: 'live', onTokenExpiring: fetchToken, ...options })
  await page.waits()
  const [picture, sound] = [new FakeCapture('video'), new FakeCapture('audio')]
  const capture = { getTracks: () => [picture, sound] } as unknown as MediaStream
  return {
    ...page,
    fetchToken,
    picture,
    sound,
    // Lists the kinds still being captured; an empty list means that the share let go of both.
    captured: () =>
      [picture, sound].filter(({ readyState }) => readyState === 'live').map(({ kind }) => kind),
    // The outcome is wrapped in an object, because an async function would otherwise wait for the
    // promise it returns, and a start that hangs would block the test. A failure becomes the value
    // of the outcome.
    async shares(how?: ShareOptions) {
      const outcome = page
        .session()
        .startScreenShare(capture, how)
        .catch((error: unknown) => error)
      await page.waits()
      return { outcome }
    },
  }
}

async function sharing() {
  const page = await join()
  expect(await (await page.shares()).outcome).toBe(SHARE_UID)
  return page
}

describe('starting and stopping', () => {
  it('sends picture and sound through a client of its own, once', async () => {
    const page = await sharing()
    // A second start during a share is refused with undefined, not with an error.
    expect(await (await page.shares()).outcome).toBeUndefined()
    expect(page.clients.map(({ uid }) => uid)).toEqual([OWN_UID, SHARE_UID])
    expect(page.sends()).toEqual(['audio', 'video'])
    expect(page.session()).toMatchObject({ isScreenSharing: true, hasSharedAudio: true })
  })

  it('never sends the picture of a share of sound alone, and stops capturing it', async () => {
    const page = await join()
    await page.shares({ audioOnly: true })
    expect(page.sends()).toEqual(['audio'])
    await page.session().stopScreenShare()
    expect(page.captured()).toEqual([])
    // Shows that the stop also took the share's client out of the channel.
    expect(page.client().connectionState).toBe('DISCONNECTED')
  })

  // When the sound ends alone, the picture goes on and the counter rises to 1. When the picture
  // ends right after it, the whole share stops and the pending sound check is dropped, so the
  // counter stays 0.
  it.each([
    [
      'the sound alone',
      ['sound'],
      { isScreenSharing: true, hasSharedAudio: false, sharedAudioEndedSignal: 1 },
    ],
    ['the whole capture', ['sound', 'picture'], { isScreenSharing: false, sharedAudioEndedSignal: 0 }],
  ] as const)('follows the end of %s', async (_, ended, facts) => {
    const page = await sharing()
    for (const name of ended) end(page[name])
    await page.waits(1_000)
    expect(page.session()).toMatchObject(facts)
  })

  it('fails at the deadline and lets go of the capture, and a late token joins nobody', async () => {
    const page = await join()
    const token = later<string>()
    page.fetchToken.mockReturnValueOnce(token.promise)
    const { outcome } = await page.shares()
    // Long enough to pass the start deadline while the token is still pending.
    await page.waits(25_000)
    expect(await outcome).toBeInstanceOf(Error)
    token.resolve('late')
    await page.waits()
    expect(page.captured()).toEqual([])
    // The one join is the person's own client; the late token found the share aborted and led to
    // no second one.
    expect(page.calls('join')).toHaveLength(1)
  })

  it('keeps a newer share when a start that was given up fails at last', async () => {
    const page = await join()
    const picker = later<LocalVideoTrack>()
    const media = await vi.mocked(loadMediaEngine).mock.results.at(-1)?.value
    // Replaces the picker with one that answers when the test says so.
    media.createScreenVideoTrack = () => picker.promise
    void page.session().startScreenShare()
    // Passes the cap on a hanging start, so the next start may push the first one aside.
    await page.waits(60_000)
    await page.shares()
    const late = new FakeCapture('video')
    picker.resolve(createFakeLocalTrack(late) as unknown as LocalVideoTrack)
    await page.waits()
    // The late answer of the picker must be closed, or the screen would stay captured with no
    // share using it.
    expect(late.readyState).toBe('ended')
    expect(page.session().isScreenSharing).toBe(true)
    expect(page.sends()).toEqual(['audio', 'video'])
  })

  it('takes share, microphone and camera off the air for an audience, also when the role is refused', async () => {
    const page = await sharing()
    // The first client is the person's own; its first role change fails, and the last assertion
    // expects a second try.
    const setRole = vi
      .spyOn(page.clients[0] ?? page.client(), 'setClientRole')
      .mockRejectedValueOnce(new Error('No.'))
    await page.isTold({ role: 'audience' })
    expect(page.captured()).toEqual([])
    expect(page.openDevices()).toBe(0)
    await page.waits(10_000)
    expect(setRole.mock.calls).toEqual([['audience'], ['audience']])
  })
})

describe('staying in the channel', () => {
  // Null answers count as failed tries. After two of them a later renewal succeeds; after four the
  // renewals are used up and a rejoin restores the share.
  it.each([
    [2, 1, 0],
    [4, 0, 1],
  ])('after %i failed renewals: %i renewal, %i rejoin', async (failures, renewals, rejoins) => {
    const page = await sharing()
    for (let count = 0; count < failures; count++) page.fetchToken.mockResolvedValueOnce(null)
    page.client().events.tell('token-privilege-will-expire')
    await page.waits(12_000)
    expect(page.calls('renewToken')).toHaveLength(renewals)
    expect(page.session().screenShareRecoveredSignal).toBe(rejoins)
    expect(page.sends()).toEqual(['audio', 'video'])
  })

  // The watchdog lies between the two durations: 5 seconds pass without a rejoin, 22 seconds lead
  // to one.
  it.each([
    [5_000, 0],
    [22_000, 1],
  ])('after reconnecting for %i ms: %i rejoin', async (ms, rejoins) => {
    const page = await sharing()
    page.client().moveTo('RECONNECTING')
    // Plays a client that lost its published tracks, so even the short case has to publish them
    // again.
    page.client().localTracks = []
    expect(page.session().screenShareReconnecting).toBe(true)
    await page.waits(ms)
    page.client().moveTo('CONNECTED')
    await page.waits(30_000)
    expect(page.session()).toMatchObject({
      screenShareReconnecting: false,
      screenShareRecoveredSignal: rejoins,
    })
    expect(page.sends()).toEqual(['audio', 'video'])
  })

  it.each([
    ['join', 'DISCONNECTED'],
    ['publish', 'DISCONNECTED'],
    ['leave', 'RECONNECTING'],
  ] as const)('goes on with a fresh client when the %s of a rejoin hangs', async (call, state) => {
    const page = await sharing()
    page.network.faults[call] = 'hangs'
    page.client().moveTo(state, 'NETWORK_ERROR')
    await page.waits(5_000)
    // A join or publish works again after the first hang, while a hanging leave lasts to the end
    // and must not hold up recovery.
    if (call !== 'leave') page.network.faults[call] = undefined
    await page.waits(30_000)
    // The person's own client, the share's first client and its replacement.
    expect(page.clients).toHaveLength(3)
    expect(page.session()).toMatchObject({ screenShareReconnecting: false, screenShareRecoveredSignal: 1 })
    expect(page.sends()).toEqual(['audio', 'video'])
  })

  it('does not come back after a stop', async () => {
    const page = await sharing()
    page.client().moveTo('DISCONNECTED', 'NETWORK_ERROR')
    await page.session().stopScreenShare()
    await page.waits(60_000)
    // One join for the person and one for the first share, so the rejoin that was waiting never
    // happened.
    expect(page.calls('join')).toHaveLength(2)
    // A stop on purpose is not reported as a lost share.
    expect(page.session()).toMatchObject({ screenShareReconnecting: false, screenShareEndedSignal: 0 })
  })
})
