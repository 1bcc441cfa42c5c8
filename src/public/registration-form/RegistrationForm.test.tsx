/*
 * Checks what a visitor reads and what is sent, mostly by rendering the form and sometimes by
 * driving the flow alone. A plain webinar record goes through the real event and state functions,
 * so each case tests the path from the record's fields to the words on screen. Outcomes reach the
 * form in two ways: as the answer of onRegister after a submission, or as the faked answer to a
 * lookup. A lookup on mount starts only if an address was put into storage before rendering.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { submitEventRegistration } from '../event-landing/eventPageRequests'
import { webinarToLandingEvent } from '../model/landing/landingEvent'
import { computeLandingEventState } from '../model/landing/landingState'
import { readRememberedRegistration, rememberRegistration } from '../model/page/registrationMemory'
import { wordingFor } from '../model/page/sessionNoun'
import { readReplayAccessEmail, storeReplayAccessEmail } from '../model/replay/replayAccess'
import { LandingTemplate } from '../templates/LandingTemplate'
import { RegistrationFlow } from './RegistrationFlow'
import { RegistrationForm } from './RegistrationForm'
import {
  describeRegistered,
  describeRegisteredEditorially,
  type RegisteredFacts,
} from './views/describeRegistered'

// Remembered addresses outlive a render. One left behind would make the next form look it up on
// mount and show another view.
afterEach(() => {
  cleanup()
  localStorage.clear()
  sessionStorage.clear()
  vi.unstubAllGlobals()
})

/**
 * Event and state come from the same record, so they cannot contradict each other. The fields
 * given by a case override the defaults, and onRegister resolves to the given answer without a
 * request.
 */
function pageOf(fields: object = {}, answer: object = {}) {
  const webinar = {
    id: 'w1',
    title: 'Tour',
    status: 'published',
    session_type: 'webinar',
    require_registration: true,
    ...fields,
  }
  return {
    event: webinarToLandingEvent(webinar),
    eventState: computeLandingEventState(webinar),
    onRegister: vi.fn(() => Promise.resolve(answer)),
  }
}

/**
 * An event that is over, with a replay that asks for registration. Without an unavailable message,
 * readFormFacts turns this into isReplayRequest.
 */
const ENDED = { status: 'ended', replay_status: 'ready', replay_access: 'registration' }

// Nobody is known in these cases, so chooseView decides by the event and its state alone. The case
// with no capacity after the end still offers the replay, because readFormFacts counts an event as
// full only until it has ended.
it.each([
  [{ require_registration: false, registration_not_required: true }, 'Optional registration'],
  [{ registration_state: 'closed' }, 'Registration for this event has closed.'],
  [{ registration_state: 'not_open' }, 'Registration opens soon'],
  [{ capacity_remaining: 0 }, 'This event is full.'],
  [{ capacity_remaining: 0, waitlist_enabled: true }, 'Join the waitlist'],
  [{ ...ENDED, capacity_remaining: 0 }, 'Get replay access'],
  // Nobody has started it, and its time is over.
  [
    {
      require_registration: false,
      registration_not_required: true,
      registration_state: 'closed',
      scheduled_start: '2020-01-01T10:00:00Z',
    },
    'Not started',
  ],
  [{ ...ENDED, replay_signup: false }, 'Verify & watch the replay'],
  [
    { ...ENDED, replay_status: 'unavailable', replay_signup: false },
    'A replay is not available for this event.',
  ],
])('shows the next step for %j', (fields, words) => {
  // Storage is empty, so recall starts no lookup. The first render is already final and needs no
  // waiting.
  render(<RegistrationForm {...pageOf(fields)} />)
  expect(screen.getByText(words)).toBeTruthy()
})

// The middle object is what onRegister resolves to. With both pending and waitlisted set, the
// words about the waitlist must win.
it.each([
  [{}, { pending: true, waitlisted: true }, "You're on the waitlist"],
  [{}, { registrationEmailsEnabled: false }, /Automatic confirmation emails are off/],
  [{ status: 'live' }, { confirmationSent: true }, 'Email me my join link'],
  [{}, { registered: true, registeredBefore: true }, /An address counts for one person/],
  [{}, { waitlisted: true, registeredBefore: true }, /An address counts for one person/],
  [ENDED, { ended: true }, 'Replay access confirmed'],
])('words the outcome on %j of %j', async (fields, answer, words) => {
  render(<RegistrationForm {...pageOf(fields, answer)} />)
  // One call fills three fields: each Tab moves on to the last name and then the email, and Enter
  // submits. The order of the fields therefore matters here.
  await userEvent.type(screen.getByLabelText('First Name'), 'A{Tab}B{Tab}a@b.co{Enter}')
  expect(await screen.findByText(words)).toBeTruthy()
})

