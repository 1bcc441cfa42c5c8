/*
 * Gives other systems an address and a secret with which they register people for one webinar, and
 * lets a workspace manage those addresses. An incoming post is matched to its intake by id and
 * secret digest, then handed to registerFromOutside, which does the registering and words the
 * answer. Management routes resolve the owner first and search by id and owner together. The plain
 * secret appears only in the answer that creates or rotates it.
 */
import type { FastifyInstance } from 'fastify'
import { textOf } from '@protocol/fields'
import { INBOUND_SAMPLE_REQUEST, type InboundRegistrationWebhook } from '@protocol/webhooks'
import { sessionsIn } from '../../events/eventRecords'
import { bodyOf, Fields, type IdRequest } from '../../ground/http/fields'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { inPieces, listInPieces } from '../../ground/inPieces'
import { digestOf, newSecret } from '../../ground/oneTimeSecrets'
import { badRequest, notFound, Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { needIntegratedAccount } from '../connections/integrators'
import { tellOfConnection } from '../connections/tellOfConnection'
import { type Intake, INTAKES } from './intakes'
import { maskSecret } from './outboundWebhooks'
import {
  describeIntakeWebinar,
  isUpcomingWebinar,
  listOpenWebinars,
  registerFromOutside,
} from './registerFromOutside'

const PATH = '/inbound-webhooks'
/**
 * Intakes per piece of a longer list. Showing one looks up its session and computes the state of
 * that webinar's page.
 */
const SHOWN_AT_ONCE = 50

/**
 * Only the digest and the last four characters are stored, so the plain secret has to reach the
 * caller in the same answer. The ending is kept apart because it can't be worked out from a
 * digest.
 */
function issueSecret() {
  const secret = `whin_${newSecret()}`
  return { secret, stored: { secretDigest: digestOf(secret), secretEnding: secret.slice(-4) } }
}

function showIntake(platform: Platform, intake: Stored<Intake>): InboundRegistrationWebhook {
  // The webinar may be gone by now. Its intake is still shown, without a webinar, so that it can
  // be pointed at another one or removed.
  const session = sessionsIn(platform).get(intake.webinarId)
  return {
    id: intake.id,
    webinar: session ? describeIntakeWebinar(platform, session) : undefined,
    url: `${platform.origin}/api/inbound/registrations/${intake.id}`,
    secret_masked: maskSecret(intake.secretEnding),
    enabled: intake.enabled,
    request_count: intake.requestCount,
  }
}

/** Counts a request that came with the right secret, and returns the webinar that it is for. */
function receive(platform: Platform, intake: Stored<Intake>) {
  if (!intake.enabled) throw new Refusal(409, 'This webhook is switched off.')
  // Runs before the registration is tried, so requests refused later count too, as for a deleted
  // or full webinar. The sum starts from the record passed in, so callers must have just read it.
  platform.records.of(INTAKES).update(intake.id, { requestCount: intake.requestCount + 1 })
  const session = sessionsIn(platform).get(intake.webinarId)
  if (!session) throw new Refusal(409, 'This webinar was deleted.')
  return session
}

function needUpcomingWebinar(platform: Platform, ownerId: string, webinarId: string): string {
  if (isUpcomingWebinar(platform, ownerId, webinarId)) return webinarId
  throw badRequest('Only upcoming webinars can take signups.')
}

/** Addresses at which other systems register people for a webinar, and their management. */
export function inboundRoutes(api: FastifyInstance, platform: Platform) {
  const intakes = platform.records.of(INTAKES)

  function needIntake(request: IdRequest) {
    const ownerId = needIntegratedAccount(platform, request)
    const intake = intakes.find({ id: request.params.id, ownerId })
    if (!intake) throw notFound()
    return { ...intake, ownerId }
  }

  api.post('/inbound/registrations/:id', OPEN_TO_VISITORS, (request, reply) => {
    // Handed over as a function, so that refusals thrown in it fall inside the try of
    // registerFromOutside and get the same form as its other answers.
    const needSession = () => {
      const intake = intakes.need((request as IdRequest).params.id)
      // Comes before receive, so a wrong secret isn't counted and doesn't learn whether the
      // webhook is switched on.
      if (intake.secretDigest !== digestOf(textOf(request.headers['x-halvo-secret'])))
        throw new Refusal(401, 'The secret in X-Halvo-Secret is wrong.')
      return receive(platform, intake)
    }
    const { http_status: status, response } = registerFromOutside(platform, needSession, bodyOf(request))
    // A refusal has already been caught at this point, so its status must be set by hand.
    void reply.code(status).header('Cache-Control', 'no-store')
    return response
  })

  api.get(PATH, async (request) => {
    const ownerId = needIntegratedAccount(platform, request)
    const own = await listInPieces(intakes, { ownerId }, { descending: true })
    const webhooks = await inPieces(own, SHOWN_AT_ONCE, (some) =>
      some.map((intake) => showIntake(platform, intake)),
    )
    return { success: true, webhooks, webinars: await listOpenWebinars(platform, ownerId) }
  })

  api.post(PATH, (request, reply) => {
    const ownerId = needIntegratedAccount(platform, request)
    const webinarId = needUpcomingWebinar(platform, ownerId, bodyOf(request).text('webinarId'))
    const { secret, stored } = issueSecret()
    const { user } = platform.callers.need(request)
    // With a key, a repeated request replaces the first webhook by one with a new id and secret.
    // Without a key, two requests make two webhooks. The webinar was checked above, so a refused
    // repeat removes nothing.
    const requestKey = bodyOf(request).text('requestKey') || undefined
    // The answer to the first request was lost, and with it the secret.
    if (requestKey) intakes.removeWhere({ ownerId, requestKey })
    const intake = intakes.create({
      ...stored,
      ownerId,
      webinarId,
      requestKey,
      createdBy: user.id,
      enabled: true,
      requestCount: 0,
    })
    tellOfConnection(platform, ownerId, user, 'let another system register people for a webinar')
    void reply.header('Cache-Control', 'no-store')
    return { ...showIntake(platform, intake), secret }
  })

  api.patch(`${PATH}/:id`, (request: IdRequest) => {
    const { id, ownerId } = needIntake(request)
    const { enabled, webinarId } = bodyOf(request).all
    // Fields that weren't sent stay as they are. A webinar that is refused throws before the
    // update, so a change of `enabled` sent with it is dropped too.
    const changed = intakes.update(id, {
      ...(typeof enabled === 'boolean' && { enabled }),
      ...(webinarId !== undefined && {
        webinarId: needUpcomingWebinar(platform, ownerId, textOf(webinarId)),
      }),
    })
    return showIntake(platform, changed)
  })

  api.post(`${PATH}/:id/rotate-secret`, (request: IdRequest, reply) => {
    const { id } = needIntake(request)
    const { secret, stored } = issueSecret()
    // Whoever rotates the secret receives it, and so replaces the earlier holder. The old secret
    // stops matching at once, while the address and the count stay.
    const createdBy = platform.callers.need(request).user.id
    void reply.header('Cache-Control', 'no-store')
    return { ...showIntake(platform, intakes.update(id, { ...stored, createdBy })), secret }
  })

  api.post(`${PATH}/:id/test`, (request: IdRequest) => {
    const intake = needIntake(request)
    // A real registration with sample data: it adds to the request count and can leave a
    // registrant behind, so a second test may answer already_registered. The status stands in the
    // body here, not on the reply.
    return registerFromOutside(platform, () => receive(platform, intake), new Fields(INBOUND_SAMPLE_REQUEST))
  })

  api.delete(`${PATH}/:id`, (request: IdRequest) => {
    intakes.remove(needIntake(request).id)
    return { success: true }
  })
}
