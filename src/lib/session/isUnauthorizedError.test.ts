/*
 * Checks one table of failures against the classifier, which reads a status before it reads any
 * words.
 */
import { expect, test } from 'vitest'
import { isUnauthorizedError } from './isUnauthorizedError'

// The 403 stays false although "jwt expired" would match, and "tokens expired" fails on the word
// boundary after "token".
test.each([
  [{ status: 401 }, true],
  [{ response: { status: 401 } }, true],
  [{ status: 403, message: 'jwt expired' }, false],
  [{ message: 'JWT expired' }, true],
  [{ message: 'The token you sent is not valid' }, true],
  [{ message: 'Malformed session token' }, true],
  [{ message: 'Invalid e-mail address' }, false],
  [{ message: 'tokens expired' }, false],
  [{ message: 'Not authenticated' }, true],
  [null, false],
])('%j: %s', (error, isUnauthorized) => {
  expect(isUnauthorizedError(error)).toBe(isUnauthorized)
})
