import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { handleInRounds } from '../../ground/inRounds'
import type { Platform } from '../../platform'
import { type EventRecord, sessionsIn } from '../eventRecords'
import { readMailSettings } from '../eventSettings'
import { mailRegistrant } from '../mails/registrantMails'
import { findEventState, findMissedEnd } from '../publicEvent'
import { setRegistrationStatus } from './decisions'
import { registrationsIn } from './registration'
import { FREE_SEATS, inLine, movesByItself } from './waitlist'

/** How many people are mailed before other requests get their turn. */
const PEOPLE_IN_A_ROUND = 20

/** Only people for an event that will still take place are told about a free seat. */
function isStillToCome(platform: Platform, session: EventRecord): boolean {
  const page = computeEventPageState(findEventState(platform, session.id) ?? {}, platform.clock.now())
  return page.can_join && (page.is_live || findMissedEnd(platform, session) === null)
}

function moveUp(platform: Platform, sessionId: string): { sessionId: string } | null {
  const session = sessionsIn(platform).get(sessionId)
  if (!session || !movesByItself(session) || !isStillToCome(platform, session)) return null
  const next = registrationsIn(platform).list(inLine(sessionId), { limit: PEOPLE_IN_A_ROUND })
  for (const { id } of next) {
    const seated = setRegistrationStatus(platform, id, 'registered')
    if (!seated) return null
    if (readMailSettings(session).sendsConfirmation) mailRegistrant(platform, seated, 'movedUp')
  }
  return next.length === PEOPLE_IN_A_ROUND ? { sessionId } : null
}

/** Gives free seats to the waitlist, and tells whoever gets one. */
export const moveUpWaitlists = (platform: Platform) =>
  handleInRounds(platform.due, FREE_SEATS, ({ sessionId }) => moveUp(platform, sessionId))
