/*
 * Drives recordings of a room from start to library, through the HTTP routes and the room's
 * events, with fake browsers that deliver as many seconds of footage as a test asks for.
 * `startRecording` sets the scene: people enter, a recording is started, its newest browser
 * reports ready, and `saved` waits for the completed record. A test then captures, pauses, stops,
 * crashes or fills the disk, and compares the length of the file and the words kept with what was
 * captured while recording was allowed. Saving goes on after a stop is answered, so results are
 * polled for. The clock is moved by hand where pauses, retries or meeting lengths matter.
 */
import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import type { AnyRecord } from '@protocol/fields'
import type { JoinPayload } from '@protocol/room/events'
import type { HostControlChanges } from '@protocol/room/records'
import { sessionsIn } from '../../events/eventRecords'
import * as apart from '../../ground/apart/runApart'
import { Records } from '../../ground/storage/records'
import { startLiveTest } from '../../live/startLiveTest'
import * as recordingLife from '../../workspace/recordings/capture/recordingLife'
import { RECORDING_WORDS, RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { FileStore } from '../files/fileStore'
import { openCapturingBrowser } from './capture/openCapturingBrowser'
import * as recordingFiles from './RecordingFile'
import { fakeBrowsers } from './testing/fakeBrowsers'

const test = startLiveTest()
/**
 * Vitest gives up such waits after one second by default, which is short for writing and measuring
 * a video file.
 */
const PATIENCE = { timeout: 20_000 }
/**
 * The count is part of the text, so two lists of different lengths share no sentence: "Sentence 0
 * of 51" is not "Sentence 0 of 60". An assertion on the joined lists can thus tell which part a
 * sentence came from.
 */
const manySentences = (count: number) =>
  Array.from({ length: count }, (_, index) => `Sentence ${index} of ${count}`)
// The environment is put back here and not in the test that changes it, so that it is also
// restored when that test fails halfway.
afterEach(() => vi.unstubAllEnvs())

/** A meeting of Hana and Gus whose recording has been asked for. */
async function startRecording(join?: Partial<JoinPayload>) {
  // Has to come before the first start, which would otherwise look for a real browser. The list
  // grows with each browser that is opened.
  const browsers = fakeBrowsers()
  const hana = await test.host({ join }).enter()
  const gus = test.page('Gus')
  // A rehearsal is open to the team alone.
  if (!join) await gus.enter()
  const token = await test.platform.signIn()
  // The given body is spread last, so a test can add fields such as `sid` or replace the meeting's
  // ID.
  const ask = (action: string, body: object = {}, headers: Record<string, string> = {}) =>
    test.platform.call('POST', `/api/recording/${action}`, {
      token,
      headers,
      body: { meetingId: 'demo', ...body },
    })
  // The order matters: the browser is in the list only once the start has been answered, and the
  // `ready` call needs that browser's own token. Where a recording already runs, no browser is
  // added, so `at(-1)` is still the one in use.
  const start = async () => {
    const { sid, stopGrant } = (await ask('start')).body
    const browser = browsers.at(-1)!
    await ask('ready', { readyToken: browser.readyToken })
    return { sid, stopGrant, browser }
  }
  // Finds completed recordings only. While a recording runs or is being processed the result is
  // undefined, which makes `saved` poll again.
  const recordOf = (sid: string) =>
    test.platform.records
      .of(RECORDINGS)
      .list({ status: 'completed' })
      .find((recording) => recording.sid === sid)
  const saved = (sid: string) => vi.waitUntil(() => recordOf(sid), PATIENCE)
  // The first recording is started last, when everybody has entered. Its `sid`, `stopGrant` and
  // `browser` are spread into the result, while `start` is handed out too, for tests that need a
  // second one.
  return { hana, gus, browsers, ask, start, saved, ...(await start()) }
}

it('records everything but the pauses, and tells the room', async () => {
  const { gus, ask, browser, browsers, sid, saved } = await startRecording()
  expect((await ask('start')).body.sid, 'a repeated start').toBe(sid)
  // No footage has arrived yet, so there is nothing to pause. The refusal comes as a normal answer
  // with a reason.
  expect((await ask('pause')).body).toEqual({ success: false, reason: 'not_ready' })
  browser.captures(3)
  await ask('pause')
  await gus.next('meeting-state:recording-changed', ({ recordingStatus }) => recordingStatus === 'paused')
  browser.captures(10.5)
  // Holds back the moment at which the captured page has caught up with the live meeting. The
  // first resume gets this open promise, and the test settles it further below.
  let catchUp = () => {}
  browser.caughtUp = new Promise((resolve) => (catchUp = resolve))
  await ask('resume')
  // The second resume finds a page that catches up at once. It must still not let footage through
  // before the first catching up is done, or the 2 seconds captured next would end up in the file.
  browser.caughtUp = Promise.resolve()
  for (const action of ['pause', 'resume']) await ask(action)
  // The captured page still plays the last words that were said during the first pause.
  browser.captures(2)
  catchUp()
  await gus.all('meeting-state:recording-changed')
  // Of 3 + 10.5 + 2 + 2.5 captured seconds, the first 3 and the last 2.5 count. The file is
  // expected to have 5 and not 5.5, because half a second passes before a key frame comes, and a
  // decoder can't begin without one.
  browser.captures(2.5)
  // Ida comes and goes, and Gus changes his name, all while the recording runs. The record has to
  // name those who left as well, and each person once, under the latest name.
  const ida = await test.page('Ida').enter()
  await ida.ask('meeting-state:leave')
  await gus.ask('meeting-state:participant-rename', { agoraUid: gus.uid, name: 'Gus Vega' })
  expect((await ask('stop', { sid })).body).toEqual({ success: true, captureStopped: true })
  const recording = await saved(sid)
  expect(recording.participants.map(({ name }) => name).toSorted()).toEqual(['Gus Vega', 'Hana', 'Ida'])
  // After the pause, the recording continues with the next key frame.
  expect(recording.file).toMatchObject({
    duration: expect.closeTo(5, 1),
    hasAudio: true,
    width: 1280,
  })
  // An array must match in length too, so this also proves that the repeated start opened no
  // second browser.
  expect(browsers).toMatchObject([{ isClosed: true }])
})

// Counts 2 seconds with a host or co-host present and 1 after the host's return. The 10 seconds in
// between, with Gus as a mere guest, must be missing from the file, hence 3.
it('records nothing of guests who stay among themselves, and goes on once a host is back', async () => {
  const { hana, gus, ask, browser, sid, saved } = await startRecording()
  const statusAfter = async (page: typeof gus) => {
    await page.all('')
    return (await gus.snapshot()).body.snapshot.recording.recordingStatus
  }
  browser.captures(2)
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  await hana.ask('meeting-state:leave', { leftOnPurpose: true })
  expect(await statusAfter(gus), 'a co-host goes on with it').toBe(null)
  const again = await test.host().enter()
  // Gus loses his rights while Hana is still there to take them away. Only her leaving after that
  // puts guests among themselves.
  await again.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: false })
  await again.ask('meeting-state:leave', { leftOnPurpose: true })
  expect(await statusAfter(gus)).toBe('paused')
  browser.captures(10)
  expect(await statusAfter(await test.host().enter())).toBe(null)
  browser.captures(1)
  await ask('stop', { sid })
  expect((await saved(sid)).file?.duration).toBeCloseTo(3, 0)
})

