/*
 * Checks the rating of single measurements first, and then the whole path from a forced heat to
 * the camera's level and the toasts. The rating tests call the pure functions directly. The other
 * two start a session, force a thermal state through the window and let the session's time pass,
 * so levels and toasts are read after the engine has had time to act.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { collectToasts } from '@/lib/testing/collectToasts'
import { getProvenPolicy } from '@/realtime/local-media/camera/cameraMarks'
import { startTestSession } from '../testing/startTestSession'
import './createPhoneCare'
import { rateEncodePerformance, rateRemoteFreezes } from './ratings'

// Vitest lifts this mock above the imports, so the engine modules see a phone with the governor
// enabled from the moment they load.
vi.mock('@/lib/platform/device', async (original) => ({
  ...(await original<object>()),
  isMobileRuntime: () => true,
  isPhoneThermalGovernorEnabled: () => true,
}))

// The forced state lives on the window and would otherwise heat the next test's phone.
afterEach(() => delete window.__halvoForceThermal)

describe('ratings', () => {
  it.each([
    [{}, null, 1],
    [{ encodeDelay: 10, captureFrameRate: 20 }, 0, 0],
    [{ encodeDelay: 60 }, 2, 2],
    [{ encodeDelay: 60, streak: 0 }, null, 1],
    [{ encodeDelay: 10, captureFrameRate: 5 }, 3, 2],
  ])('an encoder with %o: state %s, streak %i', (facts, state, streak) => {
    // The case is spread last, so its streak of 0 replaces the default 1. A delay of 60 then gives
    // streak 1 and no state, where it otherwise gives streak 2 and state 2.
    expect(rateEncodePerformance({ targetFrameRate: 20, streak: 1, ...facts })).toMatchObject({
      state,
      streak,
    })
  })

  it.each([
    [[30], null],
    [[30, 0, 0], null],
    [[9, 9, 0], 2],
    [[0, 0], 0],
  ])('received pictures frozen for %o of 30 seconds: state %s', (frozen, state) => {
    const stats = Object.fromEntries(
      frozen.map((totalFreezeTime, uid) => [uid, { totalFreezeTime, totalDuration: 30 }]),
    )
    // With baselines of zero the totals are themselves the growth since the last sample, such as 9
    // frozen seconds out of 30.
    const previous = Object.fromEntries(frozen.map((_, uid) => [uid, { freeze: 0, duration: 0 }]))
    expect(rateRemoteFreezes({ stats, previous, streak: 1 }).state).toBe(state)
  })
})

it('a hot phone steps down at once, comes back level by level, and more slowly after a relapse', async () => {
  const toasts = collectToasts()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const phone = startTestSession()
  await vi.dynamicImportSettled()
  await phone.waits(1_000)
  async function cameraLevelAfter(seconds: number, heat: number) {
    window.__halvoForceThermal = heat
    await phone.waits(seconds * 1_000)
    const camera = phone.session().localUser?.videoTrack
    return camera && getProvenPolicy(camera)?.level
  }
  expect(await cameraLevelAfter(30, 3)).toBe(2)
  expect(toasts.shown.at(-1)).toMatchObject({
    title: 'Video quality reduced',
    description: expect.stringContaining('not keeping up'),
  })
  // The cooldown starts at 90 seconds, and 90 cool seconds do not yet bring a step. It comes
  // within the next 30, and goes from 2 to 1, not straight to 0.
  expect(await cameraLevelAfter(90, 0)).toBe(2)
  expect(await cameraLevelAfter(30, 0)).toBe(1)
  expect(await cameraLevelAfter(30, 3)).toBe(2)
  // One relapse doubles the cooldown to 90 × 2 = 180 seconds, so the step up now falls between 180
  // and 210.
  expect(await cameraLevelAfter(180, 0)).toBe(2)
  expect(await cameraLevelAfter(30, 0)).toBe(1)
})

it('tells somebody without a camera that a warm phone receives less', async () => {
  const toasts = collectToasts()
  const phone = startTestSession({ initialCameraOn: false })
  await vi.dynamicImportSettled()
  window.__halvoForceThermal = 2
  await phone.waits(31_000)
  expect(toasts.titles()).toEqual(['Some video was reduced'])
})
