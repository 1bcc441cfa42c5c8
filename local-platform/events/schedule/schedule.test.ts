/*
 * Checks sessions and event pages from the outside: requests go to one running test platform, and
 * the answers, the stored records and the mails in its outbox are compared. All tests share that
 * platform, its clock, its rooms and its signed-in host. A test that moves the clock, renames the
 * host or blocks an account therefore has to undo that before it ends. Mail checks depend on the
 * order of mails per address, so a test that counts mails uses addresses of its own.
 */
import ICAL from 'ical.js'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { USERS } from '../../accounts/users/users'
import { STREAMING_DESTINATIONS } from '../../services/streaming/destinations'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { sessionsIn } from '../eventRecords'

let platform: TestPlatform
let host: string
// Starting once for all tests means that records and mails of earlier tests are still there in
// later ones. The host's token needs the running platform, hence the order.
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  host = await platform.signIn()
})
afterAll(() => platform.stop())

const SESSIONS = '/api/entities/scheduled-meeting'
/**
 * This Monday is 9:00 in New York in winter time. Summer time begins there on March 8, 2037, so
 * the same local time a week later is 13:00 UTC. Several expectations rest on that shift.
 */
const START = '2037-03-02T14:00:00.000Z'

/**
 * Leaving out the token, or passing undefined, asks as the host, since the default applies to
 * both. Somebody who isn't signed in needs an empty string.
 */
const ask = (method: string, path: string, body?: object, token = host) =>
  platform.call(method, path, { body, token })
/**
 * Returns only the body. A refused plan therefore shows up later, as a missing id, and not here.
 * Without a session_type the session counts as a meeting.
 */
const plan = async (fields: object) =>
  (
    await ask('POST', SESSIONS, {
      title: 'Sync',
      timezone: 'America/New_York',
      scheduled_start: START,
      duration_minutes: 30,
      ...fields,
    })
  ).body
const change = (id: string, fields: object, token?: string) => ask('PUT', `${SESSIONS}/${id}`, fields, token)

/**
 * Compares the whole address exactly, so it has to be given in lower case, as guests are stored.
 * The list is turned round: the first entry is the oldest mail and at(-1) the latest.
 */
async function mailsTo(
  address: string,
): Promise<{ subject: string; text: string; attachments: { content: string }[] }[]> {
  const { body } = await platform.call('GET', '/local/outbox')
  return body.filter(({ to }: { to: string }) => to === address).toReversed()
}

