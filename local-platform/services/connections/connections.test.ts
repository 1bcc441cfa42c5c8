import { createHmac } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import type { IntakeWebinar } from '@protocol/webhooks'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { startLiveTest } from '../../live/startLiveTest'
import { PASSWORD } from '../../startTestPlatform'
import { readMessages, readSixDigits } from '../../testMailbox'
import { listenForWebhooks } from '../webhooks/listenForWebhooks'
import { FAILURES_UNTIL_RECONNECT, WEBHOOKS } from '../webhooks/outboundWebhooks'
import { CRM_LINKS } from './crm/leadDelivery'
import { QUENTA_DELIVERIES } from './quenta/quentaDeliveries'
import { QUENTA_LINKS } from './quenta/quentaLinks'

const test = startLiveTest()
const CRM_LINK = { apiKey: 'pit-00000000-0000-0000-0000-000000000000', locationId: 'berlin' }
const QUENTA_LINK = { apiToken: `qnt_pat_${'a'.repeat(32)}` }
/** As after somebody has replaced the secret of the installation. */
const UNREADABLE = { hiddenToken: 'A'.repeat(80) }

let receiver: Awaited<ReturnType<typeof listenForWebhooks>>
let token: string

beforeAll(async () => void (receiver = await listenForWebhooks()))
afterAll(() => receiver.close())
beforeEach(async () => {
  Object.assign(receiver, { status: 200, waitMs: 0, mostAtOnce: 0, received: [] })
  token = await test.platform.signIn()
})

const call = (method: string, path: string, body?: object, as = token) =>
  test.platform.call(method, `/api${path}`, { token: as, body })
const ask = async (...request: Parameters<typeof call>) => (await call(...request)).body
const turnOn = (name: string) => test.platform.call('POST', '/local/faults', { body: { switch: name } })
const turnAllOff = () => test.platform.call('DELETE', '/local/faults')
const moveClock = (minutes: number) =>
  test.platform.call('POST', '/local/clock', { body: { aheadMs: minutes * 60_000 } })
const pageOf = async (statusPath: string) => (await fetch((await ask('GET', statusPath)).standInUrl)).text()

async function scheduleWebinar(title: string, more: object = {}): Promise<string> {
  const scheduled_start = new Date(Date.now() + 86_400_000).toISOString()
  const body = {
    title,
    session_type: 'webinar',
    status: 'scheduled',
    scheduled_start,
    timezone: 'UTC',
    ...more,
  }
  return (await ask('POST', '/entities/scheduled-meeting', body)).id
}

async function openIntake(webinarId: string) {
  const intake = await ask('POST', '/inbound-webhooks', { webinar_id: webinarId })
  const send = (body: object, secret = intake.secret) =>
    test.platform.call('POST', new URL(intake.url).pathname, { body, headers: { 'X-Halvo-Secret': secret } })
  return { ...intake, send }
}

const ADA = { firstName: 'Ada', email: 'Ada@example.com', external_id: 'c-7' }

