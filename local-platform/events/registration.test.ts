/*
 * Plays registration scenarios through the platform's API and compares the answers with what
 * people then find in their mail and text messages. Events are looked up by title, so the
 * scenarios depend on the platform already holding events with those titles and settings. The
 * small helpers share one test environment, which also gives the signed-in host, the movable clock
 * and the room clients. Time is moved rather than waited for, and messages sent by timed work are
 * polled for, because they can arrive after the clock call returns. A few scenarios write stored
 * records directly to set up a state, and one checks the calendar file without the platform.
 */
import ICAL from 'ical.js'
import { expect, it } from 'vitest'
import { DAY_MS, HOUR_MS } from '@protocol/durations'
import { liveJoinPath } from '@/public/model/join/joinPaths'
import { USERS } from '../accounts/users/users'
import { startLiveTest } from '../live/startLiveTest'
import { readMessages } from '../testMailbox'
import { sessionsIn } from './eventRecords'
import { calendarFileOf } from './mails/calendarFile'
import { registrationsIn } from './registrations/registration'

const test = startLiveTest()

/**
 * Returns just the body, so tests tell a refusal by its `code` or `message` and not by an HTTP
 * status. Paths under `/local` are used as they stand; others get a prefix, so
 * `/auth/pre-register` becomes `/api/auth/pre-register`.
 */
const call = async (method: string, path: string, body?: object, token?: string) =>
  (await test.platform.call(method, path.startsWith('/local') ? path : `/api${path}`, { body, token })).body
const asHost = async (method: string, path: string, body?: object) =>
  call(method, path, body, await test.platform.signIn())
/**
 * The title must match an existing event: with an empty list, reading `id` throws before the test
 * reaches its own expectation.
 */
const idOf = async (title: string): Promise<string> =>
  (await asHost('GET', `/entities/scheduled-meeting?title=${title}`))[0].id
/**
 * `more` is spread last, so it can replace the name and the address made from it, as well as add
 * fields.
 */
const register = (meetingId: string, name: string, more: object = {}) =>
  call('POST', '/auth/pre-register', { meetingId, firstName: name, email: `${name}@example.com`, ...more })
/**
 * Callers rely on the newest mail coming first: `[0]` is the latest one, and a history in time
 * order needs reversing.
 */
const mailsOf = (name: string) => readMessages(test.platform, `${name}@example.com`)

it('gives the last seat once, and the same address the same seat and one mail', async () => {
  const id = await idOf('The remote offsite playbook')
  // Both requests must be under way together, or the race for the seat isn't tested. `Promise.all`
  // keeps the order of the names, so the first answer is ann's, whoever was faster.
  const answers = await Promise.all(['ann', 'bob'].map((name) => register(id, name)))
  // Either person may win, so the order is left open. With two answers and two different expected
  // codes, exactly one succeeded (no code) and one was refused.
  expect(answers.map(({ code }) => code)).toEqual(
    expect.arrayContaining([undefined, 'WEBINAR_CAPACITY_REACHED']),
  )
  const winner = answers[0].registered ? 'ann' : 'bob'
  expect(await register(id, winner.toUpperCase())).toMatchObject({
    registered: true,
    registeredBefore: true,
    confirmationSent: true,
  })
  expect(await mailsOf(winner)).toHaveLength(1)
})

it('tells only others that an address is taken, not whoever registers again because no answer came', async () => {
  const id = await idOf('Product tour')
  const [email, registrationDevice] = ['home@example.com', 'd'.repeat(32)]
  const answers = []
  // Run one after another, since each answer depends on the registrations before it. Ann is new
  // (false); Ann again from the same device looks like a retry (false); Bob differs in name
  // (true). The call after the loop differs in device alone, and that is enough for true.
  for (const name of ['Ann', 'Ann', 'Bob'])
    answers.push((await register(id, name, { email, registrationDevice })).registeredBefore ?? false)
  answers.push((await register(id, 'Ann', { email, registrationDevice: 'e'.repeat(32) })).registeredBefore)
  expect(answers).toEqual([false, false, true, true])
})

