/*
 * Runs the sign-up forms of a live stage end to end: a host puts a form on stage, a guest or
 * viewer posts answers to the platform, and the stored leads, mails and webhook posts are compared
 * with what should exist. The tests share one `test` platform, whose clock some of them move to
 * reach time limits. Most define a small local `signUp` that returns a status, so one expectation
 * can hold several attempts in the order in which they were sent. The helpers before the last test
 * are its cases: each takes away the person who entered a webhook address in a different way.
 */
import { expect, it, vi } from 'vitest'
import { USERS } from '../../accounts/users/users'
import { startLiveTest } from '../../live/startLiveTest'
import type { Any, TestPage } from '../../live/TestPage'
import { tellOfRestingConnections } from '../../services/connections/restingConnections'
import { readMessages } from '../../testMailbox'
import { LEADS } from './leads'
import { adoptFormWebhooks, FORM_WEBHOOKS } from './needKnownWebhook'

const test = startLiveTest()

it('stores a repeated sign-up once, from people in the room, and for the host only', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const signUp = async (email: string, more: object = {}) => {
    const body = { leadCaptureId: 'form', formData: { email }, admissionGrant: gus.grant, ...more }
    return (await test.platform.call('POST', '/api/leads/submit', { body })).status
  }
  // No form is on stage yet, so `findForm` returns null and `storeLead` answers 404 before it
  // reads the address.
  expect(await signUp('gus@example.com')).toBe(404)
  const element = { id: 'form', type: 'lead_capture', name: 'Guide', data: { design: { v: 2 } } }
  await hana.ask('meeting-state:element-add', { element, stageScope: '' })

  expect(await signUp('no address')).toBe(400)
  expect(await signUp('out@example.com', { admissionGrant: '' })).toBeGreaterThanOrEqual(400)
  // Gus has joined before the clock moves, which makes his stay 540 seconds. Of the full 2,700
  // seconds that is 0.2, worth 14 points, and the one question adds 15, which gives the score of
  // 29 below. A few real seconds more don't matter, because the score is rounded.
  await test.platform.call('POST', '/local/clock', { body: { aheadMs: 9 * 60_000 } })
  // Anonymous is what attendees read: the host knows who has asked.
  const question = { folder_id: 'demo', question: 'Why?', asker_name: 'Gus', anonymous: true }
  await test.platform.call('POST', '/api/entities/webinar-question', {
    body: question,
    headers: { 'X-Halvo-Admission': gus.grant ?? '' },
  })
  // The second address differs only in a space and capitals. `storeLead` compares normalized
  // addresses, so it finds the first lead and answers 200 again without creating another.
  expect([await signUp('gus@example.com'), await signUp(' GUS@example.com')]).toEqual([200, 200])

  const { body: leads } = await test.platform.call('GET', '/api/leads?limit=1', {
    token: hana.settings.token,
  })
  expect(leads).toMatchObject([
    {
      leadCaptureName: 'Guide',
      participantName: 'Gus',
      questionsAsked: 1,
      engagementScore: 29,
      formData: { email: 'gus@example.com' },
    },
  ])
  expect((await test.platform.call('GET', `/api/leads/${leads[0].id}`)).status).toBe(401)
  // The same form with the next offer.
  const data = { design: { v: 2 }, headline: 'Win a ticket' }
  // The element keeps its id and gets a headline. `storeLead` takes the headline as the offer and
  // looks for a repeat only within the same offer, so the same address makes a second lead here,
  // and the request after it finds that one.
  await hana.ask('meeting-state:element-add', {
    element: { ...element, name: 'Raffle', data },
    stageScope: '',
  })
  expect([await signUp('gus@example.com'), await signUp('gus@example.com')]).toEqual([200, 200])
  expect(test.platform.records.of(LEADS).list({ signer: 'gus@example.com' })).toMatchObject([
    { leadCaptureName: 'Guide' },
    { leadCaptureName: 'Raffle' },
  ])
  // Another account, and colleagues who work in other rooms.
  for (const name of ['other', 'cole', 'rosa']) {
    const token = await test.platform.signIn(`${name}@example.com`)
    const ask = (method: string, path = '') => test.platform.call(method, `/api/leads${path}`, { token })
    expect(JSON.stringify((await ask('GET')).body)).not.toContain(leads[0].id)
    // Strangers get 404 for reading and for deleting, the same answer as for an id that doesn't
    // exist, so the status doesn't reveal that the lead is there.
    for (const method of ['GET', 'DELETE']) expect((await ask(method, `/${leads[0].id}`)).status).toBe(404)
  }
})