describe('webhooks', () => {
  it('registers a person once from outside, and tells subscribers with a signature that verifies', async () => {
    const { data: webhook } = await ask('POST', '/webhooks', {
      url: receiver.url,
      events: ['registration.created'],
    })
    const intake = await openIntake(await scheduleWebinar('Launch'))
    const [first, again] = [
      await intake.send(ADA),
      await intake.send({ ...ADA, email: 'ada@example.com', external_id: 4711 }),
    ]
    expect([first.status, again.status, again.body.status]).toEqual([201, 200, 'already_registered'])
    expect(again.body.registrant).toEqual({ ...first.body.registrant, external_id: '4711' })

    await vi.waitFor(() => expect(receiver.received).toHaveLength(1))
    const { body, signature } = receiver.received[0]!
    expect(signature).toBe(createHmac('sha256', webhook.secret).update(body).digest('hex'))
    expect(JSON.parse(body)).toMatchObject({
      event: 'registration.created',
      data: { join_link: first.body.registrant.join_link, external_id: 'c-7', webinar: { title: 'Launch' } },
    })
    const readable = JSON.stringify([
      await ask('GET', '/webhooks'),
      await ask('GET', '/inbound-webhooks'),
      test.platform.records.of(WEBHOOKS).list(),
    ])
    for (const secret of [webhook.secret, intake.secret]) expect(readable).not.toContain(secret)
  })

  it('adds a webhook once when the answer with its secret was lost', async () => {
    const wish = { url: receiver.url, events: ['room.ended'] }
    await ask('POST', '/webhooks', { ...wish, requestKey: 'webhook:1' })
    const { data: webhook } = await ask('POST', '/webhooks', { ...wish, requestKey: 'webhook:1' })
    expect((await ask('GET', '/webhooks')).data.map(({ id }: { id: string }) => id)).toEqual([webhook.id])
    expect(webhook.secret).toMatch(/^whsec_/)
    await ask('POST', '/webhooks', wish)
    expect((await ask('GET', '/webhooks')).data).toHaveLength(2)
  })

  it('makes an API key, an inbound webhook and a hook of a program once when the answer was lost', async () => {
    const again = async (path: string, wish: object, as = token) => {
      await ask('POST', path, wish, as)
      return ask('POST', path, wish, as)
    }
    const { key } = (await again('/api-keys', { name: 'Own', requestKey: 'api-key:1' })).data
    expect((await ask('GET', '/api-keys')).data).toHaveLength(1)
    const webinar_id = await scheduleWebinar('Asked twice')
    const intake = await again('/inbound-webhooks', { webinar_id, requestKey: 'inbound-webhook:1' })
    expect((await ask('GET', '/inbound-webhooks')).webhooks).toMatchObject([{ id: intake.id }])

    await ask('POST', '/v1/hooks', { url: receiver.url, event: 'room.ended' }, key)
    const wish = { url: receiver.url, event: 'webinar.scheduled' }
    await again('/v1/hooks', wish, key)
    const next = (await ask('POST', '/api-keys', { name: 'Next' })).data
    const hook = await ask('POST', '/v1/hooks', wish, next.key)
    const kept = test.platform.records
      .of(WEBHOOKS)
      .list()
      .map(({ id }) => id)
    expect(kept).toEqual([expect.any(String), hook.id])
  })

  it('tells people who test a webhook when nothing of it leaves this machine', async () => {
    for (const [url, notice] of [
      [receiver.url, ''],
      ['https://hooks.example.org/in', expect.stringContaining('its own machine')],
    ]) {
      const { id } = (await ask('POST', '/webhooks', { url, events: ['room.ended'] })).data
      expect(await ask('POST', `/webhooks/${id}/test`)).toMatchObject({ notice })
    }
  })

  it('refuses an old secret, a person without usable data, and an intake that is off or gone', async () => {
    const intake = await openIntake(await scheduleWebinar('Launch'))
    const path = `/inbound-webhooks/${intake.id}`
    const { secret } = await ask('POST', `${path}/rotate-secret`)
    const answers = [await intake.send(ADA), await intake.send({ email: 'nobody' }, secret)]
    await call('PATCH', path, { enabled: false })
    answers.push(await intake.send(ADA, secret))
    await call('DELETE', path)
    answers.push(await intake.send(ADA, secret))
    expect(answers.map(({ status, body }) => `${status} ${body.status}`)).toEqual([
      '401 error',
      '400 error',
      '409 error',
      '404 error',
    ])
  })

  it('gives no link before the host has approved, and accepts no webinar of another account', async () => {
    const { webinars } = await ask('GET', '/inbound-webhooks')
    const { id } = webinars.find((webinar: IntakeWebinar) => webinar.approval_required)
    const { status, body } = await (await openIntake(id)).send(ADA)
    expect([status, body.status, body.registrant.join_link]).toEqual([202, 'pending_approval', null])
    const stranger = await test.platform.signIn('other@example.com')
    expect((await call('POST', '/inbound-webhooks', { webinar_id: id }, stranger)).status).toBe(400)
  })

  it('counts a failed delivery once, tries it again, and gives up on an endpoint that keeps failing', async () => {
    const { id } = (await ask('POST', '/webhooks', { url: receiver.url, events: ['webinar.scheduled'] })).data
    const becomes = (state: object) =>
      vi.waitFor(async () => expect((await ask('GET', '/webhooks')).data).toMatchObject([state]))
    receiver.status = 500
    await scheduleWebinar('Launch')
    await becomes({ consecutive_failures: 1 })
    receiver.status = 200
    await test.platform.restart()
    await moveClock(2)
    await becomes({ consecutive_failures: 0 })

    receiver.status = 500
    test.platform.records.of(WEBHOOKS).update(id, { consecutiveFailures: FAILURES_UNTIL_RECONNECT - 1 })
    await call('POST', `/webhooks/${id}/test`)
    await becomes({ enabled: true, consecutive_failures: FAILURES_UNTIL_RECONNECT })
    await moveClock(25 * 60)
    await call('POST', `/webhooks/${id}/test`)
    await becomes({ enabled: false, disabled_reason: 'reconnect_required' })
    const told = expect.objectContaining({ title: 'A webhook was switched off' })
    expect((await call('GET', '/entities/notification')).body).toContainEqual(told)
    expect((await call('PATCH', `/webhooks/${id}`, { enabled: true })).status).toBe(409)
    await call('POST', `/webhooks/${id}/reconnect`, { url: receiver.url, events: [] })
    await becomes({ enabled: false, disabled_reason: null })
  })

  it('counts a webhook as failing whose secret can no longer be read, until it gets a new one', async () => {
    const { id } = (await ask('POST', '/webhooks', { url: receiver.url, events: ['room.ended'] })).data
    test.platform.records.of(WEBHOOKS).update(id, { hiddenSecret: UNREADABLE.hiddenToken })
    const failures = async () => (await ask('GET', '/webhooks')).data[0].consecutive_failures
    await call('POST', `/webhooks/${id}/test`)
    await vi.waitFor(async () => expect(await failures()).toBe(1))
    await call('POST', `/webhooks/${id}/rotate-secret`)
    await call('POST', `/webhooks/${id}/test`)
    await vi.waitFor(async () => expect(await failures()).toBe(0))
  })

  it('sends a slow receiver only a few of many events at the same time, and nothing once it is deleted', async () => {
    const { id } = (await ask('POST', '/webhooks', { url: receiver.url, events: ['registration.created'] }))
      .data
    const webinarId = await scheduleWebinar('Launch')
    const importPeople = (day: string) => {
      const rows = Array.from({ length: 30 }, (_, row) => ({ email: `${day}${row}@example.com` }))
      return call('POST', `/rooms/webinars/${webinarId}/registrants/import`, { rows })
    }
    receiver.waitMs = 10
    await importPeople('monday')
    await vi.waitFor(() => expect(receiver.received).toHaveLength(30))
    expect(receiver.mostAtOnce).toBeLessThan(10)
    receiver.waitMs = 300
    await importPeople('tuesday')
    await call('DELETE', `/webhooks/${id}`)
    const sent = receiver.received.length
    await new Promise((resolve) => setTimeout(resolve, 500))
    expect(receiver.received.length).toBe(sent)
  })

  it('tells who has attended a webinar', async () => {
    await call('POST', '/webhooks', { url: receiver.url, events: ['attendance.recorded'] })
    const scheduled_start = new Date(Date.now() + 60_000).toISOString()
    const webinarId = await scheduleWebinar('Launch', { scheduled_start, require_registration: true })
    const { send } = await openIntake(webinarId)
    await send({ firstName: 'Bob', email: 'bob@example.com' })
    const { join_link } = (await send(ADA)).body.registrant
    const address = new URL(join_link).searchParams
    const { roomId: room } = await ask('GET', `/entities/scheduled-meeting/${webinarId}`)
    const hana = await test.host({ room, token, join: { scheduledMeetingId: webinarId } }).enter()
    await hana.ask('meeting-state:session-update', { webinarStarted: true })
    const door = { registrationToken: address.get('r') ?? '', registrationDevice: 'ada' }
    await test.page('Ada', { room, door }).enter()
    await hana.ask('meeting-state:end')
    await vi.waitFor(() => expect(receiver.received).toHaveLength(1))
    expect(JSON.parse(receiver.received[0]!.body).data).toMatchObject({
      webinar_id: webinarId,
      attendees: [
        { email: 'ada@example.com', external_id: 'c-7', attended: true },
        { email: 'bob@example.com', external_id: null, attended: false },
      ],
    })
  })
})

