import type { FastifyInstance, FastifyRequest } from 'fastify'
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

/** What a request is about, and the answer for somebody from outside that record's account. */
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

/** Only a co-host who hands out a link is known to visitors, and only by name. */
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

/** The count follows the stored clicks, whatever number the page sends. */
const countClicks: Step = (platform, body, id) => [
  Object.keys(body.all).join() === 'totalClicks' ? recordsOf(platform, 'attribution-link').get(id) : null,
  (link) => {
    const clicks = recordsOf(platform, 'link-click').count({ linkId: id })
    if (clicks > Number(link.totalClicks ?? 0))
      recordsOf(platform, 'attribution-link').update(id, { totalClicks: clicks })
    return { id }
  },
]

/** What a click led to counts once, and for the co-host whose link it was. */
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

/** `keepers` limit the steps that store something. */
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
  // The page goes on by an id, also when nothing more is kept.
  return keep ? (keep(request, () => answer(about)) ?? { id: platform.records.nextId() }) : answer(about)
}

/** Whoever comes by a co-host's link may find that link and is counted, at the addresses where hosts read such records. */
export function attributeVisitors(api: FastifyInstance, platform: Platform) {
  const keepers = new Map(
    ['POST link-click', 'POST attribution'].map((name) => [name, openKeptVisits(platform)]),
  )
  api.addHook('preHandler', async (request, reply) => {
    const answer = answerVisitor(platform, request, keepers)
    return answer ? reply.send(answer) : undefined
  })
}
