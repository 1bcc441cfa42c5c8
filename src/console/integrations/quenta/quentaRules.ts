import { QUENTA_PENDING_STATES, QUENTA_TOKEN_PREFIX, type QuentaDelivery } from '@protocol/connections'
import { translate } from '@/lib/language/translate'
import { formatDayTime } from '@/lib/time/formats'
import { toast } from '@/lib/toasts/toast'
import type { QuentaAttempt } from '../connectionApis'

/** What is wrong with a token, in words; empty when it can be tried. */
export function validateQuentaToken(typed: string): string {
  const token = typed.trim()
  if (!token) return translate('A Quenta API token is required.')
  if (!token.startsWith(QUENTA_TOKEN_PREFIX)) {
    const prefix = QUENTA_TOKEN_PREFIX
    return translate(
      'The token must start with “{prefix}”. Copy it again from the API keys page of Quenta’s settings.',
      { prefix },
    )
  }
  return /\s/.test(token)
    ? translate('The token contains whitespace. Re-copy it without any spaces or line breaks.')
    : ''
}

export function announceQuentaDeliveryResult({ delivery, message }: QuentaAttempt, fallback: string) {
  const words = translate(message || fallback)
  if (delivery?.state === 'delivered') toast.success(words)
  else if (delivery?.state === 'failed') toast.error(words)
  else toast.info(words)
}

export const formatIntegrationTime = (instant: string): string => formatDayTime(instant)

const isInProgress = ({ state }: Pick<QuentaDelivery, 'state'>) => QUENTA_PENDING_STATES.includes(state)

/** The list is read more often while something is still on its way. */
export const refreshWaitOf = (deliveries: readonly Pick<QuentaDelivery, 'state'>[] = []): number =>
  deliveries.some(isInProgress) ? 15_000 : 60_000

/** The sign before a step; none where nobody knows what became of it. */
export function stepMarkOf(delivery: Pick<QuentaDelivery, 'state'>, isDone: boolean): string {
  if (isDone) return '✓'
  if (delivery.state === 'unverified') return ''
  return isInProgress(delivery) ? '○' : '✕'
}
