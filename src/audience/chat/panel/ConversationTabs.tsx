/*
 * Draws one tab for each conversation that has messages, a draft with content, or is open right
 * now. Drafts are filed under the composer's own keys, so they are mapped to main channels before
 * the lists are merged and duplicates dropped. Pressing a tab goes the other way: it opens the
 * draft's key if there is one, and the panel then derives the shown channel from the composer
 * again.
 */
import { Lock, Users } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { labelOf } from '../composer/buildChatMessage'
import { hasContent } from '../composer/chatDraft'
import { EVERYONE } from '../messages/chatMessage'
import { mainChannel } from '../store/chatPeople'
import { useChat } from './useChat'

function ConversationTab({
  channel,
  isShown,
  onShow,
}: {
  channel: string
  isShown: boolean
  onShow: () => void
}) {
  const t = useTranslation()
  const chat = useChat()
  const tab = useRef<HTMLButtonElement>(null)
  // The selector ignores the value it is given: conversations serve only as the signal to work out
  // the label again.
  const name = useLive(chat.conversations, () => labelOf(chat, channel))
  // The open tab counts as zero, which removes both the badge and the spoken suffix, whatever the
  // store still holds.
  const unread = useLive(chat.unread, (counts) => (isShown ? 0 : (counts.get(channel) ?? 0)))
  // Keeps the open tab visible when the row overflows. "nearest" scrolls no further than needed,
  // and not at all if the tab is already in view.
  useEffect(() => {
    if (isShown) tab.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [isShown])
  const Icon = channel === EVERYONE ? Users : Lock
  return (
    <button
      ref={tab}
      type="button"
      aria-pressed={isShown}
      aria-label={name + (unread > 0 ? t(', {count} unread', { count: unread }) : '')}
      className="focus-ring flex h-8 max-w-40 shrink-0 scroll-m-3 items-center gap-1.5 rounded-full border border-transparent px-3 text-xs font-medium text-muted-foreground transition-colors hover:bg-accent aria-pressed:border-primary/40 aria-pressed:bg-primary/15 aria-pressed:text-foreground pointer-coarse:h-10 pointer-coarse:text-sm"
      onClick={onShow}
    >
      {/* In front of the name, whose end a phone has no room for. */}
      {unread > 0 ? (
        <span className="-ml-1 grid h-4.5 min-w-4.5 shrink-0 place-items-center rounded-full bg-primary px-1 text-[11px] text-primary-foreground tabular-nums">
          {unread > 99 ? '99+' : unread}
        </span>
      ) : (
        <Icon aria-hidden className="size-3.5 shrink-0" />
      )}
      <span className="truncate">{name}</span>
    </button>
  )
}

/** "Everyone" and the private conversations, also those that have only a draft so far. */
export function ConversationTabs({ shown }: { shown: string }) {
  const t = useTranslation()
  const chat = useChat()
  const withMessages = useLive(chat.conversations, (all) => [...all.keys()])
  // A draft that was emptied again no longer holds a tab open by itself.
  const withDrafts = useLive(chat.composer, ({ drafts }) =>
    Object.entries(drafts).flatMap(([key, draft]) => (hasContent(draft) ? [key] : [])),
  )
  // Suppose a draft lies under "dm:b", whose main channel is "dm:a". Both give the single tab
  // "dm:a", and pressing it shows "dm:b" in the composer, so the started text is found again.
  const mainOf = (key: string) => mainChannel(chat.people.get(), key)
  return (
    <div
      role="group"
      aria-label={t('Conversations')}
      className="flex min-w-0 flex-1 gap-1 overflow-x-auto py-2 pl-3 [scrollbar-width:thin]"
    >
      {[...new Set([...withMessages, ...withDrafts.map(mainOf), shown])].map((channel) => (
        <ConversationTab
          key={channel}
          channel={channel}
          isShown={channel === shown}
          // A draft may lie under another id of the same person.
          onShow={() => chat.composer.show(withDrafts.find((key) => mainOf(key) === channel) ?? channel)}
        />
      ))}
    </div>
  )
}
