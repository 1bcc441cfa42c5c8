/*
 * Drives an AuthSession through page openings, failing profiles, word from other tabs, live
 * sessions, unsaved work and sign-out, and checks the snapshot that it publishes. The server is
 * played by fakeApi: its latest call decides the answers and returns a list of the requests sent
 * since. Other tabs are played by changing the token store or the browser's storage first and then
 * dispatching a window event. Each test starts on /Dashboard with ada's token stored. The session
 * and its clean-up functions sit in shared variables, so that one afterEach can end them.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { unsavedWork } from '@/lib/guards/unsavedWork'
import { markLiveSession } from '@/lib/live/liveSession'
import { STORAGE_KEYS } from '@/lib/platform/storage'
import { fakeApi, refusal, tokenOf } from '@/lib/testing/fakeApi'
import { markAccountDeleted } from './accountDeletion'
import { AuthSession } from './authSession'
import { TAB_OVERRIDE_EVENT } from './endSession'
import { leaveForSignIn } from './leaveForSignIn'
import { AUTH_NOTICE_KEY, type AuthNotice } from './tabs/authNotices'
import {
  clearAuthStore,
  getAuthToken,
  isAuthSessionBlocked,
  setAuthToken,
  setUser,
  suppressRestore,
} from './tokenStore'

// Tests count the departures on this mock, and nothing navigates away from the page under test.
vi.mock('./leaveForSignIn', () => ({ leaveForSignIn: vi.fn() }))

const ADA = tokenOf('ada')
const PROFILE = 'GET /auth/profile'
const STATUS = 'GET /auth/account-deletion-status'

/**
 * Ending a session posts to clear-token, and coming back to the page asks for the status. An empty
 * status reports neither a sign-out nor a deletion.
 */
const quietRoutes = { 'POST /auth/clear-token': () => ({}), [STATUS]: () => ({}) }

/** The API knows whoever the token names. */
const profileOf = ({ headers }: { headers: Headers }) => {
  // The user id is in the middle part of the token, base64-encoded JSON. Without an Authorization
  // header the payload is '' and JSON.parse throws, so a request without a token never gets a
  // user.
  const payload = headers.get('Authorization')?.split('.')[1] ?? ''
  return { success: true, user: { id: (JSON.parse(atob(payload)) as { userId: string }).userId } }
}

let session: AuthSession
/**
 * Both start as no-ops because afterEach calls them even when a test opened no session or went
 * live in none.
 */
let stop: () => void = () => {}
let endLive: () => void = () => {}

function open(): AuthSession {
  session = new AuthSession()
  stop = session.start()
  return session
}

/**
 * A session starts with isLoadingAuth true, so this waits for the first check to reach its result.
 */
const settled = () => vi.waitFor(() => expect(session.get().isLoadingAuth).toBe(false))

async function openSignedIn(): Promise<void> {
  fakeApi({ ...quietRoutes, [PROFILE]: profileOf })
  // start() only queues the first check as a microtask, so the session is still loading when
  // open() returns.
  open()
  await vi.waitFor(() => expect(session.get().isAuthenticated).toBe(true))
}

/** What the browser does when another tab has written a notice. */
function hearFromOtherTab({ reason, userId = '' }: AuthNotice): void {
  // The notice has three parts separated by colons, with the user id last; the sign-out test below
  // expects the same shape in localStorage. Only the event is sent here, nothing is stored.
  const newValue = `${reason}:1:${userId}`
  window.dispatchEvent(Object.assign(new Event('storage'), { key: AUTH_NOTICE_KEY, newValue }))
}

beforeEach(() => {
  vi.mocked(leaveForSignIn).mockClear()
  vi.stubGlobal('BroadcastChannel', undefined)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  clearAuthStore()
  localStorage.clear()
  sessionStorage.clear()
  // The path matters: on /Dashboard a session that ends leads to the sign-in page, while /my-room
  // works on without one.
  history.replaceState(null, '', '/Dashboard')
  // Comes last, since the clearing above would remove the token again.
  setAuthToken(ADA)
})

