import { recordOf, textOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { pollAnswerTexts } from '@/elements/records/poll'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { ElementRecord } from './libraryRecords'

/** One person's answer to a poll. It outlasts the session. */
interface PollVote {
  /** The id of the poll's element. */
  pollId: string
  sessionId: string
  participantName: string
  choices: { place: number; text: string }[]
}

const POLL_VOTES = recordKind<PollVote>('poll-vote', ['pollId'])
const MOST_LISTED_VOTERS = 500

interface CountedVote {
  /** The owner of the room. */
  ownerId: string
  sessionId: string
  participantName: string
  optionIndices: readonly number[]
}

export const isAnonymousPoll = (data: StageElement['data']): boolean =>
  recordOf(data.results_settings).anonymous_voting === true

/** Keeps a vote that a room has counted, for the poll's results. */
export function recordPollVote(
  { records }: Pick<Platform, 'records'>,
  { id, data }: StageElement,
  { optionIndices, participantName, ...vote }: CountedVote,
): void {
  const texts = pollAnswerTexts(data)
  const choices = optionIndices.map((place) => ({ place, text: texts[place] ?? '' }))
  records
    .of(POLL_VOTES)
    .create({ ...vote, pollId: id, participantName: isAnonymousPoll(data) ? '' : participantName, choices })
}

/** A poll's votes in all sessions of its owner. A vote counts for the option of its text, else for that in its place. */
export function summarizePoll(
  { records }: Pick<Platform, 'records'>,
  { id: pollId, ownerId, data = {} }: Stored<ElementRecord>,
) {
  const votes = records.of(POLL_VOTES).list({ pollId, ownerId })
  const options = pollAnswerTexts(data).map((text) => ({ text, votes: 0 }))
  for (const { place, text } of votes.flatMap(({ choices }) => choices)) {
    const inPlace = options[place]
    const option =
      inPlace?.text === text ? inPlace : (options.find((other) => other.text === text) ?? inPlace)
    if (option) option.votes += 1
  }
  const sessions = [...new Set(votes.map(({ sessionId }) => sessionId))]
  return {
    question: textOf(data.question),
    totalVotes: votes.length,
    totalVotesApproximate: false,
    options,
    voters: votes.slice(0, MOST_LISTED_VOTERS).map(({ participantName, choices, createdAt }) => ({
      participantName,
      answers: choices.map(({ text }) => text),
      timestamp: createdAt,
    })),
    votersTruncated: votes.length > MOST_LISTED_VOTERS,
    sessionCount: sessions.length,
    sessions,
  }
}
