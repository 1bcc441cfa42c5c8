/*
 * Draws a decorative square with the icon of a session type on that type's gradient, hidden from
 * screen readers.
 */
import { Film, Radio, Video } from 'lucide-react'
import { cn } from '@/lib/look/classNames'
import { themeOfSessionType } from '../sessionTypeThemes'

function TypeIcon({ type }: { type: string }) {
  if (type === 'webinar') return <Film />
  // Both spellings of a live stream get the same icon; any type not named here, not just a
  // meeting, falls back to the video icon.
  return type === 'livestream' || type === 'live_stream' ? <Radio /> : <Video />
}

/** The icon of a type of session on its gradient. */
export function SessionTypeTile({ type, className }: { type: string; className?: string }) {
  return (
    <span
      aria-hidden
      className={cn('grid size-9 shrink-0 place-items-center rounded-lg text-white *:size-1/2', className)}
      style={{ background: themeOfSessionType(type).grad }}
    >
      <TypeIcon type={type} />
    </span>
  )
}
