/*
 * Chooses the component for a model's type and fills in the props that the caller leaves out, so a
 * model alone is enough to draw a card that cannot be answered.
 */
import { memo, type ComponentType } from 'react'
import type { LiveElementType } from '../../records/designed/liveElementCatalog'
import { FRESH_RUNTIME, type LiveCardProps } from './LiveCardProps'
import { LiveElementCtaCard } from './LiveElementCtaCard'
import { LiveElementLeadCard } from './LiveElementLeadCard'
import { LiveElementPollCard } from './LiveElementPollCard'
import { LiveElementProductCard } from './LiveElementProductCard'
import { LiveElementTalkCard } from './LiveElementTalkCard'
import { LiveElementTimerCard } from './LiveElementTimerCard'
import { LiveElementWheelCard } from './wheel/LiveElementWheelCard'

const CARDS: { [Type in LiveElementType]: ComponentType<LiveCardProps<Type>> } = {
  cta: LiveElementCtaCard,
  product_showcase: LiveElementProductCard,
  poll: LiveElementPollCard,
  timer: LiveElementTimerCard,
  talking_point: LiveElementTalkCard,
  lead_capture: LiveElementLeadCard,
  spin_wheel: LiveElementWheelCard,
}

const USUAL = {
  view: 'static',
  canAnswer: false,
  level: 'lively',
  now: 0,
  runtime: FRESH_RUNTIME,
  actions: {},
} as const

/** The card of a model's kind. A card only draws and reports; what a person did with it is kept by the layer. */
export const LiveElementCard = memo(function LiveElementCard(
  props: Partial<LiveCardProps> & Pick<LiveCardProps, 'model'>,
) {
  // The compiler cannot link the type looked up here to the same model's props; the mapped type of
  // `CARDS` ensures that they match.
  const Card = CARDS[props.model.type] as ComponentType<LiveCardProps>
  // The caller's props come last and win, even one passed explicitly as undefined, which removes
  // the default.
  return <Card {...USUAL} {...props} />
})
