/*
 * Shows a start notice as an icon with a translated title and, if there is one, a detail below it.
 */
import { Clock, Lock } from 'lucide-react'
import { cn } from '@/lib/look/classNames'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import type { StartNotice } from '../start/sessionStartAccess'

/** Says under a session why the user cannot start it. */
export function StartNote({
  notice,
  reason,
  className,
}: {
  notice: StartNotice
  /**
   * Ends up in a data attribute only; the user reads the notice, not this code.
   */
  reason: string
  className?: string
}) {
  const t = useRoomTranslation()
  // Any icon name other than 'clock' shows the lock.
  const Icon = notice.icon === 'clock' ? Clock : Lock
  return (
    <p
      data-start-blocked={reason}
      className={cn('flex gap-2 rounded-lg bg-foreground/5 px-3 py-2 text-xs', className)}
    >
      <Icon aria-hidden className="mt-px size-3.5 shrink-0 text-muted-foreground" />
      <span>
        <strong className="block font-semibold">{t(notice.title)}</strong>
        {notice.detail && <span className="text-muted-foreground">{t(notice.detail)}</span>}
      </span>
    </p>
  )
}
