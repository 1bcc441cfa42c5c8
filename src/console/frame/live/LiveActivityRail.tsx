/*
 * Shows the activity list as a panel while `isActivityOpen` is set in the frame state, the flag
 * that the header's live pill toggles. The flag is separate from `overlay`, so opening the palette
 * or the launch does not close the rail. The panel clears it from its close button, with Escape
 * there, or on the way to the analytics tab.
 */
import { Activity, X } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { SessionTypeTile } from '@/dashboard/sessions/card/SessionTypeTile'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useConsoleAccess } from '../../access/WorkspaceProvider'
import { useConsoleAddress } from '../../navigation/useConsoleAddress'
import { frameState } from '../frameState'
import { LiveDot } from '../marks'
import { useActivity } from './useActivity'

const close = () => frameState.patch({ isActivityOpen: false })

/** The panel stands at the end of the page, far from the button that opened it. */
const takeFocus = (button: HTMLElement | null) => button?.focus()

/**
 * `takeFocus` stands outside the component so that React calls it only on mounting and, with null,
 * on unmounting. Written inline it would be a new function at each render, and would pull the
 * focus back to the close button whenever the activity changes.
 */
function ActivityPanel() {
  const t = useTranslation()
  // The index staggers the entrance by 40 ms a row: the first starts at once, the fifth after 160
  // ms. An empty list shows the empty state and no way to "View all".
  const items = useActivity()
  const { setConsoleTab } = useConsoleAddress()
  const { canAccessTab } = useConsoleAccess()
  const viewAll = () => {
    // The rail is mounted apart from the sections, so changing the tab alone would leave it open
    // over the analytics.
    close()
    setConsoleTab('analytics')
  }
  return (
    <aside
      aria-label={t('Live activity')}
      className="absolute top-16.25 right-0 bottom-0 z-30 flex w-80 flex-col border-l bg-popover shadow-float motion-safe:animate-fade-in"
    >
      <div className="flex items-center justify-between border-b py-2 pr-2 pl-4">
        <h2 className="font-semibold">{t('Live activity')}</h2>
        <Button
          ref={takeFocus}
          variant="ghost"
          size="icon"
          aria-label={t('Close activity rail')}
          onClick={close}
          onKeyDown={({ key }) => key === 'Escape' && close()}
        >
          <X aria-hidden />
        </Button>
      </div>
      {items.length === 0 && <EmptyState icon={Activity} title={t('Nothing happening yet')} />}
      <ul className="min-h-0 flex-1 overflow-y-auto p-2">
        {items.map((item, index) => (
          <li
            key={item.id}
            style={{ animationDelay: `${index * 40}ms` }}
            className="flex items-center gap-3 p-2 motion-safe:animate-rise"
          >
            <SessionTypeTile type={item.type} />
            <div className="min-w-0 flex-1">
              <p className="line-clamp-2 font-medium wrap-anywhere">{item.text}</p>
              <p className="text-xs text-muted-foreground">
                {[item.who, item.when].filter(Boolean).join(' · ')}
              </p>
            </div>
            {item.isLive && <LiveDot />}
          </li>
        ))}
      </ul>
      {items.length > 0 && canAccessTab('analytics') && (
        <Button variant="outline" className="m-4" onClick={viewAll}>
          {t('View all activity')}
        </Button>
      )}
    </aside>
  )
}

/** What is live and what comes next, at the right edge of the content. */
export function LiveActivityRail() {
  // Closing unmounts the panel, so each opening takes the focus and plays the entrance again.
  return useLive(frameState, ({ isActivityOpen }) => isActivityOpen) ? <ActivityPanel /> : null
}
