/*
 * Checks the integrations page from its plain rules up to its rendered dialogs. Tables of cases
 * feed the functions that describe cards and validate input, while the later tests run the
 * calendar consent, the Stripe dialog and the whole section against a fake API. Console access is
 * mocked for the module, so a test that renders the section must first say who is looking.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { translate } from '@/lib/language/translate'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { describeAccess } from '../access/consoleAccess'
import { useConsoleAccess } from '../access/WorkspaceProvider'
import { StripeConnectDialog } from '../monetize/payment-account/StripeConnectDialog'
import { startGoogleCalendarConnect, waitForCalendarConnection } from './calendar/calendarConsent'
import {
  describeCalendarCard,
  describeGoHighLevelCard,
  describeQuentaCard,
  describeStreamCard,
  describeStripeCard,
} from './page/cardStates'
import { INTEGRATION_CATEGORIES } from './page/catalog'
import IntegrationsSection from './page/IntegrationsSection'
import { refreshWaitOf, stepMarkOf, validateQuentaToken } from './quenta/quentaRules'
import { describeInboundTestResult } from './webhooks/inbound/inboundTexts'
import { needsRegistrationApprovedEvent, validateWebhookUrl } from './webhooks/outbound/webhookEvents'

// Vitest lifts this call above the imports, so the section receives the mocks. They return
// undefined until a test gives them a value.
vi.mock('../access/WorkspaceProvider', () => ({ useConsoleAccess: vi.fn(), useWorkspace: vi.fn() }))
// The consent test switches to fake timers. Without this reset, the findByText calls in later
// tests would wait on a clock that nobody advances.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

/**
 * Just the two flags matter to these cases. isReadOnly is left out, which describeStreamCard takes
 * as a destination that the user can edit.
 */
const destination = (enabled: boolean, hasStreamKey: boolean) => ({
  id: '',
  provider: '',
  label: '',
  rtmpUrl: '',
  enabled,
  hasStreamKey,
})
/**
 * The link is spread last, so a case can override configured, as the "Coming Soon" row does.
 */
const google = (link: object) => ({ success: true, providers: { google: { configured: true, ...link } } })

// Several rows pin down precedence. An unconfigured Google wins over connected: true, and a failed
// check of a connected GoHighLevel changes the badge but keeps "Configure". With one usable
// destination and one lacking its key, both badges show and the button says "Manage", not "Finish
// Setup".
it.each([
  [describeGoHighLevelCard({ connected: true, checkFailed: true }), 'Status unavailable', 'Configure'],
  [describeGoHighLevelCard({ isPaused: true }), 'Paused', 'Configure'],
  [describeGoHighLevelCard({ needsReconnect: true }), 'Reconnect needed', 'Reconnect'],
  [describeCalendarCard(google({ connected: true, configured: false })), 'Coming Soon', 'Coming Soon'],
  [describeCalendarCard(google({ needsReauth: true })), 'Reconnect needed', 'Reconnect'],
  [describeCalendarCard({ error: 'No answer' }), 'Status unavailable', 'Connect'],
  [describeQuentaCard({ connected: true, needsAttention: true }), 'Connected, Needs attention', 'Configure'],
  [describeStripeCard({ status: 'pending' }), 'Finish setup', 'Finish Setup'],
  [describeStreamCard([destination(false, true)]), '', 'Manage'],
  [describeStreamCard([destination(true, false)]), 'Needs key', 'Finish Setup'],
  [
    describeStreamCard([destination(true, true), destination(true, false)]),
    'Destination saved, Needs key',
    'Manage',
  ],
])('card %#', ({ badges, button }, badgeLabels, buttonLabel) => {
  // Joining the labels checks their order as well as their presence; a card without badges gives
  // an empty string.
  expect([badges.map(({ label }) => label).join(', '), button.label]).toEqual([badgeLabels, buttonLabel])
})

