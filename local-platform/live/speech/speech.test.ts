/*
 * Runs captions, the transcription agent and the transcript end to end, through pages that join a
 * room on a running platform. Words come in by three paths: /local/say speaks for somebody,
 * speech:recognized carries what a page has recognized, and meeting-state:transcript-segment hands
 * in a sentence for the transcript. Captions are read as bytes from the media channel, while
 * caption-health:subscribe answers with the session and the agent's id. Captions arrive on their
 * own, so a test has to listen before anybody speaks and then wait for its list to fill. Long
 * waits are passed by moving the platform's clock.
 */
import { io } from 'socket.io-client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { MEDIA_NAMESPACE } from '@protocol/mediaSignaling'
import { parseSttStreamMessage } from '@/realtime/speech/messages/parseSttStreamMessage'
import { translateWords } from '../../services/translation/translateWords'
import { startLiveTest } from '../startLiveTest'
import type { Any, TestPage } from '../TestPage'

const live = startLiveTest()

/**
 * A page without a grant sends an empty admission header, so the same helper also serves to check
 * that outsiders are refused. The extra fields go into the body; isResumed there makes the route
 * call resume() instead of start().
 */
const askAgent = (page: TestPage, what: 'ensure-auto' | 'stop', channelName = page.room, more = {}) =>
  live.platform.call('POST', `/api/agora/stt/${what}`, {
    token: page.settings.token,
    headers: { 'X-Halvo-Admission': page.grant ?? '' },
    body: { channelName, ...more },
  })

/**
 * One call makes a draft for each word and then two finals, so "Good morning" gives four captions
 * and "Psst" three. With everyMs at 0 there is no pause between the words.
 */
const say = ({ name }: TestPage, text: string) =>
  live.platform.call('POST', '/local/say', { body: { room: 'demo', speaker: name, text, everyMs: 0 } })

/**
 * The answer carries sessionId, status and agentId, so tests also use this to look at the agent.
 * It counts the page as a reader of captions, which matters where an agent ends for lack of
 * readers.
 */
const subscribe = (page: TestPage) =>
  page.ask('caption-health:subscribe', { channelName: 'demo', enabled: true })

/** Joins the media channel; the answer fills with the captions that arrive there. */
async function listen(page: TestPage) {
  const { appId, token } = (await page.askDoor()).body
  const socket = io(live.platform.origin + MEDIA_NAMESPACE, { forceNew: true, transports: ['websocket'] })
  onTestFinished(() => void socket.disconnect())
  const heard: Any[] = []
  // Registered before the join, so that a caption sent right after the join is not lost.
  socket.on('stream-message', (uid: number, bytes: ArrayBuffer) =>
    heard.push(parseSttStreamMessage(new Uint8Array(bytes), uid)),
  )
  // Waiting for the acknowledgement matters: a listener gets only sentences that began after it
  // could hear, so speech that starts before the join is done would not reach it.
  await socket.emitWithAck('join', {
    appId,
    token,
    channel: 'demo',
    uid: page.uid,
    mode: 'rtc',
    role: 'host',
  })
  // The caller gets the array itself, which goes on growing. Its length has to be polled with
  // vi.waitFor, not read once.
  return heard
}

/**
 * Hands in a finished sentence from one page in the name of a speaker, who may be somebody else.
 * The id has the form that segmentIdOf builds, uid|sentence, because readSegment refuses an id
 * that does not begin with the speaker's uid. The name "Forged" must never show up in a
 * transcript, as the server puts in the name it knows. Fields in more override the defaults, for
 * example startMs.
 */
async function store(page: TestPage, speaker: TestPage, sentence: number, text: string, more = {}) {
  const { sessionId } = await subscribe(page)
  const segment = {
    id: `${speaker.uid}|${sentence}`,
    speakerUid: String(speaker.uid),
    speaker: 'Forged',
    text,
    ...more,
  }
  return page.ask('meeting-state:transcript-segment', { sessionId, segment })
}

