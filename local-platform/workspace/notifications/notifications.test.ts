/*
 * Checks the report that follows event reminders, using a live platform whose clock can be moved
 * and whose mail can be made to fail. Each test registers guests, arranges one failed delivery and
 * then jumps to 23 hours before the start. The report is made in the background, so the tests poll
 * for it. The host's report names the failed address, while the admin's gives only the count.
 */
import { expect, it } from 'vitest'
import { TEAM_MEMBERS } from '../../accounts/users/users'
import { startLiveTest } from '../../live/startLiveTest'

const test = startLiveTest()

it('tells the host which reminders were sent, and who got none', async () => {
  const { platform } = test
  const token = await platform.signIn()
  const read = async (path: string) => (await platform.call('GET', `/api${path}`, { token })).body
  const [event] = await read('/entities/scheduled-meeting?title=Designing calm software')
  const people = ['ann', 'bob', 'cleo']
  for (const name of people)
    await platform.call('POST', '/api/auth/pre-register', {
      body: { meetingId: event.id, firstName: name, email: `${name}@example.com` },
    })
  // Filtering by title keeps out reports on other events, such as the seeded one about "Studio
  // basics".
  const reports = async () =>
    (await read('/entities/notification?sort=-createdAt')).filter(
      ({ type, metadata }: { type: string; metadata?: { reminderTitle?: string } }) =>
        type === 'event_reminder' && metadata?.reminderTitle === event.title,
    )
  expect(await reports()).toEqual([])

  // The fault has to be in place before the clock moves, because the move is what sets the
  // reminders off.
  await test.fault({ switch: 'events.mail', delivery: 'failed', times: 1 })
  // `moveClock` takes a distance, not a time. For an event that starts in 72 hours it moves 49
  // hours ahead.
  await test.moveClock(Date.parse(event.scheduledStart) - 23 * 3_600_000 - Date.now())
  await expect.poll(reports).toHaveLength(1)
  const [{ actionUrl, metadata }] = await reports()
  expect(actionUrl).toContain(event.id)
  expect(metadata).toMatchObject({ failed: 1, reminderFailures: [{ email: expect.stringContaining('@') }] })
  // One of three guests may be the one whose mail failed, so at least 2 were accepted. The seeded
  // event may have other guests, which is why this is a lower bound.
  expect(metadata.accepted).toBeGreaterThanOrEqual(people.length - 1)
})

it('tells also the admin who planned the event, without the names', async () => {
  const { platform } = test
  const token = await platform.signIn('ada@example.com')
  const ask = async (method: string, path: string, body?: object) =>
    (await platform.call(method, `/api${path}`, { token, body })).body
  const event = await ask('POST', '/entities/scheduled-meeting', {
    title: 'Glazing at home',
    sessionType: 'webinar',
    requireRegistration: true,
    scheduledStart: new Date(Date.now() + 48 * 3_600_000).toISOString(),
  })
  await platform.call('POST', '/api/auth/pre-register', {
    body: { meetingId: event.id, firstName: 'Ann', email: 'ann@example.com' },
  })
  await test.fault({ switch: 'events.mail', delivery: 'failed', times: 1 })
  // The event starts in 48 hours, so this also leaves 23 hours.
  await test.moveClock(25 * 3_600_000)
  const report = async () =>
    (await ask('GET', '/entities/notification')).find(
      ({ metadata }: { metadata?: { reminderTitle?: string } }) => metadata?.reminderTitle === event.title,
    )
  await expect.poll(report).toMatchObject({ metadata: { failed: 1 } })
  expect(JSON.stringify(await report())).not.toContain('ann@example.com')

  const host = await platform.signIn()
  const { id } = platform.records.of(TEAM_MEMBERS).find({ email: 'ada@example.com' })!
  await platform.call('DELETE', `/api/team/members/${id}`, { token: host })
  // `report` calls `find` on the body, so Ada's token must still get a list back, only without
  // this report.
  expect(await report()).toBeUndefined()
})
