import { CalendarDays, History, type LucideIcon, Plus } from 'lucide-react'
import { text } from '@/lib/language/translate'

interface SessionSection {
  id: 'CREATE' | 'UPCOMING' | 'MEETING_HISTORY'
  label: string
  icon: LucideIcon
  subtitle?: string
  /** The first is written into the address; the others lead here too. */
  tabs: readonly [string, ...string[]]
}

const MEETING_HISTORY: SessionSection = {
  id: 'MEETING_HISTORY',
  label: text('Meeting History'),
  icon: History,
  subtitle: text('Review past meetings, watch recordings, and access AI summaries'),
  tabs: ['meeting-history', 'history', 'sessions'],
}

/** The views of the Sessions page. The recordings and the clips are sub-tabs of the console. */
const SESSION_SECTIONS: readonly SessionSection[] = [
  { id: 'CREATE', label: text('New session'), icon: Plus, tabs: ['new-session'] },
  { id: 'UPCOMING', label: text('Upcoming'), icon: CalendarDays, tabs: ['schedule', 'upcoming', 'webinars'] },
  MEETING_HISTORY,
]

/** The views that somebody is offered, and the one that a `tab` value names: the history when it names none of them. */
export function chooseSessionSection(tab: string, allowScheduling: boolean) {
  const offered = allowScheduling ? SESSION_SECTIONS : [MEETING_HISTORY]
  return { offered, current: offered.find(({ tabs }) => tabs.includes(tab)) ?? MEETING_HISTORY }
}
