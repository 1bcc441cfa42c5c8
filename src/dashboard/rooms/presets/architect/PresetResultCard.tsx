/*
 * Draws one proposed preset as a card with its category, texts, collapsible settings, and buttons
 * to customize or save it. Details translates the raw settings through the shared label tables,
 * and Features turns lists of feature keys into badges. The card itself remembers only whether it
 * is expanded; both buttons pass the whole preset to the caller, who reports through isApplying
 * when they must be disabled.
 */
import { ChevronDown } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import {
  COMMERCE_FEATURES,
  CORE_FEATURES,
  permissionLevelOf,
  type RoomPreset,
} from '@protocol/presets/roomPreset'
import { Badge, type BadgeProps } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { CATEGORY_LOOKS, FEATURE_LOOKS, layoutLookOf, LEVEL_LABELS, PERMISSION_LOOKS } from '../presetLabels'
import type { Proposal } from './askArchitect'

/**
 * Only these permissions get a badge. The literal types from `as const` let each key index both
 * PERMISSION_LOOKS and the preset's permissions.
 */
const SHOWN_PERMISSIONS = ['who_can_unmute', 'who_can_share', 'chat_permissions'] as const

/**
 * Kept outside the component so that its identity is stable. React calls a ref function again
 * whenever it is a new one, so an inline version would scroll the card back into view on every
 * render. The card is null when React detaches it, and 'nearest' doesn't move a card that is
 * already in full view.
 */
const bringIntoView = (card: HTMLElement | null) => card?.scrollIntoView({ block: 'nearest' })

/**
 * Yields a dt and dd pair, so it belongs directly inside the dl that Details opens.
 */
function Detail({ title, className, children }: { title: string; className?: string; children: ReactNode }) {
  return (
    <div className={className}>
      <dt className="mb-1 text-xs font-medium text-muted-foreground">{title}</dt>
      <dd className="flex flex-wrap gap-x-1.5 gap-y-1 text-sm">{children}</dd>
    </div>
  )
}

function Features({
  title,
  features,
  variant,
}: {
  title: string
  features: (keyof typeof FEATURE_LOOKS)[]
  variant: BadgeProps['variant']
}) {
  const t = useTranslation()
  // Leaves out the heading as well, so a preset without commerce features has no bare "Commerce"
  // title.
  if (features.length === 0) return null
  return (
    <Detail title={title} className="col-span-2">
      {features.map((feature) => {
        const { icon: Icon, label } = FEATURE_LOOKS[feature]
        return (
          <Badge key={feature} variant={variant}>
            <Icon aria-hidden />
            {t(label)}
          </Badge>
        )
      })}
    </Detail>
  )
}

function Details({ preset }: { preset: RoomPreset }) {
  const t = useTranslation()
  const layout = layoutLookOf(preset.layout)
  const { core_features: core, commerce_features: commerce, advanced_settings: entry } = preset
  // The two core lists use opposite tests on the same keys, so each core feature lands in exactly
  // one of them, and a missing flag counts as off. Commerce features are listed only when they are
  // on.
  return (
    <dl className="grid grid-cols-2 gap-3">
      <Detail title={t('Layout')}>
        {t(layout.label)}
        <span className="w-full text-xs text-muted-foreground">{t(layout.blurb)}</span>
      </Detail>
      <Detail title={t('Capacity')}>
        {t('{count} people', { count: entry.max_participants })}
        <span className="w-full text-xs text-muted-foreground">
          {entry.mute_on_entry ? t('Muted on entry') : t('Unmuted on entry')}
          {entry.auto_record_on_start && ` / ${t('Auto-record')}`}
        </span>
      </Detail>
      <Features
        title={t('Enabled Features')}
        variant="success"
        features={CORE_FEATURES.filter((key) => core[key])}
      />
      <Features
        title={t('Intentionally Off')}
        variant="outline"
        features={CORE_FEATURES.filter((key) => !core[key])}
      />
      <Features
        title={t('Commerce')}
        variant="warning"
        features={COMMERCE_FEATURES.filter((key) => commerce[key])}
      />
      <Detail title={t('Permissions')} className="col-span-2">
        {SHOWN_PERMISSIONS.map((key) => (
          <Badge key={key} variant="secondary">
            {t(PERMISSION_LOOKS[key].label)}: {t(LEVEL_LABELS[permissionLevelOf(preset.permissions[key])])}
          </Badge>
        ))}
      </Detail>
    </dl>
  )
}

interface PresetResultCardProps {
  proposal: Proposal
  /**
   * Position in the list, counted from 0. It sets the animation delay and decides which card is
   * scrolled to.
   */
  index: number
  /**
   * Shared by all the cards of an answer: while one preset is being saved, the buttons of the
   * others are disabled too.
   */
  isApplying: boolean
  onApply: (preset: RoomPreset) => void
  onCustomize: (preset: RoomPreset) => void
}

/** One preset that the model proposes. */
export function PresetResultCard({
  proposal: { preset, reasoning, changes },
  index,
  isApplying,
  onApply,
  onCustomize,
}: PresetResultCardProps) {
  const t = useTranslation()
  const [isExpanded, setIsExpanded] = useState(true)
  // Needs a category that CATEGORY_LOOKS knows, as taking fields out of a missing entry would
  // throw.
  const { icon: Icon, label, band } = CATEGORY_LOOKS[preset.category]
  // Only the first card scrolls, so several arriving together don't compete for the view. Each
  // card starts 100 ms after the one before it: index 2 waits 200 ms.
  return (
    <article
      ref={index === 0 ? bringIntoView : undefined}
      style={{ animationDelay: `${index * 100}ms` }}
      className="flex scroll-m-6 flex-col gap-3 rounded-xl border bg-card p-4 wrap-anywhere motion-safe:animate-rise"
    >
      <header className="flex flex-wrap items-center gap-2">
        <h3 className="font-semibold">{preset.name}</h3>
        <Badge variant="outline" className="relative text-foreground">
          <span aria-hidden className={cn('absolute inset-0 opacity-20', band)} />
          <Icon aria-hidden />
          {t(label)}
        </Badge>
        <Button
          variant="ghost"
          size="icon"
          className="-my-2 -mr-2 ml-auto"
          aria-label={isExpanded ? t('Collapse details') : t('Expand details')}
          onClick={() => setIsExpanded(!isExpanded)}
        >
          <ChevronDown aria-hidden className={cn(isExpanded && 'rotate-180')} />
        </Button>
      </header>
      <p className="text-sm text-muted-foreground">{preset.description}</p>
      {changes && <p className="text-sm italic">{changes}</p>}
      {reasoning && <p className="rounded-lg bg-primary/12 px-3 py-2 text-sm">{reasoning}</p>}
      {isExpanded && <Details preset={preset} />}
      <footer className="flex flex-wrap justify-end gap-2 border-t pt-3">
        <Button variant="outline" disabled={isApplying} onClick={() => onCustomize(preset)}>
          {t('Customize this preset')}
        </Button>
        <Button disabled={isApplying} onClick={() => onApply(preset)}>
          {isApplying && <Spinner />}
          {isApplying ? t('Saving...') : t('Save & Use')}
        </Button>
      </footer>
    </article>
  )
}
