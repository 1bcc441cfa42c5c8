/*
 * Tests the element library, polls and the shelf of assets on a live local platform, mostly
 * through the same calls and room messages that real pages use. Hosts and colleagues act over HTTP
 * with a token, while Hana, Gus and others enter rooms as pages and talk to the stage. Records are
 * written directly where a test needs a state that the caller could not bring about, such as a
 * change to somebody else's element. Many tests compare what two people see of the same thing,
 * because the rules are mostly about who may see or change what.
 */
import { expect, it } from 'vitest'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { startLiveTest } from '../../live/startLiveTest'
import type { TestPage } from '../../live/TestPage'
import { FILES } from '../../services/files/fileStore'
import { readMessages } from '../../testMailbox'
import { ROOMS } from '../rooms/roomRecord'
import { ELEMENTS } from './libraryRecords'

const test = startLiveTest()

/**
 * Used for folders and for elements alike, and also for the answer to a creation, where mainly the
 * id matters.
 */
interface Listed {
  id: string
  name: string
  system?: boolean
  readOnly?: boolean
  elements: Listed[]
}

/**
 * Signs in once and ties the token to all three helpers. None of them checks a status, so a
 * refused creation only shows up later, as a missing id or name.
 */
async function asHost() {
  const token = await test.platform.signIn()
  const call = async (method: string, path: string, body?: object) =>
    test.platform.call(method, `/api${path}`, { token, body })
  const create = async (kind: string, fields: object) =>
    (await call('POST', `/entities/${kind}`, fields)).body as Listed
  // Takes the permalink of a room, whereas the fields of records want its id, which roomId looks
  // up.
  const library = async (room: string) =>
    (await call('GET', `/element/all-elements?meetingId=${room}`)).body.folders as Listed[]
  return { call, create, library }
}

const roomId = (roomPermalink: string) => test.platform.records.of(ROOMS).find({ roomPermalink })?.id
const namesIn = (folders: Listed[]) => folders.flatMap(({ elements }) => elements.map(({ name }) => name))

it("lists a room's own elements, those of the account and shared ones, but not another room's", async () => {
  const { call, create, library } = await asHost()
  const room_id = roomId('lobby')
  const { id: folder_id } = await create('element-folder', { name: 'Made in the lobby', room_id })
  await create('element', { type: 'timer', name: 'For the lobby', folder_id, room_id })
  // Lies in the lobby's folder but names no room itself. It must show up in the demo room
  // nevertheless, since the element's own room decides and not that of its folder.
  await create('element', { type: 'poll', name: 'From the console', folder_id })
  const demo = await library('demo')
  // Compares with arrayContaining because the library also holds elements that the test has not
  // made.
  expect(namesIn(demo)).toEqual(expect.arrayContaining(['Welcome', 'Icebreaker', 'From the console']))
  expect(namesIn(demo)).not.toContain('For the lobby')
  expect(namesIn(demo.filter(({ system }) => system))).toEqual(
    expect.arrayContaining(['Feedback form', 'Lightning talk']),
  )
  expect(namesIn(await library('lobby'))).toEqual(
    expect.arrayContaining(['For the lobby', 'From the console']),
  )
  // This list is not tied to a room, so each folder has to say which room it belongs to.
  const { body: ofAllRooms } = await call('GET', '/entities/element-folder')
  expect(ofAllRooms).toContainEqual(expect.objectContaining({ name: 'Made in the lobby', roomName: 'lobby' }))
})

it('offers a moderator only those elements to change that they may change', async () => {
  const { create } = await asHost()
  const room_id = roomId('demo')
  await create('element', { type: 'timer', name: 'For this room', room_id })
  const members = test.platform.records.of(TEAM_MEMBERS)
  // Narrows Cole down to the demo room, which makes him a colleague who works in some rooms only.
  members.update(members.find({ email: 'cole@example.com' })!.id, { roomIds: [room_id!] })
  const token = await test.platform.signIn('cole@example.com')
  const { body } = await test.platform.call('GET', '/api/element/all-elements?meetingId=demo', { token })
  const listed = (body.folders as Listed[]).flatMap(({ elements }) => elements)
  // One element he may change and one shared element he may only use.
  for (const [name, status] of [
    ['For this room', 200],
    ['Feedback form', 403],
  ] as const) {
    const { id, readOnly = false } = listed.find((element) => element.name === name)!
    const path = `/api/entities/element/${id}`
    const answer = await test.platform.call('PUT', path, { token, body: { name: 'Renamed' } })
    // The flag in the list must foretell what the server does: 200 goes with readOnly false, 403
    // with true. The name is compared as well so that a failure tells which element it was.
    expect([name, answer.status, readOnly]).toEqual([name, status, status !== 200])
  }
})

