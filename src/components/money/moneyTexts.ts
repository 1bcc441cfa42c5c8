import { formatInEnglish } from '@/lib/minorUnits'

/** "$1,234.56", in every interface language. */
export const formatCentsAsUsd = (cents?: number | null): string => formatInEnglish(cents ?? 0, 'USD')

/** "1,234.50", in every interface language. */
export const formatRewardAmount = (units?: number | null): string =>
  (units ?? 0).toLocaleString('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 })
