/*
 * Draws the offer's texts, its price, an optional countdown and its button. The countdown is
 * calculated anew from the `now` prop at each render and keeps no state, so screens with the same
 * start and time agree. The button depends on the link and the viewer.
 */
import { ArrowRight, ArrowUpRight, Clock } from 'lucide-react'
import { fillSentence } from '@/lib/language/fillSentence'
import { useTranslation } from '@/lib/language/translate'
import type { LiveCardProps } from './LiveCardProps'
import {
  CardFrame,
  CardIcon,
  CardKicker,
  CardPrice,
  CardSubLine,
  RisingTitle,
  ExternalLinkButton,
  InertButton,
} from './parts/cardParts'
import { countdownLeftMs, formatCountdown } from './parts/cardTexts'
import { OdometerText } from './parts/OdometerText'

function OfferCountdown({ model, level, now }: LiveCardProps<'cta'>) {
  const t = useTranslation()
  // An offer of 1 minute that began 50 s before `now` has 10 s left.
  const leftMs = countdownLeftMs(model.content.timerMinutes, model.design.startedAt, now)
  const time = <OdometerText text={formatCountdown(leftMs)} dir="down" animate={level !== 'calm'} />
  return (
    <span className="hve-cta-timer">
      <CardIcon icon={Clock} />
      <span>{leftMs > 0 ? fillSentence(t('Offer ends in {time}'), { time }) : t('Offer ended')}</span>
    </span>
  )
}

function CtaButton({ model, view, canAnswer, actions }: LiveCardProps<'cta'>) {
  const { buttonText, buttonUrl } = model.content
  const face = (
    <>
      {buttonText}
      <CardIcon icon={buttonUrl ? ArrowUpRight : ArrowRight} />
    </>
  )
  // Without a link, or in the static view, there is nothing to open: attendees get no button at
  // all, while hosts and recordings get its picture.
  if (!buttonUrl || view === 'static') return view !== 'attendee' && <InertButton>{face}</InertButton>
  // Somebody who does not answer here, such as a host, can still open the link, but the click is
  // not reported.
  const report = canAnswer ? () => actions.onLinkClick?.(model) : undefined
  return (
    <ExternalLinkButton href={buttonUrl} label={buttonText} onClick={report}>
      {face}
    </ExternalLinkButton>
  )
}

/** A banner with an offer and the button that opens it. */
export function LiveElementCtaCard(props: LiveCardProps<'cta'>) {
  const { model, level } = props
  const { kicker, headline, tagline, price, wasPrice, showTimer } = model.content
  return (
    <CardFrame model={model} level={level}>
      <div className="hve-body">
        <CardKicker text={kicker}>{showTimer && <OfferCountdown {...props} />}</CardKicker>
        <RisingTitle text={headline} />
        <CardSubLine text={tagline} />
      </div>
      <div className="hve-buy" data-in>
        <CardPrice price={price} was={wasPrice} />
        <CtaButton {...props} />
      </div>
    </CardFrame>
  )
}
