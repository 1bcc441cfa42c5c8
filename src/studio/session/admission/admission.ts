import type { HostControlChanges } from '@protocol/room/records'
import { isWaitingGuestPending } from '@/entry/waiting-room/host/waitingList'
import { translate } from '@/lib/language/translate'
import { createLiveRecord } from '@/lib/live/Live'
import { toast } from '@/lib/toasts/toast'
import type { Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'

type Switch = 'waitingRoomEnabled' | 'meetingLocked'

/** Whether each of the two switches is being saved. */
export const savingSwitchesOf = studioPart(() =>
  createLiveRecord({ waitingRoomEnabled: false, meetingLocked: false }),
)

/** Changes the room's host controls. The press itself tells the host when the room did not take it. */
export async function changeHostControls({ room }: Studio, changes: HostControlChanges): Promise<boolean> {
  const { ok } = await room.get().emitHostControlsUpdate(changes)
  return ok === true
}

async function setSwitch(
  studio: Studio,
  name: Switch,
  isOn: boolean,
): Promise<{ ok: boolean; reason?: string }> {
  const saving = savingSwitchesOf(studio)
  if (saving.get()[name]) return { ok: false, reason: 'busy' }
  if (!studio.room.get().hostControlsSnapshotReady) {
    toast(translate('Room controls are reconnecting. Try again in a moment.'))
    return { ok: false, reason: 'loading' }
  }
  saving.patch({ [name]: true })
  const ok = await changeHostControls(studio, { [name]: isOn }).finally(() => saving.patch({ [name]: false }))
  return ok ? { ok } : { ok, reason: 'not_saved' }
}

/** Switches the waiting room. When it is not saved, `reason` is "busy", "loading" or "not_saved". */
export const setWaitingRoom = (studio: Studio, isOn: boolean) => setSwitch(studio, 'waitingRoomEnabled', isOn)

/** Locks the room for newcomers, or opens it; returns as `setWaitingRoom` does. */
export const setMeetingLocked = (studio: Studio, isLocked: boolean) =>
  setSwitch(studio, 'meetingLocked', isLocked)

/**
 * The lobby button. Switching the waiting room off lets in everybody who waits, so the host must
 * confirm that.
 */
export function toggleWaitingRoom(studio: Studio): void {
  const isOn = studio.room.get().hostControls.waitingRoomEnabled
  const hasGuests = studio.waitingRoom.store.get().waitingParticipants.some(isWaitingGuestPending)
  if (isOn && hasGuests) studio.panels.openDialog('waitingRoomOff')
  else void setWaitingRoom(studio, !isOn)
}
