/*
 * Shows the state of the workspace's Stripe account in a dialog and offers the steps that fit it.
 * `stateOf` reduces the status to one of four keys, which select the colours and texts in `STATES`
 * and decide which controls appear. An account not yet begun gets `ConnectPaths`; a pending or
 * connected one gets the buttons to disconnect and to go on to Stripe. Those steps run through
 * `useStripeActions`, while the status itself comes from the parent, which also reads it again on
 * request.
 */
import { CircleCheck, ExternalLink, TriangleAlert } from 'lucide-react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { Spinner } from '@/components/ui/Spinner'
import { TitledDialog } from '@/components/ui/TitledDialog'
import type { StripeConnectStatus } from '@/elements/records/selling/commerce'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { ConnectPaths } from './ConnectPaths'
import { useStripeActions } from './useStripeActions'

/**
 * Shared by the two states without a working connection, `pending` and `none`.
 */
const HOW_TO_START = text(
  'Each workspace stores one connected Stripe account. Payments go directly to your Stripe account. Halvo never sees card numbers. Stripe handles checkout, tax settings, payouts, and compliance.',
)
/**
 * `[&>svg]` colours only an svg that is a direct child, so the icon has to stay directly inside
 * the status box.
 */
const GREEN = 'border-success/30 bg-success/10 [&>svg]:text-success'

/**
 * `look` and `headline` are used by `StatusCard`, `howItWorks` by the dialog further down. The
 * keys must match what `stateOf` returns.
 */
const STATES = {
  standard: {
    look: GREEN,
    headline: text('Stripe is connected (Standard account via OAuth).'),
    howItWorks: text(
      'Your existing Stripe account is connected. Payments go directly to your account. Halvo never sees card numbers. You manage everything in your regular Stripe dashboard.',
    ),
  },
  express: {
    look: GREEN,
    headline: text('Stripe is connected for this workspace.'),
    howItWorks: text(
      'Each workspace stores one connected Stripe account. Commerce surfaces use this account for hosted checkout, and completed payments are reconciled by server-verified Stripe webhooks.',
    ),
  },
  pending: {
    look: 'border-warning/35 bg-warning/10 [&>svg]:text-warning',
    headline: text('Stripe onboarding is not finished yet.'),
    howItWorks: HOW_TO_START,
  },
  none: {
    look: 'bg-muted/50 [&>svg]:text-muted-foreground',
    headline: text('Stripe is not connected yet.'),
    howItWorks: HOW_TO_START,
  },
}

/**
 * `connected` outranks `status`: an account that is connected yet still says "pending" counts as
 * `express` or `standard`. An empty status, as before the first answer, gives `none`.
 */
function stateOf({ connected, connectedViaOAuth, status }: StripeConnectStatus): keyof typeof STATES {
  if (connected) return connectedViaOAuth ? 'standard' : 'express'
  return status === 'pending' ? 'pending' : 'none'
}

/** Stripe's own words for an account's abilities; they are the same in every language. */
function describeAccount(status: StripeConnectStatus): string {
  // A missing flag reads as "not enabled", the same as false.
  const ability = (name: string, isOn?: boolean) => `${name} ${isOn ? 'enabled' : 'not enabled'}`
  const facts = [
    ability('Charges', status.chargesEnabled),
    ability('Payouts', status.payoutsEnabled),
    status.country,
    status.defaultCurrency?.toUpperCase(),
    status.connectedViaOAuth ? 'Standard' : 'Express',
  ]
  // Drops a missing country or currency without leaving a stray separator. With charges on,
  // payouts off, "DE", "eur" and no OAuth the result is "Charges enabled · Payouts not enabled ·
  // DE · EUR · Express".
  return facts.filter(Boolean).join(' · ')
}

/** With `error` when it could not be read. */
type ReadStatus = StripeConnectStatus & { error?: string }

/**
 * The headline has an order of precedence: loading first, then a failed read, then the known
 * state. The colours follow the state alone, so they do not change while loading.
 */
