/*
 * Exercises the chat as a whole: drafts, private conversations, unread counts, reactions, notices
 * and links. Most tests build a real Chat on a live room record whose emit functions are replaced:
 * a sent message lands in the history at once, and reaction callbacks are kept for the test to
 * answer. The message body is mocked to record what gets drawn, the upload is mocked, and each
 * confirmation is answered with yes.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { createLiveRecord } from '@/lib/live/Live'
import { collectToasts } from '@/lib/testing/collectToasts'
import { DISCONNECTED } from '@/realtime/room/client/MeetingStateValue'
import { EMPTY_SNAPSHOT, type RoomSnapshot } from '@/realtime/room/client/state/RoomState'
import { upsertChatMessage } from '@/realtime/room/records/chat/chatMessages'
import { linkifyText } from '@/stage/overlays/linkifyText'
import { downloadChatAttachment } from './attachments/downloadChatAttachment'
import { uploadChatAttachment } from './attachments/uploadChatAttachment'
import { parseChatCommand } from './commands/chatCommands'
import { findMentions } from './mentions/mentions'
import type { ChatMessage } from './messages/chatMessage'
import { DeleteChatMessageButton } from './messages/DeleteChatMessageButton'
import { noticeKindOf, showChatDesktopNotice } from './notices/chatNotices'
import { createChatNotificationPreferences } from './notices/chatNotificationSettings'
import { ChatPanel } from './panel/ChatPanel'
import { Chat } from './store/Chat'
import type { ChatRoom, ChatViewer } from './store/ChatSources'
import { followMessages } from './store/followMessages'

/**
 * Mock factories are lifted above the imports, so the list they write to has to be hoisted as
 * well.
 */
const drawn = vi.hoisted((): unknown[] => [])
vi.mock('./messages/MessageBody', () => ({
  MessageBody: ({ message }: { message: ChatMessage }) => void drawn.push(message.id),
  ReplyQuote: () => null,
}))
vi.mock('./attachments/uploadChatAttachment')
vi.mock('@/lib/dialogs/confirmDialog', () => ({ confirmDialog: () => Promise.resolve(true) }))

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

/**
 * The number gives both the id and the server time, so said(2) is later than said(1).
 */
const said = (id: number, more: Partial<ChatMessage> = {}): ChatMessage => ({
  id: `m${id}`,
  serverTs: id,
  userId: 'ann',
  user: 'Ann',
  channel: 'Everyone',
  message: 'Hello',
  ...more,
})

/**
 * Starts a chat for the viewer "me", named Gus, with Ann as the one participant. Tests steer it by
 * patching room or viewer, by receive for incoming messages and by answers for reactions.
 */
function startChat(chatHistory: ChatMessage[] = []) {
  const participants = { 1000002: { participantId: 'ann', name: 'Ann', accountUserId: 'a' } }
  const answers: NonNullable<Parameters<ChatRoom['emitMessageReaction']>[4]>[] = []
  // Goes through the real upsert, so a message with a known id replaces the earlier one instead of
  // being added.
  const receive = (message: ChatMessage) =>
    room.patch({ chatHistory: upsertChatMessage(room.get().chatHistory, message) })
  const room = createLiveRecord<ChatRoom>({
    ...DISCONNECTED.get(),
    meetingId: 'demo',
    isSnapshotLoaded: true,
    snapshot: { ...EMPTY_SNAPSHOT, participants } as unknown as RoomSnapshot,
    chatHistory,
    emitChatMessage: (message) => receive(message as ChatMessage),
    // The fifth argument of the call is the callback for the room's answer; a test calls it when
    // the answer should arrive.
    emitMessageReaction: (...call) => void answers.push(call[4]!),
  })
  const viewer = createLiveRecord<ChatViewer>({
    id: 'me',
    uid: '1000001',
    name: 'Gus',
    avatar: null,
    accountUserId: null,
    commandsOxa: false,
    moderates: false,
    isPresent: true,
    block: null,
  })
  const chat = new Chat({ room, viewer, media: createLiveRecord({ participants: [] }) })
  return { chat, composer: chat.composer, room, viewer, receive, answers }
}

