/*
 * Runs whole sessions against a live test platform and checks what rooms and reports say
 * afterwards. Hosts and viewers act through test pages, which ask the room for events, while
 * registrations, settings and reports go through the HTTP API. Most time passes by moving the test
 * clock, so the order of clock moves, sales and ends decides the expected numbers. The first half
 * is about reports, the second about how a session's settings reach its room.
 */
import { expect, it } from 'vitest'
import { MINUTE_MS } from '@protocol/durations'
import { ORDERS } from '../commerce/orders/orders'
import { startLiveTest } from '../live/startLiveTest'
import { readMessages } from '../testMailbox'
import { LEADS } from '../workspace/leads/leads'
import { ROOMS } from '../workspace/rooms/roomRecord'

/**
 * One platform serves the whole file, so a test that reads totals over all sessions has to compare
 * with a count taken before.
 */
const live = startLiveTest()

// The order of steps makes the figures at the end: a rehearsal, five minutes of preparation, the
// show on two devices, a late lead, and a talk of the team after the show.
it('counts who came, took part and bought in a webinar, and shows its brand in its room', async () => {
  const { platform } = live
  const token = await platform.signIn()
  const call = async (method: string, path: string, body?: object) =>
    (await platform.call(method, `/api${path}`, { token, body })).body
  const kit = await call('POST', '/entities/brand-kit', { name: 'Lumen', colors: { primary: '#e11d48' } })
  const plan = { title: 'Growing', session_type: 'webinar', status: 'scheduled', brand_kit_id: kit.id }
  // The planned start is ten minutes ahead, and the clock moves only five before the host starts
  // the webinar. The duration checked at the end depends on this gap.
  const startsAt = new Date(Date.now() + 10 * MINUTE_MS).toISOString()
  const webinar = await call('POST', '/entities/scheduled-meeting', { ...plan, scheduled_start: startsAt })
  const person = { email: 'gus@example.com', firstName: 'Gus', lastName: 'Vega' }
  await call('POST', '/auth/pre-register', { meetingId: webinar.id, ...person })
  const mails: { to: string; text: string }[] = (await platform.call('GET', '/local/outbox')).body
  // The message to the registrant holds the personal link, whose `r` parameter is the registration
  // token needed for admission.
  const link = mails.find(({ to }) => to === person.email)?.text ?? ''

  const room: string = webinar.roomId
  const comeAsHost = () => live.host({ room, join: { scheduledMeetingId: webinar.id } }).enter()
  // This first visit is the rehearsal. Ending it before the host comes back makes it a saved
  // session of its own, the second one in the list that is read at the end.
  await (await comeAsHost()).ask('meeting-state:end')
  const hana = await comeAsHost()
  expect((await hana.snapshot()).body.snapshot.brandKit).toMatchObject({ brandKitId: kit.id })
  await live.moveClock(5 * MINUTE_MS)
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const asked = { viewerSessionId: 'secret', name: 'Gus', webinarId: webinar.id }
  // Takes everything after `&r=` up to the next white space, since the link stands inside the text
  // of a message.
  const registrationToken = /&r=(\S+)/.exec(link)?.[1]
  const admit = `/api/webinar-viewer/${room}/admit`
  // Admission comes before joining: the answer holds the admission token that the viewer's page
  // must present to the room, and later for its seat and the lead form.
  const { body } = await platform.call('POST', admit, { body: { ...asked, registrationToken } })
  const gus = await live.page('Gus', { room }).connect()
  await gus.ask('meeting-state:viewer-join', { ...asked, admissionToken: body.admissionToken })
  const poll = {
    id: 'poll',
    type: 'poll',
    data: { question: 'Tea?', options: [{ text: 'Yes' }, { text: 'No' }] },
  }
  await hana.ask('meeting-state:element-add', { element: poll, stageScope: '' })
  // The vote carries the viewer's session id, so it belongs to the person who was admitted and not
  // to the host whose token `call` sends.
  const vote = { meetingId: room, sessionId: asked.viewerSessionId, optionIndices: [0] }
  expect(await call('POST', '/polls/poll/vote', vote)).toMatchObject({ success: true })

  await gus.ask('meeting-state:reaction', { reaction: '🎉' })
  const seat = { participantId: asked.viewerSessionId, viewerAdmissionToken: body.admissionToken }
  // Exchanges the admission token for a grant. The question is then sent with this grant in a
  // header, without a token or an email address.
  const { admissionGrant } = await call('POST', '/agora/rtc-token', { ...seat, channelName: room })
  // Who has come by the personal link need not type their address.
  await platform.call('POST', '/api/entities/webinar-question', {
    body: { folderId: room, question: 'Why tea?', askerName: 'Gus' },
    headers: { 'X-Halvo-Admission': admissionGrant },
  })
  // The question was sent with the room's id as its folder but is found under the webinar's id,
  // and its email address comes from the registration.
  const [question] = await call('GET', `/entities/webinar-question?folder_id=${webinar.id}`)
  expect(question).toMatchObject({ question: 'Why tea?', askerEmail: person.email })

  // Amounts are in minor units, so 4990 is reported as 49.9. One order in each currency shows that
  // the report keeps currencies apart, while its count of 2 covers both.
  const sale = { totalMinor: 4990, subtotalMinor: 4990, refundedMinor: 0, lines: [] }
  for (const currency of ['USD', 'EUR'])
    platform.records.of(ORDERS).create({
      ...sale,
      currency,
      ownerId: webinar.ownerId,
      roomId: room,
      status: 'paid',
      paymentStatus: 'paid',
    } as never)
  const form = { id: 'form', type: 'lead_capture', name: 'Guide', data: { design: { v: 2 } } }
  await hana.ask('meeting-state:element-add', { element: form, stageScope: '' })
  const { viewerSessionId } = asked
  // Made once and used for two leads: one during the show with the registrant's address and one
  // after the show with another address. Both count, which gives a `leadCount` of 2.
  const signUp = { viewerSessionId, viewerAdmissionToken: body.admissionToken, leadCaptureId: 'form' }
  await call('POST', `/agora/meeting-state/${room}/lead-submit`, { ...signUp, email: person.email })
  // Gus goes on watching on the phone, and is still one person.
  const phone = { viewerSessionId: 'phone', registrationDevice: 'phone', registrationSwitch: 'phone' }
  // A new viewer session id with the same registration token. The attendee count of 1 below would
  // be 2 if the report counted sessions instead of people.
  const moved = await platform.call('POST', admit, { body: { ...asked, ...phone, registrationToken } })
  expect(moved.body).toMatchObject({ admitted: true })
  await live.moveClock(12 * MINUTE_MS)
  const end = { webinarEnd: true, admissionGrant: hana.grant }
  // Ends the show but not the room: the host's page is still connected and ends the meeting itself
  // forty minutes later.
  await platform.call('POST', `/api/agora/force-end-meeting/${room}`, { body: end })
  const late = { ...signUp, email: 'late@example.com' }
  expect(await call('POST', `/agora/meeting-state/${room}/lead-submit`, late)).toMatchObject({
    success: true,
  })
  await live.moveClock(40 * MINUTE_MS)
  await hana.ask('meeting-state:end')

  // One attendee who voted, reacted and asked makes an engagement rate of 100. The reaction and
  // the question are each counted once, and the question is pending as nobody has answered it.
  expect(await call('POST', '/functions/analytics.getWebinarStats', { webinarId: webinar.id })).toMatchObject(
    {
      totalAttendees: 1,
      engagementRate: 100,
      totalReactions: 1,
      questionsPending: 1,
      leadCount: 2,
      revenue: {
        available: true,
        byCurrency: [
          ['USD', 49.9],
          ['EUR', 49.9],
        ],
        count: 2,
      },
    },
  )
  // Neither the five minutes of preparation nor the team's talk afterwards are part of the show.
  const { data } = await call('GET', '/rooms/get-saved-session?search=Growing')
  // The clock moved 5 and then 12 minutes before the show ended. Measured from the planned start
  // at minute 10, the end at minute 17 gives 7, and the 40 minutes after it add nothing. The
  // rehearsal follows with a duration of 1.
  expect(data).toMatchObject([{ duration: 7, attendedCount: 1, registrantCount: 1 }, { duration: 1 }])
  // Nobody has attended the rehearsal.
  expect(data[1]).not.toHaveProperty('registrantCount')
})

