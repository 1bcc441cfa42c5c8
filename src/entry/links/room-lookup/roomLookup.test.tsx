/*
 * Checks how typed text becomes a room's path, from the inside out: telling a link from a name,
 * reading one server answer, trying several spellings, and giving up in time. The server is
 * replaced by fakeApi, whose list of sent requests shows which names were asked for and in what
 * order. The recurring distinction is between a room that is absent and one that could not be
 * checked, because the person is told something different in each case.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { translate } from '@/lib/language/translate'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { looksLikeRoomLink } from './looksLikeRoomLink'
import { lookupMeetingByName } from './lookupMeetingByName'
import { resolveRoomNameToPath } from './resolveRoomNameToPath'
import { findRoomPath } from './useRoomLookup'

const ROUTE = 'GET /element/meeting-by-name'

// The last test fakes the clock; this gives the real one back even when an expectation in it
// fails.
afterEach(() => void vi.useRealTimers())

// Without a scheme or a leading slash, a link needs both a slash and a dot before it. So
// "example.com" has no slash and "my room/b" has no dot, and both count as names.
it.each([
  ['https://example.com/room', true],
  ['halvo:room', true],
  [' /room', true],
  ['example.com/room', true],
  ['example.com', false],
  ['my room/b', false],
  ['my-room', false],
  ['', false],
])('%j looks like a link: %s', (input, expected) => {
  expect(looksLikeRoomLink(input)).toBe(expected)
})

describe('the look-up of a room', () => {
  // The spaces around the id must be trimmed away, and meetingEnded is 1 because only a literal
  // true counts: it is read as false.
  const meeting = { _id: ' 7 ', roomId: 'r-1', roomPermalink: 'Team-Call', isNow: true, meetingEnded: 1 }

  // Rows state just the fields they are about, as toMatchObject ignores the rest. In the Dashboard
  // row the server's name cannot stand in an address, so the name asked for is kept and marked as
  // unconfirmed.
  it.each([
    [
      { meeting },
      {
        status: 'found',
        canonical: 'Team-Call',
        canonicalWasServerConfirmed: true,
        aliases: ['7', 'r-1', 'Team-Call'],
        documentKind: 'meeting',
        documentId: '7',
        isNow: true,
        meetingEnded: false,
      },
    ],
    [{ meeting: { ...meeting, source: 'scheduled_webinar' } }, { documentId: '' }],
    [{ meeting: { roomId: 'Dashboard' } }, { canonical: 'asked', canonicalWasServerConfirmed: false }],
    [{ choose: [{}] }, { status: 'found', canonical: 'asked', aliases: [] }],
    [{}, { status: 'absent', canonical: null }],
    [refusal(400), { status: 'absent' }],
    [refusal(404), { status: 'unknown' }],
    [new Response('<html>', { headers: { 'Content-Type': 'text/html' } }), { status: 'unknown' }],
    [new Response('{"meeting"'), { status: 'unknown' }],
  ])('reads %j', async (answer, expected) => {
    fakeApi({ [ROUTE]: () => answer })
    expect(await lookupMeetingByName('asked')).toMatchObject(expected)
  })

  it('says "unknown" without a network, and passes the abort on', async () => {
    fakeApi({})
    expect((await lookupMeetingByName('asked')).status).toBe('unknown')
    const signal = AbortSignal.abort()
    // Rejecting with the signal's own reason imitates an aborted fetch. The look-up turns an
    // ApiError into a result but rethrows this, so callers can tell an abort from an unknown room.
    fakeApi({ [ROUTE]: ({ init }) => Promise.reject(init.signal?.reason as Error) })
    await expect(lookupMeetingByName('asked', { signal })).rejects.toThrow(/abort/i)
  })
})

describe('the room of a typed name', () => {
  const UNSURE = 'Could not check that room name right now. Check your connection and try again.'
  const asked = (sent: { path: string }[]) =>
    sent.map(({ path }) => new URL(path, 'http://x').searchParams.get('name'))

  it('is tried as typed and as rooms are called', async () => {
    const sent = fakeApi({
      [ROUTE]: ({ path }) => (path.includes('teamcall') ? { meeting: { roomId: 'teamcall' } } : refusal(400)),
    })
    // "Team Call!" and its lower-case form contain a space and an exclamation mark, so neither is
    // sent. That leaves team-call, which is refused with 400, and teamcall, which is found.
    expect(await resolveRoomNameToPath(' Team Call! ')).toEqual({ path: '/teamcall', error: null })
    expect(asked(sent)).toEqual(['team-call', 'teamcall'])
  })

  it('keeps the letters of accented names, as the address of the room does', async () => {
    const sent = fakeApi({ [ROUTE]: () => refusal(400) })
    await resolveRoomNameToPath('Ateliê São João')
    expect(asked(sent)).toEqual(['atelie-sao-joao', 'ateliesaojoao'])
  })

  // The empty name stops before any spelling is made. "Dashboard" has permitted letters but is a
  // reserved path segment, and "???" yields no usable spelling, so both end with no candidates.
  it.each([
    ['', 'Enter a room name.'],
    ['Dashboard', '“Dashboard” is not a room name. Try the host’s room name, like “nilo”.'],
    ['???', '“???” is not a room name. Try the host’s room name, like “nilo”.'],
  ])('%j needs no request', async (name, error) => {
    const sent = fakeApi({})
    expect(await resolveRoomNameToPath(name)).toEqual({ path: null, error })
    expect(sent).toHaveLength(0)
  })

  it('is missing only when the server says so', async () => {
    fakeApi({ [ROUTE]: () => refusal(400) })
    const absent = 'No room called “nilo”. Ask the host for their exact room name, or paste their room link.'
    expect((await resolveRoomNameToPath('nilo')).error).toBe(absent)
    fakeApi({ [ROUTE]: () => refusal(503) })
    expect((await resolveRoomNameToPath('nilo')).error).toBe(UNSURE)
    const sent = fakeApi({ [ROUTE]: () => ({ meeting: {} }) })
    // The deadline has already passed, so the loop stops before its first request and reports
    // doubt rather than absence. The prepared answer would count as a found room, so a request
    // sent by mistake would show.
    expect((await resolveRoomNameToPath('nilo', { deadlineAt: Date.now() - 1 })).error).toBe(UNSURE)
    expect(sent).toHaveLength(0)
  })

  it('is given up after ten seconds without an answer', async () => {
    vi.useFakeTimers()
    fakeApi({ [ROUTE]: () => new Promise(() => {}) })
    // The deadline is checked just between requests and cannot end one that hangs; here the racing
    // timer has to supply the answer.
    const lookup = findRoomPath('nilo', new AbortController().signal, translate)
    await vi.advanceTimersByTimeAsync(10_000)
    expect((await lookup).error).toBe('That took too long to check. Please try again.')
  })
})
