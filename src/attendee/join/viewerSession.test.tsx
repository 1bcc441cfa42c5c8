/*
 * Runs the whole way into the Viewer against a scripted server: admission, media token, leaving,
 * the waiting room, and the return after a closed tab. `door` sets the server's answers,
 * `openSession` starts a real session on fake timers, and `after` moves the clock so that the next
 * requests go out. The tests then read the session's state, the addresses it went to, and the
 * bodies it sent. Sessions, beacons and browser storage are shared between tests, so `afterEach`
 * has to empty them all.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createLiveRecord } from '@/lib/live/Live'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import {
  dropStaleReturnSnapshots,
  restoreViewerReturnSnapshot,
  saveViewerReturnSnapshot,
} from '../identity/returnSnapshot'
import { readViewerAdmissionToken } from '../identity/viewerCredentials'
import { getViewerSessionId, readViewerHandoff, readViewerPrejoinState } from '../identity/viewerSession'
import { NOT_ASKED, waitForAdmission } from '../waiting-room/waitForAdmission'
import { buildWaitingRoomViewerUrl } from '../waiting-room/waitingRoomLink'
import { OpenViewerSession } from './OpenViewerSession'
import type { Attendee } from './ViewerSession'

// Stands in for the media side, so that no test needs a real channel. The values of `currentRun`
// come back in the exit address as `sessionId=show-7&run=5`.
vi.mock('../room/ViewerRoom', () => ({
  ViewerRoom: class {
    join() {}
    sayGoodbye() {}
    isLiveStream = () => false
    currentRun = () => ({ sessionId: 'show-7', runStartMs: 5 })
  },
}))

const RITA: Attendee = {
  roomId: 'show',
  roomInput: 'show',
  webinarId: 'w1',
  meetingId: 'm1',
  eventName: 'Tour',
  isWebinar: true,
  viewerSessionId: 'rita',
  mediaUid: 1_000_001,
  name: 'Rita',
  email: '',
  registrationToken: '',
}
const ADMITTED = { admitted: true, admissionToken: 'seat-1' }
const TOKEN = { token: 'media', appId: 'local', admissionGrant: 'grant' }

type Step = object | [status: number, body?: object]

/** Answers in this order, and the last one from then on. */
const script = (steps: Step[]) => () => {
  // `shift` uses the steps up until one is left, and that one stays for all later requests. An
  // empty list answers with an empty object. A pair becomes a refusal with that status, while any
  // other object, a ready `Response` included, is handed over as it is.
  const step = (steps.length > 1 ? steps.shift() : steps[0]) ?? {}
  return Array.isArray(step) ? refusal(step[0] as number, step[1] as object) : step
}

const beacons: Blob[] = []
const ends: (() => void)[] = []
const after = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1_000)

/**
 * Calling this again within a test scripts a new server for the sessions that follow. The function
 * it returns gives the bodies of the admission requests alone, in the order sent, and reads them
 * afresh at each call.
 */
function door(admissions: Step[], tokens: Step[] = [TOKEN]) {
  const sent = fakeApi({
    'POST /webinar-viewer/show/admit': script(admissions),
    'POST /agora/rtc-token': script(tokens),
  })
  return () => sent.filter(({ path }) => path.endsWith('/admit')).map(({ body }) => body)
}

/**
 * Moving the clock by 0 seconds lets pending promises settle, so the first answers are already in
 * the state when this returns. `now` is the state's getter: call it again after each step, since
 * an earlier result does not change.
 */
async function openSession(attendee = RITA) {
  const page = { navigate: vi.fn<(to: string) => void>(), renewIdentity: () => false }
  const begun = new OpenViewerSession(attendee, page)
  ends.push(begun.start())
  await after(0)
  return { session: begun, now: begun.state.get, wentTo: () => page.navigate.mock.calls.map(([to]) => to) }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // `push` returns the new length, so the comparison gives true, which is what the browser returns
  // for a beacon it has queued.
  vi.spyOn(navigator, 'sendBeacon').mockImplementation((_, body) => beacons.push(body as Blob) > 0)
  window.history.replaceState(null, '', '/Viewer?room=show&webinarId=w1')
})

afterEach(() => {
  // `splice(0)` empties the list while handing out its entries, so no session is ended twice.
  // Sessions end before the timers and the storage go, because ending one may still use them.
  for (const end of ends.splice(0)) end()
  vi.clearAllTimers()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  sessionStorage.clear()
  localStorage.clear()
  // The spy pushes into this very array, so it is emptied in place.
  beacons.length = 0
})

