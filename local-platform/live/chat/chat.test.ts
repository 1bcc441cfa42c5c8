/*
 * Checks the chat from the pages of those who use it: messages and their changes, private words,
 * files, limits, and what a webinar's audience gets to see. say sends a message and gives the
 * answer, heardBy lists what a page was told live, and inSnapshotOf lists what it gets when it
 * loads the state. Several tests look at both lists, because a rule about who may read something
 * has to hold on both ways. Uploads mostly go through send, where the grant decides who is asking.
 */
import { expect, it, vi } from 'vitest'
import { FileStore } from '../../services/files/fileStore'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

const test = startLiveTest()
/**
 * The text follows from the id, so tests can compare ids alone. more comes last and may replace
 * the text or add fields that are not for the sender to set.
 */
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
  // Three fields that the sender doesn't get to decide. Further down, the message carries Gus's
  // own id and isn't pinned.
  const sent = await say(gus, 'm1', { userId: 'somebody', serverTs: 1, isPinned: true })
  // The same id again gets the first answer back, and Nia's list shows m1 just once.
  expect(await say(gus, 'm1')).toEqual(sent)
  await say(gus, 'm2', { recipientId: nia.participantId })
  expect(await heardBy(nia)).toEqual(['m1', 'm2'])
  // Being host gives Hana no view of a message between two guests.
  expect(await heardBy(hana)).toEqual(['m1'])
  expect([await inSnapshotOf(nia), await inSnapshotOf(hana)]).toEqual([['m1', 'm2'], ['m1']])
  const [message] = (await hana.snapshot()).body.snapshot.chatMessages
  expect(message).toMatchObject({ userId: gus.participantId, user: 'Gus', isPinned: false })
})

it('lets only hosts write privately to somebody who watches, or answer a question, and nobody pose as a host', async () => {
  const hana = await test.host().enter()
  // A guest with the host's name: the role has to count, not the name.
  const double = await test.page('Hana').enter()
  const own = { viewerSessionId: 'secret of Vera', name: 'Vera' }
  const { body } = await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { body: own })
  // Connects without entering, because a viewer takes a seat with viewer-join and the token from
  // the admission.
  const vera = await test.page('Vera').connect()
  const seat = { ...own, admissionToken: body.admissionToken }
  const { participantId: recipientId } = await vera.ask('meeting-state:viewer-join', seat)
  const answer = { recipientId, qaQuestion: 'How much is it?' }
  expect(await say(double, 'm1', answer)).toMatchObject({ ok: false, reason: 'not_allowed' })
  expect(await say(hana, 'm2', answer)).toMatchObject({ ok: true })
  // A public message that claims the owner's role and the id of Hana's answer. It is accepted, but
  // without the claims: clientMsgId becomes m3, and the role and the question are dropped.
  const asHost = { qaQuestion: answer.qaQuestion, senderRole: 'owner', clientMsgId: 'm2' }
  expect(await say(double, 'm3', asHost)).toMatchObject({ ok: true })
  const told = (await vera.all('meeting-state:chat-message-broadcast')).map(({ message }) => message)
  expect(told).toMatchObject([
    { id: 'm2', clientMsgId: 'm2', user: 'Hana', qaQuestion: answer.qaQuestion, senderRole: 'owner' },
    { id: 'm3', clientMsgId: 'm3', user: 'Hana' },
  ])
  expect(told[1]).not.toHaveProperty('qaQuestion')
  expect(told[1]).not.toHaveProperty('senderRole')
})

