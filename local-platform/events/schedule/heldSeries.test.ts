import { expect, it } from 'vitest'
import { startLiveTest } from '../../live/startLiveTest'
import { PASSWORD } from '../../startTestPlatform'
import { readMessages } from '../../testMailbox'

const live = startLiveTest()
const HOUR_MS = 3_600_000

it('goes on with a series after its first meeting: others can register for it, and hear when its host leaves', async () => {
  const { platform } = live
  const startsAt = Date.now() + HOUR_MS
  const asHost = async (method: string, path: string, body?: object) =>
    (await platform.call(method, `/api${path}`, { token: await platform.signIn(), body })).body
  const series = await asHost('POST', '/entities/scheduled-meeting', {
    title: 'Office hours',
    session_type: 'webinar',
    status: 'scheduled',
    scheduled_start: new Date(startsAt).toISOString(),
    recurringEvent: true,
    frequency: 'weekly',
  })
  await platform.call('POST', '/api/auth/pre-register', {
    body: { meetingId: series.id, firstName: 'Ann', email: 'ann@example.com' },
  })
  await live.moveClock(startsAt - Date.now())
  const join = { scheduledMeetingId: series.id }
  const hana = await live.host({ room: series.roomId, token: await platform.signIn(), join }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await hana.ask('meeting-state:end')

  const { webinars } = await asHost('GET', '/inbound-webhooks')
  expect(webinars.map(({ id }: { id: string }) => id)).toContain(series.id)

  const gone = await asHost('POST', '/auth/delete-account', { password: PASSWORD, confirmation: 'DELETE' })
  expect(gone).toMatchObject({ success: true })
  await live.moveClock(10_000)
  await expect
    .poll(async () => (await readMessages(platform, 'ann@example.com')).map(({ subject }) => subject))
    .toContainEqual(expect.stringMatching(/cancelled/i))
})
