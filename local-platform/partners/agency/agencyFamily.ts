/*
 * Registers the HTTP routes of the agency portal and hands most of the work to the neighbouring
 * modules. A portal request goes through `needAgency`, which yields the visit (agency and caller)
 * that the handlers work with, and its result leaves in the `answer` envelope. Routes that change
 * something run the change first and then answer with the freshly read list. The public sales page
 * is the exception that looks up an agency by id without a caller. Registration also sets up the
 * handler for queued mail rounds and the event listeners.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { choiceOf, cutText } from '@protocol/fields'
import type { AgencySalesOffer } from '@protocol/partners/agency'
import { text } from '@/lib/language/text'
import { USERS } from '../../accounts/users/users'
import { MB, upTo } from '../../ground/http/bodyLimits'
import { bodyOf, type IdRequest } from '../../ground/http/fields'
import { badRequest, notFound, Refusal } from '../../ground/refusal'
import type { Family, Platform } from '../../platform'
import { CLIENT_MEMBERS, setMemberStatus } from '../../workspace/members/clientMembers'
import { openTicket, readNewTicket } from '../../workspace/support/tickets'
import { logAction, showActivity } from './activity'
import { AGENCIES, type Agency, findAgency, liveSiteOf, needAgency, type PortalCaller } from './agencies'
import { sendCommunication, sendCommunications, showCommunications } from './communications'
import { followAgencies } from './followAgencies'
import { showMembers, showUsage } from './holdings'
import { commitOnboarding, ONBOARDING_TEMPLATE, previewOnboarding } from './onboarding'
import { showOverview } from './overview'
import { seedAgency } from './seedAgency'
import { settingsRoutes } from './settingsRoutes'
import { portalSurfaceOf, showSupport } from './support'

const answer = (data: unknown) => ({ success: true, data })

/**
 * Suspends or reactivates one member. The checks run before the write, so a refused request
 * changes nothing and logs nothing.
 */
function changeMember(platform: Platform, visit: PortalCaller, request: IdRequest) {
  const { records } = platform
  const member = records.of(CLIENT_MEMBERS).get(request.params.id)
  // An unknown id gives undefined here and so fails the same comparison as a member of another
  // agency. Both get the same answer, which doesn't reveal that the id exists elsewhere.
  if (member?.ownerId !== visit.agency.ownerId) throw notFound('This member does not exist.')
  const status = choiceOf(bodyOf(request).text('status'), ['active', 'suspended'], null)
  if (!status) throw badRequest('A member is either active or suspended.')
  // A member without a `userId` has no account to look up, so the staff block is checked only when
  // there is one. The block refuses both statuses, not just activation.
  if (member.userId && records.of(USERS).need(member.userId).staffBlock)
    throw new Refusal(409, text('The platform has closed this account. Please contact support.'))
  // Only the suspended side is compared. Asking for 'active' on a member whose status is neither
  // 'active' nor 'suspended' gives false === false and returns, so that status stays as it is and
  // no log entry is written.
  if ((member.status === 'suspended') === (status === 'suspended')) return
  setMemberStatus(platform, member, status)
  const actionLabel = status === 'active' ? text('Member activated') : text('Member suspended')
  logAction(platform, visit, {
    type: 'member',
    actionLabel,
    targetName: member.name,
    summary: `${member.name}, ${member.email}`,
  })
}

function fileTicket(platform: Platform, visit: PortalCaller, request: FastifyRequest) {
  // `surface` comes after the spread, so the value derived from the agency wins over one in the
  // ticket that was read.
  const ticket = { ...readNewTicket(bodyOf(request)), surface: portalSurfaceOf(visit.agency) }
  const { reference, subject } = openTicket(platform, visit.caller.user, ticket)
  logAction(platform, visit, {
    type: 'support',
    actionLabel: text('Ticket opened'),
    targetName: reference,
    summary: subject,
  })
}

/**
 * The public route sends this object to callers who haven't signed in, so a field added here
 * becomes visible to everyone. The fields are picked one by one for that reason, instead of
 * spreading the agency.
 */