test('people in the room start one agent, hosts stop it, and transcription that is off stays off', async () => {
  const [hana, gus] = [await live.host().enter(), await live.page('Gus').enter()]
  // This page has never entered, so needGrant turns it away before any room is looked at.
  expect((await askAgent(live.page('Outsider'), 'ensure-auto')).status).toBeGreaterThanOrEqual(400)
  // Gus has a grant for his own room, but the named channel is neither its key nor one of its
  // breakout channels, so needPlace answers 404.
  expect((await askAgent(gus, 'ensure-auto', 'another-room')).status).toBe(404)
  const { agentId } = (await askAgent(gus, 'ensure-auto')).body
  expect(await subscribe(hana)).toMatchObject({ status: 'waiting', agentId })

  expect((await askAgent(gus, 'stop')).status).toBe(403)
  await askAgent(hana, 'stop')
  expect(await hana.next('caption-health:status')).toMatchObject({ status: 'unavailable', agentId: null })
  // The second update tries to switch transcription on again. The refusal below shows that it had
  // no effect, because the route answers with this code only while transcriptionOff is set.
  for (const transcriptionOff of [true, false])
    await hana.ask('meeting-state:host-controls-update', { controls: { transcriptionOff } })
  expect((await askAgent(gus, 'ensure-auto')).body.code).toBe('TRANSCRIPTION_OFF')
})

test('an agent that a host has stopped stays so until somebody switches captions on', async () => {
  const [hana, gus] = [await live.host().enter(), await live.page('Gus').enter()]
  await subscribe(gus)
  await askAgent(hana, 'stop')
  // The returns are functions so that the restart happens in the second round and not while the
  // list is built. Both a reloaded page and a restarted platform have to remember that the host
  // stopped the agent.
  for (const comesBack of [() => gus.enter(), () => live.platform.restart().then(() => hana.enter())]) {
    await comesBack()
    await gus.enter()
    expect(await subscribe(gus)).toMatchObject({ status: 'unavailable', agentId: null })
    // A resumed request gets null and no error: transcription is not switched off, so the route
    // reports success without an agent.
    expect((await askAgent(gus, 'ensure-auto', 'demo', { isResumed: true })).body.agentId).toBeNull()
  }
  // Without isResumed the request counts as somebody switching captions on, which lifts the host's
  // stop. From then on a resumed request finds the same agent.
  const { agentId } = (await askAgent(gus, 'ensure-auto')).body
  expect(await subscribe(hana)).toMatchObject({ status: 'waiting', agentId: expect.any(String) })
  expect((await askAgent(hana, 'ensure-auto', 'demo', { isResumed: true })).body.agentId).toBe(agentId)
})

test('captions reach those who hear the voice: what is said backstage stays there, and out of the transcript', async () => {
  const [hana, gus, nia] = [
    await live.host().enter(),
    await live.page('Gus').enter(),
    await live.page('Nia').enter(),
  ]
  await askAgent(hana, 'ensure-auto')
  // Nia is moved backstage before anybody speaks, so her whole sentence belongs to the backstage
  // circle.
  await hana.ask('meeting-state:green-room', { participantId: nia.participantId, inGreenRoom: true })
  const [hanaHears, gusHears] = [await listen(hana), await listen(gus)]
  await say(nia, 'Psst')
  await say(hana, 'Good morning')
  // Gus gets the four captions of "Good morning". Hana, as host, also hears backstage and gets the
  // three of "Psst" too, which makes seven.
  await vi.waitFor(() => expect([gusHears.length, hanaHears.length]).toEqual([4, 7]))
  expect(gusHears.map(({ text, isFinal }) => [text, isFinal])).toEqual([
    ['Good', false],
    ['Good morning', false],
    ['Good morning', true],
    ['Good morning', true],
  ])
  // The uid is that of the speaker, although the agent is the sender on the channel. Draft and
  // final share one sentenceId, by which a page can replace the draft. The language is the
  // default, as nobody has chosen one.
  expect(gusHears[0]).toMatchObject({
    speakerUid: String(hana.uid),
    sentenceId: gusHears[3].sentenceId,
    language: 'en-US',
  })
  // Nia hands in her own sentence, but the whole meeting cannot hear her, so readSegment returns
  // null and nothing is stored. "Good morning" is not counted either: a heard sentence is only
  // remembered until a page hands it in.
  await store(nia, nia, 1, 'Psst')
  expect(await hana.ask('meeting-state:transcript-ended')).toEqual({ ok: true, segments: 0 })
})

