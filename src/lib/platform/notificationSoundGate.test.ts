/*
 * Checks the rules by which notification sounds fall silent, and how a change of that state
 * reaches its subscribers. The state lives in the module and starts off, which the second test
 * counts on.
 */
import { expect, it, vi } from 'vitest'
import {
  computeNotificationSoundGate,
  isNotificationSoundMuted,
  setNotificationSoundGate,
  subscribeNotificationSoundGate,
} from '@/lib/platform/notificationSoundGate'

it.each([
  [{ userPreference: true }, false],
  [{ userPreference: true, isRecording: true }, true],
  [{ userPreference: true, isRecordingStartUncertain: true }, true],
  [{ isRecording: true }, false],
  [{ isRecorderMode: true, isRecording: true, userPreference: true }, false],
  [{ isRecorderMode: true, recorderPreference: true }, true],
])('with %j is %s', (facts, isOn) => {
  expect(computeNotificationSoundGate(facts)).toBe(isOn)
})

it('tells everybody of a change, once, though one of them fails', () => {
  const heard = vi.fn()
  subscribeNotificationSoundGate(() => {
    throw new Error('broken')
  })
  const leave = subscribeNotificationSoundGate(heard)
  setNotificationSoundGate(true)
  // `'yes'` becomes true, which the gate already is, so nobody is told again. The change to false
  // comes after `leave`, so one call remains.
  setNotificationSoundGate('yes')
  leave()
  setNotificationSoundGate(false)
  expect(heard.mock.calls).toEqual([[true]])
})

it('mutes only the sounds that it concerns', () => {
  expect(isNotificationSoundMuted({ gateMuted: true })).toBe(false)
  expect(isNotificationSoundMuted({ gateMuted: true, gateEligible: true })).toBe(true)
})
