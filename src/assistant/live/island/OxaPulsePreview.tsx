import { Square } from 'lucide-react'
import { oxaNoteColor } from '@protocol/oxa/workspace'
import { useTranslation } from '@/lib/language/translate'
import { OXA_VIEW_ICONS } from '../../face/viewIcons'
import type { OxaWorkspacePulse } from '../../workspace/workspacePulse'

/**
 * The delay is the index times this, so the third note drops in after 2 × 80 = 160 ms.
 */
const NOTE_STAGGER_MS = 80
const TODO_STAGGER_MS = 70
/**
 * Notes at even positions lean left by this angle and those at odd positions lean right.
 */
const TILT_DEGREES = 2.5

/**
 * Picks the member of the pulse union with this view, so the components below get its fields
 * without a cast.
 */
type Pulse<View> = Extract<OxaWorkspacePulse, { view: View }>

const StickyNotes = ({ notes, more }: Pulse<'board'>) => (
  <div className="flex items-center gap-2">
    {notes.map(({ id, text, color }, index) => (
      <div
        key={id}
        className="oxa-drop h-18 w-24 rounded-md p-2 text-[0.6875rem] leading-tight font-medium shadow-float"
        style={{
          background: oxaNoteColor(color).paper,
          color: oxaNoteColor(color).ink,
          rotate: `${index % 2 === 0 ? -TILT_DEGREES : TILT_DEGREES}deg`,
          animationDelay: `${index * NOTE_STAGGER_MS}ms`,
        }}
      >
        <p className="line-clamp-3 wrap-anywhere">{text}</p>
      </div>
    ))}
    {more > 0 && <span className="oxa-float rounded-full px-2 py-0.5 text-xs tabular-nums">+{more}</span>}
  </div>
)

/**
 * The more count stands for items beyond those listed; at 0 its row is left out.
 */
function Todos({ todos, more }: Pulse<'todos'>) {
  const t = useTranslation()
  return (
    <ul className="oxa-float flex w-72 max-w-full flex-col gap-1.5 rounded-xl px-3 py-2 text-xs">
      {todos.map(({ id, text, owner }, index) => (
        <li
          key={id}
          className="oxa-slide flex items-center gap-2"
          style={{ animationDelay: `${index * TODO_STAGGER_MS}ms` }}
        >
          <Square className="size-3.5 shrink-0 text-highlight" />
          <span className="min-w-0 grow truncate">{text}</span>
          {owner && <span className="max-w-20 shrink-0 truncate text-muted-foreground">{owner}</span>}
        </li>
      ))}
      {more > 0 && <li className="text-muted-foreground">{t('+{count} more', { count: more })}</li>}
    </ul>
  )
}

/** A glimpse of what the assistant has just put into the workspace. */
export function OxaPulsePreview({ pulse }: { pulse: OxaWorkspacePulse }) {
  const t = useTranslation()
  if (pulse.view === 'board') return <StickyNotes {...pulse} />
  if (pulse.view === 'todos') return <Todos {...pulse} />
  const Icon = OXA_VIEW_ICONS[pulse.view]
  // Stands in for a missing title and also for an empty one, because the line below uses || and
  // not ??.
  const untitled = pulse.view === 'plan' ? t('Plan') : t('Diagram')
  return (
    <p className="oxa-float oxa-drop flex max-w-72 items-center gap-2 rounded-xl px-3 py-2 text-xs">
      <Icon className="size-3.5 shrink-0 text-highlight" />
      <span className="truncate">{pulse.view === 'notes' ? pulse.text : pulse.title || untitled}</span>
    </p>
  )
}
