/*
 * Runs raw messages through translateErrorMessage with the real translator and compares the exact
 * text shown: a friendly replacement, the sentence itself, or nothing for noise.
 */
import { expect, it } from 'vitest'
import { translateErrorMessage, type RawErrorMessage } from './errorText'
import { translate } from './translate'

/**
 * Repeats the wording because errorText.ts doesn't export its constant; both must change together,
 * down to the curly apostrophe.
 */
const UNREACHABLE = 'We couldn’t reach the server. Check your connection and try again.'

// The sentences for people include near misses. "Load failed for 2 of 3 clips." passes through
// because the friendly pattern must match the whole message, and "Error codes…" because the noise
// pattern wants "error" alone.
it.each<[RawErrorMessage, string]>([
  // Known raw messages become friendly.
  ['Failed to fetch', UNREACHABLE],
  ['TypeError: Failed to fetch', UNREACHABLE],
  ['Network error: unable to reach the server', UNREACHABLE],
  ['NetworkError when attempting to fetch resource.', UNREACHABLE],
  ['The Internet connection appears to be offline.', UNREACHABLE],
  ['signal timed out', 'This is taking longer than it should. Please try again.'],
  ['Too Many Requests', 'Too many attempts. Wait a moment and try again.'],
  // Sentences for people stay what they are.
  ['This email is already in use.', 'This email is already in use.'],
  ['Load failed for 2 of 3 clips.', 'Load failed for 2 of 3 clips.'],
  ['Error codes are on page 3 of the manual.', 'Error codes are on page 3 of the manual.'],
  [{ text: 'Wait {count} seconds.', vars: { count: 30 } }, 'Wait 30 seconds.'],
  // Nothing and noise: the caller says something better.
  [undefined, ''],
  ['  ', ''],
  ['API Error: 500', ''],
  ['Request failed with status code 502', ''],
  ['<!DOCTYPE html><title>502</title>', ''],
  ["Cannot read properties of undefined (reading 'id')", ''],
  ['Unexpected token < in JSON at position 0', ''],
  ['connect ECONNREFUSED 127.0.0.1:5432', ''],
  ['[object Object]', ''],
])('shows for %j: %j', (message, shown) => {
  expect(translateErrorMessage(translate, message)).toBe(shown)
})
