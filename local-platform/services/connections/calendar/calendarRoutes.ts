/*
 * Connects a workspace with Google Calendar through a local consent page. The connect route hands
 * out an address with a ticket, the page asks, and its answer creates or renews the link and
 * brings upcoming sessions over. From then on, followSchedule passes on changes to the schedule. A
 * link that needs a new consent stays stored but counts as not connected until somebody allows
 * access again.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import {
  CALENDAR_MESSAGE_SOURCE,
  CALENDAR_RECONSENT_REQUIRED,
  type CalendarConnectionStatus,
} from '@protocol/connections'
import { USERS } from '../../../accounts/users/users'
import { bodyOf, queryOf } from '../../../ground/http/fields'
import { sendOutsidePage } from '../../../ground/http/outsidePage'
import { badRequest, Refusal } from '../../../ground/refusal'
import type { Platform } from '../../../platform'
import { needIntegratedAccount } from '../integrators'
import { needTicketHolder, needTicketOwner, outsideAddress } from '../standIns'
import { tellOfConnection } from '../tellOfConnection'
import { CALENDAR_LINKS, CALENDARS, findCalendarLink, followSchedule, syncUpcoming } from './calendarLinks'

/**
 * The address is made with this path and the ticket is checked against it, so both sides have to
 * use the same constant.
 */
const CONSENT_PATH = 'calendar/consent'
const SERVICE = 'Google'

/**
 * A renewed link keeps the calendar that was chosen before. A new one starts with "primary" and
 * takes its email from the user whose id is the workspace's owner id.
 */
async function link(platform: Platform, ownerId: string) {
  const links = platform.records.of(CALENDAR_LINKS)
  const known = links.find({ ownerId })
  const accountEmail = platform.records.of(USERS).need(ownerId).email
  if (known) links.update(known.id, { needsReauth: false })
  else links.create({ ownerId, accountEmail, calendarId: 'primary', needsReauth: false })
  // Has to come after the update: a link still marked needsReauth is skipped by the sync, and
  // nothing would reach the calendar.
  await syncUpcoming(platform, ownerId)
}

function consentPages(api: FastifyInstance, platform: Platform) {
  api.get(`/outside/${CONSENT_PATH}`, (request, reply) => {
    // Called for its check alone, so that the page isn't shown without a valid ticket.
    needTicketOwner(platform, CONSENT_PATH, request)
    // Keeps the same ticket. With a new one at each view, it would never expire.
    const address = `?${new URLSearchParams({ ticket: queryOf(request).text('ticket') })}`
    // The two addresses differ only in allow=true. Cancel leaves it out, which the POST handler
    // reads as a refusal.
    return sendOutsidePage(reply, {
      service: SERVICE,
      title: 'Let Halvo Studio use your calendar?',
      text: 'It will add your scheduled meetings and webinars, and keep them up to date.',
      actions: [
        { label: 'Allow', address: `${address}&allow=true` },
        { label: 'Cancel', address },
      ],
    })
  })

  api.post(`/outside/${CONSENT_PATH}`, async (request, reply) => {
    const ownerId = needTicketOwner(platform, CONSENT_PATH, request)
    const isAllowed = queryOf(request).flag('allow')
    if (isAllowed) {
      // The owner decides whose calendar is linked. The holder is the person who agreed, and the
      // message names them.
      const { user } = needTicketHolder(platform, CONSENT_PATH, queryOf(request).text('ticket'))
      tellOfConnection(platform, ownerId, user, 'connected Google Calendar')
      await link(platform, ownerId)
    }
    const title = isAllowed ? 'Google Calendar is connected.' : 'Google Calendar access was not allowed.'
    return sendOutsidePage(reply, {
      service: SERVICE,
      title,
      text: 'You can close this window and return to Halvo Studio.',
      lastWord: {
        source: CALENDAR_MESSAGE_SOURCE,
        status: isAllowed ? 'connected' : 'error',
        message: title,
      },
    })
  })
}

/** Linking a workspace with a calendar. Switches for tests: "calendar.unconfigured", "calendar.expired". */
export function calendarRoutes(api: FastifyInstance, platform: Platform) {
  const links = platform.records.of(CALENDAR_LINKS)
  // Listens from the moment the routes are set up. Workspaces without a link are passed over at
  // each event.
  followSchedule(platform)
  consentPages(api, platform)

  // Gives three results: 400 without a link, 409 with a code when consent has run out, and
  // otherwise the link. The code lets a client offer to reconnect instead of showing a plain
  // error.
  function needLink(request: FastifyRequest) {
    const found = findCalendarLink(platform, needIntegratedAccount(platform, request))
    if (!found) throw badRequest('Google Calendar is not connected.')
    if (!found.needsReauth) return found
    const message = 'Google access expired or was removed. Reconnect to keep your sessions in sync.'
    throw new Refusal(409, message, { code: CALENDAR_RECONSENT_REQUIRED })
  }

  api.get('/calendar/status', (request): CalendarConnectionStatus => {
    const ownerId = needIntegratedAccount(platform, request)
    // This lookup can also write: while "calendar.expired" is switched on, it marks the link as
    // needing consent. Without a link, all three values are undefined.
    const { accountEmail, calendarId, needsReauth } = findCalendarLink(platform, ownerId) ?? {}
    const configured = !platform.faults.switched('calendar.unconfigured')
    return {
      success: true,
      providers: {
        google: { connected: needsReauth === false, configured, needsReauth, calendarId, accountEmail },
      },
      standInUrl: outsideAddress(platform, 'calendar', request),
    }
  })

  api.get('/calendar/google/connect', (request) => {
    // Refuses callers without an integrated account before an address is handed out. The result
    // isn't needed.
    needIntegratedAccount(platform, request)
    return { success: true, authUrl: outsideAddress(platform, CONSENT_PATH, request) }
  })

  api.get('/calendar/google/calendars', (request) => {
    needLink(request)
    return { success: true, calendars: CALENDARS }
  })

  api.patch('/calendar/google', async (request) => {
    const { id, ownerId } = needLink(request)
    const calendarId = bodyOf(request).text('calendarId')
    if (!CALENDARS.some((calendar) => calendar.id === calendarId))
      throw badRequest('This calendar does not exist.')
    // The sync reads the link again, so the choice has to be stored first. Upcoming sessions are
    // then handed over anew with the name of the new calendar.
    links.update(id, { calendarId })
    await syncUpcoming(platform, ownerId ?? '')
    return { success: true }
  })

  api.delete('/calendar/google', (request) => {
    // Succeeds even when there was no link, so the request can be repeated.
    links.removeWhere({ ownerId: needIntegratedAccount(platform, request) })
    return { success: true }
  })
}
