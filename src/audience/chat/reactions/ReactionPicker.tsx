/*
 * Shows a fixed grid of emoji in a popover and passes the chosen one to the chat's reactions. Each
 * choice also closes the popover. The pressed look comes from the message that is passed in,
 * whereas whether a press adds or removes is decided by the reactions store.
 */
import type { ReactNode } from 'react'
import { Popover, PopoverClose, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { ChatMessage } from '../messages/chatMessage'
import { useChat } from '../panel/useChat'

/**
 * Fifteen choices fill three rows of the five-column grid. Each string is also the React key and
 * is compared exactly with the stored reactions, so it must be unique and match them character for
 * character.
 */
const REACTION_CHOICES = '👍 ❤️ 😂 🎉 👏 🔥 😮 😢 🙏 🤔 👀 💯 ✅ 🚀 👎'.split(' ')

function Choices({ message }: { message: ChatMessage }) {
  const t = useTranslation()
  const { people, reactions } = useChat()
  const ownIds = useLive(people, (known) => known.ownIds)
  return REACTION_CHOICES.map((emoji) => {
    // A person may have reacted under any of their ids, so one match among them is enough. If
    // ownIds is ["a", "b"] and the 🎉 entry lists ["b", "c"], that choice is shown as pressed and
    // offers removal.
    const isOwn = !!message.reactions?.some(
      (one) => one.emoji === emoji && one.users.some((id) => ownIds.includes(id)),
    )
    const label = t('React with {emoji}', { emoji })
    return (
      <PopoverClose
        key={emoji}
        aria-label={label}
        aria-pressed={isOwn}
        title={isOwn ? t('Remove {emoji} reaction', { emoji }) : label}
        className="focus-ring size-9 rounded-lg text-xl transition hover:bg-accent aria-pressed:bg-primary/20 motion-safe:hover:scale-110 pointer-coarse:size-11"
        onClick={() => reactions.toggle(message.id, emoji)}
      >
        {emoji}
      </PopoverClose>
    )
  })
}

/** The reactions to choose from, behind the button that it is given. */
export function ReactionPicker({ message, children }: { message: ChatMessage; children: ReactNode }) {
  return (
    <Popover>
      <PopoverTrigger asChild>{children}</PopoverTrigger>
      <PopoverContent align="end" className="grid w-auto grid-cols-5 gap-0.5 p-1.5">
        <Choices message={message} />
      </PopoverContent>
    </Popover>
  )
}
