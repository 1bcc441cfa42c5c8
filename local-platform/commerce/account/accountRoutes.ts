/*
 * Serves the card payment account of a workspace: its status, connecting it by onboarding or
 * OAuth, its dashboard and disconnecting it. The connect, OAuth and dashboard routes answer with
 * the address of a local page, which carries a sealed ticket for the person who asked. Pressing
 * the first button of a linking page posts back to the same address, and that request marks the
 * account as connected. The steps share one piece of state, the owner's record in
 * PAYMENT_ACCOUNTS: the connect route creates it as pending, the page completes it, and
 * disconnecting removes it.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { StripeConnectStatus } from '@/elements/records/selling/commerce'
import { parseUrl } from '@/lib/links/parseUrl'
import { formatInEnglish } from '@/lib/minorUnits'
import type { Caller } from '../../accounts/users/callers'
import { sendSecurityNotice } from '../../accounts/users/securityNotices'
import { USERS } from '../../accounts/users/users'
import { sendOutsidePage } from '../../ground/http/outsidePage'
import { Refusal } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { linkExpired, needTicketHolder, sealTicket } from '../../services/connections/standIns'
import { refundedMinorOf } from '../payments/paymentRefunds'
import { PAYMENTS } from '../payments/payments'
import {
  findPaymentAccount,
  managesSelling,
  needPaymentAccount,
  needSeller,
  PAYMENT_ACCOUNTS,
} from './paymentAccount'

type PageRequest = FastifyRequest<{ Params: { ticket: string } }>
type PageName = 'onboarding' | 'authorize' | 'dashboard'

/** Where Stripe sends people back to: the console, with the account's dialog open. */
const RETURN_PATH = '/Dashboard?tab=integrations&action=stripe_connect'
const SERVICE = 'Stripe'

/**
 * The order of the labels matters: the first becomes the button that connects, the second the one
 * that leaves.
 */
const LINKING_PAGES = {
  onboarding: {
    title: 'Set up your Express account',
    text: 'The real service asks for business and bank details here. This stand-in needs none.',
    labels: ['Finish setup', 'Leave for now'],
  },
  authorize: {
    title: 'Connect your account?',
    text: 'The workspace will take payments into your account and refund them.',
    labels: ['Allow', 'Deny'],
  },
} as const

/**
 * The site on which the page is open that asks. Members of an agency are signed in only on its domain, so
 * Stripe has to lead back there.
 */
const siteOf = ({ origin }: Platform, { headers }: FastifyRequest): string =>
  (parseUrl(headers.origin ?? '')?.host === headers.host && headers.origin) || origin

function pageUrl(platform: Platform, page: PageName, request: FastifyRequest, seller: Caller): string {
  // The page's name is part of what is sealed, and sellerOfTicket asks with the same wording. Both
  // have to change together, or no ticket would match its page.
  const ticket = sealTicket(platform, `stripe ${page}`, seller)
  return `${siteOf(platform, request)}/api/outside/stripe/${page}/${ticket}`
}

/**
 * The person who asked for a page. They must still manage the sales of the account that the page is
 * about.
 */
function sellerOfTicket(platform: Platform, page: PageName, { params }: PageRequest): Caller {
  const holder = needTicketHolder(platform, `stripe ${page}`, params.ticket)
  // Rights are checked at every use of the page, because they may have been taken away since the
  // ticket was sealed.
  if (!managesSelling(holder)) throw linkExpired()
  return holder
}

/**
 * Without a record the status is "disconnected". A pending record gives its own status but leaves
 * `connected` and all that depends on it false, and the country and currency are then absent.
 */
function statusOf(platform: Platform, ownerId: string): StripeConnectStatus {
  const account = findPaymentAccount(platform, ownerId)
  const connected = account?.status === 'connected'
  return {
    connected,
    status: account?.status ?? 'disconnected',
    configured: true,
    oauthConfigured: true,
    connectedViaOAuth: connected && account.isViaOAuth,
    chargesEnabled: connected,
    payoutsEnabled: connected,
    ...(connected && { country: 'US', defaultCurrency: 'usd' }),
  }
}

/**
 * Completes the link, depending on what is stored. A pending record is updated on either way, a
 * missing one is created for OAuth alone, and a connected one stays as it is.
 */
function connect(platform: Platform, { accountId: ownerId, user }: Caller, isViaOAuth: boolean) {
  const accounts = platform.records.of(PAYMENT_ACCOUNTS)
  const account = findPaymentAccount(platform, ownerId)
  // A second press of the button ends here, so it causes no further event or notice.
  if (account?.status === 'connected') return
  // An onboarding that was disconnected meanwhile cannot be finished.
  if (!account && !isViaOAuth) return
  // `connectedBy` is the person who pressed the button. That may be a member of the team, while
  // the record itself belongs to `ownerId`.
  const changes = { status: 'connected', isViaOAuth, connectedBy: user.id } as const
  const { id } = account ? accounts.update(account.id, changes) : accounts.create({ ...changes, ownerId })
  platform.events.announce('record.updated', ownerId, { kind: PAYMENT_ACCOUNTS.name, id })
  // The owner is told, because somebody else may have used an open session to connect their own
  // account.
  sendSecurityNotice(platform, platform.records.of(USERS).need(ownerId), {
    subject: 'Your card payments go to a new account',
    lines: ['A Stripe account was connected with your workspace. What customers pay by card goes there.'],
  })
}

