import type { FastifyRequest } from 'fastify'
import { forbidden, notFound } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { eventsToManage, mayByRole } from '../../workspace/entities/entityReach'
import { OF_SESSIONS } from '../../workspace/entities/entityRules'
import { type EventRecord, sessionsIn } from '../eventRecords'

/** A session whose registrants the caller manages: it is their workspace's, and their role and rooms reach it. */
export function needManagedSession(platform: Platform, request: FastifyRequest, id: string): EventRecord {
  const caller = platform.callers.need(request)
  const sessions = sessionsIn(platform)
  if (!sessions.get(id)) throw notFound('This webinar does not exist.')
  const session =
    mayByRole(OF_SESSIONS, caller, 'change') && sessions.find({ id, ...eventsToManage(platform, caller) })
  if (!session) throw forbidden("You don't manage this webinar.")
  return session
}
