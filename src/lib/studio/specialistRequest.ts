import { text } from '@/lib/language/text'

/** The statuses of a clinic's request for a specialist while nobody has come yet. */
export const SPECIALIST_WAITING_STATUSES: readonly string[] = ['pending', 'waiting']

/** The statuses in which the request is not over. */
export const SPECIALIST_ACTIVE_STATUSES: readonly string[] = [
  ...SPECIALIST_WAITING_STATUSES,
  'hosting',
  'reconnecting',
  'patient_choice',
  'patient_retry',
  'patient_ending',
]

export const SPECIALIST_REOPENED_NOTICE = text(
  'Your specialist dropped off, so the request is open again for another one.',
)

type Observed = { id: string; count: number } | null

/**
 * Notices when a request is opened again. The caller shows one notice for each `alertKey`. A
 * request that is seen for the first time gets none.
 */
export function observeSpecialistReopen(
  observed: Observed,
  handoff: { handoffId?: string; reopenCount?: number } | null,
  enabled: boolean,
): { observed: Observed; alertKey: string | null } {
  if (!enabled) return { observed, alertKey: null }
  const { handoffId: id, reopenCount: count = 0 } = handoff ?? {}
  if (!id) return { observed: null, alertKey: null }
  if (observed?.id !== id) return { observed: { id, count }, alertKey: null }
  return count > observed.count
    ? { observed: { id, count }, alertKey: `${id}:${count}` }
    : { observed, alertKey: null }
}
