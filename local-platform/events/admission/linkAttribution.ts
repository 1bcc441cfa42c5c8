import type { FastifyInstance, FastifyRequest } from 'fastify'
import { textOf } from '@protocol/fields'
import { bodyOf, type Fields, queryOf } from '../../ground/http/fields'
import { openKeptVisits } from '../../ground/http/keptVisits'
import { deviceMarkOf } from '../../live/people/personKey'
import { shortText } from '../../live/socket/roomCaller'
import type { Platform } from '../../platform'
import { LINK_COUNTS_HOURS } from '../../workspace/cohosts/creditClicks'
import { entityKind } from '../../workspace/entities/entityRules'
import type { EventRecord } from '../eventRecords'
import { pickNamed } from '../publicEvent'

const CLICK_TEXTS = ['deviceType', 'userAgent', 'referrer', 'sessionId']

const recordsOf = ({ records }: Platform, name: string) => records.of(entityKind(name))

/** The record that a request is about, and the answer for visitors from outside its account. */
type Step = (
  platform: Platform,
  fields: Fields,
  id: string,
) => [about: EventRecord | null, answer: (about: EventRecord) => object]

const findLink: Step = (platform, query) => [
  query.text('shortCode')
    ? recordsOf(platform, 'attribution-link').find({
        shortCode: query.text('shortCode'),
        meetingId: query.text('meetingId'),
      })
    : null,
  (link) => [pickNamed(link, 'id meeting_id short_code cohost_id total_clicks')],
]

/** Visitors only learn the name of a co-host, and only if the co-host has a link. */
const findCohost: Step = (platform, query) => {
  const cohost = recordsOf(platform, 'co-host').get(query.text('id'))
  const hasLink =
    cohost && recordsOf(platform, 'attribution-link').find({ ownerId: cohost.ownerId, cohostId: cohost.id })
  return [hasLink ? cohost : null, (found) => [pickNamed(found, 'id user_name')]]
}

const storeClick: Step = (platform, body) => [
  recordsOf(platform, 'attribution-link').get(body.text('linkId')),
  ({ id: linkId, ownerId, cohostId, meetingId }) => {
    const texts = Object.fromEntries(CLICK_TEXTS.map((name) => [name, shortText(body.all[name])]))
    const mark = deviceMarkOf(platform, body.text('registrationDevice'))
    const click = {
      device: mark && `device:${mark}`,
      ownerId,
      linkId,
      cohostId,
      meetingId,
      clickedAt: platform.clock.isoNow(),
      converted: false,
    }
    return { id: recordsOf(platform, 'link-click').create({ ...texts, ...click }).id }
  },
]

/** Counts the stored clicks. The number that the page sends is ignored. */
const countClicks: Step = (platform, body, id) => [
  Object.keys(body.all).join() === 'totalClicks' ? recordsOf(platform, 'attribution-link').get(id) : null,
  (link) => {
    const clicks = recordsOf(platform, 'link-click').count({ linkId: id })
    if (clicks > Number(link.totalClicks ?? 0))
      recordsOf(platform, 'attribution-link').update(id, { totalClicks: clicks })
    return { id }
  },
]

/**
 * Stores what a visitor did after a click. Each kind of action counts once, for the co-host whose
 * link it was.
 */
const storeAttribution: Step = (platform, body) => [
  recordsOf(platform, 'link-click').find({ id: body.text('linkClickId'), sessionId: body.text('sessionId') }),
  ({ id: linkClickId, ownerId, cohostId, meetingId, sessionId }) => {
    const attributions = recordsOf(platform, 'attribution')
    const action = { ownerId, linkClickId, actionType: shortText(body.all.actionType, 40) }
    const details = {
      actionValue: body.number('actionValue'),
      actionDetails: shortText(body.all.actionDetails) || null,
      attributionWindowHours: LINK_COUNTS_HOURS,
    }
    const stored =
      attributions.find(action) ??
      attributions.create({ ...action, ...details, cohostId, meetingId, sessionId })
    return { id: stored.id }
  },
]

const STEPS = new Map<string, Step>([
  ['GET attribution-link', findLink],
  ['GET co-host', findCohost],
  ['POST link-click', storeClick],
  ['PUT attribution-link', countClicks],
  ['POST attribution', storeAttribution],
])

/** `keepers` limit how much visitors can store. */
function answerVisitor(
  platform: Platform,
  request: FastifyRequest,
  keepers: ReadonlyMap<string, ReturnType<typeof openKeptVisits>>,
): object | null {
  const [, name, id = ''] = /\/entities\/([a-z-]+)(?:\/(\w+))?(?:\?|$)/.exec(request.url) ?? []
  const stepName = `${request.method} ${name}`
  const step = STEPS.get(stepName)
  if (!step) return null
  const isRead = request.method === 'GET'
  const [about, answer] = step(platform, isRead ? queryOf(request) : bodyOf(request), id)
  const isOwn = isRead && about?.ownerId === platform.callers.find(request)?.accountId
  if (!about || isOwn) return null
  const keep = keepers.get(stepName)
  if (!keep) return answer(about)
  const holderId = recordsOf(platform, 'co-host').get(textOf(about.cohostId))?.userId
  const isByHolder = holderId !== undefined && holderId === platform.callers.find(request)?.user.id
  // Nothing is stored when the limit is reached, or for the holder of the link. The page still needs
  // an id to continue.
  return (!isByHolder && keep(request, () => answer(about))) || { id: platform.records.nextId() }
}

/**
 * Visitors who come by a co-host's link are counted, and may read that link. They use the same
 * addresses as hosts who read these records.
 */
export function attributeVisitors(api: FastifyInstance, platform: Platform) {
  const keepers = new Map(
    ['POST link-click', 'POST attribution'].map((name) => [name, openKeptVisits(platform)]),
  )
  api.addHook('preHandler', async (request, reply) => {
    const answer = answerVisitor(platform, request, keepers)
    return answer ? reply.send(answer) : undefined
  })
}
