/*
 * Checks the exit page from the outside: `open` renders it at an address with fake API routes, and
 * the tests then look at headings, links, messages and sent requests. What the page learns from
 * the address, from session memory and from the server is varied separately, so that a test shows
 * which source decides. Session storage is emptied before each test; the rendered page, timers and
 * spies are reset after it.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { loadLeadCaptureRecord } from '@/elements/records/lead-form/leadCapture'
import { unfinishedLead } from '@/elements/stage/lead-form/unfinishedLead'
import { rememberExitOfPatient } from '@/entry/links/exit/exitFeedbackName'
import { wait } from '@/lib/async/wait'
import { appParams } from '@/lib/settings/appParams'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { rememberAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'
import { rememberRemovalHold } from '@/realtime/room/credentials/removalHold'
import ExitPage from './ExitPage'

// The page gets a copy of the settings, which the sign-up cases below write to without touching
// the real object.
vi.mock('@/lib/settings/appParams', async (importActual) => {
  const actual = await importActual<{ appParams: object }>()
  return { ...actual, appParams: { ...actual.appParams } }
})
// Nobody is signed in and loading is done, so whether a sign-in prompt appears depends on the
// address alone.
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: null, isLoadingAuth: false }) }))
beforeEach(() => sessionStorage.clear())
// This does not undo stubbed globals; the test that replaces `location` has to do that itself.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const ID = 'a'.repeat(24)
const OTHER_ID = 'b'.repeat(24)
/**
 * The extra fields are put both into the meeting and beside it, so a flag such as `isLocked` is
 * found at either level.
 */
const room = (more = {}) => ({ meeting: { _id: ID, roomId: 'demo', source: 'room', ...more }, ...more })

/**
 * A test's own routes come after the default room lookup and so can replace it. The returned list
 * holds the requests sent, which the feedback tests read.
 */
function open(query: Record<string, string>, routes: Parameters<typeof fakeApi>[0] = {}) {
  const sent = fakeApi({ 'GET /element/meeting-by-name': () => room(), ...routes })
  render(
    <WithQueries>
      <MemoryRouter initialEntries={[`/ExitPage?${new URLSearchParams(query)}`]}>
        <ExitPage />
      </MemoryRouter>
    </WithQueries>,
  )
  return sent
}

// An empty or unknown reason ends at the plain thanks. The refusals speak of a webinar here
// because the address has no `session=meeting`.
it.each([
  ['', 'Thanks for joining'],
  ['door-nonsense', 'Thanks for joining'],
  ['ended', 'The host ended this meeting'],
  ['webinar_ended', 'The host ended this webinar'],
  ['removed', 'The host removed you'],
  ['banned', 'You cannot join this webinar'],
  ['door-banned', 'You cannot join this webinar'],
  ['seat-moved', 'You opened this session elsewhere'],
])('heads the reason %j with %j', (reason, heading) => {
  open({ reason })
  expect(screen.getByRole('heading', { level: 1 }).textContent).toContain(heading)
})

it.each([
  [true, 'Live stream ended'],
  [false, 'The host ended this live stream'],
])('says that the host ended it only if somebody did', async (endedByNobody, heading) => {
  open(
    { reason: 'webinar-ended', room: 'demo', session: 'live-stream', sessionId: 's1' },
    {
      'GET /meeting/session-recap': () => ({ recap: { status: 'ready', durationMinutes: 5, endedByNobody } }),
    },
  )
  // Only the recap knows whether somebody ended the stream, so the heading is read after the
  // recap's length has appeared.
  await screen.findAllByText(/5 min/)
  expect(screen.getByRole('heading', { level: 1 }).textContent).toContain(heading)
})

