/*
 * Renders the history, the detail dialog and the recap against a fake API, and checks what a
 * person reads and which requests go out. A test first sets its answers with `fakeApi`, keyed by
 * method and path, then renders through `show` and waits for words to appear. Tests that care
 * about the number or content of requests read the list that `fakeApi` returns.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import type { ReactNode } from 'react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import MeetingDetail from './detail/MeetingDetail'
import { loadMeetingNotes, loadMeetingTranscript } from './detail/meetingWords'
import { OxaHistoryRecap } from './detail/OxaHistoryRecap'
import { MeetingHistory } from './history/MeetingHistory'

/**
 * `vi.mock` is moved above the imports, so its factory can only use a variable that is hoisted as
 * well. The default answer is yes, which lets the deletions below go ahead.
 */
const confirmDialog = vi.hoisted(() => vi.fn<(config: object) => Promise<boolean>>(async () => true))
vi.mock('@/lib/dialogs/confirmDialog', () => ({ confirmDialog }))
vi.mock('@/assistant/chat/useOxaStatus', () => ({ useOxaStatus: () => ({ recaps: true }) }))
// Fake timers or replaced globals left by one test would reach into the next, where a `findBy`
// query could wait on a clock that nobody advances.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const LIST = 'GET /rooms/get-saved-session'
const DETAIL = 'GET /rooms/get-saved-session-by-id/s1'
/**
 * The ids must match the paths of the fake answers: `s1` in `DETAIL`, and `r1/s1` in the
 * transcript paths.
 */
const ROW = { _id: '1', sessionId: 's1', roomId: 'r1', meetingName: 'Review' }
const WORDS = { segments: [{ startMs: 0, text: 'Hello' }] }

/**
 * The router is needed because the history reads hand-off links from the address, which `address`
 * sets.
 */
const show = (shown: ReactNode, address = '/') =>
  render(
    <WithQueries>
      <MemoryRouter initialEntries={[address]}>{shown}</MemoryRouter>
    </WithQueries>,
  )
/**
 * Waits for the button, so it can be used straight after rendering, while data is still loading.
 */
const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole('button', { name }))

test('a history that fails to load does not claim to be empty', async () => {
  fakeApi({ [LIST]: () => refusal(500) })
  show(<MeetingHistory />)
  await screen.findByText('Failed to load meeting history.')
  // Checked only after the error has appeared; any earlier it would pass simply because the list
  // was still loading.
  expect(screen.queryByText('No meeting history yet')).toBeNull()
})

test.each([
  ['one of two came, and the host', { people: 2, registrants: 2, attended: 1 }, '1 / 2 registered'],
  ['both came, and the host', { people: 3, registrants: 2, attended: 2 }, '2 / 2 registered'],
  ['everybody there had registered', { people: 3, registrants: 3, attended: 3 }, '3'],
  ['more than are named', { people: 501, registrants: 800, attended: 500 }, '500 / 800 registered'],
])('the history says who came: %s', async (_, { people, registrants, attended }, shown) => {
  // At most 300 people are named while `participantCount` carries the full number, so the last
  // case proves that 501 is counted and not 300.
  const participants = Array.from({ length: Math.min(people, 300) }, (_one, index) => ({
    name: `Guest ${index}`,
  }))
  const counts = { participantCount: people, registrantCount: registrants, attendedCount: attended }
  const row = { ...ROW, participants, ...counts }
  fakeApi({ [LIST]: () => ({ data: [row] }) })
  show(<MeetingHistory />)
  // The hint of the people fact ends in "attended", which singles it out from the other facts.
  expect((await screen.findByTitle(/attended$/)).textContent).toBe(shown)
})

