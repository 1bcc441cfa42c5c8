/*
 * Draws a prize wheel beside its controls and keeps the two in step. The card picks the spin to
 * show, `useSpinReplay` turns the disc, and the winner is withheld from both the wheel face and
 * the controls until that turn is over and no request is pending. A host's click goes out through
 * `onSpin`, and the spin to play is read from `runtime.spin` or the stored state.
 */
import { LoaderCircle, PartyPopper } from 'lucide-react'
import { fillSentence } from '@/lib/language/fillSentence'
import { useTranslation, type Translate } from '@/lib/language/translate'
import type { LiveCardProps } from '../LiveCardProps'
import { CardFrame, CardIcon, CardKicker, RisingTitle, InertButton, Sheen } from '../parts/cardParts'
import { hasText } from '../parts/cardTexts'
import { useSpinReplay } from './useSpinReplay'
import { WheelFace } from './WheelFace'

/** The labels that are drawn; the winner's index counts among these. */
function wheelLabels(segments: readonly { label: string }[], t: Translate): string[] {
  const labels = segments.map(({ label }) => label).filter(hasText)
  // A single label makes no wheel, so fewer than two are replaced by all four samples; the one
  // real label is then not drawn.
  return labels.length >= 2 ? labels : [t('Prize'), t('Try again'), t('Bonus'), t('Prize')]
}

interface ControlsProps extends LiveCardProps<'spin_wheel'> {
  /**
   * True while the disc turns or a request waits without an error.
   */
  isBusy: boolean
  /**
   * Undefined until the wheel has landed, so its presence also tells that there is a result.
   */
  winner: string | undefined
  /** Missing where this person may not spin. */
  spin?: () => void
}

/**
 * While busy the button keeps its focus, as it is only `aria-disabled`; leaving out `onClick` is
 * what blocks a second spin.
 */
function SpinButton({ model, runtime: { pendingSpin, spinError }, isBusy, winner, spin }: ControlsProps) {
  const t = useTranslation()
  // Busy covers two phases: waiting for a requested spin, then the turn itself.
  const busyText = pendingSpin ? t('Syncing…') : t('Spinning')
  const readyText = winner ? t('Spin again') : model.content.buttonText
  return (
    <button
      type="button"
      className="hve-btn"
      data-in
      aria-disabled={isBusy}
      onClick={isBusy ? undefined : spin}
    >
      {isBusy ? <CardIcon icon={LoaderCircle} className="hve-spin" /> : <Sheen />}
      {isBusy ? busyText : (spinError && t('Retry spin')) || readyText}
    </button>
  )
}

function WheelControls(props: ControlsProps) {
  const t = useTranslation()
  const { model, view, runtime, isBusy, winner, spin } = props
  const result = winner && (
    <p className="hve-wheel-result" data-in>
      <CardIcon icon={PartyPopper} />
      <span>{fillSentence(t('Landed on {winner}'), { winner: <b>{winner}</b> })}</span>
    </p>
  )
  // Whoever may spin sees result, error and button together. Everybody else gets just one: the
  // result, or else a status or an inert button.
  if (spin) {
    return (
      <>
        {result}
        {runtime.spinError && (
          <p className="hve-problem" role="alert">
            {t(runtime.spinError)}
          </p>
        )}
        <SpinButton {...props} />
      </>
    )
  }
  if (result) return result
  const status = isBusy ? t('Spinning…') : t('Watch the host spin')
  return (
    <p className="hve-wheel-status" data-in>
      {view === 'attendee' ? status : <InertButton>{model.content.buttonText}</InertButton>}
    </p>
  )
}

/** A wheel that the host spins and that lands on the same prize, at the same moment, for everybody. */
export function LiveElementWheelCard(props: LiveCardProps<'spin_wheel'>) {
  const t = useTranslation()
  const { model, view, level, runtime, actions } = props
  const { kicker, headline, segments } = model.content
  const labels = wheelLabels(segments, t)
  // A spin from the running session goes before the one stored with the element.
  const shown = runtime.spin ?? model.spinState
  const { discRef, isTurning } = useSpinReplay(shown)
  // An error ends the waiting, so that the button can be pressed to retry.
  const isBusy = isTurning || (runtime.pendingSpin !== null && !runtime.spinError)
  // -1 matches no segment and makes `labels[winnerIndex]` undefined. A failed request that is
  // still pending keeps the old winner hidden too, though the button is free again.
  const winnerIndex = shown && !isBusy && !runtime.pendingSpin ? shown.winnerIndex : -1
  const { onSpin } = actions
  // Passes the count of drawn labels, since `winnerIndex` is looked up in that same list; the
  // stored segments may be more or fewer.
  const spin = view === 'host' && onSpin ? () => onSpin(model, labels.length) : undefined
  return (
    <CardFrame model={model} level={level}>
      <div className="hve-wheel" aria-hidden>
        <div ref={discRef} className="hve-wheel-disc">
          <WheelFace labels={labels} winner={winnerIndex} />
        </div>
        <i className="hve-wheel-hub" />
        <i className="hve-wheel-pin" />
      </div>
      <div className="hve-body hve-wheel-side">
        <CardKicker text={kicker} />
        <RisingTitle text={headline} />
        <div className="hve-wheel-controls" aria-live="polite">
          <WheelControls {...props} isBusy={isBusy} winner={labels[winnerIndex]} spin={spin} />
        </div>
      </div>
    </CardFrame>
  )
}
