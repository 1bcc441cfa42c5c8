/*
 * Runs the real share code and its watchers against a faked room, media session and capture.
 * `openPage` builds such a page, a press takes it through reserve, publish and confirm, and the
 * tests then patch the fakes to play the room's part. They check three results: whether anything
 * is still on air, which stop requests reached the room, and what the person was told.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import type { ShareAnswer } from '@protocol/room/events'
import { createLive, createLiveRecord } from '@/lib/live/Live'
import { collectToasts } from '@/lib/testing/collectToasts'
import { DEFAULT_SESSION } from '@/realtime/engine/session/defaultSession'
import { FakeCapture } from '@/realtime/engine/testing/fakeTracks'
import type { ShareRequest, ShareStopRequest } from '@/realtime/room/client/actions/RoomActions'
import { NO_SCREEN_SHARE } from '@/realtime/room/records/stage/screenShare'
import type { Studio } from '../../state/Studio'
import { followShare } from './followShare'
import { shareOf } from './StudioShare'

type Step = 'reserve' | 'publish' | 'confirm'

/**
 * `presenterId` has to equal the participant id in `entry`, or the watcher takes the slot for
 * somebody else's and ends the share. `startedAt` is the number the tests look for in stop
 * requests.
 */
const OWN_SHARE = { ...NO_SCREEN_SHARE, isSharing: true, presenterId: 'hana', startedAt: 7 }

/**
 * A page whose room agrees to everything. `at` can change the answer to a step, or do something
 * during it.
 */
function openPage(at: Partial<Record<Step, () => Partial<ShareAnswer> | void>> = {}) {
  const picture = new FakeCapture('video')
  const capture = { getTracks: () => [picture], getVideoTracks: () => [picture], getAudioTracks: () => [] }
  vi.stubGlobal('navigator', { userAgent: 'Test', mediaDevices: { getDisplayMedia: async () => capture } })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const toasts = collectToasts()
  const released: ShareStopRequest[] = []
  const room = createLiveRecord({
    screenShareState: NO_SCREEN_SHARE,
    isReconnecting: false,
    isRoomJoinConfirmed: true,
    localScreenShareBlocked: false,
    snapshot: { sessionId: 'demo-1' },
    // Only records the request and leaves `screenShareState` alone, so a test has to clear the
    // stage itself when the room is meant to have acted.
    emitScreenShareStop: async (request: ShareStopRequest) => void released.push(request),
    /** Lost without a connection. */
    emitScreenSharePause: async (isPaused: boolean) =>
      room.get().isRoomJoinConfirmed && room.patch({ screenShareState: { ...OWN_SHARE, isPaused } }),
    async emitScreenShareStart({ reservationId }: ShareRequest): Promise<Partial<ShareAnswer>> {
      // Only the confirming call carries a reservation id, which is how one method serves both
      // steps. A hook that returns nothing leaves the normal answer in place.
      const answer = at[reservationId ? 'confirm' : 'reserve']?.()
      if (answer) return answer
      // The room shows the share before the confirmation returns. Without this, the share would go
      // live while the slot isn't its own, and the watcher would stop it at once.
      if (reservationId) room.patch({ screenShareState: OWN_SHARE })
      return { allowed: true, screenShare: OWN_SHARE, ...(!reservationId && { reservationId: 'slot' }) }
    },
  })
  const media = createLiveRecord(DEFAULT_SESSION)
  media.patch({
    async startScreenShare() {
      // Set before the hook runs, so that a stop during publishing can clear it again.
      media.patch({ screenShareUid: '9' })
      at.publish?.()
      return 9
    },
    stopScreenShare: async () => media.patch({ screenShareUid: null }),
  })
  const session = createLiveRecord<{ breakoutChannel: string | null }>({ breakoutChannel: null })
  // Holds just the parts these tests need. The cast hides the rest from the type checker, so share
  // code that reads another part finds undefined at run time.
  const studio = {
    room,
    media,
    session,
    entry: createLive({ participantId: 'hana', name: 'Hana' }),
    role: createLive({ canPresent: true, canManage: true }),
    leaving: createLive({ at: 'staying' }),
    stageInputs: createLiveRecord({}),
  } as unknown as Studio
  const page = new AbortController()
  followShare(studio, page.signal)
  // The abort closes the share, stops it and removes the key listener from `window`, so no page
  // reaches into the next test.
  onTestFinished(() => page.abort())
  return {
    room,
    session,
    released,
    presses: shareOf(studio).toggleStudioScreenShare,
    freezes: shareOf(studio).toggleFreeze,
    // False only when both the captured track and the published one have ended.
    isOnAir: () => picture.readyState === 'live' || media.get().screenShareUid !== null,
    notices: toasts.titles,
    lastWords: () => toasts.descriptions().at(-1),
  }
}

