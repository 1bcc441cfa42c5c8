import { textOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { readCheckout } from '@/elements/records/selling/checkout'
import { lacksPrice } from '@/elements/wendro/lacksPrice'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, translate } from '@/lib/language/translate'

/**
 * Asks before a checkout without a price goes on stage, if Wendro made it from a sentence that
 * named none: buyers would pay nothing and get the download at once.
 */
export async function askToGiveAway({ name, data }: StageElement): Promise<boolean> {
  const isFree = readCheckout(data).products.every(({ price }) => price <= 0)
  if (!isFree || !lacksPrice(data, textOf(data.wendro_prompt))) return true
  return confirmDialog({
    title: translate('{name} has no price yet. Put it on stage?', { name: name || translate('Checkout') }),
    description: text('Everybody could order it for free.'),
    confirmLabel: text('Send to Stage'),
    cancelLabel: text('Cancel'),
    tone: 'warning',
    icon: 'warning',
  })
}
