/*
 * Runs the staff console and the account view as whole screens, with a router, a query cache and a
 * fake API in place of the server. Each test opens an address with the routes it needs, acts
 * through labels and button names, and then checks what is shown or which requests were sent. Many
 * of them change the server's answer between two requests, to show how a screen copes with a
 * colleague's work, a lost connection or a refusal. Several routes do this by taking answers from
 * the end of an array, so such arrays read backwards.
 */
import { onlineManager } from '@tanstack/react-query'
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { MemoryRouter, Route, Routes, useLocation } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi, refusal, type SentRequest } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { noteServerTime } from '@/lib/time/serverNow'
import AccountView from './account-view/AccountView'
import PlatformAdminConsole from './frame/PlatformAdminConsole'
// Loaded ahead, so that no test waits for the transformation of its tab.
import './operations/PlatformAuditLog'
import './users/UsersTab'

// Replaced by an empty component, so that the account view can open without the data its dashboard
// would need.
vi.mock('@/dashboard/home/DashboardHome', () => ({ DashboardHome: () => null }))

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

/**
 * 24 characters long, a form the users tab accepts as an id. A test below shows that another form
 * is not even asked about.
 */
const USER_ID = 'a'.repeat(24)
/**
 * Stands where the account view leads on exit, and prints the query so that a test can read where
 * it went.
 */
const Address = () => <p>{useLocation().search}</p>
/**
 * Throws if there is no such button, so a missing button cannot pass for an enabled one.
 */
const isOff = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name }).disabled
const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }))

/**
 * Opens the app at an address and returns the list of requests, which goes on filling while the
 * test runs. The routes are given without their common prefix. A role given as a response is sent
 * as it is, which allows a refusal.
 */
function open(
  address: string,
  routes: Record<string, (request: SentRequest) => object>,
  role: object = { role: 'admin', canWrite: true },
) {
  // The test's own routes come last, so one of them can replace the default answer for the role.
  const all = Object.entries({
    'GET /role': () => (role instanceof Response ? role : { data: role }),
    ...routes,
  })
  // Replaces the first space only: "GET /role" becomes "GET /admin/platform/role".
  const sent = fakeApi(
    Object.fromEntries(all.map(([key, route]) => [key.replace(' ', ' /admin/platform'), route])),
  )
  render(
    <WithQueries>
      <MemoryRouter initialEntries={[address]}>
        <Routes>
          <Route path="/" element={<PlatformAdminConsole />} />
          <Route path="/view/:visitId" element={<AccountView />} />
          <Route path="/Dashboard" element={<Address />} />
        </Routes>
      </MemoryRouter>
    </WithQueries>,
  )
  return sent
}

it('refuses somebody who is not staff, without a way to retry', async () => {
  open('/', {}, refusal(403))
  await screen.findByText('Your account does not have platform admin access.')
  // Asking again would not change a refusal, so there must be no button at all.
  expect(screen.queryByRole('button')).toBeNull()
})

it('stays open when the role cannot be asked again after a lost connection', async () => {
  // One good answer each. Once an array is empty, its route fails.
  const [roles, logs] = [[{ data: { role: 'admin' } }], [{ data: { logs: [], total: 0 } }]]
  open('/?tab=audit-log', {
    'GET /role': () => roles.pop() ?? refusal(500),
    // Answers after the request for the role, whose failure must not close the tab.
    'GET /audit-log': () =>
      logs.pop() ?? new Promise<Response>((resolve) => setTimeout(() => resolve(refusal(500)), 50)),
  })
  await screen.findByText('No audit entries found')
  // Going offline and online again makes the queries ask anew, without a real loss of connection.
  onlineManager.setOnline(false)
  onlineManager.setOnline(true)
  // This message belongs to the tab, so seeing it proves that the tab outlived the failed request
  // for the role, which was answered earlier.
  await screen.findByText('Failed to load audit log')
})