it('hands the address on to the replay for somebody who registered before the event was over', async () => {
  const { rerender } = render(<RegistrationForm {...pageOf({ status: 'live' }, {})} />)
  await userEvent.type(screen.getByLabelText('First Name'), 'A{Tab}B{Tab}a@b.co{Enter}')
  await screen.findByText("You're Registered!")
  // The event id is unchanged, so the component keeps its key and the flow its "submitted"
  // standing. Only the page differs, and chooseView goes from "registered" to "replay".
  rerender(<RegistrationForm {...pageOf(ENDED)} />)
  await userEvent.click(screen.getByRole('link', { name: 'Watch Replay' }))
  expect(readReplayAccessEmail('w1')).toBe('a@b.co')
})

it('knows a returning visitor by the word of the server, without having a link mailed', async () => {
  rememberRegistration('w1', 'a@b.co', 'Ann Lee')
  // The stored name alone does not count as registered: the standing changes only once this answer
  // arrives.
  const sent = fakeApi({ 'POST /auth/check-registration': () => ({ registered: true }) })
  render(<RegistrationForm {...pageOf()} />)
  await screen.findByText("You're Registered!")
  // The pattern covers both sendLink and send_link in the bodies of all requests. The key itself
  // must be absent, so even sending it as false would fail.
  expect(sent.map(({ body }) => JSON.stringify(body)).join()).not.toMatch(/send_?link/i)
})

it('shows a returning visitor their registration on a page that hides its form behind a button', async () => {
  rememberRegistration('w1', 'a@b.co', 'Ann Lee')
  fakeApi({ 'POST /auth/check-registration': () => ({ registered: true }) })
  // Nothing is clicked here, so the lookup alone has to bring up the confirmation.
  render(<LandingTemplate id="evergreen_on_demand" {...pageOf()} />)
  await screen.findByText("You're Registered!")
})

it('asks nobody to register who has opened the replay with their address', async () => {
  storeReplayAccessEmail('w1', 'a@b.co')
  fakeApi({ 'POST /auth/check-registration': () => ({ registered: true }) })
  render(<RegistrationForm {...pageOf(ENDED)} />)
  await screen.findByText('Replay access confirmed')
  // The quiet lookup finds the same address that the tab's replay storage holds, so the flow skips
  // remembering it for the device.
  expect(readRememberedRegistration('w1'), 'the next person at this device does not read it').toBeNull()
})

it('asks nobody to join the waitlist who is on it', async () => {
  rememberRegistration('w1', 'a@b.co', 'Ann Lee')
  // Before the end of an event, a quiet lookup that finds somebody waiting sets the standing to
  // "submitted". That leads chooseView to "waiting"; a standing of "waiting" would fall through to
  // the fields and offer the waitlist again.
  fakeApi({ 'POST /auth/check-registration': () => ({ waitlisted: true }) })
  render(<RegistrationForm {...pageOf({ status: 'live', capacity_remaining: 0, waitlist_enabled: true })} />)
  await screen.findByText("You're on the waitlist")
  expect(screen.queryByText('Join the waitlist')).toBeNull()
})

// After the end, the same answer gives the standing "waiting", for which chooseView has no rule of
// its own. A closed replay signup then leads to "verify", an open one to the fields.
it('tells somebody from the waitlist whom a replay is for, unless anybody can ask for it', async () => {
  fakeApi({ 'POST /auth/check-registration': () => ({ waitlisted: true }) })
  const isOnlyForTheirs = /only for people who had a seat/
  rememberRegistration('w1', 'a@b.co', 'Ann Lee')
  const { unmount } = render(<RegistrationForm {...pageOf({ ...ENDED, replay_signup: false })} />)
  await screen.findByText(isOnlyForTheirs)
  // Queries on screen search the whole document, so the first form's text would otherwise be found
  // beside the second.
  unmount()
  render(<RegistrationForm {...pageOf({ ...ENDED, replay_signup: true })} />)
  await vi.waitFor(() => expect(screen.getByLabelText(/Email/)).toHaveProperty('value', 'a@b.co'))
  expect(screen.queryByText(isOnlyForTheirs)).toBeNull()
})

