/*
 * Runs the replay page against a fake API and checks where each kind of webinar leads. `open`
 * renders the page in a memory router whose other routes are plain sentences, so a redirect shows
 * up as text on the screen. It returns a function that reads the access requests sent so far,
 * which lets a test check what was sent as well as what was shown.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { readReplayAccessEmail, storeReplayAccessEmail } from '@/public/model/replay/replayAccess'
import PostEventReplayPage from './PostEventReplayPage'
import { describeReplayRefusal } from './replayEntry'

// A remembered address must not leak from one test into the next, since it would fill the form and
// trigger a silent request.
afterEach(() => {
  cleanup()
  sessionStorage.clear()
  vi.unstubAllGlobals()
})

/**
 * The pair of `ready` and `registration` is what makes the page choose the gated replay.
 */
const GATED = { replay_status: 'ready', replay_access: 'registration', status: 'ended' }

/** Without a webinar, its answer never comes. Returns the bodies of the access requests. */
function open(webinar: object | null, { query = '', access = (): object => ({}) } = {}) {
  // The room `r1` reports itself live, which keeps a webinar with that room from counting as
  // ended. Requests without a route of their own are answered by `access`.
  const sent = fakeApi({
    'GET /auth/webinar/w1/public': () => (webinar ? { webinar } : new Promise(() => {})),
    'GET /webinar-viewer/r1/status': () => ({ status: 'live' }),
    '*': access,
  })
  render(
    <WithQueries>
      <MemoryRouter initialEntries={[`/?webinar_id=w1${query}`]}>
        <Routes>
          <Route path="/" element={<PostEventReplayPage />} />
          <Route path="/recording/open" element="The open replay" />
          <Route path="/Register" element="The next date" />
        </Routes>
      </MemoryRouter>
    </WithQueries>,
  )
  // The list is filtered at each call, so requests sent after `open` returned are included.
  return () => sent.filter(({ method }) => method === 'POST').map(({ body }) => body)
}

const fill = async (label: string, value: string) =>
  fireEvent.change(await screen.findByLabelText(label), { target: { value } })
const submit = () => fireEvent.click(screen.getByRole('button', { name: 'Watch Replay' }))

// The first row has no webinar answer at all: a token in the address must forward without waiting
// for it. In the fourth, `ready` alone opens no gate because the access kind is missing.
test.each([
  [null, '&replay_token=open', 'The open replay'],
  [{ recording: { share_token: 'open' } }, '', 'The open replay'],
  [{ replay_status: 'processing' }, '', 'Replay is being prepared'],
  [{ replay_status: 'ready', room_id: 'r1' }, '', 'The replay opens once the webinar has ended.'],
  [{ is_ended: true, session_noun: 'meeting' }, '', 'This meeting has ended'],
  [{ is_ended: true, replay_available_until: '2020-01-01' }, '', 'The replay is no longer available.'],
  [{ status: 'draft', page_unavailable: true }, '', 'Replay unavailable'],
])('%j%s leads to "%s"', async (webinar, query, shown) => {
  open(webinar, { query })
  expect(await screen.findByText(shown)).toBeTruthy()
})

// The first address fails the pattern, and the second brings up a suggestion without being sent.
// Submitting it again unchanged confirms it, so it goes out as typed, capitals included. The empty
// answer holds no source, hence nothing is remembered.
test('a sign-up checks the address, suggests once, and remembers nobody without a replay', async () => {
  const requests = open({ ...GATED, replay_signup: true, require_passcode: true })
  await screen.findByText('Add your name and email and you are in.')
  await fill('Name', 'Sam van Dam')
  await fill('Email', 'sam@gmial.c')
  submit()
  await screen.findByText(/missing a piece/)
  await fill('Email', 'sam@GMIAL.com')
  submit()
  await screen.findByText('sam@gmail.com')
  expect(requests()).toEqual([])
  submit()
  await screen.findByText('The replay for this webinar is not available yet.')
  expect(requests()).toMatchObject([
    { meetingId: 'w1', firstName: 'Sam', lastName: 'van Dam', email: 'sam@GMIAL.com' },
  ])
  expect(readReplayAccessEmail('w1')).toBe('')
})

// The columns are whether a passcode is asked for, the status of the refusal, the number of
// requests, and the address left in the form. In the last row the 403 is never met, because no
// request goes out.
test.each([
  [false, 403, 1, ''],
  [false, 503, 1, 'rita@example.com'],
  [true, 403, 0, 'rita@example.com'],
])(
  'a remembered address is tried unless a passcode is asked (%s), and forgotten once refused (%d)',
  async (asks, status, tries, kept) => {
    storeReplayAccessEmail('w1', 'rita@example.com')
    const requests = open({ ...GATED, require_passcode: asks }, { access: () => refusal(status) })
    // Waiting for the field also waits for the silent try to fail, since the form appears only
    // afterwards.
    expect((await screen.findByLabelText<HTMLInputElement>('Email')).value).toBe(kept)
    expect(requests()).toHaveLength(tries)
  },
)

test('lets a registrant in by their own link', async () => {
  const requests = open(GATED, {
    query: '&r=own',
    // An answer with a `recording` address is enough to admit, so the player appears without the
    // form.
    access: () => ({ recording: 'https://files.example/v.mp4' }),
  })
  await screen.findByText("You're in. Enjoy the replay!")
  expect(requests()).toMatchObject([{ meetingId: 'w1', registrationToken: 'own' }])
})

test('tells a registrant of a series whose date is over when the next one is', async () => {
  open({ ...GATED, status: 'scheduled' }, { query: '&r=own', access: () => refusal(409) })
  expect(await screen.findByText('The next date')).toBeTruthy()
})

// The whole message is compared regardless of case; a longer sentence that merely begins with
// these words comes back unchanged.
test('only the very words "Invalid passcode" are about the passcode', () => {
  expect(describeReplayRefusal('INVALID passcode')).toMatch(/didn't work/)
  expect(describeReplayRefusal('Invalid passcode format')).toBe('Invalid passcode format')
})