it('checks a classic form by its own rules, posts each lead once, and shows guests what is behind it only then', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const data = {
    type: 'sms_optin',
    formConfig: { fields: [{ name: 'mobile_number', type: 'phone', required: true }] },
    consent: { enabled: true, required: true },
    submitBehavior: {
      webhookUrl: 'https://hooks.example.com/secret',
      redirectUrl: 'https://example.com/secret-replay',
    },
  }
  await hana.ask('meeting-state:element-add', { element: { id: 'texts', type: 'lead_capture', data } })
  const signUp = async (number: string, consentGiven = true) => {
    // The form never asks for `unasked`. `needAnswersTo` keeps only the names of asked fields,
    // which is why the stored `formData` further down has to equal the number alone.
    const formData = { mobile_number: number, unasked: 'x' }
    const body = { leadCaptureId: 'texts', formData, consentGiven, admissionGrant: gus.grant }
    const { status, body: answer } = await test.platform.call('POST', '/api/leads/submit', { body })
    return status === 200 ? answer.redirectUrl : status
  }
  const number = '(555) 123-4567'
  expect([await signUp('555-1234'), await signUp(number, false)]).toEqual([400, 400])
  // Thousands of leads with such long answers would block the platform when they are listed.
  const formData = Object.fromEntries(Array.from({ length: 40 }, (_, field) => [field, 'x'.repeat(2_000)]))
  // The 40 answers stay below the limit of 50, and 2,000 characters is the most that one answer
  // keeps, so nothing is cut before the total of about 80,000 is measured against 20,000.
  // `readAnswers` measures before unasked names are dropped, hence 413 although the form asks for
  // none of these fields.
  const long = { leadCaptureId: 'texts', formData, consentGiven: true, admissionGrant: gus.grant }
  expect((await test.platform.call('POST', '/api/leads/submit', { body: long })).status).toBe(413)
  const replay = data.submitBehavior.redirectUrl
  // The redirect link comes back for the repeat too. Somebody whose first answer got lost would
  // otherwise be signed up without ever learning where to go.
  expect([await signUp(number), await signUp(number)]).toEqual([replay, replay])
  // A corrected number is no repeat.
  const corrected = '(555) 123-9999'
  // Without an email address the signer is the person's id, the same for both numbers. Only the
  // comparison of the answers tells the two leads apart.
  expect(await signUp(corrected)).toBe(replay)

  const leads = test.platform.records.of(LEADS).list({ leadCaptureId: 'texts' })
  const shared = { leadCaptureType: 'sms_optin', consentGiven: true, webhookSent: true }
  expect(leads).toMatchObject([shared, shared])
  expect(leads.map(({ formData }) => formData)).toEqual([
    { mobile_number: number },
    { mobile_number: corrected },
  ])
  // Three requests were accepted but two leads exist. A lead is queued for its webhook only when
  // it is created, so the repeat must add no third post.
  const { body: outbox } = await test.platform.call('GET', '/local/outbox')
  expect(JSON.stringify(outbox).match(/"channel":"webhook"/g)).toHaveLength(2)
  expect(JSON.stringify(await gus.all('meeting-state:element-added'))).not.toContain('secret')
})

it('stores nobody’s consent to words that they have not read', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const show = (text: string) => {
    const data = { type: 'sms_optin', consent: { enabled: true, required: true, text } }
    return hana.ask('meeting-state:element-add', { element: { id: 'texts', type: 'lead_capture', data } })
  }
  const agreeTo = async (consentText: string) => {
    const formData = { email: 'gus@example.com', phone: '(555) 123-4567' }
    const body = {
      leadCaptureId: 'texts',
      formData,
      consentGiven: true,
      consentText,
      admissionGrant: gus.grant,
    }
    return (await test.platform.call('POST', '/api/leads/submit', { body })).status
  }
  await show('Mail me the guide.')
  await show('Sell my address.')
  // The order matters: the old wording is refused before anything is stored, so the second request
  // is a first sign-up and not a repeat. `storeLead` compares the sent words with those of the
  // form as it is on stage now.
  expect([await agreeTo('Mail me the guide.'), await agreeTo('Sell my address.')]).toEqual([409, 200])
})

