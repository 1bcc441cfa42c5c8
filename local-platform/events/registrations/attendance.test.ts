/*
 * Holds whole meetings on a running platform with a movable clock, then checks whom the
 * registrations, the statistics and the history of sessions count as attending. A typical path is
 * to plan an event, register people, take their personal token from the mail, let them enter with
 * it, and have the host end the meeting before any count is read. Time in the room comes from
 * moving the clock between entering and ending, so the order of these steps decides the expected
 * minutes. The tests share one platform, which is why a total over all events is compared with its
 * earlier value. The last tests get their steps from `planClass`.
 */
import { expect, it } from 'vitest'
import { HOUR_MS } from '@protocol/durations'
import { startLiveTest } from '../../live/startLiveTest'
import { readMessages } from '../../testMailbox'

const live = startLiveTest()

it('keeps the attendance of each meeting of a series apart', async () => {
  const { platform } = live
  // Signs in anew for each call, so no token is carried over when the clock jumps by weeks.
  const asHost = async (method: string, path: string, body?: object) =>
    (await platform.call(method, `/api${path}`, { token: await platform.signIn(), body })).body
  const startsAt = Date.now() + HOUR_MS
  const series = await asHost('POST', '/entities/scheduled-meeting', {
    title: 'Office hours',
    session_type: 'webinar',
    require_registration: true,
    status: 'scheduled',
    scheduled_start: new Date(startsAt).toISOString(),
    recurringEvent: true,
    frequency: 'weekly',
    co_host_emails: ['other@example.com'],
  })
  const register = (firstName: string) =>
    platform.call('POST', '/api/auth/pre-register', {
      body: { meetingId: series.id, firstName, email: `${firstName}@example.com` },
    })
  // The token stands in the link of the first listed mail. Without a mail or a link this gives
  // undefined instead of throwing, and the person would then come to the door without a token.
  const tokenOf = async (name: string) =>
    /&r=(\S+)/.exec((await readMessages(platform, `${name}@example.com`))[0]?.text ?? '')?.[1]
  // `moveClock` takes the distance from real time, not from its last position, so the real
  // `Date.now()` is subtracted from the wanted time. `goTo(1, 0.5)` leads to 168.5 hours after the
  // first planned start.
  const goTo = (week: number, hours = 0) =>
    live.moveClock(startsAt + (week * 7 * 24 + hours) * HOUR_MS - Date.now())

  // Reports reactions under the host's own account and gives back the HTTP status, so that a test
  // can tell a refused report from an accepted one.
  const react = async (reactionsGiven: number) => {
    const report = { token: await platform.signIn(), body: { eventId: series.id, reactionsGiven } }
    return (await platform.call('POST', '/api/functions/trackEngagement', report)).status
  }

  async function hold(week: number, guests: readonly string[], hours = 0) {
    await goTo(week, hours)
    const join = { scheduledMeetingId: series.id }
    // A colleague, and a co-host from outside. The first to come is never taken for a guest.
    for (const name of week === 0 ? ['ada', 'other'] : ['other', 'ada']) {
      const token = await platform.signIn(`${name}@example.com`)
      await live.page(name, { room: series.roomId, token, join }).enter()
    }
    const hana = await live.host({ room: series.roomId, token: await platform.signIn(), join }).enter()
    // A webinar counts as held from this update on. Without it, the time in the room would be a
    // rehearsal and nobody would be marked as attending or missing.
    await hana.ask('meeting-state:session-update', { webinarStarted: true })
    expect(await react(week + 1)).toBe(200)
    for (const name of guests) {
      const door = { registrationToken: await tokenOf(name), registrationDevice: name }
      await live.page(name, { room: series.roomId, door }).enter()
    }
    // Half an hour after the start that was asked for, which gives the 30 minutes in `came`. The
    // clock has to move before the host ends the meeting, or the guests would have stayed for no
    // time.
    await goTo(week, hours + 0.5)
    await hana.ask('meeting-state:end')
  }
  const attendance = async () =>
    Object.fromEntries(
      (await asHost('GET', `/entities/webinar-registration?folder_id=${series.id}`)).map(
        ({
          firstName,
          status,
          attendedLive,
          isNoShow,
          totalDurationSeconds = 0,
        }: Record<string, unknown>) => [
          firstName,
          [status, attendedLive === true, isNoShow, Math.round(Number(totalDurationSeconds) / 60)],
        ],
      ),
    )
  // In the order that `attendance` builds: status, attended live, missed it, minutes in the room.
  const came = ['attended', true, false, 30]
  const missed = ['no_show', false, true, 0]

  const countAll = async () =>
    (await asHost('POST', '/functions/analytics.getGlobalStats', { range: '12m' })).totalAttendees
  // Other events on the same platform may already have added to this total, so the end of the test
  // looks at the difference.
  const before = await countAll()

  for (const name of ['ann', 'bob']) await register(name)
  expect(await react(1), 'nobody is there yet').toBe(403)
  const join = { scheduledMeetingId: series.id }
  // The host opens and ends the room without starting the webinar. This rehearsal has to leave the
  // registrations untouched, and it becomes the oldest row of the history, without counts.
  const rehearsing = await live.host({ room: series.roomId, token: await platform.signIn(), join }).enter()
  await rehearsing.ask('meeting-state:end')
  // An approval is a status too. Ending the meeting has to replace it with "attended" or
  // "no_show", and the next meeting of the series begins undecided again.
  for (const { id } of await asHost('GET', `/entities/webinar-registration?folder_id=${series.id}`))
    await asHost('PUT', `/entities/webinar-registration/${id}`, { status: 'approved' })
  await hold(0, ['ann'])
  expect(await attendance()).toEqual({ ann: came, bob: missed })
  // The attendance of this meeting is stored apart when the next one opens, so a correction made
  // until then still goes into it. That's why the history below says "2 of 2" for a meeting that
  // Bob never entered.
  await asHost('PATCH', `/rooms/webinars/${series.id}/registrants/bob@example.com/attendance`, {
    attended: true,
  })
  // This week's meeting is over, but its planned time isn't.
  await register('cid')
  // Cid registers half an hour after the first start, when that meeting has ended. The mail has to
  // name the date a week later, not the one that has just been held.
  const nextDay = new Date(startsAt + 7 * 24 * HOUR_MS).toLocaleDateString('en-US', {
    dateStyle: 'full',
    timeZone: 'UTC',
  })
  expect((await readMessages(platform, 'cid@example.com'))[0]?.text).toContain(`When: ${nextDay}`)

  await hold(1, ['bob'])
  // Ann's 30 minutes of the first week are gone from her registration: it tells the latest meeting
  // alone, and what she did before is kept in a record of its own.
  expect(await attendance()).toEqual({ ann: missed, bob: came, cid: missed })
  // The room was interrupted and opened again, so this is still the second meeting.
  await hold(1, ['cid'], 1)
  // The second run begins at hour 1 and the first ended at hour 0.5. A break of half an hour is
  // shorter than the six hours that separate two meetings, so Bob keeps his attendance and Cid's
  // is added.
  expect(await attendance()).toEqual({ ann: missed, bob: came, cid: came })

  await hold(2, ['ann', 'bob'])
  // A report may still arrive after the host has ended the meeting, unlike the one before anybody
  // had come, which got a 403. The total of 1,003 below shows that a million isn't taken over as
  // reported.
  expect(await react(1_000_000), 'a last report').toBe(200)
  expect(await attendance()).toEqual({ ann: came, bob: came, cid: missed })
  // Ann is invited to the team now. To this series she has come as a guest.
  const place = { email: 'ann@example.com', role: 'cohost', roomIds: [series.roomId] }
  // Joining the team later must not change the past: Ann still is one of the two attendees below.
  expect((await asHost('POST', '/team/members', place)).success).toBe(true)
  expect(
    await asHost('POST', '/functions/analytics.getWebinarStats', { webinarId: series.id }),
  ).toMatchObject({
    totalAttendees: 2,
    avgWatchMin: 30,
    totalReactions: 1_003,
    attendanceBreakdown: { attended: 2, no_show: 1 },
  })
  // The four runs let in 1, 1, 1 and 2 guests, which makes 5. Bob's attendance that the host
  // entered by hand isn't part of this sum.
  expect(await countAll()).toBe(before + 5)
  const { data } = await asHost('GET', '/rooms/get-saved-session?search=Office')
  // Newest first: the third meeting, the two runs of the second, the first, and the rehearsal.
  // Both runs of the second show the same "2 of 3", since they belong to one meeting. The first
  // has two registrants because Cid came later.
  expect(
    data.map((one: Record<string, unknown>) => `${one.attendedCount} of ${one.registrantCount}`),
    'nobody has attended the rehearsal',
  ).toEqual(['2 of 3', '2 of 3', '2 of 3', '2 of 2', 'undefined of undefined'])
})

