import { expect, it } from 'vitest'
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
  const reports = async () =>
    (await read('/entities/notification?sort=-createdAt')).filter(
      ({ type, metadata }: { type: string; metadata?: { reminderTitle?: string } }) =>
        type === 'event_reminder' && metadata?.reminderTitle === event.title,
    )
  expect(await reports()).toEqual([])

  await test.fault({ switch: 'events.mail', delivery: 'failed', times: 1 })
  await test.moveClock(Date.parse(event.scheduledStart) - 23 * 3_600_000 - Date.now())
  await expect.poll(reports).toHaveLength(1)
  const [{ actionUrl, metadata }] = await reports()
  expect(actionUrl).toContain(event.id)
  expect(metadata).toMatchObject({ failed: 1, reminderFailures: [{ email: expect.stringContaining('@') }] })
  expect(metadata.accepted).toBeGreaterThanOrEqual(people.length - 1)
})