test('a search begins at the first page, and two presses ask for a meeting once', async () => {
  const sent = fakeApi({
    // Every page offers a next cursor, so "Next" can be pressed from the first one.
    [LIST]: () => ({ data: [ROW], pagination: { nextCursor: 'c2' } }),
    [DETAIL]: () => ({}),
  })
  show(<MeetingHistory />)
  await press('Next')
  await vi.waitFor(() => expect(sent.at(-1)?.path).toContain('cursor=c2'))
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'rev' } })
  await screen.findByText('Page 1')
  // The lookahead demands that no cursor comes after the search. A first page has an empty cursor,
  // which is left out of the address.
  expect(sent.at(-1)?.path).toMatch(/search=rev(?!.*cursor)/)

  const card = await screen.findByRole('button', { name: /Review/ })
  // The second press comes while the first is still loading and must not send another request. The
  // detail answer has no `data`, so it counts as a meeting that is gone.
  fireEvent.click(card)
  fireEvent.click(card)
  await screen.findByText('Meeting details are no longer available.')
  expect(sent.filter(({ path }) => path.includes('by-id'))).toHaveLength(1)
})

// The session is found both times. `r2` fails because the saved session belongs to `r1`, and a
// link has to name the right room as well.
test.each([
  ['r1', 'Handoff · Completed'],
  ['r2', 'Meeting details are no longer available.'],
])('a hand-off link that names room %s shows "%s"', async (room, shown) => {
  fakeApi({
    [DETAIL]: () => ({ data: ROW }),
    'GET /telehealth/handoff-history': () => ({ requests: [{ outcome: 'Completed' }] }),
    '*': () => ({}),
  })
  show(<MeetingHistory />, `/?handoffSession=s1&handoffRoom=${room}`)
  expect(await screen.findByText(shown)).toBeTruthy()
})

// The session's own addresses fail with the given status, so the notes can come only from the
// recording. When that has none either, a 404 means that there are no notes, while a 500 is
// reported as a failed load.
test.each([
  [404, { notes: { summary: 'Went well' } }, { notes: { summary: 'Went well' } }],
  [500, { availability: 'processing' }, { availability: 'processing' }],
  [500, {}, { availability: 'load_failed' }],
  [404, {}, { availability: null }],
])('after a %i the recording stands in with %j', async (status, notes, expected) => {
  fakeApi({ 'GET /rec/notes': () => notes, 'GET /rec/transcript': () => WORDS, '*': () => refusal(status) })
  const asked = [{ ofSession: '/own', ofRecording: '/rec' }, new AbortController().signal] as const
  expect(await loadMeetingNotes(...asked)).toMatchObject(expected)
  expect(await loadMeetingTranscript(...asked)).toEqual(WORDS.segments)
})

test('notes are asked for again when the server says, until the dialog closes', async () => {
  vi.useFakeTimers()
  const sent = fakeApi({ '*': () => ({ availability: 'processing', retry_after_seconds: 20 }) })
  // Advancing inside `act` lets React apply the updates that the timers and answers cause before
  // the requests are counted.
  const asksAfter = async (ms: number) => {
    await act(() => vi.advanceTimersByTimeAsync(ms))
    return sent.filter(({ path }) => path.endsWith('/notes')).length
  }
  const { unmount } = show(<MeetingDetail session={ROW} onClose={() => {}} />)
  // The server asks for a wait of 20 seconds. At 0.1 and 19.1 seconds one request has gone out; at
  // 20.6 seconds there are two.
  expect([await asksAfter(100), await asksAfter(19_000), await asksAfter(1_500)]).toEqual([1, 1, 2])
  unmount()
  // Closing must cancel the waiting timer, so another minute adds no request.
  expect(await asksAfter(60_000)).toBe(2)
})

