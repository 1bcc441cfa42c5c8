/*
 * Pins how loosely typed session data is read and which of two competing copies wins. Types,
 * moments, recordings and scenes are brought into one form, with a fallback or null for unusable
 * input. Session starts and host controls are compared with what is already held, so that a late
 * or older copy can't undo a newer one.
 */
import { describe, expect, it } from 'vitest'
import { readActiveScene } from './activeScene'
import {
  EMPTY_HOST_CONTROLS_ORDER,
  judgeHostControls,
  readHostControlsOrder,
  type HostControlsOrder,
} from './hostControlsOrder'
import { normalizeMeetingType } from './meetingTypes'
import { normalizeRecordingState, toEpochMs } from './recordingState'
import { isOtherWebinarLaunch, mergeSessionStart } from './sessionStart'

it.each([
  ['Live Stream', 'livestream'],
  ['live', 'livestream'],
  [' Webinar ', 'webinar'],
  ['Town-Hall', 'town_hall'],
  ['', null],
  [undefined, null],
])('the session type %j reads as %j', (value, expected) => {
  expect(normalizeMeetingType(value)).toBe(expected)
})

// The held start is 5, and an equal one does not replace it. A later start is refused as well when
// its id is malformed, here by a space.
it.each([
  ['older', 4, 's2', 's1'],
  ['equal', 5, 's2', 's1'],
  ['of a broken id', 9, 'a b', 's1'],
  ['newer', 9, 's2', 's2'],
])('a session start that is %s', (_case, startedAt, sessionId, expected) => {
  expect(mergeSessionStart({ startedAt: 5, sessionId: 's1' }, startedAt, sessionId)?.sessionId).toBe(expected)
})

// Two launches differ only when both are known; a missing time on either side proves nothing.
it.each([
  [1, 2, true],
  [2, 2, false],
  [null, 2, false],
  [1, undefined, false],
])('the end of launch %j while %j runs is of another one: %s', (launchedAt, current, expected) => {
  expect(isOtherWebinarLaunch({ launchedAt }, current)).toBe(expected)
})

// Text made of digits, with or without a minus, is taken as milliseconds before any date parsing
// is tried. Negative moments pass here, although a recording's start must be above zero.
it.each([
  [1_700, 1_700],
  ['-20', -20],
  [new Date(5), 5],
  ['2026-01-02T00:00:00Z', Date.UTC(2026, 0, 2)],
  ['soon', null],
  ['', null],
  [Number.NaN, null],
  [{}, null],
])('%j is the moment %j', (value, expected) => {
  expect(toEpochMs(value)).toBe(expected)
})

// With the meeting starting at 1,000,000 and 30,000 ms of grace, the earliest accepted start is
// 970,000; one millisecond less belongs to an earlier session. A recording that is simply off is
// not reported as dropped.
it.each([
  ['off', { recordingMode: 'cloud' }, false, null],
  ['without a start', { isRecording: true }, false, 'missing-started-at'],
  ['of an earlier session', { isRecording: true, startedAt: 969_999 }, false, 'stale-prior-session'],
  ['from just before the meeting', { isRecording: true, startedAt: 970_000 }, true, null],
])('a recording %s', (_case, recording, isRecording, reason) => {
  const checked = normalizeRecordingState(recording, { meetingStartedAt: 1_000_000 })
  expect(checked).toMatchObject({ isRecording, reason, dropped: reason !== null })
})

describe('the active scene', () => {
  const scene = {
    activeSceneId: 'a',
    activeLayout: 'focus',
    activeSceneCanvasItems: [1],
    sceneBackgroundUrl: 'bg',
  }

  // A layout id may have 64 characters, so 65 fall back to the session's default. "scene-1" stands
  // for no scene, and then even a valid layout, canvas and background are discarded. The
  // background is found under its second name, since the first is absent.
  it.each([
    ['is read whole', scene, 'meeting', 'a', 'focus', 'bg'],
    ['may come as a record', { ...scene, activeSceneId: { _id: 'b' } }, 'meeting', 'b', 'focus', 'bg'],
    [
      'has a layout of its session when its own is broken',
      { ...scene, activeLayout: 'x'.repeat(65) },
      'Webinar',
      'a',
      'webinar',
      'bg',
    ],
    [
      'leaves nothing behind when there is none',
      { ...scene, activeSceneId: 'scene-1' },
      'meeting',
      null,
      'gallery',
      '',
    ],
  ])('%s', (_rule, source, sessionType, id, layout, background) => {
    expect(readActiveScene(source, sessionType)).toEqual({
      activeSceneId: id,
      activeLayout: layout,
      activeSceneCanvasItems: id ? [1] : [],
      activeSceneBackgroundUrl: background,
    })
  })
})

describe('the order of host controls', () => {
  // The session id follows from the start unless given, so equal starts mean the same session by
  // default.
  const order = (
    startedAt: number,
    waitingRoom: number | null,
    revision: number | null,
    sessionId = `s${startedAt}`,
  ) =>
    ({
      sessionId,
      sessionStartedAt: startedAt,
      waitingRoomRevision: waitingRoom,
      revision,
    }) satisfies HostControlsOrder

  // The waiting room's mark outranks the revision: 2 against 1 wins even though revision 3 is
  // below 4, and the lower revision is then kept, or 0 if there was none. A mark missing where one
  // is known counts as lower. When a start is unknown, differing ids alone reveal a new session,
  // and the known start 5 is carried over.
  it.each([
    ['the first copy', EMPTY_HOST_CONTROLS_ORDER, order(5, 1, 1), order(5, 1, 1)],
    ['a copy of an older session', order(5, 1, 1), order(4, 9, 9), 'older-session'],
    ['a copy of a newer session', order(5, 8, 8), order(6, 1, 1), order(6, 1, 1)],
    ['a lower revision', order(5, 1, 4), order(5, 1, 3), 'out-of-order'],
    ['the same revision again', order(5, 1, 4), order(5, 1, 4), order(5, 1, 4)],
    ['a newer waiting room with a lower revision', order(5, 1, 4), order(5, 2, 3), order(5, 2, 3)],
    ['a newer waiting room without a revision', order(5, 1, 4), order(5, 2, null), order(5, 2, 0)],
    ['an older waiting room with a higher revision', order(5, 2, 4), order(5, 1, 9), 'out-of-order'],
    ['a copy without marks', order(5, 1, 4), order(5, null, null), 'out-of-order'],
    ['an old revision of unknown start', order(5, 1, 4), order(0, 1, 3, 's5'), 'out-of-order'],
    ['another session of unknown start', order(5, 1, 4), order(0, 1, 3, 's6'), order(5, 1, 3, 's6')],
  ])('%s', (_copy, current, incoming, expected) => {
    const verdict = judgeHostControls(current, incoming)
    // One expected column serves both outcomes: an order if the copy was taken, otherwise the
    // reason for refusing it.
    expect(verdict.isTaken ? verdict.order : verdict.because).toEqual(expected)
  })

  it('takes marks that a copy lacks from the message that brought it', () => {
    const session = { sessionId: 's9', sessionStartedAt: 9 }
    expect(readHostControlsOrder({ __policyRevision: 2 }, session)).toEqual(order(9, null, 2))
    // Session marks inside the controls win over those of the message, while absent revisions stay
    // null and are not read as 0.
    expect(readHostControlsOrder({ __policySessionId: 's3', __policySessionStartedAt: 3 }, session)).toEqual(
      order(3, null, null),
    )
  })
})