it('stores the same answers for each of two people who use one tab of a tablet', async () => {
  const hana = await test.host().enter()
  const data = { type: 'sms_optin', formConfig: { fields: [{ name: 'allergies', type: 'text' }] } }
  await hana.ask('meeting-state:element-add', { element: { id: 'intake', type: 'lead_capture', data } })
  const fillIn = (page: TestPage) => {
    const headers = { 'X-Halvo-Admission': page.grant ?? '' }
    const body = { leadCaptureId: 'intake', formData: { allergies: 'None' } }
    return test.platform.call('POST', '/api/leads/submit', { headers, body })
  }
  const gus = await test.page('Gus').enter()
  for (const _ of ['', 'again, after a lost answer']) expect((await fillIn(gus)).status).toBe(200)
  gus.close()
  const { participantId, clientSessionId, grant } = gus
  // Ida takes over Gus's participant id, tab session and grant. The form asks for no address, so
  // `storeLead` recognizes repeats by the person's id and never looks at the name. Her equal
  // answers become a lead of their own only if the platform gives her another id than his.
  const ida = test.page('Ida', { participantId, clientSessionId, grant: grant ?? '' })
  await fillIn(await ida.enter())
  const stored = test.platform.records.of(LEADS).list({ leadCaptureId: 'intake' })
  expect(stored.map(({ participantName }) => participantName)).toEqual(['Gus', 'Ida'])
})

it('takes what people were still filling in when the host took the form off the stage', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const signUp = async (email: string) => {
    const body = { leadCaptureId: 'form', formData: { email }, admissionGrant: gus.grant }
    return (await test.platform.call('POST', '/api/leads/submit', { body })).status
  }
  const element = { id: 'form', type: 'lead_capture', data: { design: { v: 2 } } }
  await hana.ask('meeting-state:element-add', { element, stageScope: '' })
  await hana.ask('meeting-state:element-remove', { elementId: 'form', stageScope: '' })
  expect(await signUp('gus@example.com')).toBe(200)
  // A form that has left the stage can be finished for 10 minutes. Eleven minutes put its `goneAt`
  // beyond that limit, and `findForm` no longer returns it.
  await test.moveClock(11 * 60_000)
  expect(await signUp('late@example.com')).toBe(404)
})

it.each(['session', 'webinar'])('takes what people were still filling in when the %s ended', async (what) => {
  const element = { id: 'form', type: 'lead_capture', data: { design: { v: 2 } } }
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await hana.ask('meeting-state:element-add', { element, stageScope: '' })
  const watcher = { viewerSessionId: 'ann', registrationDevice: 'ann' }
  const seat = await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { body: watcher })
  const asViewer = { ...watcher, viewerAdmissionToken: seat.body.admissionToken }
  const signUp = async (path: string, email: string, proof: object) => {
    const body = { leadCaptureId: 'form', formData: { email }, ...proof }
    return (await test.platform.call('POST', `/api/${path}`, { body })).status
  }
  const asGuest = () =>
    signUp('leads/submit', 'gus@example.com', { admissionGrant: gus.grant, participantName: 'Gus' })
  const watch = (proof: object) => signUp('agora/meeting-state/demo/lead-submit', 'ann@example.com', proof)

  const { token } = hana.settings
  const body = { webinarEnd: what === 'webinar' }
  // `webinarEnd` chooses the case: either the whole session ends, or only its webinar while the
  // people on stage may talk on. Late answers are accepted after both.
  await test.platform.call('POST', '/api/agora/force-end-meeting/demo', { token, body })
  expect([await asGuest(), await watch(asViewer)]).toEqual([200, 200])
  expect(await watch({ ...asViewer, viewerAdmissionToken: 'made up' })).toBeGreaterThanOrEqual(400)
  // The late leads of the guest and of the viewer must carry the same session, the one in which
  // the form was shown, so that they are listed with the others of that event.
  const { sessionId, participantName } = test.platform.records.of(LEADS).find({ signer: 'gus@example.com' })!
  expect(participantName).toBe('Gus')
  expect(test.platform.records.of(LEADS).find({ signer: 'ann@example.com' })).toMatchObject({ sessionId })

  await hana.ask('meeting-state:end')
  const next = await test.host().enter()
  // The next session shows a form with the same id. `findForm` accepts a late sign-up only if the
  // form's session has ended, so the old grant gets 404 instead of adding a lead to the new
  // session.
  await next.ask('meeting-state:element-add', { element: { ...element, name: 'Next' }, stageScope: '' })
  expect(await signUp('leads/submit', 'later@example.com', { admissionGrant: gus.grant })).toBe(404)
  await next.ask('meeting-state:end')
  await test.moveClock(11 * 60_000)
  expect(await signUp('leads/submit', 'late@example.com', { admissionGrant: gus.grant })).toBe(404)
})

