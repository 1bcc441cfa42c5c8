/*
 * Checks publishing, muting, error texts and time limits against fake clients and tracks, on a
 * fake clock. A test starts the work, lets `outcomeOf` run the timers, and then compares the
 * answer or error with the state left in the fakes. Some tests act between start and finish, to
 * bring about a race or a late answer.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { logger } from '@/lib/logging/logger'
import { publishQueued } from '@/realtime/engine/queue/publishQueue'
import type { LocalTrack } from '@/realtime/media/tracks'
import { markCameraTrack } from '../camera/cameraMarks'
import { createFakeClient, createFakeTrack, hang } from '../testing/fakeDevices'
import { isJoinTimeout, joinWithTimeout } from './boundedCalls'
import { startCaptureWithTimeout } from './boundedCapture'
import { describeDeviceError } from './deviceErrors'
import { publishWithConfirmation } from './publishWithConfirmation'
import { isMuteStalled, setTrackMutedSafely } from './setTrackMutedSafely'

beforeEach(() => {
  // Also replaces `Date`, so deadlines worked out from `Date.now()` advance together with the
  // timers, and waits of many seconds take no real time.
  vi.useFakeTimers()
  vi.spyOn(logger, 'warn').mockImplementation(() => {})
})
afterEach(() => void vi.useRealTimers())

/** The work's answer or error, once all its waits have passed. */
async function outcomeOf(work: Promise<unknown>) {
  // The handler is attached before the clock moves. Otherwise a rejection during the timers would
  // count as unhandled and fail the run.
  const outcome = work.catch((error: unknown) => error)
  await vi.runAllTimersAsync()
  return outcome
}

describe('publishing with confirmation', () => {
  it('does not take a publish that the queue skipped for a published one', async () => {
    const client = createFakeClient()
    const microphone = createFakeTrack('audio')
    const onTrackConfirmed = vi.fn((track: LocalTrack) => expect(client.localTracks).toContain(track))
    // Applies to one call, and the video below takes it. The microphone's later attempts then meet
    // a `publish` that works.
    client.publish.mockImplementationOnce(hang)
    const publishing = publishWithConfirmation(client, microphone, { onTrackConfirmed })
    // Another call slips into the queue after it was found idle, and never ends.
    void publishQueued(client, createFakeTrack('video'))
    // `undefined` means that the publish ended without an error, as `outcomeOf` would hand back
    // the error itself.
    expect(await outcomeOf(publishing)).toBeUndefined()
    expect(client.localTracks).toEqual([microphone])
    expect(onTrackConfirmed).toHaveBeenCalled()
  })

  it('trusts a listed track, and publishes a suspect one anew', async () => {
    const client = createFakeClient()
    const track = createFakeTrack('audio')
    client.localTracks = [track]
    // The track is listed and not suspect, so it is confirmed without a new call.
    await outcomeOf(publishWithConfirmation(client, track))
    expect(client.publish).not.toHaveBeenCalled()
    const suspectSet = new Set<LocalTrack>([track])
    await outcomeOf(publishWithConfirmation(client, track, { suspectSet }))
    // One call, because the suspect was unpublished and sent again. The set is empty because
    // confirming a track removes it from the caller's own set.
    expect([client.publish.mock.calls.length, client.localTracks, suspectSet.size]).toEqual([1, [track], 0])
  })

  it.each([false, true])(
    'evicts an old track of the same kind unless the session relies on it (%s)',
    async (isRelied) => {
      const client = createFakeClient()
      const [old, fresh] = [createFakeTrack('video'), createFakeTrack('video')]
      client.localTracks = [old]
      // With false, `old` is unpublished and the next attempt sends `fresh`. With true there is
      // nothing to evict, so the conflict stays until the 4 default attempts are used up and is
      // then thrown.
      const outcome = await outcomeOf(
        publishWithConfirmation(client, fresh, { isAuthoritativeTrack: () => isRelied }),
      )
      expect(outcome instanceof Error).toBe(isRelied)
      expect(client.localTracks[0]).toBe(isRelied ? old : fresh)
    },
  )

  it('takes back a track that stopped being wanted on the way', async () => {
    const client = createFakeClient()
    // Turns false as soon as the track is listed, and true again once it is taken back. The track
    // must count as unwanted from the first false on, or it would be published again.
    const isStillWanted = () => client.localTracks.length === 0
    expect(
      await outcomeOf(publishWithConfirmation(client, createFakeTrack('audio'), { isStillWanted })),
    ).toBeUndefined()
    expect(client.localTracks).toEqual([])
  })

  it('fails for a required track although another one is confirmed', async () => {
    const client = createFakeClient()
    const [sound, screen] = [createFakeTrack('audio'), createFakeTrack('video')]
    client.localTracks = [sound]
    // Refuses on every attempt. `sound` is confirmed all the same, since it is already listed and
    // needs no call.
    client.publish.mockRejectedValue(new Error('refused'))
    // One of two tracks is confirmed, which is only logged as long as the missing one is not
    // required.
    expect(await outcomeOf(publishWithConfirmation(client, [sound, screen]))).toBeUndefined()
    expect(await outcomeOf(publishWithConfirmation(client, [sound, screen], { required: screen }))).toEqual(
      new Error('refused'),
    )
  })

  it('stops waiting when the connection is lost for good', async () => {
    const client = createFakeClient()
    client.moveTo('RECONNECTING')
    // The call runs as far as its first wait before it returns, so it already listens when the
    // connection is lost on the next line.
    const publishing = publishWithConfirmation(client, createFakeTrack('audio'))
    client.moveTo('DISCONNECTED')
    expect(await outcomeOf(publishing)).toEqual(new Error('connection DISCONNECTED (not CONNECTED)'))
  })

  it("never sends a phone's camera without a proof of its limits", async () => {
    vi.stubGlobal('navigator', { userAgent: 'iPhone Mobile' })
    const client = createFakeClient()
    const outcome = await outcomeOf(
      publishWithConfirmation(client, markCameraTrack(createFakeTrack('video'))),
    )
    // The policy error is thrown before the track reaches the queue, and it comes out unchanged
    // after the last attempt.
    expect(outcome).toMatchObject({ code: 'MOBILE_CAMERA_POLICY' })
    expect(client.publish).not.toHaveBeenCalled()
  })
})

