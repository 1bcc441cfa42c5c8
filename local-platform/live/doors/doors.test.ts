/*
 * Drives the platform through its HTTP calls and room sockets to pin down who gets into a room,
 * why others are turned away, and what a link tells people before they come. A page asks the door,
 * which answers with a refusal or with a grant and a media uid; then it connects its socket and
 * joins with that grant. Tests use `enter` for somebody who is simply inside, and take `askDoor`,
 * `connect` and `join` one by one for somebody who holds a grant but has not joined yet. What a
 * page carries decides whom it plays: token, participant id, client session, browser or grant.
 * Waiting is done with `moveClock`, and some records are changed directly to set the scene.
 */
import { expect, it } from 'vitest'
import { DAY_MS, HOUR_MS } from '@protocol/durations'
import { screenShareUidFor } from '@protocol/mediaUids'
import { hashPassword } from '../../accounts/users/passwords'
import { USERS } from '../../accounts/users/users'
import { sessionsIn } from '../../events/eventRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

/**
 * The tests share this one harness and use the same few rooms, above all `demo`. They count on
 * finding that room without a running meeting: the first one expects `ROOM_NOT_STARTED` there,
 * although many others open it.
 */
const test = startLiveTest()
/**
 * Goes into `toMatchObject`, so it fixes the status and the code and lets an answer carry more,
 * such as a `reason`. Refusals that come with another status need their own check, like the 429
 * after too many passwords.
 */
const refusal = (code: string) => ({ status: 403, body: { code } })

it('opens with the host, and shows a guest only what a guest may see', async () => {
  const gus = test.page('Gus')
  // Gus asks before any host has come, so the room has no state and the door is not open. The same
  // guest gets in two lines later, which shows that only the host was lacking.
  expect(await gus.askDoor()).toMatchObject(refusal('ROOM_NOT_STARTED'))
  const hana = await test.host().enter()
  await gus.enter()
  expect(await hana.next('meeting-state:participant-joined')).toMatchObject({ name: 'Gus', role: 'attendee' })

  const { snapshot } = (await gus.snapshot()).body
  expect(snapshot).toMatchObject({ hostId: hana.participantId, hostName: 'Hana' })
  // The session id begins with the name of the room. What follows the dash is left open here.
  expect(snapshot.sessionId).toMatch(/^demo-/)
  // An id in the query proves nothing.
  const stranger = test.page('Sid', { participantId: gus.participantId })
  // Sid uses the participant id of Gus, who is inside, but has no grant of his own. Reading the
  // room takes more than an id, since the others in a meeting can see it.
  expect((await stranger.snapshot()).status).toBe(403)
})

it('tells people that a room is switched off, unless its host is expected for a planned event', async () => {
  const rooms = test.platform.records.of(ROOMS)
  // Written into the record directly, so no host and no settings page take part. The door then
  // keeps its usual code and adds a `reason`, by which a page can tell a room that is switched off
  // from one whose host is merely late.
  rooms.update(rooms.find({ roomPermalink: 'demo' })!.id, { isActive: false })
  const { body } = await test.page('Gus').askDoor()
  expect(body).toMatchObject({ code: 'ROOM_NOT_STARTED', reason: 'room_switched_off' })
  const viewer = { body: { viewerSessionId: 'Sam' } }
  // Viewers come by a door of their own, which answers with `admitted: false` instead of an error
  // code. Both doors have to give the same reason.
  const answer = await test.platform.call('POST', '/api/webinar-viewer/demo/admit', viewer)
  expect(answer.body).toMatchObject({ admitted: false, reason: 'room_switched_off' })

  const plan = { title: 'Board', room_id: 'demo', session_type: 'meeting', scheduled_start: new Date() }
  const token = await test.platform.signIn()
  await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })
  const early = (await test.page('Gus').askDoor()).body
  // The code stays the same and only the reason goes: the room is still switched off, but a
  // meeting planned for now means that waiting makes sense. Compared as a pair, because
  // `toMatchObject` on the code alone would not notice a reason that is still there.
  expect([early.code, early.reason]).toEqual(['ROOM_NOT_STARTED', undefined])
})

it('finds a room by any of its names, and tells unknown names', async () => {
  // The name is encoded because the first lookup has spaces around it. That ` DEMO ` finds the
  // room `demo` shows that neither outer spaces nor capitals matter.
  const lookUp = (name: string) =>
    test.platform.call('GET', `/api/element/meeting-by-name?name=${encodeURIComponent(name)}`)
  expect((await lookUp(' DEMO ')).body).toMatchObject({
    meeting: { roomId: 'demo', role: 'guest' },
    notStarted: true,
  })
  expect((await lookUp('nowhere')).status).toBe(400)
  const secret = (await lookUp('secret')).body.meeting
  expect(secret).toMatchObject({ requirePassword: true })
  // Searches the whole answer as text, so that a password hash is noticed under whatever field it
  // might slip out. Hashes carry the word `scrypt`.
  expect(JSON.stringify(secret)).not.toContain('scrypt')
})

it('keeps the people of a running meeting together when its room gets another address', async () => {
  const [token, room] = [await test.platform.signIn(), 'old-address']
  // Creates a room or changes one, depending on the path: `/api/rooms` makes a new one, and with
  // an id behind it the same body gives that room its new address.
  const save = (path: string, roomPermalink: string, roomName = 'Weekly talk') =>
    test.platform.call('POST', path, { token, body: { roomName, roomPermalink } })
  const { id } = (await save('/api/rooms', room)).body.data
  await test.host({ room }).enter()
  const gus = await test.page('Gus', { room }).enter()
  await save(`/api/rooms/${id}`, 'new-address')
  gus.close()
  await gus.connect()
  // Three ways back, each of which has to find the running meeting by the address that the page
  // still knows: the socket, the door and the snapshot. Gus lost his connection after the address
  // had changed, so none of them can lean on an open link.
  expect([await gus.join(), (await gus.askDoor()).status, (await gus.snapshot()).status]).toEqual([
    'in',
    200,
    200,
  ])
  // Nia comes by the new address and is still given the media channel of the old one. With a
  // channel named after the new address she would be in the same room but hear nobody.
  expect((await test.page('Nia', { room: 'new-address' }).askDoor()).body.mediaChannel).toBe(room)
  // Another room would get those who come back by the address under which the meeting still runs.
  const { id: otherId } = (await save('/api/rooms', 'other-address', 'Other talk')).body.data
  // The old address stays reserved for as long as the meeting runs under it, although no room
  // record has it any more. The room that it came from may take it back, as the last line of the
  // test shows.
  expect((await save(`/api/rooms/${otherId}`, room, 'Other talk')).body.code).toBe('ROOM_URL_TAKEN')
  await test.platform.restart()
  await gus.connect()
  // Asked again after a restart, because the link between the old address and the renamed room
  // must outlive the memory of the process.
  expect([await gus.join(), (await gus.askDoor()).body.mediaChannel]).toEqual(['in', room])
  expect((await save(`/api/rooms/${id}`, room)).status).toBe(200)
})