// The pattern /^$/ stands for "no fault", so a validator has to return an empty string for good
// input, not null. Spaces around a value are accepted in both validators, while a space inside a
// token is a fault.
it.each([
  [validateWebhookUrl, '  ', /required/],
  [validateWebhookUrl, 'example.com/hook', /valid URL/],
  [validateWebhookUrl, 'ftp://example.com', /must use/],
  [validateWebhookUrl, ' https://example.com ', /^$/],
  [validateQuentaToken, 'sk_123', /qnt_pat_/],
  [validateQuentaToken, 'qnt_pat_a b', /whitespace/],
  [validateQuentaToken, ' qnt_pat_ab ', /^$/],
])('checks what was typed: %#', (validate, typed, fault) => expect(validate(typed)).toMatch(fault))

it('offers approvals to a webhook that hears of registrations only', () => {
  // An event name with the webinar prefix counts as a registration too. The next case already has
  // the approval event, and the last one hears of no registrations, so neither is offered
  // anything.
  expect(needsRegistrationApprovedEvent({ events: ['webinar.registrant.created'] })).toBe(true)
  expect(needsRegistrationApprovedEvent({ events: ['registration.created', 'registration.approved'] })).toBe(
    false,
  )
  expect(needsRegistrationApprovedEvent({ events: ['room.started'] })).toBe(false)
})

// A delivery that is still being retried gets the open mark, a failed one the cross, and an
// unverified one no mark.
it('marks and polls deliveries by whether they are over', () => {
  expect(['retrying', 'failed', 'unverified'].map((state) => stepMarkOf({ state }, false))).toEqual([
    '○',
    '✕',
    '',
  ])
  // One held delivery beside a delivered one is enough for the short wait of 15,000. A state that
  // the rules do not know falls to the long wait of 60,000 instead of throwing.
  expect(['held', 'unheard-of'].map((state) => refreshWaitOf([{ state: 'delivered' }, { state }]))).toEqual([
    15_000, 60_000,
  ])
})

// A 202 that awaits approval is neither success nor error, and its link line explains why there is
// no link yet. For the 409 the server's own message becomes the title.
it('words the test of an inbound webhook', () => {
  expect(
    describeInboundTestResult(translate, { http_status: 202, response: { status: 'pending_approval' } }),
  ).toEqual({
    tone: 'pending',
    title: '202 · pending approval, no join link yet',
    link: 'null (sent after approval)',
  })
  expect(
    describeInboundTestResult(translate, {
      http_status: 409,
      response: { status: 'error', message: 'Full.' },
    }),
  ).toEqual({
    tone: 'error',
    title: '409 · Full.',
    link: '',
  })
})

it('asks twelve times for a consent given in another browser, then says that it is not confirmed', async () => {
  vi.useFakeTimers()
  const toasts = collectToasts()
  // Configured but not connected, on every request, so the waiting can end only by giving up.
  const sent = fakeApi({ 'GET /calendar/status': () => google({}) })
  // Not awaited here: the promise settles once the clock is advanced, so awaiting it before
  // runAllTimersAsync would hang the test.
  const waiting = waitForCalendarConnection({
    signal: new AbortController().signal,
    onRefresh: async () => {},
  })
  // The async variant also lets promises settle between timers, which the polling needs because
  // each new wait follows an answered request.
  await vi.runAllTimersAsync()
  await waiting
  expect(sent).toHaveLength(12)
  expect(toasts.titles()).toEqual([expect.stringContaining('was not confirmed')])
})

it('believes its own popup only', async () => {
  // A plain object is enough, since the flow needs a window it can send to an address and
  // recognize again later.
  const popup = { location: { href: '' }, closed: false }
  vi.spyOn(window, 'open').mockReturnValue(popup as Window)
  fakeApi({ 'GET /calendar/google/connect': () => ({ authUrl: 'https://consent.example/' }) })
  const [life, onRefresh] = [new AbortController(), vi.fn(async () => {})]
  await startGoogleCalendarConnect({ signal: life.signal, onRefresh })
  const data = { source: 'halvo-calendar-oauth', status: 'connected' }
  // A plain Event with the two members assigned, because a real MessageEvent accepts no ordinary
  // object as its source. The data is the same for both senders, so the source alone makes the
  // difference.
  const hear = (source: object) => window.dispatchEvent(Object.assign(new Event('message'), { data, source }))
  hear(window)
  expect(onRefresh).not.toHaveBeenCalled()
  // dispatchEvent runs its listeners before it returns, so the call can be expected on the next
  // line without waiting.
  hear(popup)
  expect(onRefresh).toHaveBeenCalledOnce()
  life.abort()
})

