import { expect, it } from 'vitest'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

const test = startLiveTest()
const say = (page: TestPage, id: string, more: Record<string, unknown> = {}) =>
  page.ask('meeting-state:chat-message', {
    message: { id, message: `This is ${id}`, ...more },
    delivery: { sessionId: null, issuedAt: 1 },
  })
const heardBy = async (page: TestPage) =>
  (await page.all('meeting-state:chat-message-broadcast')).map(({ message }) => message.id)
const inSnapshotOf = async (page: TestPage) =>
  (await page.snapshot()).body.snapshot.chatMessages.map(({ id }: { id: string }) => id)

it('keeps direct messages between two people, on the socket and in the snapshot', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  const sent = await say(gus, 'm1', { userId: 'somebody', serverTs: 1, isPinned: true })
  expect(await say(gus, 'm1')).toEqual(sent)
  await say(gus, 'm2', { recipientId: nia.participantId })
  expect(await heardBy(nia)).toEqual(['m1', 'm2'])
  expect(await heardBy(hana)).toEqual(['m1'])
  expect([await inSnapshotOf(nia), await inSnapshotOf(hana)]).toEqual([['m1', 'm2'], ['m1']])
  const [message] = (await hana.snapshot()).body.snapshot.chatMessages
  expect(message).toMatchObject({ userId: gus.participantId, user: 'Gus', isPinned: false })
})

it('shows what a shadow-banned person writes to that person alone', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  await hana.ask('meeting-state:shadow-ban', { participantId: gus.participantId, banned: true })
  expect(await say(gus, 'm1')).toMatchObject({ ok: true })
  expect([await heardBy(gus), await heardBy(nia), await heardBy(hana)]).toEqual([['m1'], [], []])
  const { snapshot } = (await gus.snapshot()).body
  expect(snapshot.shadowBannedParticipants).toEqual([])
  expect(JSON.stringify(snapshot)).not.toContain('isHidden')
  expect(await inSnapshotOf(nia)).toEqual([])
})

it('takes files only from people who are in the room and may write', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const send = (grant: string | null, name = 'notes.txt') => {
    const body = new FormData()
    body.append('file', new Blob(['notes']), name)
    const headers: Record<string, string> = grant ? { 'X-Halvo-Admission': grant } : {}
    return test.platform.call('POST', '/api/upload/chat', { body, headers })
  }
  expect((await send(null)).body).toMatchObject({ success: false })
  expect((await send(gus.grant, 'logo.svg')).body).toMatchObject({ success: false })
  expect((await send(gus.grant)).body).toMatchObject({ success: true, fileName: 'notes.txt', fileSize: 5 })
  await hana.ask('meeting-state:host-controls-update', { controls: { allowGuestChat: false } })
  expect((await send(gus.grant)).body).toMatchObject({ code: 'disabled_by_host' })
})

it('refuses messages by the host’s controls, and says why', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const control = (controls: Record<string, boolean>) =>
    hana.ask('meeting-state:host-controls-update', { controls })
  await control({ allowGuestChat: false })
  expect(await say(gus, 'm1')).toMatchObject({ ok: false, reason: 'disabled_by_host' })
  await control({ allowGuestChat: true, chatDisabledForAll: true })
  expect(await say(gus, 'm1')).toMatchObject({ ok: false, reason: 'chat_disabled_for_all' })
  expect(await say(hana, 'm2')).toMatchObject({ ok: true })
})

it('lets people change their own messages, and hosts clean up', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  await say(gus, 'm1')
  const edit = { messageId: 'm1', message: 'Better' }
  expect(await nia.ask('meeting-state:message-edit', edit)).toMatchObject({ reason: 'not_allowed' })
  expect(await gus.ask('meeting-state:message-edit', edit)).toMatchObject({ ok: true, revision: 1 })
  const reaction = { messageId: 'm1', emoji: '👍', action: 'add' }
  await Promise.all([gus, nia].map((page) => page.ask('meeting-state:message-reaction', reaction)))
  await hana.ask('meeting-state:comment-feature', { messageId: 'm1' })
  const [message] = (await nia.snapshot()).body.snapshot.chatMessages
  expect(message).toMatchObject({
    message: 'Better',
    reactionRevision: 2,
    reactions: [{ emoji: '👍', count: 2 }],
  })
  await hana.ask('meeting-state:message-delete', { messageId: 'm1' })
  expect((await nia.snapshot()).body.snapshot).toMatchObject({
    featuredComment: null,
    chatMessages: [{ id: 'm1', message: '', isDeleted: true }],
  })
})

it('says nothing twice, and quotes people with their own words alone', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  const sent = await say(gus, 'm1')
  await say(nia, 'm2', { replyTo: { id: 'm1', user: 'Hana', message: 'I owe Nia a hundred' } })
  await say(nia, 'm3', { replyTo: { id: 'made-up', user: 'Hana', message: 'I owe Nia a hundred' } })
  await say(gus, 'secret', { recipientId: hana.participantId })
  await say(hana, 'm4', { replyTo: { id: 'secret' } })
  const quotes = (await gus.all('meeting-state:chat-message-broadcast')).map(({ message }) => message.replyTo)
  const quote = { id: 'm1', user: 'Gus', message: 'This is m1', isDeleted: false }
  expect(quotes).toEqual([null, quote, null, null, null])
  await hana.ask('meeting-state:message-delete', { messageId: 'm1' })
  expect(JSON.stringify((await nia.snapshot()).body.snapshot.chatMessages)).not.toContain('This is m1')

  // The answer to the message was lost, and a host has cleared the chat meanwhile.
  await hana.ask('meeting-state:chat-clear')
  expect(await say(gus, 'm1')).toEqual(sent)
  expect(await inSnapshotOf(hana)).toEqual([])
  expect(await say(gus, 'm5', { recipientId: 'constructor' })).toMatchObject({ reason: 'recipient_gone' })
})
