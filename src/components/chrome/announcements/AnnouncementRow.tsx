/*
 * Draws one announcement as a bar: its variant is turned into a tone and an icon, the message
 * fills the line, and a link follows if there is a usable one. It keeps no state of its own and
 * hands closing to its caller.
 */
import { X } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { safeLink } from '@/lib/safety/safeLink'
import { ChromeBar } from '../ChromeBar'
import type { PlatformAnnouncement } from './announcements'
import { announcementStyleOf } from './announcementStyles'

export interface AnnouncementRowProps {
  announcement: PlatformAnnouncement
  /**
   * Runs for both kinds of closing. The row only words the button's label by `dismissible`, so the
   * caller must decide whether the closing is remembered.
   */
  onClose: () => void
}

export function AnnouncementRow({ announcement, onClose }: AnnouncementRowProps) {
  const t = useTranslation()
  const { message, link_url, link_label, variant, dismissible } = announcement
  // An unknown or missing variant gets the info style. 'error' and 'critical' become urgent, whose
  // tone 'error' also lets the message wrap on wide screens.
  const { tone, icon } = announcementStyleOf(variant)
  // The address comes from data, so href gets only what safeLink returns; if that is empty, the
  // link is left out together with its label and the message still shows.
  const link = safeLink(link_url)
  return (
    <ChromeBar
      tone={tone}
      icon={icon}
      isOneLine
      actions={
        <button
          type="button"
          onClick={onClose}
          aria-label={
            dismissible === false ? t('Hide announcement for this session') : t('Dismiss announcement')
          }
          className="focus-ring -mr-3.5 grid size-11 place-items-center rounded-lg text-muted-foreground transition-colors hover:text-foreground"
        >
          <X aria-hidden className="size-4" />
        </button>
      }
    >
      {/* Text wraps instead of being cut off on phones, which show no tooltip, and in alarms. */}
      <div className="flex min-w-0 gap-x-2.5 max-sm:flex-col max-sm:items-start sm:items-center">
        <span
          className={cn('min-w-0 py-2.5 wrap-anywhere', tone !== 'error' && 'sm:truncate')}
          title={message}
        >
          {message}
        </span>
        {link && (
          <a
            href={link}
            target="_blank"
            rel="noopener noreferrer"
            className="focus-ring max-w-full shrink-0 truncate rounded-sm py-3 max-sm:-mt-4 sm:max-w-64 font-medium underline underline-offset-4 hover:no-underline"
          >
            {link_label || t('Learn more')}
          </a>
        )}
      </div>
    </ChromeBar>
  )
}