it('lets a key work until it is revoked or its maker loses the right, and shows integrations to people who see all rooms', async () => {
  for (const name of ['cole', 'rosa'])
    expect(
      (await call('GET', '/webhooks', undefined, await test.platform.signIn(`${name}@example.com`))).status,
    ).toBe(403)
  const members = test.platform.records.of(TEAM_MEMBERS)
  const admin = members
    .list()
    .find(({ role, allRooms, status }) => role === 'admin' && allRooms && status === 'active')!
  const own = (await ask('POST', '/api-keys', { name: 'Own' })).data
  const colleague = (
    await ask('POST', '/api-keys', { name: 'Admin' }, await test.platform.signIn(admin.email))
  ).data
  const statuses = () =>
    Promise.all(
      [own.key, colleague.key, token].map(
        async (key) => (await call('GET', '/v1/registrants', undefined, key)).status,
      ),
    )
  expect(await statuses()).toEqual([200, 200, 401])
  expect((await ask('GET', '/api-keys')).data).toMatchObject([{ isWorking: true }, { isWorking: true }])
  expect((await call('GET', '/auth/profile', undefined, own.key)).status).toBe(401)
  for (const { key } of [own, colleague])
    await call('POST', '/v1/hooks', { url: receiver.url, event: 'webinar.scheduled' }, key)
  await call('POST', '/webhooks', { url: receiver.url, events: ['webinar.scheduled'] })
  await scheduleWebinar('Heard by three')
  await vi.waitFor(() => expect(receiver.received).toHaveLength(3))

  await call('DELETE', `/api-keys/${own.id}`)
  members.update(admin.id, { status: 'removed' })
  expect(await statuses()).toEqual([401, 401, 401])
  expect((await ask('GET', '/api-keys')).data).toMatchObject([{ name: 'Admin', isWorking: false }])
  await scheduleWebinar('Heard by one')
  await vi.waitFor(() => expect(receiver.received.at(-1)?.body).toContain('Heard by one'))
  expect(receiver.received).toHaveLength(4)
})