// Both rows run the same steps, so a passcode for the replay must make no difference to how the
// live audience is counted.
it.each([
  ['an open webinar', {}],
  ['one whose replay has a passcode', { require_passcode: true, passcode: '4711' }],
])('does not count people who came to %s without their personal link', async (_, settings) => {
  const { platform } = live
  const hana = await openPlanned({ session_type: 'webinar', require_registration: false, ...settings })
  const { room = '', token } = hana.settings
  const webinarId = hana.settings.join?.scheduledMeetingId
  const maya = { email: 'maya@example.com', firstName: 'Maya', lastName: 'Roy' }
  await platform.call('POST', '/api/auth/pre-register', { body: { meetingId: webinarId, ...maya } })
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  // Has neither a registration token nor a device, so nothing but the name links this viewer to
  // the registration, and a name is not enough.
  const asked = { viewerSessionId: 'secret', name: 'Maya', webinarId }
  const { admissionToken } = (
    await platform.call('POST', `/api/webinar-viewer/${room}/admit`, { body: asked })
  ).body
  const page = await live.page('Maya', { room }).connect()
  await page.ask('meeting-state:viewer-join', { ...asked, admissionToken })
  await hana.ask('meeting-state:end')
  const path = '/api/functions/analytics.getWebinarStats'
  // The viewer counts as an attendee, but the registration cannot be matched to a visit. The
  // report therefore gives null for the rates instead of zero, and does not call the registrant
  // absent.
  expect((await platform.call('POST', path, { token, body: { webinarId } })).body).toMatchObject({
    totalAttendees: 1,
    showRate: null,
    avgWatchMin: null,
    peakConcurrent: null,
    attendanceBreakdown: { registered: 1, no_show: 0 },
  })
})