// The flag is also the expected result: for a patient the form's field must be missing, for a
// guest it must be there.
it.each([
  ['a guest', false],
  ['no patient, whose answers the next one at a clinic’s tablet could read', true],
])('lets %s finish the form at which the session has ended', async (_, isPatient) => {
  if (isPatient) rememberExitOfPatient('demo')
  const element = { id: 'form', type: 'lead_capture', data: { ...loadLeadCaptureRecord({}) } }
  const entries = { answers: new Map([['email', 'gus@example.com']]), agreedTo: null }
  unfinishedLead.set({ element, entries, submit: vi.fn() })
  open({ reason: 'ended', room: 'demo' })
  // Loading the form's module and then waiting 50 ms gives the form time to appear, so that a
  // missing field means it was withheld and not merely late.
  await import('@/elements/stage/lead-form/LateLead')
  await act(() => wait(50))
  expect(screen.queryByLabelText('Email Address') === null).toBe(isPatient)
})

// The same path is offered under two labels: an ordinary room can be rejoined, while one that is
// locked or between sessions can only be returned to.
it.each([
  ['its own room', '/demo', room(), 'Rejoin session'],
  ['a room between two sessions', '/demo', room({ previousSessionEnded: true }), 'Return to room'],
  ['a room that its host has locked', '/demo', room({ isLocked: true }), 'Return to room'],
])('offers the way back into %s', async (_, inviteUrl, answer, label) => {
  open({ reason: 'left', room: 'demo', inviteUrl }, { 'GET /element/meeting-by-name': () => answer })
  expect((await screen.findByRole('link', { name: label })).getAttribute('href')).toBe('/demo')
})

// The fake server reports the end only to a request that carries the remembered grant. The message
// on the page therefore proves that the grant was sent.
it('shows the room what let this tab in, and so learns that the meeting has ended', async () => {
  rememberAdmissionGrant('demo', 7, 'was-inside')
  open(
    { reason: 'left', room: 'demo', inviteUrl: '/demo' },
    {
      'GET /element/meeting-by-name': ({ headers }) =>
        room({ meetingEnded: headers.get('X-Halvo-Admission') === 'was-inside' }),
    },
  )
  await screen.findByText('This meeting has ended, so rejoining is no longer available.')
  expect(screen.queryByRole('link', { name: 'Rejoin session' })).toBeNull()
})

// The room lookup keeps its default answer, which says nothing of an end. The recap's `ready` is
// the only sign that the session is over, and it must not remove the link.
it('tells a host who left early that the others have finished, though the room stays open to hosts', async () => {
  open(
    { reason: 'left', room: 'demo', inviteUrl: '/demo', sessionId: 's1' },
    { 'GET /meeting/session-recap': () => ({ recap: { status: 'ready' } }) },
  )
  await screen.findByText('This session has ended. You can return to the room.')
  expect(screen.getByRole('heading', { level: 1 }).textContent).not.toContain('Ready when you are')
  expect(screen.getByRole('link', { name: 'Return to room' })).toBeTruthy()
})

// The next date has the same id as the webinar just left. That match, together with the
// registration in the invite link, is what turns the offer of a seat into a link to the
// registration.
it.each([
  ['a newcomer', '/demo', 'Save my seat'],
  ['somebody registered for all its dates', '/demo?r=own', 'See your registration'],
])('offers %s the next date of a series, and counts down to it', async (_, inviteUrl, label) => {
  // Only the clock and these timers are faked, and they keep moving with real time, so that the
  // `findBy` queries can still poll.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'setInterval'], shouldAdvanceTime: true })
  vi.setSystemTime('2027-01-05T10:00:00Z')
  const startsAt = '2027-01-05T10:05:00Z'
  open(
    { reason: 'ended', room: 'demo', webinar: ID, inviteUrl },
    {
      'GET /meeting/next-session': () => ({ next: { id: ID, startsAt, title: 'Class', signup: 'register' } }),
    },
  )
  expect(await screen.findByRole('link', { name: label })).toBeTruthy()
  expect(screen.getByText('Up next · in 5 minutes')).toBeTruthy()
  // The start is five minutes off at first; three minutes later the label must read two without a
  // new answer from the server.
  await act(() => vi.advanceTimersByTimeAsync(3 * 60_000))
  expect(screen.getByText('Up next · in 2 minutes')).toBeTruthy()
})

