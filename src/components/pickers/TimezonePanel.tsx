/*
 * Lists time zones with their clock times and offsets, narrows them by a search text and reports
 * the picked one. describedAt determines the list, now only the clock shown in each row, so a
 * passing minute does not rebuild the list. To open fast, the first render holds only a slice
 * around the chosen zone, and the rest follows in a deferred render. Zones are compared by key,
 * while onPick receives the id.
 */
import { Check, LocateFixed } from 'lucide-react'
import {
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type ReactNode,
} from 'react'
import {
  Command,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
} from '@/components/ui/Command'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { describeTimeZone, type TimeZoneEntry } from '@/lib/time/describeTimeZone'
import { formatZoneClockTime } from '@/lib/time/formats'
import { getBrowserTimeZone } from '@/lib/time/timeZones'
import { listTimeZones, searchTimeZones } from '@/lib/time/zoneList'

interface TimezonePanelProps {
  /** Current name of the chosen zone. */
  selectedKey?: string
  now: Date
  /** The date whose offsets are listed. */
  describedAt: Date
  /** Larger field and rows, for thumbs. */
  isLarge: boolean
  onPick: (zone: string) => void
}

/** More rows than fit when the list opens; the others follow a moment later. */
const FIRST_ROWS = 24

/** Puts the chosen zone in the middle of the list when it opens, and keeps it there while the other rows arrive. */
function useCenterOnChosen(isAllShown: boolean) {
  // The effect runs before the browser paints, so the list is never seen at the wrong position. It
  // runs again when isAllShown changes, because rows added above the chosen one push it down.
  const listRef = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const list = listRef.current
    // This matches the attribute whatever its value. Rows that are not chosen must therefore leave
    // it out with undefined, as React would write false as text and the first row would match.
    const row = list?.querySelector<HTMLElement>('[data-chosen]')
    if (!list || !row) return
    // For a row at 1000 with a height of 48 in a list 340 high: 1000 - (340 - 48) / 2 = 854.
    list.scrollTop = row.offsetTop - (list.clientHeight - row.offsetHeight) / 2
  }, [isAllShown])
  return listRef
}

/** The searchable list of zones. It lives as long as it is open, so each opening starts with an empty search. */
export function TimezonePanel({ selectedKey, now, describedAt, isLarge, onPick }: TimezonePanelProps) {
  const t = useTranslation()
  const [query, setQuery] = useState('')
  const searchRef = useRef<HTMLInputElement>(null)
  useEffect(() => searchRef.current?.focus(), [])
  // The browser may report another name for a zone than the list uses, so its key is what gets
  // compared.
  const [browserKey] = useState(() => describeTimeZone(getBrowserTimeZone()).key)
  // A number, because a Date is compared by identity: an equal but new object would rebuild the
  // list.
  const describedMs = describedAt.getTime()
  const zones = useMemo(() => listTimeZones(new Date(describedMs)), [describedMs])
  const isSearching = query.trim() !== ''
  // The deferred value is false in the first render and true in the one React schedules after it.
  // A search shows all its matches at once.
  const isAllShown = useDeferredValue(true, false) || isSearching
  // Matching is done here, so the Command's own filter is turned off; otherwise it would filter
  // the results a second time.
  const found = useMemo(() => searchTimeZones(query, zones), [query, zones])
  const selectedAt = zones.findIndex(({ key }) => key === selectedKey)
  // Half of the slice lies before the chosen zone: index 200 gives rows 188 to 211. Without a
  // chosen zone the index is -1, and Math.max turns -13 into 0. The index comes from zones but
  // cuts found, so a blank search must return the zones in their own order.
  const firstRow = Math.max(0, selectedAt - FIRST_ROWS / 2)
  const shown = isAllShown ? found : found.slice(firstRow, firstRow + FIRST_ROWS)
  const listRef = useCenterOnChosen(isAllShown)
  // Left out when the browser's zone is chosen already or is not in the list. The zone also stays
  // in the full list, so this extra row gets a value with a prefix of its own.
  const here = browserKey === selectedKey ? undefined : zones.find(({ key }) => key === browserKey)
  const rowProps = { selectedKey, now, isLarge, onPick }

  return (
    <Command
      defaultValue={zones[selectedAt]?.id}
      shouldFilter={false}
      loop
      label={t('Search timezones')}
      className="min-h-0 flex-1"
    >
      <CommandInput
        ref={searchRef}
        value={query}
        onValueChange={setQuery}
        aria-label={t('Search timezones')}
        placeholder={t('Search city, country or offset')}
        className={cn(isLarge && 'h-12 text-base')}
      />
      <CommandList ref={listRef} className={isLarge ? 'max-h-none flex-1' : 'md:max-h-[340px]'}>
        <CommandEmpty className="wrap-anywhere">
          {t('No timezone matches "{query}". Try a nearby city or an offset like +5:30.', {
            query: query.trim(),
          })}
        </CommandEmpty>
        {!isSearching && here && (
          <CommandGroup heading={t('Where you are now')}>
            <ZoneRow
              {...rowProps}
              entry={here}
              value={`here:${here.id}`}
              hint={
                <>
                  <LocateFixed aria-hidden className="size-3!" />
                  {t('Use my current timezone')}
                </>
              }
            />
          </CommandGroup>
        )}
        {shown.length > 0 && (
          <CommandGroup heading={isSearching ? undefined : t('All timezones')}>
            {shown.map((entry) => (
              <ZoneRow key={entry.key} {...rowProps} entry={entry} value={entry.id} />
            ))}
          </CommandGroup>
        )}
      </CommandList>
    </Command>
  )
}

interface ZoneRowProps extends Pick<TimezonePanelProps, 'selectedKey' | 'now' | 'isLarge' | 'onPick'> {
  entry: TimeZoneEntry
  /** Unique in the list, where a zone can have more than one row. */
  value: string
  hint?: ReactNode
}

/**
 * Rows outside the view are not rendered in full by the browser; the 48px stand in for their
 * height until they have been drawn once.
 */
function ZoneRow({ entry, value, hint, selectedKey, now, isLarge, onPick }: ZoneRowProps) {
  return (
    <CommandItem
      value={value}
      data-chosen={entry.key === selectedKey || undefined}
      onSelect={() => onPick(entry.id)}
      className={cn(
        'gap-3 [contain-intrinsic-size:auto_48px] [content-visibility:auto]',
        isLarge && 'min-h-14 text-base',
      )}
    >
      <Check aria-hidden className={cn('text-highlight', entry.key !== selectedKey && 'invisible')} />
      <span className="flex min-w-0 flex-1 flex-col">
        <span className="truncate">{entry.city}</span>
        <span className="flex items-center gap-1 truncate text-xs text-muted-foreground">
          {hint ?? (entry.longName || entry.region)}
        </span>
      </span>
      <span className="flex shrink-0 flex-col items-end text-xs text-muted-foreground tabular-nums">
        <time className="text-sm text-foreground">{formatZoneClockTime(entry.id, now)}</time>
        {entry.offset}
      </span>
    </CommandItem>
  )
}
