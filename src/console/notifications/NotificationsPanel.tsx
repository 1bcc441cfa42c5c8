/*
 * Shows the notifications with a header, and lets the reader open them, delete them or mark them
 * as read. The records and their loading state come from the parent; nothing is fetched here. Rows
 * only pass presses upward: the panel decides what to mark, when to close and where to go. Both
 * kinds of change run through one hook, which hands them to the workspace client under the key
 * "notifications".
 */
import {
  Award,
  Bell,
  CalendarDays,
  CircleCheck,
  CircleX,
  Clock,
  Mail,
  Trash2,
  TrendingUp,
  type LucideIcon,
} from 'lucide-react'
import { useNavigate } from 'react-router'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Spinner } from '@/components/ui/Spinner'
import { apiClient } from '@/lib/api/apiClient'
import { useUiLocale } from '@/lib/language/LocaleScope'
import { useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { cn } from '@/lib/look/classNames'
import { formatTimeAgo } from '@/lib/time/formatTimeAgo'
import { useWorkspace } from '../access/WorkspaceProvider'
import { formatReminderNotificationText, targetOf, type Notification } from './notification'
import { ReminderFailuresPager } from './ReminderFailuresPager'

/**
 * Keyed by the record's type string. A type without an entry still gets a row, with the muted bell
 * that the row falls back to.
 */
const SIGNS = new Map<string, [LucideIcon, ink: string]>([
  ['badge_earned', [Award, 'text-warning']],
  ['withdrawal_pending', [Clock, 'text-warning']],
  ['withdrawal_completed', [CircleCheck, 'text-success']],
  ['withdrawal_rejected', [CircleX, 'text-destructive']],
  ['bonus_opportunity', [TrendingUp, 'text-primary']],
  ['event_reminder', [CalendarDays, 'text-blue-600 dark:text-blue-400']],
  ['weekly_summary', [Mail, 'text-primary']],
  ['monthly_summary', [Mail, 'text-success']],
  ['milestone_reached', [Award, 'text-success']],
])

const stored = apiClient.entities.Notification

/** When a change fails, the list stays as it is, and nothing else is said. */
function useNotificationChanges() {
  const { client } = useWorkspace()
  // A rejection ends here as a logged warning. That is why the buttons can drop the promise with
  // void, and why opening a notification can await it without a try block.
  const change = (work: () => Promise<unknown>) =>
    client.change(['notifications'], work).catch((error: unknown) => logger.warn('[Notifications]', error))
  return {
    // The updates run side by side, one request for each notification. With allSettled a single
    // failure does not reject the batch: if one of three updates fails, the other two still go
    // through.
    markRead: (all: Notification[]) =>
      change(() => Promise.allSettled(all.map(({ id }) => stored.update(id, { read: true })))),
    remove: ({ id }: Notification) => change(() => stored.delete(id)),
  }
}

/**
 * The title's button stretches an invisible layer over the whole item, which needs the "relative"
 * on the li to measure itself against. The same onOpen serves the "Registrants" button of the
 * failures, except when the report says that the reminder was cancelled; the pager then gets no
 * callback and leaves the button out.
 */
function NotificationRow({
  notification,
  onOpen,
  onDelete,
}: {
  notification: Notification
  onOpen: () => void
  onDelete: () => void
}) {
  const t = useTranslation()
  const locale = useUiLocale()
  const { type, title, isRead, createdMs, failures, report } = notification
  const [Icon, ink] = SIGNS.get(type) ?? [Bell, 'text-muted-foreground']
  return (
    <li
      className={cn(
        'relative flex gap-3 py-3 pr-2 pl-4 transition-colors hover:bg-foreground/6',
        !isRead && 'bg-foreground/4',
      )}
    >
      <Icon aria-hidden className={cn('size-8 shrink-0 rounded-lg bg-current/12 p-2', ink)} />
      <div className="flex min-w-0 flex-1 flex-col gap-1 wrap-anywhere">
        {/* Its press area covers the row. */}
        <button
          type="button"
          className={cn(
            'focus-ring rounded-sm text-left font-medium after:absolute after:inset-0',
            isRead && 'text-foreground/75',
          )}
          onClick={onOpen}
        >
          {t(title)}
        </button>
        <p className="text-muted-foreground">{formatReminderNotificationText(notification, t)}</p>
        {failures.length > 0 && (
          <ReminderFailuresPager failures={failures} onOpen={report.reminderCancelled ? undefined : onOpen} />
        )}
        <p className="flex items-center gap-2 text-xs text-muted-foreground">
          {formatTimeAgo(createdMs, locale)}
          {!isRead && (
            <span role="img" aria-label={t('Unread')} className="size-1.5 rounded-full bg-primary" />
          )}
        </p>
      </div>
      <Button
        variant="ghost"
        size="icon"
        aria-label={t('Delete notification')}
        className="-mt-1.5 size-8 text-muted-foreground"
        onClick={onDelete}
      >
        <Trash2 aria-hidden className="size-3.5" />
      </Button>
    </li>
  )
}

/**
 * The list depends on the records alone, not on the state. When a reload fails while older records
 * are still passed in, the error stands above them instead of replacing them. The empty message
 * needs both "success" and zero records, so it cannot flash up while the first answer is pending.
 */
export default function NotificationsPanel({
  notifications = [],
  state,
  onRetry,
  onClose,
}: {
  notifications?: Notification[]
  /** "success" once they have been read. */
  state: 'pending' | 'error' | 'success'
  onRetry: () => void
  onClose: () => void
}) {
  const t = useTranslation()
  const navigate = useNavigate()
  const { markRead, remove } = useNotificationChanges()
  // Derived on each render, so the header's button disappears as soon as the parent passes records
  // that are all read, and it never sends an empty batch.
  const unread = notifications.filter(({ isRead }) => !isRead)

  async function open(notification: Notification) {
    // Started but not awaited yet, so that a path inside the application opens at once. A
    // notification that is already read sends no request.
    const marking = notification.isRead ? null : markRead([notification])
    const target = targetOf(notification.link)
    // Without a usable target the press only marks the notification as read, and the panel stays
    // open.
    if (!target) return
    onClose()
    // Moving inside the application keeps the page alive, so the pending request can finish after
    // the panel has closed.
    if ('path' in target) return navigate(target.path)
    // Leaving the page would cut the request off.
    await marking
    window.location.assign(target.address)
  }

  return (
    <>
      <div className="flex h-13 shrink-0 items-center justify-between border-b pr-2 pl-4">
        <h2 className="text-base font-semibold">{t('Notifications')}</h2>
        {unread.length > 0 && (
          <Button variant="ghost" size="sm" className="text-primary" onClick={() => void markRead(unread)}>
            {t('Mark all as read')}
          </Button>
        )}
      </div>
      {state === 'error' && (
        <ReadFailure message={t('Could not load your notifications.')} onRetry={onRetry} />
      )}
      {state === 'pending' && <Spinner className="m-auto" />}
      {state === 'success' && notifications.length === 0 && (
        <EmptyState icon={Bell} className="my-auto" title={t('No notifications yet')} />
      )}
      {notifications.length > 0 && (
        <ul className="min-h-0 divide-y overflow-y-auto overscroll-contain">
          {notifications.map((notification) => (
            <NotificationRow
              key={notification.id}
              notification={notification}
              onOpen={() => void open(notification)}
              onDelete={() => void remove(notification)}
            />
          ))}
        </ul>
      )}
    </>
  )
}