test('a web page in place of an answer deletes nothing, and an expired link is not published', async () => {
  const toasts = collectToasts()
  // The response has status 200, so only its content type shows that it is no real answer. The
  // deletion must count as failed, and the transcript has to stay on screen.
  const page = () => new Response('<html>', { headers: { 'Content-Type': 'text/html' } })
  const sent = fakeApi({ 'DELETE /transcript/r1/s1': page, '*': () => WORDS })
  const session = { ...ROW, recordingId: 'v1', shareSettings: { expiresAt: '2020-01-01' } }
  show(<MeetingDetail session={session} onClose={() => {}} />)
  await press('Delete transcript')
  await vi.waitFor(() => expect(toasts.titles()).toEqual(['Failed to delete transcript. Please try again.']))
  expect(screen.getByText('Hello')).toBeTruthy()

  await press('Copy share link')
  await screen.findByText(/This share link has expired/)
  // Publishing would send a `PUT`; with an expiry in the past none may go out.
  expect(sent.some(({ method }) => method === 'PUT')).toBe(false)
})

// Only the third case has the buttons: `recordingId` names `v2`, and the other recording is marked
// as backstage. With the same two recordings but no such mark, one link would not cover everything
// that was recorded.
test.each([
  ['recordings of several patients have none', {}, {}, false],
  ['nor have the parts of a meeting', { recordingId: 'v1' }, {}, false],
  ['a webinar has its own beside the rehearsal', { recordingId: 'v2' }, { isBackstage: true }, true],
])('a link and a download for all that was recorded: %s', async (_, ids, ofFirst, hasThem) => {
  fakeApi({ '*': () => WORDS })
  const session = { ...ROW, ...ids, recordings: [{ id: 'v1', ...ofFirst }, { id: 'v2' }] }
  show(<MeetingDetail session={session} onClose={() => {}} />)
  expect(await screen.findByText('Watch part 2')).toBeTruthy()
  const buttons = ['Copy share link', 'Download'].map((name) => screen.queryByText(name) !== null)
  expect(buttons).toEqual([hasThem, hasThem])
  // The advice about single recordings must appear exactly when the shared buttons are missing.
  expect(screen.queryByText(/each of these recordings by itself/) === null).toBe(hasThem)
})

// Seven action items with "+2 more" mean that five are listed.
test.each([
  [{ workspace: { plan: { items: [{}] } } }, 'Open meeting notes'],
  [{ recap: { actionItems: Array.from({ length: 7 }, () => ({ text: 'Call' })) } }, '+2 more'],
  [{ status: 'active' }, /still in this meeting/],
])('the recap of %j shows %s', async (session, shown) => {
  fakeApi({ '*': () => ({ data: [session] }) })
  show(<OxaHistoryRecap meetingId="r1" sessionId="s1" />)
  expect(await screen.findByText(shown)).toBeTruthy()
})

// Hana is in both recordings and the guest differs, so the names on the buttons tell the parts
// apart.
test('the recordings of guests who came one after the other say whose they are', async () => {
  fakeApi({ 'GET /transcript/r1/s1/notes': () => ({ notes: { summary: 'Went well' } }), '*': () => WORDS })
  const recordings = ['Ada', 'Bea'].map((name) => ({ id: name, participants: [{ name: 'Hana' }, { name }] }))
  show(<MeetingDetail session={{ ...ROW, recordings, isOfSeveral: true }} onClose={() => {}} />)
  expect(screen.getAllByRole('button', { name: /Watch/ }).map(({ textContent }) => textContent)).toEqual([
    'Watch part 1 Hana, Ada',
    'Watch part 2 Hana, Bea',
  ])
  await screen.findByText(/this summary is about all of them/)
  await press('Delete transcript')
  // The summary and transcript cover all the guests, so the question before deleting has to say
  // so.
  expect(confirmDialog).toHaveBeenLastCalledWith(
    expect.objectContaining({ description: expect.stringContaining('of all of them') }),
  )
})

// Both entries come back for the same session, so showing only the first would lose a guest's
// recap.
test('a host who saw two guests in one session finds both recaps', async () => {
  const recapOf = (title: string) => ({ id: title, recap: { title } })
  fakeApi({ '*': () => ({ data: [recapOf('For Bea'), recapOf('For Ada')] }) })
  show(<OxaHistoryRecap meetingId="r1" sessionId="s1" />)
  await screen.findByText('For Bea')
  await screen.findByText('For Ada')
})