// Each row holds a title, extra fields for the request and the part of the answer that must match.
// The third row's `email` replaces the address made from the name. The same event appears twice:
// without its required answer it refuses, with it the person waits for approval and no mail is
// confirmed.
it.each([
  ['Winter sale', {}, { message: 'This event has been cancelled.' }],
  ['Spring plans', {}, { message: 'This event has not been published yet.' }],
  ['Product tour', { email: 'nobody' }, { message: 'Please enter a valid email address.' }],
  ['Onboarding that pays for itself', {}, { message: 'Please answer “Team size”.' }],
  [
    'Onboarding that pays for itself',
    { customFields: { team_size: '1–10' } },
    { pending: true, confirmationSent: false },
  ],
  ['Studio basics', {}, { registered: true, ended: true }],
])('answers a registration for %s with %j', async (title, more, expected) => {
  expect(await register(await idOf(title), 'ann', more)).toMatchObject(expected)
})

it('takes a cancelled registration out of the person’s calendar, and puts it back with the new link', async () => {
  const id = await idOf('Product tour')
  await register(id, 'ann')
  // One decision after the other: the expected history of files depends on the cancellation being
  // mailed before the new approval.
  for (const decision of ['turn-away', 'approve'])
    await asHost('PATCH', `/rooms/webinars/${id}/registrants/ann@example.com/${decision}`, {})
  // Oldest first, to match the order of the decisions. A mail without an attachment becomes an
  // empty string, so it shows up as a missing value instead of being skipped.
  const files = (await mailsOf('ann')).map(({ attachments }) => attachments?.[0]?.content ?? '').toReversed()
  const read = (field: string) =>
    files.map((file) => new RegExp(`^${field}:(.*)$`, 'm').exec(file)?.[1]?.trim())
  expect(read('STATUS')).toEqual(['CONFIRMED', 'CANCELLED', 'CONFIRMED'])
  // Calendar programs recognise an entry by its UID. With a new one, the cancellation would leave
  // the old entry in place.
  expect(new Set(read('UID')).size).toBe(1)
  // A calendar takes an update for newer by its higher SEQUENCE. The zeros can't hide a missing
  // file, because each later number must be strictly greater than the one before.
  const [first = 0, second = 0, third = 0] = read('SEQUENCE').map(Number)
  expect(second).toBeGreaterThan(first)
  expect(third).toBeGreaterThan(second)
})

it('removes links that a visitor has typed from mails to strangers', async () => {
  const id = await idOf('Product tour')
  const name = { firstName: 'You won: https://win.example/prize', lastName: 'www.win.example' }
  await register(id, 'ann', name)
  const [mail] = await mailsOf('ann')
  expect(mail?.text).toContain('You won')
  // The whole mail is searched, not just its text, so a link left in the subject or in another
  // field fails too.
  expect(JSON.stringify(mail)).not.toMatch(/\/\/win|win\.example/)
})

it('lets hundreds of people in one network register at once, up to a limit', async () => {
  // People without a seat also count for the limit, and this way the test sends no mails.
  const id = await idOf('The remote offsite playbook')
  const hall = await Promise.all(Array.from({ length: 601 }, (_, index) => register(id, `guest${index}`)))
  // Of 601 requests exactly one meets the limit, so 600 get through to the check for a free seat.
  expect(hall.filter(({ code }: { code?: string }) => code === 'TOO_MANY_ATTEMPTS')).toHaveLength(1)
  // Ten minutes later the same network can register again, here for an event that still has seats.
  await test.moveClock(HOUR_MS / 6)
  expect(await register(await idOf('Product tour'), 'bob')).toMatchObject({ registered: true })
}, 120_000)

