/*
 * Checks the tracker's helpers without rendering the component: which registry page a path counts
 * for, when a repeated view counts again, and which origins may hear the page's address. The last
 * part uses a made-up window, because a test page has no embedding parent.
 */
import { expect, it, vi } from 'vitest'
import { isNewPageView, pageKeyOfPath, postAddressToParent } from './AppUsageTracker'

// The last path ends in an incomplete percent escape, which must give no page instead of an
// exception.
it.each([
  ['/', 'Dashboard'],
  ['/viewer/', 'Viewer'],
  ['/ADMIN/team', 'Admin'],
  ['/myroom', undefined],
  ['/%E0%A4%A', undefined],
])('%s counts as a view of %s', (path, page) => {
  expect(pageKeyOfPath(path)).toBe(page)
})

it('counts the same page again after half a minute only', () => {
  const last = { userId: 'u', page: 'Admin', at: 1000 }
  // 30,999 - 1,000 is 29,999 ms, just short of the 30,000 that a repeat needs; one millisecond
  // later it counts.
  expect(isNewPageView(last, 'Admin', 30_999)).toBe(false)
  expect(isNewPageView(last, 'Admin', 31_000)).toBe(true)
  expect(isNewPageView(last, 'Dashboard', 1001)).toBe(true)
})

function makeFrame(parentOrigin?: string) {
  const postMessage = vi.fn()
  const { origin } = location
  // The parent is another object than the frame itself, which is how postAddressToParent
  // recognizes an embedded page. Without ancestorOrigins, it has to post without knowing who the
  // parent is.
  const frame = {
    parent: { postMessage },
    location: {
      origin,
      href: `${origin}/invite/secret`,
      ancestorOrigins: parentOrigin ? [parentOrigin] : undefined,
    },
  }
  return { frame: frame as unknown as Window, postMessage }
}

it('tells its address to nobody but an embedding page of ours', () => {
  const foreign = makeFrame('https://evil.example')
  postAddressToParent(foreign.frame)
  expect(foreign.postMessage).not.toHaveBeenCalled()

  const own = makeFrame(location.origin)
  postAddressToParent(own.frame)
  const message = { type: 'app_changed_url', url: `${location.origin}/invite/secret` }
  expect(own.postMessage.mock.calls).toEqual([[message, location.origin]])

  const unknown = makeFrame()
  postAddressToParent(unknown.frame)
  // With an unknown parent, the target origin is the only protection: the browser drops a message
  // whose target doesn't match, but '*' would let any site read it.
  expect(unknown.postMessage.mock.calls.map(([, target]) => target as string)).not.toContain('*')

  const post = vi.spyOn(window, 'postMessage')
  postAddressToParent(window)
  expect(post).not.toHaveBeenCalled()
})