describe('safe mute', () => {
  it('is silent at once, and never unmutes a track whose mute went unanswered', async () => {
    const track = createFakeTrack('audio')
    track.setMuted.mockImplementationOnce(hang)
    const muting = setTrackMutedSafely(track, true, null)
    // Checked before anything is awaited: the capture goes off within the call itself, not when
    // the network answers.
    expect(track.capture.enabled).toBe(false)
    expect([await outcomeOf(muting), isMuteStalled(track)]).toEqual([false, true])
    // The hang was for one call, so `setMuted` would answer now. It is the stalled mark that
    // refuses the unmute and keeps the capture off.
    expect([await outcomeOf(setTrackMutedSafely(track, false, null)), track.capture.enabled]).toEqual([
      false,
      false,
    ])
  })

  it.each([true, false])('leaves the capture off after a failed unmute (wait: %s)', async (wait) => {
    const track = createFakeTrack('audio')
    await setTrackMutedSafely(track, true, null)
    // Fails after it has switched the capture on, so the result is right only if the failure path
    // switches it off again.
    track.setMuted.mockImplementation(async () => {
      track.capture.enabled = true
      throw new Error('The others could not be told.')
    })
    expect(await outcomeOf(setTrackMutedSafely(track, false, null, { wait }))).toBe(false)
    expect(track.capture.enabled).toBe(false)
  })

  it('lets the latest request decide', async () => {
    const track = createFakeTrack('audio')
    // Both requests are made before either gets past its first wait. By then the mute is no longer
    // the latest, so it gives false without calling `setMuted`, and the unmute gives true.
    const answers = await Promise.all([true, false].map((muted) => setTrackMutedSafely(track, muted, null)))
    expect([answers, track.capture.enabled]).toEqual([[false, true], true])
  })
})

it('says why a page without encryption gets no microphone', () => {
  // A `navigator` without `mediaDevices` is what browsers give an insecure page. The TypeError
  // says nothing about that, so the missing devices must decide.
  vi.stubGlobal('navigator', {})
  const { title } = describeDeviceError(new TypeError('Cannot read properties of undefined'), {
    device: 'microphone',
  })
  expect(title).toBe("This page can't use a microphone")
})

describe('time limits', () => {
  it('does not count an open permission prompt, and closes a capture that comes too late', async () => {
    // A real `EventTarget`, so that the change event sent below reaches whoever listens for the
    // person's answer.
    const status = Object.assign(new EventTarget(), { state: 'prompt' })
    vi.stubGlobal('navigator', { permissions: { query: async () => status } })
    // Holds the capture's `resolve`, so the test decides when the device arrives.
    let arrive = (_capture: string) => {}
    const [close, onFailure] = [vi.fn(), vi.fn()]
    startCaptureWithTimeout(['camera'], () => new Promise((resolve) => (arrive = resolve)), close).catch(
      onFailure,
    )
    // A minute at the prompt must not fail, yet 10 seconds after the grant the same capture has
    // timed out.
    await vi.advanceTimersByTimeAsync(60_000)
    expect(onFailure).not.toHaveBeenCalled()
    status.state = 'granted'
    status.dispatchEvent(new Event('change'))
    await vi.advanceTimersByTimeAsync(10_000)
    expect(describeDeviceError(onFailure.mock.calls[0]?.[0]).title).toBe('Your camera is not responding')
    // The caller already has its error and will not take this capture, so it must be closed or the
    // device would stay open.
    arrive('late')
    await vi.runAllTimersAsync()
    expect(close).toHaveBeenCalledWith('late')
  })

  it('leaves again when a join completes after its time', async () => {
    // The join succeeds with 1 after 20 seconds, which is later than the time limit. Running all
    // timers includes that late success, and `leave` must answer it.
    const join = () => new Promise<number>((resolve) => setTimeout(resolve, 20_000, 1))
    const client = Object.assign(createFakeClient(), { join, leave: vi.fn() })
    expect(isJoinTimeout(await outcomeOf(joinWithTimeout(client, 'app', 'room', null, 1)))).toBe(true)
    expect(client.leave).toHaveBeenCalledOnce()
  })
})
