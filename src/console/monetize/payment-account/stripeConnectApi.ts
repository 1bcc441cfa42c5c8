/*
 * Sends the payment account's requests: the status is a plain read, while each action is a POST to
 * its own path below PATH. The addresses in the answers are optional, so a caller has to deal with
 * an answer that holds none.
 */
import type { StripeConnectStatus } from '@/elements/records/selling/commerce'
import { requestJson } from '@/lib/api/requestJson'

const PATH = '/integrations/stripe'

const post = <Answer>(action: string) => requestJson<Answer>(`${PATH}/${action}`, { method: 'POST' })

/** Links the workspace with the Stripe account into which it is paid. */
export const stripeConnectApi = {
  getStatus: () => requestJson<StripeConnectStatus>(`${PATH}/status`),
  connect: () => post<{ onboardingUrl?: string }>('connect'),
  oauthAuthorize: () => post<{ authorizeUrl?: string }>('oauth'),
  openDashboard: () => post<{ dashboardUrl?: string }>('dashboard'),
  disconnect: () => post('disconnect'),
} as const
