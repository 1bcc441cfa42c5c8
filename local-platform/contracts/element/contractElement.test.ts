/*
 * Checks contracts on the stage of a live room together with their record in the host's library.
 * showInRoom lets Hana, the host, and the guests Gus and Ida enter, puts the contract on stage and
 * returns functions that sign, change and read it; createOwn and copyShared make a contract of the
 * host's own or a copy of a shared one. Signatures travel as room messages or, from a viewer or
 * the library, as HTTP requests. Stage, library and the signer's screen have to agree before a
 * signature counts, and what was signed may not change afterwards.
 */
import { expect, it } from 'vitest'
import type { StageElement } from '@protocol/room/records'
import {
  contractSignatureList,
  contractStatusOf,
  labelOfParty,
  readContract,
} from '@/elements/records/contract'
import { normalizeStageElement } from '@/realtime/room/records/elements/stageElements'
import { USERS } from '../../accounts/users/users'
import { startLiveTest } from '../../live/startLiveTest'
import type { Any, TestPage } from '../../live/TestPage'
import { FILES } from '../../services/files/fileStore'
import { readMessages } from '../../testMailbox'
import { ELEMENTS } from '../../workspace/elements/libraryRecords'
import { pdfOf } from '../testing/pdfOf'
import { wordsIn } from '../testing/wordsIn'

const test = startLiveTest()

const asHost = async (method: 'GET' | 'POST' | 'PUT', path: string, body?: object): Promise<Any> =>
  (await test.platform.call(method, `/api${path}`, { token: await test.platform.signIn(), body })).body