it('transcribes what is said from the press on, with the times of the video, and nothing of a pause', async () => {
  const { gus, ask, browser, sid, saved } = await startRecording()
  const { sessionId, agentId } = await gus.ask('caption-health:subscribe', {
    channelName: 'demo',
    enabled: false,
  })
  // Captions are off for Gus, yet there is an agent, because the recording needs the words. The
  // end of this test checks that the agent goes away some time after the stop.
  expect(agentId).not.toBeNull()
  const say = (text: string, startMs?: number) =>
    gus.ask('meeting-state:transcript-segment', {
      sessionId,
      segment: { id: `${gus.uid}|${text}`, speakerUid: gus.uid, text, startMs },
    })
  // Said before the first footage arrives. The sentence is kept, and as the video has no earlier
  // time to offer, it is placed at 0.
  await say('While its browser starts')
  await test.moveClock(5_000)
  browser.captures(3)
  const write = (message: string) =>
    gus.ask('meeting-state:chat-message', { message: { id: message, message }, delivery: {} })
  await say('Before')
  await write('Hello')
  await ask('pause')
  await say('Off the record')
  await write('Not for the video')
  // A moment within the pause, which lasts from 5 to 65 seconds on the moved clock. The sentence
  // with this time is sent after the resume, so it is dropped only if the time of speaking decides
  // and not the time of arrival.
  const inPause = Date.now() + 5_000
  await test.moveClock(65_000)
  await ask('resume')
  await say('Off the record, and recognized late', inPause)
  await say('After')
  const lastWords = Date.now() + 65_000
  await ask('stop', { sid })
  const { id } = await saved(sid)
  // The recording is already completed here. Recognition lags behind speech, so words that were
  // spoken before the stop must still find their way into the stored transcript.
  await say('Recognized when the video was finished', lastWords)

  const { segments = [], messages } =
    test.platform.records.of(RECORDING_WORDS).find({ recordingId: id }) ?? {}
  expect(messages).toMatchObject([{ text: 'Hello' }])
  expect(segments.map(({ text }) => text)).toEqual([
    'While its browser starts',
    'Before',
    'After',
    'Recognized when the video was finished',
  ])
  expect(segments[0]?.startMs).toBe(0)
  // The pause took 60 seconds of the clock. A time below 30 seconds shows that it was subtracted,
  // so that the words fit a video without the pause.
  expect(segments[2]?.startMs).toBeLessThan(30_000)
  // The record is read anew, since the late sentence arrived after the earlier read.
  expect((await saved(sid)).transcriptStatus).toBe('completed')

  await test.moveClock(80_000)
  expect(await gus.ask('caption-health:subscribe', { channelName: 'demo', enabled: false })).toMatchObject({
    agentId: null,
  })
})

