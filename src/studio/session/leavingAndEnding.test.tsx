/*
 * Checks how a person leaves a session and how a host ends one, with a faked server, room, media
 * and gate. Most of the leaving tests start a leave without awaiting it, move a fake clock past
 * one of its time limits, and then look at the navigation, the requests or the steps that ran. The
 * other tests check the address of the exit page, what the tab remembers for a return, the list of
 * saved participants, and the toasts a host sees after ending a meeting or removing people. Times
 * such as 9,900 and 10,100 ms lie just before and after a limit, so changing a limit in the leave
 * code means changing them here too.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { unfinishedLead } from '@/elements/stage/lead-form/unfinishedLead'
import { wasExitOfPatient } from '@/entry/links/exit/exitFeedbackName'
import { unsavedWork } from '@/lib/guards/unsavedWork'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { EMPTY_SNAPSHOT } from '@/realtime/room/client/state/RoomState'
import { readStudioRoom } from '../gate/lookups/lookUpRoom'
import { readPrejoinCompletion, rememberAdmission, rememberPrejoin, wasAdmitted } from '../gate/prejoinMemory'
import { onLeave } from '../state/leaveSteps'
import { createTestStudio } from '../testing/createTestStudio'
import { endMeetingForAll } from './ending/endMeetingForAll'
import { endWebinar } from './ending/endWebinar'
import { listRemovableParticipants, removeEveryoneExceptHost } from './ending/removeEveryone'
import { leaveStudio } from './leaving/leaveStudio'
import { listSavedParticipants } from './leaving/saveSession'
import { afterEndUrl, studioExitUrl } from './routing/exitAddresses'

// The rest of the module stays real. A token is needed because saveSession returns early without
// one, and the tests that count or delay saves would then test nothing.
vi.mock('@/lib/session/tokenStore', async (original) => ({
  ...(await original()),
  getAuthToken: () => 'token',
}))

/**
 * Never settles, like a server or socket that hangs without an error. Only a time limit in the
 * code under test can get past it.
 */
const never = () => new Promise<never>(() => {})
/**
 * The async form also lets promise callbacks run between timers, which a leave needs because its
 * steps alternate between awaits and timeouts.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const SAVE = 'POST /rooms/save-meeting-session'
const FORCE_END = 'POST /agora/force-end-meeting/demo'

/**
 * saveSession skips anybody who hasn't been inside, so a test that expects a save has to start
 * from here.
 */
function hostInside(given: Parameters<typeof createTestStudio>[0] = {}) {
  const made = createTestStudio({ as: 'host', ...given })
  made.studio.session.patch({ hasBeenInside: true })
  return made
}

beforeEach(() => {
  vi.useFakeTimers()
  // What one test remembers for the way back must not reach the next.
  sessionStorage.clear()
})
afterEach(() => void vi.useRealTimers())