afterEach(() => {
  // Goes before stop(), which then drops any check that the end of the live session has started.
  // Tests may have called endLive themselves, so it runs twice for them.
  endLive()
  stop()
  vi.useRealTimers()
})

describe('opening a page', () => {
  test('with a stored token shows its user', async () => {
    await openSignedIn()
    expect(session.get()).toMatchObject({ user: { id: 'ada' }, authError: null, isLoadingAuth: false })
  })

  test('without one takes the session from the durable cookie, and remembers it', async () => {
    clearAuthStore()
    fakeApi({ [PROFILE]: profileOf, 'GET /auth/restore-token': () => ({ success: true, token: ADA }) })
    open()
    await vi.waitFor(() => expect(session.get().user?.id).toBe('ada'))
    // The restored token has to land in localStorage, which the tabs share, because #restoreToken
    // stores it with remember: true.
    expect(localStorage.getItem('halvo.session.token')).toBe(ADA)
  })

  test('without any session is simply signed out', async () => {
    clearAuthStore()
    fakeApi({ 'GET /auth/restore-token': () => refusal(404) })
    open()
    await settled()
    expect(session.get()).toEqual({
      user: null,
      isAuthenticated: false,
      isLoadingAuth: false,
      authError: null,
    })
  })

  test('never shows the user of a token that was replaced meanwhile', async () => {
    const shown: unknown[] = []
    fakeApi({
      [PROFILE]: (request) => {
        // The token changes while ada's profile is on its way, so #onProfile drops that answer and
        // checks the present token. The second request sets the same token for bob again, finds no
        // difference and is accepted.
        setAuthToken(tokenOf('bob'))
        return profileOf(request)
      },
    })
    open().subscribe(() => shown.push(session.get().user?.id))
    await vi.waitFor(() => expect(session.get().user?.id).toBe('bob'))
    expect(shown).not.toContain('ada')
  })
})

describe('a profile that cannot be read', () => {
  test('leaves the user of the last sign-in in place, and is asked for again', async () => {
    vi.useFakeTimers()
    setUser({ id: 'ada', name: 'Kept' })
    let isDown = true
    const sent = fakeApi({ [PROFILE]: (request) => (isDown ? refusal(503) : profileOf(request)) })
    open()
    await vi.advanceTimersByTimeAsync(60_000)
    expect(session.get()).toMatchObject({ user: { name: 'Kept' }, isAuthenticated: true })
    // One request at the start and one retry after each delay of 2, 5, 15 and 30 seconds make
    // five. The last goes out after 52 seconds, and none is scheduled after it.
    expect(sent).toHaveLength(5)
    isDown = false
    await session.checkAppState()
    // The answer of the API has only an id, so a missing name proves that the fresh profile has
    // replaced the stored record.
    expect(session.get().user).not.toHaveProperty('name')
  })

  test("is an error where only somebody else's record is kept", async () => {
    // The token names ada, so the stored record of bob fails the comparison of ids and can't stand
    // in for the missing profile.
    setUser({ id: 'bob' })
    fakeApi({})
    open()
    await settled()
    expect(session.get()).toMatchObject({ user: null, authError: { type: 'profile_unavailable' } })
  })

  test('stays loading while another try looks for the session in the cookie', async () => {
    fakeApi({ [PROFILE]: () => refusal(403) })
    open()
    await settled()
    clearAuthStore()
    fakeApi({ [PROFILE]: profileOf, 'GET /auth/restore-token': () => ({ success: true, token: ADA }) })
    // Not awaited yet: checkAppState runs synchronously up to its first await, so the loading
    // state can be read right after the call.
    const check = session.checkAppState()
    expect(session.get()).toMatchObject({ isLoadingAuth: true, authError: null })
    await check
    expect(session.get()).toMatchObject({ isLoadingAuth: false, user: { id: 'ada' } })
  })

  test('a missing second factor closes the page, but not a live session', async () => {
    await openSignedIn()
    fakeApi({ [PROFILE]: () => refusal(403, { code: 'MFA_REQUIRED' }) })
    endLive = markLiveSession()
    await session.checkAppState()
    expect(session.get()).toMatchObject({ isAuthenticated: true, authError: { type: 'mfa_required' } })
    // This starts no check by itself, as the stored token is still the one last checked. The user
    // goes only with the next refusal, which no longer finds a live session.
    endLive()
    await session.checkAppState()
    expect(session.get()).toMatchObject({ user: null, authError: { type: 'mfa_required' } })
  })

  // The columns are the path, the expected error and how often the page leaves for the sign-in
  // page.
  test.each([
    ['/Dashboard', { type: 'session_ended' }, 1],
    ['/my-room', null, 0],
  ])('a dead token on %s gives the error %j', async (path, authError, departures) => {
    history.replaceState(null, '', path)
    fakeApi({ ...quietRoutes, [PROFILE]: () => refusal(401) })
    open()
    await settled()
    expect(session.get()).toMatchObject({ user: null, isAuthenticated: false, authError })
    // Leaving may come after the loading state has ended, so the count is waited for.
    await vi.waitFor(() => expect(leaveForSignIn).toHaveBeenCalledTimes(departures))
  })
})