function standInPages(api: FastifyInstance, platform: Platform) {
  for (const page of ['onboarding', 'authorize'] as const) {
    const path = `/outside/stripe/${page}/:ticket`
    const { labels, ...words } = LINKING_PAGES[page]
    api.get(path, (request: PageRequest, reply) => {
      // Called for its refusal alone, so that an expired link shows no buttons.
      sellerOfTicket(platform, page, request)
      // The button leads to the page's own path with the ticket filled in, so the POST below can
      // check the same ticket again.
      const address = `/api${path.replace(':ticket', request.params.ticket)}`
      const actions = [
        { label: labels[0], address },
        { label: labels[1], address: '/api/outside/stripe/leave' },
      ]
      return sendOutsidePage(reply, { service: SERVICE, ...words, actions })
    })
    api.post(path, (request: PageRequest, reply) => {
      // The page decides the way: "authorize" counts as OAuth and may create the record,
      // "onboarding" needs the pending one.
      connect(platform, sellerOfTicket(platform, page, request), page === 'authorize')
      // Status 303 makes the browser load the console with GET after this POST.
      return reply.redirect(RETURN_PATH, 303)
    })
  }

  // Leaving needs no ticket because it changes nothing. A pending record stays pending.
  api.post('/outside/stripe/leave', (_, reply) => reply.redirect(RETURN_PATH, 303))

  api.get('/outside/stripe/dashboard/:ticket', (request: PageRequest, reply) => {
    const ownerId = sellerOfTicket(platform, 'dashboard', request).accountId
    const paid = platform.records.of(PAYMENTS).list({ ownerId, provider: 'stripe', status: 'paid' })
    // Sums are kept per currency, in minor units, because amounts in different currencies can't be
    // added. For example, 5000 with 2000 refunded and then 1000 in the same currency give 3000 and
    // then 4000.
    const kept = new Map<string, number>()
    for (const { currency, amountMinor, refunds } of paid)
      kept.set(currency, (kept.get(currency) ?? 0) + amountMinor - refundedMinorOf(refunds))
    return sendOutsidePage(reply, {
      service: SERVICE,
      title: 'Your balance',
      text: `Card payments so far: ${paid.length}. Refunds are taken off.`,
      bill: [...kept].map(([currency, minor]) => [currency, formatInEnglish(minor, currency)]),
    })
  })
}

/**
 * Connects a workspace with Stripe. The pages that Stripe shows on the way are replaced by local
 * ones.
 */
export function accountRoutes(api: FastifyInstance, platform: Platform) {
  const { callers, records, events } = platform
  const sellerOf = (request: FastifyRequest) => needSeller(callers.need(request))

  function needUnconnected(request: FastifyRequest): Caller {
    const seller = sellerOf(request)
    if (statusOf(platform, seller.accountId).connected)
      throw new Refusal(409, 'Stripe is connected for this workspace.')
    return seller
  }

  // Every signed-in caller may read the status; `canManage` tells the console whether this one may
  // also change it.
  api.get('/integrations/stripe/status', (request) => {
    const caller = callers.need(request)
    return { success: true, ...statusOf(platform, caller.accountId), canManage: managesSelling(caller) }
  })

  // The pending record has to exist before the page is used, because onboarding doesn't create
  // one. Asking again reuses the record and just makes a new link.
  api.post('/integrations/stripe/connect', (request) => {
    const seller = needUnconnected(request)
    const ownerId = seller.accountId
    if (!findPaymentAccount(platform, ownerId))
      records.of(PAYMENT_ACCOUNTS).create({ ownerId, status: 'pending', isViaOAuth: false })
    return { success: true, onboardingUrl: pageUrl(platform, 'onboarding', request, seller) }
  })

  // Stores nothing yet: the record is created or updated when the person allows it on the page.
  // The check for an existing connection runs before the ticket is sealed, as its result is the
  // ticket's holder.
  api.post('/integrations/stripe/oauth', (request) => ({
    success: true,
    authorizeUrl: pageUrl(platform, 'authorize', request, needUnconnected(request)),
  }))

  api.post('/integrations/stripe/dashboard', (request) => {
    const seller = sellerOf(request)
    needPaymentAccount(platform, seller.accountId)
    return { success: true, dashboardUrl: pageUrl(platform, 'dashboard', request, seller) }
  })

  // Disconnecting twice succeeds both times, but the event is announced only if a record was
  // removed.
  api.post('/integrations/stripe/disconnect', (request) => {
    const ownerId = sellerOf(request).accountId
    if (records.of(PAYMENT_ACCOUNTS).removeWhere({ ownerId }) > 0)
      events.announce('record.deleted', ownerId, { kind: PAYMENT_ACCOUNTS.name })
    return { success: true }
  })

  standInPages(api, platform)
}
