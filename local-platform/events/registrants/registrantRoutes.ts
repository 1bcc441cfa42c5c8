/*
 * Serves the requests with which a host reads a list of registrants and works on it, as a whole or
 * one person at a time. The routes find their session through `needManagedSession`, so nobody gets
 * further who doesn't manage it. Long lists run through `forEach`, ten people to a transaction,
 * with that check repeated for each ten. What became of each person is reported in the answer,
 * while a request that is wrong as a whole is refused before anybody is handled.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { type AnyRecord, choiceOf, cutText, listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import { REGISTRANT_ACTIONS, type RegistrantAction } from '@protocol/registrants'
import { text } from '@/lib/language/text'
import { readQuestions } from '@/public/model/page/registrationQuestions'
import { countInvitation, whyNoMail } from '../../accounts/invites/mailLimits'
import { MB, upTo } from '../../ground/http/bodyLimits'
import { bodyOf, normalizeEmail } from '../../ground/http/fields'
import { inPieces, showInPieces } from '../../ground/inPieces'
import { badRequest, Refusal } from '../../ground/refusal'
import { oneOf } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { eventPagesIn, type EventRecord, readFirst } from '../eventRecords'
import { nounOf, readRegistrationSettings } from '../eventSettings'
import { isOver, registerByHost } from '../registrations/approve'
import { changeRegistration } from '../registrations/decisions'
import { personalLinkOf } from '../registrations/personalLinks'
import {
  findRegistration,
  hasSeat,
  registrationsIn,
  type StoredRegistration,
  WAITING_STATUSES,
} from '../registrations/registration'
import { countRegistrations } from '../registrations/seats'
import {
  actOn,
  describeDecision,
  describeImport,
  importRow,
  MAIL_CAPTURED,
  MAIL_FAILED,
  messageRegistrant,
  NO_SEAT,
  mailLinkAgain,
  NOT_APPROVED,
  readPerson,
} from './hostActions'
import { needManagedSession } from './managedSession'

type ListRequest = FastifyRequest<{ Params: { id: string; email: string } }>

const LIST = '/rooms/webinars/:id/registrants'
/**
 * Counts the entries as they are sent, before repeated addresses are dropped. The message in
 * `needEntries` spells the number out, so both have to change together.
 */
const MAX_AT_ONCE = 2_000
/** How many people are handled before other requests get their turn. */
const PEOPLE_IN_A_PIECE = 10
const LONGEST_NOTE = 2_000

/**
 * Picks the fields that the list shows. Others of the stored registration, such as its owner or
 * the marks of follow-up mails, stay out of the answer.
 */
function rowOf(registration: StoredRegistration) {
  const { id, firstName, lastName, email, phone, status, registeredAt, registrationVersion } = registration
  const { firstJoinedAt, totalDurationSeconds, attendedLive, customFields, confirmationEmailStatus } =
    registration
  const person = { id, firstName, lastName, email, phone, customFields }
  const attendance = { firstJoinedAt, totalDurationSeconds, attendedLive }
  return { ...person, status, registeredAt, registrationVersion, confirmationEmailStatus, ...attendance }
}

const LONGEST_LABEL = 500

/** All that people are asked, on the session's own page and on others that announce it. */
function listQuestions(platform: Platform, session: EventRecord) {
  const { id: linkedMeetingId, ownerId } = session
  // A page counts if it is linked to this session and has the same owner.
  const pages = eventPagesIn(platform).list({ ownerId, linkedMeetingId })
  return [
    ...readRegistrationSettings(session).questions,
    ...pages.flatMap((page) => readQuestions(readFirst(page, 'custom_registration_fields'))),
  ].map(({ id, label }) => ({ id, label: cutText(label, LONGEST_LABEL) }))
}

/**
 * Refuses an empty list and one of more than 2,000 entries as a whole, so that no part of such a
 * request is carried out.
 */