it('tells a tab that its meeting is over, but not when it comes for the next one a week later', async () => {
  const hana = await test.host().enter()
  const { grant } = await test.page('Gus').enter()
  await hana.ask('meeting-state:end')
  // The lookup is a plain GET without a session, so the grant goes along in a header. It is what
  // tells the platform that this tab was inside the meeting that ended.
  const headers = { 'X-Halvo-Admission': grant ?? '' }
  const lookUp = async () =>
    (await test.platform.call('GET', '/api/element/meeting-by-name?name=demo', { headers })).body.meeting
  expect(await lookUp()).toMatchObject({ meetingEnded: true, previousSessionEnded: true })
  await test.moveClock(7 * DAY_MS)
  // Two answers that part after a week: `previousSessionEnded` stays true, because the sitting of
  // this grant is still over, while `meetingEnded` turns false, so that the page offers the next
  // meeting instead of a farewell.
  expect(await lookUp()).toMatchObject({ meetingEnded: false, previousSessionEnded: true })
})

it('does not tell a tab that was in one meeting that the next one of its link is over', async () => {
  const token = await test.platform.signIn()
  const room_id = test.platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!.id
  const path = '/api/entities/scheduled-meeting'
  const plan = async (title: string, aheadMs: number, more = {}) => {
    const scheduled_start = new Date(Date.now() + aheadMs).toISOString()
    const body = { title, room_id, scheduled_start, session_type: 'meeting', ...more }
    return (await test.platform.call('POST', path, { token, body })).body.id as string
  }
  const series = { recurringEvent: true, frequency: 'weekly', recurrenceEndDate: '2099-01-01' }
  // Both meetings are planned, but the pattern takes only the first id. `Review` is needed just by
  // its title, and `Class` by its id too, because the host joins for it.
  const [scheduledMeetingId] = [await plan('Class', 0, series), await plan('Review', DAY_MS)]
  const called = await plan('Called off', DAY_MS)
  await test.platform.call('PUT', `${path}/${called}`, { token, body: { status: 'cancelled' } })
  const hana = await test.host({ join: { scheduledMeetingId } }).enter()
  const { grant } = await test.page('Gus').enter()
  const headers = { 'X-Halvo-Admission': grant ?? '' }
  const lookUp = async (eventName: string) => {
    const query = new URLSearchParams({ name: room_id, eventName })
    return (await test.platform.call('GET', `/api/element/meeting-by-name?${query}`, { headers })).body
      .meeting
  }
  const isOtherLive = async (eventName: string) => (await lookUp(eventName)).isOtherLive === true
  // The host is in `Class`. A link without an event name and the link of `Class` itself lead to
  // what is running; only `Review` is told that another meeting is live. `isOtherLive` may be
  // absent, hence the comparison with `true` in the helper.
  expect(await Promise.all(['', 'Class', 'Review'].map(isOtherLive))).toEqual([false, false, true])
  await hana.ask('meeting-state:end')
  const isOver = async (eventName: string) => {
    const { meetingEnded, isCancelled = false } = await lookUp(eventName)
    return [meetingEnded, isCancelled]
  }
  // Gus's grant is from `Class`, so the bare link and the link of `Class` say that it is over,
  // even though the series goes on next week. `Review` is tomorrow and stays open. The meeting
  // that was called off counts as cancelled, not as ended.
  expect(await Promise.all(['', 'Class', 'Review', 'Called off'].map(isOver))).toEqual([
    [true, false],
    [true, false],
    [false, false],
    [false, true],
  ])
})

it('tells each guest about their own meeting, where several in one room have one title', async () => {
  const token = await test.platform.signIn()
  const path = '/api/entities/scheduled-meeting'
  // The title and the room are the same for each lesson, so neither can tell them apart. Only the
  // invitee and the date differ, and the answer has to be found through the guest's own link.
  const plan = async (email: string, days: number) => {
    const scheduled_start = new Date(Date.now() + days * DAY_MS).toISOString()
    const body = {
      title: 'Lesson',
      room_id: 'demo',
      session_type: 'meeting',
      scheduled_start,
      invitees: [email],
    }
    const { id } = (await test.platform.call('POST', path, { token, body })).body
    return { id, scheduled_start }
  }
  const linkTo = async (email: string) => {
    const mails: { to: string; text: string }[] = (await test.platform.call('GET', '/local/outbox')).body
    // An outbox may hold several mails to one address, so the text must contain a link to the
    // studio as well. The pattern below takes the part from the question mark to the next white
    // space, which is the query of the link. With no such mail the query would be empty, and the
    // lookups would fail their checks.
    const mail = mails.find(({ to, text }) => to === email && text.includes('/Studio?'))
    const query = new URLSearchParams(mail?.text.match(/\/Studio\?(\S+)/)?.[1])
    query.set('name', 'demo')
    return query
  }
  const lookUp = async (link: URLSearchParams) =>
    (await test.platform.call('GET', `/api/element/meeting-by-name?${link}`)).body.meeting
  const [gus, ida] = [await plan('gus@example.com', 1), await plan('ida@example.com', 4)]
  const [linkOfGus, linkOfIda] = [await linkTo('gus@example.com'), await linkTo('ida@example.com')]
  expect((await lookUp(linkOfGus)).planned.scheduled_start).toBe(gus.scheduled_start)
  expect((await lookUp(linkOfIda)).planned.scheduled_start).toBe(ida.scheduled_start)
  await test.platform.call('PUT', `${path}/${ida.id}`, { token, body: { status: 'cancelled' } })
  // Ida's lesson is cancelled while that of Gus, with the same title in the same room, still
  // stands. Had the lookup gone by title, she would have been told about his.
  expect((await lookUp(linkOfIda)).isCancelled).toBe(true)
  // Many come to their next lesson by the link of the last one.
  await test.moveClock(DAY_MS)
  const hana = await test.host({ join: { scheduledMeetingId: gus.id } }).enter()
  await hana.ask('meeting-state:end')
  await test.moveClock(2 * DAY_MS)
  const anew = await plan('ida@example.com', 7)
  // The link in Ida's first mail belongs to a cancelled lesson, and still leads to the new one
  // once she is invited again. The new lessons of the two guests are planned a day apart, so a
  // mix-up would show in the start.
  expect((await lookUp(linkOfIda)).planned.scheduled_start).toBe(anew.scheduled_start)
  const { scheduled_start } = await plan('gus@example.com', 8)
  // The same for a lesson that was really held: the host has ended the one of Gus's link, yet the
  // link does not call the meeting over as soon as his next one is planned.
  expect(await lookUp(linkOfGus)).toMatchObject({ meetingEnded: false, planned: { scheduled_start } })
})