it.each(['reserve', 'publish', 'confirm'] as const)(
  'a second press during "%s" cancels without a word, and gives the slot back',
  async (step) => {
    const page = openPage({ [step]: () => void page.presses() })
    await page.presses()
    // Exactly one release, although `end` runs twice. During "reserve" the first run has no grant
    // yet and the second gives the slot back; in the later steps the first run does so and the
    // second finds nothing left.
    expect(page.released).toMatchObject([{ reservationId: 'slot', expectedStartedAt: 7 }])
    expect([page.isOnAir(), page.notices()]).toEqual([false, []])
  },
)

it.each([
  ['reserve', 'already_sharing', 'Screen share is busy', []],
  ['confirm', 'timeout', "Couldn't start screen share", [{ reservationId: 'slot' }]],
])('a no at "%s" (%s) is told, and stops no share but the own', async (step, reason, title, released) => {
  const page = openPage({ [step]: () => ({ allowed: false, reason }) })
  await page.presses()
  // A refused reservation holds no slot, so nothing is released. A refused confirmation leaves the
  // earlier reservation in force, and that one goes back by its id.
  expect(page.released).toMatchObject(released)
  expect([page.isOnAir(), page.notices()]).toEqual([false, [title]])
})

it('a live share ends with the right to it, named by the time it started', async () => {
  const page = openPage()
  await page.presses()
  expect(page.isOnAir()).toBe(true)
  page.room.patch({ localScreenShareBlocked: true })
  // Nothing is awaited after the patch: the stop request has to leave in the same turn as the
  // change of rights.
  expect(page.released).toMatchObject([{ reservationId: undefined, expectedStartedAt: 7 }])
  expect([page.isOnAir(), page.notices()]).toEqual([
    false,
    ['Screen share is live', 'Screen sharing is unavailable'],
  ])
})

it('a share ends with the move into a breakout room, and says so', async () => {
  const page = openPage()
  await page.presses()
  // The change of channel ends the share while the room still shows it. When the stage is cleared
  // on the next line there is no own share left, so the first explanation stands.
  page.session.patch({ breakoutChannel: 'demo-breakout-1' })
  page.room.patch({ screenShareState: NO_SCREEN_SHARE })
  expect(page.isOnAir()).toBe(false)
  expect(page.lastWords()).toMatch(/^You are in another room now/)
})

it('a share that was frozen without a line to the room is shown as frozen once the page is back', async () => {
  const page = openPage()
  await page.presses()
  const isShownFrozen = () => page.room.get().screenShareState.isPaused
  await page.freezes()
  expect(isShownFrozen()).toBe(true)
  page.room.patch({ isRoomJoinConfirmed: false })
  // This press lets the picture move again, but the room isn't joined and keeps showing it as
  // frozen. The difference is sent once the join is confirmed.
  await page.freezes()
  expect(isShownFrozen()).toBe(true)
  page.room.patch({ isRoomJoinConfirmed: true })
  expect(isShownFrozen()).toBe(false)
})

// The first case changes the session id from the one noted before the share began; the second
// keeps the id and relies on the flag alone.
it.each([
  { snapshot: { sessionId: 'demo-2' }, screenShareState: NO_SCREEN_SHARE },
  { screenShareState: { ...NO_SCREEN_SHARE, hasEndedForNext: true as const } },
])('a share ends with its session or visit, and says that the next one has begun: %j', async (next) => {
  const page = openPage()
  await page.presses()
  page.room.patch(next)
  expect(page.isOnAir()).toBe(false)
  expect(page.lastWords()).toMatch(/^The next session has begun/)
})

it.each([
  ['another host has ended', [], /^Somebody who also runs this room stopped your share/],
  ['the room has given up while its page was away', [true, false], /^The connection of your share was lost/],
])('a share that %s says so', async (_, reconnecting, words) => {
  const page = openPage()
  await page.presses()
  // Going away and coming back opens a ten-second window in which a lost slot counts as a lost
  // connection. With an empty list the window never opens, so another host is named.
  for (const isReconnecting of reconnecting) page.room.patch({ isReconnecting })
  page.room.patch({ screenShareState: NO_SCREEN_SHARE })
  expect(page.isOnAir()).toBe(false)
  expect(page.lastWords()).toMatch(words)
})

it('a share that ended without a line to the room is ended there once the page is back', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const page = openPage()
  // The room shows a share under this person's id although the page never started one, as after a
  // crash.
  page.room.patch({ isRoomJoinConfirmed: false, screenShareState: OWN_SHARE })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(page.released).toEqual([])
  page.room.patch({ isRoomJoinConfirmed: true })
  // A stop goes out every five seconds while the share is still shown: at 5 and 10 seconds, with
  // the next due at 15.
  await vi.advanceTimersByTimeAsync(11_000)
  expect(page.released).toEqual([{ expectedStartedAt: 7 }, { expectedStartedAt: 7 }])
  // Once the stage is clear the repeating has to end, so another 20 seconds add no request.
  page.room.patch({ screenShareState: NO_SCREEN_SHARE })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(page.released).toHaveLength(2)
})
