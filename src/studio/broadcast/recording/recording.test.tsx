/*
 * Checks the recording from the host's click to the notices, with a fake server and a fake clock.
 * Most tests open a host's page whose status answers can be swapped midway, act on it, let time
 * pass, and then read the state, the requests sent or the toasts. The times are tied to the
 * constants of the tested code, such as 2 s between close probes, 30 s for a start and 15 s for a
 * pause. One page controller ends whatever a test has started. The last tests cover what guests
 * are told and how the strip and the clock are worded.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { DEFAULT_HOST_CONTROLS, type RecordingState } from '@protocol/room/records'
import { logger } from '@/lib/logging/logger'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi, refusal, type SentRequest } from '@/lib/testing/fakeApi'
import { readStudioRoom } from '../../gate/lookups/lookUpRoom'
import { createTestStudio } from '../../testing/createTestStudio'
import { followRecordingStatus } from './followRecordingStatus'
import { startCloudRecording, toggleRecordingPause } from './recordingActions'
import { recordAutomatically, watchRecordingAudio } from './RecordingService'
import { recordingOf } from './recordingState'
import { describeStrip } from './screens/describeStrip'
import { followRecordingAlerts } from './screens/RecordingAlerts'
import { recordedSeconds } from './screens/RecordingClock'
import { handleStopRecording } from './stop/stopCloudRecording'
import { STOP_TEXTS } from './stop/stopOutcome'

type Route = (request: SentRequest) => Response | object | Promise<object>

const RUNNING: RecordingState = {
  isRecording: true,
  recordingMode: 'cloud',
  sid: 's1',
  startedAt: Date.now(),
}
const OFF: RecordingState = { isRecording: false, recordingMode: null, startedAt: null }
/**
 * The async variant also lets promises settle between timers, which the chains of request, answer
 * and next question need.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
/**
 * A request that is never answered: it fails only when its signal aborts, as on a timeout.
 */
const silence: Route = ({ signal }) => new Promise((_, reject) => signal?.addEventListener('abort', reject))
let page: AbortController

beforeEach(() => {
  vi.useFakeTimers()
  // The fake clock doesn't drive the platform's own `AbortSignal.timeout`, so a timeout built on
  // `setTimeout` takes its place. Without it, advancing the clock would never end a silent
  // request.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    const limit = new AbortController()
    setTimeout(() => limit.abort(), ms)
    return limit.signal
  })
  vi.spyOn(logger, 'error').mockImplementation(() => {})
  page = new AbortController()
})
afterEach(() => {
  // Aborting comes first, so that watchers and timers end while the fake clock still holds.
  page.abort()
  vi.useRealTimers()
  sessionStorage.clear()
})

/** A host's page, and a server whose status a test can change. */
async function openStudio(routes: Record<string, Route>, status: object = RUNNING, record = {}) {
  // The route reads `server.status` at each request, so an assignment in a test shapes the next
  // answer.
  const server = { status }
  const sent = fakeApi({
    'GET /recording/status/demo': () => server.status,
    'POST /recording/stop-feedback': () => ({}),
    ...routes,
  })
  // A meeting that has begun is needed here: without its start time `isStatusChecked` stays false,
  // and nothing would record by itself.
  const { studio, room, media } = createTestStudio({
    as: 'host',
    entry: { room: { ...readStudioRoom('demo'), record } },
    room: { meetingStartedAt: Date.now() - 1000 },
  })
  const toasts = collectToasts()
  followRecordingStatus(studio, page.signal)
  // Lets the first status arrive, so a test begins with a state that already knows of the
  // recording.
  await pass(1)
  const sentTo = (action: string) => sent.filter(({ path }) => path === `/recording/${action}`)
  const stopIds = () => sentTo('stop').map(({ headers }) => headers.get('X-Recording-Stop-Id'))
  // `state` is the getter, not a value, so each call reads the state of that moment.
  return { studio, room, media, server, toasts, sentTo, stopIds, state: recordingOf(studio).get }
}