describe('the Viewer at the door', () => {
  it('keeps its place while it waits, then its seat while the server is in trouble', async () => {
    // The two server errors come after the seat. `bear` sets no obstacle while there is a seat, so
    // the page must go on playing as if nothing had happened.
    const asked = door([[202, { status: 'starting', waitingPass: 'pass' }], ADMITTED, [500], [503]])
    const { now } = await openSession()
    expect(now().obstacle).toEqual({ is: 'waiting', reason: 'starting' })
    await after(5)
    await after(70)
    // Request 0 had nothing to show. Request 1 carries the pass from the 202, and request 2, the
    // first heartbeat, carries the token that `takeSeat` stored.
    expect(asked().slice(1, 3)).toMatchObject([
      { viewerWaitingPass: 'pass' },
      { viewerAdmissionToken: 'seat-1' },
    ])
    expect(now()).toMatchObject({
      obstacle: null,
      seat: { playbackUrl: null },
      mediaToken: { token: 'media' },
    })
  })

  it('looks its link up anew if the room has got another one while people wait', async () => {
    const reload = vi.spyOn(window.location, 'reload').mockReturnValue()
    const gone: Step = [404, { code: 'WEBINAR_ROOM_NOT_FOUND' }]
    door([gone])
    expect((await openSession()).now().obstacle).toMatchObject({ screen: 'event-not-found' })
    expect(reload).not.toHaveBeenCalled()
    // The same 404 now follows a 202, which has set `isRoomKnown`. Only then does it mean that the
    // link has changed, and the page reloads instead of showing that there is no such event.
    door([[202, { status: 'starting' }], gone])
    await openSession()
    await after(5)
    expect(reload).toHaveBeenCalledOnce()
  })

  // Both answers have status 503 and differ in the body alone: the HTML page does not count as
  // one, so it is taken for a proxy's answer.
  it.each([
    ['a crowded server', refusal(503), 'letting-in'],
    ['a proxy whose server is away', new Response('<h1>503</h1>', { status: 503 }), 'reconnecting'],
  ])('tells the 503 of %s from another', async (_, answer, reason) => {
    door([answer])
    expect((await openSession()).now().obstacle).toEqual({ is: 'waiting', reason })
  })

  it.each([
    ['ROOM_PASSWORD_REQUIRED', { is: 'password' }],
    ['PRIVACY_AUTH_REQUIRED', { is: 'sign-in' }],
    ['PARTICIPANT_BANNED', { is: 'refused', screen: 'banned' }],
    ['SOMETHING_NEW', { is: 'refused', screen: 'not-let-in', message: 'No.' }],
  ])('has a screen for %s', async (code, obstacle) => {
    door([[403, { code, message: 'No.' }]])
    expect((await openSession()).now().obstacle).toMatchObject(obstacle)
  })

  // The first column holds the answers before the refusal. With a seat taken, `wasAdmitted` is
  // true, and the same code leads to another address: 'seat-in-use' becomes 'seat-moved', and the
  // replay page becomes the summary with the run that was watched.
  it.each([
    [[], 'REGISTRATION_SEAT_IN_USE', 'reason=seat-in-use'],
    [[ADMITTED], 'REGISTRATION_SEAT_IN_USE', 'reason=seat-moved'],
    [[], 'WEBINAR_ENDED', '/PostEventReplay?webinar_id=w1'],
    [[ADMITTED], 'WEBINAR_ENDED', 'reason=webinar-ended&room=show&sessionId=show-7&run=5'],
    [[], 'WEBINAR_WAITING_ROOM_REQUIRED', '/WaitingRoom?room=show&webinar_id=w1#viewerName=Rita'],
  ])('after %j leaves once for %s', async (before, code, address) => {
    door([...before, [403, { code }]])
    const { wentTo } = await openSession()
    // The last answer repeats for two minutes, so a session that went on asking after its exit
    // would navigate again and make the list longer than one.
    await after(120)
    expect(wentTo()).toEqual([expect.stringContaining(address)])
  })

  it('plays no stream at an address that is no web address', async () => {
    door([{ ...ADMITTED, playbackUrl: 'javascript:alert(1)' }])
    expect((await openSession()).now().seat).toMatchObject({ playbackUrl: null })
  })

  it('promises no start while the room is switched off, and gets in once it is on', async () => {
    const reason = 'room_switched_off'
    const isOff = { is: 'waiting', reason: 'switched-off' }
    // Here the switch shows in the `reason` of an admission answer. The second half of the test
    // gets it from the token request, since a meeting without a webinar has no seat to ask for.
    door([[202, { code: 'WEBINAR_BROADCAST_NOT_LIVE', reason }], ADMITTED])
    const { now } = await openSession()
    expect(now().obstacle).toEqual(isOff)
    await after(5)
    expect(now()).toMatchObject({ obstacle: null, seat: {} })
    door([], [[403, { code: 'ROOM_NOT_STARTED', reason }], TOKEN])
    const meeting = await openSession({ ...RITA, webinarId: '', isWebinar: false })
    expect(meeting.now().obstacle).toEqual(isOff)
    await after(30)
    expect(meeting.now().obstacle).toBeNull()
  })

  it.each([
    ['MEETING_LOCKED', { is: 'waiting', reason: 'locked' }],
    ['capacity-reached', { is: 'refused', screen: 'full' }],
  ])('gets in by itself when %s has passed', async (code, obstacle) => {
    door([ADMITTED], [[403, { code }], TOKEN])
    const { now } = await openSession()
    expect(now().obstacle).toEqual(obstacle)
    // This is exactly `TOKEN_REFUSAL_RETRY_MS`, so the second token request goes out at the last
    // moment of the wait.
    await after(15)
    expect(now().obstacle).toBeNull()
  })

  it('says that the meeting is over to a page that slept through its end', async () => {
    // The end is told by `reason`, not by `code`; judged by its code alone, this would be shown as
    // an ordinary refusal.
    const over = { code: 'ADMISSION_GRANT_REQUIRED', reason: 'meeting_ended' }
    door([], [TOKEN, [403, over]])
    const { session: rita, wentTo } = await openSession({ ...RITA, webinarId: '', isWebinar: false })
    // Makes the session ask for a token again, as a page does that has woken up; the script now
    // answers with the end of the meeting.
    rita.askDoor()
    await after(0)
    expect(wentTo()).toEqual([expect.stringContaining('reason=ended')])
  })

  it('frees the seat at once, and leaves although the media never let go; the first reason wins', async () => {
    door([ADMITTED])
    const { session: rita, wentTo } = await openSession()
    // A listener whose promise never settles must not hold the page back for longer than the 4
    // seconds below.
    rita.onLeave(() => new Promise(() => {}))
    void rita.leave('banned_by_host')
    void rita.leave()
    await after(4)
    // The pattern also forbids an `inviteUrl` after the reason, so somebody who was banned gets no
    // link back. The second `leave`, without a reason, must change neither the address nor the
    // number of beacons.
    expect(wentTo()).toEqual([expect.stringMatching(/reason=banned(?!.*inviteUrl)/)])
    expect(beacons).toHaveLength(1)
    expect(JSON.parse((await beacons[0]?.text()) ?? '')).toMatchObject({
      leftOnPurpose: true,
      admissionToken: 'seat-1',
    })
  })
})

