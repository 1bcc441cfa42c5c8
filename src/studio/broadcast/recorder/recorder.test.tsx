/*
 * Checks which cameras the recorder receives in full size, and when the page reports itself ready.
 * The readiness tests run on fake timers against a fake API, so minutes of polling and retries
 * pass at once.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { logger } from '@/lib/logging/logger'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { createTestStudio } from '../../testing/createTestStudio'
import { markRecorderReady } from './reportRecorderReady'
import { selectHighQuality } from './selectHighQuality'

afterEach(() => vi.useRealTimers())

/**
 * A remote camera that is switched on, the base for the tiles below.
 */
const camera = { isLocal: false, isScreenShare: false, isCameraOn: true, isActive: true }
/**
 * Eight tiles with the uids 1 to 8, where 8 is the owner, so each expected string below reads as a
 * list of uids in order of importance.
 */
const TILES = Array.from('12345678', (rawUid) => ({
  ...camera,
  rawUid,
  role: rawUid === '8' ? 'owner' : null,
}))

// Uid 3 is the speaker. Webinar has room for one and adds the owner: 3, 8. Focus takes four: the
// featured 7, the speaker 3, then 1 and 2. Interview with 6 pinned takes 6, then two extras: 3 and
// 1.
it.each([
  [{ layout: 'gallery' }, '31245678'],
  [{ layout: 'webinar' }, '38'],
  [{ layout: 'focus', featuredUid: '7' }, '7312'],
  [{ layout: 'interview', pinnedUids: ['6'] }, '631'],
])('receives in full size for %o', (facts, uids) => {
  const stage = { tiles: TILES, pinnedUids: [], featuredUid: null, speakerUids: ['3'], ...facts }
  expect(selectHighQuality(stage).highUids.join('')).toBe(uids)
})

// Eleven reports are the first attempt and ten retries. An empty stage never settles, so each
// attempt waits the full 8 s, and each retry 3 s more: 8 + 10 * 11 = 118 s, within the time
// advanced below.
it.each([
  [[refusal(500), { released: false }, { released: true }], 3],
  [[], 11],
])('reports an empty stage as ready, until it is released or gives up (%#)', async (answers, reports) => {
  vi.useFakeTimers()
  vi.spyOn(logger, 'warn').mockImplementation(() => {})
  const sent = fakeApi({ 'POST /recording/ready': () => answers[sent.length - 1] ?? {} })
  void markRecorderReady(createTestStudio().studio, 'joined', new AbortController().signal)
  await vi.advanceTimersByTimeAsync(7_900)
  expect(sent).toEqual([])
  await vi.advanceTimersByTimeAsync(120_000)
  expect(sent).toHaveLength(reports)
})

it('begins once voices and pictures have come, and not with the first name', async () => {
  vi.useFakeTimers()
  const sent = fakeApi({ 'POST /recording/ready': () => ({ released: true }) })
  const { studio, media } = createTestStudio()
  const [june, theo] = [
    { uid: 1, hasAudio: false, hasVideo: false, audioTrack: null, videoTrack: null },
    { uid: 2, hasAudio: true, hasVideo: false, audioTrack: null, videoTrack: null },
  ]
  // An empty object will do, because the count of arrived media only asks whether a track is
  // there.
  const voice = {} as never
  media.patch({ remoteUsers: [june] })
  void markRecorderReady(studio, 'joined', new AbortController().signal)
  await vi.advanceTimersByTimeAsync(300)
  // Audio is now announced but no track has come, so the count is null and the settling time
  // starts over.
  media.patch({ remoteUsers: [{ ...june, hasAudio: true }, theo] })
  await vi.advanceTimersByTimeAsync(2_000)
  media.patch({ remoteUsers: [{ ...june, hasAudio: true, audioTrack: voice }, theo] })
  await vi.advanceTimersByTimeAsync(500)
  media.patch({
    remoteUsers: [
      { ...june, hasAudio: true, audioTrack: voice },
      { ...theo, audioTrack: voice },
    ],
  })
  // The second voice raised the count from 1 to 2, which reset the settling time. After 500 ms
  // only 400 ms have built up, as the first poll merely notices the change; the 800 ms are full
  // after 900 ms.
  await vi.advanceTimersByTimeAsync(500)
  expect(sent).toEqual([])
  await vi.advanceTimersByTimeAsync(600)
  expect(sent).toHaveLength(1)
})
