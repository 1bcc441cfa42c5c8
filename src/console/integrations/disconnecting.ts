/*
 * Holds what ending each kind of link asks, does and says, and offers it to components as one
 * hook. A caller names a provider and gets back a busy flag and an ask function. Asking opens a
 * confirmation first; after a yes the request runs, its closing sentence is shown as a toast, and
 * the caller's refresh reads the status again. A refusal stops before any request is sent.
 */
import { useAction } from '@/components/actions/useAction'
import { confirmDialog, type ConfirmDialogConfig } from '@/lib/dialogs/confirmDialog'
import { text, translate, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { stripeConnectApi } from '../monetize/payment-account/stripeConnectApi'
import { calendarApi, goHighLevelApi, quentaApi, zapierApi } from './connectionApis'

interface Disconnection {
  /**
   * May carry its own confirmLabel, tone or the like, which then wins over the defaults in
   * useDisconnect.
   */
  question: ConfirmDialogConfig
  /** Returns what to tell the person. */
  run: () => Promise<string>
  /**
   * An untranslated sentence; useDisconnect translates it when it renders.
   */
  failed: string
}

/**
 * Builds a run function for the links whose closing sentence is fixed. The sentence is returned
 * after the request has resolved, so a rejected request announces no success.
 */
const saying = (request: () => Promise<unknown>, done: string) => async () => {
  await request()
  return translate(done)
}

/**
 * With satisfies, the entries are checked but the keys stay literal, which LinkedProvider is
 * derived from. Annotating the constant as a Record would turn that type into plain string.
 */
const DISCONNECTIONS = {
  gohighlevel: {
    question: {
      title: text('Disconnect GoHighLevel?'),
      description: text('You will need to reconnect to push lead capture submissions.'),
    },
    run: saying(goHighLevelApi.disconnect, text('GoHighLevel disconnected.')),
    failed: text('Failed to disconnect GoHighLevel.'),
  },
  google_calendar: {
    question: {
      title: text('Disconnect Google Calendar?'),
      description: text('You will need to reconnect to sync calendar events.'),
    },
    run: saying(() => calendarApi.disconnect('google'), text('Google Calendar disconnected.')),
    failed: text('Failed to disconnect Google Calendar.'),
  },
  quenta: {
    question: {
      title: text('Disconnect Quenta?'),
      description: text(
        'Meeting activity will stop syncing to your Quenta workspace, and anything not sent yet is dropped. You can reconnect any time.',
      ),
    },
    run: saying(quentaApi.disconnect, text('Quenta disconnected.')),
    failed: text('Failed to disconnect Quenta.'),
  },
  zapier: {
    question: {
      title: text('Revoke Zapier connections?'),
      description: text('Existing Zaps will need to reconnect.'),
      confirmLabel: text('Revoke'),
    },
    // Written out because its sentence depends on the answer, which saying discards.
    async run() {
      // An answer without the member counts as 0 and gives "Revoked 0 Zapier connections."; 1 has
      // a sentence of its own, for the singular.
      const { revoked: count = 0 } = await zapierApi.revokeConnections()
      return count === 1
        ? translate('Revoked 1 Zapier connection.')
        : translate('Revoked {count} Zapier connections.', { count })
    },
    failed: text('Failed to revoke Zapier connections.'),
  },
  stripe_connect: {
    question: {
      title: text('Disconnect Stripe?'),
      description: text(
        'Until you connect it again, nobody can pay you by card, and you cannot refund card payments here. Your Stripe account itself remains available in Stripe.',
      ),
    },
    run: saying(stripeConnectApi.disconnect, text('Stripe disconnected from this workspace.')),
    failed: text('Failed to disconnect Stripe.'),
  },
} satisfies Record<string, Disconnection>

/** A service that the workspace links as a whole; a streaming platform has destinations instead. */
export type LinkedProvider = keyof typeof DISCONNECTIONS

/** Ends a link after asking, from its card or from its dialog. */
export function useDisconnect(provider: LinkedProvider, onRefresh: () => unknown) {
  const t = useTranslation()
  // The annotation treats the entries alike, so that optional members such as confirmLabel need no
  // case of their own.
  const { question, run, failed }: Disconnection = DISCONNECTIONS[provider]
  const action = useAction(
    async () => {
      // The toast comes before the refresh, so the person need not wait for the new status to
      // learn that the link has ended.
      toast.success(await run())
      await onRefresh()
    },
    { failed: t(failed) },
  )
  // The question is spread last, so an entry can replace a default: Zapier's button says "Revoke"
  // where the others say "Disconnect".
  async function ask() {
    if (
      await confirmDialog({
        confirmLabel: text('Disconnect'),
        cancelLabel: text('Cancel'),
        tone: 'danger',
        icon: 'warning',
        ...question,
      })
    )
      await action.run()
  }
  // ask drops its promise and takes no argument, so it fits straight into onClick. isBusy covers
  // the action, not the time during which the question is open.
  return { isBusy: action.isBusy, ask: () => void ask() }
}
