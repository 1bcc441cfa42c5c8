/*
 * Turns a poll's data into a card that takes a ballot and draws the options. On each render the
 * poll rules supply the look, the tally and the right to see results, while useBallot holds the
 * phase of the vote and the chosen indices. The phase feeds back into those rules, so a counted
 * vote can reveal the results. Header and footer hold no state of their own and draw what they are
 * handed.
 */
import { X } from 'lucide-react'
import type { CSSProperties } from 'react'
import { choiceOf, isRecord, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import { PlainButton } from '@/components/ui/PlainButton'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useComeAndGo } from '../useComeAndGo'
import { LivePollCardMotion, readPollLook, showsPollResults, tallyPoll } from './pollCardRules'
import { OpenTextChoice, OptionChoices, PieSummary, RatingChoices, type ChoicesProps } from './pollChoices'
import { useBallot } from './useBallot'
import './classicPoll.css'

/**
 * Hooks cannot run at module level, so these texts are translated with t only when they are drawn.
 * A kind that is not listed gets the hint for a single choice.
 */
const HINTS = new Map<string, string>([
  ['multiple_answer', text('Select all that apply')],
  ['open_text', text('Type your response')],
  ['rating', text('Choose a rating')],
])

/**
 * The keys are the values that a refusal takes in the ballot's open phase.
 */
const REFUSALS = {
  already: text('You already voted in this poll.'),
  failed: text('Vote failed to send. Tap an option to try again.'),
}

export interface LivePollCardProps {
  /** The element, or its data. */
  poll: object
  /**
   * Called by the close button, which only a host outside a preview gets.
   */
  onPollEnd?: () => void
  /** Rejects, with a `code`, when the vote was not counted. */
  onVote?: (optionIndices: number[]) => Promise<void>
  /**
   * Counts as true when left out, so a card for attendees must pass false or it shows them the
   * results.
   */
  isHost?: boolean
  isPreview?: boolean
  /**
   * Takes away the hint, the submit button and the pressing of options.
   */
  isRecorderMode?: boolean
  /** Pixels that controls take at the stage's bottom. */
  stageBottomInset?: number
  /** An attendee's card must fit its frame. */
  constrainToFrame?: boolean
  className?: string
  initialHasVoted?: boolean
  isLeaving?: boolean
}

interface FooterProps {
  ballot: ReturnType<typeof useBallot>
  /**
   * True for polls with several answers, where a press only ticks and sending is a separate step.
   */
  offersSubmit: boolean
  /** Null while results are hidden. */
  total: number | null
}

/**
 * The submit button is disabled whenever the ballot offers no submit function. A refusal takes the
 * place of the total.
 */
function PollFooter({ ballot: { phase, chosen, submit }, offersSubmit, total }: FooterProps) {
  const t = useTranslation()
  // A refusal is read only in the open phase, so the alert goes away as soon as the vote is being
  // sent again.
  const refusal = phase.at === 'open' && phase.refusal
  const submitText =
    chosen.length > 1 ? t('Submit {count} votes', { count: chosen.length }) : t('Submit vote')
  return (
    <div className="classic-poll-footer">
      {offersSubmit && phase.at !== 'voted' && (
        <PlainButton
          type="button"
          className="classic-poll-submit focus-ring"
          disabled={!submit}
          aria-busy={phase.at === 'sending'}
          onClick={submit}
        >
          {phase.at === 'sending' ? t('Submitting...') : submitText}
        </PlainButton>
      )}
      {/* Screen readers only read a status that was there before its words. */}
      <p role="status" className={phase.at === 'voted' ? 'font-medium' : 'sr-only'}>
        {phase.at === 'voted' && t('Thank you for voting!')}
      </p>
      {refusal && (
        <p role="alert" className="font-medium">
          {t(REFUSALS[refusal])}
        </p>
      )}
      {!refusal && total !== null && (
        <p className="text-xs opacity-60">
          {total === 1 ? t('1 total vote') : t('{count} total votes', { count: total })}
        </p>
      )}
    </div>
  )
}