describe('word from another tab', () => {
  // Runs after the outer beforeEach, so ada's token is already stored when the session opens.
  beforeEach(openSignedIn)

  const isSignedIn = () => session.get().isAuthenticated
  const signOutElsewhere = (userId: string) => {
    // The other tab has emptied the shared store by the time its notice arrives, so the order here
    // matters.
    clearAuthStore()
    hearFromOtherTab({ reason: 'signed-out', userId })
  }

  test('that this user signed out leads to the sign-in page', async () => {
    signOutElsewhere('ada')
    await vi.waitFor(() => expect(leaveForSignIn).toHaveBeenCalledOnce())
    expect(session.get()).toMatchObject({ user: null, authError: { type: 'auth_required' } })
  })

  test('leaves a public page where it is', async () => {
    history.replaceState(null, '', '/my-room')
    signOutElsewhere('ada')
    await vi.waitFor(() => expect(isSignedIn()).toBe(false))
    expect(session.get().authError).toBeNull()
    expect(leaveForSignIn).not.toHaveBeenCalled()
    expect(sessionStorage.getItem(STORAGE_KEYS.lastUser), 'the next person is somebody else').toBe('')
  })

  test('that this user signed out also ends the sign-in that a public page kept to itself', async () => {
    history.replaceState(null, '', '/my-room')
    const sent = fakeApi(quietRoutes)
    // Unlike signOutElsewhere, this leaves ada's token in the store. The page still holds a
    // sign-in of its own and must end it on the server, too.
    hearFromOtherTab({ reason: 'signed-out', userId: 'ada' })
    await vi.waitFor(() => expect(isSignedIn()).toBe(false))
    expect(sent[0]?.path).toBe('/auth/clear-token?reason=signed-out')
  })

  test('that this user signed out ends a live session without leaving the page', async () => {
    endLive = markLiveSession()
    signOutElsewhere('ada')
    await vi.waitFor(() => expect(session.get().authError).toEqual({ type: 'signed_out' }))
    expect(leaveForSignIn).not.toHaveBeenCalled()
  })

  // Each last column prepares the tab before the notice arrives. In the third row the notice does
  // name this page's user, but the token is a newer one; in the fourth it is the live session that
  // holds the notice off.
  test.each<[string, AuthNotice, () => void]>([
    ['a sign-out of somebody else', { reason: 'signed-out', userId: 'bob' }, clearAuthStore],
    ['the deletion of another account', { reason: 'account-deleted', userId: 'bob' }, () => {}],
    [
      'an old sign-out after a new sign-in',
      { reason: 'signed-out', userId: 'ada' },
      () => setAuthToken(tokenOf('ada', '2')),
    ],
    [
      'a refused session while live',
      { reason: 'session-rejected', userId: 'ada' },
      () => {
        endLive = markLiveSession()
      },
    ],
  ])('does not count: %s', async (_case, notice, prepare) => {
    prepare()
    // Read after prepare(), which may have changed or removed the token. The notice must leave it
    // exactly so.
    const token = getAuthToken()
    hearFromOtherTab(notice)
    // No event marks that nothing happened, so a short pause gives a wrong reaction time to show.
    await new Promise((resolve) => setTimeout(resolve, 10))
    expect([isSignedIn(), getAuthToken()]).toEqual([true, token])
  })

  test.each([
    ['a sign-in without "Remember me" there leaves this tab its own', () => {}, ADA],
    ['a sign-out there takes it from this tab, too', suppressRestore, ''],
  ])('that the shared sign-in is gone: %s', (_case, endElsewhere, kept) => {
    endElsewhere()
    // The key has to be looked up before clearAuthStore removes the entry.
    const key = Object.keys(localStorage).find((name) => localStorage.getItem(name) === ADA)
    clearAuthStore()
    window.dispatchEvent(Object.assign(new Event('storage'), { key, newValue: null }))
    // #keepOwnSignIn decides about the token alone: it stores the checked one for this tab, or
    // does nothing once restoring is suppressed. The snapshot still shows the user in both rows.
    expect([getAuthToken(), isSignedIn()]).toEqual([kept, true])
  })

  test('missed while live is made up for: a sign-out ends the session here, but not the next sign-in', async () => {
    endLive = markLiveSession()
    // This status makes up for the notice that was missed: it says that the user has signed out.
    fakeApi({ ...quietRoutes, [STATUS]: () => ({ signedOut: true }) })
    const next = tokenOf('bob')
    setAuthToken(next)
    window.dispatchEvent(new Event('focus'))
    await vi.waitFor(() => expect(session.get().authError).toEqual({ type: 'signed_out' }))
    // The token of bob belongs to a later sign-in, so ending ada's session must not remove it.
    expect(getAuthToken()).toBe(next)
  })

  test('that was left alone for the sake of a live session counts when it is over', async () => {
    endLive = markLiveSession()
    clearAuthStore()
    hearFromOtherTab({ reason: 'session-rejected', userId: 'ada' })
    expect(isSignedIn()).toBe(true)
    // #onLiveSessionChange now finds an empty token where ada's was checked, and runs the check
    // that was put off.
    endLive()
    await vi.waitFor(() => expect(isSignedIn()).toBe(false))
  })

  test('of a deleted account is also noticed on return, and told once', async () => {
    markAccountDeleted('ada')
    window.dispatchEvent(new Event('focus'))
    window.dispatchEvent(new Event('focus'))
    await vi.waitFor(() => expect(leaveForSignIn).toHaveBeenCalledOnce())
    expect(session.get().authError).toEqual({ type: 'account_deletion', status: { completed: true } })
  })
})

