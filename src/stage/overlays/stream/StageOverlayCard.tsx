import { Coins } from 'lucide-react'
import type { ComponentType, CSSProperties } from 'react'
import { numberOf, textOf } from '@protocol/fields'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { safeLink } from '@/lib/safety/safeLink'
import type { StageOverlay } from '../../rules/overlays/stageOverlay'
import { colorsOf, placementOf } from './overlayLooks'

type CardProps = { overlay: StageOverlay }

function LowerThird({ overlay }: CardProps) {
  const t = useTranslation()
  const subtitle = textOf(overlay.settings.subtitle)
  return (
    <div
      data-motion="from-left"
      className="min-w-0 rounded-xl px-5 py-2.5 text-white shadow-float backdrop-blur-sm"
      style={{ backgroundColor: colorsOf(overlay).backgroundColor }}
    >
      <p className="truncate font-semibold @2xl:text-lg">
        {textOf(overlay.settings.title) || t('Speaker Name')}
      </p>
      {subtitle && <p className="truncate text-sm text-white/80">{t(subtitle)}</p>}
    </div>
  )
}

function Logo({ overlay: { settings } }: CardProps) {
  const t = useTranslation()
  const url = safeLink(settings.url)
  const size = numberOf(settings.size) || 80
  const style = { width: size, height: size, opacity: numberOf(settings.opacity) / 100 || 0.7 }
  return url ? (
    <img data-motion="grow" src={url} alt={t('Logo')} className="object-contain" style={style} />
  ) : (
    <div
      data-motion="grow"
      className="grid place-items-center rounded-xl bg-white/20 text-xs text-white"
      style={style}
    >
      {t('Logo')}
    </div>
  )
}

function Ticker({ overlay }: CardProps) {
  const t = useTranslation()
  return (
    <div
      data-motion="from-below"
      className="overflow-hidden py-2 text-sm font-medium"
      style={colorsOf(overlay)}
    >
      <p className="hv-overlay-marquee">
        {textOf(overlay.settings.text) || t('Welcome to our live stream!')}
      </p>
    </div>
  )
}

const SPARK_TURNS = Array.from({ length: 8 }, (_, index) => `${index / 8}turn`)

function Reward({ overlay: { settings } }: CardProps) {
  const t = useTranslation()
  const amount = numberOf(settings.amount) || 100
  const animation = textOf(settings.animation) || 'burst'
  return (
    <div key={`${animation}-${amount}`} data-motion={`reward-${animation}`} className="relative">
      {SPARK_TURNS.map((turn) => (
        <span key={turn} className="hv-reward-spark" style={{ '--turn': turn } as CSSProperties} />
      ))}
      <div className="hv-reward">
        <span className="hv-reward-coin">
          <Coins aria-hidden className="size-6" />
        </span>
        <div>
          <p className="hv-reward-amount">{t('+{amount} Digital Rewards', { amount })}</p>
          <p className="text-sm text-white/90">{t('You earned some digital rewards!')}</p>
        </div>
      </div>
    </div>
  )
}

const CARDS = new Map<string, { Card: ComponentType<CardProps>; corner: string; level: string }>([
  ['lower-third', { Card: LowerThird, corner: 'bottom-left', level: 'z-40' }],
  ['logo', { Card: Logo, corner: 'bottom-right', level: 'z-40' }],
  ['ticker', { Card: Ticker, corner: 'bottom', level: 'z-40' }],
  ['token-reward', { Card: Reward, corner: 'top-center', level: 'z-50' }],
])

/** Whether the live stage has a card for this kind of overlay. */
export const hasOverlayCard = (kind: string) => CARDS.has(kind)

/** One overlay on the live stage; nothing for a kind without a card. */
export function StageOverlayCard({ overlay }: CardProps) {
  const kind = CARDS.get(overlay.type)
  if (!kind) return null
  const position = overlay.type === 'ticker' ? 'bottom' : overlay.position
  return (
    <div
      className={cn(placementOf(position, kind.corner), kind.level)}
      style={{ opacity: overlay.opacity / 100 }}
    >
      <kind.Card overlay={overlay} />
    </div>
  )
}