it('transcribes nothing of a guest who has left while the browser started for the next one', async () => {
  const { gus, ask, browser, sid, saved } = await startRecording()
  const { sessionId } = await gus.ask('caption-health:subscribe', { channelName: 'demo', enabled: false })
  const say = (page: typeof gus, text: string) =>
    page.ask('meeting-state:transcript-segment', {
      sessionId,
      segment: { id: `${page.uid}|${text}`, speakerUid: page.uid, text },
    })
  // Words from before the first footage are normally kept, as the test above shows. Here the
  // speaker is gone by the time the footage begins, so the video shows nothing of them and their
  // words are left out.
  await say(gus, 'Goodbye then')
  await gus.ask('meeting-state:leave', { leftOnPurpose: true })
  await test.moveClock(5_000)
  const ida = await test.page('Ida').enter()
  browser.captures(3)
  await say(ida, 'Hello to you')
  await ask('stop', { sid })
  const { id } = await saved(sid)
  const { segments = [] } = test.platform.records.of(RECORDING_WORDS).find({ recordingId: id }) ?? {}
  expect(segments.map(({ text }) => text)).toEqual(['Hello to you'])
})

it.each([
  ['minutes of it are', ['We begin', 'We plan', 'We agree'], ['A demo']],
  ['most of it is', manySentences(51), manySentences(60)],
])(
  'keeps the transcript of a long meeting that nobody has recorded when %s, and nothing of a deleted recording',
  async (_, unrecorded, recorded) => {
    const { hana, gus, ask, start, browser, sid, saved } = await startRecording()
    // Captions are enabled here, unlike in the tests above, so speech is also recognized in the
    // time between the two recordings.
    const { sessionId } = await gus.ask('caption-health:subscribe', { channelName: 'demo', enabled: true })
    const say = (text: string) =>
      gus.ask('meeting-state:transcript-segment', {
        sessionId,
        segment: { id: `${gus.uid}|${text}`, speakerUid: gus.uid, text },
      })
    browser.captures(3)
    // This sentence belongs to the recording that is deleted next. It must not come back through
    // the transcript of the whole meeting, although the meeting goes on.
    await say('Please delete this')
    await ask('stop', { sid })
    const token = await test.platform.signIn()
    await test.platform.call('DELETE', `/api/recording/${(await saved(sid)).id}`, { token })
    await test.moveClock(5_000)
    for (const text of unrecorded) await say(text)
    const demo = await start()
    demo.browser.captures(3)
    for (const text of recorded) await say(text)
    await ask('stop', { sid: demo.sid })
    const { roomId } = await saved(demo.sid)
    await hana.ask('meeting-state:end')

    const read = () => test.platform.call('GET', `/api/transcript/${roomId}/${sessionId}`, { token })
    const said = async () => (await read()).body.segments?.map(({ text }: { text: string }) => text)
    // The transcript is put together after the meeting's end, so it is polled for. Until then
    // `said` may yield undefined, which just counts as a failed try. The order is that of
    // speaking: first what was said without a recording, then the rest.
    await expect.poll(said).toEqual([...unrecorded, ...recorded])
  },
)