// Being listed and called off leads to "cancelled" before the "registered" rule is reached. An
// unavailable page must not count as called off.
it.each([
  [{}, 'This webinar was cancelled'],
  [{ page_unavailable: true }, "You're Registered!"],
])(
  'tells a registered visitor that the event is off, but not for its page alone: %o',
  async (fields, told) => {
    rememberRegistration('w1', 'a@b.co', 'Ann Lee')
    fakeApi({ 'POST /auth/check-registration': () => ({ registered: true }) })
    render(<RegistrationForm {...pageOf({ status: 'cancelled', ...fields })} />)
    await screen.findByText(told)
    // The pattern matches either message, so a length of one also fails if both are shown
    // together.
    expect(screen.queryAllByText(/This webinar was cancelled|You're Registered!/)).toHaveLength(1)
  },
)

it('tells somebody whose registration was cancelled meanwhile, instead of trying to mail their link', async () => {
  rememberRegistration('w1', 'a@b.co', 'Ann Lee')
  let answer: object = { registered: true }
  // The handler reads the variable at each request, so assigning it later changes the next answer:
  // registered on mount, cancelled on the click.
  fakeApi({ 'POST /auth/check-registration': () => answer })
  render(<RegistrationForm {...pageOf({ status: 'live' })} />)
  const button = await screen.findByRole('button', { name: 'Email me my join link' })
  answer = { cancelled: true }
  // emailJoinLink finds that the seat is lost, clears the mail status and applies the answer as a
  // loud lookup, which gives the refusal its words.
  await userEvent.click(button)
  await screen.findByText('This registration was cancelled. Contact the host if you need help.')
})

it('drops a lookup whose address has changed, and sends a double press once', async () => {
  fakeApi({ 'POST /auth/check-registration': () => ({ registered: true }) })
  const page = pageOf()
  const flow = new RegistrationFlow(page)
  flow.type({ email: 'a@b.co' })
  const lookup = flow.verify()
  // A change of email aborts the running lookup, so its answer is dropped and the standing stays
  // unknown. The passcode loses its letter and is cut to four digits: 12a345 becomes 12345, then
  // 1234.
  flow.type({ email: 'c@d.co', passcode: '12a345' })
  await lookup
  expect(flow.state.get()).toMatchObject({
    standing: { at: 'unknown' },
    request: null,
    values: { passcode: '1234' },
  })
  // The first call sets the request to "registering" before it awaits anything, so the second one
  // returns at once.
  await Promise.all([flow.submit(), flow.submit()])
  expect(page.onRegister).toHaveBeenCalledOnce()
})

it('confirms the address that was registered, whatever is typed until the answer comes', async () => {
  const page = pageOf()
  const flow = new RegistrationFlow(page)
  flow.type({ email: 'a@b.co' })
  const sending = flow.submit()
  // While a registration is under way, type ignores every change, so this address is never stored.
  flow.type({ email: 'c@d.co' })
  await sending
  expect(flow.state.get()).toMatchObject({ standing: { at: 'submitted' }, values: { email: 'a@b.co' } })
})

it('sends whoever wants text reminders with their number, and takes no web page for a saved registration', async () => {
  // A page of HTML with a successful status must still be refused, or the visitor would be told of
  // a registration that nobody saved.
  const sent = fakeApi({
    '*': () => new Response('<html></html>', { headers: { 'Content-Type': 'text/html' } }),
  })
  const page = pageOf()
  const reminder = { smsReminderConsent: true, smsReminderPhone: '+12015550123' }
  // The flow serves only to supply a complete set of start values, over which the reminder answers
  // are laid.
  const formData = { ...new RegistrationFlow(page).state.get().values, ...reminder }
  const sending = submitEventRegistration({
    event: page.event,
    formData,
    attribution: { type: 'organic', token: null },
    eventId: 'e',
  })
  await expect(sending).rejects.toThrow('Unable to save registration right now.')
  // Matching an array also compares its length, so exactly one request may go out.
  expect(sent).toMatchObject([{ body: reminder }])
})

/**
 * Three outcomes, three email settings and eight flag combinations make 72 states. Each bit is one
 * flag: 5 is binary 101, so isLive and isLinkSent are true and needsPersonalLink is false.
 */
const REGISTERED_STATES = ([null, {}, { confirmationSent: true }] as RegisteredFacts['outcome'][]).flatMap(
  (outcome) =>
    (['on', 'off', 'unknown'] as const).flatMap((emails) =>
      [0, 1, 2, 3, 4, 5, 6, 7].map((bits) => ({
        outcome,
        emails,
        isLive: (bits & 1) > 0,
        needsPersonalLink: (bits & 2) > 0,
        isLinkSent: (bits & 4) > 0,
      })),
    ),
)

it.each([describeRegistered, describeRegisteredEditorially])(
  'says "meeting" to whoever registered for one, in every state (%#)',
  (describeState) => {
    const said = REGISTERED_STATES.map(describeState).flatMap(({ title, lines }) => [title, ...lines])
    // Collecting the sentences that still say "webinar" makes a failure list them, where a plain
    // true or false would not.
    expect(said.map(wordingFor('meeting')).filter((sentence) => /webinar/i.test(sentence))).toEqual([])
  },
)