it('shows private messages to their person in a new tab, but not to the next one at that computer', async () => {
  const hana = await test.host().enter()
  // Both names register from the same device, so the device alone can't decide whose messages
  // these are.
  const sitDown = (name: string) =>
    test.page(name, { door: { registrationDevice: 'the computer of both' } }).enter()
  const ann = await sitDown('Ann')
  await say(ann, 'm1', { recipientId: hana.participantId })
  await say(hana, 'm2', { recipientId: ann.participantId })
  await ann.closeTab()
  // Sent while Ann has no page open; it has to wait for her in the snapshot.
  await say(hana, 'm3', { recipientId: ann.participantId })

  const bob = await sitDown('Bob')
  const again = await sitDown('Ann')
  // Addressed to the id of Ann's closed page, and yet it has to reach the new one.
  await say(hana, 'm4', { recipientId: ann.participantId })
  expect([await inSnapshotOf(bob), await heardBy(bob)]).toEqual([[], []])
  expect(await heardBy(again)).toEqual(['m4'])
  // Ann's messages come with her present participant id in place of the old one, both where she
  // wrote and where she was written to.
  const [me, host] = [again.participantId, hana.participantId]
  expect((await again.snapshot()).body.snapshot.chatMessages).toMatchObject([
    { id: 'm1', userId: me, recipientId: host },
    ...['m2', 'm3', 'm4'].map((id) => ({ id, userId: host, recipientId: me })),
  ])
  const edit = { messageId: 'm1', message: 'Better' }
  // Bob shares the device but isn't the author. Ann still is, even from another page than the one
  // she wrote on.
  expect(await bob.ask('meeting-state:message-edit', edit)).toMatchObject({ ok: false })
  expect(await again.ask('meeting-state:message-edit', edit)).toMatchObject({ ok: true })
})

it('shows the messages of a shadow-banned person only to that person', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  await say(gus, 'm0')
  await hana.ask('meeting-state:shadow-ban', { participantId: gus.participantId, banned: true })
  // Gus gets the usual answer, which gives him no sign of the ban.
  expect(await say(gus, 'm1')).toMatchObject({ ok: true })
  // Hana doesn't hear m1 either, although she is the host who set the ban.
  expect([await heardBy(gus), await heardBy(nia), await heardBy(hana)]).toEqual([
    ['m0', 'm1'],
    ['m0'],
    ['m0'],
  ])

  // m0 dates from before the ban, so the others have it. Changes made since then must stay with
  // Gus: he gets two updates, one for the edit and one for the reaction, and Nia gets none.
  const edit = { messageId: 'm0', message: 'I am still here' }
  const reaction = { messageId: 'm0', emoji: '👻', action: 'add' }
  expect(await gus.ask('meeting-state:message-edit', edit)).toMatchObject({ ok: true, revision: 1 })
  expect(await gus.ask('meeting-state:message-reaction', reaction)).toMatchObject({ ok: true })
  const updatesOf = async (page: TestPage) => (await page.all('meeting-state:message-updated')).length
  expect([await updatesOf(gus), await updatesOf(nia)]).toEqual([2, 0])
  // His own snapshot must not give the ban away, neither by the list of banned people nor by a
  // mark on a message.
  const { snapshot } = (await gus.snapshot()).body
  expect(snapshot.shadowBannedParticipants).toEqual([])
  expect(JSON.stringify(snapshot)).not.toContain('isHidden')
  expect((await nia.snapshot()).body.snapshot.chatMessages).toMatchObject([
    { id: 'm0', message: 'This is m0', reactions: [] },
  ])
})

/**
 * The content is the five bytes of "notes", whatever the name says. The fileSize of 5 in the tests
 * below comes from here.
 */
function formWith(name: string) {
  const form = new FormData()
  form.append('file', new Blob(['notes']), name)
  return form
}

/** Uploads a file, or a form, for the chat of the room that a grant is for. */
function send(grant: string | null, sent: string | FormData = 'notes.txt') {
  const body = typeof sent === 'string' ? formWith(sent) : sent
  // Without a grant the header is left out altogether.
  const headers: Record<string, string> = grant ? { 'X-Halvo-Admission': grant } : {}
  return test.platform.call('POST', '/api/upload/chat', { body, headers })
}

it('takes files only from people who are in the room and may write', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  // Lea gets a grant at the door but doesn't enter, so a grant alone must not be enough to upload.
  const lurker = test.page('Lea')
  await lurker.askDoor()
  for (const grant of [null, lurker.grant]) expect((await send(grant)).body).toMatchObject({ success: false })
  // Gus is in the room and may write, so it is the kind of file that is refused here.
  expect((await send(gus.grant, 'logo.svg')).body).toMatchObject({ success: false })
  expect((await send(gus.grant)).body).toMatchObject({ success: true, fileName: 'notes.txt', fileSize: 5 })
  await hana.ask('meeting-state:host-controls-update', { controls: { allowGuestChat: false } })
  // The host's rule for writing holds for files too, and the code is the same that a refused
  // message gives as its reason.
  expect((await send(gus.grant)).body).toMatchObject({ code: 'disabled_by_host' })
})