it('transcribes nothing of a guest who comes while the recording is paused', async () => {
  const { hana, gus, ask, browser, sid, saved } = await startRecording()
  const { sessionId } = await gus.ask('caption-health:subscribe', { channelName: 'demo', enabled: false })
  const say = (page: typeof gus, text: string) =>
    page.ask('meeting-state:transcript-segment', {
      sessionId,
      segment: { id: `${page.uid}|${text}`, speakerUid: page.uid, text },
    })
  browser.captures(3)
  await say(gus, 'Recorded')
  await ask('pause')
  await gus.ask('meeting-state:leave')
  await test.moveClock(5_000)
  const ida = await test.page('Ida').enter()
  for (const text of ['Off the record', 'This too']) await say(ida, text)
  // The meeting ends during the pause, with no stop request. The recording must be saved all the
  // same, without the words of the pause.
  await hana.ask('meeting-state:end')

  const { roomId } = await saved(sid)
  const token = await test.platform.signIn()
  const read = () => test.platform.call('GET', `/api/transcript/${roomId}/${sessionId}`, { token })
  expect((await read()).body.segments).toMatchObject([{ text: 'Recorded' }])
})

it.each([
  ['speech was listened for', false, { availability: 'no_speech' }, { reason: 'no_speech' }],
  ['a host had switched transcription off', true, { reason: 'transcription_disabled' }, {}],
])('says of a recording without a word that %s', async (_, transcriptionOff, transcript, notes) => {
  const { hana, ask, browser, sid, saved } = await startRecording()
  browser.captures(3)
  if (transcriptionOff)
    await hana.ask('meeting-state:host-controls-update', { controls: { transcriptionOff } })
  const token = await test.platform.signIn()
  const read = async (id: string, kind: string) =>
    (await test.platform.call('GET', `/api/recording/${id}/${kind}`, { token })).body
  // The library has a record from the start on. Its transcript can be asked for while the
  // recording runs, and the answer is that it is still being processed, which differs from having
  // no speech.
  const running = test.platform.records.of(RECORDINGS).list({ status: 'recording' })
  expect(await read(running[0]!.id, 'transcript')).toMatchObject({ availability: 'processing' })
  await ask('stop', { sid })
  const { id } = await saved(sid)
  expect(await read(id, 'transcript')).toMatchObject({ segments: [], ...transcript })
  expect(await read(id, 'notes')).toMatchObject({ availability: 'unavailable', ...notes })
})

