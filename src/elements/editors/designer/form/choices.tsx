/*
 * Two pickers built from native radio buttons: a row of segments, and a small map of the stage.
 * Both are controlled, so the checked radio follows the value and a click only calls onChange.
 * Each radio lies unseen over its whole label, which leaves the keyboard handling to the browser,
 * and the label takes its look from the radio's checked state.
 */
import type { LucideIcon } from 'lucide-react'
import { useId } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import {
  DEFAULT_LIVE_ELEMENT_ZONE,
  LIVE_ELEMENT_ZONES,
  type LiveElementZone,
} from '../../../records/designed/liveElementCatalog'

/** Covers its label, so that the whole label is the control. */
const RADIO = 'absolute inset-0 size-full cursor-pointer appearance-none rounded-[inherit] focus-ring'
/**
 * Styles the label by the radio inside it, so no class has to be worked out from the value.
 */
const CHOSEN =
  'has-checked:bg-primary has-checked:text-primary-foreground has-checked:inset-ring has-checked:inset-ring-primary-edge'

/**
 * Id ties the options, the value and the callback together, so a caller with the ids 'desktop' and
 * 'phone' gets exactly those back and not just any string.
 */
interface SegmentedChoiceProps<Id> {
  label: string
  options: readonly { id: Id; label: string; hint?: string; icon?: LucideIcon }[]
  value: Id
  onChange: (id: Id) => void
}

/** A few choices side by side, with the hint of the chosen one under them. It translates their texts. */
export function SegmentedChoice<Id extends string>({
  label,
  options,
  value,
  onChange,
}: SegmentedChoiceProps<Id>) {
  // The label of the group is used as it comes, so the caller has to translate it; option labels
  // and hints are translated here.
  const t = useTranslation()
  // Radios with the same name exclude one another. A name of its own for each picker lets two of
  // them stand side by side, as above the preview, without one clearing the other.
  const name = useId()
  // Undefined when the chosen option has no hint, and the line below is then left out.
  const hint = options.find(({ id }) => id === value)?.hint
  // An option with an icon shows only that icon on narrow screens. Its text stays in the page for
  // screen readers and still names the radio.
  return (
    <div className="flex flex-col gap-2">
      <div
        role="radiogroup"
        aria-label={label}
        className="grid auto-cols-fr grid-flow-col gap-0.5 rounded-lg border bg-field p-0.5"
      >
        {options.map(({ id, label: option, icon: Icon }) => (
          <label
            key={id}
            className={cn(
              'relative flex min-h-8 items-center justify-center gap-1.5 rounded-md px-2.5 text-xs font-medium whitespace-nowrap',
              'text-muted-foreground transition-colors not-has-checked:hover:text-foreground pointer-coarse:min-h-10',
              CHOSEN,
            )}
          >
            <input
              type="radio"
              name={name}
              className={RADIO}
              checked={id === value}
              onChange={() => onChange(id)}
            />
            {Icon && <Icon aria-hidden className="size-3.5" />}
            <span className={cn(Icon && 'max-lg:sr-only')}>{t(option)}</span>
          </label>
        ))}
      </div>
      {hint && <p className="text-xs text-muted-foreground">{t(hint)}</p>}
    </div>
  )
}

/**
 * Shares of the map's width and height, so the places keep their proportions at any size. The
 * center one starts at 33% and is 34% wide, which leaves 33% on its right; no two places overlap.
 * The Record type demands an entry for each zone.
 */
const ZONE_PLACES: Record<LiveElementZone, string> = {
  lower: 'bottom-[6%] left-[4%] h-[24%] w-[62%]',
  corner: 'top-[6%] left-[4%] h-[28%] w-[25%]',
  right: 'top-[6%] right-[3.5%] h-[58%] w-[26%]',
  center: 'top-[26%] left-[33%] h-[36%] w-[34%]',
}

/** A small map of the stage on which a card's place is chosen. */
export function StagePositionPicker({
  value,
  onChange,
}: {
  value: LiveElementZone
  onChange: (zone: LiveElementZone) => void
}) {
  const t = useTranslation()
  const name = useId()
  // The default zone is announced as such by its aria-label. The others pass undefined and are
  // named by the text of their label.
  return (
    <div className="flex flex-col gap-2">
      <div
        role="radiogroup"
        aria-label={t('Position on stage')}
        className="relative aspect-video rounded-xl border bg-field"
      >
        {LIVE_ELEMENT_ZONES.map(({ id, label }) => (
          <label
            key={id}
            className={cn(
              'absolute grid place-items-center rounded-lg border border-dashed border-control p-1 text-center text-xs font-medium',
              'text-muted-foreground transition-colors not-has-checked:hover:bg-accent has-checked:border-transparent',
              CHOSEN,
              ZONE_PLACES[id],
            )}
          >
            <input
              type="radio"
              name={name}
              className={RADIO}
              aria-label={
                id === DEFAULT_LIVE_ELEMENT_ZONE ? t('{label} (default)', { label: t(label) }) : undefined
              }
              checked={id === value}
              onChange={() => onChange(id)}
            />
            {t(label)}
          </label>
        ))}
      </div>
      <p className="text-xs text-muted-foreground">{t('Lower left is the default.')}</p>
    </div>
  )
}
