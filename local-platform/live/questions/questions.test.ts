/*
 * Plays hosts and guests against a local platform and checks who may ask, vote, show and read
 * questions. Where a test needs a pending question, startWithQuestion seats Hana, Gus and Nia and
 * stores one; the step function it returns moves that question towards the stage, where prepare
 * has to come before publish. Requests made through call carry the grant of the page passed in, so
 * that page decides as whom the platform answers. The last test needs no room and hands made-up
 * records straight to fitIntoList.
 */
import { expect, it } from 'vitest'
import type { Stored } from '../../ground/storage/records'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'
import { fitIntoList, type Question, untouchedQuestion } from './questions'

const test = startLiveTest()

/**
 * The grant is read from the page at each call, so a page has to enter or ask at the door first;
 * without a grant the header goes out empty.
 */
const call = ({ grant }: TestPage, method: string, path: string, body?: object) =>
  test.platform.call(method, `/api/entities/webinar-question${path}`, {
    body,
    headers: { 'X-Halvo-Admission': grant ?? '' },
  })

async function startWithQuestion() {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  // The 99 votes are a claim that the platform must ignore: the first test reads 0. Name and
  // address both contain "gus", so one search finds either of them in an answer.
  const asked = {
    folder_id: 'demo',
    question: 'Why?',
    asker_name: 'Gus',
    asker_email: 'gus@example.com',
    anonymous: true,
    votes: 99,
  }
  const { id } = (await call(gus, 'POST', '', asked)).body
  // Returns the whole response, so that a test can check a refusal as well as a success. Each step
  // names the same publication, p1.
  const step = (action: string, page = hana) =>
    call(page, 'PUT', `/${id}`, { qa_stage_action: action, qa_publication_id: 'p1' })
  return { hana, gus, nia, id, step }
}

const seenBy = async (page: TestPage) => (await call(page, 'GET', '/audience?folder_id=demo')).body.questions

it('shows attendees a question only after a host has shown it, and never who asked anonymously', async () => {
  const { hana, nia, step } = await startWithQuestion()
  expect(await seenBy(nia)).toEqual([])
  expect((await call(nia, 'GET', '/session?folder_id=demo')).status).toBe(403)
  // The host reads the real name although the question is anonymous, because hostView puts it back
  // over the "Anonymous" of attendeeView.
  expect((await call(hana, 'GET', '/session?folder_id=demo')).body.questions).toMatchObject([
    { asker_name: 'Gus', votes: 0 },
  ])
  // The two steps run one after the other. Nia's prepare is refused and must leave nothing behind,
  // or the host's publish would find a prepared publication instead of a conflict.
  expect([(await step('prepare', nia)).status, (await step('publish')).status]).toEqual([403, 409])
  await step('prepare')
  const published = await step('publish')
  expect(await seenBy(nia)).toMatchObject([{ question: 'Why?', on_stage: true }])
  // Searches the raw JSON of the host's own publish response too, so a name or address in any
  // field of either answer fails the test.
  expect(JSON.stringify([published.body, await seenBy(nia)])).not.toMatch(/gus/i)
  await step('remove')
  // Taking the question off also uses up its preparation: the same p1 cannot be published again
  // without a new prepare.
  expect((await step('publish')).status).toBe(409)
})

it('counts one vote for each person, whatever voter id they send, and tells nobody who else has voted', async () => {
  const { hana, gus, nia, id, step } = await startWithQuestion()
  await step('prepare')
  await step('publish')
  // Hana and Nia send the same voter id and both count, since the person behind the grant is what
  // matters. Gus then tries the reverse, two ids for one person, and his second vote is refused.
  for (const page of [hana, nia]) await call(page, 'POST', `/${id}/upvote`, { voterId: 'test@example.com' })
  await call(gus, 'POST', `/${id}/upvote`, { voterId: 'anon-1' })
  expect((await call(gus, 'POST', `/${id}/upvote`, { voterId: 'anon-2' })).status).toBe(409)
  expect(await seenBy(gus)).toMatchObject([{ votes: 3, upvoted_by: ['anon-1'] }])
  // The id holds an @, so voterLabelOf turns it into a SHA-256 digest: 64 hex digits, of which 8
  // are spelled out here and 56 matched by pattern.
  const digest = expect.stringMatching(/^973dfe46[\da-f]{56}$/)
  expect(await seenBy(nia)).toMatchObject([{ votes: 3, upvoted_by: [digest] }])
  // Hana has voted too, yet gets no label: hostView passes no reader keys to attendeeView, so
  // every ballot is filtered out.
  const { questions } = (await call(hana, 'GET', '/session?folder_id=demo')).body
  expect(questions).toMatchObject([{ votes: 3, upvoted_by: [] }])
})

