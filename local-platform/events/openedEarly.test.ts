/*
 * Covers events whose host opens the room ahead of the planned time: mails still go out, a trial
 * recording doesn't finish the event, and a long enough early meeting does. `openEarly` plans a
 * class, registers Ann and puts the host in the room 90 minutes before the start; the returned
 * helpers move the clock and read the public status. The last two tests plan their own events, one
 * to find how long an early meeting must last to count, one to look a webinar up by its room.
 */
import { expect, it, vi } from 'vitest'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '@protocol/durations'
import { startLiveTest } from '../live/startLiveTest'
import { fakeBrowsers } from '../services/recorder/testing/fakeBrowsers'
import { readMessages } from '../testMailbox'
import { RECORDINGS } from '../workspace/recordings/recordingRecords'

const live = startLiveTest()

interface Opening {
  isOpenedByLink?: boolean
  auto_record?: boolean
}

/** A class for which Ann has registered, whose host is in its room already, more than an hour before. */
async function openEarly({ isOpenedByLink = true, ...settings }: Opening = {}) {
  const { platform } = live
  const token = await platform.signIn()
  const call = async (method: string, path: string, body?: object) =>
    (await platform.call(method, `/api${path}`, { token, body })).body
  const startsAt = Date.now() + 3 * HOUR_MS
  const plan = { title: 'Class', session_type: 'meeting', room_id: 'demo', require_registration: true }
  const times = { scheduled_start: new Date(startsAt).toISOString() }
  const { id } = await call('POST', '/entities/scheduled-meeting', { ...plan, ...times, ...settings })
  await call('POST', '/auth/pre-register', { meetingId: id, firstName: 'Ann', email: 'ann@example.com' })
  // Takes a distance from the planned start, not from now. The class is planned 180 minutes ahead,
  // so `goTo(90)` puts the clock halfway to it.
  const goTo = (minutesBefore: number) => live.moveClock(startsAt - minutesBefore * MINUTE_MS - Date.now())
  // Still outside the last hour, so the hourly reminder isn't due while the host enters.
  await goTo(90)
  const hana = await live.host({ join: isOpenedByLink ? { scheduledMeetingId: id } : {} }).enter()
  const stateOf = async () => (await call('GET', `/auth/webinar/${id}/public?state_only=true`)).status
  return { id, call, goTo, hana, startsAt, stateOf }
}

const annsMails = async () =>
  (await readMessages(live.platform, 'ann@example.com')).map(({ subject = '' }) => subject)

it('reminds people of a class, and tells them of its new time, while its host prepares it in the room', async () => {
  const { id, call, goTo, startsAt } = await openEarly()
  // Now 58 minutes are left, so `remind` picks `hourBefore`. It skips people who got their seat
  // less than 61 minutes before the start; Ann registered about 180 minutes before, so she gets
  // the mail.
  await goTo(58)
  await expect.poll(annsMails).toContain('Starting in one hour: Class')
  const nextDay = { scheduled_start: new Date(startsAt + DAY_MS).toISOString() }
  await call('PUT', `/entities/scheduled-meeting/${id}`, nextDay)
  await expect.poll(annsMails).toContain('New time: Class')
})

it.each(['by itself', 'because its host tries that', 'with the client before'])(
  'still expects the people of a class when its host has ended the room before its time, recorded %s',
  async (how) => {
    const browsers = fakeBrowsers()
    const isOfClient = how === 'with the client before'
    const { id, call, goTo, hana, stateOf } = await openEarly({
      auto_record: how === 'by itself',
      isOpenedByLink: !isOfClient,
    })
    // In this case the room was opened without the event, so the call with Cleo, and the recording
    // that starts in it, belong to no class.
    if (isOfClient) await live.page('Cleo').enter()
    await call('POST', '/recording/start', { meetingId: 'demo' })
    await call('POST', '/recording/ready', { meetingId: 'demo', readyToken: browsers.at(-1)?.readyToken })
    browsers.at(-1)?.captures(3)
    // The recording must really be running before the room ends, or the test would not show that
    // ending it leaves the class open.
    await vi.waitUntil(() => live.platform.records.of(RECORDINGS).find({ status: 'recording' }))
    if (isOfClient) await goTo(20)
    // The host comes in again by the link of the class, 20 minutes before its start, while the
    // recording from the client's call exists already. In the other cases she has been in the room
    // for the class since the beginning.
    const host = isOfClient ? await live.host({ join: { scheduledMeetingId: id } }).enter() : hana
    await host.ask('meeting-state:end')
    expect(await stateOf()).toBe('published')
  },
)

// Both meetings end well before the start, which is an hour away: after ten minutes, 50 are still
// left. The rows only show that the border between a trial and a held meeting lies somewhere
// between 2 and 10 minutes.
it.each([
  [2, 'scheduled'],
  [10, 'completed'],
])(
  'after %i minutes with a guest, all of it before its time, leaves a meeting %s',
  async (minutes, status) => {
    const { platform } = live
    const token = await platform.signIn()
    const scheduled_start = new Date(Date.now() + HOUR_MS).toISOString()
    const plan = { title: 'Review', session_type: 'meeting', room_id: 'demo', scheduled_start }
    const path = '/api/entities/scheduled-meeting'
    const { id } = (await platform.call('POST', path, { token, body: plan })).body
    const hana = await live.host({ join: { scheduledMeetingId: id } }).enter()
    await live.page('Cleo').enter()
    await live.moveClock(minutes * MINUTE_MS)
    await hana.ask('meeting-state:end')
    expect((await platform.call('GET', `${path}/${id}`, { token })).body.status).toBe(status)
  },
)

it('finds a webinar by its own room, as older links do, unless its host uses the room for something else', async () => {
  const token = await live.platform.signIn()
  const scheduled_start = new Date(Date.now() + 2 * DAY_MS).toISOString()
  const plan = { title: 'Show', session_type: 'webinar', scheduled_start }
  const path = '/api/entities/scheduled-meeting'
  const { id, roomId: room } = (await live.platform.call('POST', path, { token, body: plan })).body
  const findId = async () =>
    (await live.platform.call('GET', `/api/auth/webinar/${room}/public`)).body.webinar?.id
  expect(await findId()).toBe(id)
  // She opens the room without an event id, so the running room isn't there for the webinar.
  // `findWebinarOfRoom` gives no id in that case.
  await live.host({ room }).enter()
  expect(await findId()).toBeUndefined()
})
