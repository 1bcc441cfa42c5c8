/*
 * Checks what becomes of a repeating event when its host changes, ends or leaves it around one of
 * its meetings. Most of the tests start from `holdFirstMeeting`, which leaves a webinar running
 * with Ann registered and the host in the room; two plan their own series, because they need a
 * start in the past or a room that is only being prepared. The host then acts through the API, and
 * the results are read from the answers and from Ann's mailbox. Mails are mostly polled for, as
 * they need not be there when a request returns.
 */
import { expect, it } from 'vitest'
import { DAY_MS, HOUR_MS } from '@protocol/durations'
import { startLiveTest } from '../../live/startLiveTest'
import { PASSWORD } from '../../startTestPlatform'
import { readMessages } from '../../testMailbox'

const live = startLiveTest()

const asHost = async (method: string, path: string, body?: object) =>
  (await live.platform.call(method, `/api${path}`, { token: await live.platform.signIn(), body })).body
/**
 * The newest mail comes first. Tests rely on this when they compare the whole list or read the
 * mail at index 0.
 */
const annsMails = async () =>
  (await readMessages(live.platform, 'ann@example.com')).map(({ subject = '' }) => subject)

/**
 * A time zone in which it is eight in the morning, so that two meetings fit into the day, whenever
 * the test runs.
 */
function morningZone(): string {
  // The offset stays between -12 and 11, for which zones exist. At 20:00 UTC, (8 - 20 + 36) % 24
  // is 0, so the result is -12, and 20 - 12 is eight. At 21:00 UTC it is 11, and 21 + 11 is eight
  // on the next day.
  const ahead = ((8 - new Date().getUTCHours() + 36) % 24) - 12
  // Names of this kind have their sign reversed: `Etc/GMT-8` is eight hours ahead of UTC.
  return `Etc/GMT${ahead > 0 ? '-' : '+'}${Math.abs(ahead)}`
}