function StatusCard({ status, loading, isBusy }: { status: ReadStatus; loading: boolean; isBusy: boolean }) {
  const t = useTranslation()
  const { look, headline: known } = STATES[stateOf(status)]
  const headline = status.error ? 'Could not check your payment account.' : known
  const StateIcon = status.connected ? CircleCheck : TriangleAlert
  // A running action also turns the icon into a spinner, but only `loading` replaces the headline.
  const Icon = loading || isBusy ? Spinner : StateIcon
  return (
    <div role="status" className={cn('flex gap-3 rounded-xl border p-4 text-sm', look)}>
      <Icon className="size-5 shrink-0" />
      <div>
        <p className="font-semibold">{loading ? t('Checking Stripe status...') : t(headline)}</p>
        <p className="mt-1 text-muted-foreground">
          {status.connected
            ? describeAccount(status)
            : t(
                'Halvo never sees card numbers. Stripe handles onboarding, checkout, tax settings, payouts, and compliance.',
              )}
        </p>
      </div>
    </div>
  )
}

export interface StripeConnectDialogProps {
  isOpen: boolean
  /**
   * May be missing until the first answer; the dialog then works with an empty status.
   */
  status?: ReadStatus
  loading: boolean
  onRefresh: () => void
  onClose: () => void
}

/** The workspace's payment account: its state, and the ways to connect, open and disconnect it. */
export function StripeConnectDialog({
  isOpen,
  status = {},
  loading,
  onRefresh,
  onClose,
}: StripeConnectDialogProps) {
  const t = useTranslation()
  const { isBusy, visit, disconnect } = useStripeActions(onRefresh)
  // `configured` and `canManage` count as true until the status says otherwise, so neither notice
  // shows up before there is an answer. `oauthConfigured` starts as false, which keeps the
  // existing-account path closed until it is confirmed.
  const { connected, configured = true, canManage = true, oauthConfigured = false } = status
  const state = stateOf(status)
  // Needed for connecting, resuming and opening Stripe. Disconnecting asks only for `canManage`,
  // so it stays possible when the server has no Stripe configuration.
  const isUsable = configured && canManage
  // If the status carries an error and the state is `none`, neither the ways to connect nor the
  // account buttons appear, which leaves refreshing or closing. In the footer a connected account
  // visits "dashboard", while a pending one visits "express", the same target as choosing a new
  // Express account, so resuming needs no path of its own.
  return (
    <TitledDialog
      isOpen={isOpen}
      title={t('Stripe Connect')}
      description={
        connected
          ? t('Your Stripe account is connected and ready to accept payments.')
          : t('Connect your Stripe account to accept payments on your Halvo pages.')
      }
      onClose={onClose}
      className="sm:max-w-xl"
    >
      <StatusCard status={status} loading={loading} isBusy={isBusy} />
      {!configured && (
        <Alert severity="warning">
          {t(
            'Stripe is not configured on the Halvo server yet. Add the platform Stripe secret before creators can connect their accounts.',
          )}
        </Alert>
      )}
      {!canManage && (
        <Alert severity="info">{t('Only workspace owners and admins can connect or manage Stripe.')}</Alert>
      )}
      {state === 'none' && !status.error && (
        // Only hidden, so that a refresh keeps the chosen way.
        <div hidden={loading}>
          <ConnectPaths
            isOAuthReady={oauthConfigured}
            isBusy={isBusy}
            onConnect={isUsable ? visit : undefined}
          />
        </div>
      )}
      {state === 'pending' && (
        <p className="text-sm">
          {t(
            'Your Stripe onboarding is not complete yet. Click "Resume Onboarding" to finish setting up your account.',
          )}
        </p>
      )}
      <section className="text-sm">
        <h3 className="font-semibold">{t('How it works')}</h3>
        <p className="mt-1 text-muted-foreground">{t(STATES[state].howItWorks)}</p>
      </section>
      <DialogFooter>
        <Button variant="ghost" className="sm:mr-auto" onClick={onClose}>
          {t('Close')}
        </Button>
        <Button variant="outline" disabled={loading || isBusy} onClick={onRefresh}>
          {loading && <Spinner />}
          {t('Refresh')}
        </Button>
        {state !== 'none' && (
          <>
            <Button
              variant="outline"
              className="text-destructive"
              disabled={!canManage || isBusy}
              onClick={disconnect}
            >
              {t('Disconnect')}
            </Button>
            <Button disabled={!isUsable || isBusy} onClick={() => visit(connected ? 'dashboard' : 'express')}>
              {connected ? t('Open Stripe') : t('Resume Onboarding')}
              {connected && <ExternalLink aria-hidden />}
            </Button>
          </>
        )}
      </DialogFooter>
    </TitledDialog>
  )
}