test('a speaker whose audience changes in mid-sentence, as when breakout rooms close, tells it nothing of the beginning', async () => {
  const [hana, gus] = [await live.host().enter(), await live.page('Gus').enter()]
  await askAgent(hana, 'ensure-auto')
  const hanaHears = await listen(hana)
  // Goes through the page's own recognition, where the sentence key is chosen by the page. Using
  // one key before and after a move is what lets a sentence straddle two audiences.
  const says = async (sentence: string, text: string, isFinal: boolean) => {
    gus.tell('speech:recognized', { sentence, text, isFinal })
    await gus.all('')
  }
  const backstage = (inGreenRoom: boolean) =>
    hana.ask('meeting-state:green-room', { participantId: gus.participantId, inGreenRoom })
  const crowd = [await live.page('Kim').enter(), await live.page('Lea').enter()]
  const participants = [gus, ...crowd].map(({ uid }) => ({ odId: String(uid) }))
  await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Red', participants }] })
  await hana.ask('breakout:open-rooms')
  await says('1', 'Our limit', false)
  // Meanwhile everybody else there talks, too.
  for (const page of crowd)
    for (let count = 0; count < 190; count += 1)
      page.tell('speech:recognized', { sentence: `${count}`, text: 'So do I', isFinal: false })
  for (const page of crowd) await page.all('')
  await hana.ask('breakout:close-rooms')
  // The sentence began in the breakout room and ends before everybody, so it is torn and goes to
  // nobody. Sentence 2 begins after the move and is sent as usual.
  await says('1', 'Our limit is 200', true)
  await says('2', 'Back again', true)

  await says('3', 'Nice to', false)
  // Nia starts to listen in the middle of sentence 3. Its start lies before she could hear, so
  // even its final text is kept from her, and "Hello Nia" is her first caption.
  const niaHears = await listen(await live.page('Nia').enter())
  await says('3', 'Nice to see you', true)
  await says('4', 'Hello Nia', true)
  await vi.waitFor(() => expect(niaHears.map(({ text }) => text)).toEqual(['Hello Nia']))
  expect(hanaHears.map(({ text }) => text)).toEqual(['Back again', 'Nice to', 'Nice to see you', 'Hello Nia'])

  await backstage(true)
  await says('5', 'Is she gone?', true)
  // The id that the agent gave the sentence is needed to hand in exactly this one below.
  const { sentenceId } = await vi.waitFor(() => {
    expect(hanaHears.at(-1).text).toBe('Is she gone?')
    return hanaHears.at(-1)
  })
  await backstage(false)
  // Gus is before everybody again, so his own claim alone would be believed. The agent has
  // remembered this id as null, meaning heard but not by all, and that outweighs the page.
  await store(gus, gus, sentenceId, 'Is she gone?')
  expect(await hana.ask('meeting-state:transcript-ended')).toEqual({ ok: true, segments: 0 })
})

test('nobody is transcribed any more while Oxa rests, unless somebody reads captions', async () => {
  const [hana, gus] = [await live.host().enter(), await live.page('Gus').enter()]
  const agent = async (page: TestPage, enabled: boolean) =>
    (await page.ask('caption-health:subscribe', { channelName: 'demo', enabled })).agentId
  await hana.ask('oxa:invite')
  expect(await agent(gus, true)).toEqual(expect.any(String))
  await hana.ask('oxa:pause')
  await live.moveClock(11_000)
  // Oxa has paused and the 10 seconds of grace are over, yet the agent runs because Gus still
  // reads captions. This call then closes them; the agent's id is answered before any ending takes
  // effect.
  expect(await agent(gus, false)).toEqual(expect.any(String))

  await hana.ask('oxa:resume')
  await hana.ask('oxa:dismiss')
  // Well past the 10 seconds, with Oxa gone and no reader left, so the next answer holds no agent.
  await live.moveClock(22_000)
  expect(await agent(gus, false)).toBeNull()
  expect(await agent(gus, true)).toEqual(expect.any(String))
})