it('passes on changes of messages no faster than people type or tap', async () => {
  await test.host().enter()
  const gus = await test.page('Gus').enter()
  await gus.ask('meeting-state:chat-message', { message: { id: 'm', message: 'Hi' }, delivery: {} })
  // Sends 60 changes without waiting in between and counts the accepted ones. The expected counts
  // are exact, so a change of the limits shows up here.
  const flood = async (event: string, change: (count: number) => object) => {
    const sent = Array.from({ length: 60 }, (_, count) =>
      gus.ask(event, { messageId: 'm', ...change(count) }),
    )
    return (await Promise.all(sent)).filter(({ ok }) => ok).length
  }
  expect(await flood('meeting-state:message-edit', (count) => ({ message: `${count}` }))).toBe(39)
  // Alternates between adding and removing, so that each request has something to change.
  const react = (count: number) => ({ emoji: '🎉', action: count % 2 ? 'remove' : 'add' })
  expect(await flood('meeting-state:message-reaction', react)).toBe(30)

  // A long message keeps every browser busy. Forty at once would freeze the pages.
  await test.moveClock(20_000)
  // Each message has its own id, so none passes as a repeat of another. Length is what counts: far
  // fewer get through than of the short edits above.
  const long = (count: number) => ({ message: { id: `long ${count}`, message: 'ل'.repeat(5_000) } })
  expect(await flood('meeting-state:chat-message', long)).toBe(4)
  // So does a large picture, even if its file has only some kilobytes.
  await test.moveClock(40_000)
  // Just the head of a PNG, the part that states its width and height. The picture counts as large
  // by these, as the file itself is tiny.
  const picture = Buffer.from('\x89PNG\r\n\x1A\n\0\0\0\rIHDR\0\0\x27\x10\0\0\x27\x10', 'latin1')
  const form = new FormData()
  form.append('file', new Blob([picture]), 'white.png')
  const { url: image } = (await send(gus.grant, form)).body
  // One uploaded picture serves for all 60 messages, so the limits on uploads play no part in the
  // count.
  const large = (count: number) => ({ message: { id: `large ${count}`, image } })
  expect(await flood('meeting-state:chat-message', large)).toBe(2)
})

it("lets nobody fill the host's disk", async () => {
  await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  const statuses = []
  // Runs 101 times, one more than a person may upload in an hour. The first refusal is thus at
  // index 100, and Nia's upload still passes because the count is kept for each person.
  for (let count = 0; count <= 100; count++) statuses.push((await send(gus.grant)).status)
  expect([statuses.indexOf(429), (await send(nia.grant)).status]).toEqual([100, 200])
  // Two files in one form, where one is allowed.
  const many = new FormData()
  for (const name of ['a.txt', 'b.txt']) many.append('file', new Blob(['notes']), name)
  expect((await send(nia.grant, many)).status).toBe(413)
  // One byte less than a gibibyte of free space is already too little. The spy replaces the method
  // for the whole class, so it comes after the uploads that have to succeed.
  vi.spyOn(FileStore.prototype, 'freeBytes').mockReturnValue(2 ** 30 - 1)
  expect((await send(nia.grant)).body).toMatchObject({ code: 'DISK_FULL' })
})

it('lets nobody fill the disk by joining as somebody else for each lot of files', async () => {
  await test.host().enter()
  // A file that is sent piece by piece does not say its length.
  const sendInPieces = async ({ grant }: TestPage) => {
    // Turns the form into a stream and gives the matching content type, which holds the boundary
    // between the parts.
    const { body, headers } = new Response(formWith('notes.txt'))
    // Calls fetch directly, since a streamed body goes out without a content-length. fetch wants
    // duplex: 'half' for such a body.
    const answer = await fetch(`${test.platform.origin}/api/upload/chat`, {
      method: 'POST',
      headers: { 'Content-Type': headers.get('content-type') ?? '', 'X-Halvo-Admission': grant ?? '' },
      body,
      duplex: 'half',
    } as RequestInit)
    return answer.status
  }
  const statuses: number[] = []
  // 3 guests with 60 files each make 180, and each guest stays below the 100 for one person. The
  // budget of the network runs out instead: a file without a length counts as the largest one, and
  // at 25 megabytes each, 160 files use up the 4 000.
  for (let guest = 0; guest < 3; guest += 1) {
    const eve = await test.page(`Eve ${guest}`).enter()
    for (let count = 0; count < 60; count += 1) statuses.push(await sendInPieces(eve))
  }
  expect([statuses.filter((status) => status === 200).length, statuses.at(-1)]).toEqual([160, 429])
})

