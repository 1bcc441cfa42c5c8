/*
 * Draws the switch for the room's attendee muting rule and asks the room to change it. What the
 * switch shows comes from the room state, not from the press: a press sends the opposite of the
 * reported value, and the switch moves once the room reports the new one. A request that fails
 * leaves it where it was and shows a toast.
 */
import { useId } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Switch } from '@/components/ui/Switch'
import { useTranslation } from '@/lib/language/translate'
import { useReadPress } from '@/lib/time/useReadPress'
import { toast } from '@/lib/toasts/toast'
import { useMeetingState } from '@/realtime/room/useMeetingState'

/** The room's rule that mutes attendees now and on entry. */
export function MuteAttendeesToggle() {
  const t = useTranslation()
  const id = useId()
  // Until the host controls snapshot is there, isOn reads as false. The markup then shows "…"
  // instead of Off and disables the switch, so that a press can't be worked out from an unknown
  // value.
  const { isKnown, isConnected, isOn, version, send } = useMeetingState((room) => ({
    isKnown: room.hostControlsSnapshotReady,
    isConnected: room.isConnected,
    isOn: room.hostControlsSnapshotReady && room.hostControls.muteAttendees === true,
    version: room.hostControls.muteAttendeesVersion ?? 0,
    send: room.emitSetMuteAttendees,
  }))
  // Sends the version read together with isOn. If the room offers no send function, the outcome is
  // undefined, which counts as a failure like an outcome that isn't ok.
  const { run, isBusy } = useAction(async () => {
    const outcome = await send?.(!isOn, version)
    // The id replaces the room client's general notice with this one.
    if (!outcome?.ok)
      toast.error(t('Could not change Mute Attendees. Please try again.'), { id: 'stage-press' })
  })
  // The switch's own proposed value is ignored; run takes its target from isOn.
  const press = useReadPress(String(isOn), isBusy)
  const stateWord = isOn ? t('On') : t('Off')
  return (
    <div className="grid gap-2 p-2.5 text-xs text-muted-foreground">
      <div className="flex items-center gap-2">
        <label htmlFor={id} className="mr-auto text-sm font-medium text-foreground">
          {t('Mute attendees')}
        </label>
        <span aria-hidden>{isKnown ? stateWord : '…'}</span>
        <Switch
          id={id}
          aria-describedby={`${id}-help`}
          aria-busy={isBusy}
          checked={isOn}
          disabled={!isKnown || !isConnected || isBusy}
          onCheckedChange={() => press(run)}
        />
      </div>
      <p id={`${id}-help`}>
        {t('Mutes attendees now and on entry. Hosts, co-hosts, and presenters keep their mic settings.')}
      </p>
      <details>
        <summary className="focus-ring w-fit cursor-pointer rounded font-medium text-foreground">
          {t('Microphone rules')}
        </summary>
        <p className="mt-2">{t('Attendees can unmute only when a host asks them to.')}</p>
        <p className="mt-2">
          {t('Switching off leaves mics as they are. The room’s mute-on-entry setting still applies.')}
        </p>
      </details>
    </div>
  )
}
