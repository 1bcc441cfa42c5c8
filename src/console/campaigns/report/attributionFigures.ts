import { toCsv } from '@/lib/csv/toCsv'
import type { ShareLink } from '../share-links/shareLinks'

export interface LinkClick {
  link_id?: string
}

/** One credited registration or purchase. */
export interface Attribution extends LinkClick {
  conversion_type: 'registration' | 'purchase'
  track?: string
  sale_amount?: number
}

export const RANKING_KEYS = ['revenue', 'conversions', 'registrations', 'clicks'] as const
export type RankingKey = (typeof RANKING_KEYS)[number]

/** A link with what it brought. */
export type LinkFigures = ShareLink & Record<RankingKey, number>

/** What some clicks and credits add up to. */
export const addUp = (
  clicks: readonly LinkClick[],
  credits: readonly Attribution[],
): Record<RankingKey, number> => ({
  clicks: clicks.length,
  registrations: credits.filter(({ conversion_type }) => conversion_type === 'registration').length,
  conversions: credits.filter(({ conversion_type }) => conversion_type === 'purchase').length,
  revenue: credits.reduce((sum, { sale_amount }) => sum + (sale_amount ?? 0), 0),
})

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

/** The figures of each link, in the order of the links. */
export function figuresOfLinks(
  links: readonly ShareLink[],
  clicks: readonly LinkClick[],
  credits: readonly Attribution[],
): LinkFigures[] {
  const [clicksOf, creditsOf] = [groupByLink(clicks), groupByLink(credits)]
  return links.map((link) => ({ ...link, ...addUp(clicksOf(link), creditsOf(link)) }))
}

/** The highest first; equal ones keep their order. */
export const rankLinks = (links: readonly LinkFigures[], key: RankingKey) =>
  links.toSorted((one, other) => other[key] - one[key]).map((link, index) => ({ ...link, rank: index + 1 }))

const holderCells = (link: ShareLink) => [link.holder_name, link.holder_email, link.track, link.holder_type]

export const leaderboardCsv = (ranked: ReturnType<typeof rankLinks>): string =>
  toCsv([
    ['Rank', 'Name', 'Email', 'Track', 'Tier', 'Clicks', 'Registrations', 'Conversions', 'Revenue'],
    ...ranked.map((link) => [
      link.rank,
      ...holderCells(link),
      link.clicks,
      link.registrations,
      link.conversions,
      link.revenue.toFixed(2),
    ]),
  ])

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