describe('leaving', () => {
  it('goes off the air at once, and moves on by the watchdog when the save hangs', async () => {
    fakeApi({ [SAVE]: never })
    const beginTeardown = vi.fn()
    const stopShare = vi.fn()
    const { studio, gate } = hostInside({ media: { beginTeardown } })
    onLeave(studio, { stage: 'capture', failure: '', run: stopShare })
    void leaveStudio(studio, '', { destination: '/first' })
    // Checked without any await in between: teardown and the capture steps must start in the same
    // turn as the call, not after the save.
    expect([beginTeardown.mock.calls.length, stopShare.mock.calls.length]).toEqual([1, 1])
    // The save never answers, so only the watchdog can navigate. The two checks, at 9,900 and
    // 10,100 ms, pin its default to about ten seconds.
    await pass(9_900)
    expect(gate.navigate).not.toHaveBeenCalled()
    await pass(200)
    expect(gate.navigate.mock.calls).toEqual([['/first']])
  })

  // Each row gives the session type of the entry, the reason for leaving, the type the exit page
  // is told, and the time of the launch. An ended webinar counts as one only if it was launched,
  // while a ban from it says "webinar" even without a launch.
  it.each([
    ['meeting', 'banned', 'meeting', null],
    ['livestream', 'banned', 'meeting', null],
    ['livestream', 'ended', 'live-stream', null],
    ['webinar', 'ended', 'webinar', 1],
    // This webinar was only rehearsed.
    ['webinar', 'ended', 'meeting', null],
    ['webinar', 'banned', 'webinar', null],
  ])('tells the exit page of a %s (%s) that it was a %s', (sessionType, reason, told, webinarLaunchedAt) => {
    const snapshot = { ...EMPTY_SNAPSHOT, webinarLaunchedAt }
    const { studio } = createTestStudio({ entry: { sessionType }, room: { snapshot } })
    // The exit address may be relative, and URL can't parse that without a base. The host name has
    // no meaning.
    expect(new URL(studioExitUrl(studio, reason), 'http://x').searchParams.get('session')).toBe(told)
  })

  // The entry says "meeting" and the room says "webinar", yet the flag of a launched stream
  // outranks both. With the flag gone, the room's type wins over the entry's.
  it('knows a launched live stream as one, by whatever link somebody has come', () => {
    const snapshot = { ...EMPTY_SNAPSHOT, webinarLaunchedAt: 1, isLaunchedStream: true }
    const given = { entry: { sessionType: 'meeting' }, room: { sessionType: 'webinar', snapshot } }
    const { studio, room } = createTestStudio(given)
    expect(studioExitUrl(studio, 'ended')).toContain('session=live-stream')
    room.patch({ snapshot: { ...snapshot, isLaunchedStream: false } })
    expect(studioExitUrl(studio, 'ended')).toContain('session=webinar')
  })

  // The start of the meeting is 5 in every row. A launch at 7 takes its place, an ended webinar
  // gives no run at all, and 5 is used only when neither is set.
  it.each([
    ['on air', { webinarLaunchedAt: 7 }, '7'],
    ['over, while its hosts stay', { webinarEndedAt: 9 }, null],
    ['not started yet', {}, '5'],
  ])('tells the exit page which run was left of a webinar that is %s', (_, session, run) => {
    const snapshot = { ...EMPTY_SNAPSHOT, sessionId: 'demo-1', ...session }
    const { studio } = createTestStudio({ room: { snapshot, meetingStartedAt: 5 } })
    expect(new URL(studioExitUrl(studio, 'left'), 'http://x').searchParams.get('run')).toBe(run)
  })

  // Both rows use the same room with its own exit address. Only the role differs, and an admin
  // stays on the app's exit page.
  it.each([
    ['guests', undefined, 'https://example.com/thanks'],
    ['no colleagues', 'admin', '/ExitPage'],
  ])('sends %s to the exit page of the room when the host has ended the meeting', (_, role, page) => {
    const room = readStudioRoom('demo', { role, exitUrlEnabled: true, exitUrl: 'https://example.com/thanks' })
    expect(afterEndUrl(createTestStudio({ entry: { room } }).studio).split('?')[0]).toBe(page)
  })

  it('lets a guest finish their form on our exit page, though the room has one of its own', () => {
    const room = readStudioRoom('demo', { exitUrlEnabled: true, exitUrl: 'https://example.com/thanks' })
    const element = { id: 'form', type: 'lead', data: {} }
    unfinishedLead.set({ element, entries: { answers: new Map(), agreedTo: null }, submit: never })
    const page = afterEndUrl(createTestStudio({ entry: { room } }).studio)
    // This state is shared by the whole module, so it is reset before the expectation. A failure
    // there would otherwise leave the form open for later tests.
    unfinishedLead.set(null)
    expect(page.split('?')[0]).toBe('/ExitPage')
  })

  it('waits, off the air, until a host has saved what they were writing when the session ended', async () => {
    const beginTeardown = vi.fn()
    const { studio, gate } = createTestStudio({ media: { beginTeardown } })
    unsavedWork.set('contract', async () => true)
    void leaveStudio(studio, '', { awaitsEditors: true })
    // Far beyond the watchdog's limit. The timer does fire, but the navigation it starts then
    // waits for the editors.
    await pass(60_000)
    expect([beginTeardown.mock.calls.length, gate.navigate.mock.calls.length]).toEqual([1, 0])
    expect(studio.leaving.get()).toMatchObject({ isWriting: true })
    unsavedWork.clear()
    // After the work is saved, the editors must stay idle for about two seconds, asked every 250
    // ms, before the page moves on. Three seconds cover that.
    await pass(3_000)
    expect(gate.navigate).toHaveBeenCalledOnce()
  })

  it.each([true, false])('tells the exit page whether a clinic’s patient has left: %s', (isOfClinic) => {
    const { studio } = createTestStudio({ entry: { room: readStudioRoom('demo', { isOfClinic }) } })
    void leaveStudio(studio, '')
    // No await is needed, because the tab's memory is written in the synchronous part of the
    // leave.
    expect(wasExitOfPatient('demo')).toBe(isOfClinic)
  })

  it('moves on when the room socket never answers', async () => {
    const { studio, gate } = createTestStudio({ room: { leaveMeetingStateSocket: never } })
    void leaveStudio(studio, '')
    // Just over the 2,000 ms granted to the socket. With no destination given, the leave goes to
    // "/".
    await pass(2_100)
    expect(gate.navigate.mock.calls).toEqual([['/']])
  })

  // The streams stage comes after the captions and the transcript's end, both of which hang here.
  // Each wait must have a limit of its own, since the watchdog only navigates and doesn't skip
  // ahead in the steps.
  it('stops the streams although transcript and fence stay silent', async () => {
    const stopStreams = vi.fn()
    const { studio } = createTestStudio({
      media: { flushPendingTranscript: never },
      room: { emitTranscriptMeetingEnded: never },
    })
    onLeave(studio, { stage: 'streams', failure: '', run: stopStreams })
    void leaveStudio(studio, '', { finalizeSharedSession: true })
    await pass(15_100)
    expect(stopStreams).toHaveBeenCalledOnce()
  })

  it('stops the streams although the page has moved on before the session was saved', async () => {
    // Answers after 12 seconds, later than the watchdog's ten, so the page navigates while the
    // save is still open.
    fakeApi({ [SAVE]: () => new Promise((answer) => setTimeout(answer, 12_000, { success: true })) })
    const stopStreams = vi.fn()
    const { studio, gate } = hostInside()
    const forget = onLeave(studio, { stage: 'streams', failure: '', run: stopStreams })
    // Navigating removes the step, as unmounting the page would. The step still runs only because
    // the leave copied its list of steps at the start.
    gate.navigate.mockImplementation(forget)
    void leaveStudio(studio, '')
    await pass(11_000)
    expect([gate.navigate.mock.calls.length, stopStreams.mock.calls.length]).toEqual([1, 0])
    await pass(2_000)
    expect(stopStreams).toHaveBeenCalledOnce()
  })

  // The call to "/ignored" asks for no shorter time and so changes nothing. The one with 1,000 ms
  // shortens the wait and also replaces the destination, unless the first leave was on purpose.
  it.each([
    [{}, '/second'],
    [{ leftOnPurpose: true }, '/first'],
  ])('lets a second call hurry a leave with %o, to %s', async (first, destination) => {
    fakeApi({ [SAVE]: never })
    const { studio, gate } = hostInside()
    void leaveStudio(studio, '', { destination: '/first', ...first })
    void leaveStudio(studio, '', { destination: '/ignored' })
    void leaveStudio(studio, '', { destination: '/second', navigationTimeoutMs: 1_000 })
    await pass(1_100)
    expect(gate.navigate.mock.calls).toEqual([[destination]])
  })

  // Leaving on purpose forgets both the prejoin answers and the admission. An end by the host
  // keeps the answers for a return to this room, but not when the next page is on another site.
  // Moving to another screen keeps everything and saves nothing.
  it.each([
    [{ leftOnPurpose: true }, { saves: 1, completion: {}, admitted: false }],
    [
      { endedByHost: true },
      {
        saves: 1,
        completion: { complete: true, hasAccount: true, roomScope: 'demo', returnsAfterHostEnd: true },
        admitted: false,
      },
    ],
    [
      { endedByHost: true, destination: 'https://shop.example.com/thanks' },
      { saves: 1, completion: {}, admitted: false },
    ],
    [
      { movedScreens: true },
      { saves: 0, completion: { complete: true, hasAccount: true, roomScope: 'demo' }, admitted: true },
    ],
  ])('with %o leaves behind what the way back needs', async (options, left) => {
    const sent = fakeApi({ [SAVE]: () => ({ success: true }) })
    const scope = { roomScope: 'demo', registrationToken: '', webinarId: '' }
    rememberPrejoin(
      { name: 'Hana', isCameraOn: true, isMicOn: true },
      { ...scope, isGuest: false, waitingForSession: false },
    )
    rememberAdmission('demo', scope)
    // Can be awaited without moving the clock, because nothing in this leave hangs.
    await leaveStudio(hostInside().studio, '', options)
    expect({
      saves: sent.length,
      completion: readPrejoinCompletion(),
      admitted: wasAdmitted('demo'),
    }).toEqual(left)
  })

  it('saves the own name first, nobody twice, and at most forty', () => {
    const tile = (rawUid: string, name = '') => ({ rawUid, name, isLocal: false, kind: 'camera' as const })
    // All share one name but have different uids, so none is a duplicate. Hana, 7 and 8 take three
    // places and 37 of these fifty fill the rest.
    const crowd = Array.from({ length: 50 }, (_, index) => tile(`9${index}`, 'Somebody'))
    const saved = listSavedParticipants('Hana', [tile('7'), tile('7', 'Twice'), tile('8'), ...crowd], {
      8: { displayName: 'Gus' },
    })
    expect(saved.slice(0, 3).map(({ name }) => name)).toEqual(['Hana', 'Participant 7', 'Gus'])
    expect(saved).toHaveLength(40)
  })
})

