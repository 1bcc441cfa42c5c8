/*
 * Runs the whole agency portal against a fake API and checks what a user sees and what is sent.
 * Each test opens one tab by its address, with its own routes and a fresh query cache, then types
 * and presses as a user would. The recorded requests show what was saved, and a refresh of all
 * queries shows what survives new or failed answers. Tab pages load lazily, so the first search on
 * a page gets a longer wait.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import Agency from './AgencyPage'

// The portal is rendered without an AuthProvider around it, so useAuth is replaced by one that
// reports no user.
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))
afterEach(cleanup)

/**
 * Answers both 'me' and 'overview' unless a test overrides them. Member m1, Yuki, is the one whom
 * the addresses with member=m1 refer to.
 */
const OVERVIEW = {
  agency: { name: 'Northlight', supportEmail: 'help@example.com' },
  members: [{ id: 'm1', name: 'Yuki', status: 'active' }],
}
/**
 * Ten seconds for one search, within the twenty that each test gets, because the page's module may
 * still have to be imported.
 */
const PATIENT = { timeout: 10_000 }

/**
 * The tab goes into the address as it stands, so 'communications&member=m1' sets a second
 * parameter as well. The test's routes are spread last and therefore replace a default of the same
 * name.
 */
function open(tab: string, routes: Parameters<typeof fakeApi>[0]) {
  const sent = fakeApi({
    'GET /agency/me': () => ({ data: OVERVIEW }),
    'GET /agency/overview': () => ({ data: OVERVIEW }),
    ...routes,
  })
  // A new client for each call, so that no answer cached by one test reaches another.
  const cache = new QueryClient()
  render(
    <QueryClientProvider client={cache}>
      <MemoryRouter initialEntries={[`/agency?tab=${tab}`]}>
        <Agency />
      </MemoryRouter>
    </QueryClientProvider>,
  )
  // Without a filter, this marks every query stale and refetches those in use. It resolves even
  // when a refetch fails, which the tests of failed refreshes rely on.
  return { sent, refresh: () => act(() => cache.invalidateQueries()) }
}
const field = (label: string) => screen.findByLabelText<HTMLInputElement>(label, {}, PATIENT)
/**
 * Sets the whole value in one change event, replacing what the field held, and waits for the field
 * to appear first.
 */
const type = async (label: string, value: string) =>
  fireEvent.change(await field(label), { target: { value } })
const press = (name: string) => fireEvent.click(screen.getByText(name))

it('saves one group of settings, keeps what was typed in the others, and says a fault at its field', async () => {
  const { sent, refresh } = open('settings', {
    'PATCH /agency/settings': () => ({ data: { agency: { ...OVERVIEW.agency, name: 'Aurora' } } }),
  })
  // Three groups of settings are edited, but only the one with the company name is saved. 'nodot'
  // is there to be refused as a domain.
  await type('Sender name', 'Front desk')
  await type('Domain', 'nodot')
  await type('Company Name', ' Aurora ')
  press('Save Settings')
  await screen.findByText('Settings saved.')
  const saved = sent.find(({ method }) => method === 'PATCH')
  // ' Aurora ' arrives trimmed, and neither the sender name nor the domain travels with it.
  expect(saved?.body).toEqual({ companyName: 'Aurora', emailNotifications: {} })
  await refresh()
  // The refresh has brought a server answer without the unsaved texts. They must still be in their
  // fields, and the refused domain must be marked at its own field while the earlier success note
  // stays.
  press('Save Domain')
  expect((await field('Sender name')).value).toBe('Front desk')
  expect((await field('Domain')).getAttribute('aria-invalid')).toBe('true')
  expect(screen.queryByText('Settings saved.')).not.toBeNull()
  // Editing the saved group again withdraws its note, since the note no longer describes what the
  // field holds.
  await type('Company Name', 'Aurora Rooms')
  expect(screen.queryByText('Settings saved.')).toBeNull()
}, 20_000)

it('keeps a message to one member through a failed refresh, repeats its send under one key, and closes at a refusal', async () => {
  // The fake reads this variable at each request, so assigning it changes what the next refresh
  // gets.
  let status = 200
  const { sent, refresh } = open('communications&member=m1', {
    'GET /agency/me': () => (status === 200 ? { data: OVERVIEW } : refusal(status, { message: 'No agency' })),
    'GET /agency/communications': () => ({ data: { audiences: [], messages: [] } }),
    'POST /agency/communications': () => refusal(502, { message: 'Lost' }),
  })
  await type('Subject', 'News')
  await type('Message', 'Half written')
  // Neither a server error nor an ended session may close the page. Only the 403 at the end of the
  // test does.
  for (const failure of [500, 401]) {
    status = failure
    await refresh()
  }
  for (let attempt = 0; attempt < 2; attempt += 1) {
    press('Send Message')
    await screen.findByText('Lost')
  }
  const posts = sent.filter(({ method }) => method === 'POST')
  expect(posts[0]?.body).toMatchObject({ audience: 'member:m1' })
  const keys = posts.map(({ headers }) => new Headers(headers).get('Idempotency-Key'))
  // The first key must be a string and the second equal to it. Comparing the two alone would also
  // pass if both were null.
  expect(keys).toEqual([expect.any(String), keys[0]])
  expect((await field('Message')).value).toBe('Half written')
  status = 403
  await refresh()
  await screen.findByText('No agency')
}, 20_000)