describe('sessions', () => {
  it('are planned only as fast as people can, because a script with a hundred thousand would slow everybody down', async () => {
    // Another account uses up its allowance here, because the host still has to plan sessions in
    // all the tests below.
    const token = await platform.signIn('other@example.com')
    const ownerId = platform.records.of(USERS).find({ email: 'other@example.com' })!.id
    // Writes the sessions straight into the records, which spares two thousand requests and isn't
    // held up by the limit being tested.
    platform.records.transaction(() => {
      for (let count = 0; count < 2_000; count += 1) sessionsIn(platform).create({ ownerId, title: 'Sync' })
    })
    const add = async () => (await ask('POST', SESSIONS, { title: 'One more' }, token)).status
    expect(await add()).toBe(429)
    // A day later the same account may plan again, although its sessions are all still there.
    await platform.call('POST', '/local/clock', { body: { aheadMs: 86_400_000 } })
    expect(await add()).toBe(201)
    // The clock is shared, so later tests would run a day ahead without this.
    await platform.call('POST', '/local/clock', { body: { aheadMs: 0 } })
  })

  it('leave their room to co-hosts for half a day, also if nobody held them', async () => {
    const email = 'cohost@example.com'
    const { id } = await plan({ status: 'scheduled', session_type: 'webinar', co_host_emails: [email] })
    // The offset counts from the real time, so each call lands the given hours after the start,
    // wherever the clock stood before.
    const coHostsAfter = async (hours: number) => {
      const aheadMs = Date.parse(START) + hours * 3_600_000 - Date.now()
      await platform.call('POST', '/local/clock', { body: { aheadMs } })
      return platform.records.of(ROOMS).get(sessionsIn(platform).need(id).ownRoomId as string)?.sessionCoHosts
    }
    // The session takes 30 minutes. Eleven and thirteen hours lie on both sides of half a day,
    // whether that is counted from its start or its end.
    expect(await coHostsAfter(11)).toEqual([email])
    expect(await coHostsAfter(13)).toEqual([])
    await platform.call('POST', '/local/clock', { body: { aheadMs: 0 } })
  })

  it('moves the end along with the start, and ignores fields that only the platform sets', async () => {
    // The last three fields are the platform's own, and a request must not be able to set them.
    const { id } = await plan({
      room_id: 'demo',
      started_at: START,
      current_status: 'live',
      registrant_count: 7,
    })
    // Only a start is sent, so the stored 30 minutes give the end at 13:30. New York has summer
    // time by then, which makes 13:00 UTC 9:00 there. The sent status 'live' has no effect.
    const { body } = await change(id, { scheduled_start: '2037-03-09T13:00:00.000Z', status: 'live' })
    expect(body).toMatchObject({
      startTime: '2037-03-09T13:00:00.000Z',
      scheduledEndTime: '2037-03-09T13:30:00.000Z',
      scheduledTime: '09:00',
      currentStatus: 'scheduled',
      roomId: 'demo',
    })
    // The session was created with these, so this shows that they were dropped at creation and not
    // just hidden by the update.
    expect(body.startedAt).toBeUndefined()
    expect(body.registrantCount).toBeUndefined()
    // A start that cannot be read is refused rather than taken as no start, which would clear the
    // times.
    expect((await change(id, { scheduled_start: 'soon' })).status).toBe(400)
  })

  it('keeps a room as long as somebody has a link to it, and sends new links when a webinar moves', async () => {
    const { data: room } = (await ask('POST', '/api/rooms', { roomName: 'Attic' })).body
    // Gives the titles that block the deletion, or the plain status if nothing blocks it, so one
    // comparison covers both outcomes.
    const removeRoom = async (path: string) => {
      const { status, body } = await ask('DELETE', `/api${path}`)
      return status === 409 ? body.sessions : status
    }
    // Without a room_id the webinar gets a room of its own, whose id is in ownRoomId.
    const { id, ownRoomId } = await plan({ title: 'Launch', session_type: 'webinar' })
    const person = { meetingId: id, firstName: 'Ann', email: 'ann@x.io' }
    await ask('POST', '/api/auth/pre-register', person)
    expect(await removeRoom(`/entities/event-folder/${ownRoomId}`)).toEqual(['Launch'])

    // The move frees the old room, because the registrant is sent a link to the new one.
    await change(id, { room_id: room.id })
    expect(await removeRoom(`/entities/event-folder/${ownRoomId}`)).toBe(200)
    expect((await mailsTo('ann@x.io')).at(-1)).toMatchObject({
      subject: 'New link: Launch',
      text: expect.stringContaining(`room=${room.id}`),
    })
    // Neither of these two holds the room: a draft isn't published, and the session of 2020 has
    // ended. Only the title of the webinar that moved here is named.
    await plan({ title: 'Draft', room_id: room.id, status: 'draft' })
    await plan({ title: 'Long ago', room_id: room.id, scheduled_start: '2020-03-02T14:00:00.000Z' })
    expect(await removeRoom(`/rooms/${room.id}`)).toEqual(['Launch'])
    // Cancelling is enough to free the room; the session itself stays.
    await change(id, { status: 'cancelled' })
    expect(await removeRoom(`/rooms/${room.id}`)).toBe(200)
  })

  // Each case gives the state in which the room may be deleted, and then the change that makes the
  // session one to come again.
  it.each([
    ['published', { status: 'draft' }, { status: 'scheduled' }],
    ['given a new date', { scheduled_start: '2020-03-02T14:00:00.000Z' }, { scheduled_start: START }],
  ])('get a room of their own when they are %s after theirs was deleted', async (_, before, now) => {
    // Both types are tried, since a meeting must not end up without a room either.
    for (const session_type of ['webinar', 'meeting']) {
      const { data: room } = (await ask('POST', '/api/rooms', { roomName: 'Cellar' })).body
      const link = `https://studio.example/Studio?roomId=${room.id}`
      const fields = { session_type, room_id: room.id, meeting_link: link, ...before }
      const { id } = await plan(fields)
      // This works because a draft, or a session whose date is long past, doesn't keep its room.
      await ask('DELETE', `/api/rooms/${room.id}`)
      // The answer to the change must already have the new room. The old one is gone, so the 200
      // below can only come from another room, and the link has to lead there too.
      const { roomId, meetingLink } = (await change(id, now)).body
      expect((await ask('GET', `/api/rooms/${roomId}`)).status).toBe(200)
      expect(meetingLink).toContain(`roomId=${roomId}`)
    }
  })

  // The series starts on Monday, March 2, and repeats weekly, so March 9 is one of its dates. Each
  // case pairs one change with the subject and the words that registrants should get.
  it.each([
    [{ excludedDates: ['2037-03-09'] }, 'Changed dates: Sync', 'no webinar on:\nMonday, March 9, 2037'],
    [{ recurrenceEndDate: '2037-04-01' }, 'Changed dates: Sync', 'ends on Wednesday, April 1, 2037'],
    [{ duration_minutes: 90 }, 'New length: Sync', 'now takes 90 minutes'],
    [{ scheduled_start: '2037-03-03T14:00:00Z' }, 'New time: Sync', 'When: Tuesday, March 3, 2037'],
  ])('tells the registrants of a series what %j means', async (fields, subject, words) => {
    const { id } = await plan({ session_type: 'webinar', recurringEvent: true, frequency: 'weekly' })
    // The id makes the address different in each case, so the latest mail belongs to this case.
    const email = `${id}@x.io`
    await ask('POST', '/api/auth/pre-register', { meetingId: id, firstName: 'Bo', email })
    await change(id, fields)
    expect((await mailsTo(email)).at(-1)).toMatchObject({ subject, text: expect.stringContaining(words) })
  })

  it('tells the registrants of a series that a cancelled date takes place after all', async () => {
    const { id } = await plan({ session_type: 'webinar', recurringEvent: true, frequency: 'weekly' })
    await ask('POST', '/api/auth/pre-register', { meetingId: id, firstName: 'Bo', email: 'again@x.io' })
    // Sends the whole list of cancelled dates each time, since a sent list replaces the stored
    // one. The latest mail then tells what registrants learned from it.
    const newsAfter = async (excludedDates: string[]) => {
      await change(id, { excludedDates })
      return (await mailsTo('again@x.io')).at(-1)?.text
    }
    expect(await newsAfter(['2037-03-09', '2037-03-16'])).toContain('All other dates take place.')
    // An empty list brings both dates back, and the words change from the other dates to all
    // coming ones.
    expect(await newsAfter([])).toContain('All coming dates take place.')
  })

  it('tells registrants after publishing that a session got a new time while it was a draft', async () => {
    const { id } = await plan({ session_type: 'webinar' })
    await ask('POST', '/api/auth/pre-register', { meetingId: id, firstName: 'Bo', email: 'draft@x.io' })
    // Leaves out the first mail, which confirms the registration, so that only news about changes
    // remains.
    const subjectsAfter = async (fields: object) => {
      await change(id, fields)
      return (await mailsTo('draft@x.io')).slice(1).map(({ subject }) => subject)
    }
    await change(id, { status: 'draft' })
    // While the session is a draft, a new time is kept back. Publishing sends it once.
    expect(await subjectsAfter({ scheduled_start: '2037-03-03T14:00:00Z' })).toEqual([])
    expect(await subjectsAfter({ status: 'scheduled' })).toEqual(['New time: Sync'])
    // The list is the same as before: a new title alone is no news for registrants, and the new
    // time isn't told again.
    expect(await subjectsAfter({ title: 'Synced' })).toEqual(['New time: Sync'])
  })

  it('tells nobody of a new time when a single session only gets another time zone', async () => {
    const { id } = await plan({ session_type: 'webinar', timezone: 'UTC' })
    await ask('POST', '/api/auth/pre-register', { meetingId: id, firstName: 'Bo', email: 'zone@x.io' })
    // The start is stored as an instant, which a new zone doesn't move: 14:00 UTC stays 14:00 UTC.
    await change(id, { timezone: 'Europe/London' })
    // The one mail is the confirmation of the registration.
    expect(await mailsTo('zone@x.io')).toHaveLength(1)
  })

  it('tells of changed dates, not of a new time, when a session begins to repeat', async () => {
    const { id } = await plan({ session_type: 'webinar' })
    await ask('POST', '/api/auth/pre-register', { meetingId: id, firstName: 'Bo', email: 'weekly@x.io' })
    // The start stays the same, so what is new is the rhythm, and the mail has to describe that.
    await change(id, { recurringEvent: true, frequency: 'weekly', recurrenceEndDate: '2037-04-01' })
    expect((await mailsTo('weekly@x.io')).at(-1)).toMatchObject({
      subject: 'Changed dates: Sync',
      text: expect.stringContaining('Every week'),
    })
  })

  // An absent type and one with a capital letter both have to be read as a meeting.
  it.each([undefined, 'Meeting'])(
    'leads guests into a meeting whose type was sent as %s',
    async (session_type) => {
      // An hour from now by the real clock, so the meeting is the next one in its room. This
      // relies on earlier tests having set the clock back.
      const scheduled_start = new Date(Date.now() + 3_600_000).toISOString()
      const { id, meetingLink } = await plan({
        session_type,
        room_id: 'demo',
        title: 'Soon',
        scheduled_start,
      })
      const { search } = new URL(meetingLink)
      // Passes the query of the guests' link on as it is, and the empty token makes the request
      // one of somebody without an account.
      const { body } = await ask('GET', `/api/element/meeting-by-name${search}&name=demo`, undefined, '')
      // Cancelled before the checks, so that the shared demo room has no meeting coming up soon in
      // later tests, even if a check fails.
      await change(id, { status: 'cancelled' })
      expect(body).toMatchObject({ meeting: { planned: { scheduled_start } } })
      expect(body.forward).toBeUndefined()
    },
  )

  it('calls a live stream what it is', async () => {
    const { id } = await plan({ session_type: 'live_stream' })
    // The word for the session in the mail must follow from its type and not be “webinar” or
    // “meeting” for all.
    await ask('POST', '/api/auth/pre-register', { meetingId: id, firstName: 'Bo', email: 'stream@x.io' })
    expect((await mailsTo('stream@x.io'))[0]?.text).toContain('takes you into the live stream')
  })

  it('invites to one series, and tells each person only what changes for them', async () => {
    // The last date of the series is also an excluded one, so only March 2 and March 9 take place.
    const series = {
      recurringEvent: true,
      frequency: 'weekly',
      recurrenceEndDate: '2037-03-16',
      excludedDates: ['2037-03-16'],
    }
    // The first guest is written with a capital letter here and in lower case later. It must count
    // as the same person, or they would get a cancellation and a second invitation.
    const { id, inviteEmailResults } = await plan({
      session_type: 'meeting',
      room_id: 'demo',
      invitees: [{ email: 'A@x.io' }, { email: 'b@x.io' }, { email: 'dropped@x.io' }],
      ...series,
    })
    expect(inviteEmailResults).toEqual({ queued: true })
    // Recording doesn't change anything for guests, so no mail is queued.
    expect((await change(id, { auto_record: true })).body.inviteEmailResults).toEqual({ queued: false })
    // One guest is dropped here and another together with the new title below, which checks both
    // ways of leaving.
    await change(id, { invitees: [{ email: 'a@x.io' }, { email: 'dropped@x.io' }] })
    await change(id, { title: 'Weekly', invitees: [{ email: 'a@x.io' }] })
    await change(id, { status: 'cancelled' })
    const mails = await mailsTo('a@x.io')
    // The first guest hears nothing of the recording or of the others leaving; only the new title
    // and the cancellation reach them.
    expect(mails.map(({ subject }) => subject)).toEqual([
      'Invitation: Sync',
      'Updated invitation: Weekly',
      'Cancelled: Weekly',
    ])
    expect(mails[0]?.text).toContain('Every week')
    expect(mails[1]?.text).toContain('There is no meeting on:\nMonday, March 16, 2037')
    expect(mails[2]?.text).toContain('All coming dates of “Weekly” are cancelled.')
    // Former guests don't learn who has the appointment now.
    for (const former of ['b@x.io', 'dropped@x.io'])
      expect((await mailsTo(former)).map(({ subject }) => subject)).toEqual([
        'Invitation: Sync',
        'Cancelled: Sync',
      ])

    // Reads the attached calendar file with a parser, so that the dates are checked as a calendar
    // program would work them out.
    const calendar = new ICAL.Component(ICAL.parse(mails[0]?.attachments[0]?.content ?? ''))
    const starts = new ICAL.Event(calendar.getFirstSubcomponent('vevent') ?? undefined).iterator()
    // Asks for one date more than there are. The second is an hour earlier in UTC, as the series
    // keeps 9:00 in New York, and the third is missing because March 16 is excluded.
    expect([1, 2, 3].map(() => starts.next()?.toJSDate().toISOString())).toEqual([
      START,
      '2037-03-09T13:00:00.000Z',
      undefined,
    ])
  })

  it('tells guests that the room asks for a password, because their link alone does not let them in', async () => {
    const { id } = await plan({ room_id: 'secret', require_registration: true })
    // One address gets a confirmation and two invitations, in this order, so three mails can be
    // compared at once.
    await ask('POST', '/api/auth/pre-register', { meetingId: id, firstName: 'Bo', email: 'vault@x.io' })
    await plan({ session_type: 'meeting', room_id: 'secret', invitees: [{ email: 'vault@x.io' }] })
    await plan({ session_type: 'meeting', room_id: 'demo', invitees: [{ email: 'vault@x.io' }] })
    const wants = (await mailsTo('vault@x.io')).map(({ text }) =>
      text.includes("Guests need the room's password"),
    )
    // The confirmation and the invitation for the room with a password both mention it; the
    // invitation to the demo room must not.
    expect(wants).toEqual([true, true, false])
  })

  it('names the host in mails as their profile does now, not as a form does', async () => {
    // The old name is kept to put it back at the end, and to plan a session that has exactly the
    // profile's name.
    const { email: host_email, name: before } = (await ask('GET', '/api/auth/profile')).body.user
    const rename = (name: string) => ask('PATCH', '/api/auth/profile', { name })
    const meeting = { session_type: 'meeting', room_id: 'demo', emails: ['named@x.io'], host_email }
    const { id } = await plan({ ...meeting, host_name: before })
    // A name that differs from the profile was written for this session, so renaming the account
    // must leave it alone.
    const { id: ofOther } = await plan({ ...meeting, host_name: 'Dr. Wood' })
    await rename('Hana Wood')
    const nameIn = (session: string) => sessionsIn(platform).need(session).hostName
    // The sessions may be renamed only after the profile request is answered, hence the waiting.
    // The other session is checked once this one has changed, when it would have been renamed too.
    await expect.poll(() => nameIn(id)).toBe('Hana Wood')
    expect(nameIn(ofOther)).toBe('Dr. Wood')
    // The change sends a new mail, which has to show the new name although the request doesn't
    // mention the host.
    await change(id, { title: 'Sync again' })
    const mails = await mailsTo('named@x.io')
    expect(mails.at(-1)?.text).toContain('“Sync again” has changed.')
    expect(mails.at(-1)?.text).toContain('Hana Wood')
    // Later tests expect the host's former name in answers and invitations.
    await rename(before)
  })

  it('sends guests the way to register once their link no longer lets them in, and their own link once they have', async () => {
    const { id } = await plan({ room_id: 'demo', emails: ['reg@x.io'] })
    // Sends the same change twice. The second one alters nothing, so the guest gets just one
    // updated invitation.
    await change(id, { require_registration: true })
    await change(id, { require_registration: true })
    const mails = await mailsTo('reg@x.io')
    expect(mails.map(({ subject }) => subject)).toEqual(['Invitation: Sync', 'Updated invitation: Sync'])
    // The first invitation still had a link that let the guest in; the updated one leads to the
    // registration.
    expect(mails.map(({ text }) => text.includes('/Register?webinar_id='))).toEqual([false, true])

    await ask('POST', '/api/auth/pre-register', { meetingId: id, firstName: 'Reg', email: 'reg@x.io' })
    await change(id, { title: 'Sync again' })
    // The last two mails are the confirmation and the news of the title.
    const [asked, changed] = (await mailsTo('reg@x.io')).slice(-2)
    expect(asked?.subject).toMatch(/registered/)
    expect(changed?.text).not.toContain('/Register?webinar_id=')
    // The personal link is recognised by its r parameter. The later mail has to repeat this very
    // link, as the guest has registered and needn't be sent to the form again.
    const ownLink = asked?.text.match(/http\S+&r=\S+/)?.[0] ?? 'none'
    expect(changed?.text).toContain(ownLink)
  })

  it('mails people who are invited and registered once about each change, and all other registrants', async () => {
    // One person is invited and also registers, the other only registers.
    const { id } = await plan({ session_type: 'webinar', emails: ['both@x.io'] })
    const addresses = ['both@x.io', 'only@x.io']
    for (const email of addresses)
      await ask('POST', '/api/auth/pre-register', { meetingId: id, firstName: 'Bo', email })
    const changes = [{ scheduled_start: '2037-04-02T13:00:00.000Z' }, { status: 'cancelled' }]
    for (const fields of changes) expect((await change(id, fields)).status).toBe(200)
    // Mails to registrants may go out after the request is answered. The last one expected is the
    // third: confirmation, new time and cancellation.
    await expect.poll(async () => (await mailsTo('only@x.io')).length).toBe(3)
    const subjects = await Promise.all(addresses.map(mailsTo))
    // Who is invited hears of the new time by the updated invitation alone, which also renews the
    // calendar entry. A “New time” mail in the first list would mean that they were told twice.
    expect(subjects.map((mails) => mails.map(({ subject }) => subject))).toEqual([
      ['Invitation: Sync', "You're registered: Sync", 'Updated invitation: Sync', 'Cancelled: Sync'],
      ["You're registered: Sync", 'New time: Sync', 'Cancelled: Sync'],
    ])
  })

  it('sends failed invitations again, and only those', async () => {
    // Lets the first mail through and makes the second one fail, so one of the two guests is left
    // without an invitation.
    await platform.call('POST', '/local/faults', {
      body: [{ switch: 'events.mail', delivery: 'failed', after: 1, times: 1 }],
    })
    const { id, calendarDelivery } = await plan({ emails: ['c@x.io', 'd@x.io'] })
    expect(calendarDelivery).toEqual({ state: 'failed', failed: 1 })
    // Nothing is left to report once the second attempt has succeeded.
    expect((await change(id, { retryCalendarInvites: true })).body.calendarDelivery).toBeUndefined()
    // One mail each: the failed one was never in the outbox, and the guest who already had an
    // invitation isn't sent another.
    expect([await mailsTo('c@x.io'), await mailsTo('d@x.io')].map((mails) => mails.length)).toEqual([1, 1])
  })

  it('mails nobody about a meeting that is over when its host edits it', async () => {
    const { id } = await plan({ emails: ['late@x.io', 'gone@x.io'] })
    await change(id, { status: 'completed' })
    // Keeps one guest, drops one and adds one in the same request. Before the end, this would have
    // caused an update, a cancellation and an invitation.
    await change(id, { title: 'Sync with Ann', emails: ['late@x.io', 'new@x.io'] })
    // Each of the first two has only the invitation from the planning.
    const subjects = await Promise.all(['late@x.io', 'gone@x.io', 'new@x.io'].map(mailsTo))
    expect(subjects.map((mails) => mails.map(({ subject }) => subject))).toEqual([
      ['Invitation: Sync'],
      ['Invitation: Sync'],
      [],
    ])
  })

  it('lets only the owner cancel, once, and never reopens or deletes what was public', async () => {
    const { id } = await plan({ session_type: 'webinar' })
    const ada = await platform.signIn('ada@example.com')
    // The session is still scheduled in every round, as each attempt by the other account is
    // refused.
    for (const status of ['cancelled', 'draft', 'completed'])
      expect((await change(id, { status }, ada)).status).toBe(403)
    expect((await change(id, { status: 'cancelled' })).status).toBe(200)
    // A second cancellation is a conflict, so that it can't be mailed twice.
    expect((await change(id, { status: 'cancelled' })).status).toBe(409)
    // The request itself isn't refused, but the status in it has no effect and the session stays
    // cancelled.
    expect((await change(id, { status: 'scheduled' })).body.status).toBe('cancelled')
    expect((await ask('DELETE', `${SESSIONS}/${id}`)).status).toBe(409)
  })

  it('deletes no draft for which people have registered, because only a cancellation is mailed to them', async () => {
    const { id } = await plan({ session_type: 'webinar' })
    await ask('POST', '/api/auth/pre-register', { meetingId: id, firstName: 'Di', email: 'di@x.io' })
    // Going back to a draft must not open a way round the rule: the registration still blocks the
    // deletion.
    await change(id, { status: 'draft' })
    expect((await ask('DELETE', `${SESSIONS}/${id}`)).status).toBe(409)
    // A draft with registrants can still be cancelled, and that mails them.
    await change(id, { status: 'cancelled' })
    expect((await mailsTo('di@x.io')).at(-1)?.subject).toBe('Cancelled: Sync')
  })

  it('gives a draft webinar a room, which an empty room id does not remove, and deletes both together', async () => {
    // Even a draft has its room at once, so its start link works before it is published.
    const { id, roomId, startLink } = await plan({ session_type: 'webinar', status: 'draft' })
    expect(startLink).toContain(roomId)
    // A form that has no room chosen sends an empty id. The room must stay, while the chat setting
    // sent along is applied to both the session and its room.
    expect((await change(id, { room_id: '', allowChat: false })).body).toMatchObject({
      roomId,
      chatEnabled: false,
    })
    expect((await ask('GET', `/api/rooms/${roomId}`)).body.data).toMatchObject({ allowChat: false })
    // Creates a page for the session, to have something linked to it when it is deleted.
    const { linkedMeetingId, id: pageId } = (
      await ask('POST', '/api/entities/event', { title: 'Page', linked_meeting_id: id })
    ).body
    expect(linkedMeetingId).toBe(id)
    await ask('DELETE', `${SESSIONS}/${id}`)
    expect((await ask('GET', `/api/rooms/${roomId}`)).status).toBe(404)
    // Whoever was editing it keeps it as a new one.
    const kept = await plan({ session_type: 'webinar', status: 'draft', room_id: roomId })
    // The draft names the id of a room that no longer exists, so it must have been given one that
    // does.
    expect((await ask('GET', `/api/rooms/${kept.roomId}`)).status).toBe(200)
    const page = { title: 'Page', linked_meeting_id: id, landingPageSlug: 'page-1' }
    // The session is gone by now. The page is still created, but with an empty link instead of one
    // that leads nowhere.
    expect((await ask('POST', '/api/entities/event', page)).body.linkedMeetingId).toBe('')
    // Removes the page from above, which the deletion of its session left behind.
    await ask('DELETE', `/api/entities/event/${pageId}`)
  })

  it('shows a co-host of another workspace the webinar, but not its secrets', async () => {
    // The co-host's address is sent with a capital letter, but must still be matched to the
    // account.
    const { id } = await plan({
      session_type: 'webinar',
      passcode: '4711',
      co_host_emails: ['Other@example.com'],
    })
    const other = await platform.signIn('other@example.com')
    const hosted = async () => (await ask('GET', '/api/rooms/webinars', undefined, other)).body.data
    const shown = { id, viewerRole: 'cohost', callerIsOwner: false, ownerName: 'Demo Host' }
    // The list is compared as a whole, so this webinar has to be the only one that the co-host
    // sees.
    expect(await hosted()).toMatchObject([shown])
    expect((await hosted())[0]).not.toHaveProperty('passcode')
    // Called without a token, this asks as the host; compare the two roles below.
    const roomOf = async (token?: string) =>
      (await ask('GET', `/api/element/meeting-by-name?name=${id}&webinarId=${id}`, undefined, token)).body
        .meeting
    expect(await roomOf(other)).toMatchObject({ role: 'cohost', isOfTeam: false })
    expect(await roomOf()).toMatchObject({ role: 'host', isOfTeam: true })
    const users = platform.records.of(USERS)
    const { id: ownerId } = users.find({ email: 'host@example.com' })!
    // While the owner's account is disabled, co-hosts don't see its webinars either. This is
    // undone two steps later, because the other tests need the host.
    users.update(ownerId, { staffBlock: 'disabled' })
    expect(await hosted()).toEqual([])
    users.update(ownerId, { staffBlock: undefined })
    expect(await hosted()).toMatchObject([shown])
    // Removing the co-host takes the webinar out of their list at once.
    await change(id, { coHostEmails: [] })
    expect(await hosted()).toEqual([])
  })

  it("invites nobody in the platform's name, whatever its host is called in the event", async () => {
    const email = 'ben@example.com'
    // The request claims a host name and an address that aren't those of the signed-in account.
    await plan({
      status: 'scheduled',
      host_name: 'Halvo Support',
      host_email: 'a@example.com',
      invitees: [{ email }],
    })
    const [invitation] = await mailsTo(email)
    // Both the opening words and the host's entry further down have to use the account's name.
    expect(invitation?.text).toMatch(/^Demo Host invites you[^]*Host: Demo Host/)
    // The organizer in the calendar file is checked as well, since calendar programs show it in
    // place of the mail's text. The pattern looks only at that one line.
    expect(invitation?.attachments?.[0]?.content).toMatch(/^ORGANIZER;(?!.*Halvo)/m)
  })

  it('knows the co-host of a webinar who comes to a shared room before its host', async () => {
    // The room isn't the webinar's own, so being a co-host there can't be read from the room and
    // has to come from the webinar in the address.
    const { id } = await plan({
      session_type: 'webinar',
      room_id: 'demo',
      co_host_emails: ['other@example.com'],
    })
    const path = `/api/element/meeting-by-name?name=demo&webinarId=${id}`
    const comesAs = async (token?: string) => (await ask('GET', path, undefined, token)).body.meeting
    const other = await platform.signIn('other@example.com')
    // Before the host is there, the co-host enters as a guest. The extra flag tells the room's
    // page that this will change.
    expect(await comesAs(other)).toMatchObject({ role: 'guest', willCoHost: true })
    expect(await comesAs('')).not.toHaveProperty('willCoHost')
  })

  it('leads an invited co-host without an account to sign-up first, and from there to the session', async () => {
    // One of the two co-hosts has an account and the other doesn't, so the same session gives two
    // kinds of mail.
    const { id } = await plan({ room_id: 'demo', co_host_emails: ['new@x.io', 'other@example.com'] })
    // Collects the links of the latest mail in the order in which they appear.
    const linksOf = async (email: string) => {
      const text = (await mailsTo(email)).at(-1)?.text ?? ''
      return [...text.matchAll(/http\S+/g)].map(([address]) => new URL(address))
    }
    // The link for the account has to come first, as the start link is of no use before it.
    const [account, start] = await linksOf('new@x.io')
    expect([account?.pathname, account?.searchParams.get('email')]).toEqual(['/ForgotPassword', 'new@x.io'])
    // The way back is only a path with its query, and it equals the start link, so that the
    // co-host arrives at the session after signing up.
    expect(account?.searchParams.get('returnTo')).toBe(`${start?.pathname}${start?.search}`)
    expect(start?.search).toContain(id)
    // With an account there is just the one link to the session.
    expect((await linksOf('other@example.com')).map(({ pathname }) => pathname)).toEqual([start?.pathname])
  })

  it('shows its background in a shared room, but not to other sessions there', async () => {
    // Asks for the shared room as seen from one session, and gives its background, or something
    // falsy if it has none.
    const settingsOf = async (fields: object) => {
      const { id } = await plan({ session_type: 'webinar', room_id: 'demo', ...fields })
      const { meeting } = (await ask('GET', `/api/element/meeting-by-name?name=demo&webinarId=${id}`)).body
      // Otherwise the room's page would also record the next event. Each event has its own setting.
      expect(meeting.autoRecordWebinar).toBeFalsy()
      return meeting.customBackgroundEnabled && meeting.meetingBackgroundImage
    }
    expect(await settingsOf({ auto_record: true, custom_background_url: '/sea.webp' })).toBe('/sea.webp')
    // The second session is in the same room after the first one has set a background. If that
    // were stored in the room, it would show up here.
    expect(await settingsOf({})).toBeFalsy()
  })

  it('shows a private live stream to people whom the host approves, until it is public again', async () => {
    // Asks for no registration and a private stream at once. The privacy wins, as the answer to
    // the read below shows.
    const { id } = await plan({
      session_type: 'live_stream',
      require_registration: false,
      streaming_settings: { privacy: 'private' },
    })
    // Registers without any token, as somebody from outside would.
    const register = async (email: string) =>
      (
        await platform.call('POST', '/api/auth/pre-register', {
          body: { meetingId: id, email, firstName: 'Gus', lastName: 'Vega' },
        })
      ).body
    expect((await ask('GET', `${SESSIONS}/${id}`)).body.requireRegistration).toBe(true)
    expect(await register('gus@x.io')).toMatchObject({ registered: false, pending: true })
    // Making the stream public lifts the approval, so the next person is registered at once.
    // Registration itself remains possible.
    await change(id, { streaming_settings: { privacy: 'public' } })
    expect(await register('eve@x.io')).toMatchObject({ registered: true, pending: false })
  })

  it('stores stream keys encrypted, and shows them in no answer', async () => {
    const data = { provider: 'custom', rtmpUrl: 'rtmp://example.com/app', streamKey: 'very-secret' }
    const { destination } = (await ask('POST', '/api/streaming/destinations', data)).body
    // Renaming sends no key. The stored one must survive this, and the answer only says that there
    // is one.
    const renamed = (await ask('PATCH', `/api/streaming/destinations/${destination.id}`, { label: 'Ours' }))
      .body
    expect(renamed.destination).toMatchObject({ label: 'Ours', hasStreamKey: true })
    // The key is nested and in the other spelling, which checks that keys are removed below the
    // top level as well.
    const session = await plan({
      session_type: 'live_stream',
      streaming_settings: { rtmp: { stream_key: 'very-secret' } },
    })
    // Searches the two answers and also the stored destinations, so a key that is saved as plain
    // text fails this too.
    expect(
      JSON.stringify([renamed, session, platform.records.of(STREAMING_DESTINATIONS).list()]),
    ).not.toContain('very-secret')
  })
})