function needEntries(request: FastifyRequest, name: string): readonly unknown[] {
  const entries = listOf(bodyOf(request).all[name])
  if (entries.length === 0) throw badRequest('The request names nobody.')
  if (entries.length > MAX_AT_ONCE) throw badRequest(text('At most 2,000 people can be handled at once.'))
  return entries
}

/**
 * Gives addresses the form that `readPerson` gives them too, because registrations, seen versions
 * and results are matched by address.
 */
const readEmail = (email: unknown) => normalizeEmail(cutText(textOf(email), 254))
/**
 * Doubles are dropped after the addresses are normalized, so nobody is mailed or acted on twice
 * for being named twice.
 */
const needEmails = (request: FastifyRequest) => [...new Set(needEntries(request, 'emails').map(readEmail))]

/** By address, the version in which the host has selected somebody. */
function readSeenVersions(request: FastifyRequest) {
  const { emails, seenVersions } = bodyOf(request).all
  // Pairs by position in the lists as they were sent, doubles included. For the emails a, a, b
  // with the versions 1, 1, 4, a list without doubles would give b the version 1 instead of 4.
  const addresses = listOf(emails).map(readEmail)
  return new Map(listOf(seenVersions).map((version, index) => [addresses[index], numberOf(version)]))
}

/**
 * Sorts people so that those who have waited longest get the last seats. When several are turned
 * away together, the last ones go first: otherwise the next in line would get a seat in between.
 */
function inOrder(platform: Platform, webinarId: string, emails: readonly string[], action: RegistrantAction) {
  const waiting = registrationsIn(platform).list({ webinarId, status: oneOf(WAITING_STATUSES) })
  // For an approval, everybody who waits has a place. For other actions only the waitlisted have
  // one, so they go ahead of people with seats. If Ann has the seat and Bo is on the waitlist, Bo
  // is turned away first; the other way round, Bo would get Ann's seat and lose it a moment later.
  const places = new Map(
    waiting.flatMap(({ email, status }, index) =>
      action === 'approve' || status === 'waitlisted' ? [[email, index]] : [],
    ),
  )
  const placeOf = (email: string) => places.get(email) ?? Infinity
  // Compares instead of subtracting, because Infinity − Infinity is NaN. Two people without a
  // place come out as 0, and the stable sort keeps them in the order of the request.
  return emails.toSorted((one, other) =>
    placeOf(one) < placeOf(other) ? -1 : Number(placeOf(one) > placeOf(other)),
  )
}

/**
 * Adds one person, for both routes that create a registration. Being full or already listed ends
 * the request here, whereas an import reports them row by row.
 */
function addByHost(platform: Platform, session: EventRecord, fields: AnyRecord) {
  const person = readPerson(fields)
  if (!person) throw badRequest(text('No valid email address'))
  if (!findRegistration(platform, session.id, person.email))
    countInvitation(platform, session.ownerId, person.email, { isListed: true })
  const admission = registerByHost(platform, session, person)
  // Both refusals have the status 409. The code lets a caller tell a full event from an address
  // that is listed already.
  if (admission.result === 'full') throw new Refusal(409, NO_SEAT, { code: 'WEBINAR_CAPACITY_REACHED' })
  if (admission.result === 'duplicate') throw new Refusal(409, text('This address is on your list already.'))
  return admission
}