const showOffer = (platform: Platform, agency: Agency): AgencySalesOffer => ({
  name: agency.name,
  logoUrl: agency.logoUrl,
  colors: agency.colors,
  fontFamily: agency.fontFamily,
  headline: agency.salesPage.headline,
  text: agency.salesPage.text,
  contactEmail: agency.supportEmail,
  siteUrl: liveSiteOf(platform, agency),
})

function salesPageRoutes(api: FastifyInstance, platform: Platform) {
  api.get('/agency/sales-page', (request) =>
    answer(showOffer(platform, needAgency(platform, request).agency)),
  )

  api.patch('/agency/sales-page', (request) => {
    const { id, salesPage } = needAgency(platform, request).agency
    const body = bodyOf(request)
    // A field missing from the body keeps its stored text, while one sent empty clears it. Longer
    // text is shortened after trimming, not refused: a headline of 170 characters is cut to 160.
    const read = (field: keyof typeof salesPage, longest: number) =>
      field in body.all ? cutText(body.text(field).trim(), longest) : salesPage[field]
    // Both texts are filled in, so a request that sends just the headline still writes a complete
    // `salesPage`.
    const changes = { salesPage: { headline: read('headline', 160), text: read('text', 2000) } }
    return answer(showOffer(platform, platform.records.of(AGENCIES).update(id, changes)))
  })

  api.get('/agency/sales-page/public/:id', (request: IdRequest) => {
    const agency = findAgency(platform, request.params.id)
    if (!agency) throw notFound()
    return answer(showOffer(platform, agency))
  })
}

/** The portal of white-label partners. Every route starts from the caller's own agency. */
export const agencyFamily: Family = {
  routes(api, platform) {
    // Nothing is mailed here. This registers the handler for the rounds that `sendCommunication`
    // queues.
    sendCommunications(platform)
    const inPortal =
      (work: (visit: PortalCaller, request: IdRequest) => unknown) => async (request: IdRequest) =>
        answer(await work(needAgency(platform, request), request))

    // Both paths give the same overview.
    for (const path of ['/agency/me', '/agency/overview'])
      api.get(
        path,
        inPortal((visit) => showOverview(platform, visit)),
      )

    // The keys are the last part of the paths, so renaming one changes the URL that clients call.
    const lists = {
      members: showMembers,
      usage: showUsage,
      communications: showCommunications,
      support: showSupport,
      'activity-log': showActivity,
    }
    for (const [name, show] of Object.entries(lists))
      api.get(
        `/agency/${name}`,
        inPortal(({ agency }) => show(platform, agency)),
      )

    api.patch(
      '/agency/members/:id',
      inPortal((visit, request) => {
        changeMember(platform, visit, request)
        return showMembers(platform, visit.agency)
      }),
    )
    api.post(
      '/agency/communications',
      inPortal(async (visit, request) => {
        // Awaited so that the new message is already stored when the list is read for the answer.
        await sendCommunication(platform, visit, bodyOf(request))
        return showCommunications(platform, visit.agency)
      }),
    )
    api.post(
      '/agency/support',
      inPortal((visit, request) => {
        fileTicket(platform, visit, request)
        return showSupport(platform, visit.agency)
      }),
    )

    // Not wrapped in `inPortal`, because that would put the CSV into the JSON envelope.
    // `needAgency` is called just for its check, and its result is dropped.
    api.get('/agency/bulk-onboard/template', (request, reply) => {
      needAgency(platform, request)
      return reply.type('text/csv; charset=utf-8').send(ONBOARDING_TEMPLATE)
    })
    api.post(
      '/agency/bulk-onboard/preview',
      upTo(MB),
      inPortal((visit, request) => previewOnboarding(platform, visit, bodyOf(request))),
    )
    // The commit gets a function instead of the visit, so it can look the agency up again while it
    // works and needn't rely on what was true when the request began.
    api.post(
      '/agency/bulk-onboard/commit',
      upTo(MB),
      inPortal((_, request) =>
        commitOnboarding(platform, () => needAgency(platform, request), bodyOf(request)),
      ),
    )

    settingsRoutes(api, platform)
    salesPageRoutes(api, platform)
    followAgencies(platform)
  },

  seed(platform, { hostId, isForChecks }) {
    if (isForChecks) seedAgency(platform, hostId)
  },
}