it("makes the replay of a webinar only from what its audience saw, not from the team's part", async () => {
  const token = await test.platform.signIn()
  const body = { title: 'Show', session_type: 'webinar', room_id: 'demo', scheduled_start: new Date() }
  const event = (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
  const join = { scheduledMeetingId: event.id, sessionType: 'webinar' } as const
  const { hana, ask, start, saved, ...rehearsal } = await startRecording(join)
  // Captures one more second, ends the recording in the given way and returns what the event then
  // says of its replay. It also waits until the room has finished stopping, so that the next start
  // gets a recording of its own.
  const finish = async ({ sid, browser }: Pick<typeof rehearsal, 'sid' | 'browser'>, end: () => unknown) => {
    browser.captures(1)
    await end()
    await saved(sid)
    const isFree = async () =>
      !(await test.platform.call('GET', '/api/recording/status/demo', { token })).body.stopping
    await vi.waitUntil(isFree, PATIENCE)
    const { replayStatus, replayRecordingId } = sessionsIn(test.platform).need(event.id)
    return [replayStatus, replayRecordingId]
  }
  // A recording that was stopped before the launch has no part that registrants may see, so the
  // event gets no replay from it.
  expect(await finish(rehearsal, () => ask('stop', { sid: rehearsal.sid }))).toEqual([
    'unavailable',
    undefined,
  ])
  const show = await start()
  // These 4 seconds come before the launch and the one that `finish` captures comes after it. The
  // replay must therefore last 1 second.
  show.browser.captures(4)
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const endShow = { token, body: { webinarEnd: true } }
  const replay = await finish(show, () =>
    test.platform.call('POST', '/api/agora/force-end-meeting/demo', endShow),
  )
  // The recording began during the rehearsal. The part for registrants begins with the launch.
  const { file, sid } = test.platform.records.of(RECORDINGS).need(String(replay[1]))
  expect([replay[0], sid, file?.duration]).toEqual(['ready', show.sid, expect.closeTo(1, 1)])
  // Both recordings have the same name, so the library marks which one is meant to be shared.
  const { recordings } = (await test.platform.call('GET', '/api/recording/user/list', { token })).body
  const backstage = recordings.filter(({ isBackstage }: AnyRecord) => isBackstage)
  // Two entries are marked as backstage, the rehearsal and the full recording of the show, and
  // neither is the replay. A third entry or a marked replay would change this list.
  expect(backstage.map(({ id }: AnyRecord) => id === replay[1])).toEqual([false, false])
  const talk = await start()
  // A recording made after the show has ended must not replace the replay, so status and ID stay
  // the same.
  expect(await finish(talk, () => ask('stop', { sid: talk.sid }))).toEqual(replay)
})

it.each(['before', 'after'])(
  'shows the audience of a webinar nothing of a call before it, recorded from %s its link was opened',
  async (moment) => {
    const call = await startRecording()
    const token = await test.platform.signIn()
    const body = { title: 'Show', session_type: 'webinar', room_id: 'demo', scheduled_start: new Date() }
    const event = (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
    call.browser.captures(1)
    const hana = await test.host({ join: { scheduledMeetingId: event.id } }).enter()
    if (moment === 'after') {
      await call.ask('stop', { sid: call.sid })
      await call.saved(call.sid)
      // The room may still be busy with stopping the first recording, so the start is repeated
      // until it is accepted.
      await vi.waitUntil(async () => (await call.ask('start')).status === 200, PATIENCE)
    }
    // In both cases a recording already runs here, so this start opens no browser. It picks the
    // newest one and reports it ready. The 5 seconds before the launch are left out of the replay,
    // and the 2 after it remain.
    const { browser } = await call.start()
    browser.captures(5)
    await hana.ask('meeting-state:session-update', { webinarStarted: true })
    browser.captures(2)
    await test.platform.call('POST', '/api/agora/force-end-meeting/demo', {
      token,
      body: { webinarEnd: true },
    })
    const replay = await vi.waitUntil(() => {
      const { replayStatus, replayRecordingId } = sessionsIn(test.platform).need(event.id)
      return replayStatus === 'ready' && test.platform.records.of(RECORDINGS).need(String(replayRecordingId))
    }, PATIENCE)
    expect(replay.file?.duration).toBeCloseTo(2, 0)
  },
)

it('carries a stop out once: if it is sent again, it does not stop the next recording', async () => {
  const { ask, start, gus } = await startRecording()
  const command = { 'X-Recording-Stop-Id': 'first' }
  const answer = (await ask('force-stop', {}, command)).body
  const next = await start()
  // The same stop ID gets the stored answer of the first time. The next recording, which began in
  // between, has to go on, as the snapshot below confirms.
  expect((await ask('force-stop', {}, command)).body).toEqual(answer)
  // A stop that names an earlier recording is answered as outdated and leaves the running one
  // alone.
  expect((await ask('stop', { sid: 'earlier' })).body.supersededByNewerSession).toBe(true)
  expect((await gus.snapshot()).body.snapshot.recording).toMatchObject({ isRecording: true, sid: next.sid })
  // Reports a stop command that the server has never seen. The report itself ends the recording,
  // so the stop after it finds nothing and gets a 404.
  await ask('stop-feedback', { sid: next.sid, commandId: 'never-arrived' })
  expect((await ask('stop', { sid: next.sid })).status).toBe(404)
})

it('does not report a recording as started that was stopped while its browser started', async () => {
  const { ask } = await startRecording()
  await ask('force-stop')
  // The stop arrives while the browser is still being opened, which a test can only time from
  // within the opening itself. The first recording is stopped beforehand, because a start during a
  // running one would open no browser.
  vi.mocked(openCapturingBrowser).mockImplementationOnce(async () => {
    await ask('force-stop')
    return { startCapturing: async () => {}, catchUp: async () => {}, close: async () => {} }
  })
  expect((await ask('start')).body).toMatchObject({ code: 'recording_stopped' })
})

it('obeys hosts and the holder of the stop grant, and shows the recorder only what a guest sees', async () => {
  const { hana, gus, sid, stopGrant, browser } = await startRecording()
  const asGus = async (action: string, headers = {}) => {
    const body = {
      meetingId: 'demo',
      sid,
      admissionGrant: gus.joinPayload().admissionGrant,
      readyToken: 'guess',
    }
    return (await test.platform.call('POST', `/api/recording/${action}`, { body, headers })).status
  }
  // Gus sends a valid admission as a guest, the right `sid` and a wrong ready token. None of these
  // gives him power over the recording.
  for (const action of ['start', 'pause', 'stop', 'force-stop', 'stop-feedback', 'ready'])
    expect(await asGus(action), action).toBe(403)

  await hana.ask('meeting-state:recording-update', { isRecording: false })
  await hana.ask('meeting-state:element-add', {
    element: { id: 'e1', type: 'checkout', data: { discountCodes: ['HALF'] } },
  })
  // The token with which the browser reports ready also admits it to the room's state. It sees the
  // checkout element, but not the discount code, which would otherwise be visible in the video.
  const headers = { 'X-Halvo-Admission': browser.readyToken }
  const readAsRecorder = () => test.platform.call('GET', '/api/agora/meeting-state/demo', { headers })
  const { snapshot } = (await readAsRecorder()).body
  expect(snapshot.recording.isRecording, 'no page can hide a recording').toBe(true)
  expect(snapshot.activeElements).toHaveLength(1)
  expect(JSON.stringify(snapshot)).not.toContain('HALF')

  // The same guest is obeyed once he holds the stop grant that was handed out at the start.
  expect(await asGus('stop', { 'X-Recording-Stop-Grant': stopGrant })).toBe(200)
  await hana.ask('meeting-state:end')
  // The recorder's admission ends with the meeting.
  expect((await readAsRecorder()).status).toBe(403)
})

it('starts no recording for people who may not record the session', async () => {
  fakeBrowsers()
  const hana = await test.host().enter()
  const gus = test.page('Gus')
  await gus.enter()
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  const token = await test.platform.signIn()
  const { admissionGrant } = gus.joinPayload()
  const start = async (asker: { token: string } | { admissionGrant: unknown }) => {
    const call = 'token' in asker ? { token: asker.token, body: {} } : { body: asker }
    const body = { meetingId: 'demo', ...call.body }
    return (await test.platform.call('POST', '/api/recording/start', { ...call, body })).status
  }
  const set = (controls: HostControlChanges) => hana.ask('meeting-state:host-controls-update', { controls })

  await set({ recordingOff: true })
  expect([await start({ token }), await start({ admissionGrant })]).toEqual([403, 403])
  await set({ recordingOff: false, recordingByHostOnly: true })
  // The co-host asks first, while no recording runs yet. The restriction shuts out co-hosts, but
  // not the host's account.
  expect([await start({ admissionGrant }), await start({ token })]).toEqual([403, 200])
  await set({ recordingByHostOnly: false })
  expect(await start({ admissionGrant })).toBe(200)
})

it.each(['the meeting ends', 'its browser crashes', 'the platform stops'])(
  'keeps the footage when %s',
  async (cause) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const { hana, browser, sid, saved } = await startRecording()
    browser.captures(2)
    if (cause === 'the meeting ends') await hana.ask('meeting-state:end')
    else if (cause === 'its browser crashes') browser.crash()
    else await test.platform.restart()
    expect((await saved(sid)).file?.duration).toBeCloseTo(2, 1)
    expect(browser.isClosed).toBe(true)
    // An end by the host is no failure. After a crash or a restart, the room must be told that the
    // recording broke off.
    if (cause === 'the meeting ends') return
    const { snapshot } = (await hana.snapshot()).body
    expect(snapshot).toMatchObject({
      recording: { isRecording: false },
      recordingFailure: { at: expect.any(Number) },
    })
  },
)

// Nothing is captured before the crash, so the message must not promise a saved part. The next
// successful start clears the failure.
it('names no first part if the recording never began, and no failure once the next one runs', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { hana, browser, start } = await startRecording()
  const failure = async () => (await hana.snapshot()).body.snapshot.recordingFailure
  browser.crash()
  expect((await failure()).message).toContain('nothing was recorded')
  await start()
  expect(await failure()).toBeNull()
})