describe('a session that ends while somebody is writing', () => {
  const REFUSED = { ...quietRoutes, [PROFILE]: () => refusal(401) }
  const writing = async () => {
    await openSignedIn()
    unsavedWork.set('editor', () => Promise.resolve(false))
    // Must follow openSignedIn, which installs an API that accepts the token.
    fakeApi(REFUSED)
  }
  // The registry outlives a test, and an entry left in it would make later pages wait for their
  // user, too.
  afterEach(() => unsavedWork.clear())

  test.each<[string, () => void]>([
    ['as the page’s connection is refused', () => void session.checkAppState()],
    [
      'as another tab tells',
      () => {
        clearAuthStore()
        hearFromOtherTab({ reason: 'session-rejected', userId: 'ada' })
      },
    ],
  ])('%s, leaves them their page until they have signed in again', async (_case, end) => {
    await writing()
    const wasTakenDown = vi.fn()
    // Any loading state, however short, would remove the editor from the page. The final snapshot
    // can't show that, so every change is watched.
    session.subscribe(() => session.get().isLoadingAuth && wasTakenDown())
    end()
    await vi.waitFor(() => expect(session.get().authError).toEqual({ type: 'sign_in_again' }))
    // A socket that is refused, too, asks for another check.
    await session.checkAppState()
    // A waiting page goes to #goOn, which finds no token in the store or the cookie and returns
    // without touching the snapshot.
    expect(session.get()).toMatchObject({ user: { id: 'ada' }, isLoadingAuth: false })
    expect([getAuthToken(), vi.mocked(leaveForSignIn).mock.calls]).toEqual(['', []])
    expect(wasTakenDown).not.toHaveBeenCalled()

    fakeApi({ ...quietRoutes, [PROFILE]: profileOf })
    setAuthToken(ADA)
    // The focus makes the page look at the store again. The token names the user still shown, so
    // the profile is read without a loading state.
    window.dispatchEvent(new Event('focus'))
    await vi.waitFor(() => expect(session.get()).toMatchObject({ isAuthenticated: true, authError: null }))
  })

  test('shows nothing of theirs to whoever signs in instead', async () => {
    await writing()
    // Awaited, so that the refusal has been dealt with before bob's token is stored.
    await session.reloadUser()
    setAuthToken(tokenOf('bob'))
    window.dispatchEvent(new Event('focus'))
    await vi.waitFor(() => expect(session.get().authError).toEqual({ type: 'account_changed' }))
  })
})

