/*
 * The referral console's requests go through one helper, which puts them under a shared path
 * prefix and types each reply as an object holding data. Callers get that wrapper back, except
 * from the rename, which unwraps it. Lists are read page by page through an offset in the query
 * string. The link builders send nothing: they join a base address and the encoded slug.
 */
import type {
  PayoutMethod,
  PayoutProgram,
  PayoutRequest,
  PayoutRequestTerms,
  TaxFormType,
} from '@protocol/partners/payouts'
import type {
  OffsetPage,
  ReferralAccount,
  ReferralPayment,
  ReferralProgramSummary,
  ReferredCustomer,
} from '@protocol/partners/referrals'
import type { KeyHeader } from '@/components/actions/useSendOnce'
import { queryOf } from '@/lib/api/answers'
import { type JsonRequest, requestJson } from '@/lib/api/requestJson'
import { BUILD_ENV } from '@/lib/settings/buildEnv'

/** A page of somebody's payout requests, with the one that is open. */
export type PayoutHistoryPage = OffsetPage<PayoutRequest> & { pending: PayoutRequest | null }

/**
 * The request is spread last, so an option given by a caller replaces the default set here.
 */
const ask = <Data>(path: string, request?: JsonRequest) =>
  requestJson<{ data: Data }>(`/affiliate${path}`, { mustBeJson: true, ...request })

export const fetchReferralAccount = () => ask<ReferralAccount | null>('/me')

export const fetchReferralProgram = () => ask<ReferralProgramSummary>('/program')

/** The tracked link to the page that presents Studio. */
export function buildReferralLink(slug: string): string {
  // One trailing slash is cut because the path below brings its own. Without a configured base,
  // the link points at the origin the page was opened from.
  const base = (BUILD_ENV.AFFILIATE_LINK_BASE_URL || window.location.origin).replace(/\/$/, '')
  return `${base}/r/${encodeURIComponent(slug)}`
}

export const buildWhiteLabelReferralLink = (slug: string): string => `${buildReferralLink(slug)}/whitelabel`

/**
 * The reply may hold some of the account's fields or nothing, so callers must cope with undefined.
 */
export const renameReferralLink = async (name: string) =>
  (await ask<Partial<ReferralAccount> | undefined>('/link', { method: 'PATCH', body: { name } })).data

export const listReferralPayments = (query: { status: string; offset: number; customer?: string }) =>
  ask<OffsetPage<ReferralPayment>>(`/payments${queryOf(query)}`)

export const listReferralCustomers = (query: { offset: number }) =>
  ask<OffsetPage<ReferredCustomer>>(`/customers${queryOf(query)}`)

export const saveReferralPayoutSettings = (body: {
  method: PayoutMethod
  paypalEmail?: string
  wallet: string
}) => ask('/payout-settings', { method: 'PUT', body })

export function uploadReferralTaxForm(form: TaxFormType, file: File) {
  const body = new FormData()
  body.set('form', form)
  body.set('file', file)
  return ask('/tax-form', { method: 'POST', body, timeoutMs: null })
}

export const listReferralPayouts = (query: { kind: PayoutProgram; offset: number }) =>
  ask<PayoutHistoryPage>(`/payouts${queryOf(query)}`)

/**
 * The headers are a required argument, so a payout can't be requested without passing a key
 * header.
 */
export const requestReferralPayout = (terms: PayoutRequestTerms, headers: KeyHeader) =>
  ask<PayoutRequest>('/payouts', { method: 'POST', body: terms, headers })