it('sends what guests enter to no webhook of somebody who only helps to run the room', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  const form = (id: string, webhookUrl: string) => ({
    element: { id, type: 'lead_capture', data: { submitBehavior: { webhookUrl } } },
  })
  const show = async (page: typeof gus, id: string, webhookUrl: string) =>
    (await page.ask('meeting-state:element-add', form(id, webhookUrl))).ok
  const hooks = ['https://hooks.example.com/hana', 'https://hooks.example.com/gus'] as const
  expect(await show(hana, 'guide', hooks[0])).toBe(true)
  expect([await show(gus, 'guide', hooks[0]), await show(gus, 'own', '')]).toEqual([true, true])
  // Their own form stays as it was.
  for (const id of ['guide', 'own', 'new']) await show(gus, id, hooks[1])
  const { elements } = await hana.ask('meeting-state:stage-sync')
  expect(elements.map(({ data }: Any) => data.submitBehavior.webhookUrl)).toEqual([''])
})

it('mails the owner of a form’s webhook each time it is added, even after it was removed', async () => {
  const token = await test.platform.signIn()
  const store = async (method: string, path: string, webhookUrl: string) => {
    const body = { type: 'lead_capture', name: 'Guide', data: { submitBehavior: { webhookUrl } } }
    return (await test.platform.call(method, `/api/entities/element${path}`, { token, body })).body.id
  }
  const hook = 'https://hooks.example.com/ada'
  const id = await store('POST', '', hook)
  const copy = await store('POST', '', hook)
  const told = async () =>
    (await readMessages(test.platform, 'host@example.com')).filter(({ text }) => text.includes(hook)).length
  expect(await told()).toBe(1)
  // Both forms lose the address, so that no form of the account holds it when it returns. Two
  // forms with it caused one mail before, and its return has to cause the second.
  for (const form of [id, copy]) await store('PUT', `/${form}`, '')
  await store('PUT', `/${id}`, hook)
  expect(await told()).toBe(2)
})

/**
 * An omitted token means Klara, the owner: the test's `ask` fills it in by default. The helpers
 * below pass `undefined` to act as her.
 */
type Ask = (token?: string, method?: string, path?: string, body?: object) => Promise<Any>

async function findDorian(ask: Ask) {
  const { data: team } = await ask(undefined, 'GET', '/team/members')
  return team.find(({ email }: Any) => email === 'dorian@example.com')
}

const dismissDorian = async (ask: Ask) =>
  ask(undefined, 'DELETE', `/team/members/${(await findDorian(ask)).id}`)

const moveDorianToSales = async (ask: Ask) =>
  ask(undefined, 'PUT', `/team/members/${(await findDorian(ask)).id}/telehealth-role`, {
    telehealthRole: 'sales',
  })

/**
 * The account is open again at the end. Pausing must therefore outlast the closing itself, or the
 * address would receive answers as soon as staff reopen the account.
 */
async function disableDorian(ask: Ask) {
  const { id } = test.platform.records.of(USERS).find({ email: 'dorian@example.com' })!
  const staff = await test.platform.signIn('adam@example.com')
  // Somebody else in their account may have entered the address.
  for (const mode of ['disable', 'enable'])
    await ask(staff, 'POST', `/admin/platform/users/${id}/access`, { mode })
}