it('counts guests of a planned meeting who took part without a registration', async () => {
  const { platform } = live
  const token = await platform.signIn()
  const plan = { title: 'Auction', session_type: 'meeting', room_id: 'demo' }
  const body = { ...plan, scheduled_start: new Date().toISOString() }
  const event = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
  const join = { scheduledMeetingId: event.id }
  const hana = await live.host({ token, join }).enter()
  const gus = await live.page('Gus').enter()
  await live.page('Eve').enter()
  // The host reacts as well but isn't audience. Of the two guests, Gus took part and Eve didn't,
  // hence 50 percent.
  for (const one of [hana, gus]) await one.ask('meeting-state:reaction', { reaction: '🎉' })
  await hana.ask('meeting-state:end')
  const asked = { token, body: { webinarId: event.id } }
  expect((await platform.call('POST', '/api/functions/analytics.getWebinarStats', asked)).body).toMatchObject(
    { totalAttendees: 2, engagementRate: 50 },
  )
})

it('counts the part of the audience that took part: each person once, and nobody of the team', async () => {
  const { platform } = live
  const emails = ['host@example.com', 'other@example.com', 'dorian@example.com']
  const [host, other, dorian] = await Promise.all(emails.map((email) => platform.signIn(email)))
  const plan = { title: 'Clinic', session_type: 'meeting', require_registration: true }
  const body = { ...plan, scheduled_start: new Date(Date.now() + HOUR_MS).toISOString() }
  const event = (await platform.call('POST', '/api/entities/scheduled-meeting', { token: host, body })).body
  const enter = async (name: string, token?: string) => {
    const email = `${name}@example.com`
    const person = { meetingId: event.id, firstName: name, email }
    await platform.call('POST', '/api/auth/pre-register', { body: person })
    const registrationToken = /[?&]r=(\S+)/.exec((await readMessages(platform, email))[0]?.text ?? '')?.[1]
    const door = { registrationToken, registrationDevice: name }
    return live.page(name, { room: event.roomId, token, door }).enter()
  }
  const join = { scheduledMeetingId: event.id }
  const hana = await live.host({ room: event.roomId, token: host, join }).enter()
  await enter('gus')
  // This person reacts in the room and also reports a reaction below, yet may count once.
  await (await enter('other', other)).ask('meeting-state:reaction', { reaction: '🎉' })
  const speaker = { name: 'Dorian', email: 'dorian@example.com' }
  const invite = { token: host, body: speaker }
  const { link } = (await platform.call('POST', `/api/webinar-speakers/${event.id}`, invite)).body.speaker
  const door = { registrationToken: new URL(link).searchParams.get('r'), registrationDevice: 'dorian' }
  await live.page('Dorian', { room: event.roomId, token: dorian, door }).enter()
  // The host and the speaker report too, but belong to the team. That leaves Gus, who did nothing,
  // and `other`, who took part: one of two, or 50 percent.
  for (const token of [host, other, dorian]) {
    const report = { eventId: event.id, chatMessages: 1, reactionsGiven: 1 }
    await platform.call('POST', '/api/functions/trackEngagement', { token, body: report })
  }
  await hana.ask('meeting-state:end')
  const asked = { token: host, body: { webinarId: event.id } }
  expect((await platform.call('POST', '/api/functions/analytics.getWebinarStats', asked)).body).toMatchObject(
    {
      totalAttendees: 2,
      engagementRate: 50,
    },
  )
})

