/*
 * Draws a meeting note's heading and its card in the list, and holds the table of meeting types
 * that both the heading and the type filter read. The heading takes its title as `children`, so
 * the card can pass a button and the detail page an `h1` while type, date, length and people look
 * the same in both. Missing dates and lengths become a dash.
 */
import { Calendar, ChevronRight, Clock, Lightbulb, type LucideIcon, SquareCheck, Users } from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge } from '@/components/ui/Badge'
import { fillSentence } from '@/lib/language/fillSentence'
import { text, useTranslation } from '@/lib/language/translate'
import { formatDay, formatMinutes } from '@/lib/time/formats'
import { withNames } from '@/recordings/record/namesIn'
import type { MeetingNote } from './meetingNote'

/**
 * Both the last entry of the table and the fallback for a type that the table doesn't know, so it
 * stands apart under its own name.
 */
const OTHER = { key: 'other', label: text('Meeting'), icon: '📝', tone: 'text-muted-foreground' }

/** In the order of the type menu. */
export const MEETING_TYPES = [
  { key: 'sales', label: text('Sales Call'), icon: '💰', tone: 'text-green-700 dark:text-green-300' },
  { key: 'coaching', label: text('Coaching'), icon: '🎯', tone: 'text-purple-700 dark:text-purple-300' },
  { key: 'internal', label: text('Internal'), icon: '👥', tone: 'text-blue-700 dark:text-blue-300' },
  { key: 'webinar', label: text('Webinar'), icon: '📺', tone: 'text-orange-800 dark:text-orange-300' },
  { key: 'client_strategy', label: text('Strategy'), icon: '📊', tone: 'text-cyan-700 dark:text-cyan-300' },
  { key: 'podcast', label: text('Podcast'), icon: '🎙️', tone: 'text-pink-700 dark:text-pink-300' },
  OTHER,
]

/**
 * `||` turns an empty result into the dash as well as a missing one.
 */
const formatMeetingDate = (time: string | null): string => formatDay(time, { english: 'en-US' }) || '-'

/**
 * Zero minutes is shown as unknown, not as a length of 0.
 */
const formatDurationMinutes = (minutes: number): string => (minutes ? formatMinutes(minutes) : '-')

/**
 * Puts the number in bold inside a translated sentence. The sentence must still contain `{count}`,
 * which is why the callers translate it without giving a count: "{count} decisions" with 3 becomes
 * a bold 3 followed by "decisions".
 */
const highlightCount = (sentence: string, count: number) =>
  fillSentence(sentence, { count: <b className="font-semibold text-foreground">{count}</b> })

/**
 * The outer limit on width and the inner `truncate` work together: a long text is cut with an
 * ellipsis, and the icon keeps its size.
 */
const Fact = ({ icon: Icon, children }: { icon: LucideIcon; children: ReactNode }) => (
  <span className="inline-flex max-w-full items-center gap-1.5">
    <Icon aria-hidden className="size-3.5 shrink-0" />
    <span className="truncate">{children}</span>
  </span>
)

/** A note's type, its title as `children`, and when, how long and with how many it took place. */
export function MeetingNoteHeading({ note, children }: { note: MeetingNote; children: ReactNode }) {
  const t = useTranslation()
  const count = note.participants.length
  // Only exactly 1 takes the singular, so an empty list reads "0 participants".
  const people = count === 1 ? t('{count} participant', { count }) : t('{count} participants', { count })
  // A type that is missing from the table gets the look and label of "Meeting". The tone sets just
  // the text colour, and the tile and badge take their tint from it through `bg-current`, so a new
  // type needs only one colour.
  const { label, icon, tone } = MEETING_TYPES.find(({ key }) => key === note.meeting_type) ?? OTHER
  return (
    <div className="flex min-w-0 items-center gap-3.5">
      <span
        aria-hidden
        className={`grid size-12 shrink-0 place-items-center rounded-xl bg-current/12 text-2xl ${tone}`}
      >
        {icon}
      </span>
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <div className="flex items-center justify-between gap-3">
          {children}
          <Badge variant="outline" className={`border-current/30 bg-current/10 ${tone}`}>
            {t(label)}
          </Badge>
        </div>
        <p className="flex flex-wrap items-center gap-x-2 text-xs text-muted-foreground sm:text-sm">
          <Fact icon={Calendar}>{formatMeetingDate(note.start_time)}</Fact>
          <span aria-hidden>•</span>
          <Fact icon={Clock}>{formatDurationMinutes(note.duration_minutes)}</Fact>
          <span aria-hidden className="max-sm:hidden">
            •
          </span>
          <Fact icon={Users}>{withNames(people, note.participants)}</Fact>
        </p>
      </div>
    </div>
  )
}

/** One meeting of the list. All of it opens the note. */
export function MeetingNoteCard({
  note,
  onOpen,
}: {
  note: MeetingNote
  /**
   * Receives the whole note and not its id, because the page shows the picked note at once and
   * fills in the rest later.
   */
  onOpen: (note: MeetingNote) => void
}) {
  const t = useTranslation()
  // Counts of zero are left out of the footer, so a note with neither tasks nor decisions shows
  // just the arrow there.
  const [tasks, decisions] = [note.action_items.length, note.decisions.length]
  // The title button's `after:` layer is stretched over the whole item, which must stay `relative`
  // for that. So a click anywhere on the card opens the note, while keyboards and screen readers
  // meet a single button named after the meeting.
  return (
    <li className="relative flex animate-fade-in flex-col justify-between gap-4 rounded-xl border bg-card p-4 transition hover:border-input motion-safe:hover:scale-101">
      <MeetingNoteHeading note={note}>
        <button
          type="button"
          className="min-w-0 truncate font-semibold outline-none after:absolute after:inset-0 after:z-1 after:rounded-xl after:outline-ring focus-visible:after:outline-2"
          onClick={() => onOpen(note)}
        >
          {note.title}
        </button>
      </MeetingNoteHeading>
      <p className="flex items-center gap-4 border-t pt-3 text-sm text-muted-foreground">
        {tasks > 0 && (
          <Fact icon={SquareCheck}>
            {highlightCount(tasks === 1 ? t('{count} action item') : t('{count} action items'), tasks)}
          </Fact>
        )}
        {decisions > 0 && (
          <Fact icon={Lightbulb}>
            {highlightCount(decisions === 1 ? t('{count} decision') : t('{count} decisions'), decisions)}
          </Fact>
        )}
        <ChevronRight aria-hidden className="ml-auto size-5" />
      </p>
    </li>
  )
}