it('keeps a half-written note while its ticket is on another list', async () => {
  const lists = { adminNotes: [], attachments: [] }
  const ticket = { id: USER_ID, subject: 'Echo', category: 'other', status: 'open', ...lists }
  // The ticket is on the list whose path contains "active" and on no other.
  open('/?platformTab=support-tickets', {
    'GET /support-tickets': ({ path }) => ({ data: { items: path.includes('active') ? [ticket] : [] } }),
  })
  fireEvent.click(await screen.findByText('Echo'))
  fireEvent.change(screen.getByLabelText('Internal staff notes'), { target: { value: 'Call her' } })
  await press('All')
  // Waits until the ticket has really gone. Otherwise the note could be found again without ever
  // having left the screen.
  await waitFor(() => expect(screen.queryByText('Echo')).toBeNull())
  await press('Active')
  expect(await screen.findByDisplayValue('Call her')).toBeTruthy()
})

it('keeps what is typed on while a note is being saved', async () => {
  const ticket = {
    id: USER_ID,
    subject: 'Echo',
    category: 'other',
    status: 'open',
    adminNotes: [],
    attachments: [],
  }
  // Looks the field up anew each time, as it is used both before the save and during it.
  const type = (value: string) =>
    fireEvent.change(screen.getByLabelText('Internal staff notes'), { target: { value } })
  open('/?platformTab=support-tickets', {
    'GET /support-tickets': () => ({ data: { items: [ticket] } }),
    // The further typing happens inside the route, which places it after the request was sent and
    // before its answer arrives.
    [`PATCH /support-tickets/${USER_ID}`]() {
      type('Call her. She has called again')
      return {}
    },
  })
  fireEvent.click(await screen.findByText('Echo'))
  type('Call her.')
  await press('Save note')
  await waitFor(() => expect(isOff('Save note')).toBe(false))
  // The answer to the save must not put the shorter, saved text back into the field.
  expect(screen.getByDisplayValue('Call her. She has called again')).toBeTruthy()
})

it('shows what a colleague has done meanwhile, once their decision refuses another', async () => {
  const request = { id: USER_ID, email: 'bea@example.com', status: 'open', phones: [], methods: [] }
  // Taken from the end: first the list with the request, then the empty one that a colleague's
  // decision has left.
  const lists = [[], [request]]
  open('/?platformTab=mfa-help', {
    'GET /mfa-help': () => ({ data: { items: lists.pop() ?? [] } }),
    // The conflict is what makes the screen read its list again, and the empty list then appears
    // instead of the old row.
    [`POST /mfa-help/${USER_ID}/dismiss`]: () => refusal(409),
  })
  await press('Dismiss')
  await screen.findByText('No one is waiting. 🎉')
})

// Decoded, the id is "../stats", which could lead a request to another path. The request for the
// role must remain the only one.
it('asks nothing about a user whose id is none', async () => {
  const sent = open('/?platformTab=users&platformUser=..%2Fstats', {})
  await screen.findByText('User not found')
  expect(sent.map(({ path }) => path)).toEqual(['/admin/platform/role'])
})

/**
 * A user with the fields the detail screen reads, mostly empty. Tests add or replace single fields
 * through openHana.
 */
const HANA = {
  id: USER_ID,
  name: 'Hana',
  email: 'h@x.io',
  username: '',
  phone: '',
  companyName: '',
  status: 'active',
  tags: [],
  counts: {},
}

/**
 * Opens Hana's page for a given staff role and waits for her name, so that the checks after it do
 * not look at a screen still loading.
 */
async function openHana(role: object, fields: object = {}) {
  // The copy is shallow, so an array passed in stays the test's own. Changing it later changes
  // what the server answers.
  const user = { ...HANA, ...fields }
  const sent = open(
    `/?platformTab=users&platformUser=${USER_ID}`,
    {
      [`GET /users/${USER_ID}`]: () => ({ data: { user } }),
      [`PUT /users/${USER_ID}/profile`]: () => ({ success: true }),
      [`PATCH /users/${USER_ID}/tags`]: () => ({ success: true }),
    },
    role,
  )
  await screen.findByRole('heading', { name: 'Hana' })
  return sent
}

const canAppoint = () => !screen.getByRole<HTMLSelectElement>('combobox', { name: 'Admin role' }).disabled

