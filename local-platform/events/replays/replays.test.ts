/*
 * Checks who may watch an event's replay, and until when, by asking a started test platform as
 * visitors and hosts would. Most tests pick a seeded event with `eventNamed`, change its settings
 * as the host, knock at a door as a visitor, and then fetch the video address they were given to
 * see whether it plays. Some write straight into the stores to set up a state, or move the
 * platform's clock to let a date pass. They count on seeded people: remy may watch, rex lacks
 * approval, and sam isn't registered for "Studio basics".
 */
import { expect, it } from 'vitest'
import { DAY_MS, HOUR_MS } from '@protocol/durations'
import { startLiveTest } from '../../live/startLiveTest'
import { readMessages } from '../../testMailbox'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { sessionsIn } from '../eventRecords'
import { registrationsIn } from '../registrations/registration'

const test = startLiveTest()
const EVENTS = '/entities/scheduled-meeting'

/**
 * Returns the body alone, so the tests recognize a refusal by its `message`. The prefix `/api` is
 * put before each path, which is why the outbox is asked for as `/../local/outbox`: the dots lead
 * back out of `/api`.
 */
const call = async (method: string, path: string, body?: object, token?: string) =>
  (await test.platform.call(method, `/api${path}`, { body, token })).body
const asHost = async (method: string, path: string, body?: object) =>
  call(method, path, body, await test.platform.signIn())
/**
 * Asks for the first 100 bytes. A 206 means that the video is served in part, as asked; a 404 that
 * the address no longer opens anything.
 */
const play = async (address: string) => (await fetch(address, { headers: { Range: 'bytes=0-99' } })).status

/**
 * Takes the first event that the title finds and applies the changes before it returns, so the
 * helpers see the changed event. The title goes into the query as it is, so one with an `&` would
 * cut the query short. Calling this twice with one title gives two handles on the same event.
 */
async function eventNamed(title: string, changes?: object) {
  const [{ id }] = await asHost('GET', `${EVENTS}?title=${title}`)
  const change = (body: object) => asHost('PUT', `${EVENTS}/${id}`, body)
  if (changes) await change(changes)
  // Takes the door first and the visitor second. The email address is made from the name, and
  // `more` is spread last, so a test can replace any of these fields.
  const knock =
    (path: string) =>
    (name: string, more: object = {}) =>
      call('POST', `/auth/${path}`, { meetingId: id, firstName: name, email: `${name}@example.com`, ...more })
  const shown = async () => (await call('GET', `/auth/webinar/${id}/public`)).webinar
  // Reads the recording's id again on each call, because the event may have got another recording
  // since.
  const share = async (settings: object) => {
    const { replayRecordingId } = await asHost('GET', `${EVENTS}/${id}`)
    return (await asHost('PUT', `/recording/${replayRecordingId}/share`, settings)).recording
  }
  return { id, change, shown, share, verify: knock('verify-replay-access'), signUp: knock('post-register') }
}

const PASSCODE = { require_passcode: true, passcode: 'tulip' }

// Both doors must refuse in the same words. The fourth row shows the order of the checks: sam
// isn't registered, but hears about the wrong passcode first, so strangers can't find out who is
// registered without it.
it.each([
  ['Studio basics', undefined, 'sam', {}, /not registered/],
  ['Studio basics', undefined, 'rex', {}, /not approved/],
  ['Studio basics', PASSCODE, 'remy', {}, /^Enter the passcode/],
  ['Studio basics', PASSCODE, 'sam', { passcode: 'rose' }, /^Invalid passcode$/],
  ['Studio basics', { replayExpirationDate: '2020-01-01' }, 'remy', {}, /no longer available/],
  ['Product tour', undefined, 'remy', {}, /opens once the webinar has ended/],
  ['Open house', undefined, 'remy', {}, /Webinar not found/],
])('refuses the replay of %s with %j to %s', async (title, changes, name, more, message) => {
  const event = await eventNamed(title, changes)
  for (const knock of [event.verify, event.signUp]) expect((await knock(name, more)).message).toMatch(message)
})

