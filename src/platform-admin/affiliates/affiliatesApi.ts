import type * as Admin from '@protocol/partners/affiliateAdmin'
import type { PayoutProgram } from '@protocol/partners/payouts'
import { type JsonRequest, requestJson } from '@/lib/api/requestJson'
import { at, listQueryOf, type Params } from '../client'

const ROOT = '/admin/affiliates'

/**
 * The keys of the queries that a change makes outdated: the console's lists, the overview of runs
 * and orders, and the number of new alerts.
 */
export const AFFILIATE_KEYS = {
  lists: ['platform-admin', 'affiliates'],
  operations: ['studio-referrals-operations'],
  alertBadge: ['adminAlertBadge'],
} as const

/** This query runs only on request, so a change removes its figures and doesn't reload them. */
export const PAYMENTS_PREVIEW_KEY = 'studio-referrals-historical-preview'

const list = <Row>(path: string, params: Params, signal?: AbortSignal) =>
  requestJson<{ data?: Row[]; total?: number }>(ROOT + path + listQueryOf(params), { signal })

/** What stands under `data`, else the whole answer. */
async function ask<Payload = unknown>(path: string, request?: JsonRequest) {
  const answer = await requestJson(ROOT + path, request)
  return (answer.data ?? answer) as Payload
}

const post = <Payload = unknown>(path: string, body: object = {}) =>
  ask<Payload>(path, { method: 'POST', body })

/** Everything that staff ask about affiliates, alerts and payouts. */
export const affiliatesApi = {
  listAffiliates: (params: Params, signal: AbortSignal) => list<Admin.AffiliateRecord>('', params, signal),
  getAffiliateStats: () => ask<Partial<Admin.AffiliateStats>>('/stats'),
  getAffiliateDetail: (id: string) => ask<Admin.AffiliateDetailRecord>(at`/${id}`),
  updateAffiliate: (id: string, body: { customCommissionRate: number | null }) =>
    ask<Admin.AffiliateRecord>(at`/${id}`, { method: 'PATCH', body }),
  /** Names the state that is wanted, so that a repeated press does not switch back. */
  toggleAffiliateActive: (id: string, isActive: boolean) => post(at`/${id}/toggle-active`, { isActive }),
  changeAffiliateType: (id: string, body: { newType: string; reason: string }) => post(at`/${id}/type`, body),
  clawBackCommission: (id: string, eventId: string, reason: string) =>
    post(at`/${id}/commissions/${eventId}/clawback`, { reason }),

  listRallyPayouts: (status: string) => list<Admin.RallyPayout>('/rally-payouts', { status }),
  markRallyPayoutCompleted: (id: string, receipt: Admin.RallyReceipt) =>
    post(at`/rally-payouts/${id}/complete`, receipt),

  listAffiliateAlerts: (params: Params, signal?: AbortSignal) =>
    list<Admin.SystemAlert>('/alerts', params, signal),
  acknowledgeAffiliateAlert: (id: string) => post(at`/alerts/${id}/acknowledge`),
  resolveAffiliateAlert: (id: string, notes: string) => post(at`/alerts/${id}/resolve`, { notes }),

  getReferralOperations: () => ask<Admin.ReferralOperations>('/operations'),
  previewHistoricalReferralPayments: (dates: readonly string[]) =>
    post<Admin.PaymentsPreview>('/payments-preview', { dates }),
  assignAffiliateReferrer: (orderId: string, email: string, reason: string) =>
    post(at`/uncredited/${orderId}/referrer`, { email, reason }),
  openPayoutTaxForm: (id: string) =>
    ask<{ url: string; uploadedAt: string }>(at`/payout-requests/${id}/tax-form`),
  markPayoutTaxFormChecked: (id: string, uploadedAt: string) =>
    post(at`/payout-requests/${id}/tax-form/checked`, { uploadedAt }),
  reviewPayoutRequest: (
    program: PayoutProgram,
    id: string,
    action: Admin.ReviewAction,
    body: { confirmedUnsent: boolean; reason: string },
  ) => post(at`/payout-requests/${program}/${id}/${action}`, body),
}

/** How many alerts nobody has looked at; 0 when that cannot be found out. */
export const countNewAlerts = (): Promise<number> =>
  affiliatesApi.listAffiliateAlerts({ status: 'new', limit: 1 }).then(
    ({ total = 0 }) => total,
    () => 0,
  )
