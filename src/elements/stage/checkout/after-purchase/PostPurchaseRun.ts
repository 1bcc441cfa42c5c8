import { createLiveRecord } from '@/lib/live/Live'
import {
  actionsToRun,
  type CheckoutAutomationConfig,
  type PostPurchaseAction,
} from '../../../records/selling/checkout'
import { AUTOMATION_ACTION_TYPES } from '../../../selling/automationKinds'
import type { CheckoutRoom } from '../Checkout'
import {
  type ActionResult,
  type PaidOrder,
  type PostPurchaseHost,
  type PostPurchasePanels,
  runPostPurchaseAction,
} from './runPostPurchaseAction'
import { shownRun } from './shownRun'

interface RunState extends PostPurchasePanels {
  /** The results of the actions that have finished, in their order. */
  results: readonly ActionResult[]
  showsOnboarding: boolean
}

/** The actions of a checkout for one paid order, with what they show to the buyer. */
export class PostPurchaseRun {
  readonly order: PaidOrder
  readonly config: CheckoutAutomationConfig
  readonly host: PostPurchaseHost
  readonly actions: readonly PostPurchaseAction[]
  readonly state = createLiveRecord<RunState>({
    results: [],
    downloads: [],
    video: null,
    showsThanks: false,
    showsUpsell: false,
    showsOnboarding: false,
  })

  constructor(order: PaidOrder, config: CheckoutAutomationConfig, host: PostPurchaseHost) {
    this.order = order
    this.config = config
    this.host = host
    this.actions = actionsToRun(config)
  }

  /** Runs the actions one after another. A failure stops nothing; the host hears of all of them at the end. */
  async runPostPurchaseActions() {
    const { order, host, state } = this
    const about = {
      customer: order.customer_name,
      product: order.items[0]?.name || 'Product',
      timestamp: new Date().toISOString(),
    }
    host.onHostNotify?.({ type: 'purchase', ...about, total: order.total })
    const completedActions: string[] = []
    const failedActions = []
    for (const action of this.actions) {
      const { type } = action
      const result = await runPostPurchaseAction(action, { order, host, show: state.patch })
      if (result.ok) completedActions.push(type)
      else
        failedActions.push({
          type,
          label: AUTOMATION_ACTION_TYPES.get(type)?.label ?? type,
          message: result.message,
          vars: result.vars,
        })
      state.patch({ results: [...state.get().results, result] })
    }
    state.patch({ showsOnboarding: Boolean(this.config.onboardingMessage) })
    if (failedActions.length > 0)
      host.onHostNotify?.({ type: 'automation_unavailable', ...about, failures: failedActions })
    return { completedActions, failedActions }
  }
}

const NO_AUTOMATIONS = { actions: [], upsellOffer: null }

/** Starts what follows a payment in a room. The host hears of the purchase also when the checkout has no actions. */
export function startPostPurchase(
  paid: PaidOrder,
  config: CheckoutAutomationConfig | null,
  { participantId, notifyHost, awaitBreakout }: CheckoutRoom,
): void {
  const run = new PostPurchaseRun({ ...paid, customer_id: participantId }, config ?? NO_AUTOMATIONS, {
    onHostNotify: (notice) => notifyHost?.(paid.orderId, notice),
    onMoveToBreakout: awaitBreakout && (({ roomName }) => awaitBreakout(roomName)),
  })
  if (config) shownRun.set(run)
  void run.runPostPurchaseActions()
}