it('tells the hosts of a running room, and nobody else, when a colleague changes their library', async () => {
  const { call, create } = await asHost()
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await create('element', { type: 'poll', name: 'Made by a colleague' })
  await hana.next('library:changed')
  // Looked at only after Hana has her message. Any earlier, an empty list could simply mean that
  // nothing had been sent yet.
  expect(await gus.all('library:changed')).toEqual([])
  // Scenes have a message of their own. Creating one sends it, and so does tying an overlay to it
  // below, which leaves the scene's own record alone.
  const { id } = await create('scene-template', { name: 'Intro' })
  await hana.next('scenes:changed')
  const link = { room_id: roomId('demo'), overlay_id: 'logo' }
  await call('POST', `/scene-overlay-bindings/scenes/${id}`, link)
  await hana.next('scenes:changed')
})

it("opens a room's library to a guest only while they help to run it, and only that room's", async () => {
  const { create } = await asHost()
  await create('element', {
    type: 'checkout',
    name: 'Course',
    room_id: roomId('demo'),
    data: { discountCodes: ['HALF'] },
  })
  // A contract that somebody has signed: the address, the name and the signature itself all
  // contain "Priya", so one search at the end covers the three.
  const signed = {
    content: 'Terms',
    participant_email: 'priya@example.com',
    signatures: [{ party: 'participant', user_name: 'Priya', signature_data: 'data:image/png;base64,Priya' }],
  }
  const ownerId = test.platform.records.of(ROOMS).find({ roomPermalink: 'demo' })?.ownerId
  const contract = { ownerId, roomId: roomId('demo'), type: 'contract', name: 'Signed', data: signed }
  // Written straight into the records, because the signature is to be there without anybody having
  // signed on stage.
  test.platform.records.of(ELEMENTS).create(contract)
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  // Gus has no account. He proves who he is with the grant from entering the room, sent as a
  // header in place of a token.
  const ask = ({ grant }: TestPage, room: string) =>
    test.platform.call('GET', `/api/element/all-elements?meetingId=${room}`, {
      headers: { 'X-Halvo-Admission': grant ?? '' },
    })
  // Being in the room is not enough; the same request succeeds once Hana has made him co-host.
  expect((await ask(gus, 'demo')).status).toBe(403)
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  const { folders } = (await ask(gus, 'demo')).body
  // Lists must match in length here, so this also proves that no other folder comes along, neither
  // shared ones nor those for all rooms.
  expect(folders).toMatchObject([
    {
      elements: [
        { name: 'Course', readOnly: true },
        { name: 'Signed', data: { content: 'Terms' } },
      ],
    },
  ])
  expect(JSON.stringify(folders)).not.toMatch(/priya/i)
  // The grant belongs to the demo room and opens no other, even while he is co-host.
  expect((await ask(gus, 'lobby')).status).toBe(403)
  gus.tell('meeting-state:leave')
  await gus.all('')
  // The grant is the same as before, so access must depend on his still being in the room and not
  // on the header alone.
  expect((await ask(gus, 'demo')).status).toBe(403)
})