it('takes a question once that is sent again after its answer was lost', async () => {
  const hana = await test.host().enter()
  const { grant } = await test.page('Gus').enter()
  const body = { folder_id: 'demo', question: 'Why?', asker_name: 'Gus' }
  // The key stays the same for both sends, which is how the second is recognised as a repeat.
  const headers = { 'X-Halvo-Admission': grant ?? '', 'Idempotency-Key': 'k' }
  const ask = () => test.platform.call('POST', '/api/entities/webinar-question', { body, headers })
  await test.platform.call('POST', '/local/faults', {
    body: { on: 'POST /entities/webinar-question', loseAnswer: 'cut', times: 1 },
  })
  await expect(ask()).rejects.toThrow()
  const { id } = (await ask()).body
  // toMatchObject also compares the length of arrays, so a second copy of the question would fail
  // here.
  expect((await call(hana, 'GET', '/session?folder_id=demo')).body.questions).toMatchObject([{ id }])
})

it('accepts questions and votes only from people whom the hosts see', async () => {
  const { nia, id, step } = await startWithQuestion()
  await step('prepare')
  await step('publish')
  // Lea has asked at the door but not joined, and Nia has left again. Both are refused, and giving
  // the host's name as asker does not help.
  const lurker = test.page('Lea')
  await lurker.askDoor()
  nia.tell('meeting-state:leave')
  await nia.all('')
  for (const page of [lurker, nia]) {
    const asked = { folder_id: 'demo', question: 'Who am I?', asker_name: 'Hana' }
    expect((await call(page, 'POST', '', asked)).status).toBe(403)
    expect((await call(page, 'POST', `/${id}/upvote`, { voterId: 'anon' })).status).toBe(403)
  }
  await lurker.connect()
  const watching = { viewerSessionId: lurker.participantId, admissionGrant: lurker.grant }
  // Joining as a viewer is what changes for Lea: the same vote that got 403 above now gets 200.
  expect(await lurker.ask('meeting-state:viewer-join', watching)).toMatchObject({ ok: true })
  expect((await call(lurker, 'POST', `/${id}/upvote`, { voterId: 'anon' })).status).toBe(200)
})

it('counts one vote for each browser in the Viewer, however many tabs it opens', async () => {
  const { id, step } = await startWithQuestion()
  await step('prepare')
  await step('publish')
  // Each tab has its own viewerSessionId, also sent as voter id, while registrationDevice stays
  // the same within a browser. The seat's token is exchanged for the grant that the vote is sent
  // with.
  const vote = async (viewerSessionId: string, registrationDevice: string) => {
    const viewer = { viewerSessionId, registrationDevice }
    const seat = await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { body: viewer })
    const viewerAdmissionToken = seat.body.admissionToken
    const body = { channelName: 'demo', participantId: viewerSessionId, viewerAdmissionToken }
    const { admissionGrant } = (await test.platform.call('POST', '/api/agora/rtc-token', { body })).body
    const page = test.page('Vic', { grant: admissionGrant })
    return (await call(page, 'POST', `/${id}/upvote`, { voterId: viewerSessionId })).status
  }
  expect([await vote('tab-1', 'vic'), await vote('tab-2', 'vic'), await vote('tab-3', 'wim')]).toEqual([
    200, 409, 200,
  ])
})

it('delivers a host’s private answer once, and only to the person who asked', async () => {
  const { hana, gus, nia, id } = await startWithQuestion()
  const answer = { questionId: id, message: 'Because', clientMessageId: 'qa_dm_1', issuedAt: Date.now() }
  expect(await nia.ask('meeting-state:qa-message', answer)).toMatchObject({ reason: 'not_allowed' })
  // Sends the same clientMessageId twice. The repeat is answered with ok, but Gus must find a
  // single message.
  await hana.ask('meeting-state:qa-message', answer)
  expect(await hana.ask('meeting-state:qa-message', answer)).toMatchObject({ ok: true })
  expect(await gus.all('meeting-state:chat-message-broadcast')).toMatchObject([
    { message: { qaQuestion: 'Why?' } },
  ])
  expect(await nia.all('meeting-state:chat-message-broadcast')).toEqual([])
})

