/*
 * Checks which targets lead back to their own path and which end at "/".
 */
import { expect, it } from 'vitest'
import { safeReturnPath } from './safeReturnPath'

// The blob address shares the site's origin, so only its scheme rules it out.
it.each([
  ['/room?tab=chat#last', '/room?tab=chat#last'],
  ['https://elsewhere.example/room', '/'],
  ['/.//elsewhere.example', '/'],
  ['blob:https://halvo.example/1', '/'],
])('leads back from %s to %s', (target, path) => {
  expect(safeReturnPath(target, 'https://halvo.example', { cleanupComplete: true })).toBe(path)
})
