/*
 * Draws the four commerce tabs from one summary and the flag that says whether it holds real data.
 * Overview and Funnel share one calculation of the steps, so their counts and bars agree. Offers
 * and Buyers go through the summary's lists in the order given. Where a list is empty, the flag
 * decides between "nothing yet" and "unavailable".
 */
import {
  CircleCheck,
  Coins,
  CreditCard,
  DollarSign,
  Eye,
  MousePointerClick,
  Percent,
  ReceiptText,
  ShoppingBag,
} from 'lucide-react'
import { Alert } from '@/components/ui/Alert'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatMoney } from '@/lib/money'
import {
  Bar,
  CARD,
  CommerceStatCard,
  type CommerceTabProps,
  formatRate,
  formatRevenue,
  formatTotalRevenue,
  Nothing,
  PayPalNote,
  PurchaseRow,
  Section,
} from './commerceParts'
import type { CommerceOffer, CommerceSummary } from './commerceSummary'

/**
 * The order carries meaning. Each step is compared with the one before it, and the first two are
 * cut off as a pair when views are not counted. The keys must match the fields of the summary's
 * funnel.
 */
const FUNNEL = [
  { key: 'views', short: text('Viewed'), label: text('Viewed Offer'), Icon: Eye },
  { key: 'clicks', short: text('Clicked'), label: text('Clicked CTA'), Icon: MousePointerClick },
  { key: 'checkouts', short: text('Ordered'), label: text('Ordered'), Icon: CreditCard },
  { key: 'purchases', short: text('Purchased'), label: text('Completed Purchase'), Icon: CircleCheck },
] as const

/**
 * Colours for first and second place. From third place on, the list has no entry and the buyers
 * tab falls back to amber.
 */
const MEDALS = ['bg-yellow-400', 'bg-slate-300']
const PLACE = 'grid size-6 shrink-0 place-items-center rounded-full text-xs font-semibold'

/** The steps that are counted, each as a share of the first. */
function funnelSteps({ summary: { funnel }, hasData }: CommerceTabProps) {
  // With data but no views, the funnel starts at Ordered. Without data all four steps stay, with
  // "--" for their counts, so the layout is still there to see.
  const steps = hasData && !hasViews(funnel) ? FUNNEL.slice(2) : FUNNEL
  // The base for the percentages. Views of 200, clicks of 50 and orders of 10 give 100, 25 and 5.
  // Without views, 5 orders and 4 purchases give 100 and 80. A base of 0 gives 0 for each step
  // instead of a division by zero.
  const first = steps[0] ? funnel[steps[0].key] : 0
  return steps.map((step) => ({
    ...step,
    count: hasData ? funnel[step.key] : '--',
    percent: first > 0 ? (funnel[step.key] / first) * 100 : 0,
  }))
}

/** Not every source of sales knows who has seen an offer. */
const hasViews = ({ views }: CommerceSummary['funnel']) => views > 0

/**
 * Assistive technology reads the row as one image with a label such as "Ordered: 5", so the bar
 * and the loose number are not announced one by one.
 */
function QuickFunnelRow({
  short,
  count,
  percent,
  Icon,
}: Omit<ReturnType<typeof funnelSteps>[number], 'key'>) {
  const t = useTranslation()
  return (
    <div role="img" aria-label={`${t(short)}: ${count}`} className="flex items-center gap-2 text-xs">
      <Icon aria-hidden className="size-3.5 text-muted-foreground" />
      <span className="w-18 truncate text-muted-foreground">{t(short)}</span>
      <Bar percent={percent} />
      <span className="min-w-6 text-right font-medium tabular-nums">{count}</span>
    </div>
  )
}

/**
 * Shows the first three purchases at most; the Buyers tab has the full list. The conversion rate
 * appears just when views are counted.
 */