// The viewer's permission is the text "true" and not the boolean, and must not bring up the button
// to view the account. The last column lists the text fields that may still be filled in: none for
// the viewer, the note for the admin.
it.each([
  ['a viewer', 'a user', { role: 'viewer', canViewAccounts: 'true' }, {}, []],
  ['an admin', 'a colleague', { role: 'admin', canWrite: true }, { isAdmin: true }, ['Add note']],
])('gives %s no way to change %s', async (_, __, role, fields, open) => {
  await openHana(role, fields)
  // These are left out altogether, while the button to disable and the choice of role stay visible
  // but are switched off.
  for (const name of ['View as', 'Force logout', 'Send reset', 'Save profile', 'Save', 'Delete'])
    expect(screen.queryByRole('button', { name }), name).toBeNull()
  expect([isOff('Disable'), canAppoint()]).toEqual([true, false])
  // Looks through the text boxes on the page, so a field that is added later and left enabled by
  // mistake fails here too.
  const fieldsToFill = screen.getAllByRole<HTMLInputElement>('textbox').filter(({ disabled }) => !disabled)
  expect(fieldsToFill.map((field) => field.getAttribute('aria-label'))).toEqual(open)
})

it('leaves staff roles to super admins', async () => {
  await openHana({ role: 'admin', canWrite: true })
  expect([isOff('Disable'), canAppoint()]).toEqual([false, false])
  // Takes the first console away, or the second would stand beside it and the buttons would be
  // found twice.
  cleanup()
  await openHana({ role: 'super_admin', canWrite: true })
  expect([isOff('Disable'), canAppoint()]).toEqual([false, true])
})

it('saves only what staff have typed: the customer may have changed the rest meanwhile', async () => {
  const sent = await openHana({ role: 'admin', canWrite: true })
  fireEvent.change(screen.getByLabelText('Company'), { target: { value: 'Haru Pottery' } })
  await press('Save profile')
  const saved = () => sent.filter(({ method }) => method === 'PUT').map(({ body }) => body)
  // The body holds the company and nothing else. Sending the whole profile would write old values
  // over what the customer has changed.
  await waitFor(() => expect(saved()).toEqual([{ companyName: 'Haru Pottery' }]))
})

// What counts is the difference between the tags as loaded and as typed, here "enterprise" added.
// It is applied to the tags the user has by then, so "beta" stays removed and "renewal" stays.
it('keeps the tags that a colleague has given and taken meanwhile', async () => {
  const tags = ['vip', 'beta']
  const sent = await openHana({ role: 'admin', canWrite: true }, { tags })
  fireEvent.change(screen.getByLabelText('Tags'), { target: { value: 'vip, beta, enterprise' } })
  // Changes the same array that the route serves, in place of a colleague who swaps "beta" for
  // "renewal" after the page was loaded.
  tags.splice(1, 1, 'renewal')
  await press('Save')
  const saved = () => sent.filter(({ method }) => method === 'PATCH').map(({ body }) => body)
  await waitFor(() => expect(saved()).toEqual([{ tags: ['vip', 'enterprise', 'renewal'] }]))
})

it('begins a list of names or addresses at A, and all others with the latest', async () => {
  const sent = open('/?platformTab=users', {
    'GET /users': () => ({ data: { users: [], total: 0 } }),
    'GET /user-tags': () => ({ data: [] }),
  })
  for (const sortBy of ['full_name', 'last_active', 'email'])
    fireEvent.change(await screen.findByLabelText('Sort users'), { target: { value: sortBy } })
  // Picks the two sort parameters out of each path. Requests without them, such as those for the
  // role and the tags, give an empty array and drop out.
  const orders = sent.flatMap(
    ({ path }) => /sortBy=(\w+)&sortOrder=(\w+)/.exec(path)?.slice(1).join(' ') ?? [],
  )
  // The first entry is the order the list opens with, before anything was chosen.
  expect(orders).toEqual(['created_at desc', 'full_name asc', 'last_active desc', 'email asc'])
})

