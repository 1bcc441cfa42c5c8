/*
 * Draws the row of buttons on a message card and decides which of them the viewer gets. Three
 * things count: whether they can act in the chat, whether they moderate it, and whether the
 * message is their own. Clicks lead to the composer, to the chat's editing state, to the functions
 * of changeMessage or straight to the room. With a mouse the row is revealed by the hover state of
 * an ancestor with the class 'group/card', so it has to lie inside such a card.
 */
import { Eye, EyeOff, Pencil, Pin, PinOff, Reply, SmilePlus, Star, StarOff } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { useChat } from '../panel/useChat'
import { ReactionPicker } from '../reactions/ReactionPicker'
import { canActInChat } from '../store/ChatSources'
import { CardAction } from './CardAction'
import { featureMessage, setShadowBan, togglePin } from './changeMessage'
import type { ChatMessage } from './chatMessage'
import { DeleteChatMessageButton } from './DeleteChatMessageButton'

interface MessageActionsProps {
  message: ChatMessage
  isOwn: boolean
}

/**
 * The moderators' part of the row. Pinning is offered for every message, featuring only for one
 * that has text and no recipientId. The shadow ban needs a userId to act on and is left out for
 * the viewer's own messages and for those marked isOxa.
 */
function ModeratorActions({ message, isOwn }: MessageActionsProps) {
  const t = useTranslation()
  const chat = useChat()
  // Both come from the room's state and not from the message, so the buttons can switch between
  // doing and undoing while the message stays the same. If this message is the featured one, the
  // star sends null, which takes it off the stage.
  const { isBanned, isFeatured } = useLive(chat.room, ({ shadowBannedParticipants, featuredComment }) => ({
    isBanned: shadowBannedParticipants.includes(message.userId),
    isFeatured: featuredComment?.id === message.id,
  }))
  return (
    <>
      <CardAction
        icon={message.isPinned ? PinOff : Pin}
        label={message.isPinned ? t('Unpin message') : t('Pin message')}
        onClick={() => void togglePin(chat, message)}
      />
      {!message.recipientId && message.message && (
        <CardAction
          icon={isFeatured ? StarOff : Star}
          label={isFeatured ? t('Dismiss attached comment') : t('Feature message')}
          onClick={() => void featureMessage(chat, isFeatured ? null : message)}
        />
      )}
      {!isOwn && message.userId && !message.isOxa && (
        <CardAction
          icon={isBanned ? Eye : EyeOff}
          label={isBanned ? t('Remove shadow ban') : t('Shadow ban')}
          onClick={() => void setShadowBan(chat, message, !isBanned)}
        />
      )}
    </>
  )
}

/** With a mouse the row floats over the card's corner while that is pointed at; for fingers it stands under the text. */
const ROW_CLASSES = cn(
  'flex justify-end pointer-coarse:-mt-1.5 pointer-coarse:-mr-2.5 pointer-coarse:-mb-2.5 pointer-coarse:-ml-12',
  'pointer-fine:absolute pointer-fine:-top-3 pointer-fine:right-2 pointer-fine:z-10 pointer-fine:rounded-lg pointer-fine:border pointer-fine:bg-popover pointer-fine:p-0.5 pointer-fine:shadow-float',
  'pointer-fine:pointer-events-none pointer-fine:opacity-0',
  'group-hover/card:pointer-events-auto! group-hover/card:opacity-100! has-focus-visible:opacity-100! has-data-[state=open]:opacity-100!',
)

/** What the viewer may do with a message that the room has accepted. */
export function MessageActions({ message, isOwn }: MessageActionsProps) {
  const t = useTranslation()
  const chat = useChat()
  // canAct opens reacting and replying. moderates opens ModeratorActions and the deletion of other
  // people's messages, the latter only where there is no recipientId.
  const { canAct, moderates } = useLive(chat.viewer, (viewer) => ({
    canAct: canActInChat(viewer),
    moderates: viewer.moderates,
  }))
  // Authors keep the row even without other rights, because editing and deleting hang on isOwn
  // alone: with canAct and moderates both false, one's own message shows exactly these two
  // buttons.
  if (!canAct && !moderates && !isOwn) return null
  // The React button is offered only while a message has no reactions; from the first one on, the
  // card draws ReactionPills.
  return (
    <div className={ROW_CLASSES}>
      {canAct && !message.reactions?.length && (
        <ReactionPicker message={message}>
          <CardAction icon={SmilePlus} label={t('React')} />
        </ReactionPicker>
      )}
      {canAct && (
        <CardAction
          icon={Reply}
          label={t('Reply to message')}
          title={t('Reply')}
          onClick={() => chat.composer.replyTo(message)}
        />
      )}
      {moderates && <ModeratorActions message={message} isOwn={isOwn} />}
      {isOwn && (
        <CardAction icon={Pencil} label={t('Edit message')} onClick={() => chat.editing.set(message.id)} />
      )}
      {(isOwn || (moderates && !message.recipientId)) && (
        <DeleteChatMessageButton message={message} onDelete={(id) => chat.room.get().emitDeleteMessage(id)} />
      )}
    </div>
  )
}