// In the first row the team is present and must not be counted; in the second it is invited but
// stays away, and must not be counted either.
it.each([
  ['with a colleague and a speaker', true],
  ['whose speaker and co-host have stayed away', false],
])('counts the audience of an open webinar %s', async (_, isTeamThere) => {
  const { platform } = live
  const named = {
    presenter_emails: ['pia@example.com'],
    co_host_emails: isTeamThere ? [] : ['coco@example.com'],
  }
  const hana = await openPlanned({ session_type: 'webinar', require_registration: false, ...named })
  const { room = '', token, join } = hana.settings
  const webinarId = join?.scheduledMeetingId
  const countPeople = async (report: string, body: object) =>
    (await platform.call('POST', `/api/functions/analytics.${report}`, { token, body })).body.totalAttendees
  const countAll = () => countPeople('getGlobalStats', { mode: 'webinar' })
  // Sessions of other tests may be in the global figure, so only the difference to this number is
  // checked.
  const before = await countAll()

  if (isTeamThere) {
    // The colleague enters with an account and the speaker with the token from the invitation, two
    // ways into the room that both have to be told from the audience.
    await live.page('Ada', { room, token: await platform.signIn('ada@example.com') }).enter()
    const [invitation] = await readMessages(platform, 'pia@example.com')
    await live
      .page('Pia', { room, door: { registrationToken: /&r=(\S+)/.exec(invitation?.text ?? '')?.[1] } })
      .enter()
  }
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const asked = { viewerSessionId: 'gus', name: 'Gus', webinarId }
  const { body } = await platform.call('POST', `/api/webinar-viewer/${room}/admit`, { body: asked })
  const gus = await live.page('Gus', { room }).connect()
  await gus.ask('meeting-state:viewer-join', { ...asked, admissionToken: body.admissionToken })
  const seat = { participantId: 'gus', viewerAdmissionToken: body.admissionToken, channelName: room }
  const { admissionGrant } = (await platform.call('POST', '/api/agora/rtc-token', { body: seat })).body
  await platform.call('POST', '/api/entities/webinar-question', {
    body: { folderId: room, question: 'Why tea?', askerName: 'Gus' },
    headers: { 'X-Halvo-Admission': admissionGrant },
  })
  await hana.ask('meeting-state:end')
  // Only the viewer counts, in the report of this webinar and in the global one. With the host,
  // the colleague and the speaker, the first row would otherwise give 4.
  expect([await countPeople('getWebinarStats', { webinarId }), await countAll()]).toEqual([1, before + 1])
  const path = '/api/functions/analytics.getWebinarStats'
  const stats = await platform.call('POST', path, { token, body: { webinarId } })
  // There is no show rate, as nobody registered. The engagement rate is 100 because the only
  // viewer has asked a question.
  expect(stats.body).toMatchObject({ showRate: null, engagementRate: 100 })
})