it('keeps what a crash has left of a meeting: its video and chat, and its length without the time until the next start', async () => {
  const HOUR_MS = 3_600_000
  const MINUTE_MS = 60_000
  await test.moveClock(-8 * HOUR_MS)
  const { gus, hana, browser, sid, saved } = await startRecording()
  browser.captures(6)
  const folder = join(test.platform.dataFolder, 'takes')
  const take = join(folder, await vi.waitUntil(() => readdirSync(folder)[0], PATIENCE))
  // A crash leaves only what has reached the disk, so the test waits until the file holds some
  // footage.
  await vi.waitUntil(() => statSync(take).size > 2000, PATIENCE)
  // The offset counts from the real time, so this is 20 minutes after the start. The chat message
  // is then the last sign of life, from which the lengths below are derived.
  await test.moveClock(-8 * HOUR_MS + 20 * MINUTE_MS)
  await gus.ask('meeting-state:chat-message', { message: { id: 'm', message: 'Hello' }, delivery: {} })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Makes the first rescue after the crash fail, which leaves the recording in `processing`. With
  // the second crash, a rescue that was itself interrupted has to be taken up again.
  const saving = vi.spyOn(recordingFiles, 'makeSeekable').mockRejectedValue(new Error('killed'))
  await test.platform.crash()
  const stopped = () => test.platform.records.of(RECORDINGS).list({ status: 'processing' })
  await vi.waitUntil(() => stopped().some((recording) => recording.sid === sid), PATIENCE)
  saving.mockRestore()
  await test.platform.crash()

  const { participants } = (await hana.snapshot()).body.snapshot
  expect(participants[gus.uid]).toMatchObject({ connectionState: 'disconnected' })
  const { id, partialReason, startedAt, stoppedAt = '' } = await saved(sid)
  expect(partialReason).toContain('its end is missing')
  expect(Date.parse(stoppedAt) - Date.parse(startedAt)).toBeLessThan(21 * MINUTE_MS)
  expect(test.platform.records.of(RECORDING_WORDS).find({ recordingId: id })?.messages).toMatchObject([
    { text: 'Hello' },
  ])
  await test.moveClock(MINUTE_MS)
  await test.moveClock(3 * MINUTE_MS)
  const token = await test.platform.signIn()
  const history = await test.platform.call('GET', '/api/rooms/get-saved-session?search=demo', { token })
  // The clock has meanwhile jumped ahead by nearly 8 hours. The history still counts 20 minutes,
  // up to the last sign of life.
  expect(history.body.data[0]).toMatchObject({ roomName: 'demo', duration: 20 })
})