/** A weekly webinar for which Ann has registered, with its host at the first meeting. */
async function holdFirstMeeting(timezone = 'UTC') {
  const startsAt = Date.now() + HOUR_MS
  const series = await asHost('POST', '/entities/scheduled-meeting', {
    title: 'Office hours',
    session_type: 'webinar',
    status: 'scheduled',
    scheduled_start: new Date(startsAt).toISOString(),
    recurringEvent: true,
    frequency: 'weekly',
    timezone,
  })
  // Ann registers before the clock moves, so she is already on the list when the meeting begins.
  await live.platform.call('POST', '/api/auth/pre-register', {
    body: { meetingId: series.id, firstName: 'Ann', email: 'ann@example.com' },
  })
  // The rest of the hour is worked out anew, because the requests above have used some of it.
  await live.moveClock(startsAt - Date.now())
  const join = { scheduledMeetingId: series.id }
  const hana = await live.host({ room: series.roomId, token: await live.platform.signIn(), join }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  // Cuts the day from a UTC timestamp, which fits the default time zone. The test that passes
  // another zone here doesn't use it.
  const dayIn = (weeks: number) => new Date(startsAt + weeks * 7 * DAY_MS).toISOString().slice(0, 10)
  return { id: series.id as string, hana, dayIn, startsAt }
}

it('continues a series after its first meeting: others can register for it, and learn when its host leaves', async () => {
  const { id, hana } = await holdFirstMeeting()
  await hana.ask('meeting-state:end')

  const { webinars } = await asHost('GET', '/inbound-webhooks')
  expect(webinars.map((webinar: { id: string }) => webinar.id)).toContain(id)

  const gone = await asHost('POST', '/auth/delete-account', { password: PASSWORD, confirmation: 'DELETE' })
  expect(gone).toMatchObject({ success: true })
  await live.moveClock(10_000)
  await expect.poll(annsMails).toContainEqual(expect.stringMatching(/cancelled/i))
})

it('tells registrants of a date that is cancelled while a meeting runs, and when no date is left', async () => {
  const { id, hana, dayIn } = await holdFirstMeeting()
  const change = (changes: object) => asHost('PUT', `/entities/scheduled-meeting/${id}`, changes)
  // The meeting still runs here, and the date taken out is the one a week later.
  await change({ excludedDates: [dayIn(1)] })
  await expect.poll(annsMails).toContain('Changed dates: Office hours')

  await hana.ask('meeting-state:end')
  // The series now ends on the day of the meeting that is already over, so no date remains.
  await change({ recurrenceEndDate: dayIn(0) })
  await expect.poll(annsMails).toContain('No more dates: Office hours')
  expect((await readMessages(live.platform, 'ann@example.com'))[0]?.text).not.toContain('Repeats: Every week')
  const count = (await annsMails()).length
  // The end moves a week on, but the only date this could add was excluded above. Ann still has
  // nothing to come to, so the number of her mails must stay the same.
  await change({ recurrenceEndDate: dayIn(1) })
  expect(await annsMails(), 'nothing changes for them').toHaveLength(count)
})

it('never mails a past day as the new time of a series that no longer repeats', async () => {
  const series = {
    title: 'Choir',
    session_type: 'webinar',
    scheduled_start: new Date(Date.now() - 6 * DAY_MS).toISOString(),
    recurringEvent: true,
  }
  // The first date was six days ago. Once the series stops repeating, that past day is its only
  // date, and a mail with a new time would announce it.
  const { id } = await asHost('POST', '/entities/scheduled-meeting', series)
  const ann = { meetingId: id, firstName: 'Ann', email: 'ann@example.com' }
  await live.platform.call('POST', '/api/auth/pre-register', { body: ann })
  await asHost('PUT', `/entities/scheduled-meeting/${id}`, { recurringEvent: false })
  await expect.poll(annsMails).toEqual(['No more dates: Choir', "You're registered: Choir"])
})

// In the morning zone the meeting starts between nine and ten, and eight hours later it is still
// the same day. Without an exclusion, the new hour would ask Ann to come again that evening. The
// next date she reads must therefore be the evening a week later.
it.each([
  ['in', false],
  ['after', true],
])('asks nobody to come twice on a day when a series gets another hour %s its meeting', async (_, isOver) => {
  const { id, hana, startsAt } = await holdFirstMeeting(morningZone())
  if (isOver) await hana.ask('meeting-state:end')
  const change = (changes: object) => asHost('PUT', `/entities/scheduled-meeting/${id}`, changes)
  const evening = startsAt + 8 * HOUR_MS
  const whenOn = (instant: number) =>
    `When: ${new Date(instant).toLocaleDateString('en-US', { dateStyle: 'full', timeZone: morningZone() })}`
  const newestMail = async () => (await readMessages(live.platform, 'ann@example.com'))[0]?.text
  const { excludedDates } = await change({ scheduled_start: new Date(evening).toISOString() })
  expect(excludedDates).toHaveLength(1)
  await expect.poll(newestMail).toContain(whenOn(evening + 7 * DAY_MS))
  expect(await newestMail(), 'who is late may still come').not.toContain('There is no webinar on')

  // The host wants a second meeting on the same day.
  await change({ excludedDates: [] })
  await expect.poll(newestMail).toContain(whenOn(evening))
})

// The hours count from the planning of the series, an hour before its start. With 0 the host is
// merely early, and today's date must survive the change. With 2.2 the meeting began 72 minutes
// ago, so today is used up and gets excluded. The new start, seven hours after the old one, falls
// on the same day in both cases.
it.each([
  ['keeps', 'only prepares the room', 0, 0],
  ['excludes', 'runs over', 2.2, 1],
])(
  '%s today’s date of a series that gets another hour while its host %s',
  async (_, __, afterHours, excluded) => {
    const startsAt = Date.now() + HOUR_MS
    const plan = { title: 'Yoga', session_type: 'meeting', room_id: 'demo', recurringEvent: true }
    const times = { scheduled_start: new Date(startsAt).toISOString(), timezone: morningZone() }
    const { id } = await asHost('POST', '/entities/scheduled-meeting', { ...plan, ...times })
    await live.host({ join: { scheduledMeetingId: id } }).enter()
    await live.moveClock(afterHours * HOUR_MS)
    const afternoon = { scheduled_start: new Date(startsAt + 7 * HOUR_MS).toISOString() }
    const { excludedDates = [] } = await asHost('PUT', `/entities/scheduled-meeting/${id}`, afternoon)
    expect(excludedDates).toHaveLength(excluded)
  },
)

it('expects the people of a webinar again that its host puts off to a later date while it runs', async () => {
  const { id, hana, startsAt } = await holdFirstMeeting()
  const path = `/entities/scheduled-meeting/${id}`
  // Two separate changes: the first leaves no date to come, and only the second sets one. Ann gets
  // a mail about both.
  await asHost('PUT', path, { recurringEvent: false })
  await expect.poll(annsMails).toContain('No more dates: Office hours')
  const nextWeek = new Date(startsAt + 7 * DAY_MS).toISOString()
  await asHost('PUT', path, { scheduled_start: nextWeek })
  await expect.poll(annsMails).toContain('New time: Office hours')

  const end = { token: await live.platform.signIn(), headers: { 'X-Halvo-Admission': hana.grant ?? '' } }
  const body = { webinarEnd: true }
  // Ends the webinar over HTTP while the host's connection stays in the room. The end belongs to
  // the old date, so the session must remain scheduled for next week.
  await live.platform.call('POST', `/api/agora/force-end-meeting/${hana.room}`, { ...end, body })
  expect(await asHost('GET', path)).toMatchObject({ status: 'scheduled', endedAt: null })
  const { status } = await asHost('GET', `/webinar-viewer/${hana.room}/status?webinarId=${id}`)
  expect(status, 'the host is still in the room').toBe('waiting')
  // Takes Ann's personal token from the `r` parameter of a link in her newest mail, up to the next
  // `&` or space.
  const link = /[?&]r=([^&\s]+)/.exec(
    (await readMessages(live.platform, 'ann@example.com'))[0]?.text ?? '',
  )?.[1]
  const { meeting } = await asHost('GET', `/auth/registration-by-token/${id}/${link}`)
  expect(meeting.meetingEnded).toBe(false)
})

it('holds a series once more that gets a single date after its meetings', async () => {
  const { id, hana, startsAt } = await holdFirstMeeting()
  await hana.ask('meeting-state:end')
  // Nine days on is no date of the weekly series, which would have come after seven. Both fields
  // change in one request, so the mail gives a new time and not the end of the dates.
  const lastDate = { recurringEvent: false, scheduled_start: new Date(startsAt + 9 * DAY_MS).toISOString() }
  const { status } = await asHost('PUT', `/entities/scheduled-meeting/${id}`, lastDate)
  expect(status).toBe('scheduled')
  await expect.poll(annsMails).toContain('New time: Office hours')
  const { registrants } = await asHost('GET', `/rooms/webinars/${id}/registrants`)
  // The list must hold exactly one entry. Ann never entered the first meeting, yet she counts as
  // registered for the new date.
  expect(registrants, 'nobody has missed the date to come').toMatchObject([{ status: 'registered' }])
})