it('offers nobody a replay whose last day has passed', async () => {
  // Seen as ready first, so that the later "unavailable" can come from nothing but the new date.
  const { shown } = await eventNamed('Studio basics')
  expect(await shown()).toMatchObject({ replay_status: 'ready' })
  const over = await eventNamed('Studio basics', { replayExpirationDate: '2020-01-01' })
  expect(await over.shown()).toMatchObject({ replay_status: 'unavailable', replay_share_token: '' })
})

it('ends the mailed link of an open replay with its last day, until the host shares it again', async () => {
  const open = async () => (await test.platform.call('GET', '/api/recording/share/open-house')).status
  const inDays = (days: number) => new Date(Date.now() + days * DAY_MS).toISOString().slice(0, 10)
  const event = await eventNamed('Open house', { replayExpirationDate: inDays(-30) })
  expect(await open(), 'the replay was of an earlier recording').toBe(200)
  await event.change({ replayExpirationDate: inDays(1) })
  expect(await open()).toBe(200)
  // The last day is tomorrow in UTC. It ends at most 48 hours from now, or 60 in a zone twelve
  // hours behind, so three days are past it wherever the event takes place.
  await test.moveClock(3 * DAY_MS)
  expect(await open()).toBe(404)
  // Empty settings change nothing here; the call serves to read the end date that the host's page
  // would show.
  const { shareSettings } = await event.share({})
  // The page may send the end back as a full time or as its first ten characters, the bare day.
  // Neither may count as the host's wish to share the recording again.
  for (const expiresAt of [shareSettings.expiresAt, shareSettings.expiresAt.slice(0, 10)])
    await event.share({ isPublic: true, expiresAt })
  expect(await open(), 'the page sends back the date that it was shown').toBe(404)
  await event.change({ replayExpirationDate: inDays(9) })
  expect(await open(), 'the host prolongs the replay').toBe(200)
  await event.change({ replayExpirationDate: inDays(1) })
  // An end of null is a decision of the host, unlike a date that is merely sent back, so the link
  // has to work again.
  await event.share({ isPublic: true, expiresAt: null })
  expect(await open()).toBe(200)
})

it('gives a registrant an address that stops working with their registration', async () => {
  const event = await eventNamed('Studio basics')
  // The capitals show that an address is found however it is typed.
  const { recording } = await event.verify('REMY')
  expect(await play(recording)).toBe(206)
  const [remy] = await asHost(
    'GET',
    `/entities/webinar-registration?webinar_id=${event.id}&email=remy@example.com`,
  )
  // remy's status changes because `openReplay` marks a registrant who wasn't there live as a
  // viewer of the replay.
  expect(remy.status).toBe('replay_viewer')
  await asHost('DELETE', `/rooms/webinars/${event.id}/registrants/${remy.email}`)
  // The address was made for this one registration, so it has to fail once the registration is
  // gone, although the recording is still there.
  expect(await play(recording)).toBe(404)
})

it('lets a registrant in by their personal link, for their own event only', async () => {
  const { id: webinarId } = await eventNamed('Studio basics')
  const mails: { to: string; text: string }[] = await call('GET', '/../local/outbox')
  const mail = mails.find(({ to, text }) => to === 'rita@example.com' && text.includes('&r='))
  const registrationToken = /&r=([^&\s]+)/.exec(mail?.text ?? '')?.[1]
  // Sends no email address, so the token alone decides.
  const open = () => call('POST', '/auth/verify-replay-access', { meetingId: webinarId, registrationToken })
  // rita's token belongs to a registration for another event. `admit` then goes on to ask for an
  // email address, and there is none.
  expect(await open()).not.toHaveProperty('recording')
  const registrations = registrationsIn(test.platform)
  const rita = registrations.list({ email: 'rita@example.com' })
  // With the same token and her registrations moved to this event, she gets in. So it was the
  // event that kept her out, not the token.
  for (const { id } of rita) registrations.update(id, { webinarId })
  expect(await play((await open()).recording)).toBe(206)
})

