/*
 * Checks where a sign-in is kept and what is read back when the browser cooperates, refuses one
 * store or refuses both. The code under test falls from localStorage to sessionStorage to a map in
 * module memory, so the tests compare entry counts and return values to see which of the three
 * took a value. Module state outlives a single test, which is why the setup goes through
 * clearAuthStore as well as the two browser stores.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { tokenOf } from '@/lib/testing/fakeApi'
import {
  clearAuthStore,
  getAuthToken,
  getSavedRememberChoice,
  getStoredUser,
  getTokenUserId,
  isAuthSessionBlocked,
  isDurableSessionConfirmed,
  isSignInConfinedToTab,
  saveRememberChoice,
  setAuthToken,
  setShownUserId,
  setUser,
} from './tokenStore'

/** Makes browser stores refuse what is written, as private modes and full stores do. */
function refuseWrites(...names: ('localStorage' | 'sessionStorage')[]): void {
  for (const name of names) {
    // Taken before the stub replaces the global, so that reads and removals reach the real entries
    // instead of calling the stub again.
    const store = window[name]
    vi.stubGlobal(name, {
      getItem: (key: string) => store.getItem(key),
      removeItem: (key: string) => store.removeItem(key),
      setItem: () => {
        throw new DOMException('Refused', 'QuotaExceededError')
      },
    })
  }
}

beforeEach(() => {
  // Drops a token or user left in module memory. Clearing the browser stores would not reach it,
  // and readAuthStore prefers it to both of them.
  clearAuthStore()
  localStorage.clear()
  sessionStorage.clear()
})

describe('a token', () => {
  test('lives in one browser store at a time, the one that was asked for last', () => {
    expect(setAuthToken('remembered')).toBe(true)
    expect([localStorage.length, sessionStorage.length]).toEqual([1, 0])
    expect(setAuthToken('tab', { remember: false })).toBe(true)
    expect([localStorage.length, sessionStorage.length]).toEqual([0, 1])
    expect(getAuthToken()).toBe('tab')
    setAuthToken('remembered again')
    expect([localStorage.length, sessionStorage.length]).toEqual([1, 0])
  })

  test('falls back to the tab, and leaves no older one behind', () => {
    setAuthToken('old')
    refuseWrites('localStorage')
    expect(setAuthToken('new')).toBe(true)
    // The refused write left "old" in place. Were it not removed, readAuthStore would find it
    // before the "new" that went to sessionStorage.
    expect(localStorage.getItem('halvo.session.token')).toBeNull()
    expect(getAuthToken()).toBe('new')
    expect(isDurableSessionConfirmed()).toBe(false)
  })

  test('lasts as long as the page where the browser keeps nothing', () => {
    refuseWrites('localStorage', 'sessionStorage')
    // False says that the token would be lost on navigation, not that the sign-in failed: the next
    // line still reads it from memory.
    expect(setAuthToken('page')).toBe(false)
    expect(getAuthToken()).toBe('page')
    clearAuthStore()
    expect(getAuthToken()).toBe('')
  })

  test.each([
    [tokenOf('ada'), 'ada'],
    [`x.${btoa('{"userId":"a~~~???"}').replaceAll('+', '-').replaceAll('/', '_')}.x`, 'a~~~???'],
    ['no token', ''],
    ['', ''],
  ])('%s names the user "%s"', (token, userId) => {
    // The second row needs the base64url step: "~~~" encodes to "fn5+" and "???" to "Pz8/", so
    // both replaced characters occur. "no token" has no second part, and parsing the empty payload
    // throws, which yields the empty id.
    expect(getTokenUserId(token)).toBe(userId)
  })
})

test('an unreadable user record counts as none', () => {
  setUser({ id: 'ada' })
  expect(getStoredUser()).toEqual({ id: 'ada' })
  localStorage.setItem('halvo.session.user', '{')
  expect(getStoredUser()).toBeNull()
})

test('the session is blocked while another user is signed in than the page shows', () => {
  setShownUserId('ada')
  setAuthToken(tokenOf('ada'))
  expect(isAuthSessionBlocked()).toBe(false)
  setAuthToken(tokenOf('bob'))
  expect(isAuthSessionBlocked()).toBe(true)
  // An empty shown id switches the check off, and also resets module state that the setup does not
  // touch.
  setShownUserId('')
  expect(isAuthSessionBlocked()).toBe(false)
})

test('"Remember me" is on until switched off, and off where only the tab can remember', () => {
  expect(getSavedRememberChoice()).toBe(true)
  saveRememberChoice(false)
  expect(getSavedRememberChoice()).toBe(false)
  saveRememberChoice(true)
  // The saved "1" stays readable through the stub, so the final false comes from the failed write
  // probe.
  refuseWrites('localStorage')
  expect(isSignInConfinedToTab()).toBe(true)
  expect(getSavedRememberChoice()).toBe(false)
})