// Runs twice: once with the hosts in a planned event, once in a call that they opened without
// naming one. In the second case the platform has no event to compare with and must still see that
// this is not `Review`.
it.each(['Lunch', 'a call of no event'])(
  'tells guests who are days early when they are expected, while the hosts are in %s',
  async (held) => {
    const token = await test.platform.signIn()
    const plan = async (title: string, startMs: number) => {
      const scheduled_start = new Date(startMs).toISOString()
      const body = { title, room_id: 'demo', session_type: 'meeting', scheduled_start }
      const { id } = (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body }))
        .body
      return { id, planned: { scheduled_start } }
    }
    const lunch = await plan('Lunch', Date.now())
    const { planned } = await plan('Review', Date.now() + DAY_MS)
    await test.host({ join: held === 'Lunch' ? { scheduledMeetingId: lunch.id } : {} }).enter()
    const lookUp = async (title: string) =>
      (await test.platform.call('GET', `/api/element/meeting-by-name?name=demo&eventName=${title}`)).body
        .meeting
    expect(await lookUp('Review')).toMatchObject({ isOtherLive: true, planned })
    // `Lunch` begins right away, so its guests are not told to come later, whether the running
    // call is theirs or not. Checks that the field is missing, not merely empty.
    expect(await lookUp('Lunch')).not.toHaveProperty('planned')
  },
)

it('still says when a meeting was planned that nobody held last week', async () => {
  const scheduled_start = new Date(Date.now() + HOUR_MS).toISOString()
  const body = { title: 'Lost call', room_id: 'demo', session_type: 'meeting', scheduled_start }
  const token = await test.platform.signIn()
  await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })
  // The meeting was due an hour from the start of the test, so after seven days its time has
  // passed by six days and 23 hours. Nobody opened or completed it, and therefore it does not
  // count as ended; the guest still learns when it should have been.
  await test.moveClock(7 * DAY_MS)
  const path = '/api/element/meeting-by-name?name=demo&eventName=Lost%20call'
  const { meeting } = (await test.platform.call('GET', path)).body
  expect(meeting).toMatchObject({ meetingEnded: false, planned: { scheduled_start } })
})