it('counts a co-host and a speaker as attending who have also registered, and come by other links', async () => {
  const { platform } = live
  const [host, other] = [await platform.signIn(), await platform.signIn('other@example.com')]
  const asHost = async (method: string, path: string, body?: object) =>
    (await platform.call(method, `/api${path}`, { token: host, body })).body
  const { id, roomId: room } = await asHost('POST', '/entities/scheduled-meeting', {
    title: 'Show',
    session_type: 'webinar',
    require_registration: true,
    scheduled_start: new Date(Date.now() + 5 * 60_000).toISOString(),
    co_host_emails: ['other@example.com'],
  })
  for (const firstName of ['sam', 'other', 'bob']) {
    const body = { meetingId: id, firstName, email: `${firstName}@example.com` }
    await platform.call('POST', '/api/auth/pre-register', { body })
  }
  // Sam now has two links, one as a registrant and one as a speaker. He enters with the speaker's,
  // and his registration still has to show that he came.
  const { speaker } = await asHost('POST', `/webinar-speakers/${id}`, {
    name: 'Sam',
    email: 'sam@example.com',
  })
  const registrationToken = new URL(speaker.link).searchParams.get('r')
  const join = { scheduledMeetingId: id }
  const hana = await live.host({ room, join }).enter()
  await live.page('Sam', { room, door: { registrationToken, registrationDevice: 'of Sam' } }).enter()
  const attendance = async () =>
    (await asHost('GET', `/rooms/webinars/${id}/registrants`)).registrants.map(
      ({ email, status }: Record<string, string>) => [email, status],
    )
  expect((await attendance()).at(-1), 'nobody attends the rehearsal').toEqual([
    'sam@example.com',
    'registered',
  ])
  // Sam has been in the room since the rehearsal and doesn't enter again. He attends because he is
  // there when the webinar starts.
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await live.page('Other', { room, join, token: other }).enter()
  await hana.ask('meeting-state:end')
  expect(await attendance()).toEqual([
    ['bob@example.com', 'no_show'],
    ['other@example.com', 'attended'],
    ['sam@example.com', 'attended'],
  ])
})

