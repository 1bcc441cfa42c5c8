import { getIntlLocale } from './activeLocale'

/** A figure with one decimal, as the interface's language writes it: "4.2", in Portuguese "4,2". */
export const oneDecimal = (value: number): string =>
  value.toLocaleString(getIntlLocale('en-US'), {
    minimumFractionDigits: 1,
    maximumFractionDigits: 1,
    useGrouping: false,
  })
