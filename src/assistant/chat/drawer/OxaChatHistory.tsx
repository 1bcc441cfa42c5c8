/*
 * Lists the account's earlier chats, opens one on a press and deletes one on two presses.
 * `ChatList` fetches the list and takes from `useChatDeletion` which row is armed and which ids
 * are to be left out. A deleted chat is thus hidden by a local filter and not by a change to the
 * fetched list, which makes it easy to bring back. The parent learns of a deletion only once the
 * server has confirmed it.
 */
import { useQuery } from '@tanstack/react-query'
import { MessagesSquare, Trash2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { OxaConversationDigest } from '@protocol/oxa/records'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { Skeleton } from '@/components/ui/Skeleton'
import { useTranslation } from '@/lib/language/translate'
import { formatRecentDay, formatTimeOfDay } from '@/lib/time/formats'
import { toast } from '@/lib/toasts/toast'
import { deleteOxaConversation, listOxaConversations } from '../oxaApi'

const OXA_DELETE_ARM_MS = 3_000

interface HistoryProps {
  currentId: string | null
  onOpen: (id: string) => void
  onDeleted: (id: string) => unknown
}

/** The time for today's chats, else the date, with the year if it isn't this one. */
function oxaChatTimeLabel(time: string, now = new Date()): string {
  const date = new Date(time)
  // Calendar days in local time are compared, not hours passed: at 00:10, a chat from 23:50
  // already gets a date.
  return date.toDateString() === now.toDateString() ? formatTimeOfDay(date) : formatRecentDay(date)
}

interface RowProps {
  chat: OxaConversationDigest
  isCurrent: boolean
  isArmed: boolean
  onOpen: () => void
  onDelete: () => void
}

function ChatRow({ chat: { title, about, lastMessageAt }, isCurrent, isArmed, onOpen, onDelete }: RowProps) {
  const t = useTranslation()
  return (
    <li className="flex items-center gap-1">
      <button
        type="button"
        aria-current={isCurrent || undefined}
        className="focus-ring min-w-0 flex-1 rounded-xl px-3 py-2.5 text-left transition-colors hover:bg-accent aria-current:bg-primary/15"
        onClick={onOpen}
      >
        <span className="block truncate text-sm font-medium">{title || t('New chat')}</span>
        <span className="mt-0.5 flex items-center gap-2 text-xs whitespace-nowrap text-muted-foreground">
          {oxaChatTimeLabel(lastMessageAt)}
          {about?.name && (
            <Badge variant="outline" className="block min-w-0 shrink truncate">
              {about.name}
            </Badge>
          )}
        </span>
      </button>
      <Button
        variant={isArmed ? 'destructive' : 'ghost'}
        size={isArmed ? 'sm' : 'icon'}
        className={isArmed ? undefined : 'text-muted-foreground'}
        aria-label={isArmed ? t('Tap again to delete') : t('Delete chat')}
        onClick={onDelete}
      >
        {isArmed ? t('Delete') : <Trash2 aria-hidden />}
      </Button>
    </li>
  )
}

/**
 * The first press on a chat's delete button arms it for a moment. A second press removes the chat,
 * which comes back if the server refuses.
 */
function useChatDeletion(onDeleted: HistoryProps['onDeleted']) {
  const t = useTranslation()
  const [armedId, setArmedId] = useState<string | null>(null)
  const [goneIds, setGoneIds] = useState<readonly string[]>([])
  // Arming another chat clears the old timer, so each gets its full three seconds. The cleanup
  // also stops the timer when the list unmounts.
  useEffect(() => {
    const timer = setTimeout(() => setArmedId(null), OXA_DELETE_ARM_MS)
    return () => clearTimeout(timer)
  }, [armedId])
  const press = async (id: string) => {
    // A first press arms this chat and thereby disarms another, since one id is held. The second
    // press sets null, so the button is disarmed before the request begins.
    setArmedId(id === armedId ? null : id)
    if (id !== armedId) return
    // The row leaves the list before the server answers. Updating from the previous ids matters
    // here and below, as several deletions can be under way at once.
    setGoneIds((ids) => [...ids, id])
    try {
      await deleteOxaConversation(id)
      onDeleted(id)
    } catch {
      // Takes back this id alone; chats whose deletion succeeded or is still running stay hidden.
      setGoneIds((ids) => ids.filter((other) => other !== id))
      toast.error(t("Couldn't delete that chat. Try again."))
    }
  }
  return { armedId, goneIds, press }
}

function ChatList({ currentId, onOpen, onDeleted }: HistoryProps) {
  const t = useTranslation()
  const { armedId, goneIds, press } = useChatDeletion(onDeleted)
  // With `gcTime: 0` the answer is dropped when the list unmounts, which is also when `goneIds` is
  // lost. A cached list would otherwise show deleted chats again for a moment after reopening.
  // Failures are not retried, so the button below appears at once.
  const { data, isFetching, isError, refetch } = useQuery({
    queryKey: ['oxa-conversations'],
    queryFn: listOxaConversations,
    gcTime: 0,
    retry: false,
    refetchOnWindowFocus: false,
  })
  // An answer that is not an array counts as no chats instead of breaking the filter. Ids stay in
  // `goneIds` after success, because the fetched data still contains them.
  const chats = (Array.isArray(data) ? data : []).filter(({ id }) => !goneIds.includes(id))
  // Asked before the error, so that "Try again" shows the placeholders while it runs.
  if (isFetching && !data)
    return [0, 1, 2, 3].map((row) => <Skeleton key={row} className="mx-1 mb-2 h-14 rounded-xl" />)
  if (isError)
    return (
      <div role="alert" className="flex flex-col items-center gap-3 py-12 text-sm text-muted-foreground">
        {t("Couldn't load your chats.")}
        <Button variant="outline" size="sm" onClick={() => void refetch()}>
          {t('Try again')}
        </Button>
      </div>
    )
  // Counts what is left after the filter: deleting the last chat brings up this message without a
  // new request.
  if (chats.length === 0)
    return (
      <EmptyState
        icon={MessagesSquare}
        title={t('No chats yet')}
        message={t('Your conversations with Oxa show up here.')}
      />
    )
  return (
    <ul className="flex flex-col gap-0.5">
      {chats.map((chat) => (
        <ChatRow
          key={chat.id}
          chat={chat}
          isCurrent={chat.id === currentId}
          isArmed={chat.id === armedId}
          onOpen={() => onOpen(chat.id)}
          onDelete={() => void press(chat.id)}
        />
      ))}
    </ul>
  )
}

/** Earlier conversations, fetched afresh each time. */
export function OxaChatHistory(props: HistoryProps) {
  const t = useTranslation()
  return (
    <section className="min-h-0 flex-1 overflow-y-auto p-2">
      <h3 className="px-3 py-2 text-xs font-medium text-muted-foreground">{t('Your chats')}</h3>
      <ChatList {...props} />
    </section>
  )
}