it('lets a host add webhooks, however many their programs have added', async () => {
  const { key } = (await ask('POST', '/api-keys', { name: 'Own' })).data
  let hooks = 0
  const subscribe = async () =>
    (await call('POST', '/v1/hooks', { url: `${receiver.url}?${(hooks += 1)}`, event: 'room.ended' }, key))
      .status
  while ((await subscribe()) === 201);
  expect(await subscribe()).toBe(400)
  expect((await call('POST', '/webhooks', { url: receiver.url, events: ['room.ended'] })).status).toBe(200)
})

it('answers each request in the guide to API keys as its example says', async () => {
  const guide = await readFile('docs/api.md', 'utf8')
  const { key } = (await ask('POST', '/api-keys', { name: 'Own' })).data
  const requests = [...guide.matchAll(/^- `([A-Z]+) (\S+)`/gm)]
  expect(requests.length).toBeGreaterThan(5)
  for (const [, method = '', path] of requests) {
    const { message } = await ask(method, `/v1${path}`, method === 'POST' ? {} : undefined, key)
    expect([method, path, message]).not.toContain('There is no such address.')
  }
  const example = JSON.parse(/-d '(.+)'/.exec(guide)?.[1] ?? '')
  const body = { ...example, webinar_id: await scheduleWebinar('Told in the guide') }
  expect(await ask('POST', '/v1/registrants', body, key)).toMatchObject({ status: 'registered' })

  await scheduleWebinar('Never held', { scheduled_start: new Date(Date.now() - 86_400_000).toISOString() })
  const titles = JSON.stringify(await ask('GET', '/v1/webinars', undefined, key))
  expect(titles).toContain('Told in the guide')
  expect(titles).not.toContain('Never held')
})

