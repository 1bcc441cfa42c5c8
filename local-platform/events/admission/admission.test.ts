/*
 * Runs the admission of webinar attendees end to end, through HTTP requests and live pages against
 * a test platform. A host opens a room with launch, and the object from attendee then plays a
 * viewer's page: it asks for admission, keeps the tokens it gets back and sends them with its next
 * request, as heartbeats do. Sessions, rooms and registrations are looked up by the titles and
 * names in the platform's prepared data, and some tests change those records directly before
 * anybody asks. The order of requests and clock moves matters, because seats, queues and refusals
 * depend on what the same attendee did before.
 */
import { describe, expect, it } from 'vitest'
import { USERS } from '../../accounts/users/users'
import { startLiveTest } from '../../live/startLiveTest'
import type { Any } from '../../live/TestPage'
import { entityKind } from '../../workspace/entities/entityRules'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { sessionsIn } from '../eventRecords'
import { registrationsIn } from '../registrations/registration'

const live = startLiveTest()

const post = (path: string, body: object) => live.platform.call('POST', `/api${path}`, { body })
/**
 * Gives an empty string when no session has the title, so a wrong title leads to another answer
 * from the door and not to an exception here.
 */
const eventOf = (title: string) =>
  sessionsIn(live.platform)
    .list({})
    .find((one) => one.title === title)?.id ?? ''

/** The token of the personal link in somebody's mail. */
async function tokenOf(name: string): Promise<string> {
  const outbox = await live.platform.call('GET', '/local/outbox')
  const mail = outbox.body.find(({ to }: Any) => String(to).includes(`${name}@example.com`))
  // Searches the whole mail as JSON, whichever field holds the link. The semicolon in the pattern
  // also finds the parameter in HTML text, where "&r=abc" is written "&amp;r=abc". Without a mail
  // or a link the result is an empty string.
  return /[?&;]r=([\w.-]+)/.exec(JSON.stringify(mail))?.[1] ?? ''
}

/** The requests that an attendee's page sends to watch. */
function attendee(name: string, link: object = {}, room = 'show') {
  const page = live.page(name, { room })
  const viewerSessionId = `secret-of-${name}`
  const held = { viewerSessionId, viewerAdmissionToken: undefined, viewerWaitingPass: undefined }
  const self = {
    page,
    held,
    async ask(more: object = {}) {
      // Later spreads win, so a test can replace anything for one request, such as the
      // viewerSessionId of a new tab, while the device stays the same.
      const asked = { name, registrationDevice: `device-of-${name}`, ...link, ...held, ...more }
      const { status, body } = await post(`/webinar-viewer/${room}/admit`, asked)
      // A refusal or a wait brings no new token, and the old one is kept then. The server needs it
      // to see that this page was admitted before. The waiting pass, however, is replaced by
      // whatever the last answer held, even by nothing.
      held.viewerAdmissionToken = body.admissionToken ?? held.viewerAdmissionToken
      held.viewerWaitingPass = body.waitingPass
      return { ...body, http: status }
    },
    // Takes the seat over HTTP first, because the join over the live connection has to show the
    // admission token from that answer. Returns the answer to the join, with the attendee's
    // participantId and viewerState.
    async watch() {
      expect(await self.ask()).toMatchObject({ admitted: true })
      await page.connect()
      return page.ask('meeting-state:viewer-join', {
        viewerSessionId,
        admissionToken: held.viewerAdmissionToken,
      })
    },
    // Sends the latest tokens unless the caller passes older ones, which is how a late request
    // from an earlier visit is imitated.
    leave: (more: object = {}) =>
      post(`/webinar-viewer/${room}/leave`, { ...held, leftOnPurpose: true, ...more }),
    // Chooses the second option, since the indices start at 0.
    vote: (pollId: string) =>
      post(`/polls/${pollId}/vote`, { meetingId: room, sessionId: viewerSessionId, optionIndices: [1] }),
  }
  return self
}