it('accepts questions only from the team in a session that was planned without questions', async () => {
  const token = await test.platform.signIn()
  const plan = { title: 'Sync', room_id: 'demo', scheduled_start: new Date(), allow_q_and_a: false }
  const path = '/api/entities/scheduled-meeting'
  const { id } = (await test.platform.call('POST', path, { token, body: plan })).body
  // The host joins with the plan's id, which ties the room's session to allow_q_and_a: false.
  const hana = await test.host({ join: { scheduledMeetingId: id } }).enter()
  const gus = await test.page('Gus').enter()
  const question = { folder_id: 'demo', question: 'Why?', asker_name: 'Gus' }
  expect((await call(gus, 'POST', '', question)).status).toBe(403)
  expect((await call(hana, 'POST', '', question)).status).toBe(201)
})

it('keeps open questions for the team that starts its meeting again, and shows them to nobody else', async () => {
  const { platform, host, page } = test
  const { hana, gus, id } = await startWithQuestion()
  const { id: answered } = (
    await call(gus, 'POST', '', { folder_id: 'demo', question: 'How?', asker_name: 'Gus' })
  ).body
  // Answered before the next session starts, so openFromBefore leaves this one out: its answeredAt
  // is earlier than the new start.
  await call(hana, 'PUT', `/${answered}`, { status: 'answered' })
  await hana.ask('meeting-state:end')
  const again = await host().enter()
  const guest = await page('Nia').enter()
  // As co-host the guest may read the hosts' list, but what is left from the earlier session stays
  // out of it.
  await again.ask('meeting-state:cohost-set', { participantId: guest.participantId, isCohost: true })
  // Unlike call, this also sends the page's account token, which the team's host has.
  const read = async ({ grant, settings: { token } }: TestPage) => {
    const headers = { 'X-Halvo-Admission': grant ?? '' }
    const path = '/api/entities/webinar-question/session?folder_id=demo'
    return (await platform.call('GET', path, { token, headers })).body.questions
  }
  expect(await read(again)).toMatchObject([{ id, status: 'pending' }])
  expect(await read(guest)).toEqual([])
  // An answer given in the running session keeps the question in the list, as answeredAt is now no
  // earlier than the session's start.
  await call(again, 'PUT', `/${id}`, { status: 'answered' })
  expect(await read(again)).toMatchObject([{ id, status: 'answered' }])
})

it('sends hosts no longer a list than a poor line carries: a crowd that asks too much hides nobody else’s question', () => {
  const room = { roomId: 'r', folderId: 'r', sessionStartedAt: 1, ownerId: 'h', createdAt: '', updatedAt: '' }
  const asker = { askerName: 'A', askerEmail: '', anonymous: false }
  const usual = { ...room, ...asker, ...untouchedQuestion() }
  const ask = (id: string, askerParticipantId: string, question: string): Stored<Question> => ({
    ...usual,
    id,
    askerParticipantId,
    question,
  })
  // Each text takes 2,000 × 3 = 6,000 bytes, so 300 of them come to over 1.8 MB against a limit of
  // 1,000,000. Three askers share them evenly, with 100 each.
  const flood = Array.from({ length: 300 }, (_, at) => ask(`q${at}`, `troll-${at % 3}`, '山'.repeat(2_000)))
  const shown = fitIntoList([...flood, ask('last', 'nia', 'Why?')])
  expect(shown.length).toBeGreaterThan(100)
  // The limit is applied to the size of hostView, while this measures the stored records, whose
  // fields differ; hence the margin above 1,000,000.
  expect(Buffer.byteLength(JSON.stringify(shown))).toBeLessThan(1_100_000)
  // Nia's running total is the smallest, so her question is picked first although it was asked
  // last. The result still keeps the order of asking.
  expect([shown[0]?.id, shown.at(-1)?.id]).toEqual(['q0', 'last'])
})
