/*
 * Checks where a link ends up: in a new window, on this page, or in the browser that the phone app
 * opens beside itself. The first tests sort addresses, the next ones vary what `window.open` gives
 * back, and the last ones run with a fake phone app. Page navigation is replaced by the spy
 * `leaveFor`, so a test can tell that the page would have left.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { markLiveSession } from '@/lib/live/liveSession'
import { logger } from '@/lib/logging/logger'
import {
  openExternalLink,
  openLinkInNewWindow,
  toOutsideWebUrl,
  toSameOriginPath,
} from '@/lib/platform/openLinks'
import { installNativeWindows, InAppBrowserHandle } from '@/lib/platform/phone/nativeWindows'
import { enterPhoneApp } from '@/lib/platform/testing/fakeNativeRuntime'
import { collectToasts } from '@/lib/testing/collectToasts'

const OUTSIDE = 'https://docs.example.com/guide'
const OWN = `${window.location.origin}/Dashboard?tab=rooms#top`

let leaveFor: ReturnType<typeof vi.fn>

beforeEach(() => {
  leaveFor = vi.spyOn(window.location, 'assign').mockImplementation(() => {})
  vi.spyOn(logger, 'warn').mockImplementation(() => {})
})

it.each([
  [OUTSIDE, OUTSIDE, null],
  [OWN, null, '/Dashboard?tab=rooms#top'],
  ['mailto:ada@example.com', null, null],
  ['http://[', null, null],
])('sorts %s into outside and own', (address, outsideUrl, ownPath) => {
  expect([toOutsideWebUrl(address), toSameOriginPath(address)]).toEqual([outsideUrl, ownPath])
})

describe('a link in a new window', () => {
  // `opened` stands for the browser's answer: an object when it made a window, null when it
  // refused.
  const open = (address: string, opened: object | null) => {
    vi.spyOn(window, 'open').mockReturnValue(opened as Window | null)
    return openLinkInNewWindow(address)
  }

  it('cannot reach back to this page', () => {
    const opened = { opener: window }
    expect(open(OUTSIDE, opened)).toBe(true)
    expect(opened.opener).toBeNull()
  })

  it('opens here when the browser blocks the window', () => {
    expect(open(OUTSIDE, null)).toBe(true)
    expect(leaveFor).toHaveBeenCalledWith(OUTSIDE)
  })

  it('never takes anybody out of a live session', () => {
    const end = markLiveSession()
    // Without a window only this page is left to go to, and `openHere` refuses that during a live
    // session, so the answer is false.
    expect(open(OUTSIDE, null)).toBe(false)
    end()
    expect(leaveFor).not.toHaveBeenCalled()
  })

  it('counts as opened when the desktop shell took it to the browser', () => {
    vi.stubGlobal('halvoDesktop', { isDesktopShell: true })
    // The shell gives no window either, but for an outside address that counts as success, so
    // `openHere` isn't reached.
    expect(open(OUTSIDE, null)).toBe(true)
    expect(leaveFor).not.toHaveBeenCalled()
  })

  it('runs no script', () => {
    expect(open('javascript:alert(1)', {})).toBe(false)
    expect(window.open).not.toHaveBeenCalled()
  })
})

describe('in the phone app', () => {
  const browserUrls = (phone: ReturnType<typeof enterPhoneApp>) =>
    phone.calls.filter((call) => call === 'InAppBrowser.open').length

  // `openExternalLink` reports the failure itself and resolves to false instead of rejecting. The
  // toast shows the address when the clipboard refuses it, so the person can still get at it.
  it.each([
    ['copied', async () => {}, 'The URL was copied to your clipboard.'],
    ['shown', () => Promise.reject(new Error('denied')), OUTSIDE],
  ])('a link that cannot open is %s', async (_what, writeText, description) => {
    enterPhoneApp('ios', { InAppBrowser: { open: () => Promise.reject(new Error('busy')) } })
    vi.stubGlobal('navigator', { clipboard: { writeText } })
    const toasts = collectToasts()
    await expect(openExternalLink(OUTSIDE)).resolves.toBe(false)
    expect(toasts.shown).toMatchObject([{ title: 'Could not open link.', description }])
  })

  it('keeps the app where it is while outside pages open beside it', () => {
    const phone = enterPhoneApp('ios', { InAppBrowser: { open: () => {}, close: () => {} } })
    const openWindow = vi.fn()
    vi.stubGlobal('open', openWindow)
    installNativeWindows()
    document.body.innerHTML = `
      <a id="outside" href="${OUTSIDE}"><b>Guide</b></a><a id="part" href="#part">Part</a>
      <a id="file" href="${OUTSIDE}.pdf" download>File</a><a id="own" href="/Dashboard">Own</a>`
    const isLeftToPage = (id: string) => {
      let isLeft = false
      // Clicks bubble up to `window` last, so `defaultPrevented` tells whether the app's link
      // handling took this one. The click is then stopped in any case, to keep the test page from
      // navigating.
      const stay = (click: Event) => {
        isLeft = !click.defaultPrevented
        click.preventDefault()
      }
      window.addEventListener('click', stay, { once: true })
      document.querySelector<HTMLElement>(`#${id}`)?.click()
      return isLeft
    }
    expect(['outside', 'part', 'file', 'own'].map(isLeftToPage)).toEqual([false, true, true, true])
    expect(browserUrls(phone)).toBe(1)

    window.open(OWN)
    expect(leaveFor).toHaveBeenCalledWith('/Dashboard?tab=rooms#top')
    window.open('mailto:ada@example.com', '_blank')
    expect(openWindow).toHaveBeenCalledWith('mailto:ada@example.com', '_blank')

    // Opened without an address, the handle waits: setting `href` opens the second page. After
    // `close` a new address is only remembered, so the count stays at 2.
    const blank = window.open() as unknown as InAppBrowserHandle
    blank.location.href = OUTSIDE
    expect(browserUrls(phone)).toBe(2)
    blank.close()
    blank.location.href = `${OUTSIDE}/2`
    expect(browserUrls(phone)).toBe(2)
    expect(blank.location.href).toBe(`${OUTSIDE}/2`)
  })
})