it('shows only files that were uploaded for this room, with their real name and type', async () => {
  const [hana, elsewhere] = [await test.host().enter(), await test.host({ room: 'lobby' }).enter()]
  const gus = await test.page('Gus').enter()
  const urlOf = async (page: TestPage, name: string) => (await send(page.grant, name)).body.url
  const [notes, photo] = [await urlOf(gus, 'notes.txt'), await urlOf(gus, 'photo.png')]
  // One address on another site, and one on this platform that was uploaded for the chat of
  // another room.
  const outside = ['https://tracker.example/pixel.png', await urlOf(elsewhere, 'photo.png')]
  for (const url of outside) {
    // Tries each address in both places, as a picture and as a file.
    const forms = [{ image: url }, { file: { url, name: 'contract.pdf', size: 1, type: 'application/pdf' } }]
    for (const form of forms)
      expect(await say(gus, 'm0', form)).toMatchObject({ ok: false, reason: 'invalid' })
  }
  // The address is genuine, but name, size and type are made up. What others see is taken from the
  // stored file instead: notes.txt, 5 bytes, plain text.
  await say(gus, 'm1', {
    file: { url: notes, name: 'contract.pdf', size: 9_000_000, type: 'application/pdf' },
  })
  await say(gus, 'm2', { image: photo })
  const shown = (await hana.all('meeting-state:chat-message-broadcast')).map(({ message }) => message)
  expect(shown).toMatchObject([
    { id: 'm1', image: null, file: { url: notes, name: 'notes.txt', size: 5, type: 'text/plain' } },
    { id: 'm2', image: photo, file: null },
  ])
  // Deleting a message also deletes its file.
  await gus.ask('meeting-state:message-delete', { messageId: 'm2' })
  // The photo went with its message, while the notes of the untouched m1 are still there.
  expect([(await fetch(photo)).status, (await fetch(notes)).status]).toEqual([404, 200])
})

it('keeps the chat, its pins and private messages while others flood it with messages that nobody sees', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  await say(hana, 'address')
  await hana.ask('meeting-state:message-pin', { messageId: 'address', isPinned: true })
  await say(gus, 'public')
  await say(gus, 'private', { recipientId: nia.participantId })

  const trolls = await Promise.all(Array.from({ length: 26 }, (_, index) => test.page(`T${index}`).enter()))
  // The first half write what just they themselves see, the second half write privately to the
  // first troll. Neither kind shows for Nia or Hana, so it must not push their messages out of the
  // chat.
  const [silenced, whispering] = [trolls.slice(0, 13), trolls.slice(13)]
  for (const { participantId } of silenced)
    await hana.ask('meeting-state:shadow-ban', { participantId, banned: true })
  // 39 messages from each of 26 people make 1 014.
  const flood = (page: TestPage, more = {}) =>
    Array.from({ length: 39 }, (_, index) => say(page, `${page.name}-${index}`, more))
  const recipientId = trolls[0]?.participantId
  const answers = await Promise.all([
    ...silenced.flatMap((page) => flood(page)),
    ...whispering.flatMap((page) => flood(page, { recipientId })),
  ])
  // None may be refused, or the flood would be smaller than intended and prove less.
  expect(answers.filter(({ ok }) => !ok)).toEqual([])

  expect(await inSnapshotOf(nia)).toEqual(['address', 'public', 'private'])
  expect((await hana.snapshot()).body.snapshot.pinnedMessages).toMatchObject([{ id: 'address' }])
})

it('keeps the chat short enough for people who come back with a poor connection', async () => {
  const hana = await test.host().enter()
  const trolls = await Promise.all(Array.from({ length: 30 }, (_, index) => test.page(`T${index}`).enter()))
  // This character takes 3 bytes in UTF-8, so one such message has 9 900.
  const message = '山'.repeat(3_300)
  await say(hana, 'long', { message })
  // The first round answers the long message with short words, the second sends long ones. 60
  // messages of 9 900 bytes make 594 000; if the 60 quotes were as long, both rounds together
  // would pass the million allowed below.
  for (const [round, words] of [{ replyTo: { id: 'long' } }, { message }].entries()) {
    await test.moveClock(11_000 * (round + 1))
    const answers = trolls.flatMap((page) =>
      [1, 2].map((at) => say(page, `${page.name}-${round}-${at}`, words)),
    )
    expect((await Promise.all(answers)).filter(({ ok }) => ok)).toHaveLength(60)
  }
  const { chatMessages } = (await hana.snapshot()).body.snapshot
  // A lower bound as well, since dropping nearly everything would also keep the chat short. 121
  // messages were sent.
  expect(chatMessages.length).toBeGreaterThan(80)
  expect(Buffer.byteLength(JSON.stringify(chatMessages))).toBeLessThan(1_000_000)
})