it('refuses API keys of an account that staff have closed', async () => {
  const { key } = (await ask('POST', '/api-keys', { name: 'Own' })).data
  const users = test.platform.records.of(USERS)
  users.update(users.find({ email: 'host@example.com' })!.id, { staffBlock: 'disabled' })
  expect((await call('GET', '/v1/webinars', undefined, key)).status).toBe(401)
})

it('tells the owner that programs stop when a colleague resets their password by mail', async () => {
  const email = 'ada@example.com'
  await call('POST', '/api-keys', { name: 'Website' }, await test.platform.signIn(email))
  await call('POST', '/auth/recovery', { email })
  const code = await readSixDigits(test.platform, email)
  await call('POST', '/auth/recoveryWithCode', { email, code, password: PASSWORD })
  const titles = (await ask('GET', '/entities/notification')).map(({ title }: { title: string }) => title)
  expect(titles).toContain('Connected programs have stopped working')
})

it('keeps a calendar up to date until the consent expires', async () => {
  const { authUrl } = await ask('GET', '/calendar/google/connect')
  // Opening the page must not renew the ticket, because its holder may have lost their right
  // meanwhile.
  const ticket = new URL(authUrl).searchParams.get('ticket')
  const buttons = (await (await fetch(authUrl)).text()).match(/(?<=formaction="\?ticket=)[^"&]+/g)
  expect(buttons).toEqual([ticket, ticket])
  const linkOf = async () => (await ask('GET', '/calendar/status')).providers.google
  await fetch(authUrl, { method: 'POST' })
  expect(await linkOf()).toMatchObject({ connected: false })
  await fetch(`${authUrl}&allow=true`, { method: 'POST' })
  const id = await scheduleWebinar('Spring launch')
  expect(await pageOf('/calendar/status')).toContain('Spring launch')
  await call('PUT', `/entities/scheduled-meeting/${id}`, { status: 'cancelled' })
  expect(await pageOf('/calendar/status')).not.toContain('Spring launch')

  const calledOff = await scheduleWebinar('Autumn launch')
  await turnOn('calendar.expired')
  expect((await ask('GET', '/calendar/google/calendars')).code).toBe('CALENDAR_RECONSENT_REQUIRED')
  await turnAllOff()
  expect(await linkOf()).toMatchObject({ connected: false, needsReauth: true })
  await call('PUT', `/entities/scheduled-meeting/${calledOff}`, { status: 'cancelled' })
  expect(await pageOf('/calendar/status')).toContain('Autumn launch')
  await fetch(`${authUrl}&allow=true`, { method: 'POST' })
  expect(await pageOf('/calendar/status')).not.toContain('Autumn launch')
})

it('connects nothing by a link from before the password was changed, in this browser or another', async () => {
  const linksOf = async (by: string) => {
    const { authUrl } = (await call('GET', '/calendar/google/connect', undefined, by)).body
    const { standInUrl } = (await call('GET', '/calendar/status', undefined, by)).body
    const { authorizeUrl } = (await call('POST', '/integrations/stripe/oauth', undefined, by)).body
    return [`${authUrl}&allow=true`, standInUrl, authorizeUrl]
  }
  await ask('POST', '/integrations/stripe/disconnect')
  const elsewhere = await linksOf(await test.platform.signIn())
  const links = [...(await linksOf(token)), ...elsewhere]
  const open = () => Promise.all(links.map(async (url) => (await fetch(url)).status))
  expect(new Set(await open())).toEqual(new Set([200]))
  const passwords = { oldPassword: PASSWORD, newPassword: 'another long password' }
  token = (await ask('POST', '/auth/change-password', passwords)).token
  expect(new Set(await open())).toEqual(new Set([404]))
  await fetch(links[0]!, { method: 'POST' })
  expect((await ask('GET', '/calendar/status')).providers.google).toMatchObject({ connected: false })
})

