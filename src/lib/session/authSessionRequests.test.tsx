/*
 * Checks which address and credentials mode requests about the session get for each kind of page,
 * and then how the durable cookie is restored and cleared. The cookie tests let fakeApi answer and
 * count the requests, and share the restore suppression kept by the token store.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import {
  clearTokenCookie,
  getAuthSessionCredentials,
  resolveAuthSessionApiBase,
  restoreTokenFromCookie,
} from './authSessionRequests'
import { isRestoreSuppressed, setAuthToken, suppressRestore } from './tokenStore'

const PRODUCTION = 'https://api.halvo.example/api'

describe('where requests about the session go', () => {
  // This machine and the desktop app have the same address, so only the native flag tells them
  // apart. The installed app is known by its own scheme even without the flag.
  test.each([
    ['our own site', 'https://app.halvo.example/', false, PRODUCTION, 'include'],
    ["a customer's domain", 'https://live.customer.example.org/', false, '/api', 'include'],
    ['this machine', 'http://127.0.0.1:3000/', false, '/api', 'include'],
    [
      'the staging site',
      'https://staging.halvo.example/',
      false,
      'https://api.staging.halvo.example/api',
      'include',
    ],
    ['the desktop app', 'http://127.0.0.1:3000/', true, PRODUCTION, 'omit'],
    ['the installed desktop app', 'halvo-studio://app/', false, PRODUCTION, 'omit'],
  ])('from %s', (_case, href, nativeRuntime, base, credentials) => {
    const options = { fallbackApiUrl: PRODUCTION, location: new URL(href), nativeRuntime }
    expect(resolveAuthSessionApiBase(options)).toBe(base)
    expect(getAuthSessionCredentials(options)).toBe(credentials)
  })
})

describe('the durable cookie', () => {
  beforeEach(() => {
    localStorage.clear()
    // Signing in also lifts a suppression that an earlier test has left.
    setAuthToken('signed in')
  })

  // A token counts only if it isn't empty and success is true. A failed or unreadable answer gives
  // null instead of throwing.
  test.each([
    [{ success: true, token: 'kept' }, 'kept'],
    [{ success: false, token: 'kept' }, null],
    [{ success: true, token: '' }, null],
    [refusal(500), null],
    [new Response('<html>'), null],
  ])('answering %j restores %s', async (answer, token) => {
    fakeApi({ 'GET /auth/restore-token': () => answer })
    expect(await restoreTokenFromCookie()).toBe(token)
  })

  test('restores nothing once somebody signed out, not even with an answer on its way', async () => {
    const sent = fakeApi({
      'GET /auth/restore-token': () => {
        // Signs out while the request is under way, so its good answer must be dropped.
        suppressRestore()
        return { success: true, token: 'kept' }
      },
    })
    expect(await restoreTokenFromCookie()).toBeNull()
    expect(await restoreTokenFromCookie()).toBeNull()
    // The second call returned null without asking the server.
    expect(sent).toHaveLength(1)
    setAuthToken('next sign-in')
    expect(isRestoreSuppressed()).toBe(false)
  })

  test('is cleared by a request that outlives the page and names the session', async () => {
    const sent = fakeApi({ 'POST /auth/clear-token': () => ({}) })
    expect(await clearTokenCookie({ authToken: 'dead', signOut: true })).toBe(true)
    expect(sent[0]).toMatchObject({ path: '/auth/clear-token?reason=signed-out', init: { keepalive: true } })
    expect(sent[0]?.headers.get('Authorization')).toBe('Bearer dead')
    // Without a route the request fails, which is reported as false and not thrown.
    fakeApi({})
    expect(await clearTokenCookie()).toBe(false)
  })
})
