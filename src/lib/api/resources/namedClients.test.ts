import { describe, expect, it } from 'vitest'
import { recordOf } from '@protocol/fields'
import { agencyApi } from '@/lib/api/resources/agencyApi'
import { sceneOverlayBindingsApi } from '@/lib/api/resources/sceneOverlayBindingsApi'
import { streamingDestinationsApi } from '@/lib/api/resources/streamingDestinationsApi'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { fakeApiAnswer, refusal } from '@/lib/testing/fakeApi'

describe('webinars', () => {
  const visitor = { webinarId: 'w1', name: '  Ada   King  Lovelace ', email: 'ada@example.com' }

  it('registers a visitor without a session and asks for no reminders on its own', async () => {
    const sent = fakeApiAnswer({ success: true })
    await webinarsApi.register({ ...visitor, smsReminderPhone: '+15550100' })
    const [request] = sent
    expect(request?.headers.has('Authorization')).toBe(false)
    expect(request?.body).toMatchObject({
      meetingId: 'w1',
      firstName: 'Ada',
      lastName: 'King Lovelace',
      phone: '',
    })
    expect(Object.keys(request?.body as object).filter((key) => /sms|passcode/i.test(key))).toEqual([])
  })

  it('sends the consent to reminders with its number and wording', async () => {
    const sent = fakeApiAnswer({ success: true })
    const consent = {
      smsReminderConsent: true,
      smsReminderPhone: '+15550100',
      smsReminderConsentVersion: 'v2',
    }
    await webinarsApi.register({ ...visitor, passcode: ' open ', ...consent })
    expect(sent[0]?.body).toMatchObject({ ...consent, passcode: 'open' })
  })

  it('sends a passcode of spaces as an empty one', async () => {
    const sent = fakeApiAnswer({ success: true })
    await webinarsApi.signUpForReplay({ ...visitor, passcode: '  ' })
    expect(sent[0]).toMatchObject({
      path: '/auth/post-register',
      body: { passcode: '', lastName: 'King Lovelace' },
    })
  })

  it.each([
    [{ registration: { total: 3 } }, { total: 3 }],
    [{ data: { registration: { total: 4 } } }, { total: 4 }],
    [{ success: true }, null],
  ])('finds the counts in %j', async (answer, counts) => {
    fakeApiAnswer(answer)
    await expect(webinarsApi.getCounts('w1')).resolves.toEqual(counts)
  })

  it('takes questions without a list for an error', async () => {
    fakeApiAnswer({ questions: [{ id: 'q1' }] })
    await expect(webinarsApi.getAudienceQuestions('f1')).resolves.toMatchObject({ sessionStartedAt: null })
    fakeApiAnswer({ success: true })
    await expect(webinarsApi.getAudienceQuestions('f1')).rejects.toThrow(
      'Q&A audience list returned a malformed response',
    )
  })
})

describe('scene overlay bindings', () => {
  it('asks nothing without a room or a scene', async () => {
    const sent = fakeApiAnswer([])
    await expect(sceneOverlayBindingsApi.listByRoom('')).resolves.toEqual([])
    await expect(sceneOverlayBindingsApi.list(undefined)).resolves.toEqual([])
    expect(sent).toEqual([])
  })

  it('names scene, overlay and room in the address', async () => {
    const sent = fakeApiAnswer({ data: { id: 'b1' } })
    await sceneOverlayBindingsApi.setVisibility('s/1', 'o1', false, { roomId: 'demo' })
    expect(sent[0]).toMatchObject({
      method: 'PATCH',
      path: '/scene-overlay-bindings/scenes/s%2F1/o1/visibility?roomId=demo',
      body: { is_visible: false },
    })
  })
})

describe('agency', () => {
  it.each([
    [undefined, { status: '', from: null }, '/agency/handoff-history'],
    ['c1', { status: 'sent', from: '' }, '/agency/handoff-history?before=c1&status=sent'],
  ])('asks for the history before %s with the filters that say something', async (before, filters, path) => {
    const sent = fakeApiAnswer({ data: [] })
    await agencyApi.getHandoffHistory(before, filters)
    expect(sent[0]?.path).toBe(path)
  })

  it.each([
    [
      'a refusal with a good status',
      Response.json({ success: false, message: 'Not a partner' }),
      'Not a partner',
    ],
    ['a refusal without words', refusal(502, {}), 'Request failed: 502'],
    ['an answer that is no JSON', new Response('upstream closed'), 'Request failed: 200'],
  ])('fails on %s', async (_name, answer, message) => {
    fakeApiAnswer(answer)
    await expect(agencyApi.getMe()).rejects.toThrow(message)
  })

  it('answers the data, else the whole payload', async () => {
    fakeApiAnswer({ success: true, data: { id: 'a1' } })
    await expect(agencyApi.getMe()).resolves.toEqual({ id: 'a1' })
    fakeApiAnswer({ success: true, verified: true })
    await expect(agencyApi.verifyDns()).resolves.toEqual({ success: true, verified: true })
  })

  it('gives an export as a file, and never a page of the web host', async () => {
    fakeApiAnswer(new Response('a,b', { headers: { 'Content-Type': 'text/csv' } }))
    const csv = await agencyApi.exportHandoffHistory({})
    await expect(csv.text()).resolves.toBe('a,b')
    fakeApiAnswer(
      new Response('<!doctype html>', { headers: { 'Content-Type': 'text/html; charset=utf-8' } }),
    )
    await expect(agencyApi.downloadBulkOnboardTemplate()).rejects.toThrow('Request failed: 200')
  })
})

it('streaming destinations say which request failed', async () => {
  fakeApiAnswer(refusal(409, { error: 'Key is taken' }))
  await expect(streamingDestinationsApi.update('d 1', { streamKey: 'x' })).rejects.toMatchObject({
    message: 'Key is taken',
    status: 409,
    path: '/streaming/destinations/d%201',
  })
})

it('makes one streaming destination when its answer was lost, and another after it was deleted', async () => {
  const answers = [refusal(502), {}, {}, {}, refusal(502), {}, {}]
  const sent = fakeApiAnswer(() => answers.shift() ?? null)
  const create = () => streamingDestinationsApi.create({ streamKey: 'x' }).catch(() => {})
  for (const step of [create, create, create]) await step()
  await streamingDestinationsApi.remove('d')
  await create()
  await streamingDestinationsApi.remove('d')
  await create()
  const keys = sent.filter(({ method }) => method === 'POST').map(({ body }) => recordOf(body).requestKey)
  expect(keys.map((key) => keys.indexOf(key))).toEqual([0, 0, 2, 3, 4])
})
