import { queryOf } from '@/lib/api/answers'

export type HandoffFilters = Readonly<Record<string, string | number | boolean | null | undefined>>

/** Where the hand-off history lies below the API of a clinic and that of an agency. Empty filters are left out. */
export const handoffHistoryPath = (filters: HandoffFilters): string =>
  `/handoff-history${queryOf(Object.fromEntries(Object.entries(filters).filter(([, value]) => Boolean(value))))}`
