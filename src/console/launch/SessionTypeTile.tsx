/*
 * Draws a decorative tile for a session type, hidden from screen readers, so the type must also be
 * told in text where it matters.
 */
import { Film, Radio, Video } from 'lucide-react'
import { themeOfSessionType } from '@/dashboard/sessions/sessionTypeThemes'
import { cn } from '@/lib/look/classNames'

/**
 * Both spellings of a live stream share one icon. A type without an entry gets the Video icon.
 */
const ICONS = new Map([
  ['webinar', Film],
  ['livestream', Radio],
  ['live_stream', Radio],
])

/** The icon of a type of session on its gradient. */
export function SessionTypeTile({ type, className }: { type: string; className?: string }) {
  const Icon = ICONS.get(type) ?? Video
  return (
    <span
      aria-hidden
      className={cn('grid size-9 shrink-0 place-items-center rounded-lg text-white', className)}
      style={{ background: themeOfSessionType(type).grad }}
    >
      <Icon className="size-1/2" />
    </span>
  )
}
