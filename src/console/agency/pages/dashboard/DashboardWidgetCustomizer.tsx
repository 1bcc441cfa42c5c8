/*
 * Shows a side sheet in which widgets are moved, hidden, shown or reset. It keeps no copy of the
 * layout: each button builds a complete new list and passes it to onUpdate, and the rows redraw
 * when the parent hands the new list back. The sheet is open for as long as it is mounted, so
 * closing it is the parent's task too.
 */
import { ArrowDown, ArrowUp, Eye, EyeOff, X } from 'lucide-react'
import { Dialog, DialogDescription, DialogFooter, DialogTitle } from '@/components/ui/Dialog'
import { useFloatingContainer } from '@/components/ui/FloatingLayer'
import { SideSheetContent } from '@/components/ui/SideSheet'
import { cn } from '@/lib/look/classNames'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { AgencyButton, TwoLines } from '../../shell/pageParts'
import { type DashboardWidget, DEFAULT_DASHBOARD_WIDGETS } from './dashboardWidgets'

/**
 * onUpdate expects the whole list in its new order, hidden widgets included. The lists are
 * readonly, so changes are made on copies.
 */
interface CustomizerProps {
  widgets: readonly DashboardWidget[]
  onUpdate: (widgets: readonly DashboardWidget[]) => void
  onClose: () => void
}

/**
 * The widget must be an element of the given list itself, not a copy, because its position is
 * found by identity.
 */
function WidgetRow({
  widget,
  widgets,
  onUpdate,
}: Omit<CustomizerProps, 'onClose'> & { widget: DashboardWidget }) {
  const t = useRoomTranslation()
  const { icon: Icon, enabled } = widget
  const value = t(widget.label)
  // A copy with equal fields would give -1 here, and the moves and the toggle would then hit the
  // wrong place.
  const position = widgets.indexOf(widget)
  // Takes the widget out and puts it back one place over. For [metrics, rooms], moving rooms up
  // takes it from 1, leaving [metrics], and inserts it at 0, giving [rooms, metrics]. The buttons
  // are disabled at the ends, as toSpliced would count an index of -1 from the end of the list.
  const move = (step: number) =>
    onUpdate(widgets.toSpliced(position, 1).toSpliced(position + step, 0, widget))
  // Kept literal, so the variant and size fit the button's props when spread.
  const look = { variant: 'ghost', size: 'icon' } as const
  return (
    <li className="flex items-center rounded-xl border p-3 text-sm">
      <span className={cn('flex min-w-0 flex-1 items-center gap-3', !enabled && 'opacity-50')}>
        <Icon aria-hidden className="size-4 shrink-0 text-primary" />
        <TwoLines first={value} second={t(widget.description)} />
      </span>
      <AgencyButton
        {...look}
        icon={ArrowUp}
        aria-label={t('Move {value} up', { value })}
        disabled={position === 0}
        onClick={() => move(-1)}
      />
      <AgencyButton
        {...look}
        icon={ArrowDown}
        aria-label={t('Move {value} down', { value })}
        disabled={position === widgets.length - 1}
        onClick={() => move(1)}
      />
      <AgencyButton
        {...look}
        icon={enabled ? Eye : EyeOff}
        aria-label={enabled ? t('Hide {value}', { value }) : t('Show {value}', { value })}
        onClick={() => onUpdate(widgets.with(position, { ...widget, enabled: !enabled }))}
      />
    </li>
  )
}

/** Chooses and orders the dashboard's widgets. Every step is stored at once. */
export function DashboardWidgetCustomizer({ widgets, onUpdate, onClose }: CustomizerProps) {
  const t = useRoomTranslation()
  // A request to close from the dialog itself takes the same path as the buttons. The sheet has
  // its own close button in the header, so the built-in one is off. aria-labelledby is unset
  // because it would take precedence over the aria-label.
  return (
    <Dialog open onOpenChange={onClose}>
      <SideSheetContent
        container={useFloatingContainer()}
        closeButton={false}
        className="w-112 pt-[max(1.5rem,env(safe-area-inset-top))]"
        aria-label={t('Customize dashboard widgets')}
        aria-labelledby={undefined}
      >
        <div className="flex items-start justify-between gap-2">
          <div className="flex flex-col gap-1">
            <p className="text-xs font-semibold tracking-wider text-primary uppercase">{t('Dashboard')}</p>
            <DialogTitle>{t('Customize Dashboard')}</DialogTitle>
            <DialogDescription>
              {t('Choose what appears and set the order for this agency view.')}
            </DialogDescription>
          </div>
          <AgencyButton
            variant="ghost"
            size="icon"
            icon={X}
            aria-label={t('Close dashboard customizer')}
            onClick={onClose}
          />
        </div>
        <ul className="flex flex-1 flex-col gap-2">
          {widgets.map((widget) => (
            <WidgetRow key={widget.id} {...{ widget, widgets, onUpdate }} />
          ))}
        </ul>
        <DialogFooter>
          <AgencyButton onClick={() => onUpdate(DEFAULT_DASHBOARD_WIDGETS)}>
            {t('Reset to default')}
          </AgencyButton>
          <AgencyButton variant="default" onClick={onClose}>
            {t('Save Layout')}
          </AgencyButton>
        </DialogFooter>
      </SideSheetContent>
    </Dialog>
  )
}
