/*
 * Offers a page reload or a new request, depending on how the waiting ended, or nothing.
 */
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import type { WaitingRoomGuestValue } from '../guest/useWaitingRoomGuest'

/** What somebody can do whose waiting is over. */
export function RetryButton({ guest }: { guest: WaitingRoomGuestValue }) {
  const t = useTranslation()
  const { status, canRequestAgain, requestAgain, retryCoolingDown } = guest
  // Checked first, so a rate-limited guest gets the reload whatever `canRequestAgain` says.
  if (status === 'rate_limited') {
    return <Button onClick={() => window.location.reload()}>{t('Reload')}</Button>
  }
  // A cooldown only disables the button; it vanishes when asking again is not allowed.
  if (!canRequestAgain) return null
  return (
    <Button disabled={retryCoolingDown} onClick={requestAgain}>
      {t('Ask to join again')}
    </Button>
  )
}
