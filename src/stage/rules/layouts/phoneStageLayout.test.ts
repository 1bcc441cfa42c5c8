/*
 * Pins when a phone keeps the requested layout, when it gets another, and that an unknown id comes
 * back unchanged.
 */
import { expect, it } from 'vitest'
import { phoneStageLayout } from './phoneStageLayout'

it.each([
  ['speaker_filmstrip', false, 'speaker_filmstrip'],
  ['speaker_filmstrip', true, 'screen_filmstrip'],
  ['offer', false, 'panel'],
  ['live_media', true, 'live_media'],
  ['unknown', true, 'unknown'],
])('shows %s on a phone (sharing: %s) as %s', (layoutId, hasScreenShare, expected) => {
  expect(phoneStageLayout(layoutId, { hasScreenShare })).toBe(expected)
})
