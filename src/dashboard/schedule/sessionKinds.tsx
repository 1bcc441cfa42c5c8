import { type LucideIcon, Presentation, Radio, Video } from 'lucide-react'
import { themeOfSessionType } from '@/dashboard/sessions/sessionTypeThemes'
import { text } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

/** The three kinds of session, with their icons and their colors in the calendar. */
export const SESSION_KINDS = {
  meeting: { label: text('Meeting'), icon: Video, color: '#a855f7' },
  webinar: { label: text('Webinar'), icon: Presentation, color: '#3b82f6' },
  live_stream: { label: text('Live Stream'), icon: Radio, color: '#ef4444' },
} satisfies Record<string, { label: string; icon: LucideIcon; color: string }>

export type SessionKind = keyof typeof SESSION_KINDS

/** The kind of a session's type; a meeting for a type that is none of them. */
export function kindOfType(type: string): SessionKind {
  if (type === 'webinar') return type
  return type === 'live_stream' || type === 'livestream' ? 'live_stream' : 'meeting'
}

/** The icon of a kind on its gradient. */
export function SessionKindTile({ type, className }: { type: string; className?: string }) {
  const { icon: Icon } = SESSION_KINDS[kindOfType(type)]
  return (
    <span
      className={cn('grid size-10 shrink-0 place-items-center rounded-xl text-white', className)}
      style={{ background: themeOfSessionType(type).grad }}
    >
      <Icon aria-hidden className="size-1/2" />
    </span>
  )
}