/**
 * Entering alone is only a rehearsal. The broadcast counts as live for attendees after
 * webinarStarted has been set. With null as the event, the room runs without a planned webinar.
 */
async function launch(scheduledMeetingId: string | null = null, room = 'show') {
  const host = await live.host({ room, join: { scheduledMeetingId } }).enter()
  await host.ask('meeting-state:session-update', { webinarStarted: true })
  return host
}

const listViewers = async (token?: string) =>
  live.platform.call('GET', '/api/webinar-viewer/show/viewers', { token })

describe('the door of a webinar', () => {
  // Nothing is launched here, so even Rita, whose registration is valid, gets the 202 of somebody
  // who has to wait. The other rows are refusals, which come before any waiting.
  it.each([
    ['Product tour', 'rita', 202, { code: 'WEBINAR_BROADCAST_NOT_LIVE' }],
    ['Product tour', '', 403, { code: 'WEBINAR_REGISTRATION_REQUIRED' }],
    ['Product tour', 'paul', 403, { registrationRefusal: 'pending' }],
    ['Product tour', 'wanda', 403, { registrationRefusal: 'waitlisted' }],
    ['Winter sale', 'carl', 410, { code: 'WEBINAR_CANCELLED' }],
    ['Spring plans', '', 404, { code: 'EVENT_NOT_PUBLISHED' }],
    ['Open house', '', 410, { code: 'WEBINAR_ENDED', status: 'ended' }],
  ])('answers for "%s" and the link of "%s" with %i', async (title, name, http, answer) => {
    // An empty name stands for a visitor without a personal link and sends an empty registration
    // token.
    const link = { webinarId: eventOf(title), registrationToken: name && (await tokenOf(name)) }
    expect(await attendee('Sam', link).ask()).toMatchObject({ http, ...answer })
  })

  it('tells people with a link from before a webinar moved to another room that there is a newer one', async () => {
    const webinarId = eventOf('Product tour')
    const token = await live.platform.signIn()
    const link = { webinarId, registrationToken: await tokenOf('rita') }
    const path = `/api/entities/scheduled-meeting/${webinarId}`
    // Only the event changes its room. The attendee below still asks at "show", as an old link
    // would, and the answer has to differ from that for an unknown event.
    await live.platform.call('PUT', path, { token, body: { room_id: 'demo' } })
    expect(await attendee('Rita', link).ask()).toMatchObject({ http: 404, code: 'WEBINAR_MOVED' })
  })

  // Both refusals are thrown in passDoor, before findWait could tell the visitor whether a
  // broadcast is live.
  it('wants the password, or an account, before it says anything of the session', async () => {
    expect(await attendee('Sam', {}, 'secret').ask()).toMatchObject({ code: 'ROOM_PASSWORD_REQUIRED' })
    expect(await attendee('Sam', {}, 'board-room').ask()).toMatchObject({ code: 'PRIVACY_AUTH_REQUIRED' })
  })

  it('is found by the webinar alone, and tells a stranger only that a room is private', async () => {
    const lookUp = async (query: string, token?: string) =>
      (await live.platform.call('GET', `/api/element/meeting-by-name?${query}`, { token })).body.meeting
    const id = eventOf('Product tour')
    // The event's id stands in for the room's name here, and the answer must still lead to the
    // room "show".
    expect(await lookUp(`name=${id}&webinarId=${id}`)).toMatchObject({ roomId: 'show', authRequired: false })
    expect((await lookUp('name=board-room')).authRequired).toBe(true)
    expect((await lookUp('name=board-room', await live.platform.signIn())).authRequired).toBe(false)
  })

  it('tells people who were invited to a meeting when it begins, and that it was cancelled', async () => {
    const { platform } = live
    const token = await platform.signIn()
    // Rounds up to a whole minute, so 10:00:20 becomes 10:01:00. The start times derived from it
    // can then be compared as exact ISO strings.
    const now = Math.ceil(Date.now() / 60_000) * 60_000
    const inHours = (hours: number) => new Date(now + hours * 3_600_000).toISOString()
    const plan = async (scheduled_start: string, more: object = {}) => {
      const body = { title: 'Retreat', room_id: 'demo', session_type: 'meeting', scheduled_start, ...more }
      return (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body.id
    }
    // Reduces each answer to one value: "cancelled", the planned start, or undefined when the room
    // has no matching plan.
    const read = async (query: string) => {
      const { body } = await platform.call('GET', `/api/element/meeting-by-name?name=demo&${query}`)
      return body.meeting.isCancelled ? 'cancelled' : body.meeting.planned?.scheduled_start
    }
    const cancel = (id: string) => sessionsIn(platform).update(id, { status: 'cancelled' })
    const [soon, later] = [inHours(1), inHours(30)]
    const first = await plan(soon)
    const second = await plan(later, { recurringEvent: true, frequency: 'weekly' })
    expect(await read('eventName=Retreat')).toBe(soon)
    cancel(first)
    // Once the first Retreat is cancelled, its title leads to the later one, but a link with the
    // first one's own id must still say that it was cancelled.
    expect(await Promise.all(['eventName=Retreat', `webinarId=${first}`].map(read))).toEqual([
      later,
      'cancelled',
    ])
    cancel(second)
    // With both cancelled, the title has no later session to lead to and reports the cancellation.
    // Another title, or none, must not be told of it.
    expect(await Promise.all(['eventName=Retreat', 'eventName=Other', ''].map(read))).toEqual([
      'cancelled',
      undefined,
      undefined,
    ])
  })

  it('stays open to its audience when a co-host comes by the link of another session', async () => {
    const webinarId = eventOf('Product tour')
    await launch(webinarId)
    const rita = attendee('Rita', { webinarId, registrationToken: await tokenOf('rita') })
    expect(await rita.ask()).toMatchObject({ admitted: true })
    const token = await live.platform.signIn('ada@example.com')
    const join = { scheduledMeetingId: eventOf('Open house') }
    // If this entry replaced the event that the room holds, findRegistrationId would ignore Rita's
    // registration for the first one, and her next heartbeat would be refused.
    await live.page('Ada', { room: 'show', token, join }).enter()
    expect(await rita.ask()).toMatchObject({ admitted: true })
  })

  it("sends the audience on from a room's plain link, but not people who have a part in the webinar", async () => {
    const webinarId = eventOf('Product tour')
    // Returns the place where the visitor is sent, or undefined if the link simply opens the room.
    const lookUp = async (query = '', headers: Record<string, string> = {}, token?: string) => {
      const path = `/api/element/meeting-by-name?name=show${query}`
      const { door, forward } = (await live.platform.call('GET', path, { headers, token })).body
      return door ?? forward
    }
    expect(await lookUp()).toBeUndefined()
    const host = await launch(webinarId)
    expect(await lookUp()).toBe(`/Register?webinar_id=${webinarId}`)
    // Without a required registration, the answer describes the running webinar instead of naming
    // the registration page.
    sessionsIn(live.platform).update(webinarId, { requireRegistration: false })
    const webinar = { roomId: 'show', webinarId, onNow: true, title: 'Product tour' }
    expect(await lookUp('', { 'x-halvo-admission': 'of-another-room' })).toEqual(webinar)
    // The header may list several grants, separated by commas. One that is valid for this room is
    // enough, and those of other rooms neither help nor harm.
    expect(await lookUp('', { 'x-halvo-admission': `of-another-room,${host.grant}` })).toBeUndefined()
    expect(await lookUp('', {}, host.settings.token)).toBeUndefined()
    expect(await lookUp('&r=speaker')).toBeUndefined()
    // A link that names its webinar is no plain link of the room, so nobody is sent on from it.
    expect(await lookUp(`&webinarId=${webinarId}`)).toBeUndefined()
  })

  it("sends people from a room's plain link to the registration that its meeting asks for", async () => {
    const webinarId = eventOf('Product tour')
    const join = { scheduledMeetingId: webinarId, sessionType: 'meeting' }
    // Changes the type and the room before the host enters, so that the session in "demo" starts
    // as a meeting that still asks for registration.
    sessionsIn(live.platform).update(webinarId, { sessionType: 'meeting', roomId: 'demo' })
    const host = await live.host({ room: 'demo', join }).enter()
    const { body } = await live.platform.call('GET', '/api/element/meeting-by-name?name=demo')
    expect([host.room, body.door]).toEqual(['demo', `/Register?webinar_id=${webinarId}`])
  })

  it('sends people whose link is for the next meeting in that room to it, not to the running event', async () => {
    const webinarId = eventOf('Product tour')
    const token = await live.platform.signIn()
    const planIn = async (title: string, minutes: number) => {
      const scheduled_start = new Date(Date.now() + minutes * 60_000)
      const body = { title, room_id: 'show', session_type: 'meeting', scheduled_start }
      return (await live.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body.id
    }
    // The two plans start in 5 and in 1440 minutes. Only the first is near enough to get a door of
    // its own. The title of the other one leads to the running event, as the room's name does.
    const next = await planIn('Client call', 5)
    await planIn('Tomorrow', 1440)
    await launch(webinarId)
    const lookUp = async (eventName: string) => {
      const path = `/api/element/meeting-by-name?name=show&eventName=${eventName}`
      return (await live.platform.call('GET', path)).body.door
    }
    expect(await lookUp('Client call')).toContain(`webinarId=${next}`)
    for (const other of ['Tomorrow', 'show', 'Product tour'])
      expect(await lookUp(other)).toBe(`/Register?webinar_id=${webinarId}`)
    const asked = { room: 'show', door: { webinarId: next } }
    // Knowing the next meeting's link doesn't open the room early: while the webinar holds it, the
    // door answers that another occurrence is active.
    expect((await live.page('Gus', asked).askDoor()).body.code).toBe('WEBINAR_OCCURRENCE_ACTIVE')
  })

  it("accepts no token of an earlier session in place of the room's password", async () => {
    const host = await launch(null, 'secret')
    const { accessToken } = (
      await post('/element/verify-room-password', { name: 'secret', password: 'open sesame' })
    ).body
    const sam = attendee('Sam', {}, 'secret')
    // The password token is sent only this once. The next request succeeds without it, because the
    // running session remembers that Sam was inside.
    await sam.ask({ roomPasswordToken: accessToken })
    expect(await sam.ask()).toMatchObject({ admitted: true })
    await host.ask('meeting-state:end', { launchedAt: null })
    await launch(null, 'secret')
    // Sam still sends the admission token from the first session. The new session has no record of
    // him, so he needs the password again.
    expect(await sam.ask()).toMatchObject({ code: 'ROOM_PASSWORD_REQUIRED' })
  })

  it('shows nobody a rehearsal, and tells a page that missed the end', async () => {
    const sam = attendee('Sam')
    const host = await live.host({ room: 'show' }).enter()
    expect(await sam.ask()).toMatchObject({ http: 202 })
    await host.ask('meeting-state:session-update', { webinarStarted: true })
    // Being admitted doesn't depend on a playback address, which is null here.
    expect(await sam.ask()).toMatchObject({ admitted: true, playbackUrl: null })
    await host.ask('meeting-state:end', { launchedAt: null })
    // Sam's page holds an admission token. For such a page passDoor reports the end even if the
    // room only counts as waiting again, so it doesn't wait for a broadcast that is over.
    expect(await sam.ask()).toMatchObject({ code: 'WEBINAR_ENDED' })
  })

  it('names the webinar that needs a registration to people who waited by the link of its room', async () => {
    const sam = attendee('Sam')
    expect(await sam.ask()).toMatchObject({ http: 202 })
    const webinarId = eventOf('Product tour')
    await launch(webinarId)
    // The link names no event, so the answer has to carry the webinarId. The page couldn't find
    // the right registration otherwise.
    expect(await sam.ask()).toMatchObject({ code: 'WEBINAR_REGISTRATION_REQUIRED', webinarId })
  })

  it('lets everybody watch a live stream in a room with a waiting room, unless the event asks for one', async () => {
    const webinarId = eventOf('Product tour')
    const session = sessionsIn(live.platform)
    session.update(webinarId, { sessionType: 'live_stream', requireRegistration: false })
    const [room] = live.platform.records.of(ROOMS).list({ roomPermalink: 'show' })
    live.platform.records.of(ROOMS).update(room?.id ?? '', { waitingRoomEnabled: true })
    const host = await live.host({ room: 'show', join: { scheduledMeetingId: webinarId } }).enter()
    host.tell('meeting-state:livestream-update', { isLiveStreaming: true })
    // Waits until the change has come back to the host, so that the stream is live before Sam
    // asks.
    await host.next('meeting-state:livestream-changed')
    const sam = attendee('Sam', { webinarId })
    const { viewerState, participantId } = await sam.watch()
    expect(viewerState).toBeDefined()
    expect(await sam.ask()).toMatchObject({ admitted: true })
    await host.ask('meeting-state:kick', { participantId })
    // A new viewer session id gives Sam a new participant id, but his device is unchanged, and the
    // removal is remembered for the device too.
    const inNewTab = await sam.ask({ viewerSessionId: 'another tab' })
    expect(inNewTab).toMatchObject({ code: 'PARTICIPANT_RECENTLY_REMOVED' })
    // Now the event itself asks for a waiting room, so doorOf no longer lifts the room's. Ivy asks
    // as a newcomer, whom no earlier removal or seat affects.
    session.update(webinarId, { waitingRoomEnabled: true })
    expect(await attendee('Ivy', { webinarId }).ask()).toMatchObject({
      code: 'WEBINAR_WAITING_ROOM_REQUIRED',
    })
  })

  it('keeps people in the waiting room that an event asks for, until the host lets them in', async () => {
    const webinarId = eventOf('Product tour')
    sessionsIn(live.platform).update(webinarId, { waitingRoomEnabled: true, requireRegistration: false })
    const host = await launch(webinarId)
    const sam = attendee('Sam', { webinarId })
    expect(await sam.ask()).toMatchObject({ code: 'WEBINAR_WAITING_ROOM_REQUIRED', roomId: 'show' })
    // Participants' ids are known to others, so an id alone proves nothing.
    const impostor = await attendee('Ivy', { webinarId }).ask({ viewerSessionId: host.participantId })
    expect(impostor).toMatchObject({ code: 'WEBINAR_WAITING_ROOM_REQUIRED' })
  })
})

describe('seats', () => {
  it('go to the people who have waited longest, when they are left or no longer kept', async () => {
    const webinarId = eventOf('Product tour')
    // Registration is switched off because registered people don't count against the event's
    // capacity. With it, the limit of 1 wouldn't be tested.
    sessionsIn(live.platform).update(webinarId, { capacityLimit: 1, requireRegistration: false })
    await launch(webinarId)
    const [ann, bob, cem] = [
      attendee('Ann', { webinarId }),
      attendee('Bob', { webinarId }),
      attendee('Cem', { webinarId }),
    ]
    await ann.ask()
    expect(await bob.ask()).toMatchObject({ http: 202, code: 'WEBINAR_CAPACITY_REACHED' })
    // Puts a second between the two requests, so that Bob has clearly waited longer than Cem.
    await live.moveClock(1_000)
    await cem.ask()

    // Copies the tokens, because the next request replaces them in held. Each admission gives the
    // seat a new serial, and a leave request with the older token must not free a seat that was
    // renewed since.
    const overtaken = { ...ann.held }
    await ann.ask()
    await ann.leave(overtaken)
    expect(await bob.ask()).toMatchObject({ admitted: false })

    await ann.leave()
    // One seat is free, but Bob is ahead of Cem, and 1 is not less than 1. For Bob nobody is
    // ahead, 0 is less than 1, and he gets it.
    expect(await cem.ask()).toMatchObject({ admitted: false })
    expect(await bob.ask()).toMatchObject({ admitted: true })
    // Bob has sent no heartbeat for 91 seconds by now, so his seat is given up and Cem, next in
    // the queue, can have it.
    await live.moveClock(92_000)
    expect(await cem.ask()).toMatchObject({ admitted: true })
  })

  it('are not kept for people who only asked for one, while somebody waits', async () => {
    const webinarId = eventOf('Product tour')
    sessionsIn(live.platform).update(webinarId, { capacityLimit: 2, requireRegistration: false })
    const { token } = (await launch(webinarId)).settings
    const [ann, ghost, bob, cem] = ['Ann', 'Ghost', 'Bob', 'Cem'].map((name) => attendee(name, { webinarId }))
    await ann!.watch()
    await ghost!.ask()
    expect(await bob!.ask()).toMatchObject({ admitted: false })
    // Ghost was admitted but never connected. When Bob asks again, findWait finds no free seat and
    // releases such unused ones, which leaves one of the two places for him.
    await live.moveClock(11_000)
    await bob!.watch()
    expect(await cem!.ask()).toMatchObject({ admitted: false })
    // The plain link names no event. The capacity still applies, since countFreeSeats then takes
    // the event that the room holds.
    const byPlainLink = attendee('Dan')
    expect(await byPlainLink.ask()).toMatchObject({ admitted: false })
    // The webinar's host may also watch as an attendee.
    const body = { viewerSessionId: 'phone', name: 'Hana' }
    // The host's token gives a standing in the room, and people with one are only bound by the
    // general maximum of seats.
    const onPhone = await live.platform.call('POST', '/api/webinar-viewer/show/admit', { token, body })
    expect(onPhone.body).toMatchObject({ admitted: true })
  })

  it('count within the number of people that the host of a meeting allows there', async () => {
    const host = await live.host().enter()
    // The host is one of the 2 people allowed, so 2 - 1 - 0 leaves one seat for Vera and 2 - 1 - 1
    // leaves none for Max.
    await host.ask('meeting-state:host-controls-update', { controls: { maxParticipants: 2 } })
    expect(await attendee('vera', {}, 'demo').ask()).toMatchObject({ admitted: true })
    expect(await attendee('max', {}, 'demo').ask()).toMatchObject({ code: 'WEBINAR_CAPACITY_REACHED' })
  })

  it('are one for each registration, and move to another device only when their owner asks', async () => {
    const link = { webinarId: eventOf('Product tour'), registrationToken: await tokenOf('rita') }
    await launch(link.webinarId)
    // Both use the same registration, but they differ in viewer session and device, so the server
    // sees two people asking for one seat.
    const [laptop, phone] = [attendee('Laptop', link), attendee('Phone', link)]
    await laptop.watch()
    expect(registrationsIn(live.platform).find({ email: 'rita@example.com' })?.attendedLive).toBe(true)
    expect(await phone.ask()).toMatchObject({ http: 409, code: 'REGISTRATION_SEAT_IN_USE' })
    expect(await phone.ask({ registrationSwitch: 'device-of-Phone' })).toMatchObject({ admitted: true })
    await laptop.page.next('viewer:seat-revoked')
    // The laptop still holds an admission token, so its request counts as a heartbeat of a page
    // that lost its seat. It must not take the seat back from the phone.
    expect(await laptop.ask()).toMatchObject({ code: 'REGISTRATION_SEAT_IN_USE' })
  })

  it('are listed for hosts alone, who can ban an attendee', async () => {
    const host = await launch()
    const sam = attendee('Sam')
    const { participantId } = await sam.watch()
    expect((await listViewers()).status).toBe(401)
    expect((await listViewers(host.settings.token)).body.viewers).toMatchObject([{ name: 'Sam' }])
    await host.ask('meeting-state:ban', { participantId })
    expect(await sam.page.next('meeting-state:force-disconnect')).toMatchObject({ reason: 'banned_by_host' })
    expect(await sam.ask()).toMatchObject({ code: 'PARTICIPANT_BANNED' })
  })

  it("show their people's addresses to the room's team only, not to a guest who helps to run it", async () => {
    const host = await launch()
    const link = { webinarId: eventOf('Product tour'), registrationToken: await tokenOf('rita') }
    await attendee('Rita', link).watch()
    const guest = await live.page('Gus', { room: 'show' }).enter()
    // Makes the guest a co-host for this session only. That is enough to read the list but not the
    // addresses, which stay empty.
    await host.ask('meeting-state:cohost-set', { participantId: guest.participantId, isCohost: true })
    const headers = { 'X-Halvo-Admission': guest.grant ?? '' }
    const toGuest = await live.platform.call('GET', '/api/webinar-viewer/show/viewers', { headers })
    expect(toGuest.body.viewers).toMatchObject([{ name: 'Rita', email: '' }])
    expect((await listViewers(host.settings.token)).body.viewers).toMatchObject([
      { email: 'rita@example.com' },
    ])
  })
})

describe('an attendee', () => {
  it('writes to all without losing the seat, reads private messages, and may do nothing that only hosts may', async () => {
    const host = await launch()
    const [sam, ivy] = [attendee('Sam'), attendee('Ivy')]
    const { participantId } = await sam.watch()
    await ivy.watch()

    await sam.page.ask('meeting-state:chat-message', { message: { id: 'm1', message: 'Hello' } })
    const heard = await ivy.page.next('meeting-state:chat-message-broadcast')
    expect(heard.message).toMatchObject({ user: 'Sam', message: 'Hello' })
    // The server derives an attendee's id from the viewer session id, so this secret must not
    // reach other people along with a message.
    expect(JSON.stringify(heard)).not.toContain(sam.held.viewerSessionId)

    await host.ask('meeting-state:chat-message', {
      message: { id: 'm2', message: 'Psst', recipientId: participantId },
    })
    await sam.page.next('meeting-state:chat-message-broadcast', ({ message }) => message.id === 'm2')
    // Ivy has already taken the first message from her page. Sam's copy of the private one has
    // arrived by now, so an empty list shows that none was sent to her.
    expect(await ivy.page.all('meeting-state:chat-message-broadcast')).toEqual([])

    expect(await ivy.page.ask('meeting-state:message-delete', { messageId: 'm1' })).toMatchObject({
      ok: false,
    })
    expect(await ivy.page.ask('meeting-state:stage-sync')).toMatchObject({ reason: 'not_joined' })
  })

  it('votes once and only from a seat, and sees the count but not who voted', async () => {
    const host = await launch()
    const sam = attendee('Sam')
    await sam.watch()
    const data = { question: 'Tea?', options: [{ text: 'No' }, { text: 'Yes' }] }
    await host.ask('meeting-state:element-add', { element: { id: 'p1', type: 'poll', data } })

    // Ivy has never asked for admission and so has no seat to vote from.
    expect((await attendee('Ivy').vote('p1')).status).toBe(403)
    expect((await sam.vote('p1')).status).toBe(200)
    expect((await sam.vote('p1')).body.message).toMatch(/already voted/)
    // Skips earlier states until one counts the vote for "Yes", the option with index 1.
    const pushed = await sam.page.next(
      'meeting-state:viewer-state',
      ({ polls }) => polls?.[0]?.data.options[1].votes === 1,
    )
    expect(JSON.stringify(pushed.polls)).not.toContain('Sam')
  })

  it('has watched both before and after a restart of the server', async () => {
    // The clock is set as an offset from the real time and not moved on from its last position.
    // Rita joins 40 minutes ago, and setting it to 0 later lets those 40 minutes pass.
    await live.moveClock(-40 * 60_000)
    const webinarId = eventOf('Product tour')
    await launch(webinarId)
    const rita = attendee('Rita', { webinarId, registrationToken: await tokenOf('rita') })
    await rita.watch()
    await live.moveClock(0)
    // Nobody has left when the server stops, so the minutes up to then must be saved without a
    // leave request. The 10 minutes of the second visit are added to them.
    await live.platform.restart()
    const watchedMinutes = () => {
      const registration = registrationsIn(live.platform).find({ email: 'rita@example.com', webinarId })
      return Math.round((registration?.totalDurationSeconds ?? 0) / 60)
    }
    expect(watchedMinutes()).toBe(40)
    await rita.watch()
    await live.moveClock(10 * 60_000)
    await rita.leave()
    expect(watchedMinutes()).toBe(50)
  })

  it('gets a media token that sends nothing, also when it is renewed', async () => {
    await launch(null, 'demo')
    const sam = attendee('Sam', {}, 'demo')
    await sam.ask()
    const asked = { channelName: 'demo', participantId: sam.held.viewerSessionId, uid: 1_234_567 }
    // A made-up token is refused, so the request with Sam's real tokens below succeeds because of
    // them and not because anybody may have a media token.
    expect((await post('/agora/rtc-token', { ...asked, viewerAdmissionToken: 'made-up' })).status).toBe(409)
    const { admissionGrant } = (await post('/agora/rtc-token', { ...asked, ...sam.held })).body
    const { token } = (await post('/agora/rtc-token/renew', { ...asked, admissionGrant })).body
    // The first part of the token, before the dot, is JSON in base64url, so the role can be read
    // from it directly.
    expect(JSON.parse(Buffer.from(token.split('.')[0], 'base64url').toString())).toMatchObject({
      role: 'audience',
    })
  })

  it('is counted once for the co-host whose link it was, whatever the page says', async () => {
    const of = (name: string) => live.platform.records.of(entityKind(name))
    const ownerId = sessionsIn(live.platform).need(eventOf('Product tour')).ownerId
    const { id: userId } = live.platform.records.of(USERS).find({ email: 'cole@example.com' })!
    const cohost = of('co-host').create({ ownerId, userId, userName: 'Cole', userEmail: 'cole@example.com' })
    const link = of('attribution-link').create({
      ownerId,
      meetingId: 'm',
      shortCode: 'demo',
      cohostId: cohost.id,
    })
    // Calls without a sign-in, as the page of a visitor does.
    const call = (method: 'GET' | 'PUT', path: string, body?: object) =>
      live.platform.call(method, `/api/entities/${path}`, { body })

    expect((await call('GET', 'attribution-link?meeting_id=m&short_code=demo')).body).toMatchObject([
      { id: link.id },
    ])
    expect(JSON.stringify((await call('GET', `co-host?id=${cohost.id}`)).body)).not.toContain('@')
    const click = await post('/entities/link-click', { link_id: link.id, session_id: 's' })
    const tried = { link_id: link.id, session_id: 'own' }
    const cole = await live.platform.signIn('cole@example.com')
    // Cole follows his own link while signed in. This click must not be counted.
    await live.platform.call('POST', '/api/entities/link-click', { token: cole, body: tried })
    await call('PUT', `attribution-link/${link.id}`, { total_clicks: 500 })
    // Names another co-host on purpose and is sent twice. The record has to take the co-host from
    // the link, and the second request must not add another.
    const joined = { link_click_id: click.body.id, session_id: 's', action_type: 'join', cohost_id: 'other' }
    await post('/entities/attribution', joined)
    await post('/entities/attribution', joined)

    // Members of the workspace can't change the number of clicks either.
    const token = await live.platform.signIn()
    const own = { token, body: { total_clicks: 500 } }
    await live.platform.call('PUT', `/api/entities/attribution-link/${link.id}`, own)
    // Only the visitor's click counts. Cole's own click and both attempts to write 500 have left
    // no trace.
    expect(of('attribution-link').need(link.id).totalClicks).toBe(1)
    expect(of('attribution').list({ ownerId, linkClickId: click.body.id })).toMatchObject([
      { cohostId: cohost.id },
    ])
  })
})