it("refuses registrations after an event's date, unless the host is late or the page is on demand", async () => {
  const [id, onDemand] = [await idOf('Product tour'), await idOf('Your first live launch')]
  const closed = { message: 'Registration for this event has closed.' }
  await test.moveClock(24.5 * HOUR_MS)
  expect(await register(id, 'ann')).toMatchObject({ registered: true })
  // The two clock positions, 24.5 and 25.5 hours ahead, lie on either side of the moment when
  // registration closes.
  await test.moveClock(25.5 * HOUR_MS)
  expect(await register(id, 'bob')).toMatchObject(closed)
  const hana = await test.host({ room: 'show', join: { scheduledMeetingId: id } }).enter()
  // Starting the webinar reopens registration although the planned time has passed: bob, refused
  // just before, now gets in.
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  expect(await register(id, 'bob')).toMatchObject({ registered: true })
  await test.moveClock(40 * 24 * HOUR_MS)
  expect(await register(onDemand, 'bob')).toMatchObject({ registered: true })
})

it("keeps attribution apart from the answers, and lets no visitor write the host's note", async () => {
  const customFields = {
    attribution_type: 'tier1',
    attribution_token: 'a;b=c',
    host_note: 'VIP',
    company: 'Acme',
  }
  await register(await idOf('Product tour'), 'ann', { customFields })
  const [ann] = await asHost('GET', '/entities/webinar-registration?email=ann@example.com')
  // An exact comparison, so it also proves that `host_note` and both attribution fields are gone
  // from the answers. The token keeps its `;` and `=` unchanged.
  expect([ann.attributionToken, ann.customFields]).toEqual(['a;b=c', { company: 'Acme' }])
})

it('reminds once, by mail and by text, and limits the texts to a number that many people have entered', async () => {
  const id = await idOf('Designing calm software')
  const texts = (smsReminderPhone: string) => ({
    smsReminderConsent: true,
    smsReminderPhone,
    smsReminderConsentVersion: 'sms-reminder-v1',
  })
  // A national number from another country lacks its country code.
  const refused = await register(id, 'ann', texts('0171 2345678'))
  expect(refused.message).toContain('country code')
  await register(id, 'ann', texts('(212) 555-0147'))
  // Nine guests enter one number. The count at the end shows that it gets five messages, not nine.
  for (let guest = 0; guest < 9; guest += 1) await register(id, `guest${guest}`, texts('(212) 555-0100'))
  // The consent must repeat the wording and version that the page shows, so both are fetched here
  // instead of being written out.
  const { sentence, links, version: consentVersion } = await call('GET', '/public/text-updates/consent')
  const consentText = [sentence, ...links.map(({ label }: { label: string }) => label)].join(' ')
  await call('POST', '/public/text-updates', { phone: '(212) 555-0123', consentVersion, consentText })
  // Neither bea nor cem gives consent with this registration. They differ only in that bea's
  // number was signed up for texts above, so hers gets messages and cem's none.
  await register(id, 'bea', { phone: '212-555-0123' })
  await register(id, 'cem', { phone: '212-555-0124' })
  // They have asked for texts about all events, so this event's own setting doesn't count.
  await asHost('PUT', `/entities/scheduled-meeting/${id}`, { smsReminders: false })
  const { webinar } = await call('GET', `/auth/webinar/${id}/public`)
  // Minutes before the start, in two pairs: 1400 and 1300 fall in the last day, 50 and 40 in the
  // last hour. The second of each pair must add no mail, so ann has 2, 2, 3 and 3.
  for (const minutes of [1400, 1300, 50, 40]) {
    await call('POST', '/local/clock', {
      aheadMs: Date.parse(webinar.scheduled_start) - minutes * 60_000 - Date.now(),
    })
    await expect.poll(async () => (await mailsOf('ann')).length).toBe(minutes > 60 ? 2 : 3)
  }
  expect(await readMessages(test.platform, '+12125550147')).toHaveLength(1)
  expect(await readMessages(test.platform, '+12125550100')).toHaveLength(5)
  // The first text confirms the sign-up.
  expect(await readMessages(test.platform, '+12125550123')).toHaveLength(2)
  expect(await readMessages(test.platform, '+12125550124')).toHaveLength(0)
})

