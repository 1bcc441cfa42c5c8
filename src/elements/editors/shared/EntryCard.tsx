/*
 * Draws one list entry as a card and reports a move or a removal as a whole new list. The card
 * holds no state: the order of the entries and whether this one is folded both belong to the
 * parent. `toSpliced` copies the array, so the list that was passed in is never changed.
 */
import { ArrowDown, ArrowUp, ChevronDown, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

interface EntryCardProps<Entry> {
  /** The whole list, and this entry's place in it. */
  entries: readonly Entry[]
  index: number
  /**
   * Also goes into the labels of the move and remove buttons, so that a screen reader can tell the
   * cards apart.
   */
  title: string
  /** Without it the entry is always open. */
  onToggle?: () => void
  /**
   * Set it to false where the list must keep this entry, as the card itself would let the last one
   * go.
   */
  canRemove?: boolean
  /**
   * Gets the full list in its new order, not just the entry that moved.
   */
  onChange: (entries: Entry[]) => void
  /** Its fields; nothing while it is folded. */
  children?: ReactNode
}

/** One entry of a list in an editor, with the buttons that move and remove it. */
export function EntryCard<Entry>({
  entries,
  index,
  title,
  onToggle,
  canRemove = true,
  onChange,
  children,
}: EntryCardProps<Entry>) {
  const t = useTranslation()
  // Takes the entry out, then puts it in at `next`, counted in the shortened list. For [A, B, C],
  // moving A down gives [B, C] and then [B, A, C]. `next` must not be negative: -1 would count
  // from the end and also give [B, A, C], so the up button is disabled on the first entry.
  const moveTo = (next: number) =>
    onChange(entries.toSpliced(index, 1).toSpliced(next, 0, ...entries.slice(index, index + 1)))
  return (
    <div className="rounded-xl border">
      <div className="flex min-h-12 items-center pr-1.5 pl-3.5">
        <h4 className="min-w-0 flex-1 truncate text-sm font-semibold">
          {onToggle ? (
            <button
              type="button"
              aria-expanded={Boolean(children)}
              onClick={onToggle}
              className="flex min-h-11 w-full items-center gap-2 -outline-offset-2"
            >
              <ChevronDown
                aria-hidden
                className={cn('size-4 shrink-0 text-muted-foreground', !children && '-rotate-90')}
              />
              <span className="truncate">{title}</span>
            </button>
          ) : (
            title
          )}
        </h4>
        {entries.length > 1 && (
          <>
            <Button
              variant="ghost"
              size="icon"
              aria-label={t('Move {name} up', { name: title })}
              disabled={index === 0}
              onClick={() => moveTo(index - 1)}
            >
              <ArrowUp aria-hidden />
            </Button>
            <Button
              variant="ghost"
              size="icon"
              aria-label={t('Move {name} down', { name: title })}
              disabled={index === entries.length - 1}
              onClick={() => moveTo(index + 1)}
            >
              <ArrowDown aria-hidden />
            </Button>
          </>
        )}
        {canRemove && (
          <Button
            variant="ghost"
            size="icon"
            aria-label={t('Remove {name}', { name: title })}
            onClick={() => onChange(entries.toSpliced(index, 1))}
          >
            <Trash2 aria-hidden />
          </Button>
        )}
      </div>
      {children && <div className="flex flex-col gap-4 border-t p-3.5">{children}</div>}
    </div>
  )
}
