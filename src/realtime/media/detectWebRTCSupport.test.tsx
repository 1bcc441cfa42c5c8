/*
 * Puts made-up browsers in place of the test's own and compares the answers of
 * `detectWebRTCSupport`. `browserWith` has to run before the call, because the function reads the
 * globals at that moment.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { detectWebRTCSupport } from './detectWebRTCSupport'

const CAPTURE = { getUserMedia: () => undefined }

/**
 * Without arguments this is a browser that can do everything; each case names only what it lacks.
 * The constructor is deleted rather than set to undefined, since the function asks with `in`,
 * which finds undefined properties too.
 */
function browserWith({ connections = true, devices = CAPTURE as object | null, isSecure = true }) {
  if (connections) vi.stubGlobal('RTCPeerConnection', class {})
  else Reflect.deleteProperty(window, 'RTCPeerConnection')
  vi.stubGlobal('isSecureContext', isSecure)
  // `unstubAllGlobals` does not undo this property; being configurable, it can be defined again by
  // the next case.
  Object.defineProperty(navigator, 'mediaDevices', { value: devices, configurable: true })
}

beforeEach(() => vi.spyOn(console, 'warn').mockReturnValue())
afterEach(() => vi.unstubAllGlobals())

// Missing devices are looked at before the insecure page: with both, a speaker may still watch,
// while an insecure page that has devices is refused.
test.each([
  // browser, wants to speak, supported, blocked, part of the reason
  [{}, true, true, undefined, null],
  [{ connections: false }, false, false, undefined, 'does not support live video'],
  [{ devices: null }, true, true, true, 'Open the link in Safari or Chrome'],
  [{ devices: null, isSecure: false }, true, true, true, 'secure (https) pages only'],
  [{ devices: null }, false, true, undefined, null],
  [{ isSecure: false }, true, false, undefined, 'secure (https)'],
  [{ isSecure: false }, false, true, undefined, null],
] as const)('%j, capture %s', (browser, requireCapture, supported, captureBlocked, reason) => {
  browserWith(browser)
  const answer = detectWebRTCSupport(requireCapture)
  expect(answer).toMatchObject({ supported })
  expect(answer.captureBlocked).toBe(captureBlocked)
  if (reason) expect(answer.reason).toContain(reason)
  else expect(answer.reason).toBeNull()
})

test('a media network that does not know the browser has no veto', () => {
  browserWith({})
  const engines = [
    { checkSystemRequirements: () => false },
    {
      checkSystemRequirements: () => {
        throw new Error('unknown')
      },
    },
  ]
  expect(engines.map((engine) => detectWebRTCSupport(true, engine).supported)).toEqual([true, true])
})