it('no longer announces a session that is over when somebody comes back to the page the next day', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'setInterval'], shouldAdvanceTime: true })
  vi.setSystemTime('2027-01-05T10:00:00Z')
  // The route returns this same object each time, so changing `next` later changes what the
  // following request gets.
  const answer = { next: { id: ID, startsAt: '2027-01-05T10:05:00Z', title: 'Class' } as object | null }
  open({ reason: 'ended', room: 'demo', inviteUrl: '/demo' }, { 'GET /meeting/next-session': () => answer })
  await screen.findByText('Up next · in 5 minutes')
  answer.next = null
  // Moves the date on by 22 hours without running the timers in between, as for a page left in the
  // background.
  vi.setSystemTime('2027-01-06T08:00:00Z')
  // The event has to bubble from the document up to the window, where the query library listens
  // for it.
  document.dispatchEvent(new Event('visibilitychange', { bubbles: true }))
  await vi.waitFor(() => expect(screen.queryByText(/^Up next/)).toBeNull())
})

it('offers the next event to nobody who can get no seat, and still to those who have one', async () => {
  // Far in the future, since this test runs on the real clock and the session must not have
  // started.
  const startsAt = '2037-01-05T10:05:00Z'
  const next = { id: ID, startsAt, title: 'Class', signup: 'full' }
  const answers = { 'GET /meeting/next-session': () => ({ next }) }
  open({ reason: 'ended', room: 'demo', webinar: ID, inviteUrl: '/demo' }, answers)
  await screen.findByRole('heading', { level: 1 })
  // An absence can't be awaited, so the answer gets 50 ms to arrive before the card is looked for.
  await new Promise((done) => setTimeout(done, 50))
  expect(screen.queryByText('Class')).toBeNull()
  // Removes the first page, so that the link found next can only come from the second.
  cleanup()
  open({ reason: 'ended', room: 'demo', webinar: ID, inviteUrl: '/demo?r=own' }, answers)
  expect(await screen.findByRole('link', { name: 'See your registration' })).toBeTruthy()
})

// One flag switches both the room lookup and the recap, as when the last people leave while this
// page is open.
it('takes the way back from somebody who left early, once the others have finished', async () => {
  let isOver = false
  const recap = () => ({ recap: isOver ? { status: 'ready' } : { status: 'live', liveSinceMs: 1_000 } })
  open(
    { reason: 'left', room: 'demo', inviteUrl: '/demo', sessionId: 's1' },
    {
      'GET /element/meeting-by-name': () => room({ meetingEnded: isOver }),
      'GET /meeting/session-recap': recap,
    },
  )
  await screen.findByRole('link', { name: 'Rejoin session' })
  // Waits until the live recap is shown, so that the end arrives as a change and not as the first
  // answer.
  await screen.findByText('Length so far')
  isOver = true
  // Coming back online makes the page ask again; no clock has to be moved for it.
  window.dispatchEvent(new Event('online'))
  await screen.findByText('This meeting has ended, so rejoining is no longer available.')
  expect(screen.queryByRole('link', { name: 'Rejoin session' })).toBeNull()
})

// The room lookup never reports an end here, because hosts are still inside. For a webinar the
// recap alone must take the link away, unlike in the meeting above, where a way back remains.
it('offers no way back into a webinar that is over, though its hosts are still in the room', async () => {
  let isOver = false
  const recap = () => ({ recap: isOver ? { status: 'ready' } : { status: 'live', liveSinceMs: 1_000 } })
  const inviteUrl = `/Viewer?room=demo&type=webinar&webinarId=${ID}`
  open(
    { reason: 'left', room: 'demo', meeting: ID, inviteUrl, sessionId: 's1', session: 'webinar' },
    { 'GET /meeting/session-recap': recap },
  )
  await screen.findByRole('link', { name: 'Rejoin session' })
  expect(screen.getByRole('heading', { level: 1 }).textContent).toContain('You left the webinar')
  await screen.findByText('Length so far')
  isOver = true
  window.dispatchEvent(new Event('online'))
  await screen.findByText('This webinar has ended, so rejoining is no longer available.')
  expect(screen.queryByRole('link', { name: 'Rejoin session' })).toBeNull()
})