// The contract is signed in the demo room each time. What varies is the room that the element
// belongs to: none, the demo room or the lobby.
it.each([
  ['of all rooms', ''],
  ['of that room in a folder of all rooms', 'demo'],
  ['of their own room in a folder of all rooms', 'lobby'],
])(
  'tells colleagues who has signed a contract %s only if they work in the room of that meeting',
  async (_, room) => {
    const { create } = await asHost()
    const data = { content: 'Terms', signatures: { enabled: true } }
    const { id: folderId } = await create('element-folder', { name: 'Contracts' })
    const place = { folderId, roomId: room ? roomId(room) : null }
    const { id } = await create('element', { type: 'contract', name: 'NDA', data, ...place })
    const element = { id, type: 'contract', name: 'NDA', data }
    const [hana, gus] = [await test.host().enter(), await test.page('Gus').enter()]
    await hana.ask('meeting-state:element-add', { element })
    // The server adds a digest of the contract's text when it goes on stage. The signature has to
    // name it, so it is read from there and not worked out in the test.
    const { elements } = await hana.ask('meeting-state:stage-sync')
    const signature = {
      party: 'participant',
      signature_type: 'typed',
      signature_data: 'Augustus',
      document_digest: elements[0].data._documentDigest,
    }
    expect(await gus.ask('meeting-state:contract-signature', { contractId: id, signature })).toMatchObject({
      ok: true,
    })

    const members = test.platform.records.of(TEAM_MEMBERS)
    const { id: memberId } = members.find({ email: 'cole@example.com' })!
    // At first Cole works in the lobby only, while the signature was given in the demo room.
    members.update(memberId, { roomIds: [roomId('lobby')!] })
    const token = await test.platform.signIn('cole@example.com')
    const cole = await test.page('Cole', { room: 'lobby', token }).enter()
    // Tries four ways to the contract: the element itself, the list of elements, the library of
    // the lobby and a copy for a room. The result tells for each whether the signer's name was in
    // the answer.
    const reads = async (statuses = [200, 200, 200, 200]) => {
      const paths = [`/entities/element/${id}`, '/entities/element', '/element/all-elements?meetingId=lobby']
      const answers = await Promise.all(
        paths.map((path) => test.platform.call('GET', `/api${path}`, { token })),
      )
      const body = { sourceElementId: id, roomId: 'lobby' }
      answers.push(await test.platform.call('POST', '/api/element/shared-contract-copy', { token, body }))
      // Comes before the search for the name, so a "false" cannot stem from a request that failed
      // for some other reason.
      expect(answers.map(({ status }) => status)).toEqual(statuses)
      return answers.map((answer) => JSON.stringify(answer.body).includes('Augustus'))
    }
    const isElsewhere = room === 'demo'
    // If the contract belongs to the demo room, Cole cannot open or copy it at all, and the lists
    // come without it. In the other two cases he gets the contract, but not who signed it.
    expect(await reads(isElsewhere ? [404, 200, 200, 409] : undefined)).toEqual([false, false, false, false])
    // The stage would be a fifth way to the signatures, so he cannot show the contract in the
    // lobby either.
    expect(await cole.ask('meeting-state:element-add', { element })).toMatchObject({ reason: 'not_allowed' })
    members.update(memberId, { roomIds: [roomId('lobby')!, roomId('demo')!] })
    // Nothing but his rooms has changed, and now all four answers contain the name.
    expect(await reads()).toEqual([true, true, true, true])
    expect(await cole.ask('meeting-state:element-add', { element })).toMatchObject({ ok: true })
  },
)

it('shows a co-host of another account only the library of their room, and nothing after a ban', async () => {
  const { create } = await asHost()
  await create('element', { type: 'checkout', name: 'For all rooms' })
  await create('element', { type: 'checkout', name: 'For the demo', room_id: roomId('demo') })
  const other = test.platform.records.of(USERS).find({ email: 'other@example.com' })!
  // Makes somebody from another account co-host by the room's record, without a role in the team.
  test.platform.records.of(ROOMS).update(roomId('demo')!, { coHostIds: [other.id] })
  const token = await test.platform.signIn('other@example.com')
  const ask = () => test.platform.call('GET', '/api/element/all-elements?meetingId=demo', { token })
  // Exactly one folder with one element: "For all rooms" belongs to the account, and a co-host
  // from outside does not get to see it.
  expect((await ask()).body.folders).toMatchObject([{ elements: [{ name: 'For the demo', readOnly: true }] }])
  const [hana, otto] = [await test.host().enter(), await test.page('Otto', { token }).enter()]
  // The ban is given to Otto's page, but the request below goes by his account's token. It has to
  // hold for him and not just for his connection.
  await hana.ask('meeting-state:ban', { participantId: otto.participantId })
  expect((await ask()).status).toBe(403)
})