it('says before an empty room which webinar comes next, and when, to people who want to watch by a link of the room', async () => {
  const token = await test.platform.signIn()
  const { data } = (await test.platform.call('POST', '/api/rooms', { token, body: { roomName: 'Shows' } }))
    .body
  const room_id: string = data.id
  const plan = async (title: string, days: number, more = {}) => {
    const scheduled_start = new Date(Date.now() + days * DAY_MS).toISOString()
    const body = { title, room_id, session_type: 'webinar', scheduled_start, ...more }
    const { id } = (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
    return { id: id as string, scheduled_start }
  }
  const readPlan = async (name: string) =>
    (await test.platform.call('GET', `/api/element/meeting-by-name?name=${name}`)).body.meeting
  // What is planned before the fourth day must not be announced, each for one reason of its own: a
  // meeting instead of a webinar, a webinar for invited people, a private one, and one that is
  // cancelled. A lookup that forgot one of these rules would name an earlier show than `Autumn
  // show`.
  await plan('Call with Gus', 1, { session_type: 'meeting' })
  await plan('For Ida', 2, { invitees: ['ida@example.com'] })
  await plan('Secret show', 2, { visibility: 'private' })
  const { id } = await plan('Called off', 3)
  const path = `/api/entities/scheduled-meeting/${id}`
  await test.platform.call('PUT', path, { token, body: { status: 'cancelled' } })
  const next = await plan('Autumn show', 4, { require_registration: true })
  // The fifth day also has a show that may be announced. It proves that the nearest one is taken,
  // not the one that was entered last.
  await plan('Winter show', 5)
  const { scheduled_start } = next
  const { nextShow, planned } = await readPlan(room_id)
  expect(nextShow).toMatchObject({ scheduled_start, title: 'Autumn show', registerFor: next.id })
  expect(planned, 'who comes for a call does not read that it begins in four days').toBeUndefined()
  test.platform.records.of(ROOMS).update(room_id, { requirePassword: true })
  const { nextShow: start } = await readPlan(room_id)
  // Once the room has a password, people before it learn when the show begins and how long it
  // takes. The title and the id for registering are held back. The list of keys is compared as a
  // whole, so that a new field cannot join them unnoticed.
  expect(Object.keys(start)).toEqual(['scheduled_start', 'duration_minutes'])
})

it('tells people with an earlier invitation that the meeting is now in another room', async () => {
  const token = await test.platform.signIn()
  const [from, to] = ['demo', 'show'].map(
    (roomPermalink) => test.platform.records.of(ROOMS).find({ roomPermalink })!.id,
  )
  const path = '/api/entities/scheduled-meeting'
  const body = { title: 'Board', room_id: from, session_type: 'meeting', scheduled_start: new Date() }
  const { id } = (await test.platform.call('POST', path, { token, body })).body
  const move = (room_id?: string) => test.platform.call('PUT', `${path}/${id}`, { token, body: { room_id } })
  // By default this asks as a stranger with the old link: no token, no grant, the title `Board`
  // and the room from which the meeting moves. Each check below changes one of these.
  const isElsewhere = async (options = {}, eventName = 'Board', name = from!) => {
    const query = new URLSearchParams({ name, eventName })
    const { body: found } = await test.platform.call('GET', `/api/element/meeting-by-name?${query}`, options)
    return found.meeting.isElsewhere
  }
  expect(await isElsewhere()).toBe(false)
  await move(to)
  // A registrant's link names its event, and says the same.
  const ownLink = `/api/element/meeting-by-name?name=${from}&webinarId=${id}&r=sealed`
  expect((await test.platform.call('GET', ownLink)).body.meeting.isElsewhere).toBe(true)
  // Another meeting runs in the old room now. Its people may come back by any link.
  await test.host().enter()
  const { grant } = await test.page('Gus').enter()
  const ofThoseInside = { headers: { 'X-Halvo-Admission': grant ?? '' } }
  expect([await isElsewhere(), await isElsewhere({}, 'Board', to)]).toEqual([true, false])
  // Two kinds of people must not be sent away from the old room, although the title they ask for
  // has moved: its host, who is signed in, and Gus, whose grant is for the meeting that runs there
  // now.
  expect([await isElsewhere({ token }), await isElsewhere(ofThoseInside)]).toEqual([false, false])
  // A title that never was planned here and a link without a title give no ground to send anybody
  // elsewhere.
  expect([await isElsewhere({}, 'Lunch'), await isElsewhere({}, '')]).toEqual([false, false])
  await move(from)
  expect([await isElsewhere(), await isElsewhere({}, 'Board', to)]).toEqual([false, true])

  // Another of that title was held before, and this one is renamed.
  const [start, end] = [3, 2].map((hours) => new Date(Date.now() - hours * 3_600_000).toISOString())
  const earlier = { ...body, scheduled_start: start, duration_minutes: 30 }
  const held = (await test.platform.call('POST', path, { token, body: earlier })).body
  // Completed through the records, because only there can the test set when it began and ended.
  // Completing it by a call would not put the end two hours back.
  sessionsIn(test.platform).update(held.id, { status: 'completed', startedAt: start, endedAt: end })
  await move(to)
  expect(await isElsewhere()).toBe(true)
  await test.platform.call('PUT', `${path}/${id}`, { token, body: { title: 'Board and staff' } })
  // Old invitations still carry the title `Board`, which by now only the meeting held earlier has.
  // The renamed one must be found by its former title as well.
  expect(await isElsewhere()).toBe(true)
})

it('tells people who open the link of a past meeting that it is over, unless another one of its name is planned', async () => {
  const token = await test.platform.signIn()
  const { id: room_id, name } = test.platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
  const plan = async (aheadMs: number, title = 'Board', session_type = 'meeting', series = {}) => {
    const scheduled_start = new Date(Date.now() + aheadMs).toISOString()
    const body = { title, room_id, scheduled_start, session_type, ...series }
    return (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body.id
  }
  // Marks an event as completed without anybody having met. What the lookup says afterwards
  // depends on the kind of event, on its planned start and on how long ago this was.
  const complete = async (id: string) =>
    test.platform.call('PUT', `/api/entities/scheduled-meeting/${id}`, {
      token,
      body: { status: 'completed' },
    })
  const isOver = async (eventName = 'Board') => {
    const query = new URLSearchParams({ name: room_id, eventName })
    return (await test.platform.call('GET', `/api/element/meeting-by-name?${query}`)).body.meeting
      .meetingEnded
  }
  await complete(await plan(0))
  await complete(await plan(0, 'Show', 'live_stream'))
  // A 48th of a day is half an hour. This stream is completed before it was due, which counts as a
  // trial, while `Show` was due at once and therefore counts as held.
  await complete(await plan(DAY_MS / 48, 'Later show', 'live_stream'))
  // The first ten characters of an ISO date are the day alone. With the end eight days ahead, a
  // weekly series has two dates, on day 0 and day 7; day 14 is past the end.
  const recurrenceEndDate = new Date(Date.now() + 8 * DAY_MS).toISOString().slice(0, 10)
  const series = { recurringEvent: true, frequency: 'weekly', recurrenceEndDate }
  await complete(await plan(0, 'Class', 'meeting', series))
  // Hosts come back to a meeting, and to a live stream that they have only tried out; one that was held is over for good.
  expect([await isOver(), await isOver('Show'), await isOver('Later show')]).toEqual([false, true, false])
  await test.moveClock(DAY_MS / 24)
  // An hour after its completion even the meeting is over. Just before, it was not, because its
  // hosts might have come back to it.
  expect(await isOver()).toBe(true)
  await test.moveClock(DAY_MS)
  // Only a title that belongs to a past meeting is called over. `Lunch` was never planned, and the
  // name of the room itself stands for whatever is held there next.
  expect([await isOver(), await isOver('Lunch'), await isOver(name)]).toEqual([true, false, false])
  const next = await plan(2 * DAY_MS)
  // `Board` opens again because another of that title is planned, and `Class` was never closed for
  // good, since its second date is still to come.
  expect([await isOver(), await isOver('Class')]).toEqual([false, false])
  const renamed = { token, body: { title: 'Board and staff' } }
  await test.platform.call('PUT', `/api/entities/scheduled-meeting/${next}`, renamed)
  // The next meeting is now called `Board and staff`, but the link that people have says `Board`.
  // It still leads to the renamed one, so it is not over.
  expect(await isOver()).toBe(false)
  // The second date of the class was its last.
  await test.moveClock(8 * DAY_MS)
  expect(await isOver('Class')).toBe(true)
})

it.each([
  ['scheduled-meeting', { session_type: 'live_stream', scheduled_start: new Date(Date.now() + DAY_MS) }],
  ['event', { event_type: 'meeting', date_time_start: new Date(Date.now() + DAY_MS), status: 'scheduled' }],
])(
  'tells guests of a %s with a room of its own when it begins, and that it is cancelled',
  async (kind, plan) => {
    const token = await test.platform.signIn()
    const body = { title: 'Premiere', ...plan }
    const made = (await test.platform.call('POST', `/api/entities/${kind}`, { token, body })).body
    // An event answers with the id of the meeting that was made for it, a scheduled meeting with
    // its own id. Either way the test ends up with the session, which knows the room that was made
    // along with it.
    const session = sessionsIn(test.platform).need(made.linkedMeetingId ?? made.id)
    const query = new URLSearchParams({ name: String(session.roomId), eventName: 'Premiere' })
    const lookUp = async () => (await test.platform.call('GET', `/api/element/meeting-by-name?${query}`)).body
    expect((await lookUp()).meeting.planned).toMatchObject({ scheduled_start: session.scheduledStart })
    const cancelled = { token, body: { status: 'cancelled' } }
    await test.platform.call('PUT', `/api/entities/scheduled-meeting/${session.id}`, cancelled)
    expect((await lookUp()).meeting.isCancelled).toBe(true)
  },
)

it('never tells its host that a room is over, because they can open it again', async () => {
  const hana = await test.host().enter()
  await hana.ask('meeting-state:end')
  // Hana sends the grant of the ended meeting just as Gus does in the test of the tab that is told
  // so. The difference is her token: as host she gets `false` for both fields, where he gets
  // `true`.
  const headers = { 'X-Halvo-Admission': hana.grant ?? '' }
  const token = await test.platform.signIn()
  const { body } = await test.platform.call('GET', '/api/element/meeting-by-name?name=demo', {
    headers,
    token,
  })
  expect(body.meeting).toMatchObject({ role: 'host', meetingEnded: false, previousSessionEnded: false })
})

it('asks for the password of a room, and takes no other', async () => {
  await test.host({ room: 'secret' }).enter()
  const guest = test.page('Gus', { room: 'secret' })
  const verify = (password: string, registrationDevice?: string) =>
    test.platform.call('POST', '/api/element/verify-room-password', {
      body: { name: 'secret', password, registrationDevice },
    })
  // One letter short of the real password, and sent without naming a browser. It does not count
  // against `pupil`, whose guesses come next.
  expect((await verify('open sesam')).body).toMatchObject({ valid: false })
  expect(await guest.askDoor()).toMatchObject(refusal('ROOM_PASSWORD_REQUIRED'))
  // Too many guesses keep out only the one who guesses, and nobody else behind that address.
  for (let guess = 0; guess < 11; guess += 1) await verify(`guess ${guess}`, 'pupil')
  // The password is right this time. After eleven wrong guesses from this browser it is not even
  // looked at, so the answer is 429 and not `valid: true`.
  expect((await verify('open sesame', 'pupil')).status).toBe(429)
  // A class behind one address types the password at the same time.
  const answers = await Promise.all(Array.from({ length: 30 }, () => verify('open sesame')))
  expect(answers.filter(({ body }) => body.valid)).toHaveLength(30)
  const { accessToken } = answers[0]!.body
  expect(await guest.askDoor({ roomPasswordToken: accessToken })).toMatchObject({ status: 200 })

  // Nobody comes in by a former password of the room, but people who are inside stay.
  const nia = test.page('Nia', { room: 'secret', door: { roomPasswordToken: accessToken } })
  await nia.enter()
  const rooms = test.platform.records.of(ROOMS)
  // Swaps the hash after both have got their grants. A grant carries a mark of the password at
  // that time, which `refusalSinceEntry` compares with the present one. Gus has only asked the
  // door, so the mismatch stops him; Nia was inside already and may return.
  rooms.update(rooms.find({ roomPermalink: 'secret' })!.id, { passwordHash: await hashPassword('another') })
  await guest.connect()
  expect(await guest.join()).toBe('door_changed')
  nia.close()
  await nia.connect()
  expect(await nia.join()).toBe('in')
})

it('lets nobody into a private room who is signed out, and others as usual', async () => {
  await test.host({ room: 'board-room' }).enter()
  expect(await test.page('Gus', { room: 'board-room' }).askDoor()).toMatchObject(
    refusal('PRIVACY_AUTH_REQUIRED'),
  )
  const token = await test.platform.signIn('other@example.com')
  // Only this one refusal is ruled out. Whether the signed-in visitor gets in for other reasons is
  // not the matter of this test.
  expect(await test.page('Other', { room: 'board-room', token }).askDoor()).not.toMatchObject(
    refusal('PRIVACY_AUTH_REQUIRED'),
  )

  // Sid has a grant from the time when the room was open to everybody. It is not good any more.
  const { settings } = await test.host().enter()
  const [sid, gus] = [test.page('Sid'), await test.page('Gus').enter()]
  await sid.askDoor()
  const id = test.platform.records.of(ROOMS).find({ roomPermalink: 'demo' })?.id
  await test.platform.call('POST', `/api/rooms/${id}`, { token: settings.token, body: { privacyMode: true } })
  await sid.connect()
  // Neither of them has an account, and both grants are from before the change. What parts them is
  // that Gus had entered while Sid had only asked at the door.
  expect([await sid.join(), await gus.join()]).toEqual(['door_changed', 'in'])
})

it('keeps newcomers out of a locked room, but not those who were inside', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:host-controls-update', { controls: { meetingLocked: true } })
  expect(await test.page('Nia').askDoor()).toMatchObject(refusal('MEETING_LOCKED'))
  gus.close()
  // A minute without a connection is enough for the room to count somebody as gone, as the test of
  // people who had left shows. Gus returns after that, so it is his having been inside that opens
  // the locked door, not a link that still holds.
  await test.moveClock(60_000)
  await gus.enter()
})

it('lets people who have closed their tab of a locked meeting knock in a new one', async () => {
  const hana = await test.host().enter()
  // Calling this twice with one name gives two pages with different participant ids in the same
  // browser. The browser is what lets the door recognise somebody who has opened a new tab.
  const open = (name: string) => test.page(name, { door: { registrationDevice: `browser of ${name}` } })
  const [gus, ada] = [await open('Gus').enter(), await open('Ada').enter()]
  await ada.ask('meeting-state:leave', { leftOnPurpose: true })
  await hana.ask('meeting-state:host-controls-update', { controls: { meetingLocked: true } })
  await gus.closeTab()
  // Gus's old id is still among those admitted, and the new tab shares its browser, so
  // `describeEntrant` lets him knock. He does not walk in, because several people may use one
  // browser. Ada left on purpose before the lock, so she is treated like Nia, who was never
  // inside.
  expect(await open('Gus').askDoor()).toMatchObject(refusal('WAITING_ROOM_REQUIRED'))
  for (const name of ['Ada', 'Nia'])
    expect(await open(name).askDoor()).toMatchObject(refusal('MEETING_LOCKED'))
})

it('treats people who had left before the door was shut like newcomers', async () => {
  const hana = await test.host().enter()
  const [gus, mallory] = [await test.page('Gus').enter(), await test.page('Mallory').enter()]
  mallory.tell('meeting-state:leave')
  await mallory.all('')
  gus.close()
  // The clock may move on only after the room has noticed the lost link. Otherwise the minute
  // could pass before there is an absence to measure, and `connection_lost` would not come.
  await hana.next('meeting-state:participant-connection')
  await test.moveClock(60_000)
  await hana.next('meeting-state:participant-left', ({ reason }) => reason === 'connection_lost')
  await hana.ask('meeting-state:host-controls-update', { controls: { meetingLocked: true } })
  expect(await mallory.askDoor()).toMatchObject(refusal('MEETING_LOCKED'))
  // Both were gone when the door was locked, but only Mallory had left by her own doing. Gus had
  // lost his connection, and that does not cost him his way back.
  await gus.enter()
})

it('keeps a shut door closed after a ban for guests who were invented before it', async () => {
  const token = await test.platform.signIn('other@example.com')
  const hana = await test.host().enter()
  const sleeper = await test.page('Phone in a pocket').enter()
  const watcher = test.page('Phone that watches')
  await watcher.askDoor()
  await watcher.connect()
  const watching = { viewerSessionId: watcher.participantId, admissionGrant: watcher.grant }
  expect(await watcher.ask('meeting-state:viewer-join', watching)).toMatchObject({ ok: true })
  // Puts five minutes between the guests who were there early and those who come at about the same
  // time as Mallory. The outcome at the end depends on this gap, so shortening it changes what is
  // tested.
  await test.moveClock(300_000)
  const [spare, other] = [await test.page('Spare').enter(), await test.page('Other', { token }).enter()]
  const [mallory, gus] = [await test.page('Mallory').enter(), await test.page('Gus').enter()]
  watcher.close()
  for (const page of [sleeper, spare, other]) {
    page.close()
    // Waits for each page in turn, so that the room has seen all three links drop before the clock
    // moves on.
    await hana.next('meeting-state:participant-connection')
  }
  await test.moveClock(420_000)
  await hana.next('meeting-state:participant-left')
  await hana.ask('meeting-state:ban', { participantId: mallory.participantId })
  // Until the door is shut, the guest who was made up still gets in.
  expect((await spare.askDoor()).status).toBe(200)
  await hana.ask('meeting-state:host-controls-update', { controls: { meetingLocked: true } })
  gus.close()
  expect(await spare.askDoor()).toMatchObject(refusal('MEETING_LOCKED'))
  await spare.connect()
  // Spare has a fresh page connection but only the old grant. The socket must refuse him just as
  // the door does, or a grant from before the ban would be a way around the lock.
  expect(await spare.join()).toBe('meeting_locked')
  // Each of these differs from Spare in one respect: Gus was still connected when the ban fell,
  // Other has an account, and the sleeper had come long before Mallory. The watcher, who is asked
  // about next, had also been there early.
  for (const page of [gus, other, sleeper]) await page.enter()
  expect((await watcher.askDoor()).status).toBe(200)
})

it('gives nobody the identity of somebody else', async () => {
  const hana = await test.host().enter()
  const thief = test.page('Theo', { participantId: hana.participantId })
  expect(await thief.askDoor()).toMatchObject(refusal('PARTICIPANT_ID_IN_USE'))

  // A grant serves only the person, the media uid and the room it was made for.
  const gus = await test.page('Gus').enter()
  const other = await test.page('Olga', { grant: gus.grant! }).connect()
  // Olga sends her own id with the grant of Gus, so the two do not fit. When she takes over his id
  // and uid as well, they do fit, and then it is his being connected that stops her. With a single
  // character added, the grant does not open at all.
  expect(await other.join()).toBe('admission_identity_mismatch')
  expect(await other.join({ participantId: gus.participantId, agoraUid: gus.uid })).toBe(
    'active_identity_in_use',
  )
  expect(await other.join({ admissionGrant: `${gus.grant}x` })).toBe('admission_grant_required')
  // The media network knows people by their uid alone: it goes to the first who asked for it.
  const [first, second] = [test.page('Ann'), test.page('Bob')]
  await first.askDoor()
  await second.askDoor({ uid: first.uid })
  // Ann has only asked at the door and is not in the room yet, but her uid is already taken. Bob
  // is not refused for it; he is given another one.
  expect(second.uid).not.toBe(first.uid)
  // Nobody may take an account's id, even before its owner is here. Nor may a guest have an id that
  // pages take for the host's: removing that guest would remove her.
  const disguises = [`${hana.participantId} `, String(hana.uid)]
  for (const participantId of [`user-${'a'.repeat(24)}-1`, 'a'.repeat(24), ...disguises])
    expect(await test.page('Sam', { participantId }).askDoor()).toMatchObject(
      refusal('PARTICIPANT_ID_IN_USE'),
    )
  // The id of somebody who only watches is taken, too.
  const watcher = test.page('Vic')
  await watcher.askDoor()
  await watcher.connect()
  const watching = { viewerSessionId: watcher.participantId, admissionGrant: watcher.grant }
  expect(await watcher.ask('meeting-state:viewer-join', watching)).toMatchObject({ ok: true })
  const double = test.page('Fred', { participantId: watcher.participantId })
  expect(await double.askDoor()).toMatchObject(refusal('PARTICIPANT_ID_IN_USE'))
  // A claim to be host is worth nothing.
  const claimant = test.page('Carl', { join: { isHost: true } })
  await claimant.enter()
  // The snapshot lists participants by media uid, not by participant id.
  expect((await claimant.snapshot()).body.snapshot.participants[claimant.uid].role).toBe('attendee')
})

it('keeps no host out because a guest watches under the id that the host had in an earlier meeting', async () => {
  const { id } = test.platform.records.of(USERS).find({ email: 'host@example.com' })!
  // An id of the form that belongs to this host's account. A guest who asks the door for such an
  // id is refused, but the viewers' entrance below admits one under it.
  const participantId = `user-${id}-tab`
  const hana = await test.host({ participantId }).enter()
  await hana.ask('meeting-state:end')
  const token = await test.platform.signIn('ada@example.com')
  await test.page('Ada', { token }).enter()
  const body = { viewerSessionId: participantId, name: 'Mallory' }
  expect((await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { body })).status).toBe(200)
  // Mallory is only watching under that id, in a meeting that Ada has opened since. The host
  // proves by her account that the id is hers, so she is not told that it is in use.
  expect((await test.host({ participantId }).askDoor()).status).toBe(200)
})

