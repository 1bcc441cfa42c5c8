import { isRecord, listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { getAuthToken } from '@/lib/session/tokenStore'
import { formatDayTime } from '@/lib/time/formats'

/** A poll's votes in all sessions in which it ran. */
export function readPollResults(stored: unknown) {
  const data = recordOf(stored)
  return {
    question: textOf(data.question),
    totalVotes: numberOf(data.totalVotes),
    totalVotesApproximate: data.totalVotesApproximate === true,
    options: listOf(data.options)
      .map(recordOf)
      .map((option) => ({ text: textOf(option.text), votes: numberOf(option.votes) })),
    voters: listOf(data.voters)
      .map(recordOf)
      .map(({ participantName, answers, timestamp }) => ({
        participantName: textOf(participantName),
        answers: listOf(answers).map(textOf),
        timestamp: new Date(typeof timestamp === 'number' ? timestamp : textOf(timestamp)).getTime(),
      })),
    voterCount: numberOf(data.voterCount, numberOf(data.totalVotes)),
    votersTruncated: data.votersTruncated === true,
    sessionCount: numberOf(data.sessionCount, listOf(data.sessions).length),
    roundCount: numberOf(data.roundCount),
  }
}

export type PollResultsSummary = ReturnType<typeof readPollResults>

/** Null when the poll has no results. A failure carries the answer's `status`. */
export async function fetchPollResultsSummary(pollId: string): Promise<PollResultsSummary | null> {
  if (!pollId) throw new Error('pollId is required')
  const path = `/polls/${encodeURIComponent(pollId)}/results-summary`
  const { data } = await requestJson(path, { token: getAuthToken(), failsOn: 'refusal' })
  return isRecord(data) ? readPollResults(data) : null
}

/** Whether somebody's vote may be counted more than once, because the poll was put on stage again in a session. */
export const hasMoreRounds = ({ roundCount, sessionCount }: PollResultsSummary): boolean =>
  roundCount > sessionCount

/** An option's part of all votes, in whole percent. */
export const shareOfVotes = (votes: number, totalVotes: number): number =>
  totalVotes ? Math.round((votes / totalVotes) * 100) : 0

/** The results as plain text to copy, always in English. */
export function formatPollResultsText(summary: PollResultsSummary): string {
  const { question, options, totalVotes, voters, voterCount, votersTruncated } = summary
  const tallies = options.map(
    ({ text, votes }) =>
      `- ${text}: ${votes} ${votes === 1 ? 'vote' : 'votes'} (${shareOfVotes(votes, totalVotes)}%)`,
  )
  const answers = voters.map((voter) => {
    const line = `- ${voter.participantName || 'Anonymous'}: ${voter.answers.join(', ') || '(no answer recorded)'}`
    return [line, formatDayTime(voter.timestamp, { locale: 'en-US' })].filter(Boolean).join(' — ')
  })
  const blocks = [
    [`Poll results: ${question}`],
    tallies,
    [
      `Total votes: ${totalVotes}`,
      ...(hasMoreRounds(summary)
        ? [`(From ${summary.roundCount} rounds. In each of them, everybody could vote again.)`]
        : []),
    ],
    answers.length > 0 ? ['Individual answers:', ...answers] : [],
    votersTruncated
      ? [`(Showing ${voters.length} of ${voterCount} individual answers — tallies above include every vote.)`]
      : [],
  ]
  return blocks
    .filter((lines) => lines.length > 0)
    .map((lines) => lines.join('\n'))
    .join('\n\n')
}
