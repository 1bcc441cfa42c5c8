/*
 * Serves two kinds of callers. Programs come with an API key or an OAuth token, which needProgram
 * turns into the workspace they may act for; with it they read webinars, recordings and
 * registrants, register people and manage hooks. People come with their session to see or end the
 * connections they have granted. Each hook carries the id of the key or grant that made it, and
 * this link is what lets hooks be counted and removed together with their access.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { ZapierStatus } from '@protocol/connections'
import { AUTOMATION_PATH } from '../../../accounts/oauth/clients'
import { findGrant, GRANTS } from '../../../accounts/oauth/grants'
import { tokenOf } from '../../../accounts/users/callers'
import { sessionsIn } from '../../../events/eventRecords'
import { registrationsIn } from '../../../events/registrations/registration'
import { bodyOf, type IdRequest } from '../../../ground/http/fields'
import { digestOf } from '../../../ground/oneTimeSecrets'
import { badRequest, notFound, Refusal } from '../../../ground/refusal'
import { oneOf } from '../../../ground/storage/conditions'
import type { Platform } from '../../../platform'
import { RECORDINGS } from '../../../workspace/recordings/recordingRecords'
import { describeRegistrant } from '../../webhooks/eventPayloads'
import { addWebhook, needWebAddress, readEventIds, WEBHOOKS } from '../../webhooks/outboundWebhooks'
import { listOpenWebinars, registerFromOutside } from '../../webhooks/registerFromOutside'
import { findIntegratedAccount } from '../integrators'
import { API_KEYS, isKeyWorking } from './apiKeys'

const NEWEST = { descending: true, limit: 100 }

/** The program behind an OAuth token or an API key. A person's session opens nothing here. */
function needProgram(platform: Platform, request: FastifyRequest) {
  // The token is tried as an API key first and as an OAuth grant second. Both lead to the person
  // who gave the access, and from there to the workspace.
  const token = tokenOf(request)
  const key = platform.records.of(API_KEYS).find({ digest: digestOf(token) })
  const access = key ?? findGrant(platform, token)
  const ownerId = access && findIntegratedAccount(platform, access.userId)
  // The last condition matters when a key's maker now belongs to another workspace: an account is
  // found, but it isn't the one the key was made for, so the key is refused. A grant has no such
  // check and follows its person to the present workspace.
  if (!access || !ownerId || (key && !isKeyWorking(platform, key)))
    throw new Refusal(401, 'This key or token is not valid.')
  return { accessId: access.id, userId: access.userId, ownerId }
}

/** What programs can do: poll, subscribe hooks, register people. */
function programRoutes(api: FastifyInstance, platform: Platform, root: string) {
  const { records } = platform

  api.get(`${root}/webinars`, (request) => listOpenWebinars(platform, needProgram(platform, request).ownerId))

  // A recording without a file has no duration, and JSON then leaves that field out.
  api.get(`${root}/recordings`, (request) =>
    records
      .of(RECORDINGS)
      .list(
        { ownerId: needProgram(platform, request).ownerId, status: 'completed', recordingType: null },
        NEWEST,
      )
      .map(({ id, name, roomId, startedAt, file }) => ({
        id,
        name,
        room_id: roomId,
        started_at: startedAt,
        duration: file?.duration,
      })),
  )

  api.get(`${root}/registrants`, (request) =>
    registrationsIn(platform)
      .list({ ownerId: needProgram(platform, request).ownerId }, NEWEST)
      .map((registration) => ({
        ...describeRegistrant(platform, registration),
        webinar_id: registration.webinarId,
      })),
  )

  api.post(`${root}/registrants`, (request, reply) => {
    const { ownerId } = needProgram(platform, request)
    const body = bodyOf(request)
    // The owner is part of the search, so a program can't register people for another workspace's
    // webinar: it gets the same answer as for an unknown id.
    const session = sessionsIn(platform).find({ id: body.text('webinarId'), ownerId })
    if (!session) throw notFound()
    const { http_status: status, response } = registerFromOutside(platform, () => session, body)
    void reply.code(status)
    return response
  })

  api.post(`${root}/hooks`, (request, reply) => {
    // What remains in program is accessId and userId, and both are stored with the hook. Deleting
    // goes by the first, the search for duplicates by the second.
    const { ownerId, ...program } = needProgram(platform, request)
    const body = bodyOf(request)
    const [event] = readEventIds([body.text('event')])
    if (!event) throw badRequest('This event does not exist.')
    const url = needWebAddress(body.text('url'))
    // The search goes by person and address, not by key, so it also finds a hook made with an
    // earlier key. A hook for another event at the same address stays.
    const hooks = records.of(WEBHOOKS)
    // A program asks again when it has missed the answer, or has got a new key. Two hooks would send it
    // everything twice.
    for (const same of hooks.list({ userId: program.userId, url }))
      if (same.events.includes(event)) hooks.remove(same.id)
    void reply.code(201).header('Cache-Control', 'no-store')
    return addWebhook(platform, ownerId, { ...program, url, events: [event], enabled: true })
  })

  api.delete(`${root}/hooks/:id`, (request: IdRequest) => {
    const { accessId } = needProgram(platform, request)
    // Only the key or grant that made a hook can remove it here. Another key of the same person
    // gets "not found".
    if (records.of(WEBHOOKS).removeWhere({ id: request.params.id, accessId }) === 0) throw notFound()
    return { success: true }
  })
}

/** The API for programs, and a person's view of the Zaps that they have connected to it. */
export function automationRoutes(api: FastifyInstance, platform: Platform) {
  const { records, callers } = platform
  // The same routes exist under both roots, so /v1/hooks and /v1/zapier/hooks do the same and
  // share their records.
  for (const root of ['/v1', '/v1/zapier']) programRoutes(api, platform, root)

  function connectionsOf(request: FastifyRequest) {
    // Grants are filed under the person who gave them, so this is the person's own id and not that
    // of the workspace.
    const ownerId = callers.need(request).user.id
    const grants = records.of(GRANTS).list({ ownerId })
    const hooks = { accessId: oneOf(grants.map(({ id }) => id)) }
    // Counts only grants that have an access digest, while the hooks are looked up for all of
    // them. Of three grants with one lacking the digest, two count as connections.
    return { ownerId, hooks, count: grants.filter(({ accessDigest }) => accessDigest).length }
  }

  api.get('/integrations/zapier/status', (request): ZapierStatus => {
    const { count, hooks } = connectionsOf(request)
    return {
      connected: count > 0,
      connectionsCount: count,
      subscriptionsCount: records.of(WEBHOOKS).count({ ...hooks, enabled: true }),
      standInUrl: platform.origin + AUTOMATION_PATH,
    }
  })

  api.delete('/integrations/zapier/connections', (request) => {
    const { ownerId, hooks, count } = connectionsOf(request)
    // Hooks and grants go together or not at all. The count was taken before, because afterwards
    // there is nothing left to count.
    records.transaction(() => {
      records.of(WEBHOOKS).removeWhere(hooks)
      records.of(GRANTS).removeWhere({ ownerId })
    })
    return { success: true, revoked: count }
  })
}
