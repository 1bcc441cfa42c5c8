/*
 * Loads the summary of a stored poll's votes and shows it as a total, bars per option and a list
 * of individual answers. The panel goes through loading, refusal, other failures and an empty
 * result in that order before it renders a summary. The helpers below receive the summary as props
 * and fetch nothing themselves. The copy button takes a plain text of the same summary, built by
 * formatPollResultsText.
 */
import { useQuery } from '@tanstack/react-query'
import { recordOf } from '@protocol/fields'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { Alert } from '@/components/ui/Alert'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { formatDayTime } from '@/lib/time/formats'
import { EditorSection } from '../shared/controls'
import {
  fetchPollResultsSummary,
  formatPollResultsText,
  hasMoreRounds,
  shareOfVotes,
  type PollResultsSummary,
} from './resultsSummary'

/**
 * Votes and sessions choose singular or plural separately, so one vote in three sessions reads "1
 * vote across 3 sessions". An approximate total gets a leading "~" and an explanation at the end.
 */
function describeTotal(
  t: Translate,
  { totalVotes: count, totalVotesApproximate, sessionCount }: PollResultsSummary,
): string {
  const votes = count === 1 ? t('{count} vote', { count }) : t('{count} votes', { count })
  const sessions =
    sessionCount === 1
      ? t('across {count} session', { count: 1 })
      : t('across {count} sessions', { count: sessionCount })
  return totalVotesApproximate
    ? `~${votes} ${sessions} ${t('(approximate, this poll predates per-voter tracking)')}`
    : `${votes} ${sessions}`
}

function Tallies({ options, totalVotes }: PollResultsSummary) {
  // Shares are rounded one by one and needn't add up to 100: three options with one of three votes
  // each show 33%. With no votes at all shareOfVotes gives 0, so the bars stay empty. The index is
  // the key because two options may have the same text.
  return options.map(({ text, votes }, index) => (
    <div key={index} className="text-sm">
      <p className="mb-1.5 flex justify-between gap-4">
        <span className="wrap-anywhere">{text}</span>
        <span className="shrink-0 text-muted-foreground tabular-nums">{`${votes} · ${shareOfVotes(votes, totalVotes)}%`}</span>
      </p>
      <div className="h-2 overflow-hidden rounded-full bg-muted">
        <div
          className="h-full rounded-full bg-highlight"
          style={{ width: `${shareOfVotes(votes, totalVotes)}%` }}
        />
      </div>
    </div>
  ))
}

function Voters({ voters, votersTruncated, voterCount }: PollResultsSummary) {
  const t = useTranslation()
  // Tallies can exist without individual votes, so an empty list gets its own message.
  if (voters.length === 0)
    return <p className="text-sm text-muted-foreground">{t('No individual votes recorded yet.')}</p>
  // The list may be a part of the answers. When votersTruncated is set, the note below compares
  // the number of rows with voterCount, for example 200 of 450. Dates follow the language of the
  // page's html element, or English if it names none.
  return (
    <>
      <ul className="max-h-64 divide-y overflow-y-auto rounded-xl border text-sm">
        {voters.map(({ participantName, answers, timestamp }, index) => (
          <li key={index} className="flex items-baseline gap-3 px-3 py-2">
            <span className="max-w-1/3 truncate font-medium">{participantName || t('Anonymous')}</span>
            <span className="min-w-0 flex-1 text-muted-foreground wrap-anywhere">
              {answers.join(', ') || t('(no answer recorded)')}
            </span>
            <span className="text-xs text-muted-foreground tabular-nums">
              {formatDayTime(timestamp, { locale: document.documentElement.lang || 'en' })}
            </span>
          </li>
        ))}
      </ul>
      {votersTruncated && (
        <p className="text-xs text-muted-foreground">
          {t(
            'Showing the first {shown} of {total} individual answers. The tallies above include every vote.',
            { shown: voters.length, total: voterCount },
          )}
        </p>
      )}
    </>
  )
}

interface PollResultsPanelProps {
  /** The id of the poll's element. */
  pollId: string
  /** Only the sums: a designed poll doesn't ask its host whether people vote by name. */
  hidesVoters?: boolean
}

/** The results of a stored poll, for its owner. */
export function PollResultsPanel({ pollId, hidesVoters }: PollResultsPanelProps) {
  const t = useTranslation()
  // With retry off, a refusal shows at once instead of after repeated requests. A gcTime of 0
  // drops the result once the panel is closed, so opening it again loads current votes.
  const {
    data: summary,
    error,
    isFetching,
    refetch,
  } = useQuery({
    queryKey: ['pollResults', pollId],
    // Resolves to null for a poll without results, which the query accepts as data; undefined
    // would count as an error.
    queryFn: () => fetchPollResultsSummary(pollId),
    retry: false,
    gcTime: 0,
  })
  // Applies while there is nothing to show yet. A refetch in the background leaves a loaded
  // summary on screen.
  if (isFetching && !summary) {
    return (
      <p role="status" className="flex items-center justify-center gap-2 py-10 text-sm text-muted-foreground">
        <Spinner />
        {t('Loading results…')}
      </p>
    )
  }
  // A refusal must be checked before the general failure: it is an error too, and would otherwise
  // offer a retry that can't help a user who isn't the owner.
  const { status } = recordOf(error)
  if (status === 401 || status === 403)
    return (
      <Alert severity="info">
        {t('Results are unavailable for this poll. Only the poll owner can view them.')}
      </Alert>
    )
  // Also replaces a summary loaded earlier if a later refetch fails.
  if (error) {
    return (
      <ReadFailure
        message={t('Could not load the poll results. Check your connection and try again.')}
        onRetry={refetch}
        retryLabel={t('Retry')}
      />
    )
  }
  // Neither loading nor failed, so the answer was null.
  if (!summary)
    return (
      <p className="py-10 text-center text-sm text-muted-foreground">
        {t('No results found for this poll yet.')}
      </p>
    )
  // Keeps the copied text in line with the panel when voters are hidden. Both fields have to
  // change: with the list emptied but votersTruncated still true, the text would end in a note
  // such as "Showing 0 of 40 individual answers".
  const copied = hidesVoters ? { ...summary, voters: [], votersTruncated: false } : summary
  return (
    <div className="flex flex-col gap-6">
      <header className="flex items-start justify-between gap-4">
        <div className="min-w-0">
          <h3 className="font-semibold wrap-anywhere">{summary.question}</h3>
          <p className="text-sm text-muted-foreground">{describeTotal(t, summary)}</p>
          {hasMoreRounds(summary) && (
            <p className="mt-1 text-sm text-warning">
              {t('These votes are from {count} rounds. In each of them, everybody could vote again.', {
                count: summary.roundCount,
              })}
            </p>
          )}
        </div>
        <CopyButton size="sm" value={formatPollResultsText(copied)} label={t('Copy summary')} />
      </header>
      <EditorSection title={t('Tallies')}>
        <Tallies {...summary} />
      </EditorSection>
      {!hidesVoters && (
        <EditorSection title={t('Individual answers')}>
          <Voters {...summary} />
        </EditorSection>
      )}
    </div>
  )
}
