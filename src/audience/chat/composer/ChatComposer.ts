import { describeFailure } from '@/components/actions/useAction'
import { translate } from '@/lib/language/translate'
import { createLiveRecord, createSignal, type Live } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import type { ChatComposerState } from '@/realtime/room/ChatComposerProvider'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import { readAttachmentCopy, refusalOfFile } from '../attachments/attachmentFiles'
import { uploadChatAttachment } from '../attachments/uploadChatAttachment'
import type { Mentioned } from '../mentions/mentions'
import { EVERYONE, privateChannel, type ChatMessage } from '../messages/chatMessage'
import type { Chat } from '../store/Chat'
import { mainChannel } from '../store/chatPeople'
import { buildChatMessage, reasonNotToSend } from './buildChatMessage'
import { EMPTY_DRAFT, hasContent, joinDrafts, refusalToMove, withoutSent, type ChatDraft } from './chatDraft'

export type ComposerState = ChatComposerState<ChatDraft>

/** A later failure in a conversation replaces the notice of the one before. */
const toastIdOf = (channel: string) => `chat-error:${channel}`

/** The conversation on screen and a draft for each conversation. No failure takes anything out of a draft. */
export class ChatComposer implements Live<ComposerState> {
  readonly #chat: Chat
  readonly #state = createLiveRecord<ComposerState>({ channel: EVERYONE, drafts: {} })
  /** The copies that are still being read, by the file that was picked. */
  readonly #copies = new WeakMap<File, Promise<File>>()
  #sendCount = 0

  readonly get = this.#state.get
  readonly subscribe = this.#state.subscribe
  /** The person wants to write now: the field takes the focus. */
  readonly focusWanted = createSignal()

  constructor(chat: Chat) {
    this.#chat = chat
  }

  draftOf(channel = this.get().channel): ChatDraft {
    return this.get().drafts[channel] ?? EMPTY_DRAFT
  }

  change(changes: Partial<ChatDraft>, channel = this.get().channel): void {
    this.#state.patch({
      drafts: { ...this.get().drafts, [channel]: { ...this.draftOf(channel), ...changes } },
    })
  }

  /** Takes over the drafts of an earlier stay in the room, unless this one has its own. */
  restore({ channel, drafts }: ComposerState): void {
    if (Object.keys(this.get().drafts).length > 0) return
    for (const [key, draft] of Object.entries(drafts)) this.change({ ...draft, isUploading: false }, key)
    this.show(channel)
  }

  show(channel: string): void {
    this.#state.patch({ channel })
  }

  openPrivate({ id, name }: Mentioned): void {
    const channel = mainChannel(this.#chat.people.get(), privateChannel(id))
    this.change({ recipientName: name }, channel)
    this.show(channel)
    this.focusWanted.emit()
  }

  /** Opens a private conversation and takes the draft on screen along; `text` is its text without the typed name. */
  startPrivateChatFromMention(person: Mentioned, text: string): void {
    const from = this.get().channel
    const to = mainChannel(this.#chat.people.get(), privateChannel(person.id))
    const refusal = refusalToMove(this.draftOf(from), this.draftOf(to), { isPrivate: from !== EVERYONE })
    if (refusal) return void toast.info(translate(refusal))
    const moved = { ...this.draftOf(from), text }
    this.change({ ...EMPTY_DRAFT, recipientName: moved.recipientName }, from)
    this.change(joinDrafts(this.draftOf(to), moved), to)
    this.openPrivate(person)
  }

  replyTo({ id }: ChatMessage): void {
    this.change({ replyingTo: id })
    this.focusWanted.emit()
  }

  /**
   * Puts the text of a refused message back into its draft, unless something new was typed there.
   * The message's card also keeps the text.
   */
  takeBack(channel: string, { message, mentions = [] }: ChatMessage): void {
    if (!this.draftOf(channel).text) this.change({ text: message, mentions }, channel)
  }

  /** A picked file can be moved or locked before it is sent, so a copy in memory takes its place. */
  async attachChatFile(file: File | undefined): Promise<void> {
    if (!file || this.draftOf().isUploading) return
    const refusal = refusalOfFile(file)
    if (refusal) return void toast.error(refusal, { id: toastIdOf(this.get().channel) })
    this.change({ attachmentFile: file })
    const reading = readAttachmentCopy(file)
    this.#copies.set(file, reading)
    const outcome = await reading.catch((failure: unknown) => describeFailure(translate, failure))
    this.#copies.delete(file)
    const holder = Object.keys(this.get().drafts).find(
      (channel) => this.draftOf(channel).attachmentFile === file,
    )
    if (!holder) return
    this.change({ attachmentFile: typeof outcome === 'string' ? null : outcome }, holder)
    if (typeof outcome === 'string') toast.error(outcome, { id: toastIdOf(holder) })
  }

  /** Sends the draft on screen. One without a file is in the list before this returns. */
  async sendChatMessage(): Promise<void> {
    const { channel } = this.get()
    const draft = this.draftOf(channel)
    if (!this.#chat.viewer.get().isPresent || draft.isUploading || !hasContent(draft)) return
    const reason = reasonNotToSend(this.#chat, channel, draft)
    if (reason) return void toast.info(reason)
    // The next patient of a doctor may come during a long upload. By this time, the room knows that
    // the file is for the one before.
    const timestamp = Math.round(getServerNow())
    this.change({ isUploading: true }, channel)
    try {
      const attachment = draft.attachmentFile ? await this.#upload(draft.attachmentFile) : {}
      const built = buildChatMessage(this.#chat, channel, draft, ++this.#sendCount)
      const message = { ...built, ...attachment, timestamp }
      this.change(withoutSent(this.draftOf(channel), draft), channel)
      this.#chat.room.get().emitChatMessage(message)
      if (this.get().channel === channel) this.show(message.channel)
      toast.dismiss(toastIdOf(channel))
      this.#chat.activity.emit('message-sent')
    } catch (failure) {
      logger.error('Failed to upload attachment:', failure)
      const words = describeFailure(
        translate,
        failure,
        translate('Failed to upload attachment. Please try again.'),
      )
      toast.error(words, { id: toastIdOf(channel) })
    } finally {
      this.change({ isUploading: false }, channel)
    }
  }

  async #upload(file: File) {
    const { meetingId } = this.#chat.room.get()
    if (!meetingId) throw new Error(translate('Chat is still connecting. Please try again.'))
    const copy = await (this.#copies.get(file) ?? file)
    return uploadChatAttachment(copy, { meetingId, participantId: this.#chat.viewer.get().id })
  }
}
