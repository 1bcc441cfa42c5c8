/*
 * Checks the small rules that room records follow: what to do after a refused join, which stage a
 * breakout room shows, when a shared video obeys or jumps, and how recognized speech is tidied.
 * Times are passed in as plain numbers, so no case waits for a real clock.
 */
import { describe, expect, it } from 'vitest'
import type { BreakoutSession } from '@protocol/room/records'
import {
  admissionRecoveryFor,
  admissionRefusalRetryDelay,
  holdIdentityRefusal,
  identityRefusalShowDelay,
  NO_IDENTITY_REFUSAL,
} from './admission'
import { breakoutSourceRoomId } from './breakouts'
import { isRecentPlaybackIntent, needsPlaybackSeek } from './playbackSync'
import { cleanTranscriptText } from './transcriptText'

describe('a refused join', () => {
  // "toString" exists on every plain object, so it proves that an unknown reason gets the default
  // and not an inherited member.
  it.each([
    ['door_changed', 'ask-door'],
    ['socket_session_identity_mismatch', 'refresh-session'],
    ['toString', 'retry-join'],
  ])('after %s: %s', (reason, expected) => {
    expect(admissionRecoveryFor(reason)).toBe(expected)
  })

  it('is tried again ever more slowly', () => {
    // Counts below zero or between whole numbers fall back to the first delay, and from 5 on the
    // delay stays at 15 seconds.
    expect([-1, 0.5, 0, 1, 2, 4, 5, 99].map(admissionRefusalRetryDelay)).toEqual([
      2_000, 2_000, 2_000, 4_000, 8_000, 8_000, 15_000, 15_000,
    ])
  })

  it('is shown when the identity was refused for 35 seconds without a break', () => {
    // The 35 seconds run from the first refusal at 1,000, so they are over at 36,000. The refusal
    // at 20,000 continues the same run without restarting it, whereas a changed door ends it and
    // leaves nothing to show.
    const first = holdIdentityRefusal(NO_IDENTITY_REFUSAL, 'active_identity_in_use', 1_000)
    expect(identityRefusalShowDelay(first, 1_000)).toBe(35_000)
    const still = holdIdentityRefusal(first, 'state_unavailable', 20_000)
    expect(identityRefusalShowDelay(still, 36_000)).toBe(0)
    const broken = holdIdentityRefusal(still, 'door_changed', 36_000)
    expect(identityRefusalShowDelay(broken, 36_000)).toBeNull()
  })
})

it('a breakout room shows the stage of its source while it is open', () => {
  const room = (roomId: string, isActive: boolean) => ({
    roomId,
    isActive,
    sourceRoomId: `source-${roomId}`,
  })
  const session = {
    status: 'active',
    rooms: [room('a', true), room('c', false)],
  } as unknown as BreakoutSession
  expect(['a', 'c', null].map((id) => breakoutSourceRoomId(session, id))).toEqual(['source-a', '', ''])
})

describe('shared videos', () => {
  // The local play is pressed at 5,000 and holds for 1,500 ms: a contrary state 1,000 ms later is
  // ignored, one 2,000 ms later is obeyed. An action id marks a deliberate press, which is obeyed
  // at once.
  it.each([
    ['a pause sent before the local play', false, 1_000, undefined, true],
    ['a pause that comes later', false, 2_000, undefined, false],
    ['a pause that somebody pressed', false, 1_000, 'action', false],
    ['a state that agrees', true, 1_000, undefined, false],
    ['a state that says nothing', undefined, 1_000, undefined, false],
  ])('ignore %s: %5$s', (_state, isPlaying, afterMs, actionId, expected) => {
    expect(isRecentPlaybackIntent(isPlaying, { intent: true, at: 5_000 }, 5_000 + afterMs, actionId)).toBe(
      expected,
    )
  })

  // The limit itself is still tolerated: a drift of 2 passes, 2.1 does not.
  it.each([
    [{ drift: 2 }, false],
    [{ drift: 2.1 }, true],
    [{ drift: 2.1, toleranceSeconds: 2.5 }, false],
    [{ isDiscreteSeek: true }, true],
    [{ initialApplyPending: true }, true],
  ])('jump with %j: %s', (state, expected) => {
    expect(needsPlaybackSeek(state)).toBe(expected)
  })
})

// Double spaces survive where nothing is cut out. Two control characters are merely removed, but
// the text with four among its few letters is discarded whole.
it.each([
  ['en-US hello', 'hello'],
  ['(es-MX) hola  TranscribeZ amigo', 'hola amigo'],
  ['two  spaces stay', 'two  spaces stay'],
  ['be\u0000 \uFFFDhere', 'be here'],
  ['\u0001\u0002\u0003 a \u0004 b', ''],
  ['\u0001\u0002 a', 'a'],
  [null, ''],
])('the recognized text %j reads %j', (text, expected) => {
  expect(cleanTranscriptText(text)).toBe(expected)
})
