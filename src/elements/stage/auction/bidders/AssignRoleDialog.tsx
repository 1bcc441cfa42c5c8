/*
 * Lets a host set a bidder's limits and role in one dialog. The two limits are kept as local
 * drafts, and pressing a role is what submits them: role and limits leave together through
 * onChoose, and then the dialog closes. Closing it any other way drops the drafts.
 */
import { useState } from 'react'
import type { AuctionParticipant, BidderTerms } from '@protocol/room/auctions'
import { Badge } from '@/components/ui/Badge'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { NumberField } from '../../../editors/shared/controls'
import { AUCTION_ROLES } from '../../../records/auction/bidding'

interface AssignRoleProps {
  participant: AuctionParticipant
  /**
   * Receives the role and both limits at once, also when just one of them was changed.
   */
  onChoose: (terms: Partial<BidderTerms>) => void
  onClose: () => void
}

/** Gives a bidder a role, with the limits that stand above it. */
export function AssignRoleDialog({ participant, onChoose, onClose }: AssignRoleProps) {
  const t = useTranslation()
  // Both drafts start from the participant's values at the time the dialog mounts. Later changes
  // to the participant do not reach the fields, so what the host is typing is not overwritten.
  const [bidLimit, setBidLimit] = useState(participant.bid_limit)
  const [mostAmount, setMostAmount] = useState(participant.max_bid_amount)
  return (
    <TitledDialog
      title={t('Assign Role to {name}', { name: participant.user_name })}
      description={t('Set limits if you like, then choose a role. 0 means no limit.')}
      onClose={onClose}
      className="max-w-md"
    >
      <div className="grid grid-cols-2 gap-3">
        <NumberField label={t('Most bids')} min={0} value={bidLimit} onChange={setBidLimit} />
        <NumberField
          label={t('Highest amount')}
          min={0}
          unit="$"
          value={mostAmount}
          onChange={setMostAmount}
        />
      </div>
      <div className="flex flex-col gap-2">
        {AUCTION_ROLES.map(({ id, name, description, color }) => (
          <button
            key={id}
            type="button"
            className="focus-ring flex items-center gap-3 rounded-xl border p-3 text-left hover:bg-accent"
            onClick={() => {
              // The current role can be pressed too, and that is how limits are changed without
              // changing the role. The dialog closes right after the call and does not wait for an
              // outcome.
              onChoose({ role_id: id, bid_limit: bidLimit, max_bid_amount: mostAmount })
              onClose()
            }}
          >
            <span aria-hidden className="size-3 rounded-full" style={{ backgroundColor: color }} />
            <span className="flex-1">
              <span className="block text-sm font-semibold">{t(name)}</span>
              <span className="block text-xs text-muted-foreground">{t(description)}</span>
            </span>
            {id === participant.role_id && <Badge variant="secondary">{t('Current')}</Badge>}
          </button>
        ))}
      </div>
    </TitledDialog>
  )
}
