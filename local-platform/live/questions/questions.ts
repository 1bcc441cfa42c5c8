import { createHash } from 'node:crypto'
import type { QaQuestion, QaStatus } from '@protocol/room/questions'
import { within } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { entityKind } from '../../workspace/entities/entityRules'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'

export const QUESTION_ENTITY = 'webinar-question'

/** A question as it is stored. */
export interface Question {
  roomId: string
  folderId: string
  /** The start of the session that it belongs to; 0 while it waits for one. */
  sessionStartedAt: number
  question: string
  askerName: string
  askerEmail: string
  /** Who asked, as the room knows them; null when they were not in it. */
  askerParticipantId: string | null
  anonymous: boolean
  status: QaStatus
  votes: number
  /** The keys of those who have voted, whatever label they gave. */
  voters: string[]
  /** The label by which a page finds its own vote, with the keys of its person. Absent in questions of earlier versions. */
  ballots?: { label: string; keys: readonly string[] }[]
  answerText: string
  answeredAt: string | null
  publishedAt: number | null
  /** The publication that a host has announced, and the one that is on the stage. */
  preparedPublicationId: string | null
  stagePublicationId: string | null
}

export const QUESTIONS = entityKind<Question>(QUESTION_ENTITY)

/** What a question holds before anybody has voted for it, answered or shown it. */
export const untouchedQuestion = () =>
  ({
    status: 'pending',
    votes: 0,
    voters: [],
    answerText: '',
    answeredAt: null,
    publishedAt: null,
    preparedPublicationId: null,
    stagePublicationId: null,
  }) satisfies Partial<Question>

/** Pages look for their own vote by the digest of the address that was typed. */
export const voterLabelOf = (voterId: string) =>
  voterId.includes('@') ? createHash('sha256').update(voterId.toLowerCase()).digest('hex') : voterId

/**
 * The question as attendees and the stage get it. Each reader only gets the label of their own
 * vote: it is an address's digest, by which somebody who knows the address could find its vote.
 */
export function attendeeView(stored: Stored<Question>, readerKeys: readonly string[] = []): QaQuestion {
  const { id, question, anonymous, status, votes, publishedAt, sessionStartedAt } = stored
  return {
    id,
    question,
    anonymous,
    status,
    votes,
    folder_id: stored.folderId,
    asker_name: anonymous ? 'Anonymous' : stored.askerName,
    upvoted_by: (stored.ballots ?? [])
      .filter(({ keys }) => keys.some((key) => readerKeys.includes(key)))
      .map(({ label }) => label),
    answer_text: stored.answerText,
    answered_at: stored.answeredAt,
    published_at: publishedAt,
    published_session_started_at: publishedAt && sessionStartedAt,
    on_stage: stored.stagePublicationId !== null,
    awaiting_session: sessionStartedAt === 0,
    createdAt: stored.createdAt,
  }
}

/** The question as those who run the room get it; a guest who was made co-host there reads no address. */
export const hostView = (stored: Stored<Question>, seesAddresses: boolean): QaQuestion => ({
  ...attendeeView(stored),
  asker_name: stored.askerName,
  ...(seesAddresses && { asker_email: stored.askerEmail }),
})

/** The questions of the running session, oldest first. Those that waited for a session become its own. */
export function questionsOfSession(
  { platform: { records } }: LivePlatform,
  room: LiveRoom,
): Stored<Question>[] {
  const questions = records.of(QUESTIONS)
  const sessionStartedAt = room.state?.meetingStartedAt
  if (!sessionStartedAt) return []
  for (const { id } of questions.list({ roomId: room.id, sessionStartedAt: 0 }))
    questions.update(id, { sessionStartedAt })
  return questions.list({ roomId: room.id, sessionStartedAt })
}

/** In bytes. Hosts' pages read the list again every few seconds, and a poor connection carries it beside sound and video. */
const LONGEST_LIST = 1_000_000

/** Returns what hosts get at once. When a crowd has asked more, the latest questions of those who have written the most are left out. */
export function fitIntoList(questions: readonly Stored<Question>[]): Stored<Question>[] {
  const written = new Map<string | null, number>()
  const sized = questions.map((question) => {
    const bytes = Buffer.byteLength(JSON.stringify(hostView(question, true)))
    const ofAsker = (written.get(question.askerParticipantId) ?? 0) + bytes
    written.set(question.askerParticipantId, ofAsker)
    return { id: question.id, bytes, ofAsker }
  })
  let sum = 0
  const shown = new Set<string>()
  for (const { id, bytes } of sized.toSorted((one, other) => one.ofAsker - other.ofAsker))
    if ((sum += bytes) <= LONGEST_LIST) shown.add(id)
  return questions.filter(({ id }) => shown.has(id))
}

/** A session that begins this soon after another one goes on with its open questions. */
const GOES_ON_WITHIN_MS = 12 * 3_600_000

/** What nobody had answered in the sessions shortly before the running one, for the room's own people. */
export function openFromBefore({ platform }: LivePlatform, room: LiveRoom): Stored<Question>[] {
  const before = room.state?.meetingStartedAt
  if (!before) return []
  const sessionStartedAt = within({ from: before - GOES_ON_WITHIN_MS, before })
  const earlier = platform.records.of(QUESTIONS).list({ roomId: room.id, sessionStartedAt })
  return earlier.filter(({ status, answeredAt }) =>
    answeredAt ? Date.parse(answeredAt) >= before : status !== 'dismissed',
  )
}

/** Tells the room's pages to read their lists again, and the platform what happened. */
export function announceQuestion(
  { platform }: LivePlatform,
  room: LiveRoom,
  id: string,
  what: 'created' | 'updated' | 'deleted',
) {
  room.tell('meeting-state:qa-changed', { folderId: room.key })
  platform.events.announce(`record.${what}`, room.ownerId, { kind: QUESTION_ENTITY, id })
}
