import { useQuery } from '@tanstack/react-query'
import { Bell } from 'lucide-react'
import { Suspense, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { apiClient } from '@/lib/api/apiClient'
import { useTranslation } from '@/lib/language/translate'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { getUserId } from '@/lib/session/user'
import { useWorkspace } from '../access/WorkspaceProvider'
import { Tip } from '../frame/marks'
import { readNotification } from './notification'

const REFETCH_MS = 30_000

const NotificationsPanel = lazyExtra(() => import('./NotificationsPanel'))

function useNotifications() {
  const userId = getUserId(useWorkspace().user)
  return useQuery({
    queryKey: ['notifications', userId],
    async queryFn({ signal }) {
      const records = await apiClient.entities.Notification.filter(
        { userId },
        '-createdAt',
        undefined,
        undefined,
        { signal },
      )
      return records.map(readNotification).toSorted((one, other) => other.createdMs - one.createdMs)
    },
    enabled: userId !== '',
    refetchInterval: REFETCH_MS,
  })
}

/** Shows whether anything is unread, and opens the user's notifications. */
export function NotificationsBell() {
  const t = useTranslation()
  const [isOpen, setIsOpen] = useState(false)
  const { data: notifications = [] } = useNotifications()
  const count = notifications.filter(({ isRead }) => !isRead).length
  const unread = count === 1 ? t('1 unread') : t('{count} unread', { count })
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <Tip label={!isOpen && (count > 0 ? unread : t('Notifications'))}>
        <PopoverTrigger asChild>
          <Button
            variant="ghost"
            size="icon"
            aria-label={t('Notifications')}
            aria-description={count > 0 ? unread : undefined}
          >
            <span className="relative">
              <Bell aria-hidden className="size-5 md:size-4.5" />
              {count > 0 && (
                <span className="absolute -top-0.5 right-0 size-2 rounded-full bg-success ring-2 ring-background" />
              )}
            </span>
          </Button>
        </PopoverTrigger>
      </Tip>
      <PopoverContent
        align="end"
        sideOffset={8}
        collisionPadding={12}
        aria-label={t('Notifications')}
        className="flex h-113 w-96 flex-col p-0"
      >
        <Suspense>
          <NotificationsPanel notifications={notifications} onClose={() => setIsOpen(false)} />
        </Suspense>
      </PopoverContent>
    </Popover>
  )
}