it('lets nobody sign up late while the recording is not public, and tells the host who can watch', async () => {
  const event = await eventNamed('Studio basics', { replay_access: '' })
  // These are sent one after another to the same recording. The third leaves out `isPublic` and
  // relies on the second having set it, so that the past date is all that keeps the recording
  // closed.
  const closed = [
    {},
    { isPublic: true, requiresAuth: true },
    { requiresAuth: false, expiresAt: '2020-01-01' },
  ]
  for (const settings of closed) {
    expect((await event.share(settings)).isRegistrantsReplay).toBe(true)
    // Tries the ordinary registration too. Its answer doesn't matter: the refusal below shows that
    // it left no registration behind.
    await call('POST', '/auth/pre-register', {
      meetingId: event.id,
      firstName: 'Sam',
      lastName: 'Late',
      email: 'sam@example.com',
    })
    expect((await event.signUp('sam')).message).toMatch(/not registered/)
  }
  // Closed settings keep out newcomers only; whoever registered in time still watches.
  expect(await play((await event.verify('remy')).recording)).toBe(206)
})

it.each(['webinar', 'live_stream'])(
  'asks nobody for their registration when an open %s has none, until its recording is public',
  async (session_type) => {
    const open = { session_type, replay_access: '', require_registration: false }
    const event = await eventNamed('Studio basics', open)
    expect(await event.shown()).toMatchObject({ replay_status: 'ready' })
    const registrations = registrationsIn(test.platform)
    // Without registrants, nobody could pass the door while sign-up is closed, so the page mustn't
    // offer the replay.
    registrations.removeWhere({ webinarId: event.id })
    expect(await event.shown()).toMatchObject({ replay_status: 'unavailable' })
    await event.share({ isPublic: true, requiresAuth: false, expiresAt: null })
    expect(await event.shown()).toMatchObject({ replay_status: 'ready', replay_signup: true })
  },
)

it('keeps the link of a meeting’s shared recording off its public page', async () => {
  const meeting = {
    replay_access: '',
    session_type: 'meeting',
    access_type: 'open',
    require_registration: false,
  }
  const event = await eventNamed('Studio basics', meeting)
  const { shareToken, isRegistrantsReplay } = await event.share({ isPublic: true })
  expect(isRegistrantsReplay).toBe(false)
  // Searches the whole answer as text, so the token is found under whatever field it might slip
  // out.
  expect(JSON.stringify(await event.shown())).not.toContain(shareToken)
})

it('takes its kind of access from the host’s settings', async () => {
  const event = await eventNamed('Studio basics', { replay_access: '' })
  await event.share({ isPublic: true })
  expect(await event.shown()).toMatchObject({ replay_access: 'registration', replay_signup: true })
  const { recording } = await event.signUp('sam', { firstName: 'Sam@example.com' })
  expect(await play(recording)).toBe(206)
  const sam = registrationsIn(test.platform).find({ webinarId: event.id, email: 'sam@example.com' })
  expect(sam?.name, 'an address is no name').toBe('')

  await event.change({ require_registration_for_replay: false })
  expect(await event.shown()).toMatchObject({
    replay_access: 'open',
    replay_share_token: expect.stringMatching(/./),
  })
  // An open replay is watched by its shared link. `findRegistrantsReplay` gives nothing unless the
  // access is "registration", so addresses made for registrants stop working.
  expect(await play(recording)).toBe(404)

  await event.share({ expiresAt: '2020-01-01' })
  expect((await event.shown()).replay_share_token).toBe('')
})

it.each([
  [undefined, 'until Tuesday, March 3, 2099'],
  ['2099-03-01', 'until the end of Sunday, March 1, 2099'],
])(
  'mails the end of an open replay (%s) or that of its recording’s link, whichever comes first',
  async (replayExpirationDate, end) => {
    const open = { replay_access: '', require_registration_for_replay: false, replayExpirationDate }
    const event = await eventNamed('Studio basics', open)
    // At noon UTC it is March 3 in zones from UTC-12 to UTC+11, so the expected weekday doesn't
    // hang on the zone of the mail.
    await event.share({ isPublic: true, expiresAt: '2099-03-03T12:00:00Z' })
    await asHost('POST', `/rooms/webinars/${event.id}/registrants/remy@example.com/resend`, {})
    const mails: { to: string; text: string }[] = await call('GET', '/../local/outbox')
    expect(mails.find(({ to }) => to === 'remy@example.com')?.text).toContain(`You can watch it ${end}`)
  },
)