it('tries a slow server three times, then leaves it to the person to check again', async () => {
  vi.useFakeTimers()
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    const limit = new AbortController()
    setTimeout(() => limit.abort(), ms)
    return limit.signal
  })
  let isSlow = true
  open(
    { reason: 'left', room: 'demo', inviteUrl: '/demo' },
    {
      'GET /element/meeting-by-name': ({ signal }) =>
        isSlow ? new Promise((_, reject) => signal?.addEventListener('abort', reject)) : room(),
    },
  )
  // The last attempt is given up between 20 and 21 seconds: the button must be missing at the
  // first mark and present at the second.
  await act(() => vi.advanceTimersByTimeAsync(20_000))
  expect(screen.queryByRole('button', { name: 'Check again' })).toBeNull()
  await act(() => vi.advanceTimersByTimeAsync(1_000))
  isSlow = false
  // `fireEvent` acts at once, whereas `userEvent` waits on timers that stand still here.
  fireEvent.click(screen.getByRole('button', { name: 'Check again' }))
  await act(() => vi.advanceTimersByTimeAsync(100))
  screen.getByRole('link', { name: 'Rejoin session' })
})

// Covers another room's short link, a studio link with another id, a foreign origin, and pages of
// the application that name no room.
it.each(['/other', `/Studio?room=${OTHER_ID}`, 'https://example.com/demo', '/Login', '/Viewer'])(
  'offers no way to %s',
  async (inviteUrl) => {
    open(
      { reason: 'left', room: ID, inviteUrl },
      { 'GET /element/meeting-by-name': ({ path }) => room(path.includes(ID) ? {} : { _id: OTHER_ID }) },
    )
    await screen.findByText(/^The rejoin link for this session is not available/)
    expect(screen.queryByRole('link', { name: 'Rejoin session' })).toBeNull()
  },
)

it.each([
  ['removed', 'Rejoin session'],
  ['door-recently-removed', 'Try again'],
])('after "%s" says when the room opens again, and offers the way only then', async (reason, label) => {
  // The hold of five minutes ends at 12:05:20, which the page rounds up to 12:06. At 12:05:20
  // there must still be no link; at 12:06:20 there is one.
  vi.useFakeTimers({ now: new Date('2026-03-04T12:00:20'), shouldAdvanceTime: true })
  rememberRemovalHold('demo', 5 * 60_000)
  open({ reason, room: 'demo', inviteUrl: '/demo' })
  // `\s` also matches the narrow no-break space that some versions of Intl put before PM.
  expect(screen.getByText(/^You can rejoin at 12:06\sPM\.$/)).toBeDefined()
  await act(() => vi.advanceTimersByTimeAsync(5 * 60_000))
  expect(screen.queryByRole('link', { name: label })).toBeNull()
  await act(() => vi.advanceTimersByTimeAsync(60_000))
  expect((await screen.findByRole('link', { name: label })).getAttribute('href')).toBe('/demo')
})

// `session=meeting` is what changes the wording. `getByRole` throws when nothing matches, so it is
// the assertion.
it('calls a meeting a meeting to whom it has banned', () => {
  open({ reason: 'banned', session: 'meeting' })
  screen.getByRole('heading', { name: 'You cannot join this meeting' })
})

// The text depends on the webinar's public record, so it is awaited; the link to check again is
// simply the invite path.
it('promises no mail where the host has switched mails off', async () => {
  open(
    { reason: 'registration-pending', webinar: ID, inviteUrl: '/demo' },
    { [`GET /auth/webinar/${ID}/public`]: () => ({ webinar: { registration_emails_enabled: false } }) },
  )
  await screen.findByText('The host has not approved it yet. Check again in a little while.')
  expect(screen.getByRole('link', { name: 'Check again' }).getAttribute('href')).toBe('/demo')
})

// A known webinar id leads to the registration page. Without one, the invite path is used in its
// place.
it.each([
  [{ webinar: ID }, `/Register?webinar_id=${ID}`],
  [{ inviteUrl: '/demo' }, '/demo'],
])(
  'sends somebody without a registration from %j to that of the meeting, and calls it one',
  async (link, href) => {
    open({ reason: 'door-registration-required', session: 'meeting', room: 'demo', ...link })
    const register = await screen.findByRole('link', { name: 'Register for this meeting' })
    expect(register.getAttribute('href')).toBe(href)
  },
)

