/*
 * Checks that writes are refused once the stored token belongs to another user than the page
 * shows, and which requests are exempt. The setup makes that mismatch, and the fake API records
 * what would have gone out.
 */
import { beforeEach, expect, test } from 'vitest'
import { setAuthToken, setShownUserId } from '@/lib/session/tokenStore'
import { fakeApiAnswer, tokenOf } from '@/lib/testing/fakeApi'
import { apiRequest } from './apiRequest'
import { requestFile, requestJson } from './requestJson'

// This tab shows Ada; Bob has signed in in another one.
beforeEach(() => {
  setShownUserId('ada')
  setAuthToken(tokenOf('bob'))
})

// The last row passes Bob's token explicitly: naming the token does not help when its user is not
// the one shown.
test.each([
  ['apiRequest', () => apiRequest('PUT', '/auth/profile', { name: 'Ada' })],
  ['requestJson', () => requestJson('/x', { method: 'DELETE' })],
  ['requestFile', () => requestFile('/x', { method: 'POST' })],
  ['a caller that names the new token', () => requestJson('/x', { method: 'POST', token: tokenOf('bob') })],
])('a stale tab writes nothing through %s', async (_way, write) => {
  const sent = fakeApiAnswer({})
  await expect(write()).rejects.toMatchObject({
    message: 'Your account changed. Refresh the page, then retry.',
  })
  // The refusal comes from the page itself, before anything is sent.
  expect(sent).toEqual([])
})

test('reads, writes without a session and writes with the page’s own token still go out', async () => {
  const sent = fakeApiAnswer({})
  await apiRequest('GET', '/x')
  await apiRequest('POST', '/x', {}, { skipAuth: true })
  await requestJson('/x', { method: 'POST', token: null })
  // Ada's token matches the shown user, although the stored one is Bob's.
  await requestJson('/x', { method: 'POST', token: tokenOf('ada') })
  expect(sent).toHaveLength(4)
})