/** Does what each start of the platform does with data of an earlier version. */
function forgetMaker() {
  test.platform.records.of(FORM_WEBHOOKS).removeWhere({})
  adoptFormWebhooks(test.platform)
  tellOfRestingConnections(test.platform)
}

it.each([
  ['somebody who has left the clinic', dismissDorian],
  ['a doctor who sells by now', moveDorianToSales],
  ['somebody whose account staff had closed', disableDorian],
  ['somebody whom an earlier version did not keep', forgetMaker],
])(
  'sends patients’ answers to no address of %s until its owner switches it on, whatever else is done with the form',
  async (_, loseMaker) => {
    const { platform } = test
    const [klara, dorian] = await Promise.all(
      ['klara', 'dorian'].map((name) => platform.signIn(`${name}@example.com`)),
    )
    const ask: Ask = async (token = klara, method = 'GET', path = '', body) =>
      (await platform.call(method, `/api${path}`, { token, body })).body
    const { data: rooms } = await ask(klara, 'GET', '/rooms')
    const room_id = rooms.find((room: Any) => room.roomPermalink === 'riverside').id
    const { id } = await ask(klara, 'POST', '/entities/element', { type: 'lead_capture', room_id, data: {} })
    const lead = (token: string | undefined, webhookUrl: string) =>
      ask(token, 'PUT', `/entities/element/${id}`, {
        data: { formConfig: { fields: [{ name: 'email', type: 'email' }] }, submitBehavior: { webhookUrl } },
      })
    const doctor = await test.page('Klara', { room: 'riverside', token: klara }).enter()
    // Puts the form on stage anew each time, since the stage holds a copy and would miss later
    // changes to the stored element. Passing `form` replaces the stored data.
    const answer = async (email: string, form?: object) => {
      const { type, data } = { ...(await ask(klara, 'GET', `/entities/element/${id}`)), ...form }
      await doctor.ask('meeting-state:element-add', { element: { id, type, data }, stageScope: '' })
      const body = { leadCaptureId: id, formData: { email }, admissionGrant: doctor.grant }
      expect((await platform.call('POST', '/api/leads/submit', { body })).status).toBe(200)
    }
    const countPosted = async (email: string) =>
      (await readMessages(platform, 'hooks.example.com')).filter(({ text }) => text.includes(email)).length

    await lead(dorian, 'https://hooks.example.com/clinic')
    const [notice] = await readMessages(platform, 'klara@example.com')
    expect(notice?.text).toContain('https://hooks.example.com/clinic')
    await answer('first@example.com')
    // Posting is queued work that runs apart from the sign-up request, so the test has to wait for
    // it. This first delivery proves that the address works before its maker is lost.
    await vi.waitFor(async () => expect(await countPosted('first@example.com')).toBe(1))

    await loseMaker(ask)
    expect(JSON.stringify(await ask(klara, 'GET', '/entities/notification'))).toContain('Webhooks of forms')
    await answer('second@example.com')
    // The element in the form in which a scene may contain it.
    await answer('scene@example.com', {
      data: { submitBehavior: { webhookUrl: 'https://hooks.example.com/scene' } },
    })
    const copy = await ask(klara, 'GET', `/entities/element/${id}`)
    await ask(klara, 'POST', '/entities/element', { type: copy.type, data: copy.data })
    // Neither a copy of the form nor clearing and re-entering the address, even by the owner, may
    // switch it on. Only the explicit resume below does.
    await lead(klara, '')
    await lead(klara, 'https://hooks.example.com/clinic')
    await answer('copy@example.com')
    const { data: paused } = await ask(klara, 'GET', '/webhooks/paused-forms')
    expect(paused).toMatchObject([{ url: 'https://hooks.example.com/clinic' }])
    await ask(klara, 'POST', `/webhooks/paused-forms/${paused[0].id}/resume`)
    await answer('third@example.com')
    await vi.waitFor(async () => expect(await countPosted('third@example.com')).toBe(1))
    // Counted last, when the third lead has arrived and earlier posts have had their chance.
    // Resuming sends nothing afterwards: `postLead` drops a lead whose webhook is paused and
    // queues no further try.
    for (const name of ['second', 'scene', 'copy']) expect(await countPosted(`${name}@example.com`)).toBe(0)
  },
)
