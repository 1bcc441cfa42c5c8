/*
 * Warns the host while attendees are muted and offers to lift that rule. It follows the room's
 * live host controls, so it vanishes once they no longer report the mute.
 */
import { useAction } from '@/components/actions/useAction'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { Breakouts } from '../Breakouts'

/** The rule that mutes attendees also holds in breakout rooms, where nobody could talk then. */
export function MutedNotice({ room }: Pick<Breakouts, 'room'>) {
  const t = useTranslation()
  // Until the snapshot is ready the flag isn't relied on, so no warning shows. A missing version
  // counts as 0.
  const { isOn, version } = useLive(room, ({ hostControls, hostControlsSnapshotReady }) => ({
    isOn: hostControlsSnapshotReady && hostControls.muteAttendees === true,
    version: hostControls.muteAttendeesVersion ?? 0,
  }))
  // Sends the version on screen along with the change. The emitter is optional, and without one
  // the click does nothing.
  const { run, isBusy } = useAction(async () => room.get().emitSetMuteAttendees?.(false, version))
  if (!isOn) return null
  const allow = (
    <Button variant="outline" size="sm" aria-busy={isBusy} disabled={isBusy} onClick={() => void run()}>
      {t('Let them speak')}
    </Button>
  )
  return (
    <Alert severity="warning" role="status" action={allow}>
      {t('Attendees are muted, so they can’t talk to each other in their breakout rooms either.')}
    </Alert>
  )
}