it('draws no message for a key press, and one for a new message', () => {
  // A long history makes needless redraws show up: one careless update would push 500 ids.
  const { chat, receive } = startChat(Array.from({ length: 500 }, (_, index) => said(index + 1)))
  render(<ChatPanel chat={chat} preferences={createChatNotificationPreferences(null)} />)
  // Forgets the first render, so only what later changes draw is counted.
  drawn.length = 0
  fireEvent.change(screen.getByLabelText('Message'), { target: { value: 'Hi @A' } })
  expect(drawn).toEqual([])
  // The sender is not among the participants, which must not make the older messages draw again.
  act(() => receive(said(501, { userId: 'newcomer', user: 'Nia' })))
  expect(drawn).toEqual(['m501'])
})

it('offers the assistant to those who may ask her, before people whose names begin like hers', () => {
  const { chat, composer, room, viewer } = startChat()
  const participants = { 1000003: { participantId: 'oxana', name: 'Oxana' } }
  room.patch({ snapshot: { ...EMPTY_SNAPSHOT, participants } as unknown as RoomSnapshot })
  render(<ChatPanel chat={chat} preferences={createChatNotificationPreferences(null)} />)
  const field = screen.getByLabelText('Message')
  const offered = () => screen.getAllByRole('option').map(({ textContent }) => textContent)
  // The viewer may not ask the assistant yet, so the same text offers only the participant.
  fireEvent.change(field, { target: { value: '@Oxa' } })
  expect(offered()).toEqual([expect.stringContaining('Oxana')])
  act(() => viewer.patch({ commandsOxa: true }))
  expect(offered()).toEqual([expect.stringContaining('AI teammate'), expect.stringContaining('Oxana')])
  // Enter takes the first option, which is now the assistant; the draft gets her name with a space
  // after it and a mention with her id.
  fireEvent.keyDown(field, { key: 'Enter' })
  expect(composer.draftOf()).toMatchObject({ text: '@Oxa ', mentions: [{ id: 'oxa' }] })
})

describe('a draft', () => {
  const FILE = { file: { url: '/files/a.txt', name: 'a.txt', size: 1, type: 'text/plain' } }

  // Each row gives the block that arrives during the upload, the text left in the draft and the
  // number of messages sent. Unblocked, "Look" goes out and " and more" stays; blocked, nothing
  // goes out and text and file both remain.
  it.each([
    ['keeps what was typed during its upload', null, ' and more', 1],
    [
      'stays whole when the chat is closed during its upload',
      'Chat is disabled by the host.',
      'Look and more',
      0,
    ],
  ])('%s', async (_, block, rest, sentCount) => {
    const { chat, composer, viewer } = startChat()
    vi.mocked(uploadChatAttachment).mockResolvedValue(FILE)
    composer.change({ text: 'Look', attachmentFile: new File(['a'], 'a.txt') })
    // Sending twice at once stands for a double press; one message at most may come of it.
    const sending = Promise.all([composer.sendChatMessage(), composer.sendChatMessage()])
    // Runs before the mocked upload is awaited, so this text and the block below arrive while the
    // sending is under way.
    composer.change({ text: 'Look and more' })
    viewer.patch({ block })
    await sending
    expect(chat.messages.get()).toHaveLength(sentCount)
    expect(composer.draftOf()).toMatchObject({ text: rest, isUploading: false })
    expect(composer.draftOf().attachmentFile === null).toBe(sentCount === 1)
  })

  it('tells the room when it was sent, not when its file had arrived: the next patient may be there by then', async () => {
    const { chat, composer } = startChat()
    vi.spyOn(Date, 'now').mockReturnValue(1_000)
    // The clock jumps from 1,000 to 60,000 during the upload, so a timestamp taken afterwards
    // would show.
    vi.mocked(uploadChatAttachment).mockImplementation(async () => {
      vi.spyOn(Date, 'now').mockReturnValue(60_000)
      return FILE
    })
    composer.change({ attachmentFile: new File(['a'], 'findings.txt') })
    await composer.sendChatMessage()
    expect(chat.messages.get()).toMatchObject([{ timestamp: 1_000 }])
  })

  it('takes no file that is too large', async () => {
    const toasts = collectToasts()
    const { composer } = startChat()
    // Name and size are all that the refusal looks at, so a plain object can stand for a file of
    // 26 MB, one above the limit.
    await composer.attachChatFile({ name: 'a.pdf', size: 26 * 1024 * 1024 } as File)
    expect(toasts.titles()).toEqual(['Chat attachments must be 25MB or smaller.'])
    expect(composer.draftOf().attachmentFile).toBeNull()
  })

  it('gets the words of a refused message back', async () => {
    const { chat, composer, receive } = startChat()
    // This subscription is what notices the failed delivery and gives the text back to the
    // composer.
    followMessages(chat, () => {}, new AbortController().signal)
    composer.change({ text: 'Hello' })
    await composer.sendChatMessage()
    expect(composer.draftOf().text).toBe('')
    // The room returns the same message marked as failed. Its unchanged id makes the upsert
    // replace the pending copy.
    receive({ ...chat.messages.get()[0]!, _pending: false, _delivery: 'failed' })
    expect(composer.draftOf().text).toBe('Hello')
  })

  it('does not take a private reply along to somebody else', () => {
    const { composer } = startChat()
    composer.openPrivate({ id: 'ann', name: 'Ann' })
    composer.change({ text: '@b', replyingTo: 'm1' })
    // The draft replies to a message in Ann's conversation, so the switch to Bo is refused and the
    // channel stays.
    composer.startPrivateChatFromMention({ id: 'bo', name: 'Bo' }, '')
    expect(composer.get().channel).toBe('dm:ann')
  })
})

