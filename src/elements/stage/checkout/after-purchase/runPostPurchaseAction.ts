/*
 * Carries out a single after-purchase action and reports how it went as an ActionResult. The
 * action's type selects a runner from a table; the runner puts something on the buyer's screen
 * through show, asks the server for a letter, or calls a function supplied by the host. Missing
 * addresses, settings or host functions come back as a failed result without the dependent work
 * being tried. Work that may reject goes through one helper that turns the rejection into a
 * result, which lets PostPurchaseRun loop over its actions without a try of its own.
 */
import { recordOf, textOf } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import {
  actionSetting,
  breakoutRoomOf,
  type PostPurchaseAction,
  type UpsellOffer,
} from '../../../records/selling/checkout'
import type { PublicOrder } from '../../../records/selling/commerce'
import { type VideoEmbed, resolvePlayableVideo } from '../../../records/selling/resolvePlayableVideo'
import { type DownloadLink, downloadsOfItems } from '../DownloadLinks'

export interface PaidOrder extends PublicOrder {
  /**
   * Sent with the order id whenever a letter is requested.
   */
  sessionId: string
  /** The buyer's participant id. */
  customer_id?: string
  /** The platform mails a receipt, whatever the checkout's actions do. */
  getsReceipt?: boolean
}

type Config = PostPurchaseAction['config']

/** What only the page around a checkout can do. An action whose function is missing is reported as not configured. */
export interface PostPurchaseHost {
  /**
   * The runners don't call this. The run does, once at its start and again at its end if an action
   * failed.
   */
  onHostNotify?: (notice: object) => void
  onCRMTag?: (request: { order: PaidOrder; tag: string; config: Config }) => Promise<unknown>
  onSendDirectMessage?: (request: {
    order: PaidOrder
    /**
     * Undefined if the order carries no participant id; the email address is then what identifies
     * the buyer.
     */
    recipientId?: string
    recipientEmail: string
    message: string
    config: Config
  }) => Promise<unknown>
  onMoveToBreakout?: (request: { userId: string; userName: string; roomName: string }) => Promise<unknown>
  onUpsellAccepted?: (request: { order: PaidOrder; offer: UpsellOffer }) => Promise<unknown>
}

/** What actions leave on the buyer's screen. */
export interface PostPurchasePanels {
  showsThanks: boolean
  showsUpsell: boolean
  downloads: readonly DownloadLink[]
  /**
   * Null when there is nothing to play, and again once the buyer closes it. The title may be
   * empty, as the player has its own default heading.
   */
  video: (VideoEmbed & { title: string }) | null
}

/**
 * The message is a text for the translator, with placeholders such as {type} still in it; vars
 * holds the values to fill in.
 */
export type ActionResult = { ok: true } | { ok: false; message: string; vars?: Record<string, string> }

interface Purchase {
  order: PaidOrder
  host: PostPurchaseHost
  /**
   * Takes only the panels that change and leaves the others as they are.
   */
  show: (panels: Partial<PostPurchasePanels>) => void
}

/**
 * A runner may answer at once or with a promise; the async function that calls it makes both a
 * promise.
 */
type Runner = (action: PostPurchaseAction, purchase: Purchase) => ActionResult | Promise<ActionResult>

const DONE = { ok: true } as const
const notDone = (message: string): ActionResult => ({ ok: false, message })

/**
 * Takes a function rather than a promise, so that an error thrown before the first await is caught
 * as well. The text in logged goes to the log, the one in failed into the result.
 */
async function attempt(work: () => Promise<unknown>, logged: string, failed: string): Promise<ActionResult> {
  try {
    await work()
    return DONE
  } catch (error) {
    const { code, message } = recordOf(error)
    // The messages of these errors tell the host why it can't be done.
    if (code === 'STUDIO_MAIL_CAPTURED' || code === 'NOT_POSSIBLE_HERE') return notDone(textOf(message))
    // Reached only by errors without one of the two codes above, which explain themselves to the
    // host and are not logged.
    logger.error(logged, error)
    return notDone(failed)
  }
}

/** The server writes the letter and sends it to the order's own address, once. */
const askForLetter = ({ orderId, sessionId }: PaidOrder, letter: 'receipt' | 'downloads') =>
  requestJson('/integrations/send-email', { method: 'POST', body: { orderId, session: sessionId, letter } })

/**
 * Builds a runner that only sets flags and therefore succeeds each time.
 */
const opens =
  (panels: Partial<PostPurchasePanels>): Runner =>
  (_, { show }) => {
    show(panels)
    return DONE
  }