describe('the waiting room', () => {
  // Each call starts its own waiting with a new state, so its seconds count from zero. Nothing
  // aborts the signal; the polling stops when `afterEach` clears the timers.
  async function wait(seconds: number) {
    const state = createLiveRecord(NOT_ASKED)
    const goTo = vi.fn<(to: string) => void>()
    const { signal } = new AbortController()
    waitForAdmission({ guest: RITA, eventName: 'Tour', viewerUrl: () => '/Viewer', state, signal, goTo })
    await after(seconds)
    return { obstacle: state.get().obstacle, wentTo: goTo.mock.calls[0]?.[0] }
  }

  // The first two refusals are final and are asked for once. An approval can still come, so that
  // card goes on asking: four requests in 16 seconds fit one at the start and one every 5 seconds,
  // at 0, 5, 10 and 15.
  it.each([
    [{ code: 'WEBINAR_REGISTRATION_REQUIRED' }, 'registration-required', 1],
    [{ code: 'PARTICIPANT_BANNED' }, 'banned', 1],
    [
      { code: 'WEBINAR_REGISTRATION_NOT_APPROVED', registrationRefusal: 'pending' },
      'registration-pending',
      4,
    ],
  ])('answers %j with the card "%s", and has asked %i times after a while', async (answer, screen, times) => {
    const asked = door([[403, answer]])
    expect((await wait(16)).obstacle).toMatchObject({ is: 'refused', screen })
    expect(asked()).toHaveLength(times)
  })

  it('says that it reconnects after three answers that say nothing', async () => {
    door([[429]])
    expect((await wait(6)).obstacle).toBeNull()
    expect((await wait(11)).obstacle).toEqual({ is: 'waiting', reason: 'reconnecting' })
  })

  it('hands seat and name to the Viewer, which takes them out of the address', async () => {
    door([ADMITTED])
    const { wentTo } = await wait(0)
    // Adds a foreign part to the fragment, to show that the Viewer removes its own entries only
    // and leaves `other=1` in place.
    window.history.replaceState(null, '', `/Viewer?room=show#${wentTo?.split('#')[1]}&other=1`)
    const { generation } = readViewerHandoff() ?? {}
    expect(window.location.hash).toBe('#other=1')
    expect(getViewerSessionId('show')).toBe('rita')
    expect(readViewerPrejoinState('show', '')).toMatchObject({ complete: true, name: 'Rita' })
    // The same id in the address once more must not count as a new handoff, so the generation
    // stays what it was.
    window.location.hash = 'viewerSession=rita'
    expect(readViewerHandoff()?.generation).toBe(generation)
  })

  it('takes neither id nor name from a link that somebody else has made', () => {
    // Nothing on this device has prepared a handoff for this id. Both values must be ignored, yet
    // still vanish from the address.
    window.history.replaceState(null, '', '/Viewer?room=lure#viewerSession=known-to-another&viewerName=Rita')
    expect(readViewerPrejoinState('lure', '').complete).toBe(false)
    expect(getViewerSessionId('lure')).not.toBe('known-to-another')
    expect(window.location.hash).toBe('')
  })

  it("takes only the query of a webinar's own link", () => {
    const webinar = { id: 'w1', meeting_link: 'https://elsewhere.example/stage?panel=qa&x=1' }
    // The host is dropped and the path gives the room, 'stage'. The link's `panel=qa` beats the
    // page's `panel=chat`, the page's `w2` beats the webinar's own `w1`, `r` passes through, and
    // the unknown `x` is left out.
    expect(buildWaitingRoomViewerUrl(webinar, '?webinar_id=w2&r=abc&panel=chat')).toBe(
      '/Viewer?r=abc&panel=qa&room=stage&type=webinar&webinarId=w2',
    )
  })
})

