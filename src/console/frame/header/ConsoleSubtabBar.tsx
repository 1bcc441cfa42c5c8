/*
 * Shows the sub-tabs of the current section as a row that scrolls sideways, with a ticker of
 * recent activity beside it. The address holds the active sub-tab: a press goes to
 * `setConsoleTab`, and the new value comes back through `useConsoleAddress` to move the marker and
 * scroll the tab into view. Access filters the tabs first, and with none left the bar takes no
 * space.
 */
import { useEffect, useRef, useState } from 'react'
import { TickerStrip } from '@/components/charts/TickerStrip'
import { useGlidingMarker } from '@/components/ui/useGlidingMarker'
import { cn } from '@/lib/look/classNames'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { useConsoleAccess } from '../../access/WorkspaceProvider'
import { visibleSubtabs } from '../../navigation/navModel'
import { CONSOLE_SECTIONS, type ConsoleSubtab } from '../../navigation/sections'
import { useConsoleAddress } from '../../navigation/useConsoleAddress'
import { preloadHandlers } from '../../sections/screens'
import { useActivity } from '../live/useActivity'

/** Brings the active tab into view, and says whether more tabs lie to the right. */
function useTabRow(activeId: string | null) {
  const rowRef = useRef<HTMLElement>(null)
  const [hasMore, setHasMore] = useState(false)
  useEffect(() => {
    const row = rowRef.current
    if (!row || !activeId) return undefined
    // The browser may round the widths but give `scrollLeft` in fractions, so a rest of up to 1 px
    // counts as the end: 600 − 400 − 199.5 leaves 0.5, no more tabs.
    const measure = () => setHasMore(row.scrollWidth - row.clientWidth - row.scrollLeft > 1)
    // Inactive tabs carry `undefined`, not `false`, for this attribute. React would write `false`
    // out as text, and the selector would then find the first tab.
    row.querySelector('[data-active]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    // An observer also reports once when it starts, which gives the first measurement without a
    // call here.
    const sizes = new ResizeObserver(measure)
    sizes.observe(row)
    row.addEventListener('scroll', measure, { passive: true })
    return () => {
      sizes.disconnect()
      row.removeEventListener('scroll', measure)
    }
  }, [activeId])
  return { rowRef, hasMore }
}

/** Shown where at least 220 px stay free beside the centered tabs. */
function Ticker() {
  // Missing parts are dropped before joining, so an item without a host reads "text · when" with a
  // single dot.
  const items = useActivity().map(({ text, host, when }) => [text, host, when].filter(Boolean).join(' · '))
  return (
    <div className="@container min-w-0 flex-1 max-sm:hidden">
      <div className="ml-auto hidden max-w-120 @[220px]:block">
        <TickerStrip items={items} />
      </div>
    </div>
  )
}

/**
 * `id` marks the pressed tab, while `urlTab` is what a press and the preloading use; the two are
 * equal unless a tab names its own `urlTab`.
 */
function SubtabRow({ tabs }: { tabs: readonly ConsoleSubtab[] }) {
  const t = useRoomTranslation()
  const { section, subtab, setConsoleTab } = useConsoleAddress()
  const markerRef = useGlidingMarker(subtab)
  const { rowRef, hasMore } = useTabRow(subtab)
  return (
    <nav
      ref={rowRef}
      aria-label={t(CONSOLE_SECTIONS[section].title)}
      className={cn(
        'flex shrink-0 scroll-px-4 items-center gap-4 overflow-x-auto px-4 pt-4 [scrollbar-width:none] motion-safe:scroll-smooth md:px-6 lg:px-8',
        hasMore && 'mask-r-from-[calc(100%-2rem)]',
      )}
    >
      <div className="flex-1 max-sm:hidden" />
      <div className="relative flex shrink-0 rounded-xl border bg-card/70 p-1">
        <span ref={markerRef} className="hv-marker rounded-lg bg-accent" />
        {tabs.map(({ id, label, urlTab = id }) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === subtab}
            data-active={id === subtab || undefined}
            className="focus-ring relative h-8 rounded-lg px-3.5 font-medium whitespace-nowrap text-muted-foreground transition-colors hover:text-foreground aria-pressed:text-foreground pointer-coarse:h-11"
            onClick={() => setConsoleTab(urlTab)}
            {...preloadHandlers(urlTab)}
          >
            {t(label)}
          </button>
        ))}
      </div>
      <Ticker />
    </nav>
  )
}

/** The sub-tabs of the shown section that this user may see. */
export function ConsoleSubtabBar() {
  const { section } = useConsoleAddress()
  const access = useConsoleAccess()
  const tabs = visibleSubtabs(section, access)
  // The key gives each section a new row, so neither the scroll position nor the marker carries
  // over from the section before.
  return tabs.length > 0 && access.canAccessTab(section) ? <SubtabRow key={section} tabs={tabs} /> : null
}