it('recognizes people who come to an open webinar in the browser in which they registered', async () => {
  const { platform } = live
  const hana = await openPlanned({ session_type: 'webinar', require_registration: false })
  const { room = '', token } = hana.settings
  const webinarId = hana.settings.join?.scheduledMeetingId
  // The same device value goes into the registration and into the admission. It is the only link
  // between the two, as no registration token is sent.
  const own = { registrationDevice: 'a browser of her own' }
  const ann = { meetingId: webinarId, email: 'ann@example.com', firstName: 'Ann', ...own }
  await platform.call('POST', '/api/auth/pre-register', { body: ann })
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const asked = { viewerSessionId: 'ann', name: 'Ann', webinarId }
  const admit = `/api/webinar-viewer/${room}/admit`
  const { admissionToken } = (await platform.call('POST', admit, { body: { ...asked, ...own } })).body
  await (
    await live.page('Ann', { room }).connect()
  ).ask('meeting-state:viewer-join', { ...asked, admissionToken })
  await live.moveClock(5 * MINUTE_MS)
  await hana.ask('meeting-state:end')
  const { body } = await platform.call('GET', `/api/rooms/webinars/${webinarId}/registrants`, { token })
  // Five minutes between joining and the end make 300 seconds, credited to the registration.
  expect(body.registrants).toMatchObject([
    { status: 'attended', attendedLive: true, totalDurationSeconds: 300 },
  ])
})

/** Plans a session and enters it as its host. */
async function openPlanned(settings: object) {
  const token = await live.platform.signIn()
  // The settings are spread last, so a test can replace the title or the start. Without that the
  // session starts now, and tests find it again by the title "Planned".
  const body = { title: 'Planned', scheduled_start: new Date(), ...settings }
  const path = '/api/entities/scheduled-meeting'
  const { id, roomId: room } = (await live.platform.call('POST', path, { token, body })).body
  return live.host({ room, join: { scheduledMeetingId: id } }).enter()
}

// A live room lists the starts of its runs. The first may not be later than the start of the
// meeting, or the meeting would seem to have begun before its room.
it('says since when a room is live, so that its meeting can be told from a series that begins there', async () => {
  const hana = await openPlanned({ session_type: 'meeting', room_id: 'demo' })
  const token = await live.platform.signIn()
  const read = async (path: string) => (await live.platform.call('GET', `/api${path}`, { token })).body
  const roomOf = async () =>
    (await read('/rooms')).data.find(
      ({ currentStatus }: { currentStatus: string }) => currentStatus === 'live',
    )
  const [{ startedAt }] = await read('/entities/scheduled-meeting?title=Planned')
  const [runStart] = (await roomOf()).runStarts
  expect(Date.parse(runStart)).toBeLessThanOrEqual(Date.parse(startedAt))
  await hana.ask('meeting-state:end')
  // Once the meeting has ended, no room has the status "live", so the search finds nothing.
  expect(await roomOf()).toBeUndefined()
})