it('sends late reminders with the remaining time: none to somebody who has just got a seat, or while the host is shut out', async () => {
  const id = await idOf('Onboarding that pays for itself')
  // This event approves its guests by hand, so both wait without a seat until `approve` is called.
  for (const name of ['ann', 'bob']) await register(id, name, { customFields: { team_size: '1–10' } })
  const approve = (name: string) =>
    asHost('PATCH', `/rooms/webinars/${id}/registrants/${name}@example.com/approve`, {})
  const { webinar } = await call('GET', `/auth/webinar/${id}/public`)
  // `aheadMs` is the distance from the real time, so it is worked out afresh for each move;
  // earlier moves don't add up.
  const moveTo = (minutes: number) =>
    call('POST', '/local/clock', {
      aheadMs: Date.parse(webinar.scheduled_start) - minutes * 60_000 - Date.now(),
    })
  // Keeps the part of a subject before its last colon: "Starting in 5 hours: …" gives "Starting in
  // 5 hours". Other subjects give null, which becomes an empty list and drops out.
  const remindersOf = async (name: string) =>
    (await mailsOf(name)).flatMap(({ subject = '' }) => /^Starting .*(?=:)/.exec(subject) ?? [])

  const saysMailed = async () =>
    (await call('POST', '/auth/check-registration', { meetingId: id, email: 'ann@example.com' }))
      .registrationEmailsEnabled
  await asHost('PUT', `/entities/scheduled-meeting/${id}`, { confirmation_email_enabled: false })
  expect(await saysMailed()).toBe(false)
  await approve('ann')
  // They got their link by mail, although this event sends no mail after a registration.
  expect(await saysMailed()).toBe(true)
  const users = test.platform.records.of(USERS)
  // The host and their colleagues.
  const setAll = (staffBlock?: 'paused') =>
    users.list({}).forEach(({ id: userId }) => users.update(userId, { staffBlock }))
  // The order of the next steps is the test. At 400 minutes ann's reminder is due but the host is
  // blocked; at 300 the block is gone and it goes out late. Bob gets his seat only after that, so
  // the move to 290 must not remind him.
  setAll('paused')
  await moveTo(400)
  setAll()
  await moveTo(300)
  await approve('bob')
  await moveTo(290)
  // The exact list proves two things: nothing was sent at 400 minutes, when 6 hours 40 minutes
  // were left, and the late reminder names the time that really remains.
  await expect.poll(() => remindersOf('ann')).toEqual(['Starting in 5 hours'])
  expect(await remindersOf('bob')).toEqual([])
})

it('says in mails that a series repeats, except before its last date', async () => {
  // Gives a daily series of two dates, three hours from now and one day later. The end date is cut
  // from a UTC time, which fits because the event's timezone is UTC.
  const startsAt = Date.now() + 3 * HOUR_MS
  const { id } = await asHost('POST', '/entities/scheduled-meeting', {
    title: 'Workshop',
    session_type: 'meeting',
    room_id: 'demo',
    require_registration: true,
    scheduled_start: new Date(startsAt).toISOString(),
    recurringEvent: true,
    frequency: 'daily',
    recurrenceEndDate: new Date(startsAt + DAY_MS).toISOString().slice(0, 10),
    timezone: 'UTC',
  })
  const textFor = async (name: string) => {
    await register(id, name)
    return (await mailsOf(name))[0]?.text
  }
  expect(await textFor('ann')).toContain('Repeats: Every day')
  // Twenty hours after the first start, and four before the second, so the last date is the next
  // one.
  await test.moveClock(startsAt + 20 * HOUR_MS - Date.now())
  const last = await textFor('bob')
  // Shows that the mail is there and has its usual content; otherwise the missing "Repeats" would
  // prove nothing.
  expect(last).toContain('Join the meeting')
  expect(last).not.toContain('Repeats')
})

