/*
 * Checks which event a recording is stored with, who may thereby get to see it, and how recordings
 * keep successive guests of one room apart. Each test calls meet() for the sign-ins and two
 * helpers: save plans or changes an event through the API, and record starts a recording in the
 * demo room. In between, pages enter and leave the room and the clock is moved, because the event
 * of a recording depends on who came by which link and when.
 */
import { expect, it } from 'vitest'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { startLiveTest } from '../../live/startLiveTest'
import { fakeBrowsers } from '../../services/recorder/testing/fakeBrowsers'
import { ROOMS } from '../rooms/roomRecord'
import { RECORDINGS } from './recordingRecords'

const COLE = 'cole@example.com'
const test = startLiveTest()

/** Cole runs a room of Hana's, and sees no recordings. */
async function meet() {
  const { platform } = test
  const { id: roomId = '', ownerId } = platform.records.of(ROOMS).find({ roomPermalink: 'demo' }) ?? {}
  const members = platform.records.of(TEAM_MEMBERS)
  members.update(members.find({ email: COLE })?.id ?? '', { roomIds: [roomId] })
  const tokens = {
    hana: await platform.signIn(),
    ada: await platform.signIn('ada@example.com'),
    cole: await platform.signIn(COLE),
  }
  // Without an id this plans a new event in the demo room, and the given fields win over the
  // defaults. With an id it sends only the given fields, so that a test sees the answer to just
  // that change.
  const save = (who: keyof typeof tokens, fields: object, id = '') =>
    platform.call(id ? 'PUT' : 'POST', `/api/entities/scheduled-meeting${id && `/${id}`}`, {
      token: tokens[who],
      body: id ? fields : { title: 'Weekly', room_id: roomId, ...fields },
    })
  /** Starts a recording as Hana and returns the event that it belongs to. */
  async function record(browsers = fakeBrowsers()) {
    // The order matters: the start request opens the fake browser, whose readyToken the ready
    // request then needs. Without the start there is no browsers[0] to read.
    const body = { meetingId: 'demo' }
    await platform.call('POST', '/api/recording/start', { token: tokens.hana, body })
    const { readyToken, captures } = browsers[0]!
    await platform.call('POST', '/api/recording/ready', { body: { ...body, readyToken } })
    captures(1)
    // This gives null for a recording without an event, but undefined if nothing is being
    // recorded. Tests that expect null therefore also prove that a recording was made.
    return platform.records.of(RECORDINGS).find({ ownerId, status: 'recording' })?.eventId
  }
  return { tokens, save, record }
}

it('lets only people who may see recordings name co-hosts, because these get an event’s recordings', async () => {
  const { save } = await meet()
  const { id } = (await save('hana', { co_host_emails: ['rosa@example.com'] })).body
  // Co-hosts can be named in either field, so both must be refused, in a change of Hana's event as
  // well as in a new one of Cole's own.
  for (const named of [{ co_host_emails: [COLE] }, { coHostInvites: [COLE] }]) {
    expect((await save('cole', named, id)).status).toBe(403)
    expect((await save('cole', named)).status).toBe(403)
  }
  // Rosa is a co-host already, so this names nobody new. Cole may send the list back unchanged
  // along with another title.
  expect((await save('cole', { title: 'Monthly', co_host_emails: ['rosa@example.com'] }, id)).status).toBe(
    200,
  )
  expect((await save('ada', { co_host_emails: [COLE] }, id)).status).toBe(200)
})

it('lets only people prepare a replay for a colleague’s meeting who may see its recording', async () => {
  const { save } = await meet()
  const [ofHana, ofCole] = [(await save('hana', {})).body.id, (await save('cole', {})).body.id]
  for (const opened of [{ replay_access: 'registration' }, { require_registration: true }]) {
    expect((await save('cole', opened, ofHana)).status).toBe(403)
    expect((await save('cole', opened, ofCole)).status).toBe(200)
    expect((await save('ada', opened, ofHana)).status).toBe(200)
    // Ada closes the replay again, so that in the second round Cole's change would open it anew.
    // Otherwise the first round's setting would still be there, and the refusal of
    // require_registration wouldn't be tested by itself.
    await save('ada', { replay_access: '', require_registration: false }, ofHana)
  }
  // A change that doesn't touch the replay stays open to Cole, even in Hana's meeting.
  expect((await save('cole', { title: 'Monthly' }, ofHana)).status).toBe(200)
})