test('a page on which somebody was writing waits for them when another account is signed in beside it', async () => {
  await openSignedIn()
  unsavedWork.set('editor', () => Promise.resolve(false))
  const isTakenDown = vi.fn()
  session.subscribe(() => session.get().isLoadingAuth && isTakenDown())
  const key = 'halvo.session.token'
  const signIn = (token: string) => {
    // Written past this tab's token store, as a sign-in in another tab would be.
    localStorage.setItem(key, token)
    window.dispatchEvent(new Event('storage'))
  }
  signIn(tokenOf('bob'))
  const waiting = { user: { id: 'ada' }, authError: { type: 'account_changed' } }
  expect(session.get()).toMatchObject(waiting)
  expect(getAuthToken(), 'the page loads nothing with the session of the other').toBe('')
  // A request of the page that is refused without a session asks for another check.
  await session.checkAppState()
  expect(session.get()).toMatchObject(waiting)
  // The page holds an empty token for itself while the shared entry stays bob's. The check has
  // released that hold, seen a foreign token and covered the page again.
  expect([getAuthToken(), localStorage.getItem(key)]).toEqual(['', tokenOf('bob')])
  // The other signs out.
  localStorage.removeItem(key)
  window.dispatchEvent(new StorageEvent('storage', { key, newValue: null }))
  // #keepOwnSignIn does nothing on a page covered for another account, so bob's sign-out doesn't
  // bring ada's old token back.
  expect(session.get()).toMatchObject(waiting)

  signIn(ADA)
  await vi.waitFor(() => expect(session.get()).toMatchObject({ user: { id: 'ada' }, authError: null }))
  expect([getAuthToken(), isTakenDown.mock.calls]).toEqual([ADA, []])
  // This test is outside the group whose afterEach clears the registry.
  unsavedWork.clear()
})

test('a page never turns into the page of the user who signed in elsewhere', async () => {
  vi.useFakeTimers()
  setUser({ id: 'ada' })
  const sent = fakeApi({ [PROFILE]: () => refusal(503) })
  open()
  // Long enough for the first check to fail and the stored user to be shown, but short of the
  // first retry after 2 seconds.
  await vi.advanceTimersByTimeAsync(100)
  setAuthToken(tokenOf('bob'))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(session.get().user?.id).toBe('ada')
  expect(isAuthSessionBlocked()).toBe(true)
  // The retry timer does fire, but it finds the session blocked and neither asks the server nor
  // schedules another try.
  expect(sent).toHaveLength(1)
})