// Each row holds the answer to the stop, the notice expected, and whether the page still shows a
// recording.
it.each([
  [{ success: true, captureStopped: true }, STOP_TEXTS.saving, false],
  [{ success: true, forced: true }, STOP_TEXTS.forced, false],
  [refusal(404), undefined, false],
  [{ success: true, supersededByNewerSession: true }, STOP_TEXTS.superseded, true],
  [{ automaticStopPending: true }, STOP_TEXTS.automatic, true],
  [refusal(400, { code: 'recording_sid_required' }), STOP_TEXTS.needsRefresh, true],
  [refusal(409), STOP_TEXTS.stillSaving, true],
  [refusal(403), STOP_TEXTS.rejected, true],
  [refusal(503), STOP_TEXTS.checking, true],
])('words the answer to a stop (%#)', async (answer, message, isRecording) => {
  const { studio, server, state } = await openStudio({ 'POST /recording/stop': () => answer })
  // From here on the status never answers, so what is checked comes from the answer to the stop
  // alone.
  server.status = new Promise(() => {})
  await handleStopRecording(studio)
  expect([state().notice?.message, state().isRecording]).toEqual([message, isRecording])
  // Of these rows, only the 503 leaves the outcome open and so keeps the stop for repeating.
  expect(state().pendingStop !== null).toBe(message === STOP_TEXTS.checking)
})

it('repeats an open stop under one id and at a pace, admits after 45 s that it is unconfirmed, and reports it', async () => {
  const { studio, server, state, stopIds, sentTo } = await openStudio({
    'POST /recording/stop': () => refusal(503),
  })
  await handleStopRecording(studio)
  // One second short of the limit the notice is still the first one; the next second tips it.
  await pass(44_000)
  expect(state().notice?.kind).toBe('checking')
  await pass(1_000)
  expect(state().notice?.kind).toBe('unconfirmed')
  // Repeats must carry the id of the first request, so that they count as one command.
  expect(new Set(stopIds()).size).toBe(1)
  // One stop and a repeat about every 2 s make some 23 requests in 45 s. The bound leaves a little
  // room but would catch a loop without a pause.
  expect(stopIds().length).toBeLessThan(26)
  expect(sentTo('stop-feedback')[0]?.body).toMatchObject({ commandId: stopIds()[0], sid: 's1' })

  // Uncertainty ends the display of a recording but keeps both the notice and the open stop, since
  // nothing is confirmed yet.
  server.status = { uncertain: true }
  await pass(4_000)
  expect(state()).toMatchObject({
    isRecording: false,
    notice: { kind: 'unconfirmed' },
    pendingStop: { sid: 's1' },
  })
  // An unconfirmed notice keeps the probes 2 s apart, so this answer is read within the next two
  // seconds.
  server.status = OFF
  await pass(2_000)
  expect(state()).toMatchObject({ notice: { message: STOP_TEXTS.stopped }, pendingStop: null })
  // Longer than the 8 s for which a "stopped" notice stays.
  await pass(10_000)
  expect(state().notice, 'good news goes by itself').toBeNull()
})

it('stops once when the answer never comes', async () => {
  const { studio, room, server, state, stopIds } = await openStudio({ 'POST /recording/stop': silence })
  room.patch({ recording: RUNNING })
  void handleStopRecording(studio)
  // The second press comes while the first request is in flight and must not send another.
  void handleStopRecording(studio)
  server.status = OFF
  // The room's change starts a new question at once, and its answer clears the open stop. So
  // nothing is left to repeat when the silent request ends.
  room.patch({ recording: OFF })
  await pass(60_000)
  expect(stopIds()).toHaveLength(1)
  expect(state()).toMatchObject({ isStopInFlight: false, isRecording: false, notice: null })
})

it('sends its grant with a stop, and forces one for a recording without an id', async () => {
  const stopped = () => ({ success: true })
  // The grant is fetched as soon as the status tells of "s1", before anybody presses stop.
  const granted = await openStudio({
    'GET /recording/stop-grant/demo': () => ({ sid: 's1', stopGrant: 'g' }),
    'POST /recording/stop': stopped,
  })
  await handleStopRecording(granted.studio)
  expect(granted.sentTo('stop')[0]?.headers.get('X-Recording-Stop-Grant')).toBe('g')
  // Without an id there is no grant to fetch, and the stop takes the forced route.
  const nameless = await openStudio({ 'POST /recording/force-stop': stopped }, { ...RUNNING, sid: null })
  await handleStopRecording(nameless.studio)
  expect(nameless.sentTo('force-stop')[0]?.body).toMatchObject({ recorderUids: [] })
})