test('nobody is transcribed any more when the last readers of captions have closed them or left', async () => {
  const [hana, gus] = [await live.host().enter(), await live.page('Gus').enter()]
  const agent = async (page: TestPage, enabled: boolean) =>
    (await page.ask('caption-health:subscribe', { channelName: 'demo', enabled })).agentId
  const endings = [() => agent(gus, false), () => gus.ask('meeting-state:leave')]
  // Closing captions and leaving the room must both end the agent. The second round also shows
  // that a rested agent comes back when somebody reads captions, unlike one that a host has
  // stopped.
  for (const [index, closeCaptions] of endings.entries()) {
    await agent(gus, true)
    await closeCaptions()
    // Hana asks with enabled false, so that looking at the agent does not make her a reader. It
    // still runs here because the end of a sentence is waited for.
    expect(await agent(hana, false)).toEqual(expect.any(String))
    await live.moveClock(11_000 * (index + 1))
    expect(await agent(hana, false)).toBeNull()
  }
})

test('an agent whose words reach no page is restarted', async () => {
  const hana = await live.host().enter()
  const { agentId } = await subscribe(hana)
  // The page reports that no caption has reached it, which stands against the speech that the
  // agent has noted.
  hana.socket.on('caption-health:observe', (_, answer: (age: object) => void) => answer({ ageMs: null }))
  await live.fault({ switch: 'speech.hang' })
  // A hung agent still counts as having heard this, so the call succeeds, but say returns before
  // anything is sent to the listeners.
  await say(hana, 'Anybody?')
  await live.moveClock(11_000)
  await hana.next('caption-health:status', ({ status }) => status === 'recovering')
  // The first status after recovering must name a new agent, not the hung one.
  expect((await hana.next('caption-health:status')).agentId).not.toBe(agentId)
})

test("sentences are stored once and under the room's names, even of a meeting that nobody has recorded", async () => {
  const [hana, gus] = [await live.host().enter(), await live.page('Gus').enter()]
  expect((await store(gus, hana, 1, 'I resign.')).reason).toBe('not_allowed')
  await store(gus, gus, 2, 'We decided to launch.')
  // The agent has heard nothing here and Gus has a page of his own, so the host's copy of his
  // sentence is not accepted. One segment remains.
  await store(hana, gus, 2, 'We decided to launch.')
  // Read before the meeting ends, because the stored transcript is looked up by this session id.
  const { sessionId } = await subscribe(hana)
  const countRecordings = async () => {
    const ask = { token: hana.settings.token, body: {} }
    return (await live.platform.call('POST', '/api/functions/analytics.getGlobalStats', ask)).body
      .totalRecordings
  }
  const recordings = await countRecordings()
  hana.tell('meeting-state:end')
  await hana.next('meeting-state:ended')
  // A transcript that is kept without a recording must not raise the number of recordings.
  expect(await countRecordings()).toBe(recordings)

  const get = async (path: string) =>
    (await live.platform.call('GET', `/api${path}`, { token: hana.settings.token })).body
  const findIn = async (query: string) =>
    (await get(`/recording/user/list${query}`)).recordings.find((one: Any) => one.sessionId === sessionId)
  const { recordingType, meetingId } = await findIn('')
  // The entry appears in the plain list, while the same list asked with a limit is expected to
  // leave it out.
  expect([recordingType, await findIn('?limit=100')]).toEqual(['transcript_only', undefined])
  const path = `/transcript/${meetingId}/${sessionId}`
  expect((await get(path)).segments).toMatchObject([{ speakerName: 'Gus', text: 'We decided to launch.' }])
  await live.platform.call('DELETE', `/api${path}`, { token: hana.settings.token })
  expect(await findIn('')).toBeUndefined()
})

