import type { FastifyInstance } from 'fastify'
import { type AnyRecord, choiceOf, cutText, listOf, textOf } from '@protocol/fields'
import { bodyOf, type IdRequest } from '../../ground/http/fields'
import { badRequest, notFound, Refusal } from '../../ground/refusal'
import { isId } from '../../ground/storage/ids'
import type { Platform } from '../../platform'
import { entityKind } from '../../workspace/entities/entityRules'
import { mailRegistrant } from '../mails/registrantMails'
import { approveRegistration } from '../registrations/approve'
import { removeRegistration, setRegistrationStatus, turnAwayRegistration } from '../registrations/decisions'
import {
  hasSeat,
  type Registration,
  registrationsIn,
  STATUSES_WITHOUT_SEAT,
  type StoredRegistration,
  WAITING_STATUSES,
} from '../registrations/registration'
import { readCampaign } from './followUpCampaign'
import { NO_SEAT } from './hostActions'
import { needManagedSession } from './managedSession'

const STATUSES = [
  ...STATUSES_WITHOUT_SEAT,
  ...'registered approved in_waiting_room active left attended partial_attendance no_show replay_viewer'.split(
    ' ',
  ),
]

/** What a status that is set by hand says about having been there. */
const ATTENDANCE_BY_STATUS: Record<string, Partial<Registration> | undefined> = {
  attended: { attendedLive: true, isNoShow: false },
  partial_attendance: { attendedLive: true, isNoShow: false },
  no_show: { attendedLive: false, isNoShow: true },
}

function overrideStatus(platform: Platform, registration: StoredRegistration, fields: AnyRecord) {
  const status = choiceOf(fields.status, STATUSES, null)
  if (!status) throw badRequest('There is no such status.')
  const noSeat = () => new Refusal(409, NO_SEAT, { code: 'WEBINAR_CAPACITY_REACHED' })
  // People who wait were promised their link by mail, so these two statuses really approve them.
  // Other statuses only record attendance.
  const isApproval = ['registered', 'approved'].includes(status)
  if (isApproval && approveRegistration(platform, registration).outcome === 'no_seat') throw noSeat()
  if (['rejected', 'cancelled'].includes(status)) turnAwayRegistration(platform, registration)
  const changed = setRegistrationStatus(platform, registration.id, status, {
    ...ATTENDANCE_BY_STATUS[status],
    manualStatusOverride: true,
    lastStatusReason: cutText(textOf(fields.lastStatusReason), 100),
    rejectionReason: cutText(textOf(fields.rejectionReason), 200),
  })
  if (!changed) throw noSeat()
  if (hasSeat(registration) && WAITING_STATUSES.includes(status)) mailRegistrant(platform, changed, 'onHold')
  return changed
}

/** Only adds campaigns, so that two campaigns at the same time don't remove each other's mark. */
function markFollowedUp(platform: Platform, registration: StoredRegistration, fields: AnyRecord) {
  const named = listOf(fields.followUpCampaignIds).map(textOf).filter(isId)
  const now = platform.clock.isoNow()
  // Lists of registrants don't show these marks. So their version stays, and open lists don't
  // reload for each mail.
  return registrationsIn(platform).update(registration.id, {
    followUpCampaignIds: [...new Set([...(registration.followUpCampaignIds ?? []), ...named])],
    followUpSent: true,
    followUpSentAt: now,
    followUpEmailSentAt: now,
  })
}

/** Registrations as records. They change only in ways that keep seats, links and versions right. */
export function registrationRecordRoutes(api: FastifyInstance, platform: Platform) {
  function need(request: IdRequest): StoredRegistration {
    const { accountId } = platform.callers.need(request)
    const registration = registrationsIn(platform).get(request.params.id)
    if (registration?.ownerId !== accountId) throw notFound()
    needManagedSession(platform, request, registration.webinarId)
    return registration
  }

  api.put('/entities/webinar-registration/:id', (request: IdRequest) => {
    const registration = need(request)
    const fields = bodyOf(request).all
    if (fields.status !== undefined) return overrideStatus(platform, registration, fields)
    if (fields.followUpSent === true) return markFollowedUp(platform, registration, fields)
    throw badRequest('This cannot be changed in a registration.')
  })

  api.delete('/entities/webinar-registration/:id', (request: IdRequest) => {
    removeRegistration(platform, need(request))
    return { success: true }
  })
}

/** A new follow-up campaign is a draft of its webinar; afterwards it is an ordinary record. */
export function campaignRoutes(api: FastifyInstance, platform: Platform) {
  api.post('/entities/follow-up-campaign', (request, reply) => {
    const { user, accountId } = platform.callers.need(request)
    const body = bodyOf(request)
    const { id } = needManagedSession(platform, request, body.text('folderId'))
    const campaign = platform.records.of(entityKind('follow-up-campaign')).create({
      ...readCampaign(body),
      status: 'draft',
      folderId: id,
      webinarId: id,
      ownerId: accountId,
      createdBy: user.id,
    })
    platform.events.announce('record.created', accountId, { kind: 'follow-up-campaign', id: campaign.id })
    void reply.code(201)
    return campaign
  })
}
