/*
 * Adds example data to a workspace that is seeded for checks, and does nothing otherwise. It
 * builds on the recorded meetings, which must be in the store already: it finds them by name and
 * skips the questions or registrations whose meeting is missing.
 */
import { DAY_MS } from '@protocol/durations'
import { sessionsIn } from '../../events/eventRecords'
import { addRegistration } from '../../events/registrations/register'
import { type Question, QUESTIONS, untouchedQuestion } from '../../live/questions/questions'
import type { Platform, Seed } from '../../platform'
import { ROOMS } from '../rooms/roomRecord'
import { keepSession, SAVED_SESSIONS, type StoredSession } from './savedSessions'

const PEOPLE = ['Hana Sato', 'Marco Rossi', 'Priya Nair', 'Tom Weber', 'Lena Berg', 'Omar Aziz', 'Ines Prado']
const MEETINGS = [
  ['Weekly planning', 'Team Standup'],
  ['Discovery call', 'Sales Demos'],
  ['Design critique', 'Design Workshop'],
] as const
/**
 * More than the 25 rows of a usual page, so a second page exists even without the recorded
 * meetings.
 */
const UNRECORDED = 27

/** Somebody asked this in a meeting. */
export function addQuestion(
  { records }: Platform,
  { ownerId, roomId, startedAt }: Pick<StoredSession, 'ownerId' | 'roomId' | 'startedAt'>,
  question: string,
  more: Partial<Question>,
) {
  // The history finds questions by `roomId` and `sessionStartedAt`, so the start must equal the
  // session's to the millisecond. `more` comes last and replaces the defaults above it.
  records.of(QUESTIONS).create({
    ownerId,
    roomId,
    folderId: roomId,
    sessionStartedAt: startedAt,
    question,
    askerName: '',
    askerEmail: '',
    askerParticipantId: null,
    anonymous: false,
    ...untouchedQuestion(),
    ...more,
  })
}

function addQuestions(platform: Platform, session: StoredSession) {
  const add = (question: string, more: Partial<Question>) => addQuestion(platform, session, question, more)
  const answerText = 'Yes, for twelve months from the launch.'
  add('Do existing customers keep their price?', {
    askerName: 'Tom Weber',
    status: 'answered',
    votes: 3,
    answerText,
  })
  // Keeps a name although it is anonymous, so that checks can tell whether the name is held back.
  add('Is there a plan if the launch slips?', { askerName: 'Priya Nair', anonymous: true })
}

/** For checks: more than a page of meetings beside the recorded ones, questions, and a webinar's registrants. */
export function seedHistory(platform: Platform, { hostId: ownerId, isForChecks }: Seed) {
  if (!isForChecks) return
  const { records, clock } = platform
  const rooms = records.of(ROOMS).list({ ownerId })
  // Read before the loop, so the meetings made below aren't among them.
  const recorded = records.of(SAVED_SESSIONS).list({ ownerId })
  for (let place = 0; place < UNRECORDED; place += 1) {
    const [name, roomName] = MEETINGS[place % MEETINGS.length] ?? MEETINGS[0]
    const roomId = rooms.find((room) => room.name === roomName)?.id ?? ''
    // One meeting every four days: 1.7 days ago, 5.7, and so on to 105.7 for the last. Two fall
    // within 7 days, and the last four lie beyond 90.
    const startedAt = clock.now() - (1.7 + place * 4) * DAY_MS
    // From seven people down to two, then from seven again.
    const participants = PEOPLE.slice(0, 7 - (place % 6)).map((one) => ({ name: one, email: '', uid: one }))
    // Lengths from 25 to 84 minutes: place 1 gives 25 + 17 = 42, and place 4 gives 25 + 68 % 60 =
    // 33.
    const lastSeenAt = startedAt + (25 + ((place * 17) % 60)) * 60_000
    const key = { ownerId, roomId, sessionId: records.nextId() }
    keepSession(platform, key, { name, startedAt, lastSeenAt, participants, isSaved: true })
  }

  const review = recorded.find(({ name }) => name === 'Spring launch review')
  if (review) addQuestions(platform, review)
  // Without such a meeting or its event, the lookup with an empty id is expected to find nothing,
  // and the registrations are skipped.
  const basics = sessionsIn(platform).get(
    recorded.find(({ name }) => name === 'Studio basics')?.eventId ?? '',
  )
  if (!basics) return
  addRegistration(platform, basics, { firstName: 'Remy', email: 'remy@example.com' }, 'no_show')
  addRegistration(platform, basics, { firstName: 'Rex', email: 'rex@example.com' }, 'rejected')
}