/** The host's list of a webinar as a whole: reading it, adding to it, and acting on many. */
export function registrantListRoutes(api: FastifyInstance, platform: Platform) {
  const sessionOf = (request: ListRequest) => needManagedSession(platform, request, request.params.id)
  /**
   * A large list takes seconds. If the caller loses access to the session meanwhile, the rest isn't
   * handled. The same list can be sent again.
   */
  const forEach = <One, Outcome>(
    request: ListRequest,
    people: readonly One[],
    act: (session: EventRecord, one: One, position: number) => Outcome,
  ): Promise<Outcome[]> =>
    inPieces(people, PEOPLE_IN_A_PIECE, (piece, from) =>
      platform.records.transaction(() => {
        // Read again in each transaction, so a change of the event during a long import, such as a
        // higher seat limit, counts from the next piece on.
        const session = sessionOf(request)
        // `from` is where the piece begins in the whole list, so positions run on: the third
        // person of the second piece has position 12, which an import without row numbers reports
        // as row 13.
        return piece.map((one, index) => act(session, one, from + index))
      }),
    )

  api.get(LIST, async (request: ListRequest) => {
    const session = sessionOf(request)
    // `seats` is taken out because its `full` is corrected below: once an event is over, the seat
    // limit no longer holds, and the list must not look full.
    const { seats, ...counts } = countRegistrations(platform, session)
    return {
      registrants: await showInPieces(registrationsIn(platform), { webinarId: session.id }, rowOf, {
        descending: true,
      }),
      registrationApprovalMode: readRegistrationSettings(session).approvalMode,
      isOver: isOver(platform, session.id),
      session_noun: nounOf(session),
      session_type: session.session_type,
      questions: listQuestions(platform, session),
      registration: { ...counts, seats: { ...seats, full: seats.full && !isOver(platform, session.id) } },
    }
  })

  // The counts without the people. They include the version, by which an open list can tell
  // whether it has to load again.
  api.get('/rooms/webinars/:id/counts', (request: ListRequest) => {
    const counts = countRegistrations(platform, sessionOf(request))
    return {
      registration: { ...counts, partial: platform.faults.switched('events.partial-counts') !== null },
    }
  })

  api.post(LIST, (request: ListRequest) => {
    const admission = addByHost(platform, sessionOf(request), bodyOf(request).all)
    // A person without a seat has still been added, to the waitlist. Only 'approved' makes
    // `describeDecision` include a join link.
    const outcome = hasSeat(admission.registration) ? 'approved' : 'waitlisted'
    return { success: true, result: describeDecision(platform, { ...admission, outcome }) }
  })

  // As a record, too, a registration has to find a seat.
  api.post('/entities/webinar-registration', (request, reply) => {
    const body = bodyOf(request)
    const session = needManagedSession(platform, request, body.text('webinarId') || body.text('folderId'))
    // From the body, `addByHost` takes the name, address and phone alone. A `status` that is sent
    // along gives nobody a seat.
    const { registration } = addByHost(platform, session, body.all)
    void reply.code(201)
    return registration
  })

  api.post(`${LIST}/import`, upTo(MB), async (request: ListRequest) => {
    // Checked before the body is read, so that a caller without access hears that, and not what is
    // wrong with their list.
    sessionOf(request)
    const rows = await forEach(request, needEntries(request, 'rows'), (session, row, index) =>
      importRow(platform, session, recordOf(row), index),
    )
    return describeImport(rows)
  })

  api.post(`${LIST}/bulk`, upTo(MB), async (request: ListRequest) => {
    sessionOf(request)
    const action = choiceOf(bodyOf(request).text('action'), REGISTRANT_ACTIONS, null)
    if (!action) throw badRequest('There is no such action.')
    const emails = needEmails(request)
    const seen = readSeenVersions(request)
    // Versions are looked up by address because `inOrder` has moved people. The results follow
    // that order too, not the order of the request.
    const results = await forEach(
      request,
      inOrder(platform, request.params.id, emails, action),
      (session, email) => actOn(platform, session, action, email, seen.get(email)),
    )
    const failed = results.filter(({ outcome }) => outcome === 'failed').length
    // One person who was skipped, missing or failed is enough for the second text. Actions other
    // than a resend answer without a message.
    const resent = results.every(({ outcome }) => outcome === 'resent')
      ? text('Everybody selected was emailed their join link again.')
      : text('Join links were emailed again, except to the people below.')
    return { success: true, failed, results, message: action === 'resend' ? resent : undefined }
  })

  api.post(`${LIST}/message`, upTo(MB), async (request: ListRequest) => {
    const { ownerId } = sessionOf(request)
    const body = bodyOf(request)
    const emails = needEmails(request)
    const subject = cutText(body.needText('subject', 'The message has no subject.'), 200)
    const words = cutText(body.needText('body', 'The message has no text.'), 20_000)
    const sent = await forEach(request, emails, (session, to) =>
      messageRegistrant(platform, session, { to, subject, body: words }),
    )
    // Relies on `sent` having one entry for each address, in the same order as `emails`.
    const failed = emails.filter((_, index) => !sent[index])
    // Can be null although somebody got nothing, for example when their address is no longer on
    // the list.
    const reason = failed.length > 0 ? whyNoMail(platform, ownerId) : null
    return { success: true, sent: emails.length - failed.length, total: emails.length, failed, reason }
  })
}

