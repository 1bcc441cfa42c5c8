import { toCsv } from '@/lib/csv/toCsv'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { formatMoneyByCurrency } from '@/lib/money'
import type { ShareLink } from '../share-links/shareLinks'

export interface LinkClick {
  link_id?: string
}

/** One credited registration or purchase. */
export interface Attribution extends LinkClick {
  conversion_type: 'registration' | 'purchase'
  track?: string
  sale_amount?: number
  /** US dollars when missing. */
  sale_currency?: string
  /** Refunds that were made in PayPal itself may be missing. */
  is_upper_bound?: boolean
}

/** Amounts by their currency; they cannot be added up. */
type Sales = Readonly<Record<string, number>>

export const RANKING_KEYS = ['revenue', 'conversions', 'registrations', 'clicks'] as const
export type RankingKey = (typeof RANKING_KEYS)[number]

interface Figures extends Record<Exclude<RankingKey, 'revenue'>, number> {
  revenue: Sales
}

/** A link with what it brought. */
export type LinkFigures = ShareLink & Figures

function sumSales(credits: readonly Attribution[]): Sales {
  const sales: Record<string, number> = {}
  for (const { sale_amount = 0, sale_currency = 'USD' } of credits)
    if (sale_amount) sales[sale_currency] = (sales[sale_currency] ?? 0) + sale_amount
  return sales
}

/** What some clicks and credits add up to. */
export const addUp = (clicks: readonly LinkClick[], credits: readonly Attribution[]): Figures => ({
  clicks: clicks.length,
  registrations: credits.filter(({ conversion_type }) => conversion_type === 'registration').length,
  conversions: credits.filter(({ conversion_type }) => conversion_type === 'purchase').length,
  revenue: sumSales(credits),
})

/** "$49.50 + €12.00"; a bare 0 where nobody has sold anything in any currency. */
export const revenueText = (revenue: Sales): string => formatMoneyByCurrency(revenue) || '0'

/** The same without zeros behind the point: "$49.50 + €12". */
export const shortRevenueText = (revenue: Sales): string =>
  Object.entries(revenue)
    .map(([currency, amount]) =>
      amount.toLocaleString(getIntlLocale('en-US'), {
        style: 'currency',
        currency,
        trailingZeroDisplay: 'stripIfInteger',
      }),
    )
    .join(' + ') || '0'

function groupByLink<Row extends LinkClick>(rows: readonly Row[]) {
  const groups = new Map<string, Row[]>()
  for (const row of rows) {
    if (!row.link_id) continue
    const group = groups.get(row.link_id) ?? []
    group.push(row)
    groups.set(row.link_id, group)
  }
  return ({ id, link_id = id }: ShareLink) =>
    [...new Set([id, link_id])].flatMap((name) => groups.get(name) ?? [])
}

/** The figures of each link, in their order. Without sales, it is a zero in the main currency. */
export function figuresOfLinks(
  links: readonly ShareLink[],
  clicks: readonly LinkClick[],
  credits: readonly Attribution[],
): LinkFigures[] {
  const [clicksOf, creditsOf] = [groupByLink(clicks), groupByLink(credits)]
  const figures = links.map((link) => ({ ...link, ...addUp(clicksOf(link), creditsOf(link)) }))
  const currency = mainCurrencyOf(figures)
  const nothing: Sales = currency ? { [currency]: 0 } : {}
  return figures.map((link) => (Object.keys(link.revenue).length > 0 ? link : { ...link, revenue: nothing }))
}

/** The currency in which most links have sold; empty when none has. */
function mainCurrencyOf(links: readonly LinkFigures[]): string {
  const counts = new Map<string, number>()
  for (const currency of links.flatMap(({ revenue }) => Object.keys(revenue)))
    counts.set(currency, (counts.get(currency) ?? 0) + 1)
  const [[currency] = ['']] = [...counts].toSorted(([, one], [, other]) => other - one)
  return currency
}

/** The highest first; equal ones keep their order. Revenue is compared in the main currency. */
export function rankLinks(links: readonly LinkFigures[], key: RankingKey) {
  const currency = mainCurrencyOf(links)
  const figureOf = (link: LinkFigures) => (key === 'revenue' ? (link.revenue[currency] ?? 0) : link[key])
  return links
    .toSorted((one, other) => figureOf(other) - figureOf(one))
    .map((link, index) => ({ ...link, rank: index + 1 }))
}

/** A plain number for a spreadsheet, unless the list has several currencies. */
function revenueCell(revenue: Sales, hasSeveral: boolean): string {
  const sales = Object.entries(revenue).map(([currency, amount]) => [amount.toFixed(2), currency])
  return sales.map((sale) => (hasSeveral ? sale.join(' ') : sale[0])).join(' + ') || '0.00'
}

const holderCells = (link: ShareLink) => [link.holder_name, link.holder_email, link.track, link.holder_type]

export function leaderboardCsv(ranked: ReturnType<typeof rankLinks>): string {
  const hasSeveral = new Set(ranked.flatMap(({ revenue }) => Object.keys(revenue))).size > 1
  return toCsv([
    ['Rank', 'Name', 'Email', 'Track', 'Tier', 'Clicks', 'Registrations', 'Conversions', 'Revenue'],
    ...ranked.map((link) => [
      link.rank,
      ...holderCells(link),
      link.clicks,
      link.registrations,
      link.conversions,
      revenueCell(link.revenue, hasSeveral),
    ]),
  ])
}

export const attributionDataCsv = (links: readonly ShareLink[]): string =>
  toCsv([
    ['Link ID', 'Token', 'Name', 'Email', 'Track', 'Tier', 'Parent Token', 'Status', 'Expires'],
    ...links.map((link) => [
      link.link_id,
      link.token,
      ...holderCells(link),
      link.parent_token,
      link.status,
      link.expires_at,
    ]),
  ])