it.each([
  ['hana', true],
  ['ada', true],
  ['cole', false],
] as const)(
  'gives the recording of a meeting to those of an event that %s has planned: %s',
  async (who, isGiven) => {
    const { tokens, save, record } = await meet()
    const { id } = (await save(who, { require_registration: true })).body
    await test.host().enter()
    // Hana has entered without naming an event, so Cole's page is the only one that brings the
    // event into the room. Only the planner differs between the three cases.
    await test.page('Cole', { token: tokens.cole, join: { scheduledMeetingId: id } }).enter()
    expect(await record()).toBe(isGiven ? id : null)
  },
)

it.each([
  ['ada', true],
  ['cole', false],
] as const)(
  'gives the recording to nobody else when %s, who has planned the event, has left the team',
  async (who, isGiven) => {
    const { tokens, save, record } = await meet()
    const { id } = (await save(who, { require_registration: true })).body
    const member = test.platform.records.of(TEAM_MEMBERS).find({ email: `${who}@example.com` })
    // The planner leaves the team after planning but before the recording. Ada's event still gets
    // it, while Cole's gets none, although Hana herself comes by its link.
    await test.platform.call('DELETE', `/api/team/members/${member?.id}`, { token: tokens.hana })
    await test.host({ join: { scheduledMeetingId: id } }).enter()
    expect(await record()).toBe(isGiven ? id : null)
  },
)

it('gives an event’s co-hosts nothing of the guest whom its host sees after it in the same room', async () => {
  const { save, record } = await meet()
  const { id } = (await save('hana', { duration_minutes: 30 })).body
  const hana = await test.host({ join: { scheduledMeetingId: id } }).enter()
  const pia = await test.page('Pia').enter()
  await pia.ask('meeting-state:leave', { leftOnPurpose: true })
  // 40 minutes are more than the 30 planned, so Bea no longer counts as a guest of the event that
  // Pia came to.
  await test.moveClock(40 * 60_000)
  await test.page('Bea').enter()
  // Hana's page must have heard of Bea before the recording starts, so that it is certain to begin
  // with her in the room.
  await hana.next('meeting-state:participant-joined', ({ name }) => name === 'Bea')
  expect(await record()).toBeNull()
})

it('shows nobody the recordings of a stranger who has named them as co-host, once staff have disabled that account', async () => {
  const { platform } = test
  const { save, record } = await meet()
  const { id, ownerId } = (await save('hana', { co_host_emails: ['other@example.com'] })).body
  await test.host({ join: { scheduledMeetingId: id } }).enter()
  await record()
  const token = await platform.signIn('other@example.com')
  // The same token asks for the same list before and after, so only the block on the owner's
  // account can turn the one recording into none.
  const count = async () =>
    (await platform.call('GET', '/api/recording/user/list', { token })).body.recordings.length
  expect(await count()).toBe(1)
  platform.records.of(USERS).update(ownerId, { staffBlock: 'disabled' })
  expect(await count()).toBe(0)
})

it('gives them the whole event, even if somebody had only looked in before it', async () => {
  const { save, record } = await meet()
  const { id } = (await save('hana', { duration_minutes: 30 })).body
  await test.host({ join: { scheduledMeetingId: id } }).enter()
  const pia = await test.page('Pia').enter()
  await pia.ask('meeting-state:leave', { leftOnPurpose: true })
  // The counterpart of the 40 minutes above: after 10 of the 30 planned minutes the event is still
  // on, so Bea's recording belongs to it although Pia has come and gone.
  await test.moveClock(10 * 60_000)
  await test.page('Bea').enter()
  expect(await record()).toBe(id)
})

