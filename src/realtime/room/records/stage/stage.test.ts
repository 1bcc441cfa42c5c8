/*
 * Checks the stage records by feeding them loose or broken input and comparing what comes out.
 * Some merge cases use toBe, because handing back the held object itself is part of what is
 * expected. The pointer and layout cases start from a held record and vary what arrives.
 */
import { describe, expect, it } from 'vitest'
import { normalizeWhiteboardSession } from './drawingSurfaces'
import { mergeLaserPointerState, normalizeLaserPointerState } from './laserPointer'
import { NO_SCREEN_SHARE, normalizeScreenShareState } from './screenShare'
import { EMPTY_SHARED_STAGE_LAYOUT, mergeSharedStageLayout } from './sharedStageLayout'

describe('screen share', () => {
  // The last value carries flags without a share, and they must be dropped.
  it.each([null, 'x', [], { isSharing: false, audioOnly: true, isPaused: true }])('%j is none', (value) => {
    expect(normalizeScreenShareState(value)).toEqual(NO_SCREEN_SHARE)
  })

  it('names everybody by text', () => {
    const share = normalizeScreenShareState({
      isSharing: 1,
      isPaused: 1,
      audioOnly: 1,
      presenterAgoraUid: 7,
      startedAt: 5,
    })
    // The number 1 is enough for isSharing and isPaused but not for audioOnly, which wants true
    // itself; the uid 7 becomes the text '7'.
    expect(share).toMatchObject({
      isSharing: true,
      isPaused: true,
      audioOnly: false,
      presenterAgoraUid: '7',
      startedAt: 5,
    })
  })
})

describe('laser pointer', () => {
  it('takes positions as numbers or texts, and nothing else', () => {
    const read = normalizeLaserPointerState({
      x: '0.25',
      y: 'left',
      page: -1,
      target: 'moon',
      color: ' PINK ',
      visible: 1,
    })
    // Each field falls back alone: the bad y doesn't cost the good x.
    expect(read).toMatchObject({ x: 0.25, y: null, page: null, target: null, color: 'pink', visible: false })
    // Page 0 is valid, so a mere test for truthiness in the normalizer would lose it.
    expect(normalizeLaserPointerState({ color: 'red', page: 0 })).toMatchObject({ color: 'red', page: 0 })
  })

  // startedAt stays 1, so owner, activity and update time alone decide whether the copy is taken.
  const at = (updatedAt: number, ownerParticipantId = 'ann', isActive = true) =>
    normalizeLaserPointerState({ isActive, ownerParticipantId, startedAt: 1, updatedAt })

  it.each([
    ['an older copy of the same claim', at(3), false],
    ['a newer copy', at(9), true],
    ['another holder', at(3, 'bob'), true],
    ['the end', at(3, 'ann', false), true],
  ])('%s', (_case, incoming, isTaken) => {
    const current = at(5)
    expect(mergeLaserPointerState(current, incoming)).toBe(isTaken ? incoming : current)
  })
})

// _stageScope is dropped on both paths, with a room and without one.
it.each([
  [
    { roomUUID: 'r', isOpen: true, _stageScope: 'b' },
    { roomUUID: 'r', isOpen: true },
  ],
  [
    { interactive: true, _stageScope: 'b' },
    { roomUUID: null, isOpen: false, interactive: true },
  ],
  [undefined, { roomUUID: null, isOpen: false }],
])('the whiteboard session %j', (value, expected) => {
  expect(normalizeWhiteboardSession(value)).toEqual(expected)
})

describe('shared layout', () => {
  const current = { layoutId: 'focus' as const, version: 2, setByParticipantId: null, setAt: null }

  // An unknown layout with the higher version still wins and leaves null, so the earlier choice
  // does not linger.
  it.each([
    ['a later choice', { layoutId: 'gallery', version: 3 }, 'gallery'],
    ['the same version', { layoutId: 'gallery', version: 2 }, 'focus'],
    ['a later choice that nobody knows', { layoutId: 'cinema', version: 3 }, null],
    ['nothing', null, 'focus'],
  ])('%s', (_case, incoming, expected) => {
    expect(mergeSharedStageLayout(current, incoming).layoutId).toBe(expected)
  })

  it('opens in the layout that was planned, until somebody chooses', () => {
    const planned = mergeSharedStageLayout(EMPTY_SHARED_STAGE_LAYOUT, { layoutId: 'speaker_top', version: 0 })
    expect(planned.layoutId).toBe('speaker_top')
    // Once a layout is held, another record at version 0 is no opening any more, so even an equal
    // copy yields the held object.
    expect(mergeSharedStageLayout(planned, { ...planned })).toBe(planned)
    // Version 1 beats the plan even though it names no layout.
    expect(mergeSharedStageLayout(planned, { layoutId: null, version: 1 }).layoutId).toBeNull()
  })

  it('counts the choice for a shared screen by itself', () => {
    const forShare = mergeSharedStageLayout(current, {
      shareLayoutId: 'screen_filmstrip',
      shareLayoutVersion: 1,
    })
    expect(forShare).toMatchObject({ layoutId: 'focus', version: 2, shareLayoutId: 'screen_filmstrip' })
    expect(mergeSharedStageLayout(forShare, { layoutId: 'gallery', version: 3 })).toMatchObject({
      layoutId: 'gallery',
      shareLayoutId: 'screen_filmstrip',
    })
    // 'gallery' is a layout for people, not for a share: version 2 beats 1, and the id becomes
    // null.
    const unknown = { shareLayoutId: 'gallery', shareLayoutVersion: 2 }
    expect(mergeSharedStageLayout(forShare, unknown).shareLayoutId).toBeNull()
  })

  it('starts without a choice', () => {
    expect(mergeSharedStageLayout(null, 'x')).toBe(EMPTY_SHARED_STAGE_LAYOUT)
  })
})
