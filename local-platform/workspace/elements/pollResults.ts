import { cutText, recordOf, textOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { isNextQuestion } from '@/elements/records/designed/keepOptionVotes'
import { followAnswers, POLL_OPTION_COUNT, pollAnswerTexts } from '@/elements/records/poll'
import type { Caller } from '../../accounts/users/callers'
import { oneOf } from '../../ground/storage/conditions'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { SAVED_SESSIONS } from '../history/savedSessions'
import { pastMeetingsInReach } from '../rooms/pastMeetings'
import type { ElementRecord } from './libraryRecords'

/** One person's answer to a poll. It outlasts the session. */
interface PollVote {
  /** The id of the poll's element. */
  pollId: string
  sessionId: string
  participantName: string
  choices: { place: number; text: string }[]
  /** The question and its options. Missing in votes of earlier versions. */
  asked?: ReturnType<typeof askedIn>
  /** Each time that the poll comes on stage, everybody may vote again. Missing in votes of earlier versions. */
  round?: string
}

const POLL_VOTES = recordKind<PollVote>('poll-vote', ['pollId'])
const MAX_LISTED_VOTERS = 500

interface CountedVote {
  /** The owner of the room. */
  ownerId: string
  sessionId: string
  participantName: string
  optionIndices: readonly number[]
}

export const isAnonymousPoll = (data: StageElement['data']): boolean =>
  recordOf(data.results_settings).anonymous_voting === true

const askedIn = (data: StageElement['data']) => ({
  question: cutText(textOf(data.question), 200),
  options: pollAnswerTexts(data)
    .slice(0, POLL_OPTION_COUNT.max)
    .map((text) => cutText(text, 100)),
})

/** Keeps a vote that a room has counted, for the poll's results. */
export function recordPollVote(
  { records }: Pick<Platform, 'records'>,
  { id, data }: StageElement,
  { optionIndices, participantName, ...vote }: CountedVote,
): void {
  const texts = pollAnswerTexts(data)
  const choices = optionIndices.map((place) => ({ place, text: texts[place] ?? '' }))
  records.of(POLL_VOTES).create({
    ...vote,
    pollId: id,
    participantName: isAnonymousPoll(data) ? '' : participantName,
    choices,
    asked: askedIn(data),
    round: textOf(data._pollRound),
  })
}

/** Votes from meetings that the caller may look into, because one poll can be used in any room. */
function listVotes(
  { records }: Platform,
  caller: Caller,
  match: Pick<Stored<PollVote>, 'pollId' | 'ownerId'>,
) {
  const votes = records.of(POLL_VOTES).list(match)
  const reach = pastMeetingsInReach({ records }, caller)
  if (!reach.roomId) return votes
  const sessionId = oneOf([...new Set(votes.map((vote) => vote.sessionId))])
  const held = records.of(SAVED_SESSIONS).list({ sessionId, ...reach })
  const seen = new Set(held.map((session) => session.sessionId))
  return votes.filter((vote) => seen.has(vote.sessionId))
}

/**
 * A poll's results from its owner's sessions. A vote counts for the option with its text, or else
 * for the one at its position. Votes for an earlier question of the same poll are only listed.
 */
export function summarizePoll(
  platform: Platform,
  caller: Caller,
  { id: pollId, ownerId, data = {} }: Stored<ElementRecord>,
) {
  const votes = listVotes(platform, caller, { pollId, ownerId })
  const askedNow = askedIn(data)
  const counted = votes.filter(({ asked }) => !asked || !isNextQuestion(asked, askedNow))
  const texts = pollAnswerTexts(data)
  const placeOf = followAnswers(texts)
  const options = texts.map((text) => ({ text, votes: 0 }))
  for (const choice of counted.flatMap(({ choices }) => choices)) {
    const option = options[placeOf(choice)]
    if (option) option.votes += 1
  }
  const sessions = [...new Set(counted.map(({ sessionId }) => sessionId))]
  const rounds = new Set(counted.map(({ sessionId, round = '' }) => `${sessionId} ${round}`))
  return {
    question: textOf(data.question),
    // As the card on stage counts them: somebody who ticked two options has given two.
    totalVotes: options.reduce((sum, option) => sum + option.votes, 0),
    totalVotesApproximate: false,
    options,
    voters: votes.slice(0, MAX_LISTED_VOTERS).map(({ participantName, choices, createdAt }) => ({
      participantName,
      answers: choices.map(({ text }) => text),
      timestamp: createdAt,
    })),
    voterCount: votes.length,
    votersTruncated: votes.length > MAX_LISTED_VOTERS,
    sessionCount: sessions.length,
    roundCount: rounds.size,
    sessions,
  }
}