/** What the host does with one person, who is named by their address. */
export function oneRegistrantRoutes(api: FastifyInstance, platform: Platform) {
  // Access is checked before the address is looked up, so a caller who doesn't manage the event
  // doesn't learn who is on its list.
  function need(request: ListRequest) {
    const session = needManagedSession(platform, request, request.params.id)
    const registration = findRegistration(platform, session.id, request.params.email)
    if (registration) return { session, registration }
    throw new Refusal(404, text('No longer on your list'), { code: 'registrant_not_found' })
  }
  function needSeated(request: ListRequest) {
    const { registration } = need(request)
    if (!hasSeat(registration)) throw new Refusal(409, NOT_APPROVED, { code: 'registrant_not_approved' })
    return registration
  }
  // Passes no seen version, so a host can approve one person here even after a cancellation.
  const decide = (action: RegistrantAction) => (request: ListRequest) => {
    const result = actOn(platform, need(request).session, action, request.params.email)
    // A full event is an ordinary answer here, not an error: `success` is false and the text says
    // what to do.
    return result.outcome === 'no_seat'
      ? { success: false, message: NO_SEAT, result }
      : { success: true, result }
  }

  api.patch(`${LIST}/:email/approve`, decide('approve'))
  api.patch(`${LIST}/:email/turn-away`, decide('turn_away'))
  api.delete(`${LIST}/:email`, decide('remove'))

  api.post(`${LIST}/:email/join-link`, (request: ListRequest, reply) => {
    // The link belongs to one person, so no cache may keep the answer.
    void reply.header('Cache-Control', 'no-store')
    return { joinUrl: personalLinkOf(platform, needSeated(request)) }
  })

  api.post(`${LIST}/:email/resend`, (request: ListRequest) => {
    const mail = mailLinkAgain(platform, needSeated(request))
    // A captured mail has reached nobody. For one person that refuses the request; a bulk resend
    // marks the person as skipped and goes on.
    if (mail === 'captured') throw new Refusal(409, MAIL_CAPTURED, { code: 'STUDIO_MAIL_CAPTURED' })
    if (mail === 'failed') return { success: false, message: MAIL_FAILED }
    if (mail === 'sent') return { success: true, queued: false }
    return {
      success: true,
      queued: true,
      message: text("Email is delayed. We'll keep trying automatically."),
    }
  })

  api.patch(`${LIST}/:email/attendance`, (request: ListRequest) => {
    const { id } = needSeated(request)
    const attendedLive = bodyOf(request).flag('attended')
    // The status and both flags are written together so that they can't contradict each other.
    // They agree with what the same status sets when it is written to the record by hand.
    changeRegistration(platform, id, {
      attendedLive,
      isNoShow: !attendedLive,
      status: attendedLive ? 'attended' : 'no_show',
      manualStatusOverride: true,
      lastStatusReason: 'host_marked_attendance',
    })
    return { success: true }
  })

  api.patch(`${LIST}/:email/note`, (request: ListRequest) => {
    const { id, customFields } = need(request).registration
    // The host's note is kept among the person's answers. Taking the earlier one out first leaves
    // the other answers as they are, and lets an empty note delete it.
    const { host_note: _earlier, ...answers } = customFields ?? {}
    // Trimmed before it is cut, so a note of nothing but spaces counts as empty.
    const note = cutText(bodyOf(request).text('note').trim(), LONGEST_NOTE)
    changeRegistration(platform, id, { customFields: note ? { ...answers, host_note: note } : answers })
    return { success: true }
  })
}
