/*
 * Supplies the pieces that clip editors are put together from: a name field, a card for the chosen
 * file, previews with and without a file, and the fields that trim a clip. They keep no state of
 * their own; values come in as props and changes go out through callbacks. `durationChip` and
 * `FilePreview` work as a pair, as the empty text for an unknown length is dropped from the chips.
 */
import type { LucideIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { formatMinuteClock } from '@/lib/time/formats'
import type { Trim } from '../../records/media/playback'
import { EditorSection, NumberField } from '../shared/controls'

/** An editor's first field. */
export function NameField(props: ComponentProps<typeof TextField>) {
  // oxlint-disable-next-line jsx-a11y/no-autofocus -- the dialog opens on its first field
  return <TextField autoFocus {...props} />
}

/**
 * Every part is optional and is drawn only if it is given, apart from the line for `facts`, whose
 * element is there even when empty.
 */
interface SourceCardProps {
  /** A player or a picture over the card's whole width. */
  media?: ReactNode
  /** A small picture or an icon before the texts. */
  mark?: ReactNode
  title?: string
  facts?: ReactNode
  /**
   * The button for this exists only when a handler is passed, so leaving it out makes the file one
   * that can't be replaced. `onRemove` works the same way.
   */
  onReplace?: () => void
  onRemove?: () => void
}

/** The file that an editor holds, with what can be done to it. */
export function SourceCard({ media, mark, title, facts, onReplace, onRemove }: SourceCardProps) {
  const t = useTranslation()
  return (
    <div className="overflow-hidden rounded-xl border bg-field">
      {media && <div className="border-b">{media}</div>}
      <div className="flex flex-wrap items-center gap-3 p-3">
        {mark && (
          <span className="grid size-12 shrink-0 place-items-center overflow-hidden rounded-lg bg-primary/15 text-highlight">
            {mark}
          </span>
        )}
        <div className="min-w-24 flex-1">
          {title && <p className="truncate text-sm font-semibold">{title}</p>}
          <div className="text-xs text-muted-foreground">{facts}</div>
        </div>
        <div className="flex gap-2">
          {onReplace && (
            <Button type="button" variant="outline" size="sm" onClick={onReplace}>
              {t('Replace')}
            </Button>
          )}
          {onRemove && (
            <Button type="button" variant="ghost" size="sm" onClick={onRemove}>
              {t('Remove')}
            </Button>
          )}
        </div>
      </div>
    </div>
  )
}

/** What a preview says while there is no file. */
export function EmptyPreview({ icon: Icon, children }: { icon: LucideIcon; children: ReactNode }) {
  // The prop is renamed to `Icon` because JSX takes a lowercase tag for an HTML element, not for a
  // component.
  return (
    <div className="flex size-full flex-col items-center justify-center gap-3 p-6 text-center text-sm text-muted-foreground">
      <Icon aria-hidden className="size-10 opacity-60" strokeWidth={1.25} />
      <div className="max-w-64">{children}</div>
    </div>
  )
}

/** A file's preview with its name and a few facts; empty ones are left out. */
export function FilePreview({
  name,
  chips,
  children,
}: {
  name: string
  /**
   * The texts double as React keys, so those that aren't empty have to differ from each other.
   */
  chips: readonly string[]
  children: ReactNode
}) {
  return (
    <div className="flex min-h-full flex-col items-center justify-center gap-3 p-5">
      <div className="w-full max-w-lg">{children}</div>
      <p className="mt-1 max-w-full truncate font-semibold">{name}</p>
      <ul className="flex flex-wrap justify-center gap-1.5">
        {chips.filter(Boolean).map((chip) => (
          <li key={chip} className="rounded-full bg-white/10 px-2.5 py-1 text-xs text-white/80 tabular-nums">
            {chip}
          </li>
        ))}
      </ul>
    </div>
  )
}

/**
 * A length of 0, a negative one or NaN fails the comparison and gives an empty text instead of a
 * clock reading.
 */
export const durationChip = (seconds: number): string => (seconds > 0 ? formatMinuteClock(seconds) : '')

interface TrimFieldsProps {
  title: string
  /**
   * Length of the whole clip in seconds; 0 or less counts as unknown.
   */
  duration: number
  trim: Trim
  /**
   * Receives just the end that was changed, so the caller has to merge it into the trim it holds.
   */
  onChange: (change: Partial<Trim>) => void
}

/** Where a clip starts and ends; nothing while its length is unknown. */
export function TrimFields({ title, duration, trim, onChange }: TrimFieldsProps) {
  const t = useTranslation()
  // Comes after `useTranslation`, because hooks must run in the same order on every render,
  // including the one in which the length becomes known.
  if (duration <= 0) return null
  // A trim without an end runs to the end of the clip, so the field shows the full length.
  const end = trim.end_at ?? duration
  // Shows the number of seconds as a clock reading too, since the field itself counts in plain
  // seconds.
  const unitOf = (seconds: number) => `${t('sec')} (${formatMinuteClock(seconds)})`
  // An end equal to the start counts as too early as well: 10 to 10 leaves nothing to play. The
  // value is kept and only explained in the help text.
  const endsTooEarly = end <= trim.start_at
  // Both ends are rounded down to whole seconds. For a clip of 60.8 seconds, an end typed as 45.9
  // becomes 45, while 0.5 becomes 0, which `||` replaces with the full 60.8. So an end of 0 is
  // never passed on, whereas a start of 0 is an ordinary value. The start may go up to one second
  // before the clip's end.
  return (
    <EditorSection title={title} description={t('(Duration: {time})', { time: formatMinuteClock(duration) })}>
      <div className="grid gap-4 sm:grid-cols-2">
        <NumberField
          label={t('Start At')}
          value={trim.start_at}
          min={0}
          max={duration - 1}
          unit={unitOf(trim.start_at)}
          onChange={(start) => onChange({ start_at: Math.floor(start) })}
        />
        <NumberField
          label={t('End At')}
          help={endsTooEarly ? t('This is not after the start, so it plays to the end.') : undefined}
          value={end}
          min={0}
          max={duration}
          unit={unitOf(end)}
          onChange={(typed) => onChange({ end_at: Math.floor(typed) || duration })}
        />
      </div>
    </EditorSection>
  )
}