describe('ending', () => {
  it('ends the meeting although transcript and fence stay silent', async () => {
    const sent = fakeApi({ '*': () => ({ success: true }) })
    const { studio, gate } = hostInside({
      media: { flushPendingTranscript: never },
      room: { emitTranscriptMeetingEnded: never },
    })
    void endMeetingForAll(studio)
    await pass(15_100)
    // The request to end must be the first one sent, so that a silent transcript can't hold it
    // back.
    expect(sent[0]).toMatchObject({
      path: '/agora/force-end-meeting/demo',
      body: { sessionId: 'demo-1', launchedAt: null },
    })
    expect(gate.navigate.mock.calls[0]?.[0]).toContain('reason=ended')
  })

  // The columns are the server's answer, whether the socket reports the meeting as ended, the last
  // toast, and whether the host leaves. A newer run keeps the host in the room even though the
  // socket would report success, and a 403 lets the host leave despite the error toast.
  it.each([
    ['a newer webinar', refusal(409, { code: 'end_for_another_run' }), true, 'Nothing was ended', false],
    ['a failure that the socket makes good', refusal(500), true, 'Ending meeting for everyone…', true],
    ['a failure of both ways', refusal(500), false, 'Unable to end the meeting for everyone', false],
    ['a refusal of both ways', refusal(403), false, 'Unable to end the meeting for everyone', true],
  ])('after %s', async (_, answer, ended, lastToast, leaves) => {
    const toasts = collectToasts()
    fakeApi({ [FORCE_END]: () => answer, [SAVE]: () => ({ success: true }) })
    const { studio, gate } = hostInside({
      room: { emitMeetingEnd: () => Promise.resolve({ ok: ended, ended }) },
    })
    await endMeetingForAll(studio)
    expect([toasts.titles().at(-1), gate.navigate.mock.calls.length > 0]).toEqual([lastToast, leaves])
  })

  it('names the run of the webinar also in the press after a failure', async () => {
    const answers = [refusal(500), { success: true }]
    const sent = fakeApi({ [FORCE_END]: () => answers.shift() ?? null })
    const { studio } = hostInside({ room: { snapshot: { ...EMPTY_SNAPSHOT, webinarLaunchedAt: 42 } } })
    expect([await endWebinar(studio), await endWebinar(studio)]).toEqual([false, true])
    // Both presses must name launch 42, so a retry still refers to the run the host meant to end.
    expect(sent.map(({ body }) => body)).toEqual(Array(2).fill({ webinarEnd: true, launchedAt: 42 }))
  })

  it('tells that the webinar has ended if only the answer was lost', async () => {
    const toasts = collectToasts()
    const { studio, room } = hostInside({ room: { snapshot: { ...EMPTY_SNAPSHOT, webinarLaunchedAt: 42 } } })
    fakeApi({
      [FORCE_END]() {
        // The room learns of the end before the request fails, as when the server did its work but
        // the reply got lost. The end in the snapshot must then outweigh the error.
        room.patch({ snapshot: { ...EMPTY_SNAPSHOT, webinarEndedAt: 43 } })
        throw new TypeError('Failed to fetch')
      },
    })
    expect([await endWebinar(studio), toasts.titles().at(-1)]).toEqual([true, 'Webinar ended'])
  })

  // Gus is in both lists and comes out once. Uid 4 has no participant id, so the uid stands in for
  // it. The local uid is the number 2 while the snapshot's key is a string, and the two must still
  // match.
  it('removes everybody once, and neither the host, oneself nor a screen', () => {
    const targets = listRemovableParticipants({
      snapshotParticipants: {
        1: { participantId: 'host' },
        2: { participantId: 'me' },
        3: { participantId: 'gus' },
      },
      agoraParticipants: [
        { rawUid: '3', participantId: 'gus' },
        { rawUid: '4' },
        { rawUid: '5', kind: 'screen-share' },
      ],
      hostParticipantId: 'host',
      localAgoraUid: 2,
    })
    expect(targets).toEqual([
      { participantId: 'gus', agoraUid: '3' },
      { participantId: '4', agoraUid: '4' },
    ])
  })

  it('counts nobody as left in the room who has gone by themselves', async () => {
    const toasts = collectToasts()
    const participants = {
      3: { participantId: 'gus' },
      4: { participantId: 'ivy' },
      5: { participantId: 'eve' },
    }
    // Ivy's "not_found" means she is already gone, so she counts as removed along with Gus. Only
    // Eve's refusal is reported as a failure, which gives 2 and 1.
    const emitKickParticipant = vi.fn(async (id: string) =>
      id === 'gus' ? { ok: true } : { ok: false, reason: id === 'ivy' ? 'not_found' : 'not_allowed' },
    )
    const snapshot = { ...EMPTY_SNAPSHOT, participants } as never
    const { studio } = hostInside({ room: { snapshot, emitKickParticipant } })
    await removeEveryoneExceptHost(studio)
    expect(toasts.shown.at(-1)).toMatchObject({
      description: "Removed 2, but 1 couldn't be removed. Please try again.",
    })
  })
})
