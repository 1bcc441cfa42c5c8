/*
 * Draws the part of the chat where the viewer writes: a note on who reads it, the quoted message,
 * the chosen file, and the row with the field and its buttons. The draft lives in the chat's
 * composer, not here: typing goes to composer.change, and the changed record comes back through
 * useLive and draws the bar again. The send button and Enter in the field both end in
 * composer.sendChatMessage. The composer can also ask for the focus through its focusWanted
 * signal.
 */
import { ArrowUp, Info, Lock, X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { OXA_PARTICIPANT_ID } from '@protocol/oxa/live'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { hasCoarsePointer } from '@/lib/look/mediaQueries'
import { MentionField } from '../mentions/MentionField'
import { CardAction } from '../messages/CardAction'
import { EVERYONE, partnerOf } from '../messages/chatMessage'
import { ReplyQuote } from '../messages/MessageBody'
import { useChat } from '../panel/useChat'
import { hasPartnerLeft } from '../store/chatPeople'
import { canActInChat } from '../store/ChatSources'
import { labelOf } from './buildChatMessage'
import { hasContent } from './chatDraft'
import { AttachButton, DraftAttachment, EmojiButton } from './ComposerTools'

/** Who will read what is written here, or why nobody will. */
function ComposerNote({ channel, name }: { channel: string; name: string }) {
  const t = useTranslation()
  const chat = useChat()
  const block = useLive(chat.viewer, (viewer) => viewer.block)
  const hasLeft = useLive(chat.people, (people) => hasPartnerLeft(people, channel))
  // A block on the viewer goes before the partner's absence, so one reason is shown at a time.
  // With neither, the value is falsy and the note names the readers instead.
  const obstacle = block ? t(block) : hasLeft && t('{name} is not currently in the room', { name })
  // The conversation with everyone gets a note only when something stands in the way; a private
  // one has a note in either case.
  if (!obstacle && channel === EVERYONE) return null
  const Icon = obstacle ? Info : Lock
  const readers =
    partnerOf(channel) === OXA_PARTICIPANT_ID
      ? t('Only you see this chat. What Oxa notes, everyone on stage can read.')
      : t('Only you and {name} see these messages.', { name })
  return (
    <p
      role="status"
      className={`flex items-center gap-1.5 px-1 text-xs ${obstacle ? 'text-warning' : 'text-muted-foreground'}`}
    >
      <Icon aria-hidden className="size-3.5 shrink-0" />
      <span className="line-clamp-2 wrap-anywhere">{obstacle || readers}</span>
    </p>
  )
}

function useFocusedField() {
  const { composer } = useChat()
  const field = useRef<HTMLTextAreaElement>(null)
  useEffect(() => {
    // The ref is read at the time of the call, so a request that comes when there is no field does
    // nothing.
    const focus = () => field.current?.focus({ preventScroll: true })
    // A phone's keyboard would cover the messages before anybody has read them.
    if (!hasCoarsePointer()) focus()
    // What subscribe returns becomes the effect's cleanup, so the subscription ends with the
    // component.
    return composer.focusWanted.subscribe(focus)
  }, [composer])
  return field
}

/** Where the draft of the conversation on screen is written. Nothing else is drawn again by a key press. */
export function ComposerBar() {
  const t = useTranslation()
  const chat = useChat()
  const { composer } = chat
  const field = useFocusedField()
  // The subscription has to cover the whole record, although only the channel is taken from it:
  // draftOf is a plain read, and the controlled field shows typed text only because this draws the
  // bar again.
  const { channel } = useLive(composer)
  const draft = composer.draftOf(channel)
  const name = useLive(chat.conversations, () => labelOf(chat, channel))
  // Turns off the attach and send buttons only. The field stays open for typing, and Enter there
  // still reaches sendChatMessage, which makes its own checks before it sends.
  const canAct = useLive(chat.viewer, canActInChat)
  // People in a breakout room could take this chat for that of their group.
  const toEveryone = useLive(chat.room, ({ breakoutSession }) => breakoutSession?.status === 'active')
    ? t('Message everyone, in all rooms')
    : t('Message everyone')
  // The promise can be dropped: sendChatMessage catches a failed upload or a message that cannot
  // be built, and shows it in a toast.
  const send = () => void composer.sendChatMessage()
  // Takes away only the reply; the text and the file stay in the draft. Escape in the field does
  // the same while a reply is set.
  const cancelReply = () => composer.change({ replyingTo: null })
  return (
    <div className="flex shrink-0 flex-col gap-2 border-t p-3">
      <ComposerNote channel={channel} name={name} />
      {draft.replyingTo && (
        <div className="flex items-center justify-between gap-2 pl-1 motion-safe:animate-fade-in">
          <ReplyQuote quote={{ id: draft.replyingTo, isDeleted: true }} />
          <CardAction icon={X} label={t('Cancel reply')} onClick={cancelReply} />
        </div>
      )}
      {draft.attachmentFile && (
        <DraftAttachment
          file={draft.attachmentFile}
          onRemove={draft.isUploading ? undefined : () => composer.change({ attachmentFile: null })}
        />
      )}
      <div className="relative flex items-end gap-0.5 rounded-xl border border-input bg-field p-1 transition-colors has-[textarea:focus]:border-ring pointer-coarse:p-0.5">
        <AttachButton disabled={!canAct || draft.isUploading} />
        <MentionField
          ref={field}
          aria-label={t('Message')}
          placeholder={channel === EVERYONE ? toEveryone : t('Message {name}', { name })}
          value={draft.text}
          className="px-1 py-1.5 placeholder:truncate pointer-coarse:py-2.5"
          onChange={(text, picked) =>
            composer.change({ text, ...(picked && { mentions: [picked, ...draft.mentions] }) })
          }
          onSubmit={send}
          onEscape={draft.replyingTo ? cancelReply : undefined}
          onStartDm={(person, text) => composer.startPrivateChatFromMention(person, text)}
        />
        <EmojiButton field={field} />
        <Button
          size="icon"
          aria-label={t('Send message')}
          aria-busy={draft.isUploading}
          disabled={!canAct || draft.isUploading || !hasContent(draft)}
          className="size-8 pointer-coarse:rounded-[10px]"
          // The field keeps the focus, and a phone its keyboard.
          onMouseDown={(event) => event.preventDefault()}
          onClick={send}
        >
          {draft.isUploading ? <Spinner /> : <ArrowUp aria-hidden />}
        </Button>
      </div>
    </div>
  )
}
