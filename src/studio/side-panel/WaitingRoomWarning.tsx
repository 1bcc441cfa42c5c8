/*
 * Shows a reconnect button while the waiting room's store reports a rate limit, and nothing
 * otherwise. The rail gets a small button, other places a banner, and both call the same
 * `reconnectWaitingRoom`. The store alone drives what is seen: the button is disabled during an
 * attempt, and the warning goes once `rateLimited` is cleared.
 */
import { Unplug } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { PlainButton } from '@/components/ui/PlainButton'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useStudio } from '../state/useStudio'

/** Says that the server has cut the host's link to the waiting room. Only a press brings it back. */
export function WaitingRoomWarning({ isInRail = false }: { isInRail?: boolean }) {
  const t = useTranslation()
  const { store, reconnectWaitingRoom } = useStudio().waitingRoom
  // A failed attempt leaves its error in the store. It replaces the standard sentence: in the rail
  // that is the button's title, in the banner the text itself.
  const { rateLimited, rateLimitRecovering: isBusy, rateLimitRecoveryError: error } = useLive(store)
  if (!rateLimited) return null
  if (isInRail)
    return (
      <PlainButton
        type="button"
        disabled={isBusy}
        title={error ? t(error) : t('Waiting room disconnected (rate limited). Click to reconnect.')}
        className="focus-ring flex w-13 flex-col items-center gap-1 rounded-lg bg-warning/15 py-1.5 text-[9px] leading-3 font-medium text-warning"
        onClick={reconnectWaitingRoom}
      >
        <Unplug aria-hidden className="size-4" />
        {isBusy ? t('Retrying') : t('Reconnect')}
      </PlainButton>
    )
  return (
    <div
      role="alert"
      className="flex items-center justify-between gap-3 border-b bg-warning/10 px-4 py-2 text-xs text-warning"
    >
      {error ? t(error) : t('Waiting room disconnected (rate limited).')}
      <Button size="sm" variant="outline" disabled={isBusy} onClick={reconnectWaitingRoom}>
        {isBusy ? t('Reconnecting…') : t('Reconnect')}
      </Button>
    </div>
  )
}