// Of the seven sales, five belong to the session: 100, 20, 4, 8 and 3, which make 135. The sale of
// 500 comes too long after an end, and the one of 700 falls into the next session in the same
// room.
it('counts the sales and reactions of a session that was ended and reopened, with what buyers finished after its end', async () => {
  const { platform } = live
  const token = await platform.signIn()
  const { id: roomId, ownerId } = platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
  const hana = await openPlanned({ session_type: 'meeting', room_id: roomId })
  const [{ id: webinarId }] = (
    await platform.call('GET', '/api/entities/scheduled-meeting?title=Planned', { token })
  ).body
  // Writes a paid order straight into the records, at the present time of the test clock. Amounts
  // are in cents, so `100_00` is 100 dollars.
  const sell = (totalMinor: number, buyerId?: string) => {
    const sale = { totalMinor, subtotalMinor: totalMinor, refundedMinor: 0, lines: [], currency: 'USD' }
    const paid = { status: 'paid', paymentStatus: 'paid' }
    platform.records.of(ORDERS).create({ ...sale, ...paid, ownerId, roomId, buyerId } as never)
  }
  await live.page('Gus').enter()
  sell(100_00, 'gus')
  await hana.ask('meeting-state:reaction', { reaction: '🎉' })
  await hana.ask('meeting-state:end')
  await live.moveClock(5 * MINUTE_MS)
  // Five minutes after the end a sale still counts, even though nobody is in the session.
  sell(20_00)
  // Ended by mistake. Somebody is still ordering on the exit page.
  const reopened = await live.host({ join: hana.settings.join }).enter()
  sell(4_00)
  await reopened.ask('meeting-state:end')
  await live.moveClock(5 * MINUTE_MS)
  sell(8_00)
  await live.moveClock(75 * MINUTE_MS)
  // By now 80 minutes have passed since the last end, so this sale is left out. Reopening the
  // session afterwards does not bring it back.
  sell(500_00)
  const again = await live.host({ join: hana.settings.join }).enter()
  sell(3_00)
  await again.ask('meeting-state:reaction', { reaction: '🎉' })
  await again.ask('meeting-state:end')
  await live.moveClock(80 * MINUTE_MS)
  // Another session in the same room. The sale made while it runs must go to its own report,
  // although the room is the same.
  const next = await openPlanned({ session_type: 'meeting', room_id: roomId })
  sell(700_00, 'ida')
  await next.ask('meeting-state:end')
  const { id: room_id } = platform.records
    .of(ROOMS)
    .list({ ownerId })
    .find(({ id }) => id !== roomId)!
  // Moves the first session to another room before its report is read. The orders still carry the
  // old room's id, so a report that looked only at the session's present room would miss them.
  await platform.call('PUT', `/api/entities/scheduled-meeting/${webinarId}`, { token, body: { room_id } })
  const path = '/api/functions/analytics.getWebinarStats'
  const { body } = await platform.call('POST', path, { token, body: { webinarId } })
  // The two reactions come from the first run and the last one, so reopening neither loses nor
  // repeats what came before.
  expect(body).toMatchObject({ revenue: { byCurrency: [['USD', 135]], count: 5 }, totalReactions: 2 })
})