it('lets a co-host who is signed out sign in, instead of registering for what they run', async () => {
  const assign = vi.fn()
  // Replaced to catch the redirect. The origin stays real because the page resolves the invite
  // link against it.
  vi.stubGlobal('location', { origin: window.location.origin, assign })
  const studio = `/Studio?room=${ID}&type=webinar&webinarId=${OTHER_ID}`
  // The link opened carries `guest=true`, but the address to return to after signing in must not.
  open({ reason: 'door-registration-required', inviteUrl: `${studio}&guest=true` })
  await userEvent.click(await screen.findByRole('button', { name: 'Sign in' }))
  expect(assign).toHaveBeenCalledWith(`/Login?${new URLSearchParams({ returnTo: studio })}`)
  // Done before the second page is rendered, which needs the real location again.
  vi.unstubAllGlobals()
  cleanup()
  // The same link through the viewer instead of the studio belongs to somebody who watches, so
  // only registration is offered.
  open({ reason: 'door-registration-required', inviteUrl: studio.replace('Studio', 'Viewer') })
  await screen.findByRole('link', { name: 'Register for this webinar' })
  expect(screen.queryByRole('button', { name: 'Sign in' })).toBeNull()
})

// An empty value leaves sign-up open. Otherwise sign-up is closed, and the link appears only if
// the address leads somewhere other than the closed page.
it.each([
  ['', ['/SignUp']],
  ['/SignUp', []],
  ['https://halvo.example/join', ['https://halvo.example/join']],
])('leads guests who want to host to where accounts are made, here %j', async (closedFor, addresses) => {
  // Both settings are written in every case, so nothing is left over from the case before.
  Object.assign(appParams, { studioSignupDisabled: closedFor !== '', signupUrl: closedFor })
  open({ reason: 'ended', room: 'demo' })
  const links = screen.queryAllByText('Host Your Own Halvo Event')
  expect(links.map((link) => link.closest('a')?.getAttribute('href'))).toEqual(addresses)
})

it('sends feedback under the same key again if the answer was lost', async () => {
  // The first attempt fails with a 502, after which the client can't know whether the feedback was
  // stored. Repeating the key lets a server recognise the second attempt as the same one.
  const answers = [refusal(502), { success: true }]
  const sent = open({ room: 'demo' }, { 'POST /meeting/submit-feedback': () => answers.shift() ?? null })
  await userEvent.click(screen.getByRole('button', { name: 'Rate 4 stars' }))
  await userEvent.click(screen.getByRole('button', { name: 'Submit feedback' }))
  await screen.findByText('Feedback could not be saved.')
  await userEvent.click(screen.getByRole('button', { name: 'Submit feedback' }))
  await screen.findByText('Your feedback was saved.')
  const keys = sent.flatMap(({ headers }) => headers.get('Idempotency-Key') ?? [])
  // Requests without a key have been dropped above, so this demands exactly two keyed requests
  // with equal keys.
  expect(keys).toEqual([keys[0], keys[0]])
})

it('keeps rating and comment when feedback is refused', async () => {
  // This refusal comes with status 200 and `success: false`, so the page has to look at the body
  // and not only at the status.
  const answers = [refusal(200, { success: false, message: 'Not now' }), { success: true }]
  const sent = open({ room: 'demo' }, { 'POST /meeting/submit-feedback': () => answers.shift() ?? null })
  await userEvent.click(screen.getByRole('button', { name: 'Rate 4 stars' }))
  // Enter submits the form, and the spaces around the comment must be gone from what is sent.
  await userEvent.type(screen.getByRole('textbox'), ' Clear sound {Enter}')
  await screen.findByText('Not now')
  await userEvent.click(screen.getByRole('button', { name: 'Submit feedback' }))
  await screen.findByText('Your feedback was saved.')
  // The second request still holds the rating, as text, and the comment. The name is the fallback
  // for somebody who is not signed in and whose address gives none.
  expect(sent.at(-1)?.body).toEqual({
    roomId: 'demo',
    name: 'Guest',
    feedback: 'Clear sound',
    meetingExperience: '4',
  })
})
