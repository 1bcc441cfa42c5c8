import { choiceOf, numberOf } from '@protocol/fields'
import { dueKind } from '../../ground/dueWork'
import type { Message } from '../../ground/outbox'
import type { Platform } from '../../platform'

/**
 * "captured": held back, for example on a staging system. "retrying": delayed, and sent later
 * automatically. /
 */
export type Delivery = 'sent' | 'captured' | 'retrying' | 'failed'

const RETRY_AFTER_MS = 60_000
const LATE_MAIL = dueKind<Message>('late-mail')

/** Sends the delayed ones when it is time. */
export const sendLateMails = ({ due, outbox }: Platform) =>
  due.handle(LATE_MAIL, (message) => void outbox.send(message))

/**
 * Sends a mail about an event. Tests can let the mail service fail with the switch "events.mail":
 * the first `after` mails are sent, then `delivery` is the result.
 */
export function deliver({ faults, outbox, due }: Platform, message: Message): Delivery {
  const fault = faults.switched('events.mail', (one) => {
    const after = numberOf(one.after)
    one.after = after - 1
    return after <= 0
  })
  const delivery = fault ? choiceOf(fault.delivery, ['captured', 'retrying'], 'failed') : 'sent'
  if (delivery === 'sent') outbox.send(message)
  if (delivery === 'retrying') due.add(LATE_MAIL, message, { afterMs: RETRY_AFTER_MS })
  return delivery
}
