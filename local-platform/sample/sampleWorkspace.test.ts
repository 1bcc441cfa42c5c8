/*
 * Starts one platform from the sample seed and checks that its records tell one consistent story.
 * The first test recounts figures stored in one place, such as those of a room, from the records
 * behind them. The second adds a poll and restarts the platform to see that the change is kept.
 * Both share the same platform, so whatever one test writes is there for the next.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { readWebinarSetting } from '@/public/model/webinar/settingCopies'
import { COPIES } from '../contracts/copies/copyRecord'
import { sessionsIn } from '../events/eventRecords'
import { registrationsIn } from '../events/registrations/registration'
import { QUESTIONS } from '../live/questions/questions'
import { startTestPlatform, type TestPlatform } from '../startTestPlatform'
import { CLIP_VIEWS, CLIPS } from '../workspace/clips/clipRecords'
import { SAVED_SESSIONS } from '../workspace/history/savedSessions'
import { RECORDINGS } from '../workspace/recordings/recordingRecords'
import { ROOMS } from '../workspace/rooms/roomRecord'

let platform: TestPlatform
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'sample' })
})
afterAll(() => platform.stop())

it('contains a past whose figures agree, and nothing that happens in the future', async () => {
  const { records } = platform
  const rooms = records.of(ROOMS).list()
  const meetings = records.of(SAVED_SESSIONS).list()
  expect(meetings.length).toBeGreaterThan(15)
  // A room without stored figures counts as zero, so it passes only if it has no meetings and no
  // participants.
  for (const { name, id, launchCount = 0, participantCount = 0 } of rooms) {
    const held = meetings.filter(({ roomId }) => roomId === id)
    // The name stands on both sides so that a failure shows which room is wrong.
    expect([name, launchCount], 'the room counts its meetings').toEqual([name, held.length])
    // Counts attendances and not distinct people: somebody who came to two meetings of the room
    // adds two.
    const people = held.reduce((sum, { participants }) => sum + participants.length, 0)
    expect([name, participantCount], 'and who came').toEqual([name, people])
  }
  for (const event of sessionsIn(platform).list()) {
    const came = registrationsIn(platform).count({ webinarId: event.id, attendedLive: true })
    const held = meetings.find(({ eventId }) => eventId === event.id)
    // The host and each co-host are among the participants but have no registration. With 12 who
    // came and 2 co-hosts, the saved session must list 15.
    const hosts = 1 + readWebinarSetting(event, 'co_host_emails').length
    // When somebody came but no session was saved for the event, held is undefined and the check
    // fails as well.
    if (came > 0) expect(held?.participants).toHaveLength(came + hosts)
    const askers = registrationsIn(platform).count({ webinarId: event.id, askedQuestion: true })
    expect(askers, 'one for each question').toBe(records.of(QUESTIONS).count({ folderId: event.id }))
  }
  const came = registrationsIn(platform)
    .list()
    .filter(({ attendedLive }) => attendedLive).length
  const token = await platform.signIn()
  const { balance } = (await platform.call('GET', '/api/rewards/balance', { token })).body
  expect(balance.lifetimeInviteCount, 'those who came to webinars were invited').toBe(came)
  const contracts = records
    .of(COPIES)
    .list()
    .map(({ title }) => title)
  expect(new Set(contracts).size, 'each has a name of its own').toBe(contracts.length)
  for (const { clipId, viewedAt } of records.of(CLIP_VIEWS).list())
    expect(
      viewedAt >= records.of(CLIPS).need(clipId).createdAt,
      'nobody watches what is still to be cut',
    ).toBe(true)
  const now = new Date().toISOString()
  // ISO times in UTC with the same number of digits sort as text in the order of time, so
  // comparing strings is enough.
  for (const kind of [ROOMS, SAVED_SESSIONS, RECORDINGS])
    for (const { createdAt } of records.of<object>(kind).list()) expect(createdAt < now).toBe(true)
})

it('plays its recordings, and keeps the changes of people who look around', async () => {
  const token = await platform.signIn()
  const { body } = await platform.call('GET', '/api/recording/user/list', { token })
  expect(body.recordings).toHaveLength(4)
  const [recording] = platform.records.of(RECORDINGS).list()
  expect(recording).toMatchObject({ status: 'completed', summaryStatus: 'completed' })
  await platform.call('POST', '/api/entities/element', { token, body: { name: 'My poll' } })
  await platform.restart()
  // The token is from before the restart, so this also needs the sign-in to outlast it.
  const elements = await platform.call('GET', '/api/entities/element', { token })
  expect(elements.body.map(({ name }: { name: string }) => name)).toContain('My poll')
})