// Each session lasts five minutes and is followed by five more. The order and the lead come at
// minute 20, which is 15 minutes after the first end and 5 after the second.
it('counts what somebody finishes after two sessions in one room in the report of the latter', async () => {
  const { platform } = live
  const token = await platform.signIn()
  const { id: roomId, ownerId } = platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!
  const webinarIds: string[] = []
  for (const guest of ['Gus', 'Ida']) {
    const hana = await openPlanned({ session_type: 'meeting', room_id: roomId })
    webinarIds.push(hana.settings.join?.scheduledMeetingId ?? '')
    await live.page(guest).enter()
    await live.moveClock(5 * MINUTE_MS)
    await hana.ask('meeting-state:end')
    await live.moveClock(5 * MINUTE_MS)
  }
  const sale = { totalMinor: 20_00, subtotalMinor: 20_00, refundedMinor: 0, lines: [], currency: 'USD' }
  const paid = { status: 'paid', paymentStatus: 'paid' }
  platform.records.of(ORDERS).create({ ...sale, ...paid, ownerId, roomId } as never)
  platform.records.of(LEADS).create({ ownerId, roomId, isLate: true } as never)
  const counted = webinarIds.map(async (webinarId) => {
    const path = '/api/functions/analytics.getWebinarStats'
    const { body } = await platform.call('POST', path, { token, body: { webinarId } })
    return [body.revenue.count, body.leadCount]
  })
  // The results keep the order of the sessions. Each pair holds orders and leads, and the first
  // session gets none, so nothing is counted twice.
  expect(await Promise.all(counted)).toEqual([
    [0, 0],
    [1, 1],
  ])
})

const QUIET = { chat_enabled: false, reactions_enabled: false }

// A live stream keeps its switches in `streaming_settings`, under other names than the webinar and
// the meeting, yet all three must lead to the same controls in the room.
it.each([
  ['webinar', QUIET],
  ['meeting', { ...QUIET, room_id: 'demo' }],
  ['live_stream', { streaming_settings: { enable_chat: false, enable_reactions: false } }],
])('opens a %s without the chat, reactions and list that its host left out', async (type, settings) => {
  const hana = await openPlanned({ session_type: type, ...settings, show_attendee_list: false })
  // The switches turn round on their way: a setting that is false makes "disabled" and "hidden"
  // true. Screen sharing was not left out and stays allowed.
  expect((await hana.snapshot()).body.snapshot.hostControls).toMatchObject({
    chatDisabledForAll: true,
    allowGuestReactions: false,
    peopleListHidden: true,
    allowGuestScreenShare: true,
  })
})

it("follows its settings for the audience's chat also while it runs, and later what its hosts choose there", async () => {
  const hana = await openPlanned({ session_type: 'webinar' })
  const { platform } = live
  const token = await platform.signIn()
  const [{ id }] = (await platform.call('GET', '/api/entities/scheduled-meeting?title=Planned', { token }))
    .body
  // Saves the settings while the room is open, then reads from the room whether its chat is off.
  const save = async (body: object) => {
    await platform.call('PUT', `/api/entities/scheduled-meeting/${id}`, { token, body })
    return (await hana.snapshot()).body.snapshot.hostControls.chatDisabledForAll
  }
  expect(await save({ chat_enabled: false })).toBe(true)
  await hana.ask('meeting-state:host-controls-update', { controls: { chatDisabledForAll: false } })
  // The saved value is still false, as before, so this save changes only the description. It must
  // not undo what the host has just chosen in the room.
  expect(await save({ description: 'Bring clay', chat_enabled: false })).toBe(false)
  await hana.ask('meeting-state:host-controls-update', { controls: { chatDisabledForAll: true } })
  // Here the setting does change, from false to true, and so it wins over the host's last choice
  // in the room.
  expect(await save({ chat_enabled: true })).toBe(false)
})

