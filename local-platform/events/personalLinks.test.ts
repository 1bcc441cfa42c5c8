/*
 * Plays guests at the door of a room and checks who gets in, on which device, and what status
 * pages tell meanwhile. Before each test, the links and the event's id are read from mails that
 * are already in the outbox, so Rita, Paul and the others come from existing data. `openEvent`
 * starts that event, while `visitor` and `onLinkOf` make pages that ask at its door. The tests
 * with a workshop or weekly office hours plan their own events and move the clock past the start.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { startLiveTest } from '../live/startLiveTest'
import type { PageSettings, TestPage } from '../live/TestPage'
import { readMessages } from '../testMailbox'
import { sessionsIn } from './eventRecords'
import { nextStartOf } from './eventSettings'

const test = startLiveTest()
const room = 'show'

/** The event that Rita registered for. */
let webinarId: string
let links: Map<string, string>

beforeEach(async () => {
  const messages: { to: string; text: string }[] = (await test.platform.call('GET', '/local/outbox')).body
  // Takes the first viewer link of each message, up to the next white space. Messages without one
  // are dropped in the next step.
  const addresses = messages.map(({ to, text }) => [to, /http\S+\/Viewer\S+/.exec(text)?.[0]] as const)
  const found = addresses.flatMap(([to, address]) =>
    address ? [[to, new URL(address).searchParams] as const] : [],
  )
  // The key is the part of the mail address before the @, the value the link's `r` parameter. If
  // somebody has several mails with a link, the last one in the outbox's order wins.
  links = new Map(found.map(([to, link]) => [to.split('@')[0] ?? '', link.get('r') ?? '']))
  webinarId = found.find(([to]) => to.startsWith('rita'))?.[1].get('webinarId') ?? ''
})