function PollHeader({
  question,
  hint,
  onClose,
}: {
  question: string
  /**
   * Not translated yet, unlike the question. Null leaves the line out.
   */
  hint: string | null
  onClose?: () => void
}) {
  const t = useTranslation()
  return (
    <header className="flex items-start gap-3">
      <div className="min-w-0 flex-1">
        <p className="text-lg/snug font-semibold tracking-tight wrap-anywhere">{question}</p>
        {hint && <p className="mt-0.5 text-xs opacity-60">{t(hint)}</p>}
      </div>
      {onClose && (
        <button
          type="button"
          aria-label={t('Close poll')}
          className="focus-ring -m-2 grid size-10 shrink-0 place-items-center rounded-full opacity-70 hover:bg-current/10 hover:opacity-100"
          onClick={(event) => {
            // Keeps the click from also reaching handlers on whatever surrounds the card.
            event.stopPropagation()
            onClose()
          }}
        >
          <X aria-hidden className="size-4" />
        </button>
      )}
    </header>
  )
}

/**
 * Hands the look to the style sheet as custom properties. Padding is added only for a card at the
 * bottom: an inset of 80 gives bottom_left 16 pixels above and 80 below, and gives center nothing.
 */
const lookVariables = (look: ReturnType<typeof readPollLook>, bottomInset: number) =>
  ({
    '--poll-width': look.width,
    '--poll-text': look.text,
    '--poll-accent': look.accent,
    '--poll-background': look.background,
    '--poll-border': look.hasBorder ? '1px' : '0px',
    '--poll-radius': `${look.radius}px`,
    ...(bottomInset > 0 &&
      look.position.startsWith('bottom') && { paddingTop: 16, paddingBottom: bottomInset }),
  }) as CSSProperties

/** The card of a classic poll: it takes a vote, and shows results as the poll's settings allow. */
export function LivePollCard(props: LivePollCardProps) {
  const t = useTranslation()
  const { isHost = true, isPreview = false, isRecorderMode = false, className = 'z-50' } = props
  const poll = recordOf(props.poll)
  // A whole element holds its poll under data. Anything without such a record is taken as the poll
  // itself.
  const data = isRecord(poll.data) ? poll.data : poll
  const kind = textOf(data.poll_type)
  const isMultiple = kind === 'multiple_answer'
  const look = readPollLook(data)
  const cardRef = useComeAndGo(LivePollCardMotion(look.animation, look.position), props.isLeaving)
  const { options, total, average } = tallyPoll(data, t)
  // A preview gets no send function, so its presses never reach onVote. The option texts go along
  // so that ticks can follow their options when the host changes the list.
  const ballot = useBallot({
    send: isPreview ? undefined : props.onVote,
    isMultiple,
    hasVoted: props.initialHasVoted ?? false,
    answers: options.map((option) => option.text),
  })

  // Uses the ballot's present phase, not initialHasVoted, which tells only how the card began.
  const showsResults = showsPollResults(data, {
    isHost,
    isPreview,
    isRecorderMode,
    hasVoted: ballot.phase.at === 'voted',
  })
  // Any other value, or none, is drawn as bars.
  const display = choiceOf(recordOf(data.results_settings).display_type, ['pie', 'count', 'percent'], 'bar')
  const question = trimmedTextOf(data.question) || t('Poll Question')
  // A null display is what hides the counts from the option components, and a missing press is
  // what stops a recorder's card from voting.
  const choices: ChoicesProps = {
    options,
    chosen: ballot.chosen,
    press: isRecorderMode ? undefined : ballot.press,
    isBusy: ballot.phase.at === 'sending',
    display: showsResults ? display : null,
  }
  // A kind that is unknown or empty also counts as a list of options with a single choice.
  const hasOptions = kind !== 'rating' && kind !== 'open_text'
  return (
    <div
      className={cn('classic-poll', className)}
      data-position={look.position}
      data-framed={(props.constrainToFrame && !isHost && !isPreview) || undefined}
      style={lookVariables(look, props.stageBottomInset ?? 0)}
    >
      <div
        ref={cardRef}
        role="region"
        aria-label={question}
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls, so keys must reach it
        tabIndex={0}
        className="classic-poll-card focus-ring"
      >
        <PollHeader
          question={question}
          hint={isRecorderMode ? null : (HINTS.get(kind) ?? text('Select one option'))}
          onClose={isHost && !isPreview ? props.onPollEnd : undefined}
        />
        {hasOptions && choices.display === 'pie' && <PieSummary options={options} total={total} />}
        {hasOptions && <OptionChoices {...choices} isMultiple={isMultiple} />}
        {kind === 'rating' && <RatingChoices {...choices} average={average} />}
        {kind === 'open_text' && <OpenTextChoice {...choices} />}
        <PollFooter
          ballot={ballot}
          offersSubmit={isMultiple && !isRecorderMode}
          total={showsResults ? total : null}
        />
      </div>
    </div>
  )
}
