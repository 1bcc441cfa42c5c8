import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { PublicOrder } from '../../records/selling/commerce'
import { DownloadLinks, downloadsOfOrder } from './DownloadLinks'
import type { HandOff } from './PlacedOrder'

/** Both notices have the same id, so that the paid order's replaces the pending one's. */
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

/** The notice stays if it holds downloads. */
export function toastPaidOrder(order: PublicOrder): void {
  const links = downloadsOfOrder(order)
  toast.success(translate('Your order has been confirmed.'), {
    id: ID,
    duration: links.length > 0 ? Infinity : undefined,
    description: <DownloadLinks links={links} />,
  })
}
