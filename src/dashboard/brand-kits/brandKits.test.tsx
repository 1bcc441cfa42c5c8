/*
 * Tests the brand-kit editor from its pure rules up to the mounted page. The rule tests turn a
 * partial record into a full kit with editableKit and read what the checks, the payload and the
 * preview identity make of it. The form tests drive useKitForm directly, handing it newer stored
 * copies as rerenders. The last test mounts the whole editor against a fake API and changes what
 * the server answers halfway through.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { BrowserRouter, MemoryRouter, Route, Routes } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import BrandKitEditor from './editor/BrandKitEditor'
import { checkBrandKit, lowContrastOf, payloadOf, previewIdentity, withValue } from './editor/kitRules'
import { useKitForm } from './editor/useKitForm'
import { brandKitSummaryChips, decorateBrandKits, editableKit } from './kitRecords'
import { KitCard } from './library/KitCard'
import { BRAND_KIT_TEMPLATES } from './library/templates'
import type { KitActions } from './library/useKitActions'

// Components that ask for the signed-in user get null here, so they render without a session
// provider around them.
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))
// Queries on screen search the whole document, so a tree left over from one test could answer for
// the next.
afterEach(cleanup)

// A row with /^$/ expects an empty blocker, which means the kit can be saved. Length is counted
// after trimming: 25 times "ab" is 50 characters and passes even between spaces, while one more
// letter makes 51. Four equal letters pass and five do not. The unreadable muted_color blocks
// nothing, because only primary, accent, background and text are checked.
it.each([
  [{ name: '  ' }, 'Add a name'],
  [{ name: ' a ' }, 'at least 2'],
  [{ name: 'aaaaa' }, 'repeated'],
  [{ name: `${'ab'.repeat(25)}c` }, 'exceed 50'],
  [{ name: 'Acme', description: 'x'.repeat(501) }, 'exceed 500'],
  [{ name: 'Acme', colors: { text: 'red' } }, 'Choose valid'],
  [{ name: 'aaaa', colors: { primary: '#abc', muted_color: 'junk' } }, /^$/],
  [{ name: ` ${'ab'.repeat(25)} ` }, /^$/],
])('says of %j why it cannot be saved: %s', (kit, reason) =>
  expect(checkBrandKit(editableKit(kit)).blocker).toMatch(reason),
)

it('warns of weak contrast, which no template has', () => {
  // The first grey on white has a ratio just under the limit and reads "4.5" only through
  // rounding, since the comparison uses the unrounded ratio. The second is readable without its
  // "#" and just passes. "grey" is not read as a color, so no ratio is worked out and nothing is
  // reported.
  expect(['#777777', '767676', 'grey'].map((color) => lowContrastOf(color, '#fff'))).toEqual([
    '4.5',
    undefined,
    undefined,
  ])
  const weak = BRAND_KIT_TEMPLATES.filter(
    ({ colors }) =>
      lowContrastOf(colors.secondary_text, colors.background) || lowContrastOf(colors.text, colors.primary),
  )
  expect(weak.map(({ name }) => name)).toEqual([])
})

it('counts and sends each field in one spelling, and stores colors that a browser can paint', () => {
  // One logo under two spellings must count once, and " Acme " and "acme" must count as the same
  // name.
  const answered = { id: 'k', name: ' Acme ', logos: { main_logo_url: '/a.png', mainLogoUrl: '/a.png' } }
  const [shown, twin] = decorateBrandKits([answered, { name: 'acme' }])
  expect([shown && brandKitSummaryChips(shown), twin?.isDuplicateName]).toMatchObject([
    [{ label: 'Logos', count: 1 }],
    true,
  ])
  if (shown) render(<KitCard kit={shown} actions={{} as KitActions} />)
  expect(screen.queryByText('1 Logo')).not.toBeNull()

  // Setting one system color by hand clears its own automatic flag and leaves the others on.
  const payload = payloadOf(withValue(editableKit(answered), 'colors.error_color', 'ff0000'))
  expect(JSON.stringify(payload)).not.toMatch(/mainLogoUrl|"id"/)
  expect(payload).toMatchObject({
    name: 'Acme',
    colors: { error_color: '#ff0000' },
    system_color_auto_flags: { error_color: false, success_color: true },
  })
})

it('takes a newer copy only while nothing is unsaved, and keeps what was typed during a save', () => {
  const { result, rerender } = renderHook(useKitForm, { initialProps: { name: 'One' } })
  rerender({ name: 'Two' })
  expect(result.current).toMatchObject({ kit: { name: 'Two' }, isChanged: false })

  act(() => result.current.setValue('name', 'Sent'))
  // The copy that was sent is held here, because the kit moves on when the description is typed.
  // Marking the later kit as saved would pass the description off as stored.
  const sent = result.current.kit
  act(() => result.current.setValue('description', 'Typed meanwhile'))
  act(() => result.current.markSaved(sent))
  rerender({ name: 'Sent' })
  expect(result.current).toMatchObject({ kit: { description: 'Typed meanwhile' }, isChanged: true })
})

it.each([
  [{}, false],
  [{ name: 'example.com' }, true],
])('asks before a new kit that starts with %j is left: %s', (start, asks) => {
  const { result } = renderHook(() => useKitForm(start, true), { wrapper: BrowserRouter })
  // Only a cancelable event records preventDefault, so without this flag defaultPrevented would
  // stay false in both cases.
  const leaving = new Event('beforeunload', { cancelable: true })
  window.dispatchEvent(leaving)
  expect([result.current.isChanged, leaving.defaultPrevented]).toEqual([asks, asks])
})

it('shows whom the previews are for by the first name that is filled in', () => {
  // The empty name is skipped for full_name, and with no title the role falls back to the company.
  const user = { name: '', full_name: ' ada lovelace king ', username: 'ada' }
  expect(previewIdentity((words) => words, user, { company_name: '', companyName: 'Acme' })).toEqual({
    name: 'ada lovelace king',
    role: 'Acme',
    org: 'Acme',
    initials: 'AL',
  })
})

it('leaves somebody the kit that they edit when a colleague has deleted it', async () => {
  const kits = [{ id: 'k', name: 'Acme' }]
  fakeApi({ 'GET /entities/brand-kit': () => kits, '*': () => ({}) })
  const cache = new QueryClient()
  render(
    <QueryClientProvider client={cache}>
      <MemoryRouter initialEntries={['/kits/k']}>
        <Routes>
          <Route path="/kits/:id" element={<BrandKitEditor />} />
        </Routes>
      </MemoryRouter>
    </QueryClientProvider>,
  )
  fireEvent.change(await screen.findByLabelText('Name'), { target: { value: 'Acme North' } })
  // The handler returns this same array, so emptying it makes the next fetch answer with no kits.
  kits.pop()
  await act(() => cache.invalidateQueries())
  // Shows that the refetch really emptied the list, so the name below survives by the editor's
  // doing and not through a stale cache.
  expect(cache.getQueryData(['brandKits'])).toEqual([])
  expect(screen.getByLabelText('Name')).toHaveProperty('value', 'Acme North')
})