it('offers a message to all members when one opens the page again that was opened for a single one', async () => {
  open('communications&member=m1', {})
  // The patterns match only the start of a button's name, because the recipient count follows the
  // label.
  const isChosen = async (name: RegExp) =>
    (await screen.findByRole('button', { name }, PATIENT)).getAttribute('aria-pressed')
  expect(await isChosen(/^Yuki/)).toBe('true')
  // Leaving the tab removes the member from the address and unmounts the page, so the composer
  // starts afresh with everybody.
  fireEvent.click(screen.getByRole('button', { name: 'Dashboard' }))
  fireEvent.click(screen.getByRole('button', { name: 'Communications' }))
  expect(await isChosen(/^All Members/)).toBe('true')
}, 20_000)

it('says why a logo was refused, until the branding is edited further', async () => {
  open('branding', {})
  const name = await field('Company Name')
  const logo = name.form!.elements.namedItem('logoUrl') as HTMLInputElement
  fireEvent.change(logo, { target: { files: [new File(['x'], 'logo.ico')] } })
  await screen.findByText('Upload a PNG, JPG, GIF, WebP, or SVG file.')
  await type('Company Name', 'Aurora')
  expect(screen.queryByText('Upload a PNG, JPG, GIF, WebP, or SVG file.')).toBeNull()
}, 20_000)

it('refuses a mistyped color instead of saving another one, and completes a short one', async () => {
  const { sent } = open('branding', { 'PATCH /agency/settings': () => ({ data: OVERVIEW }) })
  // Leaves the field before saving, as a user would, so that whatever the page does on blur has
  // happened by then.
  const leave = async (typed: string) => {
    await type('Accent Color', typed)
    fireEvent.blur(await field('Accent Color'))
    press('Save Branding')
  }
  await leave('orange')
  await screen.findByText('Brand colors must be valid hex values.')
  await leave('f80')
  await screen.findByText('Branding saved.')
  const saved = sent.filter(({ method }) => method === 'PATCH')
  // One request in all: 'orange' sent nothing, and 'f80' became '#ff8800' by doubling each digit.
  expect(saved.map(({ body }) => body)).toEqual([{ colors: { accent: '#ff8800' } }])
}, 20_000)

it('asks nothing of a refused file again, nor of a batch that has become members', async () => {
  const { sent } = open('bulk-onboard', {
    'POST /agency/bulk-onboard/preview': ({ body }) => {
      // One route serves both kinds of preview: a body with csvText is refused, and one with typed
      // rows comes back with each row valid.
      const { csvText, rows } = body as { csvText: string; rows: { email: string }[] }
      if (csvText) return refusal(400, { message: 'No column "email"' })
      return {
        data: {
          rows: rows.map(({ email }) => ({ email, status: 'valid', errors: [], skippedReasons: [] })),
          summary: {},
        },
      }
    },
    'POST /agency/bulk-onboard/commit': () => ({
      data: {
        rows: [{ email: 'ana@example.com', status: 'created', errors: [], skippedReasons: [] }],
        summary: {},
      },
    }),
  })
  const email = await field('Email')
  // The file has a Name column and no email column, which fits the refusal that the fake gives.
  fireEvent.change(document.querySelector('input[type=file]')!, {
    target: { files: [new File(['Name\nAna'], 'people.csv')] },
  })
  await screen.findByText('No column "email"')
  await type('Email', 'Ana@example.com')
  press('Continue')
  fireEvent.click(await screen.findByText('Commit 1 Row'))
  await screen.findByText('Commit Result')
  // The typed row is emptied after the commit, although the answer spells its address with a small
  // 'a'.
  expect((email as HTMLInputElement).value).toBe('')
  // One preview for the file and one for the typed row. A third would mean that the refused file
  // or the committed row was sent again.
  expect(sent.filter(({ path }) => path.endsWith('preview'))).toHaveLength(2)
}, 20_000)

it('shows what concerns the member whose activity was asked for, and all of it once the search is emptied', async () => {
  const entry = { typeLabel: 'Member', actorName: 'Alma' }
  // Only the first entry mentions Yuki, so the search prefilled from member=m1 must hide the
  // second.
  const activity = [
    { ...entry, id: 'a1', actionLabel: 'Member flagged', targetName: 'Yuki' },
    { ...entry, id: 'a2', actionLabel: 'Member suspended', targetName: 'Ana' },
  ]
  open('activity-log&member=m1', {
    'GET /agency/activity-log': () => ({ data: { activity, counts: { total: 2 } } }),
  })
  await screen.findByText('Member flagged', {}, PATIENT)
  expect(screen.queryByText('Member suspended')).toBeNull()
  // An emptied search has to stay empty and not fall back to the member's name.
  fireEvent.change(screen.getByDisplayValue('Yuki'), { target: { value: '' } })
  await screen.findByText('Member suspended')
}, 20_000)

it('says when the activity log holds more than it shows', async () => {
  const activity = ['a1', 'a2'].map((id) => ({ id, typeLabel: 'Member', actionLabel: id, actorName: 'Alma' }))
  // With two entries listed, a total of 2 needs no note, while 3 means that one entry is not
  // shown.
  let total = 2
  const { refresh } = open('activity-log', {
    'GET /agency/activity-log': () => ({ data: { activity, counts: { total } } }),
  })
  await screen.findByText('a2', {}, PATIENT)
  expect(screen.queryByText(/^These are the newest/)).toBeNull()
  total = 3
  await refresh()
  await screen.findByText('These are the newest 2 entries.')
}, 20_000)
