import { dateFormatOf } from '@protocol/timeForms'
import type { Caller } from '../../accounts/users/callers'
import { countAttendance } from '../../events/registrations/attendance'
import { noneOf } from '../../ground/storage/conditions'
import { QUESTIONS } from '../../live/questions/questions'
import { feedbackOn } from '../../live/recap/feedback'
import type { Platform } from '../../platform'
import { isOfSameCompany, shareOf } from '../recordings/recordingAccess'
import type { StoredRecording } from '../recordings/recordingRecords'
import { showRecording } from '../recordings/showRecording'
import { anyColleagueOf, mayLookInto } from '../rooms/pastMeetings'
import { countPeople, recordingsOf, type StoredSession } from './savedSessions'

const questionsOf = ({ roomId, startedAt }: StoredSession) => ({
  roomId,
  sessionStartedAt: startedAt,
  status: noneOf(['dismissed']),
})

function showStart(startedAt: number, timeZone: string) {
  const write = (options: Intl.DateTimeFormatOptions) =>
    dateFormatOf('en-US', { ...options, timeZone }).format(startedAt)
  return {
    startDate: write({ month: '2-digit', day: '2-digit', year: 'numeric' }),
    startTime: write({ hour: '2-digit', minute: '2-digit', hourCycle: 'h23' }),
    timezone: timeZone,
  }
}

function countRegistrants(platform: Platform, session: StoredSession) {
  if (!session.eventId) return {}
  const { registrants, attended } = countAttendance(platform, session.eventId, session)
  return registrants > 0 ? { registrantCount: registrants, attendedCount: attended } : {}
}

/** A meeting as a row of the history, with its start on the clocks of a zone: a webinar's is when it went on air. */
export function showHistoryRow(platform: Platform, session: StoredSession, caller: Caller, timeZone: string) {
  const { sessionId, roomId, name, roomName, hasReplay, hasTranscript, hasAINotes } = session
  const questions = platform.records.of(QUESTIONS)
  const kept = recordingsOf(platform, session)
  const parts = kept.filter(({ recordingType }) => recordingType !== 'transcript_only')
  return {
    _id: session.id,
    sessionId,
    roomId,
    meetingName: name,
    roomName,
    ...showStart(session.launchedAt ?? session.startedAt, timeZone),
    duration: session.minutes,
    participants: session.participants.map((one) => ({ name: one.name, email: one.email })),
    participantCount: countPeople(session),
    ...countRegistrants(platform, session),
    questionsAsked: questions.count(questionsOf(session)),
    questionsAnswered: questions.count({ ...questionsOf(session), status: 'answered' }),
    hasReplay,
    recordingProcessing: parts.some(({ file }) => !file),
    recordingCount: parts.length,
    hasNotetakerContent: kept.length > parts.length,
    hasTranscript,
    hasAINotes,
    handoffOutcome: session.handoffOutcome,
    ...(session.ownerId !== caller.user.id && { viewerRole: 'team_admin' }),
  }
}

function showRecordings(platform: Platform, session: StoredSession, caller: Caller) {
  const playable = recordingsOf(platform, session).filter(({ file }) => file)
  const recordings = playable.map((part) => showRecording(platform, part, caller))
  // If there is a recording of the webinar itself, its link is preferred to one of the rehearsal.
  const first = playable.find(({ isBackstage }) => !isBackstage) ?? playable[0]
  // In one sitting, hosts may record several patients or guests. So the link isn't offered here,
  // but in the library, where one can choose the recording.
  const areOfPatients = !mayLookInto(platform, anyColleagueOf(session.ownerId), session.roomId)
  const isApart = (part: StoredRecording) => areOfPatients || (first && !isOfSameCompany(part, first))
  const isNamedIn = ({ name }: { name: string }) => first?.participants.some((one) => one.name === name)
  // Of a day's patients, only this one may have agreed to be recorded.
  const isOfOnePatient = areOfPatients && !session.participants.every(isNamedIn)
  if (!first || isOfOnePatient || (playable.length > 1 && playable.some(isApart))) return { recordings }
  const share = shareOf(platform, first)
  const openTo = share.requiresAuth ? 'registered' : 'public'
  return {
    recordings,
    recordingId: first.id,
    recordingUrl: recordings[playable.indexOf(first)]?.s3VideoUrl,
    isPublic: share.isPublic,
    access_type: share.isPublic ? openTo : 'private',
    shareSettings: share,
    ...(session.ownerId === caller.user.id && { shareToken: first.shareToken }),
  }
}

/** The same with its questions, its feedback and its recordings. */
export function showSessionDetail(
  platform: Platform,
  session: StoredSession,
  caller: Caller,
  timeZone: string,
) {
  const questions = platform.records.of(QUESTIONS).list(questionsOf(session))
  const [first, ...others] = recordingsOf(platform, session)
  return {
    ...showHistoryRow(platform, session, caller, timeZone),
    ...showRecordings(platform, session, caller),
    // Its hosts have seen one guest after the other, and its summary is about all of them.
    isOfSeveral: first !== undefined && others.some((part) => !isOfSameCompany(part, first)),
    qaQuestions: questions.map(({ id, question, status, anonymous, askerName, votes, answerText }) => ({
      id,
      question,
      answered: status === 'answered',
      anonymous,
      askerName: anonymous ? '' : askerName,
      votes,
      answer: answerText,
    })),
    feedback: feedbackOn(platform, session.sessionId),
  }
}