it('lets a guest who is co-host show prizes, lots and forms, but hides their codes, reserves and webhooks', async () => {
  const { create } = await asHost()
  const room_id = roomId('demo')
  // Gives prize-0 the code MUG and prize-1 the code HAT. The winner of both turns below is
  // prize-1.
  const rewards = ['MUG', 'HAT'].map((code, index) => ({ id: `prize-${index}`, label: 'A prize', code }))
  const eligibility = { requireApproval: false }
  await create('element', { type: 'spin_wheel', name: 'Wheel', room_id, data: { rewards, eligibility } })
  const lot = { item: { name: 'Painting' }, starting_price: 500, reserve_price: 1777 }
  await create('element', { type: 'auction', name: 'Painting', room_id, data: lot })
  const submitBehavior = { webhookUrl: 'https://hooks.example.com/KEY' }
  await create('element', { type: 'lead_capture', name: 'Form', room_id, data: { submitBehavior } })
  const [hana, cem] = [await test.host().enter(), await test.page('Cem').enter()]
  await hana.ask('meeting-state:cohost-set', { participantId: cem.participantId, isCohost: true })
  const headers = { 'X-Halvo-Admission': cem.grant ?? '' }
  const answer = await test.platform.call('GET', '/api/element/all-elements?meetingId=demo', { headers })
  const shown = (answer.body.folders as Listed[]).flatMap(({ elements }) => elements)
  // Under one id, all prizes would have its code.
  const prizes = rewards.map(({ label }) => ({ id: 'prize-1', label }))
  // The wheel under its own id, but with both prizes called prize-1. If the server filled in codes
  // by the ids it is sent, HAT would end up on both.
  const doubled = { ...shown[0], data: { rewards: prizes, eligibility } }
  // Shows the wheel, then the doubled wheel, then the auction and the form. The doubled one shares
  // the wheel's id, so three elements are on stage in the end.
  for (const element of [...shown, doubled, ...shown.slice(1)])
    expect(await cem.ask('meeting-state:element-add', { element })).toEqual({ ok: true })
  // Leaves out prize-1 and gives no code for prize-0, as somebody who cannot see the codes would
  // send it.
  const config = { rewards: [{ id: 'prize-0', label: 'A prize' }] }
  cem.tell('meeting-state:element-update', { elementId: shown[0]?.id, config })
  const { elements } = await hana.ask('meeting-state:stage-sync', {})
  // For the host nothing is lost: both prizes still have their ids and codes, and the reserve and
  // the webhook are back although the co-host's copies came without them.
  expect(elements).toMatchObject([
    { data: { rewards } },
    { data: { reserve_price: 1777 } },
    { data: { submitBehavior } },
  ])
  // Looks at the library, the stage and every message the co-host has ever received, since a code
  // could slip out through any of them.
  const seen = [answer.body, await cem.ask('meeting-state:stage-sync', {}), cem.everHeard]
  // The word boundaries keep a longer number that happens to contain 1777, such as a time, from
  // failing the test.
  expect(JSON.stringify(seen)).not.toMatch(/MUG|HAT|\b1777\b|KEY/)

  // Reports a spin that prize-1 has won and returns the wheel as the co-host sees it, no matter
  // who turned it.
  const turn = async (page: TestPage, spinId: string) => {
    const spin = { spinId, winnerId: 'prize-1', winnerIndex: 1, targetRotation: 9, durationSeconds: 3 }
    page.tell('meeting-state:element-runtime', { elementId: shown[0]?.id, data: { _spinState: spin } })
    // The message before has no answer to wait for. A question from the same page lets the server
    // get to it first.
    await page.ask('meeting-state:stage-sync', {})
    return (await cem.ask('meeting-state:stage-sync', {})).elements[0].data
  }
  // A co-host could name any winner, so his own spin reveals no code. After the host's spin the
  // winning code appears, and only that one.
  expect(await turn(cem, 'his')).toMatchObject({ _spinState: { spinId: 'his' }, _wonCode: '' })
  const won = await turn(hana, 'hers')
  expect(won).toMatchObject({ _spinState: { spinId: 'hers' }, _wonCode: 'HAT' })
  expect(JSON.stringify(won)).not.toContain('MUG')
})