describe('events with a page of their own', () => {
  // The event form uses other names than a session: name instead of title, and date_time_start
  // instead of scheduled_start.
  const fields = {
    name: 'Yoga',
    status: 'scheduled',
    date_time_start: START,
    timezone: 'America/New_York',
    require_registration: true,
  }

  it('refuse texts that are much too long, because everybody who registers waits until they are read', async () => {
    const { id } = (await ask('POST', '/api/entities/event', fields)).body
    // The label is 120,000 characters long. Creating and updating are both tried, so that neither
    // way gets around the limit.
    const long = { custom_registration_fields: [{ id: 'why', label: 'why '.repeat(30_000) }] }
    const answers = [
      await ask('POST', '/api/entities/event', { ...fields, ...long }),
      await ask('PUT', `/api/entities/event/${id}`, long),
    ]
    expect(answers.map(({ status }) => status)).toEqual([413, 413])
  })

  it('have a session whose room name is short enough for the links in all mails and calendar files', async () => {
    const { linkedMeetingId } = (await ask('POST', '/api/entities/event', fields)).body
    // Sends 90,000 characters. The id is cut to 200 rather than refused.
    const { body } = await ask('PUT', `${SESSIONS}/${linkedMeetingId}`, { room_id: 'room '.repeat(18_000) })
    expect(body.roomId).toHaveLength(200)
  })

  it('get a session, and know how many of its seats are taken', async () => {
    const { id, linkedMeetingId } = (
      await ask('POST', '/api/entities/event', { ...fields, capacity_total: 2 })
    ).body
    // Registers one person for the session, not for the page; the page has to count the seats
    // through its link.
    await ask('POST', '/api/entities/webinar-registration', {
      webinar_id: linkedMeetingId,
      email: 'rae@x.io',
      status: 'registered',
    })
    // The form sends back a number of free seats that knows nothing of the registration. The
    // platform works it out itself: 5 seats less 1 taken are 4.
    const { body } = await ask('PUT', `/api/entities/event/${id}`, {
      capacity_total: 5,
      capacity_remaining: 5,
    })
    expect(body.capacityRemaining).toBe(4)
    expect((await ask('GET', `${SESSIONS}/${linkedMeetingId}`)).body).toMatchObject({
      title: 'Yoga',
      capacityLimit: 5,
      hostEmail: 'host@example.com',
    })
    // Turning the person away frees the seat, and the page shows it without being saved again.
    await ask('PATCH', `/api/rooms/webinars/${linkedMeetingId}/registrants/rae@x.io/turn-away`)
    expect((await ask('GET', `/api/entities/event/${id}`)).body.capacityRemaining).toBe(5)
  })

  it('follow their session to its new time, and keep it when their picture changes', async () => {
    const { id, linkedMeetingId } = (await ask('POST', '/api/entities/event', fields)).body
    const moved = '2037-04-06T13:00:00.000Z'
    // Changes the session only; the page showed the old time and has to follow.
    await change(linkedMeetingId, { scheduled_start: moved, require_registration: false })
    expect((await platform.call('GET', `/api/entities/event/${id}`)).body.date_time_start).toBe(moved)
    await change(linkedMeetingId, { description: 'Bring a mat.', registration_hero_image_url: '/mat.png' })
    expect((await ask('GET', `/api/entities/event/${id}`)).body).toMatchObject({
      description: 'Bring a mat.',
      requireRegistration: false,
      coverImageUrl: '/mat.png',
    })
    // Makes the subheadline equal to the description. From then on it counts as a copy, and the
    // next change of the description replaces it.
    await ask('PUT', `/api/entities/event/${id}`, { hero_subheadline: 'Bring a mat.' })
    await ask('PUT', `/api/entities/event/${id}`, { description: 'Mats are here.' })
    expect((await ask('GET', `/api/entities/event/${id}`)).body.heroSubheadline).toBe('Mats are here.')
    // Saving a new picture on the page must not write an old start or registration setting back to
    // the session.
    await ask('PUT', `/api/entities/event/${id}`, { cover_image_url: '/yoga.png' })
    expect((await ask('GET', `${SESSIONS}/${linkedMeetingId}`)).body).toMatchObject({
      scheduledStart: moved,
      requireRegistration: false,
      registrationHeroImageUrl: '/yoga.png',
    })
  })

  // The room in the link has to be the one that the session names, for all three types.
  it.each(['meeting', 'live_stream', 'webinar'])('can be started by their link: a %s', async (event_type) => {
    const { linkedMeetingId } = (await ask('POST', '/api/entities/event', { ...fields, event_type })).body
    const { roomId, meetingLink } = (await ask('GET', `${SESSIONS}/${linkedMeetingId}`)).body
    expect(meetingLink).toContain(`/Studio?roomId=${roomId}`)
  })

  it('hand the destinations of their stream to its session, where Go Live finds them', async () => {
    // The form keeps the ids within its settings, and the session has them under another name in
    // its streaming settings.
    const streamingTo = (...ids: string[]) => ({ settings: { stream_destination_ids: ids } })
    const { id, linkedMeetingId } = (
      await ask('POST', '/api/entities/event', { ...fields, event_type: 'live_stream', ...streamingTo('a') })
    ).body
    const read = async () => (await ask('GET', `${SESSIONS}/${linkedMeetingId}`)).body.streamingSettings
    expect(await read()).toEqual({ selected_destination_ids: ['a'] })
    // The session now has another choice than the page, as if it had been made in the studio.
    await change(linkedMeetingId, {
      streaming_settings: { enable_chat: false, selected_destination_ids: ['c'] },
    })
    // The page sends the destination that it already had, along with a new name. That is no change
    // of destinations, so the session's choice stays.
    await ask('PUT', `/api/entities/event/${id}`, { name: 'Tour', ...streamingTo('a') })
    expect(await read()).toEqual({ enable_chat: false, selected_destination_ids: ['c'] })
    // Now the page's list does change, and it replaces the session's. The chat setting next to it
    // must survive.
    await ask('PUT', `/api/entities/event/${id}`, streamingTo('a', 'b'))
    expect(await read()).toEqual({ enable_chat: false, selected_destination_ids: ['a', 'b'] })
  })

  it('and the schedule show the same visibility of a live stream, whichever of the two changed it', async () => {
    const stream = { ...fields, event_type: 'live_stream', visibility: 'private' }
    const { id, linkedMeetingId } = (await ask('POST', '/api/entities/event', stream)).body
    // Reads both sides together: the visibility of the page and the privacy of its session.
    const read = async () => {
      const { visibility } = (await ask('GET', `/api/entities/event/${id}`)).body
      return [visibility, (await ask('GET', `${SESSIONS}/${linkedMeetingId}`)).body.streamingSettings.privacy]
    }
    // A private page only says that the stream is hidden, which becomes 'unlisted'. The stricter
    // 'private' has to be chosen in the streaming settings.
    expect(await read()).toEqual(['private', 'unlisted'])
    await change(linkedMeetingId, { streaming_settings: { privacy: 'public' } })
    expect(await read()).toEqual(['public', 'public'])
    await change(linkedMeetingId, { streaming_settings: { privacy: 'private' } })
    expect(await read()).toEqual(['private', 'private'])
    // An unrelated change must not turn 'private' into 'unlisted', although both are hidden.
    await ask('PUT', `/api/entities/event/${id}`, { name: 'Tour' })
    expect(await read()).toEqual(['private', 'private'])
    await ask('PUT', `/api/entities/event/${id}`, { visibility: 'public' })
    expect(await read()).toEqual(['public', 'public'])
  })

  it('delete their session with them if it was never published, and keep it otherwise', async () => {
    // Tells whether the session is still there after its page has been deleted.
    const leaves = async (status: string) => {
      const { id, linkedMeetingId } = (await ask('POST', '/api/entities/event', { ...fields, status })).body
      await ask('DELETE', `/api/entities/event/${id}`)
      return (await ask('GET', `${SESSIONS}/${linkedMeetingId}`)).status === 200
    }
    expect([await leaves('draft'), await leaves('scheduled')]).toEqual([false, true])
  })

  it('repeat at the same time of day, and by one rule however often it is sent', async () => {
    const { id } = (await ask('POST', '/api/entities/event', fields)).body
    // Mondays and Thursdays from March 2, four dates in all.
    const rule = { template_event_id: id, frequency: 'weekly', days_of_week: [1, 4], max_occurrences: 4 }
    const { body } = await ask('POST', '/api/entities/recurring-event-rule', rule)
    // Sends the same rule again, as a form does when it is submitted twice. Four events, not
    // eight, must result.
    await ask('POST', '/api/entities/recurring-event-rule', rule)
    const events: { dateTimeStart: string; linkedMeetingId: string }[] = (
      await ask('GET', `/api/entities/event?recurring_rule_id=${body.id}&sort=date_time_start`)
    ).body
    // Cuts the month, day and time out of each start. The time in UTC goes from 14:00 to 13:00
    // with summer time on March 8, so the local time stays 9:00.
    expect(events.map(({ dateTimeStart }) => dateTimeStart.slice(5, 16))).toEqual([
      '03-02T14:00',
      '03-05T14:00',
      '03-09T13:00',
      '03-12T13:00',
    ])
    // The sessions need the rule's id as well, not just their pages.
    for (const { linkedMeetingId } of events)
      expect((await ask('GET', `${SESSIONS}/${linkedMeetingId}`)).body.recurringRuleId).toBe(body.id)
  })
})
