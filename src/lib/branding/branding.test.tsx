/*
 * Checks which brand is shown on a custom domain and for the owner of a room, from the server's
 * answer down to the tab title, icon and style elements. A stubbed fetch and a switchable host
 * check replace the network and the address. Session storage, the document head and the title are
 * shared by the cases, so they are reset before each one, and whatever was rendered is unmounted
 * after it. The provider cases mock no resolver: their answers enter through the same stubbed
 * fetch.
 */
import { act, cleanup, render, renderHook, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { resolveOwnerBranding, useOwnerBrandTitle, type OwnerBrand } from './ownerBrand'
import { resolveWhiteLabel, type WhiteLabelBranding } from './whiteLabel'
import { useBrandAppName, useBranding, WhiteLabelBrandingProvider } from './WhiteLabelBrandingProvider'

/**
 * Vitest moves `vi.mock` above the imports, so the object its factory reads has to be hoisted as
 * well. The mock looks at `isCustom` on every call, which lets a case switch it midway.
 */
const host = vi.hoisted(() => ({ isCustom: true }))
vi.mock('../links/isCustomDomainHost', () => ({ isCustomDomainHost: () => host.isCustom }))

/**
 * Mixes usable values with two that must not get through as they are: an accent that is no color,
 * and a style sheet that tries to close its own element.
 */
const ACME: WhiteLabelBranding = {
  isWhiteLabeled: true,
  appName: 'Acme Live',
  logo_url: 'https://cdn.example/acme.png',
  colors: { primary: '#ff0000', accent: 'nonsense' },
  fontFamily: 'Sora',
  customCss: 'h1 { color: red }</style>',
  faviconUrl: '/acme.ico',
}
/**
 * Has to equal the key that whiteLabel.ts builds from its prefix and the host name, or the cache
 * checks below would look at an empty entry.
 */
const CACHE_KEY = `halvo:white-label:v2:${window.location.hostname}`

const answers = vi.fn<(address: string) => Promise<Response>>()
/**
 * The body of a Response can be read only once, so cases that expect several requests build a
 * fresh one per call with `mockImplementation` instead.
 */
const answer = (data: unknown) => Promise.resolve(Response.json({ success: true, data }))
const brandStyle = (name: string) =>
  document.head.querySelector(`style[data-halvo-whitelabel="${name}"]`)?.textContent
const icon = () => document.head.querySelector('link[rel="icon"]')?.getAttribute('href')

beforeEach(() => {
  host.isCustom = true
  // An entry left from an earlier case would answer an unforced `resolveWhiteLabel` without any
  // request.
  sessionStorage.clear()
  document.head.innerHTML = '<link rel="icon" href="/favicon.ico">'
  document.title = 'Halvo Studio'
  answers.mockReset()
  vi.stubGlobal('fetch', answers)
})
// tabTitle.ts keeps its titles in module variables, so a page left mounted would still decide the
// title in the next case.
afterEach(cleanup)

describe('resolveWhiteLabel', () => {
  it('asks nobody where the host is ours', async () => {
    // The host check comes before everything else, so even `force` leads to null without a
    // request.
    host.isCustom = false
    expect(await resolveWhiteLabel({ force: true })).toBeNull()
    expect(answers).not.toHaveBeenCalled()
  })

  it('asks the custom domain itself when the API is out of reach', async () => {
    // The first request, to the API, rejects; the second goes to the relative "/api" of the custom
    // domain.
    answers.mockRejectedValueOnce(new TypeError('offline')).mockReturnValueOnce(answer(ACME))
    expect(await resolveWhiteLabel()).toEqual(ACME)
    // The pattern ends right after "v=2": only a forced request appends a time stamp.
    expect(answers.mock.calls[1]?.[0]).toMatch(/^\/api\/users\/whitelabel\/resolve\?hostname=.+&v=2$/)
    expect(JSON.parse(sessionStorage.getItem(CACHE_KEY) ?? '')).toEqual(ACME)
  })

  it('remembers only the later of two overlapping answers', async () => {
    // The promise executor runs at once, so the real resolver has replaced this placeholder before
    // the first request is made.
    let answerFirst: (response: Response) => void = () => {}
    answers
      .mockReturnValueOnce(new Promise((resolve) => (answerFirst = resolve)))
      .mockReturnValueOnce(answer(null))
    const first = resolveWhiteLabel({ force: true })
    await resolveWhiteLabel({ force: true })
    // Request 1 answers after request 2 has already stored "no brand". Its number is no longer the
    // latest, so its caller gets ACME but the cache stays empty.
    answerFirst(Response.json({ success: true, data: ACME }))
    expect(await first).toEqual(ACME)
    expect(sessionStorage.getItem(CACHE_KEY)).toBeNull()
  })

  // A missing `data` is an error, unlike `data: null`, which is the valid answer for a domain
  // without a brand.
  it.each([
    [{ success: false, data: null }, 'Invalid white-label resolve envelope'],
    [{ success: true }, 'Invalid white-label resolve envelope'],
    [{ success: true, data: [] }, 'Invalid white-label resolve payload'],
  ])('refuses the answer %j', async (body, message) => {
    answers.mockImplementation(() => Promise.resolve(Response.json(body)))
    await expect(resolveWhiteLabel()).rejects.toThrow(message)
  })
})

const Name = () => {
  const { name, isConfirmedInactiveDomain } = useBranding()
  return <p>{isConfirmedInactiveDomain ? 'inactive' : name}</p>
}
const renderBranded = () =>
  render(
    <WhiteLabelBrandingProvider>
      <Name />
    </WhiteLabelBrandingProvider>,
  )

describe('WhiteLabelBrandingProvider', () => {
  it('dresses the document in the brand and gives its own look back', async () => {
    answers.mockReturnValue(answer(ACME))
    const { unmount } = renderBranded()
    await screen.findByText('Acme Live')
    expect(document.title).toBe('Acme Live')
    expect(icon()).toBe('/acme.ico')
    // "#ff0000" becomes "0 100% 50%" and gets dark ink as its foreground. The unreadable accent
    // leaves no rule at all.
    expect(brandStyle('colors')).toBe(
      ':root {\n  --primary: 0 100% 50%;\n  --primary-foreground: 222 47% 11%;\n  --color-highlight: hsl(var(--primary));\n}',
    )
    expect(brandStyle('font')).toContain('"Sora", Inter')
    expect(brandStyle('custom-css')).toBe('h1 { color: red }')
    unmount()
    expect(document.title).toBe('Halvo Studio')
    expect(icon()).toBe('/favicon.ico')
    // The head starts each case without style elements, so zero means that the provider removed
    // all of its own.
    expect(document.head.querySelectorAll('style')).toHaveLength(0)
  })

  it('turns the whole theme light for a brand with light pages, and dark again after it', async () => {
    document.documentElement.classList.add('dark')
    // `colors` replaces ACME's whole record, so no primary is set here.
    answers.mockReturnValue(answer({ ...ACME, colors: { background: '#ffffff', accent: '#ffee00' } }))
    const { unmount } = renderBranded()
    await screen.findByText('Acme Live')
    expect(document.documentElement.classList.contains('dark')).toBe(false)
    const rules = brandStyle('colors') ?? ''
    // The brand names no card color; this white follows from its background.
    expect(rules).toContain('--card: 0 0% 100%;')
    // The last rule wins: that has to be the brand's own accent, not the one derived from its
    // background.
    expect(rules.lastIndexOf('--accent: 56 100% 50%;')).toBe(rules.lastIndexOf('--accent:'))
    unmount()
    expect(document.documentElement.classList.contains('dark')).toBe(true)
  })

  it('wears the remembered brand from the first picture on and keeps it when the server fails', async () => {
    sessionStorage.setItem(CACHE_KEY, JSON.stringify(ACME))
    answers.mockImplementation(() => Promise.resolve(new Response('', { status: 503 })))
    await act(async () => renderBranded())
    await screen.findByText('Acme Live')
    expect(document.title).toBe('Acme Live')
    // Two calls show that a remembered brand doesn't spare the request, and that both the API and
    // the fallback were tried.
    await waitFor(() => expect(answers).toHaveBeenCalledTimes(2))
    // Lets the updates that follow the second failure run, so that the last check sees the state
    // after it.
    await act(async () => {})
    expect(document.title).toBe('Acme Live')
  })

  it('drops a remembered brand that no longer exists', async () => {
    sessionStorage.setItem(CACHE_KEY, JSON.stringify(ACME))
    // A null answer is a definite "no brand" and clears the entry, whereas the failing server
    // above leaves the brand in place.
    answers.mockReturnValue(answer(null))
    renderBranded()
    await screen.findByText('inactive')
    expect(document.title).toBe('Halvo Studio')
    expect(brandStyle('colors')).toBeUndefined()
    expect(sessionStorage.getItem(CACHE_KEY)).toBeNull()
  })
})

// Names are trimmed, and the product's own name counts as no brand in any letter case.
it.each([
  [{ whiteLabel: { appName: ' Acme ' } }, 'Acme'],
  [{ whiteLabel: { appName: 'HALVO' } }, 'Halvo Studio'],
  [null, 'Halvo Studio'],
])('useBrandAppName of %j is %s', (record, name) => {
  expect(renderHook(() => useBrandAppName(record)).result.current).toBe(name)
})

describe('resolveOwnerBranding', () => {
  // The unusable script address is passed over for the owner's next logo field. In the last row
  // the kit's name is the product's own, so the logo alone makes the brand custom.
  it.each([
    ['nothing', {}, { logoUrl: '/halvo-logo-play-store.png', name: 'Halvo Studio', isCustom: false }],
    [
      'the owner before the kit',
      {
        ownerBrand: { logoDarkUrl: 'javascript:alert(1)', logo_url: '/own.png', companyName: ' Acme ' },
        brandKit: { name: 'Kit', logos: { square_logo_url: '/kit.png' } },
      },
      { logoUrl: '/own.png', name: 'Acme', isCustom: true },
    ],
    [
      'the kit where the owner has nothing',
      {
        ownerBrand: { appName: '' },
        brandKit: { name: 'Halvo Studio', logos: { main_logo_url: '/kit.png' } },
      },
      { logoUrl: '/kit.png', name: 'Halvo Studio', isCustom: true, hasCustomName: false },
    ],
  ])('%s', (_name, records, expected) => {
    expect(resolveOwnerBranding(records)).toMatchObject(expected)
  })
})

describe('useOwnerBrandTitle', () => {
  const owned = (name: string): OwnerBrand => resolveOwnerBranding({ ownerBrand: { appName: name } })
  const Page = ({ owner, pending }: { owner?: string; pending?: boolean }) => {
    useOwnerBrandTitle(owner ? owned(owner) : null, { pending })
    return null
  }

  it('shows the newest owner and, at the end, the title from before', () => {
    // The keys keep Acme's page mounted while Zeta comes and goes, so Acme keeps its symbol and
    // its earlier place among the titles.
    const pages = (...owners: string[]) => owners.map((owner) => <Page key={owner} owner={owner} />)
    const { rerender } = render(pages('Acme'))
    expect(document.title).toBe('Acme')
    rerender(pages('Acme', 'Zeta'))
    expect(document.title).toBe('Zeta')
    rerender(pages('Acme'))
    expect(document.title).toBe('Acme')
    // With no owner left, the title that was remembered before the first one returns.
    rerender([])
    expect(document.title).toBe('Halvo Studio')
  })

  it('never leaves a room link with the waiting title of the page shell', () => {
    // The waiting title is never remembered as the page's own; the product name takes its place,
    // which is what appears once `pending` ends without an owner.
    document.title = 'Loading…'
    const { rerender } = render(<Page pending />)
    expect(document.title).toBe('Loading…')
    rerender(<Page />)
    expect(document.title).toBe('Halvo Studio')
  })
})