test('the transcript holds nothing of guests who stay among themselves when the host has gone', async () => {
  const [hana, gus] = [await live.host().enter(), await live.page('Gus').enter()]
  await store(gus, gus, 1, 'We like it.')
  // Taken while the host is still there. Handed in six seconds later, it lies within the two
  // minutes that readSegment accepts, so it is kept as the start.
  const startMs = Date.now()
  await live.moveClock(2_000)
  await hana.ask('meeting-state:leave', { leftOnPurpose: true })
  await live.moveClock(4_000)
  await store(gus, gus, 2, 'Goodbye.', { startMs })
  // Without startMs a sentence counts from the moment it is handed in, four seconds after the host
  // left, so none of these is kept.
  for (const sentence of [3, 4, 5, 6]) await store(gus, gus, sentence, 'They would take half of it.')
  const again = await live.host().enter()
  await again.ask('meeting-state:end')
  const ask = (path: string) => live.platform.call('GET', `/api${path}`, { token: hana.settings.token })
  const [{ id }] = (await ask('/recording/user/list')).body.recordings
  const { segments } = (await ask(`/recording/${id}/transcript`)).body
  expect(segments.map(({ text }: Any) => text)).toEqual(['We like it.', 'Goodbye.'])
})

test.each(['webinar', 'livestream'])(
  'the transcript of a %s holds what its audience has heard, and nothing that the hosts said before or after it',
  async (session_type) => {
    const call = async (method: string, path: string, body?: object) =>
      (await live.platform.call(method, `/api${path}`, { token: await live.platform.signIn(), body })).body
    const event = { title: 'Launch', room_id: 'demo', session_type, scheduled_start: new Date() }
    const { id: scheduledMeetingId } = await call('POST', '/entities/scheduled-meeting', event)
    const hana = await live.host({ join: { scheduledMeetingId } }).enter()
    // Each kind of session goes on air by its own path. Ending the webinar must leave the session
    // open, because sentences 4 and 5 are still handed in afterwards.
    const setOnAir = async (isOnAir: boolean) => {
      if (session_type === 'livestream') {
        hana.tell('meeting-state:livestream-update', { isLiveStreaming: isOnAir })
        await hana.next('meeting-state:livestream-changed')
      } else if (isOnAir) await hana.ask('meeting-state:session-update', { webinarStarted: true })
      else await call('POST', '/agora/force-end-meeting/demo', { webinarEnd: true })
    }
    await store(hana, hana, 1, 'Gus gets no refund.')
    await live.moveClock(2_000)
    await setOnAir(true)
    await store(hana, hana, 2, 'Welcome to the show.')
    await store(hana, hana, 3, 'Here we are.')
    // This start falls before the show goes off air, though the sentence is handed in only six
    // seconds after that. The start decides, so "Goodbye." is kept.
    const startMs = Date.now() + 2_000
    await live.moveClock(4_000)
    await setOnAir(false)
    await live.moveClock(6_000)
    await store(hana, hana, 4, 'Goodbye.', { startMs })
    await store(hana, hana, 5, 'That was a bore.')
    await hana.ask('meeting-state:end', { launchedAt: null })
    const { recordings } = await call('GET', '/recording/user/list?includeNotes=1')
    const [transcript, ...others] = recordings.filter(({ name }: Any) => name === 'Launch')
    expect(others).toEqual([])
    const { segments } = await call('GET', `/recording/${transcript.id}/transcript`)
    const texts = segments.map(({ text }: Any) => text)
    expect(texts).toEqual(['Welcome to the show.', 'Here we are.', 'Goodbye.'])
  },
)