it('copies a shared element into one’s own folder, and never changes the original', async () => {
  const { call, library } = await asHost()
  const folders = await library('demo')
  // The first folder is the account's own; the first one marked readOnly is shared by others.
  const [own, shared] = [folders[0], folders.find(({ readOnly }) => readOnly)]
  const source = shared?.elements[0]
  const data = { submitBehavior: { webhookUrl: 'https://hooks.example.com/of-others' } }
  // Changed in the records because the host has no right to do it, as the next line shows.
  test.platform.records.of(ELEMENTS).update(source?.id ?? '', { type: 'lead_capture', data })
  expect((await call('PUT', `/entities/element/${source?.id}`, { name: 'Mine' })).status).toBe(404)
  // The target counts as well: a copy may not go into a folder that belongs to others.
  expect((await call('POST', `/element/${source?.id}/copy`, { folder_id: shared?.id })).status).toBe(404)
  const { body: copy } = await call('POST', `/element/${source?.id}/copy`, { folder_id: own?.id })
  expect((await call('PUT', `/entities/element/${copy.id}`, { name: 'Mine' })).body).toMatchObject({
    name: 'Mine',
    folderId: own?.id,
  })
  // The copied form still sends its answers to the address chosen by the original's owner, so the
  // host receives a message that names it.
  const [notice] = await readMessages(test.platform, 'host@example.com')
  expect(notice?.text).toContain(data.submitBehavior.webhookUrl)
})

it('copies the files of a shared element, which are deleted with their owner', async () => {
  const { call, library } = await asHost()
  const { records } = test.platform
  const folders = await library('demo')
  const source = records.of(ELEMENTS).need(folders.find(({ readOnly }) => readOnly)?.elements[0]?.id ?? '')
  const form = new FormData()
  form.append('file', new Blob(['la la']), 'Jingle.mp3')
  const { file_url: url } = (await call('POST', '/upload/single', form)).body
  const file = records.of(FILES).find({ key: url.split('/').at(-1) })!
  // The host uploaded the file, so it is handed to the owner of the shared element. Otherwise the
  // copy would not be of somebody else's file.
  records.of(FILES).update(file.id, { ownerId: source.ownerId })
  // Has the file's address at two depths, next to a path that belongs to no stored file.
  records.of(ELEMENTS).update(source.id, { type: 'audio', data: { url, again: { url }, other: '/x.mp3' } })
  const { data } = (await call('POST', `/element/${source.id}/copy`, { folder_id: folders[0]?.id })).body
  records.of(FILES).remove(file.id)
  // With the original removed, only the copy's address still works, so the copy has a file of its
  // own and does not borrow the old one.
  expect(await Promise.all([url, data.url].map(async (one) => (await fetch(one)).status))).toEqual([404, 200])
  // Both places point to the same new file, and the path that is no stored file stays as it was.
  expect(data).toMatchObject({ again: { url: data.url }, other: '/x.mp3' })
})

it('moves no element into a folder that a colleague has deleted', async () => {
  const { call, create } = await asHost()
  const [from, to] = [await create('element-folder', { name: 'Old' }), await create('element-folder', {})]
  const { id } = await create('element', { type: 'timer', folder_id: from.id })
  await call('DELETE', `/entities/element-folder/${to.id}`)
  // The element was made in the other folder, so this is a real move, and its target is gone.
  expect((await call('PUT', `/entities/element/${id}`, { folder_id: to.id })).status).toBe(404)
  await call('DELETE', `/entities/element-folder/${from.id}`)
  // Names the folder that the element was made in. An editor that sends all fields back must still
  // be able to rename the element after that folder is deleted.
  expect((await call('PUT', `/entities/element/${id}`, { folder_id: from.id, name: 'Tea' })).status).toBe(200)
})

it('keeps the votes of a poll after its time on stage, even if its options change', async () => {
  const { call, create } = await asHost()
  // "Tae" is a slip that gets corrected later, after somebody has voted for it.
  const data = { question: 'Drink?', options: [{ text: 'Tae' }, { text: 'Coffee' }] }
  const { id } = await create('element', { type: 'poll', name: 'Drink', data })
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:element-add', { element: { id, type: 'poll', data } })
  await gus.ask('meeting-state:poll-vote', { elementId: id, optionIndices: [0] })
  await hana.ask('meeting-state:poll-vote', { elementId: id, optionIndices: [1] })
  await hana.ask('meeting-state:element-remove', { elementId: id })
  // Corrects the slip and puts "Water" in between, which moves "Coffee" from the second place to
  // the third.
  await call('PUT', `/entities/element/${id}`, { data: { ...data, options: ['Tea', 'Water', 'Coffee'] } })
  // The vote for "Tae" counts for "Tea" in the same place, "Coffee" is found again by its text,
  // and "Water" starts at 0. The voters keep the words that they saw when they voted.
  expect((await call('GET', `/polls/${id}/results-summary`)).body.data).toMatchObject({
    totalVotes: 2,
    sessionCount: 1,
    options: [{ votes: 1 }, { votes: 0 }, { votes: 1 }],
    voters: [{ participantName: 'Gus', answers: ['Tae'] }, { answers: ['Coffee'] }],
  })
  const next = { question: 'Which day?', options: ['Monday', 'Friday'] }
  await call('PUT', `/entities/element/${id}`, { data: next })
  // A different question makes the old votes meaningless as numbers, so all counts are 0. Who
  // answered what is still listed, in the old words.
  expect(
    (await call('GET', `/polls/${id}/results-summary`)).body.data,
    'nobody was asked that',
  ).toMatchObject({
    totalVotes: 0,
    sessionCount: 0,
    options: [{ votes: 0 }, { votes: 0 }],
    voters: [{ answers: ['Tae'] }, { answers: ['Coffee'] }],
  })
})

