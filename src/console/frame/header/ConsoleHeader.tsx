/*
 * Draws the top bar for wide screens. The address gives the title and eyebrow, and the access
 * decides whether the bar shows at all and whether a session can be launched. The buttons for
 * search, launch and live sessions only write to the shared frame state, and the overlays and the
 * activity rail, mounted elsewhere, open by reading it.
 */
import { Search, Zap } from 'lucide-react'
import { AnimatedCounter } from '@/components/charts/AnimatedCounter'
import { Button } from '@/components/ui/Button'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { useMediaQuery } from '@/lib/look/mediaQueries'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { useConsoleAccess } from '../../access/WorkspaceProvider'
import { useAgenda } from '../../data/sessions'
import { CONSOLE_SECTIONS } from '../../navigation/sections'
import { useConsoleAddress } from '../../navigation/useConsoleAddress'
import { NotificationsBell } from '../../notifications/NotificationsBell'
import { frameState, openOverlay } from '../frameState'
import { Eyebrow, KeyHint, LiveDot } from '../marks'
import { Tip } from '../Tip'
import { AssistantLauncher } from './AssistantLauncher'

/**
 * Only the hint on the search button; it binds no key. An iPad that asks for desktop pages calls
 * itself a Mac, and so gets ⌘K as well.
 */
const PALETTE_KEY = /mac|iphone|ipad/i.test(navigator.userAgent) ? '⌘K' : 'Ctrl K'

function LiveSessionsPill() {
  const t = useRoomTranslation()
  const count = useAgenda().running.length
  // The rail reads the same flag, so `aria-expanded` stays right when the rail is closed from
  // inside.
  const isOpen = useLive(frameState, ({ isActivityOpen }) => isActivityOpen)
  // One and many are separate texts for the translation, and zero gets a third: 1 gives "1 live
  // session", 3 gives "3 live sessions", 0 gives "No live sessions". The result is both tooltip
  // and accessible name, since on narrower windows the button shows a bare number.
  const counted = count === 1 ? t('{count} live session', { count }) : t('{count} live sessions', { count })
  const label = count > 0 ? counted : t('No live sessions')
  return (
    <Tip label={label}>
      <Button
        variant="outline"
        size="sm"
        aria-label={label}
        aria-expanded={isOpen}
        className={cn(
          'rounded-full tracking-wider uppercase',
          count > 0 ? 'border-success/35 bg-success/10 text-success' : 'border-border text-muted-foreground',
        )}
        onClick={() => frameState.patch({ isActivityOpen: !isOpen })}
      >
        {count > 0 && <LiveDot />}
        <AnimatedCounter value={count} />
        <span className="max-lg:hidden">{t('live')}</span>
      </Button>
    </Tip>
  )
}

/** The top of the console on wide screens: where one is, the search, what is live, and the way into a session. */
export function ConsoleHeader() {
  const t = useRoomTranslation()
  const { title, eyebrow } = CONSOLE_SECTIONS[useConsoleAddress().section]
  const { tabAccessUnresolved, canLaunch } = useConsoleAccess()
  // The same bound as the `max-lg` classes: at 1023 px the assistant's button turns compact just
  // as the search shrinks to its icon column. The hook has to stay above the early return, because
  // React needs the same hooks in each render.
  const isTight = useMediaQuery('(max-width: 1023px)')
  // An empty bar keeps the content from jumping when the header appears.
  if (tabAccessUnresolved) return <div className="h-16.25 shrink-0" />
  // Above that bound the outer columns share the free space equally where their contents allow it,
  // which keeps the search in the middle. Below it the title takes what the buttons leave.
  return (
    <header className="grid h-16.25 shrink-0 grid-cols-[minmax(8rem,1fr)_minmax(2.5rem,28.75rem)_minmax(max-content,1fr)] items-center xl:grid-cols-[minmax(max-content,1fr)_minmax(2.5rem,28.75rem)_minmax(max-content,1fr)] gap-4 border-b bg-background/50 px-6 max-lg:grid-cols-[minmax(0,1fr)_2.75rem_max-content] max-lg:gap-2 max-lg:px-3 lg:px-8">
      <div className="min-w-0">
        <Eyebrow className="truncate">{t(eyebrow)}</Eyebrow>
        <h1 className="truncate text-xl leading-6 font-semibold">{t(title)}</h1>
      </div>
      <Button
        variant="outline"
        className="justify-start border-border px-3 font-normal text-muted-foreground"
        onClick={() => openOverlay('palette')}
      >
        <Search aria-hidden />
        <span className="flex-1 truncate text-left">{t('Search sessions, rooms, leads…')}</span>
        <KeyHint className="max-xl:hidden">{PALETTE_KEY}</KeyHint>
      </Button>
      <div className="flex items-center justify-end gap-2">
        <AssistantLauncher compact={isTight} />
        <LiveSessionsPill />
        <NotificationsBell />
        <span aria-hidden className="mr-1.5 h-5 w-px bg-border max-lg:hidden" />
        <Button disabled={!canLaunch} onClick={() => openOverlay('launch')}>
          <Zap aria-hidden />
          {t('Go Live')}
          <KeyHint className="-mr-1.5 max-lg:hidden">G</KeyHint>
        </Button>
      </div>
    </header>
  )
}