test('covers its page once another tab has signed somebody else in, but only after a live session', async () => {
  await openSignedIn()
  const hearOfSignIn = () => window.dispatchEvent(new Event('storage'))
  hearOfSignIn()
  expect(session.get().authError).toBeNull()

  endLive = markLiveSession()
  setAuthToken(tokenOf('bob'))
  hearOfSignIn()
  expect(session.get().authError).toBeNull()
  expect(getAuthToken(), 'the meeting goes on as its host').toBe(ADA)
  endLive()
  // Ending the live session releases ada's held token, so the one stored meanwhile shows through.
  // With nothing unsaved, the cover doesn't replace it by an empty one.
  expect(getAuthToken()).toBe(tokenOf('bob'))
  expect(session.get()).toMatchObject({ user: { id: 'ada' }, authError: { type: 'account_changed' } })
  expect(isAuthSessionBlocked(), 'what the covered page still saves is refused').toBe(true)

  // Without unsaved work the page isn't waiting for ada, so an explicit check takes up bob's
  // session.
  await session.checkAppState()
  expect(session.get()).toMatchObject({ user: { id: 'bob' }, authError: null })
  setAuthToken(ADA)
  hearOfSignIn()
  expect(session.get().authError).toEqual({ type: 'account_changed' })
})

test('shows nobody, and then whom the browser knows, once the sign-in of this tab alone is over', async () => {
  // A sign-in for this tab alone goes before the shared one, so bob's token, stored next, stays
  // out of sight until this one is forgotten.
  setAuthToken(ADA, { remember: false })
  await openSignedIn()
  localStorage.setItem('halvo.session.token', tokenOf('bob'))
  const tell = (reason: string) =>
    window.dispatchEvent(new CustomEvent(TAB_OVERRIDE_EVENT, { detail: { reason } }))
  tell('another')
  expect(session.get().user?.id).toBe('ada')
  tell('expired_tab_override')
  // Read before the check can finish: ada must be gone at once, not only when bob's profile
  // arrives.
  expect(session.get()).toMatchObject({ user: null, isAuthenticated: false, isLoadingAuth: true })
  await vi.waitFor(() => expect(session.get().user?.id).toBe('bob'))
  expect(sessionStorage.getItem('halvo.session.token')).toBeNull()
})

test('signing out ends the session everywhere and leaves the page', async () => {
  await openSignedIn()
  // A fresh list, so that its first entry is a request of the sign-out and not of the opening.
  const sent = fakeApi(quietRoutes)
  await session.logout()
  expect(getAuthToken()).toBe('')
  expect(sent[0]?.path).toBe('/auth/clear-token?reason=signed-out')
  expect(localStorage.getItem(AUTH_NOTICE_KEY)).toMatch(/^signed-out:.+:ada$/)
  expect(leaveForSignIn).toHaveBeenCalledOnce()
})

test('a page that "Back" brings up after a sign-out shows nothing of its user, and loads anew', async () => {
  // Mocked, so that the page under test stays and its snapshot can be read afterwards.
  const reload = vi.spyOn(location, 'reload').mockReturnValue()
  // A persisted pageshow means that the browser brought the page back from its cache with its old
  // state in memory.
  const comeBack = () => window.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }))
  await openSignedIn()
  comeBack()
  expect(reload).not.toHaveBeenCalled()
  clearAuthStore()
  comeBack()
  expect(reload).toHaveBeenCalledOnce()
  // The user is removed before the reload, so the old page shows nothing while the new one loads.
  expect(session.get()).toMatchObject({ user: null, isLoadingAuth: true })
})
