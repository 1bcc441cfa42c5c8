import { Plus, Trash2 } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { useHasJustMoved } from '@/lib/time/useHasJustMoved'
import type { BreakoutHost } from '../BreakoutHost'

const COLORS = [
  'bg-violet-500',
  'bg-sky-500',
  'bg-emerald-500',
  'bg-pink-500',
  'bg-orange-500',
  'bg-teal-500',
  'bg-indigo-500',
  'bg-lime-500',
]
const TIMER_MINUTES = [1, 2, 3, 5, 10, 15, 20, 30, 45, 60]

/** The part of the dialog that scrolls between its title and its buttons. */
export const PHASE_BODY = '-mx-6 flex min-h-0 flex-col gap-4 overflow-y-auto px-6 py-1'
export const ROOM_GRID = 'grid grid-cols-1 content-start gap-3 sm:grid-cols-2'
export const SECTION_TITLE = 'text-sm font-semibold'

/** The color of the room at a place in the list; amber for a room that is no longer in it. */
export function RoomDot({ index }: { index: number }) {
  const color = COLORS[index % COLORS.length] ?? 'bg-warning'
  return <span aria-hidden className={cn('size-2.5 shrink-0 rounded-full', color)} />
}

/** A person's first letter in a circle. */
export function Initial({ name, className }: { name: string; className?: string }) {
  return (
    <span
      title={name}
      className={cn(
        'grid size-7 shrink-0 place-items-center rounded-full bg-primary text-xs font-semibold text-primary-foreground',
        className,
      )}
    >
      {Array.from(name.trim())[0]?.toUpperCase() ?? '?'}
    </span>
  )
}

interface MinutesSelectProps {
  label: string
  minutes: number | null
  choices?: readonly number[]
  onChange: (minutes: number) => void
}

/** A choice of whole minutes. */
export function MinutesSelect({ label, minutes, choices = TIMER_MINUTES, onChange }: MinutesSelectProps) {
  const t = useTranslation()
  return (
    <ChoiceSelect
      aria-label={label}
      className="h-8 w-26 shrink-0"
      placeholder={t('None')}
      value={String(minutes ?? '')}
      choices={choices.map((count) => [String(count), t('{count} min', { count })])}
      onChange={(chosen) => onChange(Number(chosen))}
    />
  )
}

/** The line of a room's card that holds its own timer. */
export function RoomTimer({ name, ...choice }: { name: string } & Omit<MinutesSelectProps, 'label'>) {
  const t = useTranslation()
  return (
    <div className="flex items-center justify-between gap-2 text-sm text-muted-foreground [&_button]:text-foreground">
      {t('Timer:')}
      <MinutesSelect label={t('Timer of {name}', { name })} {...choice} />
    </div>
  )
}

interface DeleteRoomButtonProps {
  name: string
  /** The room's place in the list. */
  index: number
  isDeleting?: boolean
  /** Absent while another request runs. */
  onDelete: (() => void) | undefined
}

/** The bin at the end of a room's title. */
export function DeleteRoomButton({ name, index, isDeleting, onDelete }: DeleteRoomButtonProps) {
  const t = useTranslation()
  const hasJustMoved = useHasJustMoved(index)
  return (
    <Button
      variant="ghost"
      size="icon"
      aria-label={t('Delete {name}', { name })}
      className="size-8 text-muted-foreground hover:text-destructive"
      disabled={!onDelete || hasJustMoved}
      onClick={onDelete}
    >
      {isDeleting ? <Spinner /> : <Trash2 aria-hidden />}
    </Button>
  )
}

/** Adds a room to the draft or to the running session. */
export function AddRoomButton({ host }: { host: BreakoutHost }) {
  const t = useTranslation()
  const busy = useLive(host.busy)
  return (
    <Button variant="outline" disabled={!!busy} onClick={() => void host.handleBreakoutAddRoom()}>
      {busy === 'add' ? <Spinner /> : <Plus aria-hidden />}
      {t('Add Room')}
    </Button>
  )
}
