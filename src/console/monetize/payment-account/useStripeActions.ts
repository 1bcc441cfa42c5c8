/*
 * Runs the Stripe actions of the payment account and reports their failures. A visit takes one
 * entry of STRIPE_PAGES, asks the API for an address, passes it through safeLink and gives it to
 * the entry's own way of going there. Onboarding and authorization replace the current page, while
 * the dashboard opens in a new window. Disconnecting is left to useDisconnect.
 */
import { describeFailure, useAction } from '@/components/actions/useAction'
import { text, useTranslation } from '@/lib/language/translate'
import { openLinkInNewWindow } from '@/lib/platform/openLinks'
import { safeLink } from '@/lib/safety/safeLink'
import { toast } from '@/lib/toasts/toast'
import { useDisconnect } from '../../integrations/disconnecting'
import { stripeConnectApi } from './stripeConnectApi'

const leaveFor = (address: string) => window.location.assign(address)

/** The pages of Stripe that the host can be sent to. */
const STRIPE_PAGES = {
  express: {
    ask: async () => (await stripeConnectApi.connect()).onboardingUrl,
    go: leaveFor,
    missing: text('Stripe did not return an onboarding URL.'),
    failed: text('Failed to start Stripe onboarding.'),
  },
  standard: {
    ask: async () => (await stripeConnectApi.oauthAuthorize()).authorizeUrl,
    go: leaveFor,
    missing: text('Stripe did not return an authorize URL.'),
    failed: text('Failed to start Stripe authorization.'),
  },
  dashboard: {
    ask: async () => (await stripeConnectApi.openDashboard()).dashboardUrl,
    go: openLinkInNewWindow,
    missing: text('Stripe did not return a dashboard URL.'),
    failed: text('Failed to open Stripe dashboard.'),
  },
}

/** What can be done with the payment account, one thing at a time. */
export function useStripeActions(onRefresh: () => void) {
  const t = useTranslation()
  // The failure is caught in here because its fallback text differs from page to page and arrives
  // with the call.
  const { run, isBusy } = useAction(async (failed: string, work: () => Promise<void>) => {
    await work().catch((error: unknown) => toast.error(describeFailure(t, error, t(failed))))
  })

  function visit(page: keyof typeof STRIPE_PAGES) {
    const { ask, go, missing, failed } = STRIPE_PAGES[page]
    void run(failed, async () => {
      const address = safeLink(await ask())
      // An answer without an address and one that safeLink turns into nothing end alike: the
      // entry's missing text is thrown, and no navigation happens.
      if (!address) throw new Error(missing)
      go(address)
    })
  }

  const disconnect = useDisconnect('stripe_connect', onRefresh)
  // One flag covers both kinds of work, so a caller can lock all its buttons while either is
  // running.
  return { isBusy: isBusy || disconnect.isBusy, visit, disconnect: disconnect.ask }
}
