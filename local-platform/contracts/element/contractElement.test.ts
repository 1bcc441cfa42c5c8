import { expect, it } from 'vitest'
import { startLiveTest } from '../../live/startLiveTest'
import type { Any, TestPage } from '../../live/TestPage'
import { ELEMENTS } from '../../workspace/elements/libraryRecords'

const test = startLiveTest()

const asHost = async (method: 'GET' | 'POST' | 'PUT', path: string, body?: object): Promise<Any> =>
  (await test.platform.call(method, `/api${path}`, { token: await test.platform.signIn(), body })).body

const typed = (party: string, name: string, more = {}) => ({
  party,
  signature_type: 'typed',
  signature_data: name,
  signed_at: '1999-01-01T00:00:00.000Z',
  ip_address: '0.0.0.0',
  ...more,
})

async function showInRoom({ id, name, data }: Any, contractRunId?: string) {
  const [hana, gus, ida] = [
    await test.host().enter(),
    await test.page('Gus').enter(),
    await test.page('Ida').enter(),
  ]
  const show = (more = {}) =>
    hana.ask('meeting-state:element-add', {
      element: { id, type: 'contract', name, data: { ...data, contractRunId, ...more } },
    })
  await show()
  const named = { contractId: id, contractRunId }
  return {
    hana,
    gus,
    ida,
    show,
    sign: (page: TestPage, signature: object, more = {}) =>
      page.ask('meeting-state:contract-signature', { ...named, signature, ...more }),
    update: (page: TestPage, changes: object) =>
      page.ask('meeting-state:contract-update', { ...named, ...changes }),
    stored: async () => (await asHost('GET', `/entities/element/${id}`)).data,
  }
}

const createOwn = (data = {}) =>
  asHost('POST', '/entities/element', {
    type: 'contract',
    name: 'NDA',
    data: { content: 'Terms', signatures: { enabled: true }, host_email: 'hana@example.com', ...data },
  })

async function copyShared() {
  const [{ elements }] = await asHost('GET', '/element/shared-bundles')
  const source = elements.find(({ type }: Any) => type === 'contract')
  const body = { sourceElementId: source.id, roomId: 'demo', stage: '', label: 'Today' }
  return { body, ...(await asHost('POST', '/element/shared-contract-copy', body)) }
}

it("keeps a guest's signature through every stale write of the host, and stamps both", async () => {
  const element = await createOwn()
  const { hana, gus, show, sign, stored } = await showInRoom(element)
  const { contract } = await sign(gus, typed('participant', 'Gus G', { user_name: 'Somebody else' }))
  expect(JSON.stringify(contract)).not.toMatch(/127\.0\.0\.1|hana@example/)

  const write = (data: object) => asHost('PUT', `/entities/element/${element.id}`, { data })
  await write(element.data)
  await write({ ...element.data, signatures: [typed('participant', 'Forged', { signed_at: '2999-01-01' })] })
  await write({ ...element.data, content: 'Worse terms' })
  expect(await stored()).toMatchObject({
    content: 'Terms',
    status: 'signed',
    signatures: [{ signature_data: 'Gus G', user_name: 'Gus' }],
  })

  await write({ ...element.data, status: 'signed', signatures: [typed('host', 'Hana H')] })
  const { status, signatures } = await stored()
  expect(status).toBe('completed')
  expect(signatures.map(({ ip_address }: Any) => ip_address)).toEqual(['127.0.0.1', '127.0.0.1'])
  expect(JSON.stringify(signatures)).not.toContain('1999')

  await show({ status: 'draft' })
  expect((await hana.all('meeting-state:element-added')).at(-1).data).toMatchObject({ status, signatures })
})

it('signs once for a repeated request, tells the host, and lets nobody sign for another', async () => {
  const { hana, gus, ida, sign, stored } = await showInRoom(await createOwn())
  await sign(gus, typed('participant', 'Gus G'))
  const first = await stored()
  expect((await sign(gus, typed('participant', 'Gus G'))).ok).toBe(true)
  for (const [page, signature] of [
    [ida, typed('participant', 'Ida')],
    [gus, typed('host', 'Hana')],
    [hana, typed('participant', 'Gus')],
    [hana, { party: 'host', signature_data: 'data:image/png;base64,AAAA' }],
  ] as const)
    expect((await sign(page, signature)).ok).toBe(false)
  expect(await stored()).toEqual(first)
  const mails: Any = (await test.platform.call('GET', '/local/outbox')).body
  expect(mails.filter(({ subject }: Any) => subject === 'Contract Signed: NDA')).toMatchObject([
    { to: 'hana@example.com' },
  ])
})

