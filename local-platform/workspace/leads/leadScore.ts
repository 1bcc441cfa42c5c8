import { textOf } from '@protocol/fields'
import { QUESTIONS } from '../../live/questions/questions'
import type { Platform } from '../../platform'
import { LEADS } from './leads'

const FULL_STAY_SECONDS = 45 * 60

/** What somebody did in a session, with a score from 0 to 100: staying earns up to 70 points, each question 15. */
export function describeEngagement(timeInSession: number, questionsAsked: number) {
  const points = 70 * Math.min(1, timeInSession / FULL_STAY_SECONDS) + 15 * Math.min(2, questionsAsked)
  return { timeInSession, questionsAsked, engagementScore: Math.round(points) }
}

/** Adds to each lead from a form what the person had done in the session before. */
export function scoreFormLeads({ events, records, clock }: Platform) {
  /** When each person first came, for the rooms that run. */
  const arrivals = new Map<string, Map<string, number>>()
  events.on('participant.joined', ({ data }) => {
    const [roomId, participantId] = [textOf(data.roomId), textOf(data.participantId)]
    const ofRoom = arrivals.get(roomId) ?? new Map<string, number>()
    arrivals.set(roomId, ofRoom.set(participantId, ofRoom.get(participantId) ?? clock.now()))
  })
  events.on('room.ended', ({ data }) => arrivals.delete(textOf(data.roomId)))
  events.on('platform.reset', () => arrivals.clear())

  events.on('lead.captured', ({ data }) => {
    const { id, roomId, participantId } = records.of(LEADS).need(textOf(data.leadId))
    const arrivedAt = arrivals.get(roomId)?.get(participantId) ?? clock.now()
    const questions = records.of(QUESTIONS).count({ roomId, askerParticipantId: participantId })
    records.of(LEADS).update(id, describeEngagement(Math.round((clock.now() - arrivedAt) / 1_000), questions))
  })
}