describe('a closed tab', () => {
  it('finds its seat again, though browsers hide the page after they have closed it', async () => {
    door([ADMITTED])
    sessionStorage.setItem('webinar-viewer-session:show', 'rita')
    await openSession()
    const isHidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
    // The order of these two events is the point: the `visibilitychange` that follows `pagehide`
    // must not spoil the snapshot that is already saved.
    window.dispatchEvent(new Event('pagehide'))
    document.dispatchEvent(new Event('visibilitychange'))
    isHidden.mockRestore()
    // A closed tab loses its session storage, so the seat can come back only from the snapshot.
    sessionStorage.clear()
    restoreViewerReturnSnapshot('show')
    expect(readViewerAdmissionToken('show', 'w1')).toBe('seat-1')
  })

  const close = (seconds: number) => {
    sessionStorage.setItem('webinar-viewer-session:show', 'rita')
    // A password of another room must stay out of the snapshot. That is why 1 value comes back
    // after 54 seconds, and not 2.
    sessionStorage.setItem('halvo-room-pw:other', 'not of this room')
    saveViewerReturnSnapshot('show', 'w1')
    sessionStorage.clear()
    vi.advanceTimersByTime(seconds * 1_000)
  }

  // The two rows lie on either side of the snapshot's lifetime. Local storage is empty in both,
  // because restoring uses the snapshot up even when it is too old to give anything back.
  it.each([
    [54, 1],
    [56, 0],
  ])('gets back after %i s with %i stored values', (seconds, count) => {
    close(seconds)
    restoreViewerReturnSnapshot('show')
    expect([sessionStorage.length, localStorage.length]).toEqual([count, 0])
  })

  it('leaves no tokens behind the next start', () => {
    // Nobody restores here, so the cleanup alone has to remove the expired snapshot.
    close(56)
    dropStaleReturnSnapshots()
    expect(localStorage).toHaveLength(0)
  })
})
