/*
 * Draws a message's reactions as toggle buttons and tells who reacted. Each reaction record passes
 * through describeReaction, which looks up names and ownership in the chat's live people, and
 * labelOfPress turns the result into the spoken label. A press goes to chat.reactions.toggle with
 * the message id and emoji; nothing is counted or stored here, so the pills change when the
 * message or the people do.
 */
import { SmilePlus } from 'lucide-react'
import type { ChatReaction } from '@protocol/room/records'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { ChatMessage } from '../messages/chatMessage'
import { useChat } from '../panel/useChat'
import { nameOfId, type ChatPeople } from '../store/chatPeople'
import { canActInChat } from '../store/ChatSources'
import { ReactionPicker } from './ReactionPicker'

/**
 * How many people a pill names before the rest are summed up as a number.
 */
const LISTED_NAMES = 3

const PILL_CLASSES =
  'focus-ring flex h-6.5 items-center gap-1 rounded-full border bg-background/50 px-2 text-xs font-medium text-muted-foreground tabular-nums transition-colors enabled:hover:bg-accent aria-pressed:border-primary/60 aria-pressed:bg-primary/15 aria-pressed:text-foreground pointer-coarse:h-8 pointer-coarse:px-2.5'

/**
 * Five reactions by five people give three names and others = 5 - 3 = 2, so "A, B, C and 2 more".
 * An id that the directory does not know is still listed, as "Someone".
 */
function describeReaction(t: Translate, { emoji, count, users }: ChatReaction, people: ChatPeople) {
  const listed = users.slice(0, LISTED_NAMES).map((id) => nameOfId(people, id) || t('Someone'))
  // Taken from count, not from users.length, so the total stays right when the record lists fewer
  // users than it counts.
  const others = count - listed.length
  const names =
    listed.length > 0 && others > 0
      ? t('{names} and {count} more', { names: listed.join(', '), count: others })
      : listed.join(', ')
  // Ownership is looked up among all users, not just the listed three, and under every id of the
  // viewer's, so a reaction given from another device counts as their own.
  return { emoji, count, names, isOwn: users.some((id) => people.ownIds.includes(id)) }
}

function labelOfPress(t: Translate, { isOwn, ...values }: ReturnType<typeof describeReaction>): string {
  // Names are empty when the record carries no user ids; the label then falls back to the bare
  // count.
  if (!values.names)
    return isOwn
      ? t('Remove {emoji} reaction ({count})', values)
      : t('Add {emoji} reaction ({count})', values)
  return isOwn
    ? t('Remove {emoji} reaction. Reacted by {names}', values)
    : t('Add {emoji} reaction. Reacted by {names}', values)
}

/** The reactions of a message with their counts; a press adds or takes back one's own. */
export function ReactionPills({ message }: { message: ChatMessage }) {
  const t = useTranslation()
  const chat = useChat()
  const canAct = useLive(chat.viewer, canActInChat)
  const pills = useLive(chat.people, (people) =>
    (message.reactions ?? []).map((one) => describeReaction(t, one, people)),
  )
  return (
    <div className="mt-0.5 flex flex-wrap gap-1">
      {pills.map((pill) => {
        // Also the accessible label for a viewer who may not act, because a disabled pill must not
        // announce "Add" or "Remove".
        const title = `${pill.emoji} ${pill.names || pill.count}`
        return (
          <button
            key={pill.emoji}
            type="button"
            title={title}
            aria-label={canAct ? labelOfPress(t, pill) : title}
            aria-pressed={pill.isOwn}
            disabled={!canAct}
            className={PILL_CLASSES}
            onClick={() => chat.reactions.toggle(message.id, pill.emoji)}
          >
            <span className="text-sm text-foreground">{pill.emoji}</span>
            {pill.count}
          </button>
        )
      })}
      {canAct && (
        <ReactionPicker message={message}>
          <button type="button" aria-label={t('React')} title={t('React')} className={PILL_CLASSES}>
            <SmilePlus aria-hidden className="size-3.5" />
          </button>
        </ReactionPicker>
      )}
    </div>
  )
}
