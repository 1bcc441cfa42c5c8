import { isViewerId } from '@protocol/room/viewers'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { chatRefusalMessage } from '@/realtime/room/delivery/chatDelivery'
import { findMentions, type Mentioned } from '../mentions/mentions'
import type { Chat } from '../store/Chat'
import type { ChatMessage } from './chatMessage'

/** Returns whether the room did it, and says why when it did not. */
async function confirmed(
  request: Promise<{ ok?: boolean; reason?: string }>,
  unconfirmed: string,
): Promise<boolean> {
  const { ok, reason } = await request
  if (ok) return true
  if (reason === 'not_found') toast.error(translate('That message is no longer available.'))
  else if (reason === 'disabled_by_host' || reason === 'chat_disabled_for_all')
    toast.error(chatRefusalMessage(reason))
  else toast.error(unconfirmed)
  return false
}

const notConfirmed = () => translate('Couldn’t confirm the change. Please try again.')

/** Pins a message, or takes its pin off. */
export const togglePin = ({ room }: Chat, { id, isPinned }: ChatMessage): Promise<boolean> =>
  confirmed(room.get().emitPinMessage(id, !isPinned), notConfirmed())

/** Puts a message on the stage; null takes the one that is there off. */
export const featureMessage = ({ room }: Chat, message: ChatMessage | null): Promise<boolean> =>
  confirmed(room.get().emitFeatureComment(message && { id: message.id }), notConfirmed())

/** Saves the new text of one's own message. */
export const saveEdit = (
  { room }: Chat,
  { id }: ChatMessage,
  message: string,
  picked: readonly Mentioned[],
): Promise<boolean> =>
  confirmed(
    room.get().emitEditMessage({ id, message, mentions: findMentions(message, picked) }),
    translate('Couldn’t confirm your edit. Your text is still here.'),
  )

/** Hides the new messages of a message's sender from everybody else, after asking; or ends that. */
export async function setShadowBan(
  { room, people }: Chat,
  { userId, user = '' }: ChatMessage,
  isBanned: boolean,
): Promise<void> {
  const question = {
    title: text('Shadow ban this person?'),
    description: text(
      'They can keep writing, but nobody else will see their new messages. They are not told.',
    ),
    subject: user,
    confirmLabel: text('Shadow ban'),
    cancelLabel: text('Cancel'),
    tone: 'danger',
    icon: 'shield',
  } as const
  if (isBanned && !(await confirmDialog(question))) return
  // Attendees on the Viewer are on no list of the room's.
  const isHere = isViewerId(userId) || people.get().candidates.some(({ id }) => id === userId)
  if (isBanned && !isHere)
    return void toast.info(translate('{name} is not currently in the room', { name: user }))
  const { ok, error, duplicate } = await room.get().emitShadowBanParticipant(userId, isBanned, user)
  if (!ok && !duplicate) toast.error(error || notConfirmed())
}