it('renews the tokens of a person and their screen share, and of nobody else', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const renew = (uid: number) =>
    test.platform.call('POST', '/api/agora/rtc-token/renew', {
      body: { channelName: 'demo', uid, admissionGrant: gus.grant },
    })
  const renewed = (await renew(gus.uid)).body
  expect(renewed).toMatchObject({ mediaChannel: 'demo', token: expect.any(String) })
  // `expiresAt` is in seconds, the clock in milliseconds. The token lasts an hour, and a minute
  // either way allows for the time that the call takes.
  const secondsLeft = renewed.expiresAt - Date.now() / 1000
  expect(Math.abs(secondsLeft - 3600)).toBeLessThan(60)
  expect((await renew(screenShareUidFor(gus.uid))).status).toBe(200)
  expect((await renew(hana.uid)).body).toMatchObject({ code: 'ADMISSION_GRANT_REQUIRED' })
  await hana.ask('meeting-state:host-controls-update', { controls: { allowGuestScreenShare: false } })
  // The grant is the same that was good for the screen share a moment ago. The controls are read
  // anew at each renewal, so a share that is no longer allowed cannot be kept up by renewing.
  expect((await renew(screenShareUidFor(gus.uid))).body).toMatchObject({ code: 'SCREEN_SHARE_BLOCKED' })
})