it('takes no signature on a contract that is for review only', async () => {
  const { gus, sign } = await showInRoom(await createOwn({ mode: 'static' }))
  expect((await sign(gus, typed('participant', 'Gus'))).ok).toBe(false)
})

it('lets only the chosen guest sign a shared contract, and only the text that is on stage', async () => {
  const { element, body } = await copyShared()
  expect((await copyShared()).element.id).toBe(element.id)
  const { hana, gus, ida, sign, update } = await showInRoom(element, 'run-1')
  const read = { reviewedContent: 'New terms' }
  await update(hana, { content: 'New terms' })
  expect((await sign(gus, typed('participant', 'Gus', read))).reason).toBe('not_allowed')
  expect((await update(gus, { content: 'Mine' })).ok).toBe(false)
  expect(await hana.ask('meeting-state:contract-recipients')).toMatchObject([
    { name: 'Gus' },
    { name: 'Ida' },
  ])
  await update(hana, { send: true, recipientParticipantId: gus.participantId })

  expect((await sign(ida, typed('participant', 'Ida', read))).reason).toBe('not_allowed')
  expect((await sign(gus, typed('participant', 'Gus', { reviewedContent: 'Old' }))).reason).toBe(
    'contract_changed',
  )
  expect((await sign(gus, typed('participant', 'Gus', read), { contractRunId: 'run-0' })).reason).toBe(
    'contract_changed',
  )
  expect((await sign(gus, typed('participant', 'Gus', read))).contract.status).toBe('signed')
  expect((await update(hana, { content: 'Worse terms' })).ok).toBe(false)
  expect((await sign(hana, typed('host', 'Hana', read))).contract.status).toBe('completed')

  expect((await copyShared()).element.id).not.toBe(element.id)
  const reopened = await asHost('POST', '/element/shared-contract-copy', {
    ...body,
    sourceElementId: element.id,
  })
  expect(reopened).toMatchObject({ preview: true, readOnly: true })
})

it('shows other accounts a shared contract without those who have signed it', async () => {
  const { body } = await copyShared()
  const data = { content: 'Terms', status: 'signed', signatures: [typed('participant', 'Gus')] }
  test.platform.records.of(ELEMENTS).update(body.sourceElementId, { data })
  const shared = JSON.stringify(await asHost('GET', '/element/shared-bundles'))
  expect(shared).toContain('"Terms"')
  expect(shared).not.toContain('Gus')
})

it('lets one attendee read and sign the contract on stage, also anew', async () => {
  const element = await createOwn({ allow_proposals: true })
  await showInRoom(element)
  const watch = async (name: string) => {
    const page = test.page(name)
    await page.askDoor()
    await page.connect()
    const seat = { viewerSessionId: page.participantId }
    await page.ask('meeting-state:viewer-join', { ...seat, admissionGrant: page.grant, name })
    return seat
  }
  const seat = await watch('Vera')
  const { viewerSessionId: other } = await watch('Will')
  const call = (path: string, body?: object) =>
    test.platform.call(body ? 'POST' : 'GET', `/api/agora/meeting-state/demo/${path}`, { body })

  expect((await call('contracts?viewerSessionId=nobody')).status).toBe(403)
  expect((await call(`contracts?viewerSessionId=${seat.viewerSessionId}`)).body).toMatchObject({
    contract: { id: element.id, canSign: true, canPropose: true, data: { name: 'NDA' } },
  })
  const request = { ...seat, contractId: element.id, signatureData: typed('participant', 'Vera V') }
  expect((await call('contract-signature', { ...request, contractId: 'other' })).status).toBe(409)
  expect((await call('contract-signature', request)).body).toMatchObject({
    contract: { canSign: true, data: { status: 'signed' } },
  })
  expect((await call(`contracts?viewerSessionId=${other}`)).body.contract.canSign).toBe(false)
})