it.each(['the file', 'the library'])(
  'keeps the footage while %s finds no space on the disk',
  async (what) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const { ask, browser, sid, saved } = await startRecording()
    browser.captures(3)
    const full = Object.assign(new Error('ENOSPC: no space left on device'), { code: 'ENOSPC' })
    const disk =
      what === 'the file'
        ? vi.spyOn(recordingFiles, 'makeSeekable').mockRejectedValue(full)
        : vi.spyOn(recordingLife, 'stopRecording').mockImplementation(() => {
            throw new Error('database or disk is full')
          })
    // The number of failed attempts to wait for before the disk has space again. Restoring it
    // sooner could let the saving succeed without a retry.
    const tries = what === 'the file' ? 1 : 2
    await ask('stop', { sid })
    await vi.waitUntil(() => disk.mock.calls.length === tries, PATIENCE)
    disk.mockRestore()
    let minutes = 0
    const isSaved = async () => {
      // Each poll moves the clock 6 minutes further, to 6, 12, 18 and so on, so that a retry that
      // waits for its time falls due.
      await test.moveClock((minutes += 6) * 60_000)
      const done = test.platform.records.of(RECORDINGS).list({ status: 'completed' })
      return done.some((recording) => recording.sid === sid)
    }
    await vi.waitUntil(isSaved, PATIENCE)
    expect((await saved(sid)).file?.duration).toBeCloseTo(3, 1)
  },
)