export function CommerceOverviewTab({ summary, hasData }: CommerceTabProps) {
  const t = useTranslation()
  // Replaces a figure with "--" when there is no data, so the zeros of the empty summary do not
  // pass for real results.
  const figure = (value: string) => (hasData ? value : '--')
  return (
    <>
      <dl className="grid grid-cols-2 gap-2">
        <CommerceStatCard
          icon={DollarSign}
          label={t('Revenue')}
          value={figure(formatTotalRevenue(t, summary))}
          trend={summary.revenueGrowth}
        />
        <CommerceStatCard
          icon={ShoppingBag}
          label={t('Purchases')}
          value={figure(`${summary.totalPurchases}`)}
        />
        <CommerceStatCard
          icon={ReceiptText}
          label={t('Avg Order')}
          value={figure(formatRevenue(t, summary, summary.averageOrderValue))}
        />
        {hasViews(summary.funnel) && (
          <CommerceStatCard icon={Percent} label={t('Conv Rate')} value={`${summary.conversionRate}%`} />
        )}
      </dl>
      <PayPalNote summary={summary} />
      <Section title={t('Quick Funnel')}>
        {funnelSteps({ summary, hasData }).map(({ key, ...step }) => (
          <QuickFunnelRow key={key} {...step} />
        ))}
      </Section>
      <Section title={t('Recent Purchases')}>
        {summary.recentPurchases.slice(0, 3).map((purchase) => (
          <PurchaseRow key={purchase.id} purchase={purchase} />
        ))}
        {summary.recentPurchases.length === 0 && (
          <Nothing
            hasData={hasData}
            yet={[
              text('No purchases yet'),
              text('Verified purchases will appear here as checkout events arrive.'),
            ]}
            unavailable={text('Purchases unavailable')}
          />
        )}
      </Section>
    </>
  )
}

export function CommerceFunnelTab({ summary, hasData }: CommerceTabProps) {
  const t = useTranslation()
  // The drop-off is the difference between two shares of the first step, not a share of the step
  // before. With shares of 100, 25 and 5 it reads 75% and then 20%. The words "of viewers" need
  // counted views, because otherwise the shares are of orders.
  const steps = funnelSteps({ summary, hasData })
  // Orders without a completed payment: 5 orders and 4 purchases leave 1. At zero or below, the
  // note about no drop-off takes the place of the alert.
  const count = summary.funnel.checkouts - summary.funnel.purchases
  return (
    <Section title={t('Conversion Funnel')} subtitle={t('Track drop-off at each stage')}>
      {steps.map(({ key, label, percent, ...step }, index) => (
        <div key={key} className={CARD}>
          <p className="mb-2 flex justify-between text-sm font-medium">
            {t(label)}
            <span className="tabular-nums">{step.count}</span>
          </p>
          <Bar percent={percent} index={index} />
          <p className="mt-1.5 flex justify-between gap-2 text-xs text-muted-foreground">
            {hasViews(summary.funnel) && t('{percent}% of viewers', { percent: formatRate(percent) })}
            {hasData && index > 0 && (
              <span>
                {t('-{percent}% drop-off', {
                  percent: formatRate((steps[index - 1]?.percent ?? 0) - percent),
                })}
              </span>
            )}
          </p>
        </div>
      ))}
      {count > 0 ? (
        <Alert severity="info" title={t('Insight')}>
          {count === 1
            ? t('1 order is unpaid or refunded.')
            : t('{count} orders are unpaid or refunded.', { count })}
        </Alert>
      ) : (
        <Nothing
          hasData={hasData}
          yet={[
            text('No checkout drop-off yet'),
            text('Orders that are unpaid or refunded are counted here.'),
          ]}
          unavailable={text('Funnel unavailable')}
        />
      )}
    </Section>
  )
}

