/*
 * Draws the answer buttons of a poll and its results: a star row, a button for open text, a list
 * of options, and a ring with a short legend. Nothing here holds state: the chosen indices, the
 * press handler and the display mode come in as props, and a press goes back out as the index of
 * an option. The three button variants share one helper for their button props, so they are
 * disabled under the same condition. In the star row and the option list, `display` decides which
 * results appear next to the choices.
 */
import { Check, Star } from 'lucide-react'
import { PlainButton } from '@/components/ui/PlainButton'
import { useTranslation } from '@/lib/language/translate'
import type { DrawnOption } from './pollCardRules'

export interface ChoicesProps {
  /**
   * The position in this array is what identifies an option: `chosen`, `press` and the React keys
   * all use it.
   */
  options: readonly DrawnOption[]
  /**
   * Indices into `options`. The star row reads just the first one, while the option list tests
   * each of its rows for membership.
   */
  chosen: readonly number[]
  /** Missing while nobody can vote here. */
  press?: (index: number) => void
  /**
   * Announced through `aria-busy` alone. It disables nothing: a button is disabled only by a
   * missing `press`.
   */
  isBusy: boolean
  /** How results are displayed; null while this viewer may not see them. */
  display: 'bar' | 'pie' | 'count' | 'percent' | null
}

/**
 * Stands in wherever an option has an empty colour.
 */
const ACCENT = 'var(--poll-accent)'

/**
 * `as const` keeps `type` as the literal 'button', so the result can be spread into a button's
 * typed props.
 */
const control = ({ press, isBusy }: ChoicesProps, index: number) =>
  ({ type: 'button', disabled: !press, 'aria-busy': isBusy, onClick: () => press?.(index) }) as const

const Dot = ({ color }: { color: string }) => (
  <i className="size-2.5 shrink-0 rounded-full" style={{ background: color }} />
)

/**
 * `share` goes straight into a CSS width, so it has to be a percentage from 0 to 100. Without a
 * colour of its own the bar runs from accent to accent, which looks flat.
 */
function ShareBar({ share, color }: DrawnOption) {
  return (
    <span className="block h-1.5 w-full overflow-hidden rounded-full bg-current/12">
      <i
        className="block h-full rounded-full transition-[width] duration-300"
        style={{ width: `${share}%`, background: `linear-gradient(90deg, ${color || ACCENT}, ${ACCENT})` }}
      />
    </span>
  )
}

/** The results as a ring, with the first three options beside it. */
export function PieSummary({ options, total }: { options: readonly DrawnOption[]; total: number }) {
  // The percentage of `total` held by the first `count` options. Votes of 3, 1 and 4 with a total
  // of 8 give 0, 37.5, 50 and 100 for counts 0 to 3. A total of 0 makes this NaN, so the ring then
  // takes a plain accent background and ignores the slices.
  const upTo = (count: number) =>
    (options.slice(0, count).reduce((sum, { votes }) => sum + votes, 0) / total) * 100
  // Each slice starts where the one before it ended, such as 37.5% to 50% for the second option
  // above. Working from votes instead of `share` keeps the edges together even if the shares are
  // rounded.
  const slices = options.map(({ color }, index) => `${color || ACCENT} ${upTo(index)}% ${upTo(index + 1)}%`)
  return (
    <div className="flex items-center gap-4">
      <div
        className="classic-poll-ring"
        style={{ background: total ? `conic-gradient(${slices.join()})` : ACCENT }}
      />
      <ul className="grid min-w-0 flex-1 grid-cols-1 gap-1 text-xs">
        {options.slice(0, 3).map(({ text, color, share }, index) => (
          <li key={index} className="flex items-center gap-2">
            <Dot color={color || ACCENT} />
            <span className="flex-1 truncate">{text}</span>
            <span className="font-semibold tabular-nums">{share}%</span>
          </li>
        ))}
      </ul>
    </div>
  )
}

/**
 * Option `index` stands for `index + 1` stars, and the number of options is the top of the scale.
 * With `chosen` at [2], the stars 0, 1 and 2 are filled; with nothing chosen, the -1 leaves them
 * all empty. Any `display` other than null brings the same list of votes per star, whatever its
 * kind.
 */
export function RatingChoices(props: ChoicesProps & { average: string | null }) {
  const t = useTranslation()
  const { options, chosen, display, average } = props
  return (
    <>
      <div className="flex justify-center">
        {options.map((_, index) => (
          <PlainButton
            key={index}
            {...control(props, index)}
            aria-label={index === 0 ? t('Rate 1 star') : t('Rate {count} stars', { count: index + 1 })}
            data-filled={index <= (chosen[0] ?? -1) || undefined}
            className="classic-poll-star focus-ring"
          >
            <Star aria-hidden strokeWidth={1.5} className={options.length <= 6 ? 'size-8' : 'size-5'} />
          </PlainButton>
        ))}
      </div>
      {display && average && (
        <p className="flex items-center justify-center gap-1.5 text-sm font-semibold">
          <Star aria-hidden className="size-4 fill-(--poll-accent) text-(--poll-accent)" />
          {t('{average} / {max} average', { average, max: options.length })}
        </p>
      )}
      {display && (
        <ul className="grid gap-1 text-xs tabular-nums">
          {options.map((option, index) => (
            <li key={index} className="grid grid-cols-[2rem_1fr_2rem] items-center gap-2">
              {index + 1}★
              <ShareBar {...option} />
              <span className="text-right opacity-70">{option.votes}</span>
            </li>
          ))}
        </ul>
      )}
    </>
  )
}

/**
 * Holds no text field: a press reports index 0, and the caller takes it from there.
 */
export function OpenTextChoice(props: ChoicesProps) {
  const t = useTranslation()
  return (
    <PlainButton {...control(props, 0)} className="classic-poll-option focus-ring italic">
      <span className="opacity-67">{t('Type your answer...')}</span>
    </PlainButton>
  )
}

/**
 * 'bar' shows votes, percentage and a bar in each row, 'count' just the votes, 'percent' just the
 * percentage, and 'pie' no figures.
 */
export function OptionChoices(props: ChoicesProps & { isMultiple: boolean }) {
  const t = useTranslation()
  const { options, chosen, display, isMultiple } = props
  return (
    <div className="grid grid-cols-1 gap-2">
      {options.map((option, index) => {
        const { text, color, votes, share } = option
        // Turned into undefined when false, so that `data-chosen` is left off the button instead
        // of reading "false".
        const isChosen = chosen.includes(index)
        return (
          <PlainButton
            key={index}
            {...control(props, index)}
            aria-pressed={isMultiple ? isChosen : undefined}
            data-chosen={isChosen || undefined}
            className="classic-poll-option focus-ring"
          >
            <span className="flex w-full flex-wrap items-center gap-x-2.5 gap-y-0.5">
              {color && <Dot color={color} />}
              <span className="min-w-0 flex-[1_1_7rem] wrap-anywhere">{text}</span>
              {isChosen && (
                <Check aria-hidden strokeWidth={3} className="size-4 shrink-0 text-(--poll-mark)" />
              )}
              {display && display !== 'pie' && (
                <span className="ml-auto flex items-baseline gap-2.5 whitespace-nowrap tabular-nums">
                  {display !== 'percent' && (
                    <span className="text-xs opacity-70">
                      {votes === 1 ? t('{count} vote', { count: 1 }) : t('{count} votes', { count: votes })}
                    </span>
                  )}
                  {display !== 'count' && <b className="font-semibold">{share}%</b>}
                </span>
              )}
            </span>
            {display === 'bar' && <ShareBar {...option} />}
          </PlainButton>
        )
      })}
    </div>
  )
}