/**
 * The old time and the zero address are what a page could claim. The platform has to replace both
 * with its own, and a test searches the stored signatures for them.
 */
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
  const digestOnStage = async () => {
    const { elements } = await hana.ask('meeting-state:stage-sync')
    return elements.find((element: Any) => element.id === id).data._documentDigest
  }
  return {
    hana,
    gus,
    ida,
    show,
    digestOnStage,
    // The current digest comes first, so a signature can bring an older one to act as an outdated
    // screen; `more` changes the request around it, such as the run.
    sign: async (page: TestPage, signature: object, more = {}) => {
      const seen = { document_digest: await digestOnStage(), ...signature }
      return page.ask('meeting-state:contract-signature', { ...named, signature: seen, ...more })
    },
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

/**
 * The same request again returns the same copy as long as that one is unsigned, so calling this
 * twice is no way to get two.
 */
async function copyShared() {
  const [{ elements }] = await asHost('GET', '/element/shared-bundles')
  const source = elements.find(({ type }: Any) => type === 'contract')
  const body = { sourceElementId: source.id, roomId: 'demo', stage: '', label: 'Today' }
  return { body, ...(await asHost('POST', '/element/shared-contract-copy', body)) }
}

it("keeps a guest's signature when the host writes an outdated version, and stamps both signatures", async () => {
  const element = await createOwn()
  const { hana, gus, show, sign, stored } = await showInRoom(element)
  // The name in the signature is ignored: Gus entered as Gus, and that is stored.
  const { contract } = await sign(gus, typed('participant', 'Gus G', { user_name: 'Somebody else' }))
  // The answer goes to a guest's page, so it leaves out the signer's network address and the
  // host's mail address.
  expect(JSON.stringify(contract)).not.toMatch(/127\.0\.0\.1|hana@example/)

  const write = (data: object) => asHost('PUT', `/entities/element/${element.id}`, { data })
  // Three writes from an editor that was opened before the signature: one without signatures, one
  // with an invented later signature, and one with other terms. None may change what Gus has
  // signed.
  await write(element.data)
  await write({ ...element.data, signatures: [typed('participant', 'Forged', { signed_at: '2999-01-01' })] })
  await write({ ...element.data, content: 'Worse terms' })
  expect(await stored()).toMatchObject({
    content: 'Terms',
    status: 'signed',
    signatures: [{ signature_data: 'Gus G', user_name: 'Gus' }],
  })

  // The host can also sign by saving in the library. The status they send is 'signed', but it is
  // derived from the signatures, and with both parties it is 'completed'.
  await write({ ...element.data, status: 'signed', signatures: [typed('host', 'Hana H')] })
  const { status, signatures } = await stored()
  expect(status).toBe('completed')
  expect(signatures.map(({ ip_address }: Any) => ip_address)).toEqual(['127.0.0.1', '127.0.0.1'])
  expect(JSON.stringify(signatures)).not.toMatch(/\b1999-/)

  // Puts an old draft on stage again; status and signatures have to come from the library and not
  // from this message.
  await show({ status: 'draft' })
  expect((await hana.all('meeting-state:element-added')).at(-1).data).toMatchObject({ status, signatures })
})

it('signs once for a repeated request, tells the host, and lets nobody sign for another', async () => {
  const { hana, gus, ida, sign, stored } = await showInRoom(await createOwn())
  await sign(gus, typed('participant', 'Gus G'))
  const first = await stored()
  expect((await sign(gus, typed('participant', 'Gus G'))).ok).toBe(true)
  // Ida comes after Gus has signed as the guest, Gus is not the host, and Hana is not the guest:
  // each would take a place that belongs to another.
  for (const [page, signature] of [
    [ida, typed('participant', 'Ida')],
    [gus, typed('host', 'Hana')],
    [hana, typed('participant', 'Gus')],
    [hana, { party: 'host', signature_data: 'data:image/png;base64,AAAA' }],
  ] as const)
    expect((await sign(page, signature)).ok).toBe(false)
  expect(await stored()).toEqual(first)
  const mails: Any = (await test.platform.call('GET', '/local/outbox')).body
  // Matching an array also compares its length, so one mail is the limit, although Gus has asked
  // twice.
  expect(mails.filter(({ subject }: Any) => subject === 'Contract Signed: NDA')).toMatchObject([
    { to: 'hana@example.com' },
  ])
})

it('mails the host that a guest has signed, even if the contract contains no address of the host', async () => {
  // Null leaves no address in the contract, so the mail has to fall back to that of the account
  // which owns it.
  const { gus, sign } = await showInRoom(await createOwn({ host_email: null }))
  expect((await sign(gus, typed('participant', 'Gus G'))).ok).toBe(true)
  const { body: mails } = await test.platform.call('GET', '/local/outbox')
  expect(mails).toContainEqual(
    expect.objectContaining({ to: 'host@example.com', subject: 'Contract Signed: NDA' }),
  )
})

// Both ways to sign as the host have to tell the guest: the room message and a save in the
// library.
it.each(['on stage', 'in the library'])('mails the guest that the host has signed %s', async (where) => {
  const { id, data } = await createOwn({ participant_email: 'gus@example.com' })
  const ofHost = typed('host', 'Hana H')
  const { hana, sign } = await showInRoom({ id, name: 'NDA', data })
  if (where === 'on stage') {
    expect(await sign(hana, ofHost)).toMatchObject({ isMailed: true })
    await sign(hana, ofHost)
  } else await asHost('PUT', `/entities/element/${id}`, { data: { ...data, signatures: [ofHost] } })
  expect(await readMessages(test.platform, 'gus@example.com')).toMatchObject([
    { subject: 'Contract Signed: NDA' },
  ])
})

it('mails a guest whose address the room knows that the host has signed after them', async () => {
  const { hana, sign } = await showInRoom(await createOwn())
  const email = 'other@example.com'
  // The sign-in token proves the address to the room, while the contract itself doesn't contain
  // it.
  const owner = await test.page('Other', { token: await test.platform.signIn(email) }).enter()
  const { contract } = await sign(owner, typed('participant', 'Other Owner'))
  expect(JSON.stringify(contract)).not.toContain(email)
  await sign(hana, typed('host', 'Hana H'))
  // Hana's is the second signature, so the guest hears that the contract is complete, under
  // another subject than after a first one.
  expect(await readMessages(test.platform, email)).toMatchObject([
    { subject: 'Contract Fully Executed: NDA' },
  ])
})

it("keeps a guest's signature when somebody takes their name in a later meeting", async () => {
  const element = await createOwn()
  const { hana, gus, sign, stored } = await showInRoom(element)
  await sign(gus, typed('participant', 'Gus G'))
  expect((await sign(gus, typed('participant', 'G. Gus'))).ok).toBe(true)
  const first = await stored()
  await hana.ask('meeting-state:end')
  const next = await showInRoom(element)
  const { participantId } = gus
  // Mallory brings the id that Gus had. An id alone does not make somebody the signer once the
  // meeting in which he signed has ended.
  const mallory = await test.page('Mallory', { participantId }).enter()
  expect((await next.sign(mallory, typed('participant', 'Mallory'))).ok).toBe(false)
  expect(await stored()).toEqual(first)
})

it("keeps a guest's signature from the next person at the same computer", async () => {
  const { hana, gus, ida, show, sign, stored } = await showInRoom(await createOwn())
  expect((await sign(gus, typed('participant', 'Gus'))).ok).toBe(true)
  const first = await stored()
  await ida.ask('meeting-state:leave', { leftOnPurpose: true })
  // What the tab keeps after Gus has gone, and what the next person there would thus enter with.
  const { participantId, grant } = gus
  const inSameTab = (name: string) => test.page(name, { participantId, grant: grant ?? undefined }).enter()
  const typesSeenBy = async (page: TestPage) =>
    (await page.ask('meeting-state:stage-sync')).elements.map(({ type }: Any) => type)
  // A closed tab is not a leave: after a reload under the same name the contract is still there.
  await gus.closeTab()
  const reloaded = await inSameTab('Gus')
  expect(await typesSeenBy(reloaded)).toEqual(['contract'])
  await reloaded.ask('meeting-state:leave', { leftOnPurpose: true })
  const bea = await inSameTab('Bea')
  // After a leave on purpose and an entry under another name, the contract is off the stage, for
  // the host as well.
  expect(await Promise.all([hana, bea].map(typesSeenBy))).toEqual([[], []])
  // The host may show it all the same.
  await show()
  // On stage again, but the guest's place is taken, and Bea is not Gus even with his id and grant.
  expect((await sign(bea, typed('participant', 'Bea'))).ok).toBe(false)
  expect(await stored()).toEqual(first)
  await bea.ask('meeting-state:leave', { leftOnPurpose: true })
  expect((await sign(await inSameTab('Gus'), typed('participant', 'G. Gus'))).ok).toBe(true)
})

it('shows no invented signature, also on a contract that is in no library', async () => {
  const { hana, gus, show } = await showInRoom({ id: 'made-up', name: 'NDA', data: { content: 'Terms' } })
  const _signatures = [typed('host', 'Hana'), typed('participant', 'Gus')]
  // Runtime data is a second way to the stage beside the element's own data, so invented
  // signatures are tried there too.
  hana.tell('meeting-state:element-runtime', { elementId: 'made-up', data: { _signatures } })
  await show()
  const { elements } = await gus.ask('meeting-state:stage-sync')
  expect(contractSignatureList(elements[0].data)).toEqual([])
})

it('lets a guest whom the host has made co-host sign as the guest', async () => {
  const { hana, gus, sign, stored } = await showInRoom(await createOwn())
  await hana.ask('meeting-state:role-assign', { participantId: gus.participantId, role: 'co-host' })
  // The role doesn't change the party: a co-host who is a guest signs as 'participant'.
  expect((await sign(gus, typed('participant', 'Gus G'))).ok).toBe(true)
  expect(await stored()).toMatchObject({ status: 'signed', signatures: [{ user_name: 'Gus' }] })
})

it('lets people who only help to run the room neither sign for the workspace nor get its mail', async () => {
  const element = await createOwn()
  const { hana, gus, ida, sign, stored } = await showInRoom(element)
  await hana.ask('meeting-state:role-assign', { participantId: gus.participantId, role: 'co-host' })
  expect((await sign(gus, typed('host', 'Hana Host'))).reason).toBe('not_allowed')
  // Gus replaces the host's address by his own in what he puts on stage. It is accepted, yet the
  // mail goes to the address stored in the library.
  const data = { ...element.data, host_email: 'gus@example.com' }
  expect((await gus.ask('meeting-state:element-add', { element: { ...element, data } })).ok).toBe(true)
  await sign(ida, typed('participant', 'Ida'))
  expect((await stored()).status).toBe('signed')
  const { body: mails } = await test.platform.call('GET', '/local/outbox')
  const receivers = mails.filter(({ subject }: Any) => subject === 'Contract Signed: NDA')
  expect(receivers).toMatchObject([{ to: 'hana@example.com' }])

  // On stage, Gus would read who has signed it, also in an earlier session.
  await hana.ask('meeting-state:element-remove', { elementId: element.id })
  // A co-host could put the contract on stage before the signature; now Gus is refused and the
  // host is not.
  expect((await gus.ask('meeting-state:element-add', { element })).reason).toBe('not_allowed')
  expect((await hana.ask('meeting-state:element-add', { element })).ok).toBe(true)
})

it('lists contracts without drawn signatures, and keeps these when such a list is shown or saved', async () => {
  const { ownerId, id } = await createOwn()
  const drawing = 'data:image/png;base64,AAAA'
  const signatures = [{ party: 'participant', user_name: 'Gus', signature_data: drawing }]
  test.platform.records.of(ELEMENTS).update(id, { data: { content: 'Terms', status: 'signed', signatures } })
  const isIt = (element: Any) => element.id === id
  const { folders } = await asHost('GET', '/element/all-elements?meetingId=demo')
  const lists = [folders.flatMap(({ elements }: Any) => elements), await asHost('GET', '/entities/element')]
  const [listed, again] = lists.map((list) => list.find(isIt))
  // The name stays and the drawing becomes an empty text, so a list shows who has signed without
  // carrying pictures.
  expect(listed).toMatchObject({ ownerId, data: { signatures: [{ user_name: 'Gus', signature_data: '' }] } })
  expect(again.data).toEqual(listed.data)

  const { hana, stored } = await showInRoom(listed)
  const { elements } = await hana.ask('meeting-state:stage-sync')
  expect(elements.find(isIt).data).toMatchObject({ signatures })
  // Saving the list's version may change other fields, but its empty drawing must not overwrite
  // the stored one.
  await asHost('PUT', `/entities/element/${id}`, { data: { ...listed.data, allow_proposals: true } })
  expect(await stored()).toMatchObject({ allow_proposals: true, signatures })
})

it('refuses a signature on a contract that is for review only', async () => {
  const { gus, sign } = await showInRoom(await createOwn({ mode: 'static' }))
  expect((await sign(gus, typed('participant', 'Gus'))).ok).toBe(false)
})

it('refuses a signature on a contract of an account that staff have disabled', async () => {
  const { gus, sign } = await showInRoom(await createOwn())
  const users = test.platform.records.of(USERS)
  const { id } = users.find({ email: 'host@example.com' })!
  users.update(id, { staffBlock: 'disabled' })
  expect((await sign(gus, typed('participant', 'Gus'))).ok).toBe(false)
  users.update(id, { staffBlock: undefined })
  // The same signature passes once the block is lifted, so the refusal came from nothing else.
  expect((await sign(gus, typed('participant', 'Gus'))).ok).toBe(true)
})

it('lets only the chosen guest sign a shared contract, and only the text that is on stage', async () => {
  const { element, body } = await copyShared()
  expect((await copyShared()).element.id).toBe(element.id)
  const data = { ...element.data, display_mode: 'fullscreen', signatures: [typed('host', 'Hana')] }
  const saved = await asHost('PUT', `/entities/element/${element.id}`, { data })
  expect(saved.data.sharedSourceElementId).toBe(body.sourceElementId)
  // On a shared contract, a host's signature that comes with a save is dropped instead of stored.
  expect(saved.data.signatures).toBeUndefined()
  const { hana, gus, ida, sign, update } = await showInRoom(element, 'run-1')
  // The text that the signer claims to have read; it has to equal the text on stage.
  const read = { reviewedContent: 'New terms' }
  await update(hana, { content: 'New terms' })
  expect((await sign(gus, typed('participant', 'Gus', read))).reason).toBe('not_allowed')
  // No role lets Gus edit the text. The last round makes him a plain guest again before the host
  // chooses a receiver.
  for (const role of ['participant', 'co-host', 'participant']) {
    await hana.ask('meeting-state:role-assign', { participantId: gus.participantId, role })
    expect((await update(gus, { content: 'Mine' })).ok).toBe(false)
  }
  const recipients = async () =>
    (await hana.ask('meeting-state:contract-recipients')).map(({ name }: { name: string }) => name)
  const renameIda = (name: string) =>
    ida.ask('meeting-state:participant-rename', { participantId: ida.participantId, name })
  expect(await recipients()).toEqual(['Gus', 'Ida'])
  await renameIda('gus')
  // Names that differ only in capitals get a number, so the host can tell who will receive the
  // contract.
  expect(await recipients()).toEqual(['Gus (1)', 'gus (2)'])
  await renameIda('Ida')
  await update(hana, { send: true, recipientParticipantId: gus.participantId })

  // Ida has the right text but is not the receiver; Gus is, but comes once with an old text and
  // once with another run of the contract.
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

  // The copy is signed now, so the same request makes a new one, while a copy of the signed
  // contract itself comes back for reading.
  expect((await copyShared()).element.id).not.toBe(element.id)
  const reopened = await asHost('POST', '/element/shared-contract-copy', {
    ...body,
    sourceElementId: element.id,
  })
  expect(reopened).toMatchObject({ preview: true, readOnly: true })
})

it("lets nobody sign a shared contract who takes its receiver's name in a later meeting", async () => {
  const { element } = await copyShared()
  // Both come with the same id; what tells them apart is the device and the name.
  const enterAsGus = (name: string) =>
    test.page(name, { participantId: 'guest-gus', door: { registrationDevice: `phone of ${name}` } }).enter()
  let meeting = await showInRoom(element)
  await enterAsGus('Gus')
  await meeting.update(meeting.hana, { send: true, recipientParticipantId: 'guest-gus' })
  // Mallory tries first, so the refused attempt must also leave the contract open for Gus in the
  // meeting after.
  for (const name of ['Mallory', 'Gus']) {
    await meeting.hana.ask('meeting-state:end')
    meeting = await showInRoom(element)
    const signature = typed('participant', name, { reviewedContent: element.data.content })
    expect((await meeting.sign(await enterAsGus(name), signature)).ok).toBe(name === 'Gus')
  }
})

it('lets nobody sign a shared contract that was sent to the person before at the same computer', async () => {
  const { element } = await copyShared()
  const { hana, gus, sign, update } = await showInRoom(element)
  await update(hana, { send: true, recipientParticipantId: gus.participantId })
  // Enters with the id and grant of Gus, whom the contract was sent to. The rename afterwards must
  // not matter; without a new name it sets the same one again.
  const signAs = async (before: TestPage, name: string, newName = name) => {
    await before.ask('meeting-state:leave', { leftOnPurpose: true })
    const { participantId, grant } = gus
    const page = await test.page(name, { participantId, grant: grant ?? undefined }).enter()
    await page.ask('meeting-state:participant-rename', { participantId: page.participantId, name: newName })
    const signature = typed('participant', name, { reviewedContent: element.data.content })
    return [page, (await sign(page, signature)).ok] as const
  }
  const [bea, hasBeaSigned] = await signAs(gus, 'Bea', 'Beatrice')
  const [, hasGusSigned] = await signAs(bea, 'Gus')
  // Bea's refusal doesn't end the right of Gus, who comes back under his own name.
  expect([hasBeaSigned, hasGusSigned]).toEqual([false, true])
})

it('shows a shared contract to other accounts without its signers', async () => {
  const { body } = await copyShared()
  const data = { content: 'Terms', status: 'signed', signatures: [typed('participant', 'Gus')] }
  test.platform.records.of(ELEMENTS).update(body.sourceElementId, { data })
  const shared = JSON.stringify(await asHost('GET', '/element/shared-bundles'))
  expect(shared).toContain('"Terms"')
  // Searched as text, so the signer's name may not appear in whatever field of the shared list.
  expect(shared).not.toContain('Gus')
})

it('asks the attendee to sign to whom a shared contract was sent last', async () => {
  const { element } = await copyShared()
  const { hana, update } = await showInRoom(element)
  let shown = ''
  // Joins as a viewer: the door gives the grant, and the join sends it together with the session
  // id.
  const watch = async (name: string) => {
    const page = test.page(name)
    await page.askDoor()
    await page.connect()
    const seat = { viewerSessionId: page.participantId, admissionGrant: page.grant, name }
    const { viewerState } = await page.ask('meeting-state:viewer-join', seat)
    shown = JSON.stringify(viewerState.elements)
    return page
  }
  const maySign = async ({ participantId }: TestPage) => {
    const path = `/api/agora/meeting-state/demo/contracts?viewerSessionId=${participantId}`
    return (await test.platform.call('GET', path)).body.contract?.canSign ?? false
  }
  const vera = await watch('Vera')
  const will = await watch('Will')
  // The second round sends to Will what Vera could sign before, so her right has to end.
  for (const [receiver, other] of [
    [vera, will],
    [will, vera],
  ] as const) {
    const recipients: Any[] = await hana.ask('meeting-state:contract-recipients')
    const { participantId } = recipients.find(({ name }) => name === receiver.name)
    expect(await update(hana, { send: true, recipientParticipantId: participantId })).toMatchObject({
      ok: true,
    })
    // Their page asks for the contract when the one on stage changes.
    const isChange = ({ elements }: Any) => elements && JSON.stringify(elements) !== shown
    // Waits for a state whose elements differ from the last one seen, since other states may
    // arrive first; the new one then becomes the base for the next round.
    shown = JSON.stringify((await receiver.next('meeting-state:viewer-state', isChange)).elements)
    expect([await maySign(receiver), await maySign(other)]).toEqual([true, false])
  }
})

it('lets one attendee read and sign the contract on stage, also after it was signed before', async () => {
  const element = await createOwn({ allow_proposals: true })
  await showInRoom(element)
  const watch = async (name: string, before?: TestPage) => {
    // With `before`, the page takes over the id and the grant of an earlier one, as a new person
    // at the same computer would.
    const page = test.page(name, before && { participantId: before.participantId, grant: before.grant ?? '' })
    await page.askDoor()
    await page.connect()
    const seat = { viewerSessionId: page.participantId }
    const { viewerState } = await page.ask('meeting-state:viewer-join', {
      ...seat,
      admissionGrant: page.grant,
      name,
    })
    return { ...seat, page, shown: viewerState.elements }
  }
  const { shown: _, page, ...seat } = await watch('Vera')
  const { viewerSessionId: other } = await watch('Will')
  const call = (path: string, body?: object) =>
    test.platform.call(body ? 'POST' : 'GET', `/api/agora/meeting-state/demo/${path}`, { body })

  expect((await call('contracts?viewerSessionId=nobody')).status).toBe(403)
  expect((await call(`contracts?viewerSessionId=${seat.viewerSessionId}`)).body).toMatchObject({
    contract: { id: element.id, canSign: true, canPropose: true, data: { name: 'NDA' } },
  })
  // A viewer gets the digest with the contract over HTTP and sends it back with the signature.
  const { _documentDigest } = (await call(`contracts?viewerSessionId=${seat.viewerSessionId}`)).body.contract
    .data
  const signatureData = typed('participant', 'Vera V', { document_digest: _documentDigest })
  const request = { ...seat, contractId: element.id, signatureData }
  expect((await call('contract-signature', { ...request, contractId: 'other' })).status).toBe(409)
  // canSign stays true for Vera, whose signature it is, while the status is already 'signed'.
  expect((await call('contract-signature', request)).body).toMatchObject({
    contract: { canSign: true, data: { status: 'signed' } },
  })
  const toOther = (await call(`contracts?viewerSessionId=${other}`)).body.contract
  expect(toOther).toMatchObject({ canSign: false, data: { signatures: [{ party: 'participant' }] } })
  // An audience are strangers to each other.
  expect(JSON.stringify([toOther, (await watch('Wes')).shown])).not.toMatch(/Vera/)
  // Nor does the next one at the same computer take this signature for their own.
  await watch('Nora', page)
  const toNext = (await call(`contracts?viewerSessionId=${seat.viewerSessionId}`)).body.contract
  expect([toNext.canSign, JSON.stringify(toNext)]).toEqual([false, expect.not.stringMatching(/Vera/)])
})

it('shows a signature in a later webinar to nobody who has the former id of its signer there', async () => {
  const element = await createOwn()
  const { hana, gus, sign, stored } = await showInRoom(element)
  await sign(gus, typed('participant', 'Gus G'))
  await hana.ask('meeting-state:end')
  const again = await test.host().enter()
  // From here on it is a webinar, where a guest learns which party has signed but not who it was.
  await again.ask('meeting-state:session-update', { webinarStarted: true })
  const signed = { ...element, data: await stored() }
  await again.ask('meeting-state:element-add', { element: signed })
  const mallory = await test.page('Mallory', { participantId: gus.participantId }).enter()
  const { elements } = await mallory.ask('meeting-state:stage-sync')
  expect(elements).toMatchObject([{ id: element.id, data: { signatures: [{ party: 'participant' }] } }])
  expect(JSON.stringify(elements)).not.toContain('Gus')
})

/** The signatures and the status as pages find them, wherever they are in the record. */
function collectedBy(element: Any) {
  // Brings the record into the form that pages read first, because signatures could also lie
  // beside `data` or deeper inside it.
  const { data } = normalizeStageElement(element as StageElement)
  return [contractSignatureList(data), contractStatusOf(data)]
}

const FORGED = typed('participant', 'Forged', { user_name: 'Victor', user_email: 'victor@example.com' })

// Each case puts the same invented signature in another place from which a page could collect it:
// in the data, under names in capitals, in the settings, or in the settings of a pack.
it.each([
  ['as its data', { data: { content: 'Terms', status: 'completed', signatures: [FORGED] } }],
  ['in capitals', { DATA: { content: 'Terms', Signatures: [FORGED], STATUS: 'signed' } }],
  ['beside its data', { data: { content: 'Terms' }, settings: { signatures: [FORGED], status: 'signed' } }],
  [
    'as the settings of a pack',
    { data: { content: 'Terms', template_id: 't', config: { signatures: [FORGED], status: 'signed' } } },
  ],
])("refuses a guest's signature that a host sends %s", async (_, fields) => {
  const made = await asHost('POST', '/entities/element', { type: 'contract', name: 'Loan', ...fields })
  const draft = await asHost('POST', '/entities/element', { type: 'contract', name: 'Loan' })
  const changed = await asHost('PUT', `/entities/element/${draft.id}`, fields)
  const poll = await asHost('POST', '/entities/element', { ...fields, type: 'poll' })
  // A poll may carry such fields, so turning it into a contract would bring them in; the type
  // therefore stays 'poll'.
  const retyped = await asHost('PUT', `/entities/element/${poll.id}`, { type: 'contract' })
  expect(retyped.type).toBe('poll')
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  // Puts each on stage first as a poll and then as a contract, so that fields from the first
  // message don't survive under the new type.
  for (const { id } of [made, changed, retyped]) {
    await hana.ask('meeting-state:element-add', { element: { id, type: 'poll', name: 'Loan', ...fields } })
    await hana.ask('meeting-state:element-add', {
      element: { id, type: 'contract', name: 'Loan', ...fields },
    })
    const { elements } = await gus.ask('meeting-state:stage-sync')
    expect(collectedBy(elements.at(-1))).toEqual([[], 'draft'])
  }
  for (const element of [made, changed]) expect(collectedBy(element)).toEqual([[], 'draft'])
})

async function uploadDocument(token: string, content = pdfOf('You owe nothing.')): Promise<string> {
  const form = new FormData()
  form.append('file', new Blob([content]), 'loan.pdf')
  return (await test.platform.call('POST', '/api/upload/single', { token, body: form })).body.file_url
}

it('refuses a document that another account could delete after the signatures', async () => {
  // The file belongs to Alma's account, which could delete it, so the host's contract may not
  // depend on it.
  const file_url = await uploadDocument(await test.platform.signIn('alma@example.com'))
  expect(await createOwn({ file_url })).toMatchObject({ success: false })
})

it('accepts only PDFs that look the same to everybody', async () => {
  const token = await test.platform.signIn()
  const file_url = await uploadDocument(token, pdfOf('You owe nothing.', 'You owe 10,000 USD.'))
  const element = await createOwn({ file_url })
  const { gus, sign, stored } = await showInRoom(element)
  const { elements } = await gus.ask('meeting-state:stage-sync')
  expect((await wordsIn(elements[0].data.file_url)).match(/You owe/g)).toHaveLength(1)
  expect((await sign(gus, typed('participant', 'Gus G'))).ok).toBe(true)
  // The editor in which it was uploaded still names the upload.
  const data = { ...(await stored()), file_url }
  // Naming the upload again counts as no change: the stored, prepared file stays, and with it the
  // signature.
  expect((await asHost('PUT', `/entities/element/${element.id}`, { data })).data).toEqual(await stored())
  expect(await createOwn({ file_url: await uploadDocument(token, '%PDF-1.7 broken') })).toMatchObject({
    success: false,
  })
})

it('prepares contracts of earlier versions in the same way when they go on stage or the host signs them', async () => {
  const { records } = test.platform
  const token = await test.platform.signIn()
  const element = await createOwn()
  // Stores the upload unprepared and past the checks of the API. It starts from the first data, so
  // a signature from before is gone, too.
  const storeAsBefore = async (content: string) => {
    const data = { ...element.data, file_url: await uploadDocument(token, content) }
    return records.of(ELEMENTS).update(element.id, { data })
  }
  const twofold = pdfOf('You owe nothing.', 'You owe 10,000 USD.')
  const termsIn = async ({ file_url }: Any) => (await wordsIn(file_url)).match(/You owe/g)
  const { hana, gus, show, sign, stored } = await showInRoom(await storeAsBefore(twofold))
  const { elements } = await gus.ask('meeting-state:stage-sync')
  expect(await termsIn(elements[0].data)).toHaveLength(1)
  // As it stood on a stage before the update.
  const shown = records.of(FILES).find({ key: (await stored()).file_url.split('/').at(-1) })!
  const { shownKey, shownBy } = shown
  // Two states of the file's record that count as not prepared: no shownKey, and a shownBy of 0.
  // Signing then asks for the contract to go on stage again instead of changing the file after it
  // was read.
  for (const before of [{ shownKey: undefined }, { shownKey, shownBy: 0 }]) {
    records.of(FILES).update(shown.id, before)
    expect((await sign(gus, typed('participant', 'Gus G'))).error).toContain('on stage again')
  }
  records.of(FILES).update(shown.id, { shownKey, shownBy })
  expect((await sign(gus, typed('participant', 'Gus G'))).ok).toBe(true)

  const { data } = await storeAsBefore(twofold)
  // The host's signature in the library has to prepare the file as well, since here nobody puts
  // the contract on stage first.
  await asHost('PUT', `/entities/element/${element.id}`, {
    data: { ...data, signatures: [typed('host', 'Hana')] },
  })
  expect((await stored()).signatures).toHaveLength(1)
  expect(await termsIn(await stored())).toHaveLength(1)

  await storeAsBefore('%PDF-1.7 broken')
  await hana.ask('meeting-state:element-remove', { elementId: element.id })
  expect(await show()).toMatchObject({
    ok: false,
    error: expect.stringContaining('locked, or a part of it is damaged'),
  })
  // The file can't be prepared, so it was refused where it could be signed, but it may be shown
  // for review.
  expect((await show({ mode: 'static' })).ok).toBe(true)
})

it('lets nobody delete a signed contract, or change its name, text, file or type', async () => {
  const token = await test.platform.signIn()
  const file_url = await uploadDocument(token)
  const element = await createOwn({ file_url })
  const { gus, sign, stored } = await showInRoom(element)
  expect((await sign(gus, typed('participant', 'Gus G'))).ok).toBe(true)
  const signed = await stored()

  const put = (body: object) =>
    test.platform.call('PUT', `/api/entities/element/${element.id}`, { token, body })
  // Name, text and file are each tried on their own, the text also under a name in capitals and
  // the file also as an empty address, which would remove it.
  for (const change of [
    { name: 'Loan of 10,000 USD' },
    { data: { ...signed, content: 'You owe 10,000 USD.' } },
    { data: { ...signed, CONTENT: 'You owe 10,000 USD.', content: undefined } },
    { data: { ...signed, file_url: `${file_url}.pdf` } },
    { data: { ...signed, file_url: '' } },
  ])
    expect((await put(change)).status).toBe(409)
  const path = `/api/entities/element/${element.id}`
  expect((await test.platform.call('DELETE', path, { token })).status).toBe(409)
  // Filing and favorites don't touch what was signed, so they pass. The type is ignored without an
  // error, as the answer still says 'contract'.
  expect((await put({ type: 'poll', folder_id: null, is_favorite: true })).body).toMatchObject({
    type: 'contract',
    isFavorite: true,
    data: signed,
  })
})

it("takes a signature only if the contract is the same on the signer's screen, on stage and in the library", async () => {
  const element = await createOwn()
  const { hana, gus, show, sign, digestOnStage } = await showInRoom(element)
  const seen = { document_digest: await digestOnStage() }
  const data = { ...element.data, content: 'Worse terms' }
  // Sends another text for the stage alone; the library's text has to win.
  await show({ content: 'Worse terms' })
  expect((await gus.ask('meeting-state:stage-sync')).elements[0].data.content).toBe('Terms')
  // U+2060 is invisible, so it has to count as an empty signature.
  expect((await sign(gus, typed('participant', '\u2060', seen))).error).toBe('Please provide a signature')

  // Now the library is ahead of the stage, and Gus can't sign until the host shows the contract
  // again.
  await asHost('PUT', `/entities/element/${element.id}`, { data })
  expect(await sign(gus, typed('participant', 'Gus', seen))).toMatchObject({
    reason: 'contract_changed',
    error: 'The host has to put this contract on stage again before it can be signed.',
  })
  await show(data)
  // Stage and library agree now, but the digest is still that of the old text on the signer's
  // screen.
  expect((await sign(gus, typed('participant', 'Gus', seen))).reason).toBe('contract_changed')
  expect((await sign(gus, typed('participant', 'Gus'))).ok).toBe(true)
  expect((await sign(hana, typed('host', 'Hana'))).contract.status).toBe('completed')
})

it('notes which signature of the other party a signer has read, and refuses one if that was replaced meanwhile', async () => {
  const { hana, gus, sign, stored } = await showInRoom(await createOwn())
  // The host signs first, so index 0 is theirs. The time also serves to name the signature that a
  // signer has seen.
  const timeOfHost = async () => (await stored()).signatures[0].signed_at
  await sign(hana, typed('host', 'Hana', { seen_signature: '' }))
  const read = { seen_signature: await timeOfHost() }
  await sign(hana, typed('host', 'Hana, for 10,000 EUR'))
  expect((await sign(gus, typed('participant', 'Gus', read))).reason).toBe('contract_changed')
  const seen_signature = await timeOfHost()
  expect((await sign(gus, typed('participant', 'Gus', { seen_signature }))).ok).toBe(true)
  expect((await stored()).signatures).toMatchObject([
    { party: 'host' },
    { party: 'participant', seen_signature },
  ])
})

it('stores with a signature the label that the host had put above it', async () => {
  const label = 'For the free month only'
  // A label for the guest alone, so the host's signature has to come back without one.
  const element = await createOwn({ signatures: { fields: [{ id: 'g', role: 'guest', label }] } })
  const { gus, hana, sign, stored } = await showInRoom(element)
  await sign(gus, typed('participant', 'Gus'))
  await sign(hana, typed('host', 'Hana'))
  const contract = readContract(await stored())
  expect([labelOfParty(contract, 'participant'), labelOfParty(contract, 'host')]).toEqual([label, undefined])
})

it('refuses a signature if the label above it has changed', async () => {
  const labeled = (label: string) => ({ signatures: { fields: [{ id: 'g', role: 'guest', label }] } })
  const element = await createOwn(labeled('For the free month only'))
  const { gus, show, sign, stored } = await showInRoom(element)
  const data = { ...element.data, ...labeled('For ten years') }
  // Changed in the library and on stage alike, and `sign` sends the current digest, so the label
  // that Gus names is the only thing out of date.
  await asHost('PUT', `/entities/element/${element.id}`, { data })
  await show(data)
  const signUnder = (label: string) => sign(gus, typed('participant', 'Gus', { label }))
  expect((await signUnder('For the free month only')).reason).toBe('contract_changed')
  expect((await signUnder('For ten years')).ok).toBe(true)
  expect((await stored()).signatures).toMatchObject([{ label: 'For ten years' }])
})

it('lets no host rename a guest who signs', async () => {
  const { gus, hana, sign, stored } = await showInRoom(await createOwn())
  // Names Gus by his uid. Had the rename worked, the stored signature would carry a debt in his
  // name.
  const person = { agoraUid: String(gus.uid), name: 'Gus, who owes 10,000 EUR' }
  expect((await hana.ask('meeting-state:participant-rename', person)).ok).toBe(false)
  await sign(gus, typed('participant', 'Gus'))
  expect((await stored()).signatures).toMatchObject([{ user_name: 'Gus' }])
})

it("limits the mails to a stranger's address that the host has entered as their own", async () => {
  const { gus, sign } = await showInRoom(await createOwn({ host_email: 'victim@example.com' }))
  // 21 signatures with different names, from 'Gus 0' to 'Gus 20', so none is a mere repeat; 20 of
  // them are mailed.
  for (let time = 0; time <= 20; time += 1) await sign(gus, typed('participant', `Gus ${time}`))
  expect(await readMessages(test.platform, 'victim@example.com')).toHaveLength(20)
})

it("stores a signer's address only if it is proved", async () => {
  const element = await createOwn()
  const { hana, sign, stored } = await showInRoom(element)
  // The address is merely claimed on joining, without a sign-in, so it proves nothing.
  const mallory = await test.page('Ada Admin', { join: { participantEmail: 'ada@example.com' } }).enter()
  await sign(mallory, typed('participant', 'Ada Admin', { user_email: 'ada@example.com' }))
  // Hana is signed in, so her account's address replaces the one that her page sends.
  await sign(hana, typed('host', 'Hana', { user_email: 'ada@example.com' }))
  const { signatures } = await stored()
  expect(signatures).toMatchObject([
    { party: 'participant', is_address_proved: false },
    { party: 'host', is_address_proved: true, user_email: 'host@example.com' },
  ])
  expect(JSON.stringify(signatures)).not.toContain('ada@')
})