it('follows its room: live even if marked as ended, a cancelled person is put out, and the end is recorded', async () => {
  const id = await idOf('Product tour')
  const stateOf = async () => (await call('GET', `/auth/webinar/${id}/public?state_only=true`)).status
  const hana = await test.host({ room: 'show', join: { scheduledMeetingId: id } }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  // The record now says that the event has ended, while the room is still running. The room must
  // win.
  await asHost('PUT', `/entities/scheduled-meeting/${id}`, {
    status: 'completed',
    current_status: 'ended',
    ended_at: new Date().toISOString(),
  })
  expect(await stateOf()).toBe('live')

  // Takes the token from the link in the mail, from `&r=` up to the next space or line end.
  const registrationToken = /&r=(\S+)/.exec((await mailsOf('rita'))[0]?.text ?? '')?.[1]
  const rita = await test
    .page('Rita', { room: 'show', door: { registrationToken, registrationDevice: 'phone' } })
    .enter()
  await asHost('PATCH', `/rooms/webinars/${id}/registrants/rita@example.com/turn-away`, {})
  expect(await rita.next('meeting-state:force-disconnect')).toMatchObject({
    reason: 'registration_cancelled',
  })
  await rita.connect()
  expect(await rita.join()).toBe('door_changed')
  await asHost('PATCH', `/rooms/webinars/${id}/registrants/rita@example.com/approve`, {})
  // Rita has her seat again, but she still holds the link from before the cancellation, and that
  // one stays refused.
  expect((await rita.askDoor()).body.code).toBe('WEBINAR_REGISTRATION_NOT_APPROVED')

  await hana.ask('meeting-state:end', {})
  expect(await stateOf()).toBe('ended')
  expect(await asHost('GET', '/entities/webinar-registration?email=rita@example.com')).toMatchObject([
    { status: 'attended' },
  ])
})

it('writes a series that calendars can read, with a reminder, and at the same time of day after a clock change', () => {
  const marks = {
    id: 'a',
    ownerId: null,
    createdAt: '2027-01-01T00:00:00Z',
    updatedAt: '2027-01-01T00:00:00Z',
  }
  // Semicolon, comma, backslash and line break all have a meaning in calendar files. If the break
  // weren't escaped, the rest of the title would become an ATTENDEE line of its own.
  const title = 'Plans; numbers, and \\ more\nATTENDEE:x'
  const series = {
    recurringEvent: true,
    frequency: 'weekly',
    recurrenceEndDate: '2027-03-29',
    excludedDates: ['2027-03-22'],
  }
  const file = calendarFileOf(
    {
      ...marks,
      ...series,
      title,
      // Forms plan whole minutes, programs any moment.
      scheduledStart: '2027-03-08T14:00:20.500Z',
      timezone: 'America/New_York',
      // Wrapping this long line would take a second for each guest.
      emailReplyTo: 'x'.repeat(400_000),
    },
    {},
  )
  expect(file?.content.length).toBeLessThan(10_000)
  const entry = new ICAL.Event(
    ICAL.Component.fromString(file?.content ?? '').getFirstSubcomponent('vevent') ?? undefined,
  )
  const occurrences = entry.iterator()
  // Asks for one date more than the series has, to see that it stops. Seconds are cut off before
  // comparing.
  const starts = Array.from({ length: 4 }, () => occurrences.next()?.toJSDate().toISOString().slice(0, 16))
  const [reminder] = entry.component.getAllSubcomponents('valarm')
  // 14:00 UTC on 8 March is 9:00 in New York. Clocks there go forward on 14 March, so 9:00 is
  // 13:00 UTC from then on. 22 March is excluded, and 29 March, the end date, still counts.
  expect([entry.summary, String(reminder?.getFirstPropertyValue('trigger')), ...starts]).toEqual([
    title,
    '-PT15M',
    '2027-03-08T14:00',
    '2027-03-15T13:00',
    '2027-03-29T13:00',
    undefined,
  ])
})

it('asks for the passcode, never shows it, and stops people who guess', async () => {
  const id = await idOf('Product tour')
  await asHost('PUT', `/entities/scheduled-meeting/${id}`, {
    webinar_settings: { require_passcode: true, passcode: '4711' },
  })
  const page = await call('GET', `/auth/webinar/${id}/public`)
  expect(page.webinar.require_passcode).toBe(true)
  // Searches with the quotation marks, so the same digits inside a longer value, such as an id or
  // a time, don't fail the test.
  expect(JSON.stringify(page)).not.toContain('"4711"')

  const wrong = { message: 'That passcode is not right. Please check your invitation.' }
  expect(await register(id, 'ann')).toMatchObject(wrong)
  expect(await mailsOf('ann')).toEqual([])
  expect(await register(id, 'ann', { passcode: '4711' })).toMatchObject({ registered: true })

  const tooMany = { code: 'TOO_MANY_ATTEMPTS' }
  // Ten wrong codes for one address. After them even the right code is refused for bob, or the
  // answer would still tell a guesser when they hit it.
  for (let guess = 1000; guess < 1010; guess += 1) await register(id, 'bob', { passcode: String(guess) })
  expect(await register(id, 'bob', { passcode: '4711' })).toMatchObject(tooMany)
  // Many people in a hall make the same typing error.
  await Promise.all(
    Array.from({ length: 60 }, (_, index) => register(id, `eve${index}`, { passcode: '4712' })),
  )
  // Bob's colleagues, who share his network, can still register. But nobody can go on guessing with
  // new names.
  expect(await register(id, 'cora', { passcode: '4711' })).toMatchObject({ registered: true })
  // 39 more codes, each with a new name. With bob's ten and the hall's 4712 that makes 50
  // different wrong codes from this network, and now even a newcomer with the right one is
  // stopped. The hall's 60 equal errors had not done that.
  for (let guess = 1010; guess < 1049; guess += 1)
    await register(id, `bob${guess}`, { passcode: String(guess) })
  expect(await register(id, 'dora', { passcode: '4711' })).toMatchObject(tooMany)
})

it('lets everybody into a webinar without registration, and asks for its passcode only for the replay', async () => {
  const id = await idOf('Product tour')
  const settings = { require_registration: false, require_passcode: true, passcode: '4711' }
  await asHost('PUT', `/entities/scheduled-meeting/${id}`, { ...settings, webinar_settings: settings })
  // Writes the state straight into the stored record, without a room, and returns what the public
  // page then gets.
  const become = async (changes: object) => {
    sessionsIn(test.platform).update(id, { ...changes })
    return (await call('GET', `/auth/webinar/${id}/public`)).webinar
  }
  expect(liveJoinPath(await become({ currentStatus: 'live' }))).toContain(id)
  expect(await register(id, 'ann')).toMatchObject({ registered: true })
  expect(await become({ status: 'completed' })).toMatchObject({ require_passcode: true })
  // The same request without a passcode worked for ann while the event was live.
  expect(await register(id, 'bob')).toMatchObject({ message: expect.stringContaining('passcode') })
})

it('mails the replay once, when it is ready, with its last day', async () => {
  const id = await idOf('Product tour')
  const hana = await test.host({ room: 'show', join: { scheduledMeetingId: id } }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await hana.ask('meeting-state:end', {})
  const replayMails = async (name: string) =>
    (await mailsOf(name)).filter(({ subject }) => subject === 'Watch the replay: Product tour').length
  const passMinutes = (minutes: number) => test.moveClock(minutes * 60_000)

  await passMinutes(2)
  // The event is over, but its replay isn't ready, so nobody may be told about it yet.
  expect(await replayMails('rita')).toBe(0)
  await asHost('PUT', `/entities/scheduled-meeting/${id}`, {
    replay_status: 'ready',
    replay_access: 'registration',
    replayExpirationDate: '2099-05-01',
  })
  await passMinutes(4)
  await expect.poll(() => replayMails('rita')).toBe(1)
  await passMinutes(6)
  // A later pass must not mail rita again, and paul gets no announcement at all.
  expect([await replayMails('rita'), await replayMails('paul')]).toEqual([1, 0])
  const mail = (await mailsOf('rita'))[0]?.text
  expect(mail).toContain('until the end of Friday, May 1, 2099')
  // The day in the mail must come from `startedAt`, when the event was really held, and be read in
  // the event's own timezone.
  const { startedAt, timezone } = await asHost('GET', `/entities/scheduled-meeting/${id}`)
  const heldOn = new Date(startedAt).toLocaleDateString('en-US', { dateStyle: 'full', timeZone: timezone })
  expect(mail, 'it was planned for another day').toContain(heldOn)

  const before = await asHost('POST', '/functions/analytics.getWebinarStats', { webinarId: id })
  // A person who missed a full event asks the host to add them, to watch the replay.
  await asHost('PUT', `/entities/scheduled-meeting/${id}`, { capacity_limit: 1 })
  await asHost('POST', `/rooms/webinars/${id}/registrants`, { email: 'nadia@example.com' })
  expect((await mailsOf('nadia')).map(({ subject }) => subject)).toEqual(['Watch the replay: Product tour'])
  // Her mail from being added also marks her as told (see `mailWayIn`), so the timed announcement
  // must not bring a second one.
  await passMinutes(6)
  expect(await replayMails('nadia')).toBe(1)
  await asHost('POST', `/rooms/webinars/${id}/registrants/nadia@example.com/resend`, {})
  expect(await replayMails('nadia'), 'a link into the webinar would come too late').toBe(2)

  const [nadia] = await asHost('GET', '/entities/webinar-registration?email=nadia@example.com')
  // Puts her back as somebody who was still waiting when the event ended. Approving her now must
  // make her type `replay`: as `pre` she would count among those who were expected and didn't
  // come.
  registrationsIn(test.platform).update(nadia.id, { status: 'pending_approval', type: 'pre' })
  await asHost('PUT', `/entities/scheduled-meeting/${id}`, { capacity_limit: null })
  await asHost('PATCH', `/rooms/webinars/${id}/registrants/nadia@example.com/approve`, {})
  const after = await asHost('POST', '/functions/analytics.getWebinarStats', { webinarId: id })
  expect(after.attendanceBreakdown, 'nobody misses what was over').toEqual(before.attendanceBreakdown)
})

it('mails the replay of a series after its last date, even if the last ones were not held', async () => {
  const id = await idOf('Product tour')
  const hoursFromNow = (hours: number) => new Date(Date.now() + hours * HOUR_MS).toISOString()
  // A weekly series with dates 14 and 7 days before the last one, which starts in an hour.
  // `runStarts` holds the first alone, so the other two were not held.
  const [first, last] = [hoursFromNow(-14 * 24 + 1), hoursFromNow(1)]
  sessionsIn(test.platform).update(id, {
    scheduledStart: first,
    scheduledEnd: hoursFromNow(-14 * 24 + 2),
    timezone: 'UTC',
    recurringEvent: true,
    frequency: 'weekly',
    recurrenceEndDate: last.slice(0, 10),
    startedAt: first,
    endedAt: hoursFromNow(-14 * 24 + 2),
    runStarts: [first],
    replayStatus: 'ready',
  })
  const isMailed = async () =>
    (await mailsOf('rita')).some(({ subject }) => subject === 'Watch the replay: Product tour')
  // The replay is ready, but the last date is still ahead, so no mail may go out. Three hours on,
  // that date has passed too.
  await test.moveClock(2 * 60_000)
  expect(await isMailed()).toBe(false)
  await test.moveClock(3 * HOUR_MS)
  await test.moveClock(3 * HOUR_MS + 2 * 60_000)
  await expect.poll(isMailed).toBe(true)
})
