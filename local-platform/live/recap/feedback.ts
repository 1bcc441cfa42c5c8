import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'

/** What somebody said of a session on their way out. */
interface Feedback {
  roomId: string
  /** Empty if their page did not know the session. Nobody can guess its id. */
  sessionId: string
  name: string
  comment: string
  rating: number
}

export const FEEDBACK = recordKind<Feedback>('meeting-feedback', ['roomId', 'sessionId'])

const MOST_SHOWN = 200

/** The latest feedback on a session, comments first. */
export const feedbackOn = ({ records }: Platform, sessionId: string) =>
  records
    .of(FEEDBACK)
    .list({ sessionId }, { descending: true, limit: MOST_SHOWN })
    .toSorted((one, other) => Number(other.comment !== '') - Number(one.comment !== ''))
    .map(({ id, name, rating, comment }) => ({ id, name, rating, comment }))