// Each row holds the route, the number of start requests, and the title of the last toast. A
// retryable refusal is asked once and repeated three times, which makes 4; one that already names
// a recovery isn't repeated. Stopping during the start shows no toast.
it.each<[Route, number, string | undefined]>([
  [() => refusal(409, { retryable: true }), 4, 'Recording Recovery In Progress'],
  [() => refusal(409, { retryable: true, recovering: true }), 1, 'Recording Recovery In Progress'],
  [() => refusal(503, { message: 'Install it.' }), 1, 'Recording Failed'],
  [() => refusal(409, { code: 'recording_stopped' }), 1, undefined],
  [silence, 1, 'Check your recording'],
])('tells how a start has failed (%#)', async (route, tries, title) => {
  vi.spyOn(logger, 'warn').mockImplementation(() => {})
  const { studio, toasts, sentTo } = await openStudio({ 'POST /recording/start': route }, OFF)
  const started = startCloudRecording(studio)
  // As long as the timeout of a start, which the silent row has to reach. The three pauses of 2 s
  // fit in easily.
  await pass(30_000)
  expect([await started, sentTo('start').length, toasts.titles().at(-1)]).toEqual([false, tries, title])
})

it('keeps a start against a status that was asked for before it, and against a phantom', async () => {
  vi.spyOn(logger, 'warn').mockImplementation(() => {})
  let answerLate = (_status: object) => {}
  // The first question stays open until after the start, and its answer then says that nothing is
  // recorded. Applied, it would wipe out the new recording; the raised `startCount` discards it.
  const late = new Promise<object>((resolve) => (answerLate = resolve))
  const { studio, server, state } = await openStudio(
    { 'POST /recording/start': () => ({ success: true, sid: 's2' }) },
    late,
  )
  await startCloudRecording(studio)
  answerLate(OFF)
  await pass(1)
  expect(state()).toMatchObject({ isRecording: true, sid: 's2' })
  // A start time of 1 lies long before the meeting, so the status is dropped as a phantom. The id
  // "s2" survives because this page has confirmed the start itself.
  server.status = { ...RUNNING, startedAt: 1 }
  await pass(30_000)
  expect(state().sid).toBe('s2')
})

it('frees the pause button after 15 s of silence', async () => {
  const { studio, state, toasts } = await openStudio({ 'POST /recording/pause': silence })
  void toggleRecordingPause(studio, 'pause')
  await pass(15_000)
  expect(state().isTogglingPause).toBe(false)
  expect(toasts.descriptions().at(-1)).toBe('Network error. Please try again.')
})

it('calls no pause failed that the room has told of', async () => {
  const { studio, room, toasts } = await openStudio({ 'POST /recording/pause': silence })
  room.patch({ recording: RUNNING })
  void toggleRecordingPause(studio, 'pause')
  // The room reports the pause although the request gets no answer. After the timeout the two
  // agree, so no error is shown.
  room.patch({ recording: { ...RUNNING, recordingStatus: 'paused' } })
  await pass(15_000)
  expect(toasts.shown).toEqual([])
})

// The number is how many starts are expected; the optional last value is `recordsByItself`. In the
// second row, 5 is later than 0, the time from which recordings count, so the meeting counts as
// recorded. The webinar has not been launched and is not on air.
it.each([
  ['a meeting', 'meeting', OFF, 1],
  ['a meeting whose host has stopped it', 'meeting', { ...OFF, recordedAt: 5 }, 0],
  ['a webinar before its start', 'webinar', OFF, 0],
  ['a meeting for which that was switched off since the host came', 'meeting', OFF, 0, false],
] as const)('records by itself, once: %s', async (...given) => {
  const [, sessionType, recording, starts, recordsByItself] = given
  // A refused start leaves the room idle and unrecorded, so only the memory of tried sessions
  // prevents another start within the minute.
  const routes = { 'POST /recording/start': () => refusal(503) }
  const { studio, room, sentTo } = await openStudio(routes, OFF, { autoRecordWebinar: true })
  room.patch({ sessionType, recording, hostControls: { ...DEFAULT_HOST_CONTROLS, recordsByItself } })
  recordAutomatically(studio, page.signal)
  await pass(60_000)
  expect(sentTo('start')).toHaveLength(starts)
})

it('records an event that asks for it, also where the preset of its room has no recording', async () => {
  const routes = {
    'POST /recording/start': () => refusal(503),
    'GET /room-presets': () => ({
      success: true,
      data: [{ id: 'talk', core_features: { recording: false } }],
    }),
  }
  const { studio, room, sentTo } = await openStudio(routes, OFF, { defaultTemplateId: 'talk' })
  room.patch({ sessionType: 'meeting', recording: OFF })
  recordAutomatically(studio, page.signal)
  await pass(60_000)
  expect(sentTo('start')).toHaveLength(0)
  // So far the hosts had only opened the room. Now an event begins in it.
  const hold = async (event: object) => {
    room.patch({ hostControls: { ...DEFAULT_HOST_CONTROLS, ...event } })
    await pass(60_000)
    return sentTo('start').length
  }
  // The start notes both "class 0" and " 0" as tried, the second standing for the room without a
  // session.
  expect(await hold({ recordsByItself: true, __policySessionId: 'class' })).toBe(1)
  // The host stays in the room for two more events.
  expect(await hold({ recordsByItself: true, __policySessionId: 'next class' })).toBe(2)
  // Without `recordsByItself` the session is read as empty, and " 0" was noted before, so ending
  // the events can't start a recording for the room itself.
  expect(await hold({ __policySessionId: 'talk' })).toBe(2)
})