function OfferCard({
  offer,
  rank,
  summary,
}: {
  offer: CommerceOffer
  rank: number
  /**
   * Supplies the PayPal flag, and the currencies for an offer that brings none of its own.
   */
  summary: CommerceSummary
}) {
  const t = useTranslation()
  const { ctaName, revenue, revenueByCurrency = summary.revenueByCurrency, clicks = 0, purchases } = offer
  // Puts the offer's currencies in place of the room's before formatting. A mug sold just in EUR
  // then reads €19.20 even if the room also sells in USD, where the room's own map would give
  // "--".
  const amountText = (amount: number) => formatRevenue(t, { ...summary, revenueByCurrency }, amount)
  // Clicks are listed just when there are some, and the line with the two rates below follows the
  // same rule. An offer with no sales shows "--" per sale, which avoids dividing by zero; 40 over
  // 2 sales gives 20. The labels are the keys of the cells, so they must differ from one another.
  const figures = [
    ...(clicks > 0 ? ([[t('Clicks'), clicks]] as const) : []),
    [t('Sales'), purchases],
    [t('Per sale'), purchases > 0 ? amountText(revenue / purchases) : '--'],
  ] as const
  return (
    <div className={cn(CARD, 'flex flex-col gap-2.5 text-sm tabular-nums')}>
      <p className="flex items-center gap-2 font-medium">
        <span className={cn(PLACE, 'bg-muted')}>{rank}</span>
        <span className="flex-1 truncate">{ctaName || t('Untitled offer')}</span>
        <span className="text-success">{amountText(revenue)}</span>
      </p>
      <dl className="grid grid-cols-3 gap-2">
        {figures.map(([label, value]) => (
          <div key={label}>
            <dt className="text-xs text-muted-foreground">{label}</dt>
            <dd className="font-medium">{value}</dd>
          </div>
        ))}
      </dl>
      {clicks > 0 && (
        <p className="flex gap-4 border-t pt-2 text-xs text-muted-foreground">
          <span>{`${t('CTR:')} ${formatRate(offer.clickThroughRate)}%`}</span>
          <span>{`${t('Conv:')} ${formatRate(offer.conversionRate)}%`}</span>
        </p>
      )}
    </div>
  )
}

/**
 * The rank is the place in the list, counted from 1. Nothing is sorted here, so the offers have to
 * arrive with the highest revenue first. Their names are the keys and must be unique.
 */
export function CommerceOffersTab({ summary, hasData }: CommerceTabProps) {
  const t = useTranslation()
  return (
    <Section title={t('Offer Performance')} subtitle={t('Ranked by revenue')}>
      <PayPalNote summary={summary} />
      {summary.ctaPerformance.map((offer, index) => (
        <OfferCard key={offer.ctaName} offer={offer} rank={index + 1} summary={summary} />
      ))}
      {summary.ctaPerformance.length === 0 && (
        <Nothing
          hasData={hasData}
          yet={[text('No offers tracked yet'), text('Offers appear here once somebody has bought them.')]}
          unavailable={text('Offer data unavailable')}
        />
      )}
    </Section>
  )
}

/**
 * The ranking is left out when there are purchases but no ranked buyers, so the tab goes straight
 * to the history. With both lists empty, it stays and shows its own empty note. The history words
 * each purchase as a sentence, unlike the short rows of the overview.
 */
export function CommerceBuyersTab({ summary: { topBuyers, recentPurchases }, hasData }: CommerceTabProps) {
  const t = useTranslation()
  return (
    <>
      {(topBuyers.length > 0 || recentPurchases.length === 0) && (
        <Section title={t('Top Buyers')}>
          {topBuyers.map(({ id, userName, purchaseCount: count, totalSpent, tokensEarned }, index) => (
            <div key={id} className="flex items-center gap-2.5 text-sm">
              <span className={cn(PLACE, 'text-slate-950', MEDALS[index] ?? 'bg-amber-600')}>
                {index + 1}
              </span>
              <div className="min-w-0 flex-1">
                <p className="truncate font-medium">{userName || t('Unknown buyer')}</p>
                <p className="text-xs text-muted-foreground">
                  {count === 1 ? t('1 purchase') : t('{count} purchases', { count })}
                </p>
              </div>
              <div className="tabular-nums">
                <p className="font-semibold">{formatMoney(totalSpent)}</p>
                <p className="flex items-center justify-end gap-1 text-xs text-muted-foreground">
                  <Coins aria-label={t('Tokens earned')} className="size-3" />
                  {tokensEarned}
                </p>
              </div>
            </div>
          ))}
          {topBuyers.length === 0 && (
            <Nothing
              hasData={hasData}
              yet={[
                text('No buyers yet'),
                text('Buyer rankings will appear after verified purchases arrive.'),
              ]}
              unavailable={text('Buyer data unavailable')}
            />
          )}
        </Section>
      )}
      <Section title={t('Purchase History')}>
        {recentPurchases.map((purchase) => (
          <PurchaseRow key={purchase.id} purchase={purchase} hasSentence />
        ))}
        {recentPurchases.length === 0 && (
          <Nothing
            hasData={hasData}
            yet={[text('No purchase history yet'), text('Verified purchases will appear here in order.')]}
            unavailable={text('Purchase history unavailable')}
          />
        )}
      </Section>
    </>
  )
}
