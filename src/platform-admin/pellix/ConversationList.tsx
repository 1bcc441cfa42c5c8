/*
 * Loads the stored conversations through a shared query and draws them as a column with a button
 * for a new one. The hook and the component are separate: the parent calls the hook, passes the
 * data in, and can refetch after an answer. Choosing, starting and closing are left to callbacks,
 * so the list holds no state of its own.
 */
import { useQuery } from '@tanstack/react-query'
import { MessageSquare, Plus, X } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { cn } from '@/lib/look/classNames'
import { platformAdminApi } from '../client'
import { AdminActionButton } from '../kit/controls'

/**
 * The number asked for in the one request. The list has no paging, so conversations beyond it do
 * not appear here.
 */
const MAX_CONVERSATIONS = 80

/**
 * The failure is logged and then thrown again, so that the query still ends in its error state and
 * keeps the data it had before.
 */
const loadConversations = () =>
  platformAdminApi.chatConversations({ limit: MAX_CONVERSATIONS }).catch((failure: unknown) => {
    logger.error('[PlatformSupportChat] load conversations failed:', failure)
    throw failure
  })

/** The staff member's stored conversations. After a failure the list stays as it was. */
export const useConversations = () =>
  useQuery({ queryKey: ['platform-admin', 'conversations'], queryFn: loadConversations })

interface ConversationListProps {
  /** Undefined until they have been read. */
  conversations?: readonly { id: string; title: string }[]
  /**
   * Null while the conversation on screen has no id from the server, in which case no row is
   * marked as current.
   */
  currentId: string | null
  onOpen: (id: string) => void
  onStartNew: () => void
  /** With it the list is a drawer over the chat. */
  onClose?: () => void
}

/** The column beside the chat. */
export function ConversationList({
  conversations,
  currentId,
  onOpen,
  onStartNew,
  onClose,
}: ConversationListProps) {
  const t = useTranslation()
  // The note about having no conversations needs a length of exactly 0. While the list is
  // undefined neither note nor rows appear, so loading is not mistaken for an empty list. A
  // conversation with an empty title is listed as a new one.
  return (
    <aside
      className={cn(
        'flex w-72 max-w-full shrink-0 flex-col gap-2 border-r bg-card p-3',
        onClose && 'absolute inset-y-0 left-0 z-10 shadow-float',
      )}
    >
      <div className="flex gap-2">
        <AdminActionButton
          className="flex-1"
          icon={Plus}
          label={t('New Conversation')}
          onClick={onStartNew}
        />
        {onClose && (
          <Button variant="ghost" size="icon" aria-label={t('Close conversations')} onClick={onClose}>
            <X aria-hidden />
          </Button>
        )}
      </div>
      {conversations?.length === 0 && (
        <p className="p-4 text-center text-sm text-muted-foreground">{t('No conversations yet')}</p>
      )}
      <ul className="-m-1 flex flex-col gap-0.5 overflow-y-auto p-1">
        {conversations?.map(({ id, title }) => (
          <li key={id}>
            <button
              type="button"
              aria-current={id === currentId}
              onClick={() => onOpen(id)}
              className={cn(
                'focus-ring flex h-9 w-full items-center gap-2.5 rounded-lg px-2.5 text-sm transition-colors pointer-coarse:h-11',
                id === currentId
                  ? 'bg-primary/15'
                  : 'text-muted-foreground hover:bg-accent hover:text-foreground',
              )}
            >
              <MessageSquare aria-hidden className="size-4 shrink-0" />
              <span className="truncate">{title || t('New conversation')}</span>
            </button>
          </li>
        ))}
      </ul>
    </aside>
  )
}
