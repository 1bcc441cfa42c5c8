/*
 * Puts the orders page together: figures, search and status filter, the rows, "show more" and the
 * refund dialog. Data and filter come from useOrders, whose whole result also goes to
 * useOrderActions; the actions are then passed down to the opened order. The only state kept here
 * is the id of the open row. Loading, error, emptiness and rows are separate conditions, so an
 * error can stand above rows that were loaded earlier.
 */
import { RefreshCw, ShoppingCart } from 'lucide-react'
import { useState } from 'react'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { EmptyState } from '@/components/ui/EmptyState'
import { PageHeader } from '@/components/ui/PageHeader'
import { SearchField } from '@/components/ui/SearchField'
import type { CommerceAnalytics } from '@/elements/records/selling/commerce'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatMoney, formatMoneyByCurrency } from '@/lib/money'
import { RefundDialog } from '../refunds/RefundDialog'
import { OrderCard } from './OrderCard'
import { OrderDetails } from './OrderDetails'
import { ORDER_STATUS_LOOKS } from './orderRules'
import { useOrderActions } from './useOrderActions'
import { type Orders, useOrders } from './useOrders'

/**
 * The order here is the order of the choices. Each key must exist in ORDER_STATUS_LOOKS, which
 * gives its label.
 */
const FILTERS = ['pending', 'paid', 'completed', 'refunded', 'cancelled', 'failed'] as const
/**
 * Stands for "no status" in the select only. The filter itself uses an empty string, so the value
 * is translated in both directions in Filters.
 */
const ALL = 'all'

/** Until the figures are known they show as dashes: a zero would be a claim. */
function Figures({ figures }: { figures: CommerceAnalytics | undefined }) {
  const t = useTranslation()
  // The default lets the cards be built before the figures arrive; the zeros made that way are
  // replaced by dashes on rendering.
  const count = (value = 0) => value.toLocaleString(getIntlLocale('en-US'))
  // Sums per currency are preferred, because amounts in different currencies cannot be added up.
  // The single total is used only if that text is empty.
  const amount = formatMoneyByCurrency(figures?.revenueByCurrency) || formatMoney(figures?.totalRevenue ?? 0)
  // While PayPal's balance is unconfirmed, refunds made there may be missing from the sum, so it
  // is worded as an upper bound with a note.
  const revenue = figures?.paypalBalanceUnconfirmed
    ? { value: t('Up to {amount}', { amount }), note: t('Check PayPal for refunds made there.') }
    : { value: amount }
  const cards: { label: string; value: string; note?: string }[] = [
    { label: t('Total Revenue'), ...revenue },
    { label: t('Total Orders'), value: count(figures?.totalOrders) },
    { label: t('Paid Orders'), value: count(figures?.totalPaidOrders) },
  ]
  return (
    <dl className="grid grid-cols-2 gap-3 md:grid-cols-3 md:gap-4">
      {cards.map(({ label, value, note }) => (
        <Card key={label} className="p-4 first:max-md:col-span-2 md:p-5">
          <dt className="text-sm text-muted-foreground">{label}</dt>
          <dd className="mt-1 text-2xl font-semibold tracking-tight tabular-nums">{figures ? value : '–'}</dd>
          {note && <dd className="mt-1 text-xs text-warning">{note}</dd>}
        </Card>
      ))}
    </dl>
  )
}

function Filters({ list, filter, setFilter, refresh }: Orders) {
  // Both controls hand over a complete filter, so each spreads the present one to keep the other's
  // value. The attribute data-orders-filter marks the place where focusOrder puts a lost focus if
  // the order's own buttons are gone.
  const t = useTranslation()
  return (
    <div className="flex flex-wrap gap-2">
      <SearchField
        className="flex-1 max-sm:basis-full"
        placeholder={t('Search orders, customers...')}
        value={filter.search}
        onChange={(search) => setFilter({ ...filter, search })}
      />
      <ChoiceSelect
        data-orders-filter=""
        aria-label={t('Filter by status')}
        className="w-48 max-sm:flex-1"
        value={filter.status || ALL}
        choices={[
          [ALL, t('All statuses')],
          ...FILTERS.map((key) => [key, t(ORDER_STATUS_LOOKS[key].label)] as const),
        ]}
        onChange={(key) => setFilter({ ...filter, status: key === ALL ? '' : key })}
      />
      <Button variant="outline" size="icon" aria-label={t('Refresh')} onClick={refresh}>
        <RefreshCw aria-hidden className={cn(list.isFetching && 'motion-safe:animate-spin')} />
      </Button>
    </div>
  )
}

/** The workspace's sales: its figures, and every order with its payment and refunds. */
export default function OrdersSection() {
  const t = useTranslation()
  const sales = useOrders()
  // The empty default spares the code below a check for undefined. It does not by itself bring up
  // the empty state, which also waits for the list to have succeeded.
  const { list, orders = [], figures, filter } = sales
  const { isFetching } = list
  const actions = useOrderActions(sales)
  // A single id, so opening one order closes the other. Keeping the id and not the order means
  // that a reloaded list shows its new record in the open row. If the order leaves the list,
  // nothing is open, and it opens again should it come back.
  const [openId, setOpenId] = useState<string | null>(null)
  // An empty result means something else under a search or status than without one: the first
  // calls for another filter, the second says that nothing has been sold.
  const nothing =
    filter.search || filter.status
      ? { title: t('No orders match'), message: t('Try another search or status.') }
      : {
          title: t('No orders yet'),
          message: t('Orders will appear here when viewers purchase your products'),
        }
  // The dialog is keyed by its order, so switching to another order mounts a new one and no input
  // carries over. "Show more" is disabled during any fetch, which keeps a second click from asking
  // for another page meanwhile.
  return (
    <div className="mx-auto flex w-full max-w-300 flex-col gap-6">
      <PageHeader
        icon={ShoppingCart}
        title={t('Orders')}
        subtitle={t('What people bought from you, with payments and refunds')}
      />
      <Figures figures={figures} />
      <Filters {...sales} />
      {list.isError && <Alert>{t('Could not load your orders. Please refresh to try again.')}</Alert>}
      {list.isPending && <LoaderScene variant="panel" />}
      {list.isSuccess && orders.length === 0 && (
        <Card>
          <EmptyState icon={ShoppingCart} {...nothing} />
        </Card>
      )}
      {orders.length > 0 && (
        <Card className="overflow-hidden">
          <ul aria-busy={isFetching} className="divide-y">
            {orders.map((order) => (
              <OrderCard
                key={order._id}
                order={order}
                onToggle={() => setOpenId(order._id === openId ? null : order._id)}
              >
                {order._id === openId && <OrderDetails order={order} actions={actions} />}
              </OrderCard>
            ))}
          </ul>
        </Card>
      )}
      {list.hasNextPage && (
        <Button
          variant="outline"
          className="self-center"
          disabled={isFetching}
          onClick={() => void list.fetchNextPage()}
        >
          {t('Show more')}
        </Button>
      )}
      {actions.dialog && <RefundDialog key={actions.dialog.order._id} {...actions.dialog} />}
    </div>
  )
}
