/*
 * Draws one order as a full-width button: a mark, the number with its badges, the customer, the
 * date and the total, with the opened details below it. The row keeps no state. Its parent decides
 * whether it is open by passing children or a falsy value, and a click only reports back through
 * onToggle. Words and colors come from the rules in orderRules, so the row itself decides nothing
 * about refunds.
 */
import { ChevronDown, CircleCheck, CircleX, Clock, RotateCcw } from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge } from '@/components/ui/Badge'
import type { CommerceOrder } from '@/elements/records/selling/commerce'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatMoney } from '@/lib/money'
import { formatOrderDate } from './OrderDetails'
import { lookOfStatus, orderBadgesOf } from './orderRules'

/**
 * Keyed by the tone that lookOfStatus answers. A tone added there needs an entry here too, or
 * taking icon and ink from undefined throws while the list renders.
 */
const MARKS = {
  success: { icon: CircleCheck, ink: 'text-success' },
  destructive: { icon: CircleX, ink: 'text-destructive' },
  warning: { icon: Clock, ink: 'text-warning' },
  secondary: { icon: RotateCcw, ink: 'text-warning' },
}

interface OrderCardProps {
  order: CommerceOrder
  onToggle: () => void
  /** Its details, while it is open. */
  children?: ReactNode
}

/** One order as a row that opens. */
export function OrderCard({ order, onToggle, children }: OrderCardProps) {
  const t = useTranslation()
  // The mark follows the order's status alone, whereas the badges also weigh its refund. A
  // completed order whose refund failed thus keeps the green check beside a red "Refund failed"
  // badge.
  const { icon: Icon, ink } = MARKS[lookOfStatus(order.status).tone]
  return (
    <li>
      <button
        type="button"
        aria-expanded={Boolean(children)}
        data-order-toggle={order._id}
        onClick={onToggle}
        className="group flex w-full items-center gap-3 px-4 py-3 text-left text-sm -outline-offset-2 outline-ring transition-colors hover:bg-accent/50 focus-visible:outline-2"
      >
        <Icon aria-hidden className={cn('size-5 shrink-0', ink)} />
        <span className="grid min-w-0 flex-1 items-center gap-x-4 gap-y-0.5 md:grid-cols-[15rem_1fr_12rem]">
          <span className="flex min-w-0 flex-wrap items-center gap-x-2 gap-y-0.5">
            <span className="font-semibold wrap-anywhere tabular-nums">{`#${order.orderNumber || order._id}`}</span>
            {orderBadgesOf(order).map(({ label, tone }) => (
              <Badge key={label} variant={tone}>
                {t(label)}
              </Badge>
            ))}
          </span>
          <span className="truncate">{order.customerName || order.customerEmail}</span>
          <time className="text-muted-foreground tabular-nums max-md:text-xs">
            {formatOrderDate(order.createdAt)}
          </time>
        </span>
        <span className="text-right font-semibold tabular-nums md:min-w-24">
          {formatMoney(order.total, order.currency)}
        </span>
        <ChevronDown
          aria-hidden
          className="size-4 shrink-0 text-muted-foreground transition-transform group-aria-expanded:rotate-180"
        />
      </button>
      {children}
    </li>
  )
}