it('counts each ticked option as one vote, as the card on stage does', async () => {
  const { call, create } = await asHost()
  const data = { poll_type: 'multiple_answer', question: 'Who?', options: [{ text: 'Ada' }, { text: 'Ben' }] }
  const { id } = await create('element', { type: 'poll', name: 'Board', data })
  const hana = await test.host().enter()
  await hana.ask('meeting-state:element-add', { element: { id, type: 'poll', data } })
  await hana.ask('meeting-state:poll-vote', { elementId: id, optionIndices: [0, 1] })
  const results = async () => (await call('GET', `/polls/${id}/results-summary`)).body.data
  // One person with two ticks: two votes, but a single voter.
  expect(await results()).toMatchObject({ totalVotes: 2, voterCount: 1, sessionCount: 1, roundCount: 1 })

  // Taken off the stage and shown again: everybody may vote again.
  await hana.ask('meeting-state:element-remove', { elementId: id })
  await hana.ask('meeting-state:element-add', { element: { id, type: 'poll', data } })
  await hana.ask('meeting-state:poll-vote', { elementId: id, optionIndices: [1] })
  // The 2 votes of the first round and 1 of the second make 3. The room has been running all
  // along, so it is still one session.
  expect(await results()).toMatchObject({ totalVotes: 3, sessionCount: 1, roundCount: 2 })
})

it('counts the votes of a poll’s equal options apart', async () => {
  const { call, create } = await asHost()
  const data = { question: 'Which picture?', options: [{ text: 'Sky' }, { text: 'Sky' }] }
  const { id } = await create('element', { type: 'poll', name: 'Pictures', data })
  const hana = await test.host().enter()
  await hana.ask('meeting-state:element-add', { element: { id, type: 'poll', data } })
  // Both options read "Sky", so the text cannot tell which one was meant. Only the position can,
  // and the vote must land on the second.
  await hana.ask('meeting-state:poll-vote', { elementId: id, optionIndices: [1] })
  expect((await call('GET', `/polls/${id}/results-summary`)).body.data).toMatchObject({
    options: [{ votes: 0 }, { votes: 1 }],
  })
})

it('stores assets by kind, and accepts only web addresses', async () => {
  const { call } = await asHost()
  // An address that runs as a script must never reach the shelf, where others would open it.
  expect((await call('POST', '/element/assets', { url: 'javascript:alert(1)' })).status).toBe(400)
  // Sends the names with underscores; the answer below has them in camel case.
  const { body: asset } = await call('POST', '/element/assets', {
    name: 'Talk',
    type: 'video',
    file_url: 'https://example.com/t.mp4',
    file_size: 9,
  })
  expect((await call('GET', '/element/assets?type=video')).body).toMatchObject([
    { name: 'Talk', fileSize: 9 },
  ])
  const cole = await test.platform.signIn('cole@example.com')
  const remove = { token: cole, body: undefined }
  // Cole sees the file and may use it, but the host added it. The list marks it as readOnly, and
  // the attempt to delete it is refused accordingly.
  const shelf = await test.platform.call('GET', '/api/element/assets?type=video', { token: cole })
  expect(shelf.body).toMatchObject([{ name: 'Talk', readOnly: true }])
  expect((await test.platform.call('DELETE', `/api/element/assets/${asset.id}`, remove)).status).toBe(403)
  // Whoever added a file can remove it. The empty list also shows that the refused attempt before
  // was not what cleared the shelf.
  await call('DELETE', `/element/assets/${asset.id}`)
  expect((await call('GET', '/element/assets?type=video')).body).toEqual([])
})