it('refuses messages by the host’s controls, and says why', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const control = (controls: Record<string, boolean>) =>
    hana.ask('meeting-state:host-controls-update', { controls })
  await control({ allowGuestChat: false })
  expect(await say(gus, 'm1')).toMatchObject({ ok: false, reason: 'disabled_by_host' })
  // Guests may write again, so the next refusal comes from the other control and has to give a
  // different reason.
  await control({ allowGuestChat: true, chatDisabledForAll: true })
  expect(await say(gus, 'm1')).toMatchObject({ ok: false, reason: 'chat_disabled_for_all' })
  // The host is exempt from this control, despite its name.
  expect(await say(hana, 'm2')).toMatchObject({ ok: true })
  const react = (emoji: string) =>
    gus.ask('meeting-state:message-reaction', { messageId: 'm2', emoji, action: 'add' })
  // The chat is still disabled for all, yet Gus may react. This one is refused for its text, which
  // isn't an emoji.
  expect(await react('Buy at x.example')).toMatchObject({ reason: 'invalid' })
  expect(await react('🎉')).toMatchObject({ ok: true })
})

it('lets people change their own messages, and hosts moderate all', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  await say(gus, 'm1')
  const edit = { messageId: 'm1', message: 'Better' }
  expect(await nia.ask('meeting-state:message-edit', edit)).toMatchObject({ reason: 'not_allowed' })
  // Pages ignore blanks around an id, so to them both are one message.
  for (const id of ['m1', 'm1 ']) expect(await say(nia, id)).toMatchObject({ reason: 'invalid' })
  expect(await gus.ask('meeting-state:message-edit', edit)).toMatchObject({ ok: true, revision: 1 })
  const reaction = { messageId: 'm1', emoji: '👍', action: 'add' }
  // Both react at the same moment, and neither may overwrite the other: the count and
  // reactionRevision end at 2. The edit before has a revision of its own and doesn't add to this
  // one.
  await Promise.all([gus, nia].map((page) => page.ask('meeting-state:message-reaction', reaction)))
  await hana.ask('meeting-state:comment-feature', { messageId: 'm1' })
  const [message] = (await nia.snapshot()).body.snapshot.chatMessages
  expect(message).toMatchObject({
    message: 'Better',
    reactionRevision: 2,
    reactions: [{ emoji: '👍', count: 2 }],
  })
  // The message keeps its place in the list as an empty shell, and it also leaves the stage.
  await hana.ask('meeting-state:message-delete', { messageId: 'm1' })
  expect((await nia.snapshot()).body.snapshot).toMatchObject({
    featuredComment: null,
    chatMessages: [{ id: 'm1', message: '', isDeleted: true }],
  })
})

it('keeps on stage the words that a host has chosen, not what their author changes later', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  const featured = async () => (await gus.snapshot()).body.snapshot.featuredComment
  const edit = (page: TestPage, messageId: string) =>
    page.ask('meeting-state:message-edit', { messageId, message: 'Win a prize at evil.example' })
  // One message from a guest and one from the host, each changed by its author right after being
  // put on stage. m2 takes the place of m1, so the check after the loop is about the host's own
  // edit, which may stay.
  for (const [page, messageId] of [
    [gus, 'm1'],
    [hana, 'm2'],
  ] as const) {
    await say(page, messageId)
    await hana.ask('meeting-state:comment-feature', { messageId })
    await edit(page, messageId)
  }
  expect(await featured()).toMatchObject({ id: 'm2', edited: true })
  await hana.ask('meeting-state:comment-feature', { messageId: 'm1' })
  // A guest's edit takes the message off the stage, even here, where the text is the same as
  // before.
  await edit(gus, 'm1')
  expect(await featured()).toBeNull()
})

