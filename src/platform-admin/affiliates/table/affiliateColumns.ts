import type { AffiliateRecord } from '@protocol/partners/affiliateAdmin'
import {
  AFFILIATE_TYPES,
  belongsToOrvane,
  getAffiliateCommissionRate,
  percentOf,
} from '@protocol/partners/referrals'
import type { SortDirection } from '@/components/tables/DataTable'
import { text } from '@/lib/language/translate'

/** The types with their labels, to be translated. */
export const AFFILIATE_TYPE_OPTIONS = new Map<string, string>([
  [AFFILIATE_TYPES.GENEALOGY_MEMBER, 'Orvane'],
  [AFFILIATE_TYPES.ORGANIC_AFFILIATE, text('Regular')],
])

/** A key as words: "impact_tramwick" reads "impact tramwick". */
export const inWords = (key: string): string => key.replaceAll('_', ' ')

export const affiliateDisplayName = ({ userId }: AffiliateRecord): string =>
  userId?.name || userId?.email || 'Unknown'
/** The name of a type's key. */
export const typeLabel = (type = ''): string =>
  AFFILIATE_TYPE_OPTIONS.get(type) ?? (inWords(type) || 'Unknown')
export const typeLabelOf = ({ affiliateType }: AffiliateRecord): string => typeLabel(affiliateType)
export const levelOf = ({ participationLevel }: AffiliateRecord): string =>
  inWords(participationLevel || 'N/A')

/** The share of each payment that an affiliate gets. Orvane pays its own members. */
export const commissionOf = (row: AffiliateRecord): string =>
  belongsToOrvane(row) ? 'Tramwick Pay' : `${percentOf(getAffiliateCommissionRate(row))}%`

/** The columns in their order, each with the value that it sorts by. */
export const AFFILIATE_TABLE_COLUMNS = [
  { key: 'name', label: text('Name'), sortValue: affiliateDisplayName },
  { key: 'email', label: text('Email'), sortValue: (row) => row.userId?.email ?? '' },
  { key: 'type', label: text('Type'), sortValue: typeLabelOf },
  { key: 'level', label: text('Level'), sortValue: levelOf },
  { key: 'slug', label: text('Share Slug'), sortValue: (row) => row.shareSlug ?? '' },
  { key: 'balance', label: text('Balance'), sortValue: (row) => row.pendingBalanceCents ?? 0 },
  { key: 'conversions', label: text('Conversions'), sortValue: (row) => row.conversionCount ?? 0 },
  { key: 'status', label: text('Status'), sortValue: (row) => Number(row.isActive === true) },
  {
    key: 'commission',
    label: text('Studio commission'),
    sortValue: (row) => (belongsToOrvane(row) ? 0 : getAffiliateCommissionRate(row)),
  },
  { key: 'createdAt', label: text('Joined'), sortValue: (row) => Date.parse(row.createdAt ?? '') || 0 },
] as const satisfies readonly {
  key: string
  label: string
  sortValue: (row: AffiliateRecord) => string | number
}[]

export type AffiliateColumnKey = (typeof AFFILIATE_TABLE_COLUMNS)[number]['key']

function affiliateSortValue(row: AffiliateRecord, key: string): string | number {
  const value = AFFILIATE_TABLE_COLUMNS.find((column) => column.key === key)?.sortValue(row) ?? ''
  return typeof value === 'string' ? value.toLowerCase() : value
}

/** The rows of one page in the order of a column. */
export function sortAffiliates(rows: readonly AffiliateRecord[], key: string, direction: SortDirection) {
  return rows.toSorted((one, other) => {
    const [a, b] = [affiliateSortValue(one, key), affiliateSortValue(other, key)]
    const order = typeof a === 'number' ? a - Number(b) : a.localeCompare(String(b))
    return direction === 'asc' ? order : -order
  })
}
