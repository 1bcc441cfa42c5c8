import type { Translate } from '@/lib/language/translate'

/** A table of steps or options, with its labels and descriptions in the reader's language. */
export const translateLabels = <Row extends { label: string; description?: string }>(
  t: Translate,
  rows: readonly Row[],
): (Omit<Row, 'label' | 'description'> & { label: string; description?: string })[] =>
  rows.map((row) => ({ ...row, label: t(row.label), description: row.description && t(row.description) }))