it('is recorded, and hides its list of people, as its host has switched while the room was open for a rehearsal', async () => {
  const hana = await openPlanned({ session_type: 'webinar' })
  const { platform } = live
  const token = await platform.signIn()
  const [{ id }] = (await platform.call('GET', '/api/entities/scheduled-meeting?title=Planned', { token }))
    .body
  // Sets both switches in opposite directions, so that one argument gives the same expected value
  // for recording and for the hidden list.
  const save = async (isOn: boolean) => {
    const body = { auto_record: isOn, show_attendee_list: !isOn }
    await platform.call('PUT', `/api/entities/scheduled-meeting/${id}`, { token, body })
    const { recordsByItself, peopleListHidden } = (await hana.snapshot()).body.snapshot.hostControls
    return [recordsByItself, peopleListHidden]
  }
  expect(await save(true)).toEqual([true, true])
  expect(await save(false)).toEqual([false, false])
})

/**
 * The setting `allow_polls` is tested with this element, which the host herself tries to add.
 */
const POLL = { element: { id: 'tea', type: 'poll', data: { question: 'Tea?' } }, stageScope: '' }

/** For each setting: who asks the room for what, and who it is about. */
const ALLOWED = [
  ['allow_polls', 'Hana', 'element-add', POLL],
  ['co_host_manage_stage', 'Coco', 'spotlight', { action: 'spotlight' }, 'Pia'],
  ['co_host_manage_stage', 'Coco', 'green-room', { inGreenRoom: true }, 'Pia'],
  ['co_host_manage_stage', 'Coco', 'role-assign', { role: 'attendee' }, 'Pia'],
  ['co_host_manage_stage', 'Coco', 'role-assign', { role: 'presenter' }, 'Gus'],
  ['allow_stage_access', 'Hana', 'role-assign', { role: 'presenter' }, 'Gus'],
  ['allow_stage_access', 'Gus', 'hand-raise', {}],
] as const

// Seven rows with two values each make 14 cases. With undefined the setting is missing from the
// JSON that is sent, which tests the default.
it.each(
  ALLOWED.flatMap(([name, asker, event, payload, about]) =>
    [undefined, false].map((isOn) => ({ name, isOn, asker, event, payload, about })),
  ),
)('with $name $isOn, $asker asks for $event $about', async ({ name, isOn, asker, event, payload, about }) => {
  const hana = await openPlanned({ session_type: 'meeting', room_id: 'demo', [name]: isOn })
  const [coco, pia, gus] = [live.page('Coco'), live.page('Pia'), live.page('Gus')]
  for (const page of [coco, pia, gus]) await page.enter()
  // The roles have to be set before the request under test: only then is a refusal due to the
  // setting and not to the asker's role.
  await hana.ask('meeting-state:cohost-set', { participantId: coco.participantId, isCohost: true })
  await hana.ask('meeting-state:role-assign', { participantId: pia.participantId, role: 'presenter' })
  const pages = { Hana: hana, Coco: coco, Pia: pia, Gus: gus }
  // Without `about`, as for the poll and the raised hand, nothing is spread and the request names
  // no participant.
  const asked = { ...payload, ...(about && { participantId: pages[about].participantId }) }
  // A missing setting allows the request, and only an explicit false refuses it.
  expect(await pages[asker].ask(`meeting-state:${event}`, asked)).toMatchObject({ ok: isOn !== false })
})

// The layout needs both a webinar and `auto_spotlight` set to true. The last row shows that the
// same setting has no effect on a meeting.
it.each([
  [{ session_type: 'webinar', auto_spotlight: true }, 'speaker_top'],
  [{ session_type: 'webinar', auto_spotlight: false }, null],
  [{ session_type: 'webinar' }, null],
  [{ session_type: 'meeting', room_id: 'demo', auto_spotlight: true }, null],
])('a session planned with %j opens in the layout %s', async (settings, layoutId) => {
  const hana = await openPlanned(settings)
  const { stageLayout, hostControls } = (await hana.snapshot()).body.snapshot
  expect(stageLayout).toMatchObject({ layoutId, version: 0 })
  // Whatever was not switched off is on.
  for (const name of ['pollsOff', 'headCountHidden', 'cohostStageOff', 'stageAccessOff'])
    expect(hostControls[name]).toBeUndefined()
})