// Both ids belong to the account "a", which is what ties them together; only "ann" is in the
// participant list.
it('knows one person under two ids: one conversation, one count, and messages to the main id', async () => {
  const toMe = { recipientId: 'me', channel: 'dm:me', accountUserId: 'a' }
  const { chat, composer, receive } = startChat([said(1, { ...toMe, userId: 'ann-before' }), said(2, toMe)])
  // One message came from each id, yet both count under dm:ann and no second conversation is
  // listed.
  expect([...chat.unread.get()]).toEqual([
    ['Everyone', 0],
    ['dm:ann', 2],
  ])
  chat.markRead('dm:ann')
  receive(said(3, toMe))
  expect(chat.unread.get().get('dm:ann')).toBe(1)
  // Opening the conversation by the older id leads to the main one, for the channel as well as for
  // the recipient.
  composer.show('dm:ann-before')
  composer.change({ text: 'Hi' })
  await composer.sendChatMessage()
  expect([chat.messages.get().at(-1)?.recipientId, composer.get().channel]).toEqual(['ann', 'dm:ann'])
})

// Each answer carries a reaction revision, which tells how the viewer's own changes and the room's
// copies follow each other.
it('keeps what others add between the viewer’s reactions, and takes a refused one back', () => {
  const { chat, receive, answers } = startChat([said(1)])
  const shown = () => chat.findMessage('m1')?.reactions?.map(({ emoji, users }) => emoji + users.join())
  chat.reactions.toggle('m1', '👍')
  answers[0]?.({ ok: true, reactionRevision: 1 })
  expect(shown()).toEqual(['👍me'])
  // A newer copy from the room brings Ann's 👍. The next toggle has to build on this list and not
  // on the one from the first answer.
  receive(said(1, { reactionRevision: 2, reactions: [{ emoji: '👍', count: 2, users: ['me', 'ann'] }] }))
  chat.reactions.toggle('m1', '🎉')
  answers[1]?.({ ok: true, reactionRevision: 3 })
  chat.reactions.toggle('m1', '🔥')
  expect(shown()).toEqual(['👍me,ann', '🎉me', '🔥me'])
  // No answer counts as a refusal: only 🔥 goes, while the confirmed 🎉 and Ann's 👍 stay.
  answers[2]?.(undefined)
  expect(shown()).toEqual(['👍me,ann', '🎉me'])
})

