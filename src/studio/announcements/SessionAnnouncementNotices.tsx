/*
 * Shows the announcements in the studio's store as cards. Each card starts a timer when it mounts;
 * the timer and the close button both call the store's `dismiss`, which removes the announcement
 * and with it the card. The list follows the store through `useLive`, so a new announcement
 * appears without any call from here.
 */
import { Megaphone, X } from 'lucide-react'
import { useEffect } from 'react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { describeRoomRole } from '@/lib/studio/roles'
import { NoticeTime } from '../notices/NoticeTime'
import { useStudio } from '../state/useStudio'
import { announcementsOf, type SessionBroadcast } from './Announcements'
import './announcements.css'

/**
 * It sets both the timer and the length of the card's animation, so that the two end together.
 */
const SHOWN_MS = 10_000

interface CardProps {
  broadcast: SessionBroadcast
  onDismiss: (messageId: string) => void
}

function SessionAnnouncementCard({ broadcast, onDismiss }: CardProps) {
  const t = useTranslation()
  const { messageId, text, senderRole, timestamp } = broadcast
  // Both dependencies must stay the same over redraws. `onDismiss` is a field of the store, so
  // another card coming in does not restart this one's ten seconds; a function made inline would.
  useEffect(() => {
    const timer = setTimeout(() => onDismiss(messageId), SHOWN_MS)
    // A card that is closed by hand, or pushed out by newer ones, takes its timer with it.
    return () => clearTimeout(timer)
  }, [messageId, onDismiss])
  return (
    <section
      aria-label={t('Session Announcement')}
      className="pointer-events-auto relative flex w-full max-w-lg shrink-0 gap-3 overflow-hidden rounded-xl border border-primary/40 bg-popover py-3 pr-2 pl-4 shadow-float motion-safe:animate-rise"
    >
      <span className="mt-1 grid size-9 shrink-0 place-items-center rounded-lg bg-primary text-primary-foreground">
        <Megaphone aria-hidden className="size-4.5" />
      </span>
      <div className="min-w-0 flex-1">
        <p className="flex flex-wrap items-center gap-x-2 text-xs text-muted-foreground">
          <span className="font-medium">{t('Session Announcement')}</span>
          <Badge variant="secondary">{describeRoomRole(t, senderRole)}</Badge>
          <NoticeTime at={timestamp} />
        </p>
        <p className="mt-0.5 max-h-48 overflow-y-auto text-base font-medium whitespace-pre-line wrap-anywhere">
          {text}
        </p>
      </div>
      <Button
        variant="ghost"
        size="icon"
        aria-label={t('Dismiss')}
        className="text-muted-foreground"
        onClick={() => onDismiss(messageId)}
      >
        <X aria-hidden />
      </Button>
      <span aria-hidden className="hv-announcement-time" style={{ animationDuration: `${SHOWN_MS}ms` }} />
    </section>
  )
}

/** The announcements that have come in, each for ten seconds. */
export default function SessionAnnouncementNotices() {
  const announcements = announcementsOf(useStudio())
  // The id as key ties each card to its own announcement. With keys by position, dismissing the
  // first card would pass the second announcement to it and start that one's time again.
  return useLive(announcements).map((broadcast) => (
    <SessionAnnouncementCard
      key={broadcast.messageId}
      broadcast={broadcast}
      onDismiss={announcements.dismiss}
    />
  ))
}
