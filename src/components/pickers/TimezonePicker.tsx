/*
 * Shows the chosen time zone on a button and opens the searchable list in a drawer on narrow
 * screens or a popover on wide ones. Both share the same trigger, panel and open state. The drawer
 * and the panel are loaded on demand, while the list's data is prepared as soon as the field is
 * enabled. A pick closes the list, and only a changed zone is reported and confirmed by a short
 * flash.
 */
import { ChevronsUpDown, Globe } from 'lucide-react'
import { Suspense, useEffect, useRef, useState, type ComponentProps } from 'react'
import { FailedToOpen } from '@/components/parts/FailedToOpen'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { Skeleton } from '@/components/ui/Skeleton'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { cn } from '@/lib/look/classNames'
import { useIsNarrowViewport } from '@/lib/look/mediaQueries'
import { describeTimeZone, type TimeZoneEntry } from '@/lib/time/describeTimeZone'
import { formatZoneClockTime } from '@/lib/time/formats'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { getHalfHour, prepareTimeZones, toHalfHourStart } from '@/lib/time/zoneList'
import { PICKER_TRIGGER_CLASSES } from './pickerTrigger'

const TimezoneDrawer = lazyPage(() => import('./TimezoneDrawer'))
/**
 * The module has a named export, but lazy loading expects a default one.
 */
const TimezonePanel = lazyPage(async () => ({ default: (await import('./TimezonePanel')).TimezonePanel }))

/**
 * Equal to the 0.7s spin of the globe in ZoneTrigger. Change both together, or the spin is cut off
 * or the highlight outlasts it.
 */
const FLASH_MS = 700

export interface TimezonePickerProps {
  id?: string
  /** Name of the chosen zone, or empty. */
  value?: string | null
  onChange: (zone: string) => void
  disabled?: boolean
  label?: string
  className?: string
}

/** A short "got it" after a pick. */
function useFlash(): [isFlashing: boolean, flash: () => void] {
  const [isFlashing, setIsFlashing] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  // Stops the timer if the field goes away during a flash.
  useEffect(() => () => clearTimeout(timer.current), [])
  const flash = (): void => {
    // Without this, the timer of an earlier pick would end the new flash too soon.
    clearTimeout(timer.current)
    setIsFlashing(true)
    timer.current = setTimeout(() => setIsFlashing(false), FLASH_MS)
  }
  return [isFlashing, flash]
}

/** Finds a time zone by city, country or offset. */
export function TimezonePicker({
  id,
  value,
  onChange,
  disabled = false,
  label,
  className,
}: TimezonePickerProps) {
  const t = useTranslation()
  const now = useMinuteBoundaryClock()
  // Moves in coarser steps than now, so the offsets and the list are not worked out again each
  // minute.
  const describedAt = toHalfHourStart(getHalfHour(now))
  // Null and an empty name both count as no choice.
  const selected = value ? describeTimeZone(value, describedAt) : undefined
  const [isOpen, setIsOpen] = useState(false)
  const [isFlashing, flash] = useFlash()
  const isNarrow = useIsNarrowViewport()
  // describedAt may be a new object on each render; the number changes only with the moment
  // itself, so the effect does not run needlessly.
  const describedMs = describedAt.getTime()
  // Whatever prepareTimeZones returns becomes the effect's cleanup, so it has to be a function or
  // undefined. A disabled field cannot open its list and prepares nothing.
  useEffect(() => (disabled ? undefined : prepareTimeZones(new Date(describedMs))), [disabled, describedMs])

  // Compares names, not keys: if value is another name of the same zone, picking that zone still
  // counts as a change.
  const pick = (zone: string): void => {
    setIsOpen(false)
    if (zone === value) return
    onChange(zone)
    flash()
  }
  // Also stands in while the drawer's code loads, so the field keeps its place and look.
  const trigger = (
    <ZoneTrigger
      id={id}
      disabled={disabled}
      label={label}
      className={className}
      {...{ selected, now, isFlashing }}
    />
  )
  // Only an element so far; its code is requested when the popover or drawer renders it. The
  // boundary keeps a failed load inside the list, and its message can close the list again.
  const panel = (
    <PartBoundary
      id="timezones"
      pending={<Skeleton className="h-80" />}
      failed={<FailedToOpen isInForm onSaid={() => setIsOpen(false)} />}
    >
      <TimezonePanel
        selectedKey={selected?.key}
        now={now}
        describedAt={describedAt}
        isLarge={isNarrow}
        onPick={pick}
      />
    </PartBoundary>
  )

  if (isNarrow) {
    return (
      <Suspense fallback={trigger}>
        <TimezoneDrawer open={isOpen} onOpenChange={setIsOpen} trigger={trigger}>
          {panel}
        </TimezoneDrawer>
      </Suspense>
    )
  }
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>{trigger}</PopoverTrigger>
      <PopoverContent
        align="start"
        aria-label={label || t('Timezone')}
        className="w-(--radix-popover-trigger-width) min-w-[340px] overflow-hidden p-0"
      >
        {panel}
      </PopoverContent>
    </Popover>
  )
}

interface ZoneTriggerProps extends ComponentProps<'button'> {
  selected?: TimeZoneEntry
  now: Date
  label?: string
  isFlashing: boolean
}

/**
 * Through asChild the popover or drawer passes its handlers and ref in props, so without the
 * spread the button would open nothing. The spread comes first so that the attributes set after it
 * win.
 */
function ZoneTrigger({ selected, now, label, isFlashing, className, disabled, ...props }: ZoneTriggerProps) {
  const t = useTranslation()
  // The aria-label replaces the button's content for screen readers, so it has to repeat the city
  // and offset.
  const name = selected ? `${selected.city}, ${selected.offset}` : t('Not set')
  return (
    <button
      {...props}
      type="button"
      disabled={disabled}
      aria-haspopup="dialog"
      aria-label={`${label || t('Timezone')}: ${name}`}
      className={cn(
        PICKER_TRIGGER_CLASSES,
        'gap-3 py-2 transition-all',
        isFlashing && 'border-highlight ring-2 ring-highlight/40',
        className,
      )}
    >
      <Globe
        aria-hidden
        className={cn(isFlashing && 'text-highlight! motion-safe:animate-[spin_0.7s_var(--ease-out)]')}
      />
      <span className="flex min-w-0 flex-1 flex-col">
        <span className={cn('truncate', !selected && 'text-muted-foreground')}>
          {selected?.city ?? t('Choose a timezone')}
        </span>
        <span className="truncate text-xs text-muted-foreground">
          {selected
            ? `${selected.offset} · ${selected.longName || selected.region}`
            : t('Type a city, country or offset')}
        </span>
      </span>
      {selected && (
        <time className="shrink-0 text-sm text-muted-foreground">
          {formatZoneClockTime(selected.id, now)}
        </time>
      )}
      {!disabled && <ChevronsUpDown aria-hidden />}
    </button>
  )
}