it('records the visit of each patient whose appointment asks for it, also after the one before was recorded', async () => {
  const routes = { 'POST /recording/start': () => refusal(503) }
  const { studio, room, sentTo } = await openStudio(routes, OFF)
  const see = async (patient: object, recordedAt: number) => {
    const hostControls = { ...DEFAULT_HOST_CONTROLS, __policySessionId: 'day', ...patient }
    room.patch({ sessionType: 'meeting', recording: { ...OFF, recordedAt }, hostControls })
    await pass(60_000)
    return sentTo('start').length
  }
  recordAutomatically(studio, page.signal)
  // The recording at 5 is older than 10 and belongs to the visit before. One at 15 is newer, so
  // the next line expects no second start.
  expect(await see({ recordsByItself: true, recordsSince: 10 }, 5)).toBe(1)
  expect(await see({ recordsByItself: true, recordsSince: 10 }, 15), 'stopped by the doctor').toBe(1)
  expect(await see({ recordsSince: 20 }, 15)).toBe(1)
  // The session is still "day", but the time 30 makes a new key, and the recording at 15 is too
  // old to count.
  expect(await see({ recordsByItself: true, recordsSince: 30 }, 15)).toBe(2)
})

it('warns of a recording without sound after ten seconds, until somebody is heard', async () => {
  const { studio, room, media, state } = await openStudio({})
  room.patch({ recording: RUNNING })
  watchRecordingAudio(studio, page.signal)
  // The check runs every second and warns once the silence is no longer under 10 s: the ninth
  // check finds 9 s, the tenth exactly 10 s.
  await pass(9_000)
  expect(state().audioWarning).toBeNull()
  await pass(1_000)
  expect(state().audioWarning).toEqual({ localMuted: true })
  const silent = media.get().getRecordingAudioPublicationState()
  // The microphone is now on, so only the host's own sound counts, and the published voice
  // provides it.
  media.patch({
    getRecordingAudioPublicationState: () => ({ ...silent, localMuted: false, nativeVoicePublished: true }),
  })
  await pass(1_000)
  expect(state().audioWarning).toBeNull()
})

it('tells a guest of changes, not of how the recording stood when they came', () => {
  const { studio, room } = createTestStudio({ room: { recording: RUNNING, currentHostId: 'hana' } })
  const alerts: string[] = []
  followRecordingAlerts(studio, (kind) => alerts.push(kind), page.signal)
  // "starting" brings no alert of its own; "started" follows when the recording really runs.
  for (const recording of [
    { ...RUNNING, recordingStatus: 'paused' as const },
    RUNNING,
    OFF,
    { ...RUNNING, recordingStatus: 'starting' as const },
    RUNNING,
  ])
    room.patch({ recording })
  // The host leaves and the recording pauses in one change. A single alert is expected, about the
  // missing host.
  room.patch({ currentHostId: null, recording: { ...RUNNING, recordingStatus: 'paused' } })
  expect(alerts).toEqual(['paused', 'resumed', 'stopped', 'started', 'unhosted'])
})

it('counts no pauses, and shows a guest no messages', () => {
  // While paused, the clock stands at `pausedAt`: 10,000 less 1,000 less 2,000 earlier paused ms
  // gives 7 s, and the 99,000 plays no part.
  expect(recordedSeconds({ startedAt: 1000, pausedMs: 2000, pausedAt: 10_000 }, 99_000)).toBe(7)
  const idle = {
    isRecording: false,
    isStarting: false,
    isPaused: false,
    isStopping: false,
    isRecovering: false,
    notice: null,
  }
  // A stop that can be retried shows even though nothing else is going on, but only to somebody
  // who may record.
  const retry = { ...idle, canRecord: true, canRetryStop: true }
  expect(describeStrip(retry, true)).toMatchObject({
    state: { word: 'Stop not confirmed' },
    stopLabel: 'Retry stop',
    canDismiss: false,
  })
  expect(describeStrip({ ...retry, canRecord: false }, false)).toMatchObject({
    state: null,
    message: null,
    stopLabel: null,
  })
})