/**
 * The keys are the action types as stored in a checkout's config. A type without an entry here
 * ends as "not configured".
 */
const RUNNERS: Record<string, Runner> = {
  thank_you_message: opens({ showsThanks: true }),
  upsell_offer: opens({ showsUpsell: true }),

  send_email(_, { order }) {
    if (!order.customer_email)
      return notDone(text('Receipt email is unavailable because the order has no customer email.'))
    return attempt(
      () => askForLetter(order, 'receipt'),
      'Failed to send receipt email:',
      text('Receipt email could not be sent.'),
    )
  },

  deliver_digital({ config }, { order, show }) {
    const downloads = downloadsOfItems(order.items)
    // Done before the checks below, so the buyer keeps the links on screen even if the letter
    // can't be sent.
    show({ downloads })
    if (downloads.length === 0)
      return notDone(
        text('Digital delivery is unavailable because no download links are configured for this order.'),
      )
    // Accepts both spellings, and the first wins unless it is null or undefined: sendEmail false
    // with send_email true sends nothing. Leaving the mail out counts as success.
    if (!(config.sendEmail ?? config.send_email)) return DONE
    if (!order.customer_email)
      return notDone(text('Digital delivery email is unavailable because the order has no customer email.'))
    return attempt(
      () => askForLetter(order, 'downloads'),
      'Failed to send download email:',
      text('Digital delivery email could not be sent.'),
    )
  },

  crm_tag(action, { order, host: { onCRMTag } }) {
    const tag = actionSetting(action, 'tag')
    if (!onCRMTag) return notDone(text('CRM tag automation is not configured for this checkout.'))
    if (!tag) return notDone(text('CRM tag automation is missing a tag value.'))
    return attempt(
      () => onCRMTag({ order, tag, config: action.config }),
      'Failed to add CRM tag:',
      text('CRM tag automation could not be completed.'),
    )
  },

  send_dm(action, { order, host: { onSendDirectMessage } }) {
    const { customer_id: recipientId, customer_email: recipientEmail, customer_name: name } = order
    if (!onSendDirectMessage)
      return notDone(text('Direct-message automation is not configured for this checkout.'))
    // Either one is enough; only an order with neither is refused.
    if (!recipientId && !recipientEmail)
      return notDone(text('Direct-message automation is unavailable because the buyer cannot be identified.'))
    const closing = actionSetting(action, 'customMessage') || "We're excited to have you!"
    // A configured message replaces the whole text. The customMessage setting replaces only the
    // last sentence of the default greeting, and has no effect when message is set.
    const message = actionSetting(action, 'message') || `Hi ${name}! Thank you for your purchase. ${closing}`
    return attempt(
      () => onSendDirectMessage({ order, recipientId, recipientEmail, message, config: action.config }),
      'Failed to send post-purchase direct message:',
      text('Direct-message automation could not be completed.'),
    )
  },

  move_to_breakout(
    action,
    { order: { customer_id: userId, customer_name: userName }, host: { onMoveToBreakout } },
  ) {
    if (!onMoveToBreakout)
      return notDone(text('Breakout room automation is not configured for this checkout.'))
    // An email address can't stand in here, because the host's function moves a participant by id.
    if (!userId)
      return notDone(
        text('Breakout room automation is unavailable because the buyer has no room participant id.'),
      )
    return attempt(
      () => onMoveToBreakout({ userId, userName, roomName: breakoutRoomOf(action) }),
      'Failed to move buyer to breakout room:',
      text('Breakout room automation could not be completed.'),
    )
  },

  play_video(action, { show }) {
    const video = resolvePlayableVideo(actionSetting(action, 'videoUrl'))
    if (!video) return notDone(text('The onboarding video link cannot be played.'))
    // The resolved video supplies kind and src, and the title from the settings is added to them.
    show({ video: { ...video, title: actionSetting(action, 'videoTitle') } })
    return DONE
  },
}

/** Carries out one action for a paid order. It never rejects: a failure is its result. */
export async function runPostPurchaseAction(
  action: PostPurchaseAction,
  purchase: Purchase,
): Promise<ActionResult> {
  const { type } = action
  // Looks at the table's own keys only. A type such as "constructor" would otherwise find a
  // function inherited from Object.prototype and run it.
  const run = Object.hasOwn(RUNNERS, type) ? RUNNERS[type] : undefined
  return (
    run?.(action, purchase) ?? {
      ok: false,
      message: text('Automation action "{type}" is not configured.'),
      vars: { type },
    }
  )
}
