/*
 * Draws a poll whose options double as vote buttons and result bars. The card drops blank options,
 * works out the total and the leader, and hands each option either its result or null. A click
 * leaves through `actions.onVote`; the card stores nothing itself and reads the vote from
 * `runtime.myVote`, which then marks the chosen option, refuses further clicks and opens the
 * results to an attendee.
 */
import { Check } from 'lucide-react'
import type { MouseEvent } from 'react'
import { fillSentence } from '@/lib/language/fillSentence'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { rippleAt } from '../motion/rippleAt'
import type { LiveCardProps } from './LiveCardProps'
import { CardFrame, CardIcon, CardKicker, RisingTitle } from './parts/cardParts'
import { hasText } from './parts/cardTexts'
import { OdometerText } from './parts/OdometerText'

type PollProps = LiveCardProps<'poll'>

interface OptionProps extends PollProps {
  /** The option's index in the stored poll. */
  index: number
  /**
   * Has passed `hasText` in the card, so an option is never drawn blank.
   */
  text: string
  /** Null while this person may not see results. */
  result: { share: number; isLeading: boolean } | null
}

function PollOption({ index, text, result, model, canAnswer, level, runtime, actions }: OptionProps) {
  const t = useTranslation()
  const isMine = runtime.myVote === index
  const hasVoted = runtime.myVote !== null
  const className = cn('hve-opt', isMine && 'is-mine')
  const face = (
    <>
      {result?.isLeading && <i className="hve-opt-lead" />}
      <span className="hve-opt-label">{text}</span>
      {isMine && (
        <span className="hve-opt-mine">
          <CardIcon icon={Check} />
          {t('Your vote')}
        </span>
      )}
      {result && (
        <>
          <span className="hve-opt-pct">
            <OdometerText text={`${Math.round(result.share * 100)}%`} animate={level !== 'calm'} />
          </span>
          <span className="hve-opt-track">
            <i
              className="hve-opt-fill"
              data-v={result.share}
              style={{ transform: `scaleX(${result.share})` }}
            />
          </span>
        </>
      )}
    </>
  )
  // Without the right to answer, the same face stands in a plain block, so there is nothing to
  // focus or press.
  if (!canAnswer)
    return (
      <div className={className} data-in>
        {face}
      </div>
    )

  // A click made with the keyboard has a `detail` of 0 and no useful pointer position, so the
  // ripple gets null instead of a point.
  const vote = ({ currentTarget, detail, clientX: x, clientY: y }: MouseEvent<HTMLElement>) => {
    // `aria-disabled` only announces the state and the button still fires clicks, so a second vote
    // has to be stopped here.
    if (hasVoted) return
    rippleAt(currentTarget, detail > 0 ? { x, y } : null)
    actions.onVote?.(model, index)
  }
  return (
    <button
      type="button"
      className={className}
      data-in
      aria-disabled={hasVoted}
      aria-pressed={hasVoted ? isMine : undefined}
      onClick={vote}
    >
      {face}
    </button>
  )
}

function PollFoot({ total, view, canAnswer, level, runtime }: PollProps & { total: number }) {
  const t = useTranslation()
  // The order matters: a static view gets this line whatever its votes are, and the invitation to
  // tap goes before the count until a vote exists.
  if (view === 'static') return t('Results fill in as votes land')
  if (canAnswer && runtime.myVote === null) return t('Tap an option to vote')
  const count = <OdometerText text={total} dir="up" animate={level !== 'calm'} />
  const votes = fillSentence(total === 1 ? t('{count} vote') : t('{count} votes'), { count })
  return fillSentence(view === 'host' ? t('{votes} · updating live') : t('Thanks for voting · {votes}'), {
    votes,
  })
}

/** A question with up to four options. Attendees see the results once they have voted. */
export function LiveElementPollCard(props: PollProps) {
  const t = useTranslation()
  const { model, view, level, runtime } = props
  const { question } = model.content
  // The index is taken before blank options are dropped, so a vote names the stored position. With
  // "A", "" and "C", the last is drawn second but still votes as 2.
  const options = model.content.options
    .map((option, index) => ({ ...option, index }))
    .filter(({ text }) => hasText(text))
  // Counts the drawn options only. With 3 of 8 votes a share is 0.375, shown as "38%"; with no
  // votes the divisor becomes 1 and each share is 0.
  const total = options.reduce((sum, { votes }) => sum + votes, 0)
  // The floor of 1 means that nobody leads a poll without votes. With votes of 3, 5 and 5, `find`
  // stops at the first 5, so a tie still marks a single leader.
  const most = Math.max(1, ...options.map(({ votes }) => votes))
  const leader = options.find(({ votes }) => votes === most)
  const showsResults = view !== 'attendee' || runtime.myVote !== null
  return (
    <CardFrame model={model} level={level}>
      <div className="hve-body">
        <CardKicker text={t('Live poll')} />
        <RisingTitle text={question} />
        <div className="hve-opts" role="group" aria-label={question}>
          {options.map(({ index, text, votes }) => (
            <PollOption
              {...props}
              key={index}
              index={index}
              text={text}
              result={
                showsResults ? { share: votes / (total || 1), isLeading: index === leader?.index } : null
              }
            />
          ))}
        </div>
        <p className="hve-foot" data-in>
          <PollFoot {...props} total={total} />
        </p>
      </div>
    </CardFrame>
  )
}
