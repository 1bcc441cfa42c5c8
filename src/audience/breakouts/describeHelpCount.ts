import type { Translate } from '@/lib/language/translate'

/** How many calls for help are open, as the host's dialog and the countdown pill say it. */
export const describeHelpCount = (t: Translate, count: number): string =>
  count === 1 ? t('{count} help request', { count }) : t('{count} help requests', { count })
