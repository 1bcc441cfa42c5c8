/** The kind of the stage element that shows a question. */
export const QA_STAGE_ELEMENT_TYPE = 'qa_question'

export const LONGEST_QUESTION = 2_000
export const LONGEST_ANSWER = 5_000

export type QaStatus = 'pending' | 'displayed' | 'answered' | 'dismissed'

/** A question of the audience. Attendees get it without the email, and an anonymous one without the name. */
export interface QaQuestion {
  id: string
  folder_id?: string
  question: string
  asker_name: string
  asker_email?: string
  anonymous?: boolean
  votes?: number
  /**
   * Contains only the reader's own voter id, if they have voted. An email address is given as its
   * SHA-256 in hex.
   */
  upvoted_by?: readonly string[]
  status: QaStatus
  answer_text?: string
  answered_at?: string | null
  published_at?: string | number | null
  published_session_started_at?: string | number | null
  on_stage?: boolean
  /** It was asked while no session ran, and belongs to the next one. */
  awaiting_session?: boolean
  createdAt?: string
}

/**
 * The time from which questions can be shared with attendees: the start of a meeting, or the launch
 * of a webinar. 0 means that they can't be shared now.
 */
export interface PublicationWindow {
  meetingStartMs: number
  publicationStartMs: number
}

interface Session {
  sessionType: string | null
  meetingStartedAt: number
  webinarLaunchedAt: number | null
  webinarEndedAt: number | null
}

/** The window of a running session. */
export function publicationWindowOf(session: Session | null): PublicationWindow {
  const meetingStartMs = session?.meetingStartedAt ?? 0
  if (session?.sessionType !== 'webinar') return { meetingStartMs, publicationStartMs: meetingStartMs }
  return { meetingStartMs, publicationStartMs: session.webinarEndedAt ? 0 : (session.webinarLaunchedAt ?? 0) }
}

/** A time in milliseconds, whether it came as a number, its text or a date; 0 for none. */
export function timeValueOf(value: string | number | null | undefined): number {
  const number = Number(value)
  if (Number.isFinite(number) && number > 0) return number
  return typeof value === 'string' && Number.isNaN(number) ? Date.parse(value) || 0 : 0
}

/** Whether anything can be shared with attendees now. */
export const canShareIn = ({ meetingStartMs, publicationStartMs }: PublicationWindow): boolean =>
  meetingStartMs > 0 && publicationStartMs > 0

/** Whether attendees see a question. One that was published before this window is private again. */
export const isSharedIn = (window: PublicationWindow, question: QaQuestion): boolean =>
  canShareIn(window) &&
  question.status !== 'dismissed' &&
  timeValueOf(question.published_at) >= window.publicationStartMs &&
  timeValueOf(question.published_session_started_at) === window.meetingStartMs
