/*
 * Draws the two switches for who may come in: the waiting room and the lock. Both read their state
 * live from the room, take words and hints from shared label helpers, and send presses through
 * `useReadPress` to the admission functions. While a switch is being saved its button shows as
 * busy; the state drawn is still the room's, not a guess at the outcome.
 */
import { DoorClosed, DoorOpen, Lock, LockOpen } from 'lucide-react'
import { isWaitingGuestPending } from '@/entry/waiting-room/host/waitingList'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import * as labels from '@/lib/studio/sessionLabels'
import { useHasLasted } from '@/lib/time/useHasLasted'
import { useReadPress } from '@/lib/time/useReadPress'
import { StudioControl } from '../../controls/StudioControl'
import { savingSwitchesOf, setMeetingLocked, toggleWaitingRoom } from '../../session/admission/admission'
import { useStudio } from '../../state/useStudio'
import { waitingRoomToggleLabel } from '../topBarWords'

/**
 * How long the waiting room button stays disabled while the room's host controls are still
 * unknown.
 */
const UNKNOWN_STATE_GRACE_MS = 10_000

/** Switches the waiting room, and shows how many wait in it. */
export function LobbyControl() {
  const t = useTranslation()
  const studio = useStudio()
  const isKnown = useLive(studio.room, ({ hostControlsSnapshotReady }) => hostControlsSnapshotReady)
  // Known controls enable the button at once, say after 2 seconds; if they stay unknown, it is
  // enabled after 10. The hook must stand left of `||`, since on the right it would be skipped
  // once the state is known, and React needs the same hooks on each render.
  const isReady = useHasLasted(!isKnown, UNKNOWN_STATE_GRACE_MS) || isKnown
  // The members carry the names that the label helpers read. Just guests who are still pending are
  // counted.
  const lobby = {
    waitingRoomEnabled: useLive(studio.room, ({ hostControls }) => hostControls.waitingRoomEnabled),
    waitingRoomPendingCount: useLive(
      studio.waitingRoom.store,
      (state) => state.waitingParticipants.filter(isWaitingGuestPending).length,
    ),
  }
  const isSaving = useLive(savingSwitchesOf(studio)).waitingRoomEnabled
  const press = useReadPress(lobby.waitingRoomEnabled ? 'open' : 'close', isSaving || !isReady)
  return (
    <StudioControl
      icon={lobby.waitingRoomEnabled ? DoorClosed : DoorOpen}
      caption={t(labels.lobbyButtonLabel(lobby))}
      label={waitingRoomToggleLabel(lobby, t)}
      tooltip={t(labels.lobbyButtonTooltip(lobby))}
      tone={lobby.waitingRoomEnabled ? 'on' : 'plain'}
      count={labels.showLobbyPendingBadge(lobby) ? lobby.waitingRoomPendingCount : 0}
      disabled={!isReady}
      isBusy={isSaving}
      onClick={() => press(() => toggleWaitingRoom(studio))}
    />
  )
}

/** Locks the room for newcomers. */
export function LockControl() {
  const t = useTranslation()
  const studio = useStudio()
  const lock = useLive(studio.room, ({ hostControls: { meetingLocked } }) => ({ meetingLocked }))
  const isSaving = useLive(savingSwitchesOf(studio)).meetingLocked
  // The word follows what the press would do: 'open' for a locked room, because the click then
  // unlocks it. Unlike the waiting room button, this one doesn't wait for
  // `hostControlsSnapshotReady`.
  const press = useReadPress(lock.meetingLocked ? 'open' : 'close', isSaving)
  return (
    <StudioControl
      icon={lock.meetingLocked ? Lock : LockOpen}
      caption={t(labels.meetingLockLabel(lock))}
      label={t(labels.meetingLockHint(lock))}
      tooltip={t(labels.meetingLockTooltip(lock))}
      tone={lock.meetingLocked ? 'warning' : 'plain'}
      isBusy={isSaving}
      onClick={() => press(() => setMeetingLocked(studio, !lock.meetingLocked))}
    />
  )
}