// The catalog passes loading as true during each new read of the status. The dialog must therefore
// keep the chosen way in state that outlives the checking view, or a refresh would send the person
// back to the first choice.
it('keeps the chosen way to Stripe while the account is checked again', () => {
  const dialog = (loading: boolean) => (
    <StripeConnectDialog isOpen loading={loading} onRefresh={() => {}} onClose={() => {}} />
  )
  const { rerender } = render(dialog(false))
  fireEvent.click(screen.getByRole('button', { name: /Already have Stripe/ }))
  rerender(dialog(true))
  expect(screen.queryByRole('button', { name: 'Authorize on Stripe' })).toBeNull()
  // No second click happens here, so the button can be back only if the earlier choice was kept.
  rerender(dialog(false))
  expect(screen.getByRole('button', { name: 'Authorize on Stripe' })).toBeTruthy()
})

it('shows that it asks Stripe again', async () => {
  // The first request sees 0 and is answered with an empty status. The second sees 1 and gets a
  // promise that never settles, which holds the dialog in its checking state long enough to be
  // seen.
  let asked = 0
  fakeApi({ 'GET /integrations/stripe/status': () => (asked++ ? new Promise<object>(() => {}) : {}) })
  render(
    <WithQueries>
      <MemoryRouter initialEntries={['/?action=stripe_connect']}>
        {INTEGRATION_CATEGORIES.find(({ name }) => name === 'Payments')?.cards}
      </MemoryRouter>
    </WithQueries>,
  )
  // The first answer has to be on screen before Refresh is pressed, so that the text found
  // afterwards belongs to the second request.
  await screen.findByText('Stripe is not connected yet.')
  fireEvent.click(screen.getByRole('button', { name: 'Refresh' }))
  expect(await screen.findByText('Checking Stripe status...')).toBeTruthy()
})

// The offered lists name some of the expected categories, not the full set: an owner also sees
// Calendar and Automation.
it.each<[who: string, role: string | null, allRooms: boolean, offered: string[]]>([
  ['the owner', 'owner', true, ['CRM', 'Live Streaming', 'Payments']],
  ['an admin of all rooms', 'admin', true, ['CRM', 'Live Streaming', 'Payments']],
  ['an admin of one room', 'admin', false, ['Live Streaming']],
  ['a co-host', 'cohost', false, ['Live Streaming']],
  ['somebody without a role', null, false, []],
])('offers %s only what the platform lets them link', (_who, role, all_rooms, offered) => {
  fakeApi({ '*': () => ({}) })
  // Somebody without a role has no membership at all, not a membership with an empty role.
  const membership = role === null ? null : { role, all_rooms, room_ids: ['r'], room_scoped: !all_rooms }
  const access = describeAccess({ user: { id: 'u' }, account: { id: 'a' }, membership })
  vi.mocked(useConsoleAccess).mockReturnValue(access)
  render(
    <WithQueries>
      <MemoryRouter>
        <IntegrationsSection />
      </MemoryRouter>
    </WithQueries>,
  )
  // Categories are headings of level 3 and cards of level 4, so the service names stay out of this
  // list.
  const names = screen.queryAllByRole('heading', { level: 3 }).map(({ textContent }) => textContent)
  // arrayContaining tolerates extra names, and an empty list matches anything. The two checks
  // below close these gaps: CRM must be absent where it is not offered, and a person without a
  // role must see no category.
  expect(names).toEqual(expect.arrayContaining(offered))
  expect(names.includes('CRM')).toBe(offered.includes('CRM'))
  expect(names.length > 0).toBe(offered.length > 0)
})
