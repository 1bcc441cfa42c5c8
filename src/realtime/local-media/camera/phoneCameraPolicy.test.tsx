/*
 * Checks the phone camera policy against fake tracks and a thermal level that the test controls.
 * The first test pins the limits by pure calculation; the others run the whole policy and then
 * read the proof, or the error, that it leaves behind.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { logger } from '@/lib/logging/logger'
import { createFakeTrack, FakeCapture } from '../testing/fakeDevices'
import { getCameraMarks, getProvenPolicy } from './cameraMarks'
import { applyMobileCameraPolicy, isEncoderConfigWithinPhoneCaps } from './phoneCameraPolicy'
import { getThermalCaptureCaps, THERMAL_LEVEL, type ThermalLevel } from './thermalCaps'

beforeEach(() => {
  vi.stubGlobal('navigator', { userAgent: 'iPhone Mobile' })
  vi.spyOn(logger, 'warn').mockImplementation(() => {})
})

// The reduced level allows 640 pixels and 15 frames. Two extra pixels are tolerated on the long
// edge, so 642 passes and 643 fails; the frame rate has no such margin.
it.each([
  [642, 15, true],
  [643, 15, false],
  [640, 16, false],
])('a warm phone may send %i pixels at %i frames: %s', (width, frameRate, isAllowed) => {
  const caps = getThermalCaptureCaps(THERMAL_LEVEL.REDUCED)
  expect(isEncoderConfigWithinPhoneCaps({}, { width, height: 360, frameRate }, caps)).toBe(isAllowed)
})

it('proves the level of the moment before a publish, and for that capture only', async () => {
  const track = createFakeTrack('video')
  let level: ThermalLevel = THERMAL_LEVEL.NORMAL
  await applyMobileCameraPolicy(track, () => level)
  level = THERMAL_LEVEL.MINIMAL
  await getCameraMarks(track)?.prepareForPublish?.()
  expect(getProvenPolicy(track)?.encoderConfig).toMatchObject({ width: 640, frameRate: 10 })
  Object.assign(track, { getMediaStreamTrack: () => new FakeCapture('another') })
  expect(getProvenPolicy(track)).toBeNull()
})

// At the normal level the camera's own settings decide: 640 pixels at 30 frames are acceptable
// without the encoder, 1280 pixels exceed 854.
it.each([
  [640, 'verified-capture-settings'],
  [1280, 'Phone-safe camera settings could not be applied.'],
])('when the encoder refuses, a capture of %i pixels ends as "%s"', async (width, outcome) => {
  const track = createFakeTrack('video', new FakeCapture('cam', { width, height: 480, frameRate: 30 }))
  track.setEncoderConfiguration.mockRejectedValue(new Error('refused'))
  const applying = applyMobileCameraPolicy(track, () => THERMAL_LEVEL.NORMAL)
  expect(
    await applying.then(
      () => getProvenPolicy(track)?.source,
      (error: Error) => error.message,
    ),
  ).toBe(outcome)
})
