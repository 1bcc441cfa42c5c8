import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { PublicOrder } from '../../records/selling/commerce'
import { DownloadLinks, downloadsOfOrder } from './DownloadLinks'
import type { HandOff } from './PlacedOrder'

/** One notice for a buyer whose panel has closed: the paid order takes the place of the pending one. */
const ID = 'checkout'

/** Where the buyer pays, and that nothing is confirmed yet. */
export const describeHandOff = ({ opened }: HandOff) => ({
  where: opened
    ? translate('Complete payment in the hosted checkout tab.')
    : translate('The checkout tab could not open.'),
  pending: translate('Your order is pending until payment is confirmed. You can stay here in the event.'),
  action: opened ? translate('Reopen secure checkout') : translate('Open secure checkout'),
})

export function toastHandOff(handOff: HandOff): void {
  const { where, pending, action } = describeHandOff(handOff)
  const description = (
    <>
      {`${where} ${pending} `}
      <a href={handOff.url} target="_blank" rel="noopener noreferrer" className="font-medium underline">
        {action}
      </a>
    </>
  )
  toast.info(translate('Secure checkout ready'), { id: ID, duration: Infinity, description })
}

/** It stays as long as it holds something that the buyer needs. */
export function toastPaidOrder(order: PublicOrder): void {
  const links = downloadsOfOrder(order)
  toast.success(translate('Your order has been confirmed.'), {
    id: ID,
    duration: links.length > 0 ? Infinity : undefined,
    description: <DownloadLinks links={links} />,
  })
}