it.each(['post-register', 'pre-register'])(
  'lets somebody from the waitlist sign up for a replay as strangers can, by %s',
  async (door) => {
    const event = await eventNamed('Studio basics', { replay_access: '' })
    const registrations = registrationsIn(test.platform)
    const remy = registrations.find({ webinarId: event.id, email: 'remy@example.com' })?.id ?? ''
    registrations.update(remy, { status: 'waitlisted' })
    const signUp = () =>
      call('POST', `/auth/${door}`, { meetingId: event.id, firstName: 'Remy', email: 'remy@example.com' })
    // The recording isn't public yet, so this sign-up must leave remy on the waitlist, and
    // `needSeat` refuses.
    await signUp()
    expect((await event.verify('remy')).message).toMatch(/no seat/)

    await event.share({ isPublic: true })
    await signUp()
    expect(await play((await event.verify('remy')).recording)).toBe(206)
  },
)

it('opens no other recording, keeps the link of an expired replay, and stops guessing', async () => {
  const { recordings } = await asHost('GET', '/recording/user/list?q=Spring')
  const event = await eventNamed('Studio basics', { replay_recording_id: recordings[0].id })
  // The recording is the host's own but belongs to another event. `findRegistrantsReplay` compares
  // the two ids and returns null, so the answer is a success without an address.
  expect((await event.verify('remy')).recording).toBeUndefined()

  const open = await eventNamed('Open house', { replayExpirationDate: '2020-01-01' })
  expect((await open.shown()).replay_share_token).toBe('')

  // Fifty unknown addresses count as fifty wrong tries. After them even remy, who is registered,
  // is refused, so the limit can't hang on the typed address alone.
  for (let guess = 0; guess < 50; guess += 1) await event.verify(`guess${guess}`)
  expect((await event.verify('remy')).message).toMatch(/Too many/)
})

it('offers the longest part of a webinar that was recorded in several, once all are ready', async () => {
  const event = await eventNamed('Studio basics')
  const recordings = test.platform.records.of(RECORDINGS)
  const [whole] = recordings.list({ eventId: event.id })
  if (!whole?.file) throw new Error('The seeded webinar has no replay.')
  // A second part of the same event, one unit long, so that the original must win as the longer
  // one.
  const encore = recordings.create({ ...whole, file: { ...whole.file, duration: 1 } })
  for (const [status, replay] of [
    ['processing', 'processing'],
    ['completed', 'ready'],
  ] as const) {
    recordings.update(encore.id, { status })
    await event.share({ allowDownload: true })
    expect(sessionsIn(test.platform).need(event.id).replayStatus).toBe(replay)
  }
  expect(sessionsIn(test.platform).need(event.id).replayRecordingId).toBe(whole.id)
})

it('mails people who are approved after the event how to watch it, without a link to join', async () => {
  const event = await eventNamed('Studio basics')
  const countViewers = async () =>
    (await asHost('POST', '/functions/analytics.getWebinarStats', { webinarId: event.id })).conversionFunnel
      .replayViewers
  const approve = async (name: string) => {
    await asHost('PATCH', `/rooms/webinars/${event.id}/registrants/${name}@example.com/approve`, {})
    const mails: { to: string; text: string }[] = await call('GET', '/../local/outbox')
    return mails.filter(({ to }) => to === `${name}@example.com`).map(({ text }) => text)
  }
  const viewersBefore = await countViewers()
  // Comparing with a list of one also proves that no second mail went out.
  expect(await approve('rex')).toEqual([expect.stringContaining('/PostEventReplay')])
  // Approval isn't viewing. The count rises by one when rex opens the replay below.
  expect(await countViewers()).toBe(viewersBefore)
  await event.verify('rex')
  expect(await countViewers()).toBe(viewersBefore + 1)

  await event.change({ replayExpirationDate: '2020-01-01' })
  await asHost('PATCH', `/rooms/webinars/${event.id}/registrants/rex@example.com/turn-away`, {})
  // Takes the first of all mails to rex, so this relies on the outbox listing the newest first.
  const [late] = await approve('rex')
  expect(late).toContain('The webinar is over.')
  expect(late).not.toContain('http')
})