/** Opens the event as hosts do, by its link. */
async function openEvent() {
  const hana = await test.host({ room, join: { scheduledMeetingId: webinarId } }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  return hana
}

/**
 * The device follows from the name, so two pages with the same name count as one device, and pages
 * with different names as two. Fields in `door` come later and can replace it.
 */
const visitor = (name: string, door: Record<string, unknown> = {}, more: PageSettings = {}) =>
  test.page(name, { room, door: { registrationDevice: `device of ${name}`, ...door }, ...more })

/**
 * `owner` chooses whose link is used, `name` the person and device using it: `onLinkOf('rita',
 * 'Fred')` is Fred on his own device with Rita's link.
 */
const onLinkOf = (
  owner: string,
  name = owner,
  more: Record<string, unknown> = {},
  settings: PageSettings = {},
) => visitor(name, { registrationToken: links.get(owner), ...more }, settings)

describe('an event that people register for', () => {
  it.each([
    ['nobody invited', {}, { code: 'WEBINAR_REGISTRATION_REQUIRED' }],
    ['a made-up link', { registrationToken: 'a.b' }, { code: 'WEBINAR_REGISTRATION_NOT_APPROVED' }],
    [
      'Paul, who waits for approval',
      'paul',
      { registrationRefusal: 'pending', registrationEmailsEnabled: true },
    ],
    ['Wanda, who is on the waitlist', 'wanda', { registrationRefusal: 'waitlisted' }],
    ['Carl, who registered for another one', 'carl', { code: 'WEBINAR_OCCURRENCE_ACTIVE' }],
  ])('keeps out %s', async (_, who, body) => {
    // The event has to be running, so that no refusal is merely about a room that hasn't started.
    await openEvent()
    // A string in the table names the owner of a link; an object holds what a stranger brings to
    // the door.
    const page = typeof who === 'string' ? onLinkOf(who) : visitor('Sid', who)
    expect(await page.askDoor()).toMatchObject({ status: 403, body })
  })

  it('says so before it begins, too, and lets registered people in', async () => {
    expect((await visitor('Sid', { webinarId }).askDoor()).body.code).toBe('WEBINAR_REGISTRATION_REQUIRED')
    // Rita hears that the room hasn't started, where Sid was told to register. So the registration
    // is checked before the start, and a stranger isn't left waiting for nothing.
    expect((await onLinkOf('rita').askDoor()).body.code).toBe('ROOM_NOT_STARTED')
    await openEvent()
    await onLinkOf('rita').enter()
  })

  it('makes its co-hosts wait for the host, and then lets them run it', async () => {
    const { platform } = test
    const [token, ofCole] = [await platform.signIn(), await platform.signIn('other@example.com')]
    const body = { coHostEmails: ['other@example.com'] }
    await platform.call('PUT', `/api/entities/scheduled-meeting/${webinarId}`, { token, body })
    // Cole brings no registration, only his account's token and the event's id. His right to enter
    // comes from the co-host list.
    const cole = visitor('Cole', { webinarId }, { token: ofCole })
    expect((await cole.askDoor()).body.code).toBe('ROOM_NOT_STARTED')
    await openEvent()
    await cole.enter()
    expect((await cole.snapshot()).body.snapshot.cohostIds).toContain(cole.participantId)
  })
})

it('tells people who wait outside the status of their own event, not of another one in the room', async () => {
  const { body: sessions } = await test.platform.call('GET', '/api/entities/scheduled-meeting', {
    token: await test.platform.signIn(),
  })
  const idOf = (title: string) => sessions.find((session: { title: string }) => session.title === title).id
  const statusOf = async (title: string) =>
    (await test.platform.call('GET', `/api/webinar-viewer/show/status?webinarId=${idOf(title)}`)).body.status
  const link = `/api/auth/registration-by-token/show/${links.get('rita')}`
  const isLive = async () => (await test.platform.call('GET', link)).body.meeting.isLive
  // The host opens the same room without an event id. That call must not make the event look live,
  // though people are waiting for it in this very room.
  const another = await test.host({ room }).enter()
  expect([await statusOf('Product tour'), await statusOf('Studio basics')]).toEqual(['waiting', 'ended'])
  expect(await isLive(), 'the host is still in a call').toBe(false)
  // The other call has to end first, so that the room can open for the event.
  await another.ask('meeting-state:end')
  await openEvent()
  expect([await statusOf('Product tour'), await statusOf('Studio basics')]).toEqual(['live', 'ended'])
  expect(await isLive()).toBe(true)
})

it('counts no event as over that its host has only tried out, alone or with a colleague', async () => {
  const { platform } = test
  const token = await platform.signIn()
  const { body: workshop } = await platform.call('POST', '/api/entities/scheduled-meeting', {
    token,
    body: {
      title: 'Workshop',
      room_id: 'demo',
      scheduled_start: new Date(Date.now() + 30 * 60_000).toISOString(),
      require_registration: true,
    },
  })
  const statusOf = async () =>
    (await platform.call('GET', `/api/webinar-viewer/demo/status?webinarId=${workshop.id}`)).body.status
  // `minutesAhead` counts from the beginning of the test, and the workshop starts at minute 30.
  // The calls therefore have to come in rising order.
  const meet = async (end: string, minutesAhead: number) => {
    await test.moveClock(minutesAhead * 60_000)
    const join = { scheduledMeetingId: workshop.id }
    const hana = await test.host({ join }).enter()
    const ada = await test.page('Ada', { token: await platform.signIn('ada@example.com'), join }).enter()
    for (const page of [ada, hana]) await page.ask(end)
    await test.moveClock((minutesAhead + 2) * 60_000)
    return statusOf()
  }
  expect(await meet('meeting-state:leave', 0)).toBe('waiting')
  expect(await meet('meeting-state:end', 10)).toBe('waiting')
  // They leave at minute 29, one before the start, and the status is read at minute 31. What
  // counts is when the people were there, not when the empty room was closed.
  expect(await meet('meeting-state:leave', 29), 'the empty room is closed after the start').toBe('waiting')
  // The same meeting at minute 31 begins after the start. It ends the workshop, although none but
  // colleagues came.
  expect(await meet('meeting-state:leave', 31), 'held among colleagues').toBe('ended')
})

it('still lets registered people come to a meeting that its host has tried out with one of them', async () => {
  const { platform } = test
  const token = await platform.signIn()
  const plan = { title: 'Workshop', session_type: 'meeting', room_id: 'demo', require_registration: true }
  const scheduled_start = new Date(Date.now() + 30 * 60_000)
  const body = { ...plan, scheduled_start }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
  const register = async (firstName: string) => {
    const person = { meetingId: id, firstName, email: `${firstName}@example.com` }
    await platform.call('POST', '/api/auth/pre-register', { body: person })
    // Reads the `r` parameter from the link in the first mail, up to the next `&` or white space.
    return /[?&]r=([^\s&]+)/.exec((await readMessages(platform, person.email))[0]?.text ?? '')?.[1]
  }
  const registrationToken = await register('sam')
  // Fred registers but never enters, so one of the registered people has missed the trial.
  await register('fred')
  const statusAfterMeeting = async () => {
    const hana = await test.host({ join: { scheduledMeetingId: id } }).enter()
    await test.page('Sam', { door: { registrationToken, registrationDevice: 'sam' } }).enter()
    await hana.ask('meeting-state:end')
    return (await platform.call('GET', `/api/webinar-viewer/demo/status?webinarId=${id}`)).body.status
  }
  // Sam's visit took place 30 minutes before the start, so the workshop is still to come for the
  // others.
  expect(await statusAfterMeeting()).toBe('waiting')
  const people = await platform.call('GET', `/api/entities/webinar-registration?folder_id=${id}`, { token })
  const statuses = people.body.map(({ firstName, status }: Record<string, unknown>) => [firstName, status])
  expect(Object.fromEntries(statuses), 'Sam is not there any more').toMatchObject({ sam: 'left' })
  // One minute after the start, the same steps count as the real meeting.
  await test.moveClock(31 * 60_000)
  expect(await statusAfterMeeting()).toBe('ended')
})

it('keeps the date of a weekly event for registered people until a host has waited for them', async () => {
  const { platform } = test
  // The series begins a week before this time, so `start` is its second date, 30 minutes from now.
  // The checks below are about this date alone.
  const start = Math.ceil(Date.now() / 1000) * 1000 + 30 * 60_000
  const body = {
    title: 'Office hours',
    session_type: 'meeting',
    room_id: 'demo',
    scheduled_start: new Date(start - 7 * 86_400_000).toISOString(),
    recurringEvent: true,
    frequency: 'weekly',
    require_registration: true,
  }
  const token = await platform.signIn()
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
  const moveTo = (minutes: number) => test.moveClock(start + minutes * 60_000 - Date.now())
  // The host enters at minute `from`, counted from the start, and goes after one minute. Four more
  // minutes pass before the schedule is read.
  const isStillAhead = async (from: number, leave: (host: TestPage) => unknown) => {
    await moveTo(from)
    const hana = await test.host({ join: { scheduledMeetingId: id } }).enter()
    await moveTo(from + 1)
    await leave(hana)
    for (const minutes of [2, 3, 4, 5]) await moveTo(from + minutes)
    // `nextStartOf` gives `start` as long as the date isn't used up. With `from` at 0 it is asked
    // five minutes after the start and must still give this date, not the one a week later.
    return nextStartOf(sessionsIn(platform).need(id), start + (from + 5) * 60_000) === start
  }
  expect(await isStillAhead(-20, (hana) => hana.ask('meeting-state:leave')), 'tried out').toBe(true)
  // The connection breaks, which isn't the same as leaving: the host may come back, so the date is
  // kept.
  expect(await isStillAhead(0, (hana) => hana.cut()), 'the computer starts anew').toBe(true)
  // This time the host waited from minute 12 to 13 and then left by choice. The date is over, and
  // at minute 17 the series has moved on.
  expect(await isStillAhead(12, (hana) => hana.ask('meeting-state:leave')), 'nobody came').toBe(false)
})

describe('a personal link', () => {
  const SEAT_IN_USE = { status: 403, body: { code: 'REGISTRATION_SEAT_IN_USE' } }

  it('lets in the last person who came with it, however many ask before anybody has joined', async () => {
    await openEvent()
    const pages = ['Fred', 'Fay', 'Rita'].map((name) => onLinkOf('rita', name))
    // Asking at the door takes no seat, so all three are let through. Each later answer replaces
    // the grant before it.
    for (const page of pages) expect((await page.askDoor()).status).toBe(200)
    const ends = []
    for (const page of pages) ends.push(await (await page.connect()).join())
    // Only the last who asked, Rita, still has a valid grant. The other two learn on joining that
    // the door has changed.
    expect(ends).toEqual(['door_changed', 'door_changed', 'in'])
  })

  it('is one seat: a friend cannot use it beside its owner, or come back with it after a ban', async () => {
    const hana = await openEvent()
    const rita = await onLinkOf('rita').enter()
    const friend = onLinkOf('rita', 'Fred')
    expect(await friend.askDoor()).toMatchObject(SEAT_IN_USE)
    // A short loss of the connection doesn't free the seat.
    rita.close()
    expect(await friend.askDoor()).toMatchObject(SEAT_IN_USE)
    await hana.ask('meeting-state:ban', { participantId: rita.participantId })
    // This is a new page with the same link and device, so the ban doesn't end with the page that
    // was banned.
    expect((await onLinkOf('rita').askDoor()).body.code).toBe('PARTICIPANT_BANNED')
  })

  it('moves to the device that its owner chooses, and never back by itself', async () => {
    await openEvent()
    const laptop = await onLinkOf('rita', 'laptop').enter()
    // The switch has to name the device that is to get the seat, here the phone's own, as
    // `visitor` builds it.
    const phone = await onLinkOf('rita', 'phone', { registrationSwitch: 'device of phone' }).enter()
    expect(await laptop.next('meeting-state:force-disconnect')).toMatchObject({
      reason: 'joined-from-another-device',
      targetParticipantId: laptop.participantId,
    })
    // The laptop's grant is still valid, but the phone has the seat.
    await laptop.connect()
    expect(await laptop.join()).toBe('door_changed')
    expect(await laptop.askDoor()).toMatchObject(SEAT_IN_USE)

    const registrationSwitchBack = 'press-1'
    expect(await laptop.askDoor({ registrationSwitchBack })).toMatchObject({ status: 200 })
    expect(await laptop.join()).toBe('in')
    // The phone's address still contains "switch", but this only works once.
    expect(await phone.askDoor()).toMatchObject(SEAT_IN_USE)
    // The switch in the phone's address was used up by its first entry. A fresh entry makes it
    // count once more, and the seat leaves the laptop.
    expect(await phone.askDoor({ freshRoomEntry: true })).toMatchObject({ status: 200 })
    expect(await phone.join()).toBe('in')
    // `press-1` has already moved the seat once, so the same value can't do it again. Two devices
    // would otherwise keep taking the seat from each other.
    expect(await laptop.askDoor({ registrationSwitchBack })).toMatchObject(SEAT_IN_USE)
  })

  it("stays on the owner's present device when an earlier one wakes up", async () => {
    await openEvent()
    const phone = await onLinkOf('rita', 'phone', { registrationSwitch: 'device of phone' }).enter()
    phone.close()
    // After a minute without a connection the seat is free, unlike after the short loss in the
    // test with the ban. So the laptop gets in without a switch.
    await test.moveClock(60_000)
    await onLinkOf('rita', 'laptop').enter()
    // The phone still carries its switch, but that was used on its first entry.
    expect(await phone.askDoor()).toMatchObject(SEAT_IN_USE)
  })

  it('is free again once its owner has left', async () => {
    await openEvent()
    const rita = await onLinkOf('rita').enter()
    // Leaving on purpose frees the seat at once: the tablet enters without a switch and without
    // the clock being moved.
    rita.tell('meeting-state:leave', { leftOnPurpose: true })
    await rita.all('')
    await onLinkOf('rita', 'tablet').enter()
  })
})

it('leads back to a meeting that its host has ended and begun again, until its time is up', async () => {
  const hour = 3_600_000
  const [scheduledStart, scheduledEnd] = [0, hour].map((ms) => new Date(Date.now() + ms).toISOString())
  const times = { scheduledStart, scheduledEnd }
  // Changes the stored event directly into a meeting in another room that runs from now for an
  // hour. Pages made after this need `room: 'demo'` instead of the default room.
  sessionsIn(test.platform).update(webinarId, { sessionType: 'meeting', roomId: 'demo', ...times })
  const hasEnded = async () => {
    const path = `/api/auth/registration-by-token/demo/${links.get('rita')}?webinarId=${webinarId}`
    return (await test.platform.call('GET', path)).body.meeting.meetingEnded
  }
  const hana = await test.host({ join: { scheduledMeetingId: webinarId } }).enter()
  await onLinkOf('rita', 'rita', {}, { room: 'demo' }).enter()
  await hana.ask('meeting-state:end')
  expect(await hasEnded()).toBe(true)

  // The console can't start a finished event again, so she opens the room without it.
  const again = await test.host().enter()
  // The reopened room has no event, yet the link leads back to it, because the host is there alone
  // and the planned hour isn't over.
  expect(await hasEnded()).toBe(false)
  const client = await test.page('Cem').enter()
  expect(await hasEnded(), 'she sees somebody else').toBe(true)
  await client.ask('meeting-state:leave', { leftOnPurpose: true })
  // The host may now expect somebody else, so Rita can't enter without being admitted.
  for (const [control, code] of [
    ['meetingLocked', 'MEETING_LOCKED'],
    ['waitingRoomEnabled', 'WAITING_ROOM_REQUIRED'],
  ] as const) {
    await again.ask('meeting-state:host-controls-update', { controls: { [control]: true } })
    expect((await onLinkOf('rita', 'rita', { webinarId }, { room: 'demo' }).askDoor()).body.code).toBe(code)
    // Each control is switched off before the next is tried, so that each code comes from its own
    // control.
    await again.ask('meeting-state:host-controls-update', { controls: { [control]: false } })
  }
  // Rita passes `webinarId`, since the room itself no longer says which event she is coming for.
  await onLinkOf('rita', 'rita', { webinarId }, { room: 'demo' }).enter()
  expect(await hasEnded(), 'for others, too').toBe(false)
  await test.moveClock(hour)
  // The planned end has passed, so the link reports the meeting as ended, although nobody has
  // closed the room.
  expect(await hasEnded()).toBe(true)
})
