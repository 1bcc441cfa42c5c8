/*
 * Draws one bidder as a list row, with initial, role, contact, bids and a menu of actions. The row
 * keeps no state and changes nothing itself: it passes all its props on to the menu, whose items
 * call the handlers the parent gave. Whether the participant is blocked decides both the look of
 * the row and which actions the menu offers.
 */
import { Ban, CircleCheck, EllipsisVertical, MessageSquare, Shield } from 'lucide-react'
import type { AuctionParticipant } from '@protocol/room/auctions'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { AUCTION_ROLES } from '../../../records/auction/bidding'
import { formatAuctionMoney } from '../auctionWords'

/**
 * Shared by the row and its menu, so the row can hand over its props unchanged.
 */
interface RowProps {
  participant: AuctionParticipant
  onAssignRole: () => void
  /**
   * Leaving this out removes "Send Message" from the menu.
   */
  onMessage?: () => void
  onBlock: () => void
  onUnblock: () => void
}

/**
 * A blocked bidder can only be unblocked here; giving a role or sending a message has to wait
 * until then. For others, blocking stands last, behind a separator and in the destructive look.
 */
function RowMenu({ participant, onAssignRole, onMessage, onBlock, onUnblock }: RowProps) {
  const t = useTranslation()
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('Actions for {name}', { name: participant.user_name })}
        >
          <EllipsisVertical aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        {participant.status === 'blocked' ? (
          <DropdownMenuItem onSelect={onUnblock}>
            <CircleCheck aria-hidden />
            {t('Unblock')}
          </DropdownMenuItem>
        ) : (
          <>
            <DropdownMenuItem onSelect={onAssignRole}>
              <Shield aria-hidden />
              {t('Assign Role')}
            </DropdownMenuItem>
            {onMessage && (
              <DropdownMenuItem onSelect={onMessage}>
                <MessageSquare aria-hidden />
                {t('Send Message')}
              </DropdownMenuItem>
            )}
            <DropdownMenuSeparator />
            <DropdownMenuItem variant="destructive" onSelect={onBlock}>
              <Ban aria-hidden />
              {t('Block Bidder')}
            </DropdownMenuItem>
          </>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/** One bidder with their role, their bids and what a host can do about them. */
export function AuctionParticipantRow(props: RowProps) {
  const t = useTranslation()
  // A highest bid of 0 or none is hidden. The check in the markup turns the value into a boolean
  // first, because React would print a bare 0. The initial is taken with Array.from, which splits
  // by code point, so a name that begins with an emoji is not cut in the middle of a surrogate
  // pair; an empty name shows "?".
  const { user_name: name, user_email: email, total_bids: count, highest_bid, role_id } = props.participant
  // Blocking is a status of its own beside the role, so a blocked bidder's row still shows the
  // role they have.
  const isBlocked = props.participant.status === 'blocked'
  // A role id that is not in the list is shown with the name and color of the first role, so the
  // row can be drawn for any id. This affects the display alone and leaves the participant's own
  // role_id as it is.
  const role = AUCTION_ROLES.find(({ id }) => id === role_id) ?? AUCTION_ROLES[0]
  return (
    <li className={cn('flex items-center gap-2.5 rounded-lg py-1.5 pl-2', isBlocked && 'bg-destructive/10')}>
      <span className="relative grid size-9 shrink-0 place-items-center rounded-full bg-muted text-sm font-semibold">
        {Array.from(name)[0]?.toUpperCase() ?? '?'}
        <span
          title={t(role.name)}
          style={{ backgroundColor: role.color }}
          className="absolute right-0 bottom-0 size-2.5 rounded-full ring-2 ring-background"
        />
      </span>
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-1.5 text-sm font-medium">
          <span className="truncate">{name}</span>
          {isBlocked && <Ban aria-label={t('Blocked')} className="size-3.5 shrink-0 text-destructive" />}
          <Badge variant="outline" style={{ color: role.color }}>
            {t(role.name)}
          </Badge>
        </p>
        {email && <p className="truncate text-xs text-muted-foreground">{email}</p>}
      </div>
      <p className="shrink-0 text-right text-xs text-muted-foreground tabular-nums">
        {!!highest_bid && (
          <span className="block text-sm font-medium text-foreground">{formatAuctionMoney(highest_bid)}</span>
        )}
        {count === 1 ? t('{count} bid', { count }) : t('{count} bids', { count })}
      </p>
      <RowMenu {...props} />
    </li>
  )
}