it('pages a list, steps back when its rows vanish, and starts a new filter on the first page', async () => {
  // Read by the route at each request, so a later assignment shrinks the list between two pages.
  let total = 120
  const sent = open('/?tab=audit-log', { 'GET /audit-log': () => ({ data: { logs: [], total } }) })
  await press('Next page')
  await screen.findByText('Page 2 of 3')
  // The button is disabled for a while after a change of page, and a click in that time would be
  // lost.
  await waitFor(() =>
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Next page' }).disabled).toBe(false),
  )
  // The next page begins at offset 100, past the 80 rows that are left. These fill 2 pages, so the
  // screen steps back to the second.
  total = 80
  await press('Next page')
  await screen.findByText('Page 2 of 2')
  const before = sent.length
  fireEvent.change(screen.getByLabelText('Audit action'), { target: { value: 'platform.user.create' } })
  await screen.findByText('Page 1 of 2')
  // One request, already at offset 0. Asking first for the old page with the new filter would add
  // another.
  expect(sent.slice(before).map(({ path }) => path)).toEqual([
    '/admin/platform/audit-log?action=platform.user.create&limit=50&offset=0',
  ])
})

// The loaded announcement is active. If that were sent along with the new message, it would switch
// on again what a colleague has taken down since.
it('sends only what was edited of an announcement, so that one taken down meanwhile stays down', async () => {
  const announcement = {
    id: 'a1',
    message: 'Tonight',
    is_active: true,
    starts_at: '2027-03-06T12:00:00.000Z',
  }
  const sent = open('/?platformTab=announcements', {
    'GET /announcements': () => ({ announcements: [announcement] }),
    'PUT /announcements/a1': () => ({}),
  })
  await press('Edit')
  fireEvent.change(await screen.findByLabelText('Message'), { target: { value: 'Tomorrow' } })
  await press('Save')
  await waitFor(() =>
    expect(sent.find(({ method }) => method === 'PUT')?.body).toEqual({ message: 'Tomorrow' }),
  )
})

/**
 * Makes the route for the first screen of an account view, with the time at which the view ends.
 */
const visitUntil = (expiresAt: number) => () => ({
  data: {
    screen: {},
    customer: { id: USER_ID, name: 'Hana' },
    account: {},
    expiresAt: new Date(expiresAt).toISOString(),
  },
})

// A 500 on a screen or on the exit leaves the view open with a message. The 403 on the events
// screen is the server's word that the view is over, and takes the navigation away.
it('keeps an account view through a failed screen and a failed exit, and ends it when the server says so', async () => {
  // Taken from the end: the first exit meets the 500, and the 404 is kept for another attempt.
  const exits = [refusal(404), refusal(500)]
  open('/view/v1', {
    'GET /view-as/v1/dashboard': visitUntil(Date.now() + 600_000),
    'GET /view-as/v1/rooms': () => refusal(500, { message: 'Out of order' }),
    'GET /view-as/v1/events': () => refusal(403),
    'DELETE /view-as/v1': () => exits.pop() ?? {},
  })
  await press('Rooms')
  await screen.findByText('Couldn’t load this screen')
  await press('Exit')
  await screen.findByText('Couldn’t end the view. Select Exit to try again.')
  await press('Events & Webinars')
  await screen.findByText('This view has ended')
  expect(screen.queryByRole('navigation')).toBeNull()
  await press('Exit')
  // The exit leads back to the page of the user whose account was viewed.
  await screen.findByText(`?tab=system&platformTab=users&platformUser=${USER_ID}`)
})

it.each([
  [', also on a device whose clock is an hour slow', 3_600_000],
  ['', 0],
])('ends an account view whose time is over%s', async (_, slowMs) => {
  // The server's time, an hour ahead of the device in the first case. The header carries whole
  // seconds, so up to one second is lost, which the 2 seconds below allow for.
  const date = new Date(Date.now() + slowMs).toUTCString()
  noteServerTime(new Response(null, { headers: { date } }))
  // Over by the server's clock for 2 seconds, though a device an hour slow would still count 3,598
  // seconds to go. The view ends only if the noted server time is used.
  open('/view/v1', { 'GET /view-as/v1/dashboard': visitUntil(Date.now() + slowMs - 2_000) })
  await screen.findByText('This view has ended')
})
