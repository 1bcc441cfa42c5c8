import {
  ChartColumn,
  ChevronLeft,
  ChevronRight,
  Eye,
  EyeOff,
  type LucideIcon,
  Pause,
  Play,
  X,
} from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { ProductShowcase } from '../../records/showcase/productShowcase'
import { readClickStats } from './showcaseRules'
import type { ShowcaseView } from './useShowcaseView'

const GLASS = 'pointer-events-auto border border-white/15 bg-black/75 text-white shadow-float backdrop-blur'

interface RoundButtonProps {
  icon: LucideIcon
  label: string
  isOn?: boolean
  /** It lies on the stage by itself, not in the bar. */
  isAlone?: boolean
  className?: string
  onClick: () => void
}

/** A round button over the stage. */
export function RoundButton({ icon: Icon, label, isOn, isAlone, className, onClick }: RoundButtonProps) {
  return (
    <button
      type="button"
      title={label}
      aria-label={label}
      aria-pressed={isOn}
      onClick={onClick}
      className={cn(
        'focus-ring grid size-9 shrink-0 place-items-center rounded-full transition-colors aria-pressed:bg-white/20 pointer-coarse:size-11',
        isAlone ? `${GLASS} hover:bg-black` : 'hover:bg-white/15',
        className,
      )}
    >
      <Icon aria-hidden className="size-4" />
    </button>
  )
}

interface ControlBarProps {
  showcase: ProductShowcase
  view: ShowcaseView
  onClose: () => void
}

/** The host's switches. All but closing change only the host's own screen. */
export function ProductShowcaseControlBar({ showcase: { mode, products }, view, onClose }: ControlBarProps) {
  const t = useTranslation()
  const { activeIndex, autoPlay, showPricing, showStats } = view
  const hasSeveral = products.length > 1
  return (
    <div className={cn(GLASS, 'flex items-center gap-0.5 rounded-full p-1 motion-safe:animate-rise')}>
      {hasSeveral && mode !== 'grid' && (
        <>
          <RoundButton icon={ChevronLeft} label={t('Previous product')} onClick={() => view.step(-1)} />
          <span className="px-1 text-sm whitespace-nowrap tabular-nums">{`${activeIndex + 1} / ${products.length}`}</span>
          <RoundButton icon={ChevronRight} label={t('Next product')} onClick={() => view.step(1)} />
        </>
      )}
      {hasSeveral && mode === 'carousel' && (
        <RoundButton
          icon={autoPlay ? Pause : Play}
          label={autoPlay ? t('Pause auto-advance (only for you)') : t('Start auto-advance (only for you)')}
          onClick={() => view.setAutoPlay(!autoPlay)}
        />
      )}
      <RoundButton
        icon={showPricing ? Eye : EyeOff}
        label={showPricing ? t('Hide pricing (only for you)') : t('Show pricing (only for you)')}
        onClick={() => view.setShowPricing(!showPricing)}
      />
      <RoundButton
        icon={ChartColumn}
        label={t('View click stats')}
        isOn={showStats}
        onClick={() => view.setShowStats(!showStats)}
      />
      <RoundButton icon={X} label={t('Close showcase')} onClick={onClose} />
    </div>
  )
}

/** How often the room has pressed each product's button. */
export function ClickStats({ showcase }: { showcase: ProductShowcase }) {
  const t = useTranslation()
  const clicks = readClickStats(showcase._clickStats)
  return (
    <aside
      className={cn(
        GLASS,
        'showcase-stats absolute top-3 right-3 flex max-h-[70%] w-56 flex-col gap-2 overflow-y-auto rounded-xl p-3.5 text-sm',
      )}
    >
      <h3 className="font-semibold">{t('Click Stats')}</h3>
      {showcase.products.map(({ id, name }) => (
        <p key={id} className="flex justify-between gap-3">
          <span className="truncate text-white/75">{name}</span>
          <span className="font-semibold tabular-nums">{clicks.get(id) ?? 0}</span>
        </p>
      ))}
      {!showcase.products.some(({ id }) => clicks.has(id)) && (
        <p className="text-xs text-white/60">{t('No clicks yet')}</p>
      )}
    </aside>
  )
}
