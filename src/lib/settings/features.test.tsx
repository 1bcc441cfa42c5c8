/*
 * Checks the fallbacks of the feature switches, the video codec and the audio profile: unknown or
 * unreadable input ends in a fixed default.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { getWebVideoCodec, isBuildFeatureEnabled, toAudioProfile } from './features'

afterEach(() => localStorage.clear())

test('only switches of the table can be on', () => {
  // "constructor" is inherited by ordinary objects, so a plain lookup would find a truthy value;
  // only the table's own keys count.
  expect(['TOKEN_REWARDS', 'SCENES', 'TOKEN_REWARD', 'constructor'].map(isBuildFeatureEnabled)).toEqual([
    true,
    false,
    false,
    false,
  ])
})

test.each([
  ['h264', 'h264'],
  ['av1', 'vp8'],
])('a device that prefers %s sends %s', (preference, codec) => {
  localStorage.setItem('halvo.webCodec', preference)
  expect(getWebVideoCodec()).toBe(codec)
})

test('a browser that refuses its storage has no preference', () => {
  // The property access itself throws here, before getItem can be called.
  const refuse = vi.spyOn(window, 'localStorage', 'get').mockImplementation(() => {
    throw new DOMException('Access is denied', 'SecurityError')
  })
  expect(getWebVideoCodec()).toBe('vp8')
  // Restored within the test because the afterEach hook uses localStorage too.
  refuse.mockRestore()
})

test('unknown fidelities are the standard one', () => {
  expect(['high_fidelity', 'HIGH_FIDELITY', null].map(toAudioProfile)).toEqual([
    'high_quality_stereo',
    'standard_stereo',
    'standard_stereo',
  ])
})