it('starts no recording on a nearly full disk, and ends a running one before nothing else can be stored', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { hana, ask, browser, sid, saved } = await startRecording()
  browser.captures(2)
  // 512 MiB are too little for a new recording, as the last line shows, but a running one may go
  // on.
  const disk = vi.spyOn(FileStore.prototype, 'freeBytes').mockReturnValue(2 ** 29)
  browser.captures(2)
  expect((await hana.snapshot()).body.snapshot.recording).toMatchObject({ isRecording: true })

  // At 64 MiB the running recording is ended as well, while there is still space to store other
  // data. The 4 seconds captured before that are kept.
  disk.mockReturnValue(2 ** 26)
  browser.captures(2)
  const { recordingFailure } = (await hana.snapshot()).body.snapshot
  expect(recordingFailure.message).toContain('no space left')
  disk.mockReturnValue(2 ** 29)
  await test.moveClock(6 * 60_000)
  expect((await saved(sid)).file?.duration).toBeCloseTo(4, 0)
  // Until the room is done with stopping, a start can be answered differently, so the refusal for
  // lack of space is polled for.
  await vi.waitUntil(async () => (await ask('start')).body.code === 'DISK_FULL', PATIENCE)
})

it('keeps the footage when a restart interrupts its measuring', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { ask, browser, sid, saved } = await startRecording()
  browser.captures(3)
  const measuring = vi.spyOn(apart, 'runApart').mockRejectedValue(new Error('"measureMedia" was ended.'))
  await ask('stop', { sid })
  await vi.waitUntil(() => measuring.mock.calls.length > 0, PATIENCE)
  measuring.mockRestore()
  await test.platform.restart()
  expect((await saved(sid)).file?.duration).toBeCloseTo(3, 1)
  const takes = join(test.platform.dataFolder, 'takes')
  // The capture may be deleted only after the recording is saved, so an empty folder shows that
  // the work was completed after the restart.
  await vi.waitUntil(() => readdirSync(takes).length === 0, PATIENCE)
})

it('keeps the capture until the recording is stored in the library', async () => {
  const { ask, browser, sid, saved } = await startRecording()
  browser.captures(1)
  let finishDisk = () => {}
  const disk = new Promise<void>((resolve) => (finishDisk = resolve))
  // Holds back the moment at which the records are surely on the disk. The record can already be
  // read as completed then, but a crash could still lose it, so the capture has to stay.
  const flush = vi.spyOn(Records.prototype, 'flush').mockImplementation(() => disk)
  // Not awaited yet, because the answer may depend on the flush that is being held back.
  const stopping = ask('stop', { sid })
  expect((await saved(sid)).status).toBe('completed')
  const takes = join(test.platform.dataFolder, 'takes')
  expect(readdirSync(takes)).not.toEqual([])
  flush.mockRestore()
  finishDisk()
  await stopping
  await vi.waitUntil(() => readdirSync(takes).length === 0, PATIENCE)
})

it('says what to install if there is no browser', async () => {
  vi.stubEnv('CHROMIUM_PATH', '/nowhere')
  const hana = await test.host().enter()
  const request = { token: await test.platform.signIn(), body: { meetingId: 'demo' } }
  // Recording and broadcasting both need the browser, so both have to name the package that is
  // missing.
  for (const path of ['/api/recording/start', '/api/webinar-broadcast/demo/start'])
    expect((await test.platform.call('POST', path, request)).body.message).toContain(
      'Install the package "chromium"',
    )
  expect((await hana.snapshot()).body.snapshot.recording.isRecording).toBe(false)
})