it.each(['the class is only tried out', 'the host has another call'])(
  'counts nobody as attending who was in the room before the meeting, while %s',
  async (earlier) => {
    const { platform } = live
    const token = await platform.signIn()
    const plan = { title: 'Class', session_type: 'meeting', room_id: 'demo', require_registration: true }
    const body = { ...plan, scheduled_start: new Date(Date.now() + 2 * HOUR_MS).toISOString() }
    const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
    for (const firstName of ['ann', 'bob', 'cid']) {
      const person = { meetingId: id, firstName, email: `${firstName}@example.com` }
      await platform.call('POST', '/api/auth/pre-register', { body: person })
    }
    // Both times are hours from real time, so the end is given as their sum: 2 and 0.5 move the
    // clock to 2.5 hours, 30 minutes after the host came.
    async function meet(names: readonly string[], afterHours: number, lengthInHours: number, join: object) {
      await live.moveClock(afterHours * HOUR_MS)
      const hana = await live.host({ join }).enter()
      for (const name of names) {
        const [mail] = await readMessages(platform, `${name}@example.com`)
        const registrationToken = /[?&]r=(\S+)/.exec(mail?.text ?? '')?.[1]
        await live.page(name, { door: { registrationToken, registrationDevice: name } }).enter()
      }
      await live.moveClock((afterHours + lengthInHours) * HOUR_MS)
      await hana.ask('meeting-state:end')
      const path = `/api/entities/webinar-registration?folder_id=${id}&sort=email`
      const { body: people } = await platform.call('GET', path, { token })
      return people.map(({ status, totalDurationSeconds = 0 }: Record<string, unknown>) => [
        status,
        Math.round(Number(totalDurationSeconds) / 60),
      ])
    }
    const join = { scheduledMeetingId: id }
    // With the event's id the host opens the planned class too early. Without it, the same room is
    // used for a call that has nothing to do with the class.
    const isTrial = earlier.startsWith('the class')
    expect(await meet(['ann', 'bob'], 0, 0.1, isTrial ? join : {})).toEqual([
      ['left', 6],
      ['left', 6],
      ['registered', 0],
    ])
    // What happened before the meeting is dropped: Bob has 30 minutes and not 36, and Ann, who had
    // been there for 6, has missed the class.
    expect(await meet(['bob', 'cid'], 2, 0.5, join)).toEqual([
      ['no_show', 0],
      ['attended', 30],
      ['attended', 30],
    ])
  },
)

/** A class for which these people have registered. It begins in an hour. */
async function planClass(names: readonly string[], plan: (firstDay: string) => object) {
  const { platform } = live
  const token = await platform.signIn()
  const call = async (method: string, path: string, body?: object) =>
    (await platform.call(method, `/api${path}`, { token, body })).body
  const startsAt = Date.now() + HOUR_MS
  // What `plan` returns is spread last, so it can add a recurrence or replace any of these fields.
  // It's given the day of the first meeting, as in "2030-01-31".
  const { id } = await call('POST', '/entities/scheduled-meeting', {
    title: 'Spanish',
    session_type: 'meeting',
    room_id: 'demo',
    require_registration: true,
    scheduled_start: new Date(startsAt).toISOString(),
    duration_minutes: 90,
    timezone: 'UTC',
    ...plan(new Date(startsAt).toISOString().slice(0, 10)),
  })
  const register = (firstName: string) =>
    call('POST', '/auth/pre-register', { meetingId: id, firstName, email: `${firstName}@example.com` })
  for (const name of names) await register(name)
  const registrations = () => call('GET', `/entities/webinar-registration?folder_id=${id}&sort=email`)
  const goTo = (days: number, hours: number) =>
    live.moveClock(startsAt + (days * 24 + hours) * HOUR_MS - Date.now())
  return {
    id,
    call,
    register,
    // Opens the room 6 minutes before the planned start and by default ends it 96 minutes after,
    // so a class of 90 minutes runs over by 6. The guests get in with the token from their mail
    // and must have registered before.
    async hold(days: number, guests: readonly string[], lengthInHours = 1.6) {
      await goTo(days, -0.1)
      const hana = await live.host({ join: { scheduledMeetingId: id } }).enter()
      for (const name of guests) {
        const [mail] = await readMessages(platform, `${name}@example.com`)
        const registrationToken = /[?&]r=(\S+)/.exec(mail?.text ?? '')?.[1]
        await live.page(name, { door: { registrationToken, registrationDevice: name } }).enter()
      }
      await goTo(days, lengthInHours)
      await hana.ask('meeting-state:end')
    },
    registrations,
    statuses: async () => (await registrations()).map(({ status }: Record<string, unknown>) => status),
    history: async () =>
      (await call('GET', '/rooms/get-saved-session?search=Spanish')).data.map(
        (one: Record<string, unknown>) => `${one.attendedCount} of ${one.registrantCount}`,
      ),
    stats: () => call('POST', '/functions/analytics.getWebinarStats', { webinarId: id }),
  }
}

