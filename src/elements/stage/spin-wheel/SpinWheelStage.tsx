import { Megaphone, RotateCw, X } from 'lucide-react'
import { useEffect, useEffectEvent, useImperativeHandle, type CSSProperties } from 'react'
import { textOf } from '@protocol/fields'
import { playArrivalChime } from '@/entry/waiting-room/host/playArrivalChime'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { inkFor, normalizeHexColor } from '@/lib/look/hexColors'
import { useGoogleFonts } from '@/lib/look/webFonts'
import { fireReactionConfetti } from '@/lib/motion/confetti'
import type { ElementRendererProps } from '../../layer/ElementStage'
import { StageInsets } from '../../layer/StageInsets'
import type { WheelBranding, WheelDisplay } from '../../records/wheel/spinWheel'
import { stageControls } from '../stageControls'
import { resolveCssColor } from './resolveCssColor'
import { useSpinWheel } from './useSpinWheel'
import { WheelDisc } from './WheelDisc'
import './spinWheel.css'

type Wheel = ReturnType<typeof useSpinWheel>

/** Where the card stands. In a preview only the top is always in view. */
function spinWheelAlignment(position: WheelDisplay['position'], isEmbedded: boolean): string {
  if (position === 'side_panel') return 'self-start justify-self-end'
  if (isEmbedded) return 'self-start justify-self-center'
  return position === 'bottom_center' ? 'self-end justify-self-center' : 'place-self-center'
}

function brandVariables({
  primaryColor,
  accentColor,
  backgroundColor,
  textColor,
  fontFamily,
}: WheelBranding) {
  const primary = resolveCssColor(primaryColor)
  return {
    '--wheel-primary': primary,
    '--wheel-primary-ink': inkFor(normalizeHexColor(primary, '#000000')),
    '--wheel-accent': resolveCssColor(accentColor),
    '--wheel-ground': resolveCssColor(backgroundColor),
    '--wheel-ink': resolveCssColor(textColor),
    fontFamily: `${JSON.stringify(fontFamily)}, var(--font-sans)`,
  } as CSSProperties
}

function useCelebration({ isAnnounced, wheel, segments, discRef }: Wheel) {
  const celebrate = useEffectEvent(() => {
    const box = discRef.current?.getBoundingClientRect()
    const colors = segments.map(({ color }) => color)
    if (box && wheel.display.confetti)
      fireReactionConfetti({ x: box.x + box.width / 2, y: box.y + box.height / 2, spread: 110, colors })
    if (wheel.display.sound) playArrivalChime()
  })
  useEffect(() => {
    if (isAnnounced) celebrate()
  }, [isAnnounced])
}

function Outcome({
  winner,
  isSpinning,
  isAnnounced,
  approve,
  wheel,
  code,
  message,
}: Wheel & { message: string }) {
  const t = useTranslation()
  const held = approve ? t('Not announced yet') : t('Waiting for the host to confirm')
  if (!winner)
    return (
      <div role="status" className="spin-wheel-outcome">
        <p className="spin-wheel-note">{isSpinning ? t('Spinning…') : t('Ready to spin')}</p>
      </div>
    )
  return (
    <div role="status" className="spin-wheel-outcome" data-result={isAnnounced ? 'announced' : 'held'}>
      <p className="spin-wheel-note">{isAnnounced ? t(message) : held}</p>
      <p className="spin-wheel-winner">{winner.label}</p>
      {isAnnounced && wheel.outcomeMode === 'rewards' && winner.description && (
        <p className="spin-wheel-subtitle">{winner.description}</p>
      )}
      {isAnnounced && code && <code>{code}</code>}
    </div>
  )
}

function HostButtons({ spin, approve, isSpinning, winner }: Wheel) {
  const t = useTranslation()
  return (
    <div className="spin-wheel-buttons">
      {approve && (
        <button type="button" className="focus-ring" onClick={approve}>
          <Megaphone aria-hidden />
          {t('Announce result')}
        </button>
      )}
      <button type="button" className="focus-ring" aria-disabled={isSpinning} onClick={spin}>
        <RotateCw aria-hidden />
        {winner ? t('Spin again') : t('Spin the wheel')}
      </button>
    </div>
  )
}

/** A classic wheel: the host spins it, and it lands on the same segment on every screen. */
export default function SpinWheelStage(props: ElementRendererProps) {
  const { element, stage, onClose } = props
  const t = useTranslation()
  const state = useSpinWheel(props)
  const { wheel, segments, winner, isSpinning, spin, discRef } = state
  const { position, size, animation, showSegmentLabels } = wheel.display
  const title = wheel.usesDefaultTitle ? t('Spin to win') : wheel.title
  useGoogleFonts([wheel.branding.fontFamily])
  useCelebration(state)
  useImperativeHandle(stage.view === 'host' ? stageControls.spinWheel : undefined, () => ({
    elementId: element.id,
    canSpin: !!spin,
    isSpinning,
    spin: () => spin?.(),
  }))
  return (
    <StageInsets className="p-2 sm:p-4">
      <section
        aria-label={title}
        data-position={position}
        data-size={size}
        data-animation={animation}
        className={cn('spin-wheel', spinWheelAlignment(position, stage.view === 'preview'))}
        style={brandVariables(wheel.branding)}
      >
        <WheelDisc ref={discRef} segments={segments} winner={winner} hasLabels={showSegmentLabels} />
        <div className="spin-wheel-side">
          <header>
            <h2>{title}</h2>
            <p className="spin-wheel-subtitle">
              {wheel.usesDefaultSubtitle ? t('Randomly select a winner or reward live.') : wheel.subtitle}
            </p>
          </header>
          <Outcome {...state} message={textOf(element.data.winnerMessage) || text('Winner selected')} />
          {spin && <HostButtons {...state} />}
        </div>
        {onClose && (
          <button
            type="button"
            aria-label={t('Close the wheel')}
            className="spin-wheel-close focus-ring"
            onClick={onClose}
          >
            <X aria-hidden className="size-4" />
          </button>
        )}
      </section>
    </StageInsets>
  )
}
