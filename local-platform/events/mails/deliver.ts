import { choiceOf, numberOf } from '@protocol/fields'
import type { Message } from '../../ground/outbox'
import type { Platform } from '../../platform'

/** "captured": kept back, as a staging system does. "retrying": delayed, and sent later by itself. */
export type Delivery = 'sent' | 'captured' | 'retrying' | 'failed'

const RETRY_AFTER_MS = 60_000

/**
 * Sends a mail about an event. Tests make the mail service misbehave with the switch "events.mail": its `delivery` is
 * what happens, once `after` mails have gone out as they should.
 */
export function deliver({ faults, outbox, clock }: Platform, message: Message): Delivery {
  const fault = faults.switched('events.mail', (one) => {
    const after = numberOf(one.after)
    one.after = after - 1
    return after <= 0
  })
  const delivery = fault ? choiceOf(fault.delivery, ['captured', 'retrying'], 'failed') : 'sent'
  if (delivery === 'sent') outbox.send(message)
  if (delivery === 'retrying') clock.after(RETRY_AFTER_MS, () => outbox.send(message))
  return delivery
}