it('lets nobody from an ended meeting slip into the next one', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  expect(await hana.ask('meeting-state:end', { launchedAt: null })).toMatchObject({ ended: true })
  await gus.next('meeting-state:ended')
  await test.host().enter()
  // A grant names the sitting it was made for, and the host has opened a new one by now. Gus is
  // told `meeting_ended` instead of being put among strangers, and the snapshot likewise tells him
  // nothing of the new meeting.
  expect((await gus.askDoor()).body).toMatchObject({
    code: 'ADMISSION_GRANT_REQUIRED',
    reason: 'meeting_ended',
  })
  expect((await gus.snapshot()).body).toMatchObject({
    exists: false,
    controlEvent: { type: 'meeting_ended' },
  })
  // The same page with the same old grant gets in once it says that it comes afresh. The refusal
  // is there to stop a tab that returns by itself, not the person.
  expect((await gus.askDoor({ freshRoomEntry: true })).status).toBe(200)
})

it('ends a webinar once, and tells the second host who presses that it was over', async () => {
  const hana = await test.host().enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const end = () =>
    test.platform.call('POST', '/api/agora/force-end-meeting/demo', {
      token: hana.settings.token,
      body: { webinarEnd: true },
    })
  const answers = [(await end()).body, (await end()).body]
  // `toEqual` also fails on extra fields, so the first answer must not claim that the webinar was
  // over already. The second press still succeeds, because the webinar is ended, as that host
  // wanted.
  expect(answers).toEqual([{ success: true }, { success: true, alreadyEnded: true }])
})