it('mails the owner who has connected what, because an open session is enough to get all news for good', async () => {
  const ada = await test.platform.signIn('ada@example.com')
  const by = (path: string, body?: object) => call('POST', path, body, ada)
  const { authUrl } = (await call('GET', '/calendar/google/connect', undefined, ada)).body
  await fetch(`${authUrl}&allow=true`, { method: 'POST' })
  await by('/api-keys', { name: 'Sync' })
  await by('/webhooks', { url: 'https://hooks.example.org/in', events: ['registration.created'] })
  await by('/integrations/ghl/connect', CRM_LINK)
  await by('/integrations/quenta/connect', QUENTA_LINK)
  await by('/inbound-webhooks', { webinar_id: await scheduleWebinar('Spring launch') })
  const mails = await readMessages(test.platform, 'host@example.com')
  const news = mails.filter(({ subject }) => subject === 'Your workspace has a new connection')
  expect(news.map(({ text }) => /^Ada.* has (.*?)\. Whoever/m.exec(text)?.[1])).toEqual([
    'let another system register people for a webinar',
    expect.stringMatching(/^connected Quenta at /),
    'connected GoHighLevel',
    'added a webhook to hooks.example.org',
    'made an API key',
    'connected Google Calendar',
  ])
})

it('tells the owner when somebody leaves who knows the secret of an inbound webhook', async () => {
  const { records } = test.platform
  const ada = await test.platform.signIn('ada@example.com')
  const intake = await openIntake(await scheduleWebinar('Launch'))
  const isTold = async () =>
    (await ask('GET', '/entities/notification')).some(
      ({ title }: { title: string }) =>
        title === 'Somebody who has left or lost rights had connected services',
    )
  const { id: member } = records.of(TEAM_MEMBERS).find({ email: 'ada@example.com' })!
  const leave = async () => {
    await call('DELETE', `/team/members/${member}`)
    records.of(TEAM_MEMBERS).update(member, { status: 'active' })
  }
  await leave()
  expect(await isTold(), 'it is the owner’s own').toBe(false)
  await call('POST', `/inbound-webhooks/${intake.id}/rotate-secret`, undefined, ada)
  await leave()
  expect(await isTold()).toBe(true)
})

it('tells the owner when somebody who had added a channel to stream to is no admin any more, and when they leave', async () => {
  const { records } = test.platform
  const ada = await test.platform.signIn('ada@example.com')
  const { id: member } = records.of(TEAM_MEMBERS).find({ email: 'ada@example.com' })!
  const titles = async () =>
    (await ask('GET', '/entities/notification')).map(({ title }: { title: string }) => title)
  const channel = { provider: 'youtube', rtmpUrl: 'rtmp://a.example.com/live', streamKey: 'k' }
  expect((await call('POST', '/streaming/destinations', channel, ada)).status).toBe(200)
  const news = 'Somebody who has left or lost rights had added stream destinations'
  for (const [method, times] of [
    ['PATCH', 1],
    ['DELETE', 2],
  ] as const) {
    await call(method, `/team/members/${member}`, { role: 'cohost' })
    expect((await titles()).filter((title: string) => title === news)).toHaveLength(times)
  }
  expect(await titles()).not.toContain('Somebody who has left or lost rights had connected services')
})

