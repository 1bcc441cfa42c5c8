/*
 * Checks what a tab forgets when the script loads: its entry to a room after somebody was led here
 * from outside, and the former user's data once another person signs in or the user has signed
 * out. It also checks the reload for a second invite in the same tab. The script works on import,
 * so the tests prepare address, storage or navigation, reset the modules and then import it. Its
 * listeners stay on the window between tests.
 */
import { expect, it, vi } from 'vitest'
import { signOutCurrentUser } from '@/lib/session/endSession'
import { fakeApi, tokenOf } from '@/lib/testing/fakeApi'

// This comes first, because each import leaves a listener.
it('begins anew when the next patient opens a link that differs in its fragment alone', async () => {
  const reload = vi.spyOn(location, 'reload').mockReturnValue()
  const key = 'halvo-prejoin-completion'
  // Set before the import, because the script reads the first invite once, as it loads.
  location.hash = '#visitInvite=first'
  vi.resetModules()
  await import('./forgetEntry')
  sessionStorage.setItem(key, 'kept')
  const open = (fragment: string) => {
    location.hash = fragment
    window.dispatchEvent(new Event('hashchange'))
    // The calls add up over the whole test, so the fragments that must not reload have to come
    // before the one that must.
    return [reload.mock.calls.length > 0, sessionStorage.getItem(key)]
  }
  expect([open('#main'), open('#visitInvite=first')]).toEqual(Array(2).fill([false, 'kept']))
  expect(open('#visitInvite=second')).toEqual([true, null])
})

const OUTSIDE = 'https://shop.example.com/'

// The columns are navigation type, referrer, what is left, and an optional fragment. Going back or
// forward forgets the entry only with an invite in the address. The host that merely begins with
// the page's origin counts as outside, since the script compares the origin with its closing
// slash.
it.each([
  ['reload', OUTSIDE, 'kept'],
  ['back_forward', OUTSIDE, 'kept'],
  ['back_forward', OUTSIDE, null, '#visitInvite=first'],
  ['reload', OUTSIDE, 'kept', '#visitInvite=first'],
  ['navigate', `${location.origin}/Login`, 'kept'],
  ['navigate', OUTSIDE, null],
  ['navigate', `${location.origin}.example.com/`, null],
  ['navigate', '', null],
])(
  'what a tab knows of its last entry, after a "%s" from "%s": %s',
  async (type, referrer, left, hash = '') => {
    location.hash = hash
    // The first key is removed by its name, the second is found by its prefix.
    const keys = ['halvo-prejoin-completion', 'halvo-rejoin:/demo']
    for (const key of keys) sessionStorage.setItem(key, 'kept')
    vi.spyOn(performance, 'getEntriesByType').mockReturnValue([{ type } as PerformanceNavigationTiming])
    vi.spyOn(document, 'referrer', 'get').mockReturnValue(referrer)
    vi.resetModules()
    await import('./forgetEntry')
    expect(keys.map((key) => sessionStorage.getItem(key))).toEqual([left, left])
  },
)

it('leaves the entry of the room around it alone, where a site on stage leads here', async () => {
  sessionStorage.setItem('halvo-prejoin-completion', 'kept')
  vi.spyOn(performance, 'getEntriesByType').mockReturnValue([
    { type: 'navigate' } as PerformanceNavigationTiming,
  ])
  // A parent other than the window itself marks a framed page, which the script checks before it
  // looks at the navigation.
  vi.spyOn(window, 'parent', 'get').mockReturnValue({} as Window)
  vi.resetModules()
  await import('./forgetEntry')
  expect(sessionStorage.getItem('halvo-prejoin-completion')).toBe('kept')
})

it('keeps what a tab knows of its room for whoever signs in again, and for nobody else', async () => {
  fakeApi({ '*': () => ({}) })
  // Without a navigation entry the rule about outside links doesn't apply, which leaves the rule
  // about users alone to act.
  vi.spyOn(performance, 'getEntriesByType').mockReturnValue([])
  const signIn = async (token: string) => {
    sessionStorage.setItem('halvo.session.token', token)
    vi.resetModules()
    await import('./forgetEntry')
    return [sessionStorage.getItem('halvo-prejoin-name'), sessionStorage.getItem('halvo.session.token')]
  }
  await signIn(tokenOf('ana'))
  sessionStorage.setItem('halvo-prejoin-name', 'Ana')
  // A missing user is not a different user, so the name stays, and so does the memory of who was
  // here last.
  expect(await signIn('')).toEqual(['Ana', ''])
  expect(await signIn(tokenOf('ana', 'later'))).toEqual(['Ana', tokenOf('ana', 'later')])
  // Another user empties the tab, but the new token survives because its key has a kept prefix.
  expect(await signIn(tokenOf('ben'))).toEqual([null, tokenOf('ben')])

  sessionStorage.setItem('halvo-prejoin-name', 'Ben')
  await signOutCurrentUser()
  // The first load after a sign-out empties the tab and drops the mark of the sign-out. That is
  // why the next name, Gus, outlives the load after it.
  expect(await signIn('')).toEqual([null, ''])
  sessionStorage.setItem('halvo-prejoin-name', 'Gus')
  expect(await signIn('')).toEqual(['Gus', ''])
})