test('a transcript holds what was heard, when it was heard: muted people and co-hosts add nothing to it', async () => {
  const [hana, gus, cora] = [
    await live.host().enter(),
    await live.page('Gus').enter(),
    await live.page('Cora').enter(),
  ]
  await hana.ask('meeting-state:cohost-set', { participantId: cora.participantId, isCohost: true })
  await askAgent(hana, 'ensure-auto')
  const { sessionId } = await subscribe(hana)
  const hears = await listen(hana)
  // Builds a sentence in the name of Gus whichever page sends it. A startMs of 1 lies in 1970,
  // which tests how far back a page may date its words.
  const handIn = (page: TestPage, sentence: number, more: object = {}) => {
    const id = `${gus.uid}|${sentence}`
    const segment = { id, speakerUid: String(gus.uid), text: 'I agree to pay.', startMs: 1, ...more }
    return page.ask('meeting-state:transcript-segment', { sessionId, segment })
  }
  // Puts the start of the meeting further back than two minutes, so that the two-minute limit
  // decides the earliest start.
  await live.moveClock(10 * 60_000)
  await say(gus, 'I will think about it.')
  await vi.waitFor(() => expect(hears.at(-1)?.isFinal).toBe(true))
  const { sentenceId } = hears.at(-1)
  // The agent's sentence id is expected to equal the time at which the sentence began.
  const spokenAt = Number(sentenceId)

  expect(await handIn(cora, 1), 'in the name of somebody else').toMatchObject({ reason: 'not_allowed' })
  await handIn(gus, 2)
  await hana.ask('meeting-state:force-mute', { participantId: gus.participantId })
  await handIn(gus, 3)
  await handIn(gus, sentenceId)
  // Nobody with a page has this uid, as with a caller on the telephone. The co-host's sentence is
  // taken, but the name she gives is dropped.
  await handIn(cora, 0, { id: '70001|1', speakerUid: '70001', speaker: 'Gus' })
  const stored = (await hana.all('meeting-state:transcript-segment')).map(({ segment }) => segment)
  expect(stored).toMatchObject([
    { id: `${gus.uid}|2`, text: 'I agree to pay.' },
    { id: `${gus.uid}|${sentenceId}`, text: 'I will think about it.', startMs: spokenAt },
    { id: '70001|1', speaker: '' },
  ])
  // The start of 1 is raised to two minutes before the handing in, which is later than spokenAt,
  // so three minutes leave room for the time in between.
  expect(stored[0].startMs, 'no page dates its words as it likes').toBeGreaterThan(spokenAt - 3 * 60_000)
})

test('nobody can fill the transcript so that the words of others are lost', async () => {
  const [hana, gus] = [await live.host().enter(), await live.page('Gus').enter()]
  const { sessionId } = await subscribe(gus)
  const sentence = (at: number) => ({ id: `${gus.uid}|${at}`, speakerUid: String(gus.uid), text: 'Nonsense' })
  // Each text is shorter than 200 characters and counts once, so of 2,100 sentences the first
  // 2,000 pass and the last 100 are throttled.
  const flood = Array.from({ length: 2_100 }, (_, index) =>
    gus.ask('meeting-state:transcript-segment', { sessionId, segment: sentence(index) }),
  )
  const answers = await Promise.all(flood)
  expect(answers.filter(({ ok }) => ok)).toHaveLength(2_000)
  expect(answers.at(-1)).toMatchObject({ ok: false, reason: 'throttled', retryable: true })
  // The limit is kept for each person, so Hana's sentence still gets in and makes 2,001.
  await store(hana, hana, 1, 'We sign on Friday.')
  expect(await hana.ask('meeting-state:transcript-ended')).toEqual({ ok: true, segments: 2_001 })
})

// The last row shows what happens to words without a translation: they come back unchanged behind
// the code of the target language.
test.each([
  ['good morning everyone. Can you hear me?', 'es', 'Buenos días a todos. ¿Me oyen?'],
  ['¿Cómo estás?', 'en', 'How are you?'],
  ['Go to home', 'pt-BR', 'Ir para o início'],
  ['Hello', 'fr', '[fr] Hello'],
])('translates "%s" into %s', (text, target, expected) => {
  expect(translateWords(text, 'auto', target)).toBe(expected)
})

test('everybody gets drafts of what somebody says as fast as a browser makes them, but no faster', async () => {
  const [hana, gus] = [await live.host().enter(), await live.page('Gus').enter()]
  await askAgent(hana, 'ensure-auto')
  const heard = await listen(hana)
  const draft = (text: string) => gus.ask('speech:recognized', { sentence: 'one', text, isFinal: false })
  // All drafts share one sentence and each counts once, so 200 of the 300 get through. They are
  // sent together to leave the limit no time to recover.
  await Promise.all(Array.from({ length: 300 }, (_, count) => draft(`Draft ${count}`)))
  await vi.waitFor(() => expect(heard).toHaveLength(200))
  await live.moveClock(10_000)
  await draft('Later')
  // Exactly one more shows that the limit has room again after ten seconds and that the 100
  // refused drafts were dropped, not delayed.
  await vi.waitFor(() => expect(heard).toHaveLength(201))
})
