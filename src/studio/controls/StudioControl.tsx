import {
  createContext,
  use,
  type ComponentProps,
  type ComponentType,
  type MouseEvent,
  type ReactNode,
} from 'react'
import { Spinner } from '@/components/ui/Spinner'
import { cn } from '@/lib/look/classNames'
import { toast } from '@/lib/toasts/toast'
import { CountBadge } from './CountBadge'
import { tooltipOf } from './tooltipOf'

interface ControlSurroundings {
  place: 'toolbar' | 'top-bar' | 'sheet'
  /** Icons only, for want of room. */
  hidesCaptions?: boolean
  /** Called after a press on a control without a menu. */
  onUsed?: () => void
}

/** Where the controls below stand, which decides how they look. */
export const ControlPlace = createContext<ControlSurroundings>({ place: 'toolbar' })

const TONES = {
  plain: 'bg-secondary text-foreground group-hover:bg-accent group-data-[state=open]:bg-accent',
  on: 'bg-primary text-primary-foreground group-hover:bg-primary-hover',
  off: 'bg-destructive/15 text-destructive ring-1 ring-destructive/40 ring-inset group-hover:bg-destructive/25',
  warning: 'bg-warning/15 text-warning ring-1 ring-warning/40 ring-inset group-hover:bg-warning/25',
  danger: 'bg-destructive text-destructive-foreground group-hover:bg-destructive-hover',
} as const

const LOOKS = {
  toolbar: {
    button: 'flex-col gap-1 rounded-xl md:min-w-15 md:@max-3xl:min-w-0',
    face: 'size-11 rounded-full',
    icon: 'size-5',
  },
  sheet: { button: 'w-full flex-col gap-2 rounded-xl py-2', face: 'size-13 rounded-2xl', icon: 'size-5.5' },
  'top-bar': {
    button: 'rounded-lg',
    face: 'h-9 min-w-9 gap-2 rounded-lg px-2.5 text-sm font-medium pointer-coarse:h-11 pointer-coarse:min-w-11',
    icon: 'size-4',
  },
} as const

export interface StudioControlProps extends Omit<ComponentProps<'button'>, 'children'> {
  icon: ComponentType<{ className?: string }>
  /** The visible word beside or under the icon. */
  caption: string
  /** The accessible name and the tooltip; the caption when absent. */
  label?: string
  tooltip?: string
  /** "on" for what is switched on, "off" for a device that is off, "danger" for leaving and what is on air. */
  tone?: keyof typeof TONES
  isBusy?: boolean
  /**
   * Controls that start or end the session. They keep their word when a crowded top bar hides those
   * of others.
   */
  isMain?: boolean
  /** Why it cannot be used now. A press says so instead of acting, for touch has no tooltips. */
  unavailableReason?: string | null
  count?: number
  /** Drawn on the face, as a level or a dot is. */
  adornment?: ReactNode
}

/** A button of the toolbar, the top bar or the phone's sheet. It can be the trigger of a menu (`asChild`). */
export function StudioControl({
  icon: Icon,
  caption,
  label = caption,
  tooltip = label,
  tone = 'plain',
  isBusy = false,
  isMain = false,
  unavailableReason,
  count = 0,
  adornment,
  className,
  onClick,
  ...props
}: StudioControlProps) {
  const { place, hidesCaptions = false, onUsed } = use(ControlPlace)
  const look = LOOKS[place]
  const help = unavailableReason || tooltip
  const press = (event: MouseEvent<HTMLButtonElement>) => {
    if (unavailableReason) return void toast(unavailableReason)
    onClick?.(event)
    if (!props['aria-haspopup']) onUsed?.()
  }
  return (
    <button
      type="button"
      aria-label={label}
      {...(place !== 'sheet' && tooltipOf(help, place === 'toolbar' ? 'top' : 'bottom'))}
      aria-busy={isBusy || undefined}
      aria-disabled={unavailableReason ? true : undefined}
      className={cn(
        'group focus-ring flex shrink-0 items-center select-none disabled:opacity-50 aria-disabled:opacity-50',
        look.button,
        className,
      )}
      {...props}
      onClick={press}
    >
      <span
        className={cn(
          'relative flex items-center justify-center transition motion-safe:group-active:scale-95',
          look.face,
          TONES[tone],
        )}
      >
        {isBusy ? (
          <Spinner className={look.icon} />
        ) : (
          <Icon aria-hidden className={cn('relative', look.icon)} />
        )}
        {place === 'top-bar' && (isMain || !hidesCaptions) && (
          <span className={cn('whitespace-nowrap', hidesCaptions && 'max-md:hidden sideways:hidden')}>
            {caption}
          </span>
        )}
        {adornment}
        <CountBadge count={count} className="absolute -top-1 -right-1" />
      </span>
      {place !== 'top-bar' && !hidesCaptions && (
        <span className="studio-caption max-w-full truncate px-0.5 text-xs text-muted-foreground group-hover:text-foreground">
          {caption}
        </span>
      )}
    </button>
  )
}