const weekly = () => ({ recurringEvent: true, frequency: 'weekly' })

it('counts who was at a weekly class that ran over, also if they give up their seat afterwards', async () => {
  const { call, hold, registrations, statuses, history, stats } = await planClass(
    ['ann', 'bob', 'cid'],
    weekly,
  )
  await hold(0, ['ann', 'bob'])
  expect(await statuses()).toEqual(['attended', 'attended', 'no_show'])
  const [ann] = await registrations()
  // Ann gives up her seat after the class. She no longer has one, but her registration still says
  // that she didn't miss the meeting, so she is added to Bob and Cid: 3 registrants, 2 attended.
  await call('PUT', `/entities/webinar-registration/${ann.id}`, { status: 'cancelled' })
  expect(await stats()).toMatchObject({
    peakConcurrent: 2,
    conversionFunnel: { registered: 3, attendedLive: 2, joinedNotRegistered: 0 },
  })
  expect(await history()).toEqual(['2 of 3'])

  // When the second class opens, Ann's attendance is stored with the first and cleared, while her
  // cancellation stays. The new class therefore counts Bob and Cid, and the old one keeps its "2
  // of 3".
  await hold(7, ['bob'])
  expect(await statuses()).toEqual(['cancelled', 'attended', 'no_show'])
  expect(await history()).toEqual(['1 of 2', '2 of 3'])
})

it.each([
  ['tries out the next one', weekly, 1],
  ['is back after the last one', (day: string) => ({ ...weekly(), recurrenceEndDate: day }), 9],
  ['is back after the only one', () => ({}), 9],
])('still tells who was at a class when its host %s alone', async (_, plan, days) => {
  const { id, call, hold, statuses, history, stats } = await planClass(['ann', 'bob'], plan)
  await hold(0, ['ann'])
  const { status, startedAt, endedAt } = await call('GET', `/entities/scheduled-meeting/${id}`)
  // The host is alone for 12 minutes, from 6 before the planned time to 6 after. No class is held,
  // so the start is undone: the session gets back its earlier state, and the class before is the
  // latest again.
  await hold(days, [], 0.1)
  expect(await statuses()).toEqual(['attended', 'no_show'])
  expect(await call('GET', `/entities/scheduled-meeting/${id}`)).toMatchObject({ status, startedAt, endedAt })
  expect(await history()).toEqual(['undefined of undefined', '1 of 2'])
  expect(await stats()).toMatchObject({ attendanceBreakdown: { attended: 1, no_show: 1 } })
})

// The first run has no guests and counts as no class. Bob registers after Ann's class, so he is
// "registered" and not "no_show", and the show rate stays at 100.
it('says of nobody that they missed a class before they had registered', async () => {
  const { hold, register, history, stats } = await planClass([], weekly)
  await hold(0, [])
  await register('ann')
  await hold(7, ['ann'])
  await register('bob')
  expect(await stats()).toMatchObject({
    showRate: 100,
    attendanceBreakdown: { attended: 1, no_show: 0, registered: 1 },
  })
  // Bob had no attendance when Ann's class was stored, so it stays "1 of 1". For the last class
  // both had a seat and Bob alone came, which gives "1 of 2".
  await hold(14, ['bob'])
  expect(await history()).toEqual(['1 of 2', '1 of 1', 'undefined of undefined'])
})