it('keeps the replay open to those who could watch it when the event gets new dates, until the next meeting', async () => {
  const event = await eventNamed('Studio basics')
  const { recording } = await event.verify('remy')
  const next = new Date(Date.now() + DAY_MS).toISOString()
  await event.change({ scheduled_start: next, recurringEvent: true, frequency: 'weekly' })
  expect(await play(recording)).toBe(206)
  expect(await event.verify('remy')).toMatchObject({ recording: expect.any(String) })
  // The event isn't over any more, so `isSignupOpen` is false and the replay's door makes no
  // registration.
  await event.signUp('nora', { lastName: 'Ek' })
  expect(registrationsIn(test.platform).count({ webinarId: event.id, email: 'nora@example.com' })).toBe(0)
  await call('POST', '/auth/pre-register', {
    meetingId: event.id,
    firstName: 'Nora',
    email: 'nora@example.com',
  })
  // nora passes `needReplay`, because the series keeps its replay, and she has a seat. But she
  // registered after `replayKeptSince`, so `findReplayFor` gives null and the answer has no
  // recording.
  expect(await event.verify('nora')).toEqual({ success: true })

  const { roomId: room } = sessionsIn(test.platform).need(event.id)
  await test.moveClock(DAY_MS)
  const join = { scheduledMeetingId: event.id }
  const host = await test.host({ room: String(room), token: await test.platform.signIn(), join }).enter()
  // The start of the next meeting ends the exception for earlier registrants, so remy now gets the
  // refusal for an event that isn't over.
  await host.ask('meeting-state:session-update', { webinarStarted: true })
  expect((await event.verify('remy')).message).toMatch(/opens once the webinar has ended/)
})

it('expects nobody at an event’s new dates who has only signed up for its replay, unless they register', async () => {
  const event = await eventNamed('Studio basics', { replay_access: '', capacity_limit: 3 })
  await event.share({ isPublic: true })
  for (const name of ['ann', 'ben', 'cai']) await event.signUp(name)
  const next = new Date(Date.now() + DAY_MS).toISOString()
  await event.change({ scheduled_start: next, recurringEvent: true, frequency: 'weekly' })
  expect(await event.shown()).toMatchObject({ replay_signup: false })
  const register = (name: string) =>
    call('POST', '/auth/pre-register', {
      meetingId: event.id,
      firstName: name,
      email: `${name}@example.com`,
    })
  // remy and nora now hold two of the three seats. The three who signed up for the replay mustn't
  // count, or the event would be full.
  expect(await register('nora')).toMatchObject({ registered: true })
  const subjectsTo = async (name: string) =>
    (await readMessages(test.platform, `${name}@example.com`)).map(({ subject }) => subject)
  await expect.poll(() => subjectsTo('remy')).toContain('New time: Studio basics')
  const lookUp = { meetingId: event.id, email: 'ann@example.com', sendLink: true }
  expect(await call('POST', '/auth/check-registration', lookUp)).toMatchObject({
    registered: false,
    linkEmailed: false,
  })
  const findAnn = () => registrationsIn(test.platform).find({ webinarId: event.id, email: 'ann@example.com' })
  const ann = findAnn()
  expect(await register('ann')).toMatchObject({ registered: true, confirmationSent: true })
  // ann's registration is turned into an ordinary one and keeps its id; a new record would lose
  // what hangs on the old one.
  expect(findAnn(), 'whoever is credited with them stays so').toMatchObject({ id: ann?.id, type: 'pre' })
  expect(await event.verify('ann')).toMatchObject({ recording: expect.any(String) })
  expect((await register('dora')).message).toMatch(/full/)
  // remy, nora and ann fill the three seats, so the fourth is new. Turning cai away and approving
  // them again is the host's decision for the new dates, and it takes that seat.
  await event.change({ capacity_limit: 4 })
  for (const decision of ['turn-away', 'approve'])
    await asHost('PATCH', `/rooms/webinars/${event.id}/registrants/cai@example.com/${decision}`, {})
  expect((await register('dora')).message, 'who was approved has the last seat').toMatch(/full/)
  // Half an hour before the new start, ann has her confirmation and one more mail, while ben, who
  // wanted the replay alone, has none.
  await test.moveClock(DAY_MS - HOUR_MS / 2)
  await expect.poll(() => subjectsTo('ann')).toHaveLength(2)
  expect(await subjectsTo('ben')).toEqual([])
})
