/*
 * Draws a talking point from the element's content alone, with no state and no actions.
 */
import type { LiveCardProps } from './LiveCardProps'
import { CardFrame, CardKicker, CardSubLine, RisingTitle } from './parts/cardParts'
import { hasText } from './parts/cardTexts'

/** A caption for the point that the host is on. */
export function LiveElementTalkCard({ model, level }: LiveCardProps<'talking_point'>) {
  // A number of nothing but white space counts as missing: its paragraph is left out and the frame
  // gets `no-num`, so both tests below must stay alike.
  const { number, kicker, headline, tagline } = model.content
  return (
    <CardFrame model={model} level={level} className={hasText(number) ? undefined : 'no-num'}>
      {hasText(number) && <p className="hve-tp-num">{number}</p>}
      <div className="hve-body">
        <CardKicker text={kicker} />
        <RisingTitle text={headline} />
        <CardSubLine text={tagline} />
      </div>
      <div className="hve-tp-bar" aria-hidden>
        <i />
      </div>
    </CardFrame>
  )
}
