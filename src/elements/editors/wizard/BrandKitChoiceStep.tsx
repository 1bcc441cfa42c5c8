/*
 * Shows the brand kits as a list of toggle buttons and reports the pick to the parent. The choice
 * is not held here: it comes in as an id and leaves through a callback with both the id and the
 * whole kit. Until the kits have arrived a loader is shown, and when there are none the list gives
 * way to a message. Skipping stays possible in each of these states, so missing kits never block
 * the wizard.
 */
import { Check, Palette } from 'lucide-react'
import { useEffect, useEffectEvent } from 'react'
import { LoaderMark } from '@/components/loading/LoaderMark'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { useTranslation } from '@/lib/language/translate'
import type { StylingKit } from '../../records/common/brandKitStyling'
import { EditorSection } from '../shared/controls'
import { defaultBrandKit, useBrandKits, type StoredBrandKit } from './useBrandKits'

/**
 * Each color has its own chain of fallbacks, and an empty string counts as missing. A kit with
 * only a primary of #112233 gets a gradient from #112233 to #112233, while the sample button takes
 * #00c853, because it looks at the accent alone.
 */
function KitSample({ colors = {}, fonts = {} }: StylingKit) {
  const t = useTranslation()
  const from = colors.accent || colors.primary || '#00c853'
  const to = colors.primary || colors.background || '#001233'
  return (
    <span
      className="mt-3 flex items-center justify-between gap-3 rounded-lg px-4 py-3 motion-safe:animate-rise"
      style={{ background: `linear-gradient(135deg, ${from}, ${to})`, color: colors.text || '#fff' }}
    >
      <span className="font-semibold" style={{ fontFamily: fonts.heading || 'Inter' }}>
        {t('Headline Preview')}
      </span>
      <span
        className="rounded-md px-3 py-1 text-xs font-medium"
        style={{ backgroundColor: colors.accent || '#00c853' }}
      >
        {t('Button')}
      </span>
    </span>
  )
}

function KitCard({
  kit,
  isSelected,
  onSelect,
}: {
  kit: StoredBrandKit
  isSelected: boolean
  onSelect: () => void
}) {
  const t = useTranslation()
  const { name, colors, fonts } = kit
  // Unset colors are dropped instead of leaving blank circles, so a kit with only a primary and a
  // text color shows two swatches.
  const swatches = [colors?.primary, colors?.accent, colors?.background, colors?.text].filter(Boolean)
  return (
    <button
      type="button"
      aria-pressed={isSelected}
      aria-label={
        kit.is_default ? t('Brand kit: {name} (default)', { name }) : t('Brand kit: {name}', { name })
      }
      onClick={onSelect}
      className="focus-ring rounded-xl border bg-field p-3 text-left transition-colors hover:bg-accent/60 aria-pressed:border-highlight/70 aria-pressed:bg-primary/15"
    >
      <span className="flex items-center gap-3">
        <span className="flex shrink-0 -space-x-1.5">
          {swatches.map((color, index) => (
            <span
              key={index}
              className="size-6 rounded-full border border-input"
              style={{ backgroundColor: color }}
            />
          ))}
        </span>
        <span className="min-w-0 flex-1 text-xs text-muted-foreground *:block *:truncate">
          <span className="text-sm font-semibold text-foreground">{name}</span>
          <span>{`${fonts?.heading || 'Inter'} / ${fonts?.body || 'Inter'}`}</span>
          <span>{kit.description}</span>
        </span>
        {kit.is_default && <Badge variant="outline">{t('Default')}</Badge>}
        {isSelected && <Check aria-hidden className="size-4 shrink-0 text-highlight" />}
      </span>
      {isSelected && <KitSample colors={colors} fonts={fonts} />}
    </button>
  )
}

interface BrandKitChoiceStepProps {
  /**
   * Null and undefined both mean that nothing is chosen yet, which lets the default kit be
   * preselected.
   */
  selectedKitId?: string | null
  /**
   * Also called without a press, when the default kit is preselected, so the parent must not take
   * a call as proof that the user acted.
   */
  onSelect: (kitId: string, kit: StoredBrandKit) => void
  onSkip: () => void
}

/** The step in which a brand kit is chosen to style an element. The default kit is chosen as soon as it is there. */
export function BrandKitChoiceStep({ selectedKitId, onSelect, onSkip }: BrandKitChoiceStepProps) {
  const t = useTranslation()
  const { data: kits, isPending, isError } = useBrandKits()
  // As an effect event it reads the latest selectedKitId and onSelect without making them
  // dependencies. A kit that is already chosen, for instance after coming back to this step, is
  // therefore never replaced by the default.
  const preselect = useEffectEvent((kit?: StoredBrandKit) => kit && !selectedKitId && onSelect(kit.id, kit))
  // Runs on mount and whenever the kits change, not when the selection does. The void drops the
  // result, since an effect may return nothing but a cleanup function.
  useEffect(() => void preselect(defaultBrandKit(kits)), [kits])

  if (isPending) {
    return (
      <div className="flex flex-col items-center gap-4 py-10">
        <LoaderMark size={112} />
        <Button type="button" variant="ghost" onClick={onSkip}>
          {t('Skip and start from scratch')}
        </Button>
      </div>
    )
  }
  // Covers both a failed load and an empty list, and isError only picks the wording. If kits are
  // present despite an error, the list below is still shown.
  if (!kits?.length) {
    return (
      <EmptyState
        icon={Palette}
        title={isError ? t('Failed to Load Brand Kits') : t('No Brand Kits Yet')}
        message={
          isError
            ? t('Could not fetch your brand kits. You can continue without one or try again later.')
            : t(
                'Create a brand kit under Branding to auto-fill your colors, fonts, and logos when designing elements.',
              )
        }
      >
        <Button type="button" variant="outline" onClick={onSkip}>
          {t('Continue Without Brand Kit')}
        </Button>
      </EmptyState>
    )
  }
  return (
    <EditorSection
      title={t('Choose a Brand Kit')}
      description={t('Your colors, fonts, and style will be pre-filled from this kit.')}
    >
      <div className="-m-1 flex max-h-[60dvh] flex-col gap-2 overflow-y-auto p-1">
        {kits.map((kit) => (
          <KitCard
            key={kit.id}
            kit={kit}
            isSelected={kit.id === selectedKitId}
            onSelect={() => onSelect(kit.id, kit)}
          />
        ))}
      </div>
      <Button
        type="button"
        variant="outline"
        className="border-dashed"
        aria-label={t('Skip brand kit selection and start from scratch')}
        onClick={onSkip}
      >
        {t('Start from scratch')}
      </Button>
    </EditorSection>
  )
}
