/*
 * Polls the user's notifications and shows a bell with a dot while any are unread.
 * `useNotifications` owns the query; the bell derives its count from the result and hands the same
 * list and status to the popover, which therefore needs no request of its own for them. The
 * popover's code is loaded lazily and rendered only while open.
 */
import { useQuery } from '@tanstack/react-query'
import { Bell } from 'lucide-react'
import { Suspense, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { apiClient } from '@/lib/api/apiClient'
import { useTranslation } from '@/lib/language/translate'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { getUserId } from '@/lib/session/user'
import { useWorkspace } from '../access/WorkspaceProvider'
import { Tip } from '../frame/Tip'
import { readNotification } from './notification'

const REFETCH_MS = 30_000

const NotificationsPopover = lazyExtra(() => import('./NotificationsPopover'))

function useNotifications() {
  // The id is part of the query key, so each user has a separate cache entry, and polling waits
  // until there is an id.
  const userId = getUserId(useWorkspace().user)
  return useQuery({
    queryKey: ['notifications', userId],
    // Passing `signal` on lets the query abort a request it no longer needs.
    async queryFn({ signal }) {
      const records = await apiClient.entities.Notification.filter(
        { userId },
        '-createdAt',
        undefined,
        undefined,
        { signal },
      )
      // Sorted again by the parsed time, newest first, whatever order the records arrive in.
      return records.map(readNotification).toSorted((one, other) => other.createdMs - one.createdMs)
    },
    enabled: userId !== '',
    refetchInterval: REFETCH_MS,
  })
}

/** Shows whether anything is unread, and opens the user's notifications. */
export function NotificationsBell() {
  const t = useTranslation()
  // Holds the clicked button itself: it doubles as the open flag and tells the popover which
  // element it belongs to.
  const [openBell, setOpenBell] = useState<HTMLElement | null>(null)
  const isOpen = openBell !== null
  const { data: notifications, status, refetch } = useNotifications()
  // Until the first answer arrives there is no list, so the count is 0 and no dot shows.
  const count = notifications?.filter(({ isRead }) => !isRead).length ?? 0
  const unread = count === 1 ? t('1 unread') : t('{count} unread', { count })
  return (
    <>
      <Tip label={!isOpen && (count > 0 ? unread : t('Notifications'))}>
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('Notifications')}
          aria-description={count > 0 ? unread : undefined}
          aria-haspopup="dialog"
          aria-expanded={isOpen}
          onClick={({ currentTarget }) => {
            // `isOpen` is still the value from before the click, here and in the check below, so
            // the refetch runs on opening only. With `cancelRefetch: false` it joins a poll
            // already under way instead of restarting it.
            setOpenBell(isOpen ? null : currentTarget)
            // What the user has just done may have ended one of them, such as an order that waited.
            if (!isOpen) void refetch({ cancelRefetch: false })
          }}
        >
          <span className="relative">
            <Bell aria-hidden className="size-5 md:size-4.5" />
            {count > 0 && (
              <span className="absolute -top-0.5 right-0 size-2 rounded-full bg-success ring-2 ring-background" />
            )}
          </span>
        </Button>
      </Tip>
      {isOpen && (
        <Suspense>
          <NotificationsPopover
            bell={openBell}
            {...{ notifications, state: status }}
            onRetry={() => void refetch()}
            onClose={() => setOpenBell(null)}
          />
        </Suspense>
      )}
    </>
  )
}
