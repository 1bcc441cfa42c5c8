/*
 * Registers the HTTP routes through which pages get and check a patient's invite and learn whether
 * their session is still the current one. When the routes are set up, the family also starts
 * following visits and appointments on the same live state that the handlers read. Requests find
 * their room by the name in the path, and rooms of another kind get a plain "doesn't apply" from
 * the invite routes. Seeding adds a room to try this with.
 */
import type { FastifyInstance } from 'fastify'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { bodyOf } from '../../ground/http/fields'
import type { Family } from '../../platform'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { readGrant } from '../doors/admissionGrants'
import { grantIn } from '../doors/tokenRoutes'
import { type LivePlatform, liveOf } from '../live'
import { followAppointments } from '../waiting-room/reviewWaitingRoom'
import { handoffRoutes, needDoctor, refuse, type VisitRequest } from './handoffRoutes'
import { handoffHistoryRoutes } from './historyRoutes'
import { followVisits } from './runHandoff'
import { checkVisitInvite, describeAppointment, issueVisitInvite } from './visitDoor'

const PATH = '/telehealth/visits/:name'

function visitRoutes(api: FastifyInstance, live: LivePlatform) {
  const { platform, rooms } = live

  api.post(`${PATH}/invite`, (request: VisitRequest, reply) => {
    const { room, record } = needDoctor(live, request)
    if (record.kind !== 'visit') return { applies: false }
    // A page left open from an earlier session gets a 409 here, so it can't hand out an invite for
    // the session that runs now.
    if (room.state?.sessionId !== bodyOf(request).text('sessionId')) throw refuse(409, 'visit_unavailable')
    // The reply carries the invite itself, so no cache may keep it.
    void reply.header('Cache-Control', 'no-store')
    return { applies: true, invite: issueVisitInvite(platform, room) }
  })

  api.get(`${PATH}/invite-status`, (request: VisitRequest) => {
    const found = rooms.find(request.params.name)
    if (found?.record.kind !== 'visit') return { applies: false, valid: false }
    const invite = request.headers['x-halvo-visit-invite']
    return {
      applies: true,
      valid: checkVisitInvite(platform, found.room, invite) === 'valid',
      ...describeAppointment(platform, found.room, invite),
    }
  })

  api.post(`${PATH}/session-ready`, (request: VisitRequest) => {
    const room = rooms.find(request.params.name)?.room
    const grant = readGrant(platform, grantIn(request))
    // An unknown room and a grant for another room get the same 404, so the answer doesn't tell
    // which it was.
    if (!room || grant?.roomId !== room.id) throw refuse(404, 'room_not_found')
    // The sitting is compared first: if both it and the session have changed, the page hears
    // visit_ended, not visit_session_changed.
    if (grant.sittingId !== room.sittingId) return { ready: false, code: 'visit_ended' }
    const isCurrent = room.state?.sessionId === bodyOf(request).text('sessionId')
    return isCurrent ? { ready: true } : { ready: false, code: 'visit_session_changed' }
  })
}

/** Visits in a clinic's rooms: patients' invites, requests for a specialist, and their history. */
export const clinicFamily: Family = {
  routes(api, platform) {
    const live = liveOf(platform)
    followVisits(live)
    followAppointments(live)
    visitRoutes(api, live)
    handoffRoutes(api, live)
    handoffHistoryRoutes(api, platform)
  },

  seed({ records }, { isForChecks }) {
    // Outside checks this is false without a lookup, and nothing is created.
    const clinic = isForChecks && records.of(USERS).find({ email: 'klara@example.com' })
    if (!clinic) return
    const ownerId = clinic.id
    const room = {
      name: 'Consultation 1',
      roomPermalink: 'riverside',
      kind: 'visit',
      waitingRoomEnabled: true,
    }
    const { id } = records.of(ROOMS).create({ ...room, ownerId })
    // The room must exist first, as its new id goes into the clinician's roomIds.
    const doctor = records.of(TEAM_MEMBERS).find({ ownerId, telehealthRole: 'clinician' })
    if (doctor) records.of(TEAM_MEMBERS).update(doctor.id, { roomIds: [id] })
  },
}