it('keeps a meeting over a restart of the platform', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await gus.ask('meeting-state:chat-message', { message: { id: 'm1', message: 'Still here?' }, delivery: {} })
  const { sessionId } = (await hana.snapshot()).body.snapshot
  // What has not been stored by the time of the restart cannot come back, so the platform gets a
  // moment to store the meeting and its chat message.
  await new Promise((resolve) => setTimeout(resolve, 600))
  await test.platform.restart()
  await gus.connect()
  expect(await gus.join({ resumeSessionId: sessionId })).toBe('in')
  expect((await gus.next('meeting-state:chat-history-sync')).messages).toHaveLength(1)
  // The same session id means that the old meeting went on and no new one was begun. Hana is still
  // its host, although she has not come back yet.
  expect((await gus.snapshot()).body.snapshot).toMatchObject({ sessionId, hostId: hana.participantId })
})

it('keeps out somebody with a copy of the host’s session once the host has changed the password and is back', async () => {
  const stolen = await test.platform.signIn()
  // The host enters with the very session that is copied later. The two cannot be told apart by
  // their token, only by what happens after the change of the password.
  const host = await test.page('Hana', { token: stolen }).enter()
  const body = { oldPassword: 'correct horse battery', newPassword: 'another horse battery 9' }
  const { token } = (await test.platform.call('POST', '/api/auth/change-password', { token: stolen, body }))
    .body
  // The meeting is in another tab than the change of the password. It goes on, also after a lost
  // link.
  expect((await host.snapshot()).status).toBe(200)
  host.close()
  const { participantId, clientSessionId, grant, uid } = host
  const reconnected = test.page('Hana', { token, participantId, clientSessionId, grant: grant! })
  // The grant names the media uid, so a page that takes over a grant must take over the uid too.
  // Without this line the join would fail over the mismatch and prove nothing about the password.
  reconnected.uid = uid
  await reconnected.connect()
  expect(await reconnected.join()).toBe('in')

  // This is the turning point. Until Hana comes in with her new session, the old grant keeps her
  // meeting alive; from then on nobody needs it, and the copy of it stops working.
  await test.page('Hana', { token }).enter()
  const thief = test.page('Thief', { participantId, clientSessionId, grant: grant! })
  thief.uid = uid
  await thief.connect()
  expect(await thief.join()).toBe('door_changed')
  expect((await thief.snapshot()).status).toBe(403)
  expect((await thief.askDoor()).body).toMatchObject({ reason: 'place_expired' })
})

it.each([
  ['goes on in the browser in which the password was changed', 'the host’s own browser', true],
  ['ends at once for a copy of its session in another one', 'another browser', false],
])('the meeting %s', async (_, browser, goesOn) => {
  const token = await test.platform.signIn()
  const door = { registrationDevice: browser }
  const page = await test.page('Hana', { token, door }).enter()
  const passwords = { oldPassword: 'correct horse battery', newPassword: 'another horse battery 9' }
  // The change names the browser in which it was made. The page whose `registrationDevice` is the
  // same goes on; the one that gives another browser loses the snapshot, the open socket and the
  // way back.
  const body = { ...passwords, registrationDevice: 'the host’s own browser' }
  expect((await test.platform.call('POST', '/api/auth/change-password', { token, body })).status).toBe(200)
  expect((await page.snapshot()).status).toBe(goesOn ? 200 : 403)
  // An answer that succeeds need not carry `ok`, so only an explicit `false` counts as a refusal.
  expect((await page.ask('meeting-state:stage-sync')).ok !== false).toBe(goesOn)
  const { participantId, clientSessionId, grant, uid } = page
  const back = test.page('Hana', { participantId, clientSessionId, grant: grant!, door })
  back.uid = uid
  await back.connect()
  expect((await back.join()) === 'in').toBe(goesOn)
})

it('leaves a thief no connection by which to act as the host, who is back on the same page', async () => {
  const hana = await test.host().enter()
  const { participantId, clientSessionId, uid } = hana
  const stolen = await test.platform.signIn()
  const thief = test.page('Hana', { token: stolen, participantId, clientSessionId })
  thief.uid = uid
  // Unlike the guest who tries the host's id elsewhere in these tests, this page is signed in to
  // her account. So the door gives it a grant under her id.
  await thief.askDoor()
  const { grant } = thief
  const beside = test.page('Hana', {
    participantId,
    clientSessionId,
    grant: grant!,
    join: { authToken: stolen },
  })
  beside.uid = uid
  await beside.connect()
  expect(await beside.join({ retainRoomState: true })).toBe('in')
  const asks = () => beside.ask('meeting-state:meeting-guests')
  // `toMatchObject` wants arrays of the same length, so this says that there is exactly one guest,
  // whatever is known about them. It shows that the second connection really has the host's powers
  // before they are taken away.
  expect(await asks()).toMatchObject({ guests: [{}] })

  const body = { oldPassword: 'correct horse battery', newPassword: 'another horse battery 9' }
  const { token } = (
    await test.platform.call('POST', '/api/auth/change-password', { token: hana.settings.token, body })
  ).body
  const back = test.page('Hana', { token, participantId, clientSessionId })
  back.uid = uid
  await back.enter()
  // The connection is still open, and nothing has closed the page. It is merely no longer joined,
  // since Hana has entered under the same id with her new session.
  expect(await asks()).toMatchObject({ reason: 'not_joined' })
})