it('ends the recording of an event with it, because nobody has asked for one of the next', async () => {
  const { tokens, save, record } = await meet()
  const planned = [(await save('hana', {})).body.id, (await save('hana', {})).body.id]
  const comeBy = (scheduledMeetingId: string) => test.host({ join: { scheduledMeetingId } }).enter()
  await comeBy(planned[0])
  await test.page('Ada', { token: tokens.ada }).enter()
  const browsers = fakeBrowsers()
  expect(await record(browsers)).toBe(planned[0])
  // Hana switches to the second event while Ada stays in the room and the recording is still
  // running.
  await comeBy(planned[1])
  browsers[0]?.captures(1)
  const { ownerId } = test.platform.records.of(ROOMS).find({ roomPermalink: 'demo' }) ?? {}
  const recordings = test.platform.records.of(RECORDINGS).list({ ownerId, roomName: 'demo' })
  // The list must hold exactly one entry. A recording that had carried on into the second event
  // would add another or show the wrong id.
  expect(recordings.map(({ eventId }) => eventId)).toEqual([planned[0]])
})

it.each(['has left', 'has shut the laptop'])(
  'never names the client who %s in a recording that is started before the next one comes',
  async (how) => {
    const { save, record } = await meet()
    // The title contains the client's name, so a recording named after the event would give Ann
    // away even if she weren't among its participants.
    const title = 'Burnout: Ann'
    const plan = { title, scheduled_start: new Date(), invitees: [{ email: 'ann@example.com' }] }
    const { id } = (await save('hana', plan)).body
    const hana = await test.host({ join: { scheduledMeetingId: id, sessionName: title } }).enter()
    const ann = await test.page('Ann', { join: { sessionName: title } }).enter()
    if (how === 'has left') await ann.ask('meeting-state:leave', { leftOnPurpose: true })
    else ann.close()
    // Leaving and a lost connection reach Hana as different messages, so either one will do.
    // Waiting for it makes sure that the recording starts after Ann has gone.
    await hana.next(['meeting-state:participant-left', 'meeting-state:participant-connection'])
    const browsers = fakeBrowsers()
    await record(browsers)
    // The session's id is read while the meeting is still running, because the recordings are
    // looked up by it after the end.
    const { sessionId } = (await hana.snapshot()).body.snapshot
    await test.page('Bea').enter()
    browsers[0]?.captures(5)
    await hana.ask('meeting-state:end')
    const recordings = test.platform.records.of(RECORDINGS).list({ sessionId })
    // The recording bears the room's name instead of the event's title, and lists only Hana and
    // Bea.
    expect(recordings.map(({ name, participants }) => [name, participants.map((one) => one.name)])).toEqual([
      ['demo', ['Hana', 'Bea']],
    ])
  },
)

it('records the next client separately, even if the one before was a co-host when it began', async () => {
  const { record } = await meet()
  const hana = await test.host().enter()
  const ann = await test.page('Ann').enter()
  // Ann becomes a co-host before the recording starts. She must still count as a guest, or Bea
  // would end up in the same recording.
  await hana.ask('meeting-state:cohost-set', { participantId: ann.participantId, isCohost: true })
  const browsers = fakeBrowsers()
  await record(browsers)
  await ann.ask('meeting-state:leave', { leftOnPurpose: true })
  const { sessionId } = (await hana.snapshot()).body.snapshot
  await test.page('Bea').enter()
  browsers[0]?.captures(5)
  await hana.ask('meeting-state:end')
  const recordings = test.platform.records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
  // Hana stays throughout and is in both recordings, but Ann and Bea never share one. Sorting by
  // start makes the order of the two certain.
  expect(recordings.map(({ participants }) => participants.map((one) => one.name))).toEqual([
    ['Hana', 'Ann'],
    ['Hana', 'Bea'],
  ])
})