// The kinds stand in the order of the messages below. With newMessages off, a mention still gets
// through but a private message does not, unless privateOnly is on, as the last row shows.
it.each([
  [{}, ['message', 'mention', 'dm', null]],
  [{ privateOnly: true }, [null, 'mention', 'dm', null]],
  [{ newMessages: false }, [null, 'mention', null, null]],
  [{ newMessages: false, mentions: false, privateOnly: true }, [null, null, 'dm', null]],
])(
  'with the settings %j, a public, a mentioning, a private and an own message are told as %j',
  (chosen, kinds) => {
    const settings = { ...createChatNotificationPreferences(null).get(), ...chosen }
    const people = startChat().chat.people.get()
    // The last message mentions the viewer by name but is the viewer's own, so it stays silent
    // under all of these settings.
    const messages = [{}, { message: '@Gus look' }, { channel: 'me' }, { userId: 'me', message: '@Gus' }]
    expect(messages.map((more) => noticeKindOf(said(1, more), people, settings))).toEqual(kinds)
  },
)

it('shows no private words in a desktop notice, which a shared screen would show to everybody', () => {
  const notices: unknown[] = []
  // Permission is already granted here, and the constructor records title and body instead of
  // showing anything.
  class FakeNotification extends EventTarget {
    static readonly permission = 'granted'
    constructor(title: string, { body }: NotificationOptions) {
      super()
      notices.push([title, body])
    }
  }
  vi.stubGlobal('Notification', FakeNotification)
  onTestFinished(() => void vi.unstubAllGlobals())
  // Makes the page look hidden, as when the person is in another tab.
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  showChatDesktopNotice(said(1), 'message', () => {})
  showChatDesktopNotice(said(2, { channel: 'dm:ann', recipientId: 'me' }), 'dm', () => {})
  // The public message keeps its words; the private one tells who wrote and has an empty body.
  expect(notices).toEqual([
    ['Ann in Everyone', 'Hello'],
    ['Ann messaged you privately', ''],
  ])
})

it('says so when a deletion throws', async () => {
  const toasts = collectToasts()
  // The confirmation is mocked to say yes, so the click goes straight to the rejected deletion.
  render(<DeleteChatMessageButton message={said(1)} onDelete={() => Promise.reject(new Error('cut'))} />)
  fireEvent.click(screen.getByRole('button'))
  await vi.waitFor(() =>
    expect(toasts.titles()).toEqual(['Couldn’t confirm the deletion. Please try again.']),
  )
})

it('opens no address of a message that is not a web address', async () => {
  // Opening a window is the fallback for a failed download, so the check on the address has to
  // come before it.
  const open = vi.spyOn(window, 'open')
  await downloadChatAttachment('javascript:alert(1)')
  expect(open).not.toHaveBeenCalled()
})

it.each([
  ['hi @ann lee!', ['Ann Lee']],
  ['@Ann and @Annette', ['Ann']],
  ['mail@ann', []],
])('finds the mentions of "%s"', (text, names) => {
  expect(
    findMentions(text, [
      { id: '1', name: 'Ann' },
      { id: '2', name: 'Ann Lee' },
    ]).map(({ name }) => name),
  ).toEqual(names)
})

// Space before the mark, capitals and words after the command do not matter. A space right after
// the mark, or a second mark at the end, makes it ordinary text.
it.each([
  [' !Celebrate now', 'confetti'],
  ['!rly', 'price_tracker'],
  ['! confetti', undefined],
  ['!confetti!', undefined],
])('reads "%s" as the command %s', (text, value) => expect(parseChatCommand(text)?.value).toBe(value))

// A closing full stop and the outer bracket stay outside the link, but a bracket pair within the
// address belongs to it. An address without a scheme gets https, and one that cannot be parsed
// stays text.
it.each([
  ['See https://a.example/b.', 'https://a.example/b'],
  ['(www.a.example/x_(y))', 'https://www.a.example/x_(y)'],
  ['javascript:alert(1) http://[', undefined],
  // Read from the right, it would be a page of the bank.
  ['\u202ehttps://a.example/\u202emoc.knab//:sptth', 'https://a.example/'],
])('links "%s" to %s', (text, href) => {
  const { container } = render(<p>{linkifyText(text)}</p>)
  // The text must come out unchanged, direction marks included; only the link's target is allowed
  // to differ from what was typed.
  expect([container.textContent, container.querySelector('a')?.href]).toEqual([text, href])
})