it('takes the running room from a thief after a new password, whatever grant they have', async () => {
  const { signIn } = test.platform
  // Two sign-ins of one account. The password is changed through the first, which ends the second.
  const [token, stolen] = [await signIn(), await signIn()]
  const thief = await test.page('Thief', { token: stolen }).enter()
  const watcher = await test.page('Gus').enter()
  const viewer = test.page('Thief', { token: stolen })
  await viewer.askDoor()
  const ear = await test.page('Ear').connect()
  // The thief holds a second place as a viewer, through a connection that belongs to another page.
  // The grant alone links it to the stolen sign-in, so ending the page that signed in would not be
  // enough.
  const seat = { viewerSessionId: viewer.participantId, admissionGrant: viewer.grant }
  expect(await ear.ask('meeting-state:viewer-join', seat)).toMatchObject({ ok: true })
  const body = { oldPassword: 'correct horse battery', newPassword: 'another horse battery 9' }
  const changed = await test.platform.call('POST', '/api/auth/change-password', { token, body })
  expect(await watcher.next('meeting-state:participant-left')).toMatchObject({ agoraUid: String(thief.uid) })
  // The very same request was accepted before the change. The list of viewers below must be empty
  // as well, which shows that the place was taken away and not just barred for the next attempt.
  expect(await ear.ask('meeting-state:viewer-join', seat)).toMatchObject({ ok: false })
  const viewers = await test.platform.call('GET', '/api/webinar-viewer/demo/viewers', {
    token: changed.body.token,
  })
  expect(viewers.body).toEqual({ viewers: [] })
  const { participantId, clientSessionId, grant, uid } = thief
  const back = test.page('Thief', { participantId, clientSessionId, grant: grant! })
  back.uid = uid
  await back.connect()
  expect(await back.join()).toBe('door_changed')
  expect((await back.snapshot()).status).toBe(403)
  // The door says why: the place has expired. The page sends no token here, so what is turned down
  // is the grant from the former sign-in.
  expect((await back.askDoor()).body).toMatchObject({
    code: 'ADMISSION_GRANT_REQUIRED',
    reason: 'place_expired',
  })
})

it.each([
  ['its owner', 'host@example.com'],
  ['a colleague who runs it', 'ada@example.com'],
])('gives the room back to %s when a thief has made guests its host and co-host', async (_, email) => {
  const { signIn, call } = test.platform
  const [token, stolen] = [await signIn(email), await signIn(email)]
  const appoint = (by: TestPage, { participantId }: TestPage) =>
    by.ask('meeting-state:cohost-set', { participantId, isCohost: true })
  const own = await test.page('Hana', { token }).enter()
  const gus = await test.page('Gus').enter()
  // Gus is made co-host by the rightful session, before the thief acts. He is the one whose role
  // must survive.
  await appoint(own, gus)
  const thief = await test.page('Thief', { token: stolen }).enter()
  const [mallory, moll, mick] = [
    await test.page('Mallory').enter(),
    await test.page('Moll').enter(),
    await test.page('Mick').enter(),
  ]
  await appoint(thief, moll)
  await thief.ask('meeting-state:host-transfer', { newHostParticipantId: mallory.participantId })
  // The roles are passed on in a chain: the thief appoints Moll and hands the room to Mallory, and
  // Mallory appoints Mick. Mick never dealt with the thief, so taking back only what the thief
  // gave directly would leave him a co-host.
  await appoint(mallory, mick)
  const body = { oldPassword: 'correct horse battery', newPassword: 'another horse battery 9' }
  const changed = await call('POST', '/api/auth/change-password', { token, body })
  const hana = await test.page('Hana', { token: changed.body.token }).enter()
  const { participants } = (await hana.snapshot()).body.snapshot
  const rolesOf = (pages: TestPage[]) => pages.map(({ uid }) => participants[String(uid)].role)
  expect(rolesOf([hana, gus, mallory, moll, mick])).toEqual([
    'owner',
    'admin',
    'attendee',
    'attendee',
    'attendee',
  ])
  // The snapshot shows the right roles; this shows that they count. A ban of the person who was
  // host a moment ago has to go through.
  expect(await hana.ask('meeting-state:ban', { participantId: mallory.participantId })).toMatchObject({
    ok: true,
  })
})

it('makes newcomers wait as soon as the waiting room is switched on in the settings of the room or its event', async () => {
  const { platform, host, page } = test
  const hana = await host().enter()
  const { token } = hana.settings
  const change = async (path: string, body: object) =>
    (await platform.call('POST', `/api${path}`, { token, body })).body
  const gus = await page('Gus').enter()
  await change(`/rooms/${platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!.id}`, {
    waitingRoomEnabled: true,
  })
  expect((await page('Sid').askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
  // Gus was inside before the waiting room was switched on, so the change does not touch him. It
  // takes effect in the running meeting without the host doing anything there.
  expect((await gus.askDoor()).status).toBe(200)

  // Uses another room, because the first one now has its waiting room on. Here the only thing that
  // can make Sid wait is the setting of the event for which the host has joined.
  const room = 'team-standup'
  const plan = { title: 'Talk', room_id: room, scheduled_start: new Date() }
  const event = await change('/entities/scheduled-meeting', plan)
  await host({ room, join: { scheduledMeetingId: event.id } }).enter()
  const path = `/api/entities/scheduled-meeting/${event.id}`
  await platform.call('PUT', path, { token, body: { waitingRoomEnabled: true } })
  expect((await page('Sid', { room }).askDoor()).body).toMatchObject({ code: 'WAITING_ROOM_REQUIRED' })
})

it('tells a host who comes for their meeting how it is called now, or which one a colleague still holds there with a guest', async () => {
  const { platform, host, page } = test
  const [token, ada] = [await platform.signIn(), await platform.signIn('ada@example.com')]
  const [board, intake] = await Promise.all(
    ['Board call', 'Intake'].map(async (title) => {
      const body = { title, room_id: 'demo', session_type: 'meeting', scheduled_start: new Date() }
      return (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body.id
    }),
  )
  const findTitle = async (id: string) => {
    // Looks the meeting up by its id and not by its title, with the session of Ada, a colleague.
    // So the answer can follow a change of name.
    const path = `/api/element/meeting-by-name?name=demo&webinarId=${id}`
    return (await platform.call('GET', path, { token: ada })).body.meeting.meetingTitle
  }
  const renamed = { token, body: { title: 'First talk' } }
  await platform.call('PUT', `/api/entities/scheduled-meeting/${intake}`, renamed)
  // Nobody is in the room yet, so the title of the planned meeting is given, and in its new form.
  expect(await findTitle(intake)).toBe('First talk')
  await host({ join: { scheduledMeetingId: board, sessionName: 'Board call' } }).enter()
  await page('Max').enter()
  // With a host and a guest in `Board call`, even the id of the other meeting answers with that
  // title. Whoever comes for it learns which conversation they would walk into.
  expect([await findTitle(intake), await findTitle(board)]).toEqual(['Board call', 'Board call'])
})
