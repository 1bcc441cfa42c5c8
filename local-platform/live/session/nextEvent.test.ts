/*
 * Checks how a room passes from one planned event to the next: who may begin it, when it takes
 * over, who stays in, and what the newcomers see of the people before. The tests create events
 * over HTTP, bring in hosts, colleagues and guests as separate pages, and move a clock to bring
 * about early, late and overrunning visits. They tell which event is held by its title, by whether
 * it records itself, and by the stored status. Waiting for a notice after a cut or a closed tab
 * matters, because time is moved only once the platform knows who has gone.
 */
import { expect, it, vi } from 'vitest'
import { MINUTE_MS } from '@protocol/durations'
import { fakeBrowsers } from '../../services/recorder/testing/fakeBrowsers'
import { readMessages } from '../../testMailbox'
import { SAVED_SESSIONS } from '../../workspace/history/savedSessions'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { LOUD, TestLine } from '../media/TestLine'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

/**
 * The helpers below use this object too, so an event planned by `plan` is in the same platform as
 * the pages of the test.
 */
const test = startLiveTest()

async function plan(title: string, more: object = {}) {
  // `more` comes last and so overrides the defaults. Without it, an event is a meeting in the room
  // 'demo' that is due right now.
  const body = { title, room_id: 'demo', session_type: 'meeting', scheduled_start: new Date(), ...more }
  const token = await test.platform.signIn()
  const { id } = (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
  // Shaped as the settings of a page, so that `host(await plan('Bea'))` is a host who comes for
  // that event. The title travels along as the name of the session.
  return { join: { scheduledMeetingId: id, sessionName: title } }
}
/**
 * Reads the stored status afresh on each call, so it can be compared before and after a visit.
 */
const statusOf = async ({ join }: Awaited<ReturnType<typeof plan>>) => {
  const path = `/api/entities/scheduled-meeting/${join.scheduledMeetingId}`
  return (await test.platform.call('GET', path, { token: await test.platform.signIn() })).body.currentStatus
}
/** How the session is called for somebody, and whether it records itself. */
const heldWith = async (page: TestPage) => {
  // A setting that is missing counts as false, so callers can compare with plain booleans.
  const { sessionName, hostControls } = (await page.snapshot()).body.snapshot
  return [sessionName, hostControls.recordsByItself === true]
}
/** A page that is reloaded, or whose host presses "Rejoin session", has still the address of its event. */
const COMES_BACK = { launchScheduledMeetingId: undefined }
const say = (page: TestPage, message: string) =>
  page.ask('meeting-state:chat-message', { message: { id: message, message } })
/** What a page asks before the door, as its address may name an event that is over. */
const isStillIn = async ({ grant }: TestPage) => {
  // A page that has not been let in has no grant, and sends an empty header instead.
  const headers = { 'X-Halvo-Admission': grant ?? '' }
  const { body } = await test.platform.call('GET', '/api/element/meeting-by-name?name=demo', { headers })
  return body.meeting.isStillIn
}
/**
 * The names come in the order of the participants' object, which means nothing here. Callers sort
 * them or look for those they need, unless one is expected.
 */
const namesIn = async (page: TestPage) => {
  const { participants } = (await page.snapshot()).body.snapshot
  return Object.values<{ name: string }>(participants).map(({ name }) => name)
}

/** Has guests wait, and returns how their host lets one in. */
async function shutDoor(host: TestPage) {
  // Called once the host is in, since it is the running session whose door is shut.
  await host.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  // A page of its own, which connects but does not join. It signs on to the waiting room with the
  // host's id and token, so it can admit people without being a participant that the tests would
  // count.
  const lobby = await test.page('Lobby').connect()
  lobby.tell('host-join', { hostId: host.participantId, authToken: host.settings.token })
  await lobby.next('waiting-room-update')
  // The returned function keeps using that one lobby. A guest knocks, is admitted and then enters,
  // in this order, and comes with the settings of their own event.
  return async (name: string, settings: Awaited<ReturnType<typeof plan>>) => {
    const guest = await test.page(name, settings).connect()
    await guest.knock()
    await lobby.ask('admit-participant', { odId: guest.participantId })
    return guest.enter()
  }
}

it('takes a colleague who stays into the next event without a break, but nobody and nothing else', async () => {
  const { platform, host, page, moveClock } = test
  // The token is what makes Ada a colleague. Pages without one are guests, and the rules for the
  // two differ throughout.
  const colleague = { token: await platform.signIn('ada@example.com') }
  const hana = await host(await plan('Bea')).enter()
  const ada = await page('Ada', colleague).enter()
  const bea = await page('Bea').enter()
  await say(bea, 'My divorce')
  // Bea goes without saying goodbye, and the clock then moves on by 20 seconds, so that the next
  // event finds Ada there and Bea gone.
  await bea.closeTab()
  await moveClock(20_000)
  const line = new TestLine(platform.origin)
  // Ada's sound runs over a line opened before the change. It is not opened again, so it shows
  // whether the change interrupts her.
  await line.join((await ada.askDoor()).body, LOUD)

  // A host's page reads what the room holds before it joins.
  const { sessionId: resumeSessionId } = (await hana.snapshot()).body.snapshot
  const next = await plan('Cem')
  // The host comes for the next event but hands in the id of the session that is running. That id
  // must not make the page continue Bea's meeting.
  const again = await host({ join: { ...next.join, resumeSessionId } }).enter()
  const { meetingStartedAt, chatMessages } = await ada.next('meeting-state:session-reset')
  expect(chatMessages).toEqual([])
  // Ada gets a reset in place of an end, while the host's old page is told that its meeting is
  // over.
  expect(await ada.all('meeting-state:ended')).toEqual([])
  await hana.next('meeting-state:ended')
  expect(await namesIn(again)).toEqual(expect.arrayContaining(['Ada', 'Hana']))
  const own = new TestLine(platform.origin)
  await own.join((await again.askDoor()).body, LOUD)
  // The new host hears Ada over the line from before, so both events use the same sound and she
  // was never put out.
  expect(await own.overhears(line)).toBe(true)
  expect(line.isPutOut).toBe(false)
  expect(await say(ada, 'Welcome')).toMatchObject({ ok: true })

  // Bea, the guest before, cannot come in with her old grant, not even after a restart.
  expect((await bea.askDoor()).body).toMatchObject({ reason: 'meeting_ended' })
  // Asked once more after the restart, so that the refusal has to come from what is stored and not
  // from what the process remembered.
  await platform.restart()
  expect((await bea.askDoor()).body).toMatchObject({ reason: 'meeting_ended' })
  await ada.connect()
  // Ada names a session that does not exist, and is still let in: a colleague does not depend on
  // the right id to come back.
  expect(await ada.join({ resumeSessionId: 'the one before' })).toBe('in')
  // The change leaves two entries in the history. `hasEnded` may be missing on a session that
  // still runs, which is read as false.
  const sessions = platform.records.of(SAVED_SESSIONS).list({}, { orderBy: 'startedAt' })
  expect(sessions.slice(-2).map(({ name, hasEnded = false }) => [name, hasEnded])).toEqual([
    ['Bea', true],
    ['Cem', false],
  ])
  // The new session has a start of its own, and Ada was told the same time that is stored.
  expect(sessions.at(-1)?.startedAt).toBe(meetingStartedAt)
  for (const one of [line, own]) one.socket.disconnect()
})

// In the second row both lessons have the same title, so telling the events apart by their names
// would not be enough.
it.each([
  ['Interview: Ada', 'Interview: Bea'],
  ['Lesson', 'Lesson'],
])(
  'begins the next planned meeting with its first guest, for a host who has stayed: %s, %s',
  async (...titles) => {
    const { host, page, moveClock } = test
    const planFor = (name: string, title: string, inMs: number, more: object = {}) => {
      const scheduled_start = new Date(Date.now() + inMs)
      const invitees = [{ email: `${name.toLowerCase()}@example.com` }]
      return plan(title, { scheduled_start, duration_minutes: 30, invitees, ...more })
    }
    const ofAda = await planFor('Ada', titles[0], 0)
    // Of the two, this event alone records itself. That lets `heldWith` tell them apart even when
    // both are called 'Lesson'.
    const ofBea = await planFor('Bea', titles[1], 30 * MINUTE_MS, { auto_record: true })
    const come = (name: string, { join }: typeof ofAda) => page(name, { join }).enter()
    const hana = await host(ofAda).enter()
    const ada = await come('Ada', ofAda)
    // Whoever comes while others are there, or much too early, ends nobody's meeting.
    await come('Cem', ofBea).then((cem) => cem.ask('meeting-state:leave', { leftOnPurpose: true }))
    // Cem came by Bea's link at minute 0 and has gone again. With Ada there and half an hour to
    // go, her meeting is untouched.
    expect(await heldWith(ada)).toEqual([titles[0], false])
    // Four minutes before Bea's start at minute 30, and still within the half hour planned for
    // Ada.
    await moveClock(26 * MINUTE_MS)
    // She has shut her laptop.
    ada.cut()
    // The platform must know that Ada is cut off before Bea comes. Otherwise Bea would walk in on
    // a meeting whose guest seems to be there.
    await hana.next('meeting-state:participant-connection')
    const bea = await come('Bea', ofBea)
    expect(await heldWith(bea)).toEqual([titles[1], true])
    // Asked for Hana as well: her page came for Ada's event and has been taken into the next
    // without entering again.
    expect(await heldWith(hana)).toEqual([titles[1], true])
    expect([await statusOf(ofAda), await statusOf(ofBea)]).toEqual(['ended', 'live'])
  },
)

it('goes on with a lesson that runs over its time when its student comes back, though the next one has the same title', async () => {
  const { host, page, moveClock } = test
  const lesson = { duration_minutes: 30 }
  const ofAda = await plan('Lesson', lesson)
  const scheduled_start = new Date(Date.now() + 30 * MINUTE_MS)
  // Same title and same length; self-recording is the mark by which the test would notice that the
  // wrong lesson has begun.
  await plan('Lesson', { ...lesson, scheduled_start, auto_record: true })
  const hana = await host(ofAda).enter()
  const ada = await page('Ada', ofAda).enter()
  // One minute past the end of Ada's lesson and into the time of the next.
  await moveClock(31 * MINUTE_MS)
  ada.cut()
  await hana.next('meeting-state:participant-connection')
  await ada.connect()
  // She joins with the grant she had, without asking at the door again, and is taken back.
  expect(await ada.join()).toBe('in')
  expect((await hana.snapshot()).body.snapshot.hostControls.recordsByItself).not.toBe(true)
  // By the clock the other lesson is due, but the student who returns belongs to this one, so this
  // one stays live.
  expect(await statusOf(ofAda)).toBe('live')
})

// The two rows differ in how long the former guests stay with Bea: not at all, or 20 minutes. That
// decides whether the drawing made before she came is still there at the end.
it.each([
  ['says goodbye', 0, false],
  ['works with her, too', 20 * MINUTE_MS, true],
])(
  'begins the next planned meeting when its guest is let in while somebody of the one before %s',
  async (_, stayMs, isKept) => {
    const { host, moveClock } = test
    const [ofAda, ofBea] = [await plan('Interview: Ada'), await plan('Interview: Bea')]
    // With the door shut, a guest comes in because the host admits them. Letting Bea in is thus
    // the host's own decision to go on to her meeting.
    const letIn = await shutDoor(await host(ofAda).enter())
    // Her client wants to see both candidates.
    const cleo = await letIn('Cleo', ofAda)
    const ada = await letIn('Ada', ofAda)
    // The id is a text found nowhere else, so that searching the whole snapshot for it shows
    // whether the drawing is there.
    await ada.ask('meeting-state:annotation-start', { stroke: { id: 'Our house', points: [{ x: 0, y: 0 }] } })
    const bea = await letIn('Bea', ofBea)
    // Everything that Ada has ever been sent is searched, not just her present state, since a name
    // shown for a moment would have been seen, too.
    expect(JSON.stringify([ada.everHeard, (await ada.snapshot()).body])).not.toContain(ofBea.join.sessionName)
    // The records change over as soon as Bea is let in, though the name that people see does not
    // yet.
    expect([await statusOf(ofAda), await statusOf(ofBea)]).toEqual(['ended', 'live'])
    await moveClock(stayMs)
    // Once they have said goodbye, it is called after her, and shows nothing of them.
    for (const guest of [ada, cleo]) {
      // While people of both meetings are there, the session has the name of the room, which gives
      // neither title away. It stays so until the second of them has left.
      expect(await heldWith(bea)).toEqual(['demo', false])
      await guest.ask('meeting-state:leave', { leftOnPurpose: true })
    }
    expect(await heldWith(bea)).toEqual(['Interview: Bea', false])
    // After 20 minutes together the drawing is part of what Bea has worked with, and is kept. If
    // the others left at once, it was theirs and is removed.
    expect(JSON.stringify((await bea.snapshot()).body).includes('Our house')).toBe(isKept)
  },
)

// Bea's time is minute 30, and she walks in at minute 10. If the others go at minute 15 or 45,
// Ada's interview stays; if they go at 28, close to Bea's time, hers begins.
it.each([
  ['before it is over', 15, 'Ada'],
  ['about the time of the next one', 28, 'Bea'],
  ['long after the next one has come', 45, 'Ada'],
])(
  'begins the next planned meeting once only its client is there, who has walked in on the one before: they go %s',
  async (_, minute, whose) => {
    const { host, page, moveClock } = test
    const scheduled_start = new Date(Date.now() + 30 * MINUTE_MS)
    const ofAda = await plan('Interview: Ada')
    const ofBea = await plan('Interview: Bea', { scheduled_start, auto_record: true })
    await host(ofAda).enter()
    const [ada, art] = [await page('Ada', ofAda).enter(), await page('Art', ofAda).enter()]
    await ada.ask('meeting-state:annotation-start', {
      stroke: { id: 'Our house', points: [{ x: 0, y: 0 }] },
    })
    // Nobody admits Bea here: the door is open, and she is 20 minutes early. So her coming in does
    // not begin her meeting, unlike in the test before.
    await moveClock(10 * MINUTE_MS)
    const bea = await page('Bea', ofBea).enter()
    await moveClock(minute * MINUTE_MS)
    for (const guest of [ada, art]) {
      // Checked before each of the two leaves, so one guest who stays is enough to keep the name.
      expect(await heldWith(bea)).toEqual(['Interview: Ada', false])
      await guest.ask('meeting-state:leave', { leftOnPurpose: true })
    }
    const isNext = whose === 'Bea'
    expect(await heldWith(bea)).toEqual([`Interview: ${whose}`, isNext])
    // The drawing goes together with the event: it disappears if Bea's meeting begins, and stays
    // if Ada's goes on.
    expect(JSON.stringify((await bea.snapshot()).body).includes('Our house')).toBe(!isNext)
    // If Bea's interview has not begun, it is still 'scheduled' and can be held at its proper
    // time.
    expect([await statusOf(ofAda), await statusOf(ofBea)]).toEqual(
      isNext ? ['ended', 'live'] : ['live', 'scheduled'],
    )
  },
)

it('goes on with a client’s meeting once the next one has gone again, whom their host has let in too early', async () => {
  const { host, moveClock } = test
  const ofAda = await plan('Interview: Ada')
  const ofBea = await plan('Interview: Bea', { scheduled_start: new Date(Date.now() + 30 * MINUTE_MS) })
  const letIn = await shutDoor(await host(ofAda).enter())
  const ada = await letIn('Ada', ofAda)
  // Nine minutes before Bea's start. Being let in by the host begins her meeting all the same, as
  // the next statuses show.
  await moveClock(21 * MINUTE_MS)
  const bea = await letIn('Bea', ofBea)
  expect([await statusOf(ofAda), await statusOf(ofBea)]).toEqual(['ended', 'live'])
  await bea.ask('meeting-state:leave', { leftOnPurpose: true })
  expect(await heldWith(ada)).toEqual(['Interview: Ada', false])
  // The two statuses have changed places: 'ended' is not final for Ada's meeting, which is live
  // again as she was there all the time.
  expect([await statusOf(ofAda), await statusOf(ofBea)]).toEqual(['live', 'ended'])
})

it('goes on with the meeting of a client who was cut off, though the next one has walked in', async () => {
  const { host, page, moveClock } = test
  const [ofAda, ofBea] = [await plan('Interview: Ada'), await plan('Interview: Bea')]
  const hana = await host(ofAda).enter()
  const [ada, bea] = [await page('Ada', ofAda).enter(), await page('Bea', ofBea).enter()]
  ada.cut()
  await hana.next('meeting-state:participant-connection')
  // A minute passes, after which the platform counts Ada as gone. Just Bea is then left with the
  // host.
  await moveClock(MINUTE_MS)
  await hana.next('meeting-state:participant-left')
  // Ada was cut off and did not leave on purpose, so her meeting is kept for her, though both
  // interviews are due and Bea is the one who is there.
  expect(await heldWith(bea)).toEqual(['Interview: Ada', false])
  await ada.connect()
  expect(await ada.join()).toBe('in')
})

// Both events are due at once and the host has opened the first. Its guest has not come, so there
// is nobody from whom Bea could take it.
it('begins the next planned meeting with its guest, though nobody has come for the one before', async () => {
  const [ofAda, ofBea] = [await plan('Interview: Ada'), await plan('Interview: Bea', { auto_record: true })]
  await test.host(ofAda).enter()
  expect(await heldWith(await test.page('Bea', ofBea).enter())).toEqual(['Interview: Bea', true])
  expect([await statusOf(ofAda), await statusOf(ofBea)]).toEqual(['ended', 'live'])
})

/** A guest, whose meeting their link names, and the minute at which they come. Ada's begins at 0, and Bea's at 30. */
type Visit = readonly [name: string, of: 'Ada' | 'Bea' | null, minute: number]
// Columns: the case, the event whose link the host has opened, and the visits in order. Minutes
// count from the start of Ada's meeting, so -25 is 25 minutes before it.
it.each<[string, 'Ada' | 'Bea' | null, Visit[]]>([
  [
    'after a call without a plan',
    null,
    [
      ['Zed', null, -20],
      ['Ada', 'Ada', 0],
    ],
  ],
  ['long before its time', null, [['Ada', 'Ada', -25]]],
  [
    'long before its time, after the one before',
    'Ada',
    [
      ['Ada', 'Ada', 0],
      ['Bea', 'Bea', 10],
    ],
  ],
  [
    'after the one who has another meeting',
    'Ada',
    [
      ['Ada', 'Ada', 0],
      ['Ada', 'Bea', 30],
    ],
  ],
  [
    'late, when the next one was early',
    'Ada',
    [
      ['Bea', 'Bea', 22],
      ['Ada', 'Ada', 24],
      ['Bea', 'Bea', 30],
    ],
  ],
  [
    'though their host has opened another one by mistake',
    'Bea',
    [
      ['Ada', 'Ada', 0],
      ['Bea', 'Bea', 30],
    ],
  ],
])('holds the planned meeting of the guest who is alone with the host: %s', async (_, opened, visits) => {
  const { host, page, moveClock } = test
  // Ada's meeting is put half an hour ahead, which leaves room for visits at negative minutes.
  const startsAt = Date.now() + 30 * MINUTE_MS
  const planAt = (title: string, minute: number) =>
    plan(title, {
      scheduled_start: new Date(startsAt + minute * MINUTE_MS),
      duration_minutes: 30,
      auto_record: true,
    })
  const plans = { Ada: await planAt('Interview: Ada', 0), Bea: await planAt('Interview: Bea', 30) }
  // Minute 5 of the test is 25 minutes before Ada's start. The host is there from then on, in time
  // for the earliest visit in the table.
  await moveClock(5 * MINUTE_MS)
  await host(opened ? plans[opened] : {}).enter()
  for (const [name, of, minute] of visits) {
    // Turns a minute of the table into a time since the start of the test. For Bea at 10, that is
    // 30 + 10 = 40 minutes.
    await moveClock(startsAt + minute * MINUTE_MS - Date.now())
    // The browser belongs to the name, so Ada, who comes once for her own and once for Bea's
    // meeting, is known as the same person.
    const door = { registrationDevice: `browser of ${name}` }
    const guest = await page(name, { door, ...(of && plans[of]) }).enter()
    // For a visit without a plan this is null, and so is the expectation below: such a visit
    // prepares the next one and is not judged itself.
    const held = of && [...(await heldWith(guest)), await statusOf(plans[of])]
    expect(held, `${name}, ${minute}`).toEqual(of && [`Interview: ${of}`, true, 'live'])
    // Each guest leaves before the next comes, so everyone is alone with the host.
    await guest.ask('meeting-state:leave', { leftOnPurpose: true })
  }
})

it('lets the next planned meeting record itself, though its host has stopped the recording of the one before', async () => {
  const { host, page } = test
  const [ofAda, ofBea] = [await plan('Ada', { auto_record: true }), await plan('Bea', { auto_record: true })]
  const hana = await host(ofAda).enter()
  /** A stop counts for those who have come before it. */
  const recordsSinceVisitOf = async (name: string, settings = {}) => {
    const guest = await page(name, settings).enter()
    await guest.ask('meeting-state:leave', { leftOnPurpose: true })
    // Read from the host's page after the guest has gone, as that is where the value has to last
    // from one visit to the next.
    return (await hana.snapshot()).body.snapshot.hostControls.recordsSince
  }
  expect(await recordsSinceVisitOf('Ada', ofAda)).toBeUndefined()
  // Taken just before Bea comes. Her event must set a mark that is not earlier, so that whatever
  // counted before it does not count for her.
  const stoppedAt = Date.now()
  const since = await recordsSinceVisitOf('Bea', ofBea)
  expect(since).toBeGreaterThanOrEqual(stoppedAt)
  // Zed has no event, so his visit leaves the mark exactly where Bea's put it.
  expect(await recordsSinceVisitOf('Zed'), 'has come without a plan').toBe(since)
})

it('calls each weekly lesson after its student, also in the second week', async () => {
  const { host, page, moveClock } = test
  const weekly = { recurringEvent: true, frequency: 'weekly', duration_minutes: 30 }
  // Both lessons are due at the same time each week, so the clock cannot tell which of them is
  // meant. The student's link has to.
  const lessons = [await plan('Lesson: Ada', weekly), await plan('Lesson: Bea', weekly)]
  const titles = lessons.map(({ join }) => join.sessionName)
  for (const week of [1, 2]) {
    // The host comes without an event in either week, so the names cannot come from their page.
    const hana = await host().enter()
    const names = []
    for (const lesson of lessons) {
      // Both students enter under the same name, which leaves the link as the difference between
      // them.
      const student = await page('Student', lesson).enter()
      names.push((await student.snapshot()).body.snapshot.sessionName)
      await student.ask('meeting-state:leave', { leftOnPurpose: true })
    }
    expect(names, `week ${week}`).toEqual(titles)
    await moveClock(10 * MINUTE_MS)
    // Ends the session for all, so that the second week starts with a new one and not with the
    // last student's lesson.
    await hana.ask('meeting-state:end')
    await moveClock(7 * 24 * 60 * MINUTE_MS - 10 * MINUTE_MS)
  }
})

it('goes on with a class whose first student has left when a guest comes for the next planned meeting', async () => {
  const { platform, host, page } = test
  // A class with registration, so more students may come after the first. The interview, by
  // contrast, has one invited guest.
  const ofClass = await plan('Class', { require_registration: true })
  const ofBea = await plan('Interview: Bea', { invitees: [{ email: 'bea@example.com' }] })
  const hana = await host(ofClass).enter()
  const student = { meetingId: ofClass.join.scheduledMeetingId, email: 'stu@example.com', firstName: 'Stu' }
  await platform.call('POST', '/api/auth/pre-register', { body: student })
  const [mail] = await readMessages(platform, student.email)
  // The token is what follows `r=` in the link. If there were no mail, it would be undefined, and
  // Stu would come without one.
  const [, registrationToken] = /[?&]r=([\w.-]+)/.exec(mail?.text ?? '') ?? []
  const stu = await page('Stu', { door: { registrationToken } }).enter()
  await stu.ask('meeting-state:leave', { leftOnPurpose: true })
  // The door is shut after Stu has been in, so it concerns Bea and not him.
  await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
  // Bea's page names the title of her event but not its id.
  const bea = await page('Bea', { join: { sessionName: ofBea.join.sessionName } }).connect()
  await bea.knock()
  const lobby = await page('Lobby').connect()
  lobby.tell('host-join', { hostId: hana.participantId, authToken: hana.settings.token })
  await lobby.next('waiting-room-update')
  await lobby.ask('admit-participant', { odId: bea.participantId })
  await bea.enter()
  const { token } = hana.settings
  const path = `/api/entities/scheduled-meeting/${student.meetingId}`
  // Stu has left on purpose and Bea has been admitted, which would begin the next meeting after an
  // interview. A class is not over because its first student has gone, so it is still live.
  expect((await platform.call('GET', path, { token })).body.currentStatus).toBe('live')
})

it('keeps the people of the next event together after their room has got another address', async () => {
  const { platform, host, page } = test
  const token = await platform.signIn()
  // The id is looked up while the address is still 'demo'. Changing the address later goes by this
  // id.
  const { id } = platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
  // Planned before the address changes, so all three name the room by its old one.
  const [second, third, fourth] = [await plan('Cem'), await plan('Dan'), await plan('Eve')]
  await host(await plan('Bea')).enter()
  const ada = await page('Ada', { token: await platform.signIn('ada@example.com') }).enter()
  await platform.call('POST', `/api/rooms/${id}`, { token, body: { roomPermalink: 'new-address' } })
  const goOn = async (event: typeof second, people: string[]) => {
    const hana = host(event)
    // Remembered to compare with the guest's below: equal channels prove that both are in one room
    // and not in two with similar names.
    const { mediaChannel } = (await hana.askDoor()).body
    await hana.connect()
    expect(await hana.join()).toBe('in')
    // The guest comes by the new address, while the host's settings are the same as before the
    // change.
    const guest = await page('Guest', { room: 'new-address' }).enter()
    expect((await namesIn(guest)).toSorted()).toEqual(people)
    expect((await guest.askDoor()).body.mediaChannel).toBe(mediaChannel)
    // Leaves, so that the next round begins with the people whom it names and no guest from this
    // one.
    await guest.ask('meeting-state:leave', { leftOnPurpose: true })
  }
  await goOn(second, ['Ada', 'Guest', 'Hana'])
  // The link between the old address and the new one has to survive a restart, as has Ada's place
  // in the session.
  await platform.restart()
  await ada.connect()
  expect(await ada.join()).toBe('in')
  await goOn(third, ['Ada', 'Guest', 'Hana'])
  // Now nobody but the host is left from the events before, so the last round shows that it does
  // not take a colleague to keep the room together.
  await ada.ask('meeting-state:leave', { leftOnPurpose: true })
  await goOn(fourth, ['Guest', 'Hana'])
})

it('lets a guest finish their call, and keeps out people who were put out', async () => {
  const { platform, host, page } = test
  const first = await plan('Bea')
  const hana = await host(first).enter()
  // The link names the first event, and stays the same when the second has been opened.
  const link = { door: { webinarId: first.join.scheduledMeetingId } }
  const [bea, dan] = [await page('Bea', link).enter(), await page('Dan').enter()]
  await hana.ask('meeting-state:ban', { participantId: dan.participantId })
  const second = await host(await plan('Cem')).enter()
  // If Bea's connection breaks now, she comes back by the link of the event before.
  expect((await bea.askDoor()).status).toBe(200)
  // Dan was in the same call but has been banned, so the page is told that Bea is still in and
  // that he is not.
  expect([await isStillIn(bea), await isStillIn(dan)]).toEqual([true, false])
  // The same link as Bea's, from somebody who was not in the call. She may finish because she is
  // there, and not because of her link.
  expect((await page('Late', link).askDoor()).body).toMatchObject({ code: 'WEBINAR_OCCURRENCE_ACTIVE' })
  expect(await say(bea, 'Still here')).toMatchObject({ ok: true })
  expect(await namesIn(second)).toContain('Bea')
  await bea.ask('meeting-state:leave', { leftOnPurpose: true })
  expect(await isStillIn(bea)).toBe(false)
  // A colleague holds the room, so that the third event follows on what was there and does not
  // begin in an empty room.
  await page('Ada', { token: await platform.signIn('ada@example.com') }).enter()
  await host(await plan('Eve')).enter()
  // Two events after the ban, and asking as a new visitor, Dan is still refused. Bea, who left by
  // herself, may come again without the old event's id.
  expect((await dan.askDoor({ freshRoomEntry: true })).status).toBe(403)
  expect((await bea.askDoor({ freshRoomEntry: true, webinarId: '' })).status).toBe(200)
})

it.each(['the owner', 'a colleague'])(
  'gives the next event to %s who comes for it, not to the guest in charge of the call before',
  async (who) => {
    const { platform, host, page } = test
    const hana = await host().enter()
    const [bea, cem] = [await page('Bea').enter(), await page('Cem').enter()]
    // Makes a guest the host of the call. Once Hana has left, the room is led by somebody who has
    // no account with the team.
    hana.tell('meeting-state:host-transfer', { newHostParticipantId: bea.participantId })
    await bea.next('meeting-state:host-changed')
    await hana.ask('meeting-state:leave', { leftOnPurpose: true })
    const token = who === 'the owner' ? hana.settings.token : await platform.signIn('ada@example.com')
    const next = await page('Next', { token, ...(await plan('Class')) }).enter()
    const { hostName, cohostIds } = (await next.snapshot()).body.snapshot
    // Bea is not thrown out or stripped of her rights: she becomes a co-host below the one who has
    // come for the event.
    expect([hostName, cohostIds.includes(bea.participantId)]).toEqual(['Next', true])
    // Tried in both directions, Bea first, as she has to be there still when she tries. The one in
    // charge may remove her, but not the other way round.
    expect(await bea.ask('meeting-state:kick', { participantId: next.participantId })).toMatchObject({
      ok: false,
    })
    expect(await next.ask('meeting-state:kick', { participantId: bea.participantId })).toMatchObject({
      ok: true,
    })
    expect(await namesIn(next)).toContain(cem.name)
  },
)

it('lets nobody into the next event, for registered people, because they were in the call before it', async () => {
  const { host, page, moveClock } = test
  const hana = await host(await plan('Open house')).enter()
  const [bea, cem] = [await page('Bea').enter(), await page('Cem').enter()]
  // Cem closes the tab and is given time to count as gone, while Bea stays. Both were let into the
  // same open event.
  await cem.closeTab()
  await hana.next('meeting-state:participant-connection')
  await moveClock(40_000)
  await host(await plan('Board', { requireRegistration: true })).enter()
  // Bea has never left, so she may finish. Cem would be entering anew, and for that the rules of
  // the next event hold.
  expect((await bea.askDoor()).status).toBe(200)
  expect((await cem.askDoor()).body).toMatchObject({ code: 'WEBINAR_REGISTRATION_REQUIRED' })
})

it('shows a co-host of the next event the messages from then on, even while the guests before are still there', async () => {
  const { platform, host, page } = test
  await host(await plan('Bea')).enter()
  const bea = await page('Bea').enter()
  await say(bea, 'My divorce')
  const email = 'other@example.com'
  await host(await plan('Panel', { co_host_emails: [email] })).enter()
  const token = await platform.signIn(email)
  // Reads the state over HTTP before Cole has entered, so that what they may see is checked
  // without a page in the room.
  const { body } = await platform.call('GET', '/api/agora/meeting-state/demo', { token })
  expect(body.snapshot.chatMessages).toEqual([])
  await say(bea, 'Goodbye')
  const cole = await page('Cole', { token }).enter()
  // An array must match in length, too. One message therefore means that the one from before the
  // change has not come along.
  expect((await cole.snapshot()).body.snapshot.chatMessages).toMatchObject([{ message: 'Goodbye' }])
})

it('lets a colleague begin the event that is due when no guest is there, but none of next week', async () => {
  const { platform, host, page, moveClock } = test
  const token = await platform.signIn('ada@example.com')
  const hana = await host(await plan('Bea')).enter()
  const comeBy = async (title: string, days = 0) => {
    // 86,400,000 ms are a day. With the default of 0 the event is due now.
    const scheduled_start = new Date(Date.now() + days * 86_400_000)
    // Every call plans a new event and opens a new page for it. The name returned tells whether it
    // has begun or the running one has been kept.
    const ada = await page('Ada', { token, ...(await plan(title, { scheduled_start })) }).enter()
    return (await ada.snapshot()).body.snapshot.sessionName
  }
  expect(await comeBy('Cem'), 'Bea is late').toBe('Bea')
  const bea = await page('Bea').enter()
  expect(await comeBy('Cem')).toBe('Bea')
  // Ada's own pages come and go as well, so the notices have to be filtered for Bea's.
  const isBea = ({ participantId }: { participantId: string }) => participantId === bea.participantId
  bea.cut()
  await hana.next('meeting-state:participant-connection', isBea)
  // A broken connection does not count as leaving yet. Once Bea has been reported as gone, the way
  // is clear for the next event.
  expect(await comeBy('Cem'), 'her connection is broken').toBe('Bea')
  await moveClock(40_000)
  await hana.next('meeting-state:participant-left', isBea)
  // The room is free now, but this event is a week away. The same call with an event that is due
  // succeeds right after.
  expect(await comeBy('Next week', 7)).toBe('Bea')
  expect(await comeBy('Cem')).toBe('Cem')
})

// `beginsMs` is when the event must begin by itself: 21 seconds after the change of guests, or 30
// minutes, which is its planned start.
it.each([
  ['soon after the guests of the one before have gone', true, 21_000],
  ['at its time, while nobody has come to the one before', false, 30 * 60_000],
])('begins the event for which a colleague came early and is alone now: %s', async (_, isOver, beginsMs) => {
  const { platform, host, page, moveClock } = test
  const scheduled_start = new Date(Date.now() + 30 * 60_000)
  const hana = await host(await plan('First class')).enter()
  const next = await plan('Second class', { requireRegistration: true, scheduled_start })
  const registrant = { meetingId: next.join.scheduledMeetingId, email: 'vera@example.com', firstName: 'Vera' }
  await platform.call('POST', '/api/auth/pre-register', { body: registrant })
  const [mail] = await readMessages(platform, registrant.email)
  const [, registrationToken] = /&r=(\S+)/.exec(mail?.text ?? '') ?? []
  const vera = page('Vera', { door: { registrationToken, webinarId: registrant.meetingId } })
  // With Gus the first class has been held and can be over. Without him nobody has come yet, so
  // the room is kept for it until the next one is due.
  const guests = isOver ? [await page('Gus').enter()] : []
  const ada = await page('Ada', { token: await platform.signIn('ada@example.com'), ...next }).enter()
  // The host goes last, which leaves Ada alone in the room with an event that has not begun.
  for (const one of [...guests, hana]) await one.ask('meeting-state:leave', { leftOnPurpose: true })

  // The limit is approached from both sides. In the first case Vera is refused at 11 seconds, and
  // the reset must have come by 22.
  await moveClock(beginsMs - 10_000)
  expect((await vera.askDoor()).body.code).toBe('WEBINAR_OCCURRENCE_ACTIVE')
  await moveClock(beginsMs + 1_000)
  expect(await ada.next('meeting-state:session-reset')).toMatchObject({ sessionName: 'Second class' })
  await vera.enter()
  // An action for hosts: the event that began by itself has Ada in charge of it.
  expect(await ada.ask('meeting-state:hands-lower-all')).toMatchObject({ ok: true })
})

it('lets a colleague finish the call with her client, even one whom she has made co-host, when the next event is due', async () => {
  const { platform, host, page, moveClock } = test
  const inHalfAnHour = new Date(Date.now() + 30 * 60_000)
  const ada = await page('Ada', {
    token: await platform.signIn('ada@example.com'),
    ...(await plan('Bea')),
  }).enter()
  const bea = await page('Bea').enter()
  await ada.ask('meeting-state:cohost-set', { participantId: bea.participantId, isCohost: true })
  // The owner comes into the call for an event that starts in 30 minutes. From then on it could
  // begin, and Bea must not lose her call to it.
  await host(await plan('Cem', { scheduled_start: inHalfAnHour })).enter()
  // One moment before the start and two after it. Bea is co-host, but still the client whose call
  // this is.
  for (const minutes of [25, 31, 33]) {
    await moveClock(minutes * 60_000)
    expect((await bea.snapshot()).body.snapshot.sessionName).toBe('Bea')
  }
})

it('makes the next client wait for the one before, also one who was made co-host, but not for an interpreter', async () => {
  const { host, page, moveClock } = test
  const first = await plan('Bea', { duration_minutes: 30 })
  const second = await plan('Cem', { scheduled_start: new Date(Date.now() + 30 * MINUTE_MS) })
  const hana = await host(first).enter()
  const guests = [await page('Bea').enter(), await page('Interpreter').enter()]
  // Both get the same role, so being co-host does not tell the client from the interpreter. Bea
  // alone has the name that the event bears.
  for (const { participantId } of guests)
    await hana.ask('meeting-state:cohost-set', { participantId, isCohost: true })
  await moveClock(31 * MINUTE_MS)
  const cem = page('Cem', { door: { webinarId: second.join.scheduledMeetingId } })
  // At minute 31 both facts speak for Cem, the end of the first meeting and the start of his own.
  // Bea is still there, and that outweighs them.
  expect((await cem.askDoor()).body.code).toBe('WEBINAR_OCCURRENCE_ACTIVE')
  expect((await guests[0]?.snapshot())?.body.snapshot.sessionName).toBe('Bea')

  // The interpreter remains in the room, and Cem can enter nevertheless: it was Bea for whom he
  // had to wait.
  await guests[0]?.ask('meeting-state:leave', { leftOnPurpose: true })
  await cem.enter()
  expect((await cem.snapshot()).body.snapshot.sessionName).toBe('Cem')
})

it("keeps the next client out of a colleague's call until their time has come, even if the owner is early for them", async () => {
  const { platform, host, page, moveClock } = test
  const [first, second] = [
    await plan('Bea', { duration_minutes: 30 }),
    await plan('Cem', { duration_minutes: 30, scheduled_start: new Date(Date.now() + 30 * MINUTE_MS) }),
  ]
  const ada = await page('Ada', { token: await platform.signIn('ada@example.com'), ...first }).enter()
  const linkOf = ({ join }: typeof first) => ({ door: { webinarId: join.scheduledMeetingId } })
  const bea = await page('Bea', linkOf(first)).enter()
  // Eight minutes before Cem's start, and within the half hour that is planned for Bea.
  await moveClock(22 * MINUTE_MS)
  const hana = await host(second).enter()
  const cem = page('Cem', linkOf(second))
  expect((await cem.askDoor()).body.code).toBe('WEBINAR_OCCURRENCE_ACTIVE')
  // The owner has come for the second event, but the link of the first still opens the door. So it
  // is the first that is being held.
  expect((await page('Late', linkOf(first)).askDoor()).status).toBe(200)

  await bea.ask('meeting-state:leave', { leftOnPurpose: true })
  await moveClock(29 * MINUTE_MS)
  // At minute 29 the room has no client, but the time is still Bea's, and she may come back.
  expect((await bea.askDoor({ freshRoomEntry: true })).status).toBe(200)
  await moveClock(31 * MINUTE_MS)
  // At minute 31 the event begins by itself. Both hosts hear of it, the colleague who held the
  // first call and the owner who waited.
  for (const one of [ada, hana])
    expect(await one.next('meeting-state:session-reset')).toMatchObject({ sessionName: 'Cem' })
  await cem.enter()
})

it("begins the next event at its time for guests who stay for it, but not in a colleague's call that runs over", async () => {
  const { platform, host, page, moveClock } = test
  // Puts the start in the past: 31 minutes ago with a length of 30 is over since a minute, and 1
  // minute ago has just begun.
  const planAgo = (title: string, minutes: number) =>
    plan(title, { scheduled_start: new Date(Date.now() - minutes * 60_000), duration_minutes: 30 })
  const [first, second] = [await planAgo('First class', 31), await planAgo('Second class', 1)]
  const ada = await page('Ada', { token: await platform.signIn('ada@example.com'), ...first }).enter()
  const gus = await page('Gus', { door: { webinarId: first.join.scheduledMeetingId } }).enter()
  const hana = await host(second).enter()
  const vera = page('Vera', { door: { webinarId: second.join.scheduledMeetingId } })
  // Gus is cut off in a class that is already past its time. Vera must still wait, as the
  // colleague who teaches it is there and he may return.
  gus.cut()
  await hana.next('meeting-state:participant-connection')
  await moveClock(21_000)
  expect((await vera.askDoor()).body.code).toBe('WEBINAR_OCCURRENCE_ACTIVE')
  await gus.enter()

  await moveClock(11 * 60_000)
  // With Ada the class has lost its teacher. Gus stays, and the second class may now begin with
  // him in it.
  await ada.ask('meeting-state:leave', { leftOnPurpose: true })
  await moveClock(12 * 60_000)
  await vera.enter()
  expect(await namesIn(hana)).toEqual(expect.arrayContaining(['Gus', 'Hana', 'Vera']))
  // Ada comes back from the class before, and means that one when she ends it.
  await ada.enter()
  // Ada is in the room again, but the event is another host's now. Her End is refused, so that it
  // does not close a class she did not mean.
  expect(await ada.ask('meeting-state:end')).toMatchObject({ ok: false })
})

it.each(['with a client', 'alone'])(
  "does not end the event of a colleague who came into a host's quick call, %s, when that host presses End",
  async (company) => {
    const { platform, host, page } = test
    // A call without an event. It is Ada, coming with hers, who turns it into a planned one.
    const hana = await host().enter()
    if (company === 'with a client') await page('Gus').enter()
    const training = await plan('Training')
    const ada = await page('Ada', { token: await platform.signIn('ada@example.com'), ...training }).enter()
    const ivan = await page('Ivan', { door: { webinarId: training.join.scheduledMeetingId } }).enter()
    // The host who pressed End began something else than what is running now, and gets a code of
    // its own for that.
    expect(await hana.ask('meeting-state:end')).toMatchObject({ code: 'end_for_another_run' })
    // The refusal must leave the event whole, so Ivan is still admitted before Ada ends it with
    // her own End.
    expect((await ivan.askDoor()).status).toBe(200)
    expect(await ada.ask('meeting-state:end')).toMatchObject({ ended: true })
  },
)

it('continues with the next event when somebody comes for it at its time and its host has stayed alone', async () => {
  const { platform, host, page, moveClock } = test
  const planIn = (title: string, minutes: number) =>
    plan(title, { duration_minutes: 30, scheduled_start: new Date(Date.now() + minutes * MINUTE_MS) })
  const [first, second] = [await planIn('First class', 0), await planIn('Second class', 30)]
  const doorOf = ({ join }: typeof first) => ({ door: { webinarId: join.scheduledMeetingId } })
  const hana = await host(first).enter()
  const vera = page('Vera', doorOf(second))
  // Asks for the code of another event being on. A different refusal would count as not being kept
  // out, and fail the checks.
  const isKeptOut = async () => (await vera.askDoor()).body.code === 'WEBINAR_OCCURRENCE_ACTIVE'
  // One minute early, and the first class still has its time, though nobody has come for it.
  await moveClock(29 * MINUTE_MS)
  expect(await isKeptOut(), 'she is early').toBe(true)
  const rita = await page('Rita', doorOf(first)).enter()
  await moveClock(31 * MINUTE_MS)
  expect(await isKeptOut(), 'the first class runs over').toBe(true)
  // Rita was the reason for the last refusal. Once she has gone, Vera's coming begins the second
  // class, two minutes after she was turned away for being early.
  await rita.ask('meeting-state:leave', { leftOnPurpose: true })
  await vera.enter()
  expect(await hana.next('meeting-state:session-reset')).toMatchObject({ sessionName: 'Second class' })
  expect(await namesIn(hana)).toEqual(expect.arrayContaining(['Hana', 'Vera']))
  const sessions = platform.records.of(SAVED_SESSIONS).list({}, { orderBy: 'startedAt' })
  // The host has stayed all along, yet the history has a session for each class.
  expect(sessions.slice(-2).map(({ name }) => name)).toEqual(['First class', 'Second class'])
})

it('lets nobody from the event before into one for registered people, even if their question begins it', async () => {
  const { platform, host, page, moveClock } = test
  const email = 'other@example.com'
  const first = await plan('Open house', { duration_minutes: 30, co_host_emails: [email] })
  const hana = await host(first).enter()
  const cole = await page('Cole', { token: await platform.signIn(email) }).enter()
  const rita = await page('Rita').enter()
  // One after the other, waiting for the notice each time, so that both are known to be away
  // before the clock moves.
  for (const one of [cole, rita]) {
    await one.closeTab()
    await hana.next('meeting-state:participant-connection')
  }
  const scheduled_start = new Date(Date.now() + 30 * MINUTE_MS)
  const { join } = await plan('Board', { requireRegistration: true, scheduled_start })
  await moveClock(31 * MINUTE_MS)
  // Rita asks with the id of the next event, whose time has come. This question makes the event
  // begin, as the host's reset shows, and is still refused by the rules of that same event.
  const door = await rita.askDoor({ webinarId: join.scheduledMeetingId, freshRoomEntry: true })
  expect(await hana.next('meeting-state:session-reset')).toMatchObject({ sessionName: 'Board' })
  expect(door.body).toMatchObject({ code: 'WEBINAR_REGISTRATION_REQUIRED' })
  await cole.connect()
  // Cole joins with the pass of the former event, in which he was co-host. The next one does not
  // name him, so he has to ask at the door again.
  expect(await cole.join(), 'the co-host of the one before').toBe('door_changed')
})

it('begins the next event behind a waiting room for newly admitted people, not for those of the one before', async () => {
  const { host, page, moveClock } = test
  const room = 'lobby'
  const first = await plan('Rita', { room_id: room, duration_minutes: 30 })
  const scheduled_start = new Date(Date.now() + 30 * MINUTE_MS)
  const { join } = await plan('Vera', { room_id: room, duration_minutes: 30, scheduled_start })
  const hana = await host({ room, ...first }).enter()
  const lobby = await page('Lobby', { room }).connect()
  lobby.tell('host-join', { hostId: hana.participantId, authToken: hana.settings.token })
  const letIn = async (name: string) => {
    // Guests carry the link of the second event, Rita as well. She comes into the first one
    // because she asks again without it.
    const door = { webinarId: join.scheduledMeetingId, registrationDevice: name }
    const guest = await page(name, { room, door }).connect()
    guest.tell('join-waiting-room', { odId: guest.participantId, odName: name, registrationDevice: name })
    await guest.next('waiting-room-join-complete')
    expect(await lobby.ask('admit-participant', { odId: guest.participantId })).toMatchObject({ ok: true })
    // Returned when admitted but not yet inside. That leaves it to the test when to ask at the
    // door and to join.
    return guest
  }
  const rita = await letIn('Rita')
  await rita.askDoor({ webinarId: '' })
  expect(await rita.join()).toBe('in')
  await rita.closeTab()
  await hana.next('meeting-state:participant-connection')
  await moveClock(31 * MINUTE_MS)
  // Admitting Vera at minute 31 is what the room has waited for. Rita was admitted by the same
  // steps, but during the event before.
  const vera = await letIn('Vera')
  // Her admission was good for the first event. For the second she must wait like anybody else.
  expect((await rita.askDoor({ freshRoomEntry: true })).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  expect(await hana.next('meeting-state:session-reset')).toMatchObject({ sessionName: 'Vera' })
  expect((await vera.askDoor()).status).toBe(200)
  expect(await vera.join()).toBe('in')
})

it('begins a weekly meeting for the colleague who came early for it, also after its first week', async () => {
  const { platform, host, page, moveClock } = test
  const WEEK = 7 * 86_400_000
  const ada = { token: await platform.signIn('ada@example.com') }
  // The first ten characters of an ISO time are its date, five weeks from now, so the second week
  // lies well within the series.
  const recurrenceEndDate = new Date(Date.now() + 5 * WEEK).toISOString().slice(0, 10)
  const weekly = await plan('Coffee', { recurringEvent: true, frequency: 'weekly', recurrenceEndDate })
  const firstWeek = await page('Ada', { ...ada, ...weekly }).enter()
  await page('Gus').enter()
  // The first week is held and ended. An event that is over in this way must still be able to
  // begin a week later.
  expect(await firstWeek.ask('meeting-state:end')).toMatchObject({ ended: true })

  await moveClock(WEEK - 10 * 60_000)
  // The class began 20 minutes before the second week's Coffee, and the clock stands at 10 minutes
  // before it. So Ada comes early, into a class that is running.
  const scheduled_start = new Date(Date.now() + WEEK - 20 * 60_000)
  const hana = await host(await plan('Class', { scheduled_start })).enter()
  const rita = await page('Rita').enter()
  const again = await page('Ada', { ...ada, ...weekly }).enter()
  for (const one of [rita, hana]) await one.ask('meeting-state:leave', { leftOnPurpose: true })
  // A minute past the start of Coffee. Ada has been alone since the others left, and her event
  // begins for her.
  await moveClock(WEEK + 60_000)
  expect(await again.next('meeting-state:session-reset')).toMatchObject({ sessionName: 'Coffee' })
})

it('begins no event of next week by itself because a host has opened its link during a call', async () => {
  const { platform, host, page, moveClock } = test
  const today = await plan('Bea')
  const ada = await page('Ada', { token: await platform.signIn('ada@example.com'), ...today }).enter()
  const bea = await page('Bea', { door: { webinarId: today.join.scheduledMeetingId } }).enter()
  const scheduled_start = new Date(Date.now() + 7 * 86_400_000)
  // The host opens the link of an event that is a week away while colleagues are in a call. The
  // page remembers it, but this must not make it due.
  const hana = await host(await plan('Next week', { scheduled_start })).enter()
  for (const one of [bea, ada]) await one.ask('meeting-state:leave', { leftOnPurpose: true })
  await moveClock(2 * 60_000)
  // The others have gone and two minutes have passed, which would suffice for an event that is
  // due. Bea can still come back to her own.
  expect((await hana.snapshot()).body.snapshot.sessionName).toBe('Bea')
  expect((await bea.askDoor({ freshRoomEntry: true })).status).toBe(200)
})

it('begins the event for which a host came while a webinar was on air when that has ended', async () => {
  const { platform, host, page, moveClock } = test
  const show = await plan('Show', { session_type: 'webinar' })
  const ada = await page('Ada', { token: await platform.signIn('ada@example.com'), ...show }).enter()
  // The webinar is on air when Hana comes, so her event cannot begin over it and has to be kept
  // for later.
  await ada.ask('meeting-state:session-update', { webinarStarted: true })
  const hana = await host(await plan('Class')).enter()
  const body = { webinarEnd: true }
  await platform.call('POST', '/api/agora/force-end-meeting/demo', { token: ada.settings.token, body })
  // Nobody does anything after the broadcast has ended: it is time passing that begins the class
  // for which Hana has stayed.
  await moveClock(21_000)
  expect(await hana.next('meeting-state:session-reset')).toMatchObject({ sessionName: 'Class' })
})

it("starts the webinar for which its host has come, even if a colleague's call still held the room", async () => {
  const { platform, host, page } = test
  await page('Ada', { token: await platform.signIn('ada@example.com'), ...(await plan('Class')) }).enter()
  // With Gus the colleague's call has a guest, so the host's coming does not meet an empty room.
  await page('Gus').enter()
  const show = await plan('Show', { session_type: 'webinar', require_registration: false })
  const hana = await host(show).enter()
  const body = {
    viewerSessionId: 'vera',
    name: 'Vera',
    registrationDevice: 'laptop',
    webinarId: show.join.scheduledMeetingId,
  }
  // The viewer has the same id on both calls. Getting a token the second time is thus due to the
  // start of the webinar and not to a new visitor.
  const watch = async () =>
    (await platform.call('POST', '/api/webinar-viewer/demo/admit', { body })).body.admissionToken
  expect(await watch()).toBeUndefined()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  expect(await watch()).toBeTypeOf('string')
  expect((await hana.snapshot()).body.snapshot.sessionName).toBe('Show')
})

// The next webinar is planned for minute 40, so the host comes back once two minutes before it and
// once a minute after.
it.each([38, 41])(
  'starts the webinar of minute 40 for a host who comes back in minute %i by the link of the one before',
  async (minute) => {
    const { host, moveClock } = test
    const former = await plan('Former', { session_type: 'webinar', duration_minutes: 15 })
    const scheduled_start = new Date(Date.now() + 40 * MINUTE_MS)
    await plan('Next', { session_type: 'webinar', require_registration: false, scheduled_start })
    const hana = await host(former).enter()
    // Started and ended in the first minute, so the former webinar is truly over, and its link
    // leads to something that cannot go on.
    await hana.ask('meeting-state:session-update', { webinarStarted: true })
    await hana.ask('meeting-state:end')
    await moveClock(minute * MINUTE_MS)
    const again = await host(former).enter()
    await again.ask('meeting-state:session-update', { webinarStarted: true })
    // The start counts for the webinar whose time it is, although the page came by the old link.
    expect((await again.snapshot()).body.snapshot.sessionName).toBe('Next')
  },
)

it.each(['a guest who helps with another one', 'a co-host from outside of another one'])(
  'begins no event of next week for %s',
  async (who) => {
    const { platform, host, page } = test
    const email = 'other@example.com'
    const hana = await host(await plan('Tonight', { co_host_emails: [email] })).enter()
    const scheduled_start = new Date(Date.now() + 7 * 86_400_000)
    const { join } = await plan('Next week', { scheduled_start, session_type: 'webinar' })
    // The page states outright which event it wants to launch. Both kinds of helper may start a
    // session, but not choose this one.
    const wish = { join: { ...join, launchScheduledMeetingId: join.scheduledMeetingId } }
    const isGuest = who.includes('guest')
    // In the second case the host leaves before the co-host comes, so nobody else in the room
    // could be the reason why the event does not begin.
    if (!isGuest) await hana.ask('meeting-state:leave', { leftOnPurpose: true })
    const helper = page('Cole', isGuest ? wish : { ...wish, token: await platform.signIn(email) })
    const { participantId } = await helper.enter()
    if (isGuest) await hana.ask('meeting-state:cohost-set', { participantId, isCohost: true })
    // The answer is the same as for a start that works. The name of the session, asked next, tells
    // that nothing of next week has begun.
    expect(await helper.ask('meeting-state:session-update', { webinarStarted: true })).toEqual({ ok: true })
    expect((await helper.snapshot()).body.snapshot.sessionName).toBe('Tonight')
  },
)

it('leaves a colleague the event that they have begun when the owner reloads the page of the former one', async () => {
  const { platform, host, page } = test
  const former = await plan('Bea')
  const hana = await host(former).enter()
  const bea = await page('Bea').enter()
  await bea.ask('meeting-state:leave', { leftOnPurpose: true })
  const show = await plan('Show', { session_type: 'webinar' })
  const ada = await page('Ada', { token: await platform.signIn('ada@example.com'), ...show }).enter()
  await say(ada, 'Prepared')
  // Hana's open page learns the id of the new session from the reset. It comes back with that id,
  // but with the address of the old event.
  const { sessionId: resumeSessionId } = await hana.next('meeting-state:session-reset')
  // `COMES_BACK` is spread last and sets its key to undefined, so the page names the former event
  // without asking to launch it.
  const again = await host({ join: { ...former.join, resumeSessionId, ...COMES_BACK } }).enter()
  const { sessionName, sessionType, chatMessages } = (await again.snapshot()).body.snapshot
  // One message, the one Ada wrote: the reload has neither brought Bea's meeting back nor begun
  // the webinar afresh.
  expect([sessionName, sessionType, chatMessages.length]).toEqual(['Show', 'webinar', 1])
})

it('does not return to the former event when its page comes back while the next guest is there', async () => {
  const { host, page } = test
  const former = await plan('Panel')
  const laptop = await host(former).enter()
  // Pia comes and goes, so the first event has been held and is over when the host opens the next
  // one on the phone.
  await (await page('Pia').enter()).ask('meeting-state:leave', { leftOnPurpose: true })
  const phone = await host(await plan('Cem')).enter()
  await laptop.next('meeting-state:ended')
  await page('Cem').enter()
  // The returning page mixes the id of the current session with the event before it. The session
  // has to win, as Cem is there.
  const { sessionId: resumeSessionId } = (await phone.snapshot()).body.snapshot
  const again = await host({ join: { ...former.join, resumeSessionId, ...COMES_BACK } }).enter()
  expect((await again.snapshot()).body.snapshot).toMatchObject({
    sessionId: resumeSessionId,
    sessionName: 'Cem',
  })
  const sessions = (
    await test.platform.call('GET', '/api/entities/scheduled-meeting', {
      token: await test.platform.signIn(),
    })
  ).body
  // Looks in the list fetched above, so it tells the status after the page has come back.
  const statusOf = (id: string) => sessions.find((one: { id: string }) => one.id === id).currentStatus
  expect(statusOf(former.join.scheduledMeetingId)).toBe('ended')
})

it('returns to the event that is due when its host has opened another one by mistake', async () => {
  const { host, page, platform } = test
  // 'Next week' is just a title: both events are due now. What counts here is that the host opens
  // one after the other.
  const [today, nextWeek] = [await plan('Today'), await plan('Next week')]
  await host(today).enter()
  const ada = await page('Ada', { token: await platform.signIn('ada@example.com') }).enter()
  await host(nextWeek).enter()
  // Something has been written in the wrong event, and a colleague is there. Neither may hold the
  // host back from returning.
  await say(ada, 'Is this the right one?')
  const hana = await host(today).enter()
  expect((await hana.snapshot()).body.snapshot.sessionName).toBe('Today')
})

it('takes the name of an event even if its host was in the room before, but not while guests of another one are there', async () => {
  const hana = await test.host().enter()
  await test.host(await plan('Bea')).enter()
  // The first host's page gets a change and not a reset: nobody has come yet, so the session that
  // is there takes the name.
  expect((await hana.next('meeting-state:session-changed')).sessionName).toBe('Bea')
  const nameFor = async (one: TestPage) => (await one.snapshot()).body.snapshot.sessionName
  const bea = await test.page('Bea').enter()
  // The same step as with Bea's event, but now a guest is in the room. It leaves the name alone,
  // even for Cem, who enters after it.
  await test.host(await plan('Cem')).enter()
  expect([await nameFor(bea), await nameFor(await test.page('Cem').enter())]).toEqual(['Bea', 'Cem'])
})

it('keeps an interpreter who has stayed as co-host among the hosts of the next event, but not a client', async () => {
  const { host, page } = test
  const hana = await host(await plan('Bea')).enter()
  const [bea, cora] = [await page('Bea').enter(), await page('Cora').enter()]
  for (const { participantId } of [bea, cora])
    await hana.ask('meeting-state:cohost-set', { participantId, isCohost: true })
  await host(await plan('Dora')).enter()
  // Both co-hosts are still there, and Bea's presence keeps the room on her event although the
  // host has opened another.
  expect((await bea.snapshot()).body.snapshot.sessionName).toBe('Bea')
  await bea.ask('meeting-state:leave', { leftOnPurpose: true })
  await host(await plan('Cem')).enter()
  // Written by a guest of the new event. That Cora can read it shows that she has come along as
  // one of the hosts.
  await say(await page('Cem').enter(), 'My debts')
  expect((await cora.snapshot()).body.snapshot.chatMessages).toMatchObject([{ message: 'My debts' }])
})

it('removes an outsider who was co-host of the former event only', async () => {
  const { platform, host, page } = test
  const email = 'other@example.com'
  // Two events name Cole as co-host and the third does not, so the test can watch both a change
  // that keeps them and one that does not.
  const withCole = { co_host_emails: [email] }
  await host(await plan('Panel', withCole)).enter()
  const cole = await page('Cole', { token: await platform.signIn(email) }).enter()
  expect((await cole.snapshot()).body.snapshot.cohostIds).toContain(cole.participantId)
  await host(await plan('Second panel', withCole)).enter()
  // A reset means that Cole goes on into the second panel. After the third event is opened, the
  // same page is told that its meeting has ended.
  await cole.next('meeting-state:session-reset')
  const hana = await host(await plan('Bea')).enter()
  await cole.next('meeting-state:ended')
  expect(await namesIn(hana)).toEqual(['Hana'])
})

it('shows a client with the link to their recording nothing of the next client, recorded by a colleague', async () => {
  const { platform, host, page } = test
  const [browsers, token] = [fakeBrowsers(), await platform.signIn('ada@example.com')]
  const call = async (method: string, path: string, body?: object, who = token) =>
    (await platform.call(method, `/api/recording/${path}`, { token: who, body })).body
  // Both recordings come from the same page of Ada's and carry the same group. That group alone
  // would therefore put the two clients' parts together.
  const ofHerPage = { meetingId: 'demo', sessionGroupId: 'one page' }
  const shares: string[] = []
  for (const name of ['Bea', 'Cem']) {
    const hana = await host(await plan(name)).enter()
    // Ada enters once and stays through both events, so it is one visit of hers that spans the two
    // recordings.
    if (name === 'Bea') await page('Ada', { token }).enter()
    const client = await page(name).enter()
    const { sid } = await call('POST', 'start', ofHerPage)
    // Starting a recording adds a fake browser, so the last in the list is the one for this
    // client.
    await call('POST', 'ready', { readyToken: browsers.at(-1)?.readyToken })
    browsers.at(-1)?.captures(1)
    await call('POST', 'stop', { ...ofHerPage, sid })
    // A recording is completed some time after it has been stopped, so it is looked for
    // repeatedly, for 20 seconds at most.
    const find = () => platform.records.of(RECORDINGS).list({ sid, status: 'completed' })[0]
    const { id } = await vi.waitUntil(find, 20_000)
    shares.push((await call('PUT', `${id}/share`, { isPublic: true }, hana.settings.token)).shareToken)
    await client.closeTab()
  }
  // The links are opened without a token, as a client would open them.
  const shown = await Promise.all(shares.map((share) => call('GET', `share/${share}`, undefined, '')))
  // Each link shows one part, named after its own event, although the two share a page and a
  // group.
  expect(shown.map(({ allParts }) => allParts.map((part: { name: string }) => part.name))).toEqual([
    ['Bea'],
    ['Cem'],
  ])
})

it('never names the appointment of one guest to the next, and keeps its name in the history', async () => {
  const browsers = fakeBrowsers()
  // The title itself is private here, so it serves as the word to look for in what the next guest
  // is sent.
  const hana = await test.host(await plan('Divorce of Ann', { duration_minutes: 30 })).enter()
  const ann = await test.page('Ann').enter()
  const record = (step: string, more: object = {}) =>
    test.platform.call('POST', `/api/recording/${step}`, {
      token: hana.settings.token,
      body: { meetingId: 'demo', ...more },
    })
  await record('start')
  await record('ready', { readyToken: browsers[0]?.readyToken })
  browsers[0]?.captures(3)
  await ann.ask('meeting-state:leave', { leftOnPurpose: true })
  // Ten minutes past the end of Ann's half hour. Bea then comes without an event, so no other
  // title is there to replace Ann's.
  await test.moveClock(40 * 60_000)
  const { body } = await (await test.page('Bea').enter()).snapshot()
  expect(JSON.stringify(body)).not.toContain('Divorce')
  // The recording goes on across the change of guests, and what is captured now has to be kept
  // under another name.
  browsers[0]?.captures(3)
  const { sessionId, sessionName } = body.snapshot
  const listRecordings = () =>
    test.platform.records
      .of(RECORDINGS)
      .list({ sessionId }, { orderBy: 'startedAt' })
      .map(({ name }) => name)
  // Polled, as the parts are not stored at once. It is one session with two names: the part with
  // Ann keeps her title, and the later one has the name that Bea was shown.
  await expect.poll(listRecordings).toEqual(['Divorce of Ann', sessionName])
  await hana.ask('meeting-state:end')
  // Sorted by start, latest first, and cut to one: the session that has just ended.
  const [saved] = test.platform.records
    .of(SAVED_SESSIONS)
    .list({}, { orderBy: 'startedAt', descending: true, limit: 1 })
  expect(saved?.name).toBe('Divorce of Ann')
})