it('keeps a lead that GoHighLevel did not take, and sends it again on request', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const element = { id: 'form', type: 'lead_capture', name: 'Guide', data: { design: { v: 2 } } }
  await hana.ask('meeting-state:element-add', { element, stageScope: '' })
  expect((await call('POST', '/integrations/ghl/connect', { ...CRM_LINK, apiKey: 'wrong' })).status).toBe(400)
  await call('POST', '/integrations/ghl/connect', CRM_LINK)

  await turnOn('crm.silent')
  const { id } = await ask(
    'POST',
    '/leads/submit',
    { leadCaptureId: 'form', email: 'gus@example.com', admissionGrant: gus.grant },
    '',
  )
  const leadOf = async () => (await ask('GET', '/leads?limit=1'))[0]
  expect(await leadOf()).toMatchObject({ ghlAwaitingConfirmation: true, canRetryGhlDelivery: false })
  await turnAllOff()
  await moveClock(3)
  await call('POST', `/leads/${id}/retry-delivery`)
  expect(await leadOf()).toMatchObject({ ghlDeliveryStatus: 'sent', canRetryGhlDelivery: false })
  expect(await pageOf('/integrations/ghl/status')).toContain('gus@example.com')
})

it('has hosts connect again whose tokens can no longer be read, and still lists their leads', async () => {
  await call('POST', '/integrations/ghl/connect', CRM_LINK)
  await call('POST', '/integrations/quenta/connect', QUENTA_LINK)
  const { records } = test.platform
  for (const { id } of records.of(CRM_LINKS).list()) records.of(CRM_LINKS).update(id, UNREADABLE)
  for (const { id } of records.of(QUENTA_LINKS).list()) records.of(QUENTA_LINKS).update(id, UNREADABLE)
  await scheduleWebinar('Held')
  expect(await ask('GET', '/integrations/ghl/status')).toMatchObject({ needsReconnect: true })
  expect(await ask('GET', '/integrations/quenta/status')).toMatchObject({ needsAttention: true })
  expect((await call('GET', '/leads?limit=1')).status).toBe(200)
})

it('sends a lead again that the webhook of its form did not take', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const data = {
    formConfig: { fields: [{ name: 'email', type: 'email' }] },
    submitBehavior: { webhookUrl: receiver.url },
  }
  await hana.ask('meeting-state:element-add', { element: { id: 'form', type: 'lead_capture', data } })
  receiver.status = 503
  const formData = { email: 'gus@example.com' }
  await ask('POST', '/leads/submit', { leadCaptureId: 'form', formData, admissionGrant: gus.grant }, '')
  const isSent = async () => (await ask('GET', '/leads?limit=1'))[0].webhookSent
  await vi.waitFor(() => expect(receiver.received).toHaveLength(1))
  expect(await isSent()).toBe(false)
  receiver.status = 200
  await moveClock(2)
  await vi.waitFor(async () => expect(await isSent()).toBe(true))
  expect(receiver.received.map(({ body }) => JSON.parse(body).formData)).toEqual([formData, formData])
})

it('keeps what a refused token could not send to Quenta, tries again after silence, and follows the switches', async () => {
  const path = '/integrations/quenta'
  const states = async () =>
    (await ask('GET', `${path}/deliveries`)).deliveries.map(({ state }: { state: string }) => state)
  await call('POST', `${path}/connect`, QUENTA_LINK)
  await turnOn('quenta.refused')
  await scheduleWebinar('Held')
  expect(await ask('GET', `${path}/status`)).toMatchObject({
    needsAttention: true,
    health: { state: 'token-rejected' },
  })
  await turnAllOff()
  await call('POST', `${path}/connect`, QUENTA_LINK)

  await turnOn('quenta.silent')
  await scheduleWebinar('Late')
  expect(await states()).toEqual(['retrying', 'delivered'])
  await turnAllOff()
  await moveClock(2)
  await call('PATCH', `${path}/sync-settings`, { syncSettings: { scheduledMeetings: false } })
  await scheduleWebinar('Unsent')
  await vi.waitFor(async () => expect(await states()).toEqual(['delivered', 'delivered']))
  expect((await pageOf(`${path}/status`)).match(/Held|Late|Unsent/g)).toEqual(['Late', 'Held'])

  const deliveries = test.platform.records.of(QUENTA_DELIVERIES)
  const [first] = deliveries.list()
  deliveries.update(first!.id, { state: 'failed' })
  for (let later = 0; later < 30; later += 1) deliveries.create(first!)
  expect(await states(), 'it can be sent again').toContain('failed')
})