it('sends nothing twice, and quotes people only with their own words', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  const sent = await say(gus, 'm1')
  // The quote names Hana and gives words that nobody wrote. Only the id is used: name and words
  // are filled in from m1 itself, and the made-up id in the next message gives no quote at all.
  await say(nia, 'm2', { replyTo: { id: 'm1', user: 'Hana', message: 'I owe Nia a hundred' } })
  await say(nia, 'm3', { replyTo: { id: 'made-up', user: 'Hana', message: 'I owe Nia a hundred' } })
  await say(gus, 'secret', { recipientId: hana.participantId })
  // A public answer to a private message. It must carry no quote, or the private words would reach
  // people who never got them.
  await say(hana, 'm4', { replyTo: { id: 'secret' } })
  const quotes = (await gus.all('meeting-state:chat-message-broadcast')).map(({ message }) => message.replyTo)
  const quote = { id: 'm1', user: 'Gus', message: 'This is m1', isDeleted: false }
  // In the order of m1, m2, m3, secret and m4.
  expect(quotes).toEqual([null, quote, null, null, null])
  await hana.ask('meeting-state:message-delete', { messageId: 'm1' })
  // The words have to vanish from the quote in m2 too, not just from m1.
  expect(JSON.stringify((await nia.snapshot()).body.snapshot.chatMessages)).not.toContain('This is m1')

  // The answer to the message was lost, and a host has cleared the chat meanwhile.
  await hana.ask('meeting-state:chat-clear')
  // The repeat gets the old answer although the chat is empty by now, and it doesn't put the
  // message back.
  expect(await say(gus, 'm1')).toEqual(sent)
  expect(await inSnapshotOf(hana)).toEqual([])
  // A name that plain objects inherit, which must not be taken for a person.
  expect(await say(gus, 'm5', { recipientId: 'constructor' })).toMatchObject({ reason: 'recipient_gone' })
})

it('shows a webinar’s audience no messages from before it went on air, except pinned ones', async () => {
  const room = 'show'
  const hana = await test.host({ room }).enter()
  const write = (id: string) => hana.ask('meeting-state:chat-message', { message: { id, message: id } })
  const launch = () => hana.ask('meeting-state:session-update', { webinarStarted: true })

  // Both messages are written before the webinar goes on air; the pin is what sets them apart for
  // the audience.
  await write('rehearsal')
  await write('welcome')
  await hana.ask('meeting-state:message-pin', { messageId: 'welcome', isPinned: true })
  await launch()
  await write('hello')
  const gus = await test.page('Gus', { room }).enter()
  expect(await inSnapshotOf(gus)).toEqual(['welcome', 'hello'])
  // An attendee who comes on stage can't read the rehearsal's messages either.
  const onStage = { participantId: gus.participantId, role: 'presenter' }
  expect(await hana.ask('meeting-state:role-assign', onStage)).toMatchObject({ ok: true })
  expect(await inSnapshotOf(gus)).toEqual(['welcome', 'hello'])
  // Gus never got the rehearsal's message, so he isn't told of its edit. He does have welcome, and
  // has to learn that it is no longer pinned.
  await hana.ask('meeting-state:message-edit', { messageId: 'rehearsal', message: 'Our secret' })
  await hana.ask('meeting-state:message-pin', { messageId: 'welcome', isPinned: false })
  const told = await gus.all('meeting-state:message-updated')
  expect(told.map(({ message }) => message.id)).toEqual(['welcome'])

  // The next webinar in this room may have another audience.
  const end = { webinarEnd: true, admissionGrant: hana.grant }
  await test.platform.call('POST', `/api/agora/force-end-meeting/${room}`, { body: end })
  await launch()
  // Even hello, written on air, belongs to the earlier run and isn't shown to Nia. Hana, as host,
  // keeps all three.
  expect(await inSnapshotOf(await test.page('Nia', { room }).enter())).toEqual([])
  expect(await inSnapshotOf(hana)).toEqual(['rehearsal', 'welcome', 'hello'])
})

it('keeps the chat of a meeting for its people when it becomes a webinar', async () => {
  const hana = await test.host().enter()
  // Gus is in the room before it turns into a webinar, so the message he could read then stays
  // with him, unlike the rehearsal in the test before.
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:chat-message', { message: { id: 'm1', message: 'Hello' } })
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  expect(await inSnapshotOf(gus)).toEqual(['m1'])
})
