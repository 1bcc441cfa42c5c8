/*
 * Fills the Attendees tab from the studio's shared people and waiting guests, and decides by role
 * what each person can do there. Those who can manage the room also get the host tools above the
 * list and the waiting guests; for others both slots receive false and render nothing. The row
 * handlers depend on chat rights and on control of one's own devices, which are worked out here
 * and passed down.
 */
import { Armchair, UserPlus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { chatBlockOf } from '@/audience/chat/store/chatRights'
import { GreenRoomModal } from '@/audience/green-room/GreenRoomModal'
import type { RowHandlers } from '@/audience/people/panel/ParticipantMenu'
import { PeoplePanel } from '@/audience/people/panel/PeoplePanel'
import { HostQuickActions } from '@/audience/people/quick-actions/HostQuickActions'
import { RolesAndCategoriesDialog } from '@/audience/people/roles/RolesAndCategoriesDialog'
import { WaitingGuestList } from '@/audience/people/waiting/WaitingGuestList'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { StudioOxaRow } from '../../assistant/StudioOxaRow'
import { isCameraOn, toggleStudioCamera } from '../../media/toggleCamera'
import { handleToggleMicPreference } from '../../media/toggleMicrophone'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { peopleOf, waitingGuestsOf } from './peopleOf'

function HostTools() {
  const t = useTranslation()
  const studio = useStudio()
  const { room, panels } = studio
  const people = peopleOf(studio)
  const { isWebinarLike } = useStudioRole()
  // One value serves both dialogs, so opening one closes the other. The invite, broadcast and
  // breakout dialogs are opened through the studio's panels instead and are not tracked here.
  const [dialog, setDialog] = useState<'roles' | 'greenRoom' | null>(null)
  const close = () => setDialog(null)
  return (
    <>
      <div className="flex gap-1.5 *:grow">
        <Button variant="outline" onClick={() => panels.openDialog('invite')}>
          <UserPlus aria-hidden />
          {t('Invite')}
        </Button>
        {isWebinarLike && (
          <Button variant="outline" onClick={() => setDialog('greenRoom')}>
            <Armchair aria-hidden />
            {t('Green Room')}
          </Button>
        )}
      </div>
      <HostQuickActions
        onMuteAll={() => void room.get().emitForceMuteAll()}
        onDisableAllCameras={() => void room.get().emitForceDisableAllCameras()}
        onEnableAllCameras={() => void room.get().emitForceEnableAllCameras()}
        onBroadcastMessage={() => panels.openDialog('broadcast')}
        onOpenBreakoutRooms={() => panels.openDialog('breakouts')}
        onManageRoles={() => setDialog('roles')}
      />
      <RolesAndCategoriesDialog isOpen={dialog === 'roles'} onClose={close} labels={people.labels} />
      <GreenRoomModal isOpen={dialog === 'greenRoom'} onClose={close} people={people} />
    </>
  )
}

/** The side panel's Attendees tab. */
export default function PeopleTab() {
  const studio = useStudio()
  const { role, canManage, canPublish, areControlsLocked } = useStudioRole()
  // The selector returns a boolean, not the reason for the block: null from chatBlockOf means that
  // nothing keeps this role from writing.
  const mayWrite = useLive(studio.room, ({ hostControls }) => chatBlockOf(role, hostControls) === null)
  const autoAdmitRegistered = useLive(studio.room, ({ hostControls }) => hostControls.autoAdmitRegistered)
  // Someone who can publish still loses the switches for their own microphone and camera while the
  // controls are locked.
  const hasDevices = canPublish && !areControlsLocked
  // A handler that does not apply is left out altogether, since spreading false adds no keys. With
  // mayWrite false and hasDevices true, the object holds just the two device switches. The memo
  // keeps the same object until a right or the studio changes.
  const handlers = useMemo(
    (): RowHandlers => ({
      ...(mayWrite && { onStartDm: studio.panels.startDirectMessage }),
      ...(hasDevices && {
        // The microphone takes the wanted state as an explicit command, so no comparison with the
        // current state is needed here.
        onSwitchSelfMic: (isOn) =>
          void handleToggleMicPreference(studio, isOn ? { unmute: true } : { mute: true }),
        // The camera can only be toggled, so the wanted state is compared first. If it is on and
        // on is asked for, the comparison is true and the toggle is skipped; without this check
        // the camera would go off.
        onSwitchSelfCamera: (isOn) => void (isCameraOn(studio) === isOn || toggleStudioCamera(studio)),
      }),
    }),
    [studio, mayWrite, hasDevices],
  )
  return (
    <PeoplePanel
      people={peopleOf(studio)}
      handlers={handlers}
      assistantRow={<StudioOxaRow />}
      head={canManage && <HostTools />}
      waitingGuests={
        canManage && (
          <WaitingGuestList
            guests={waitingGuestsOf(studio)}
            view={peopleOf(studio).view}
            autoAdmitRegistered={autoAdmitRegistered}
          />
        )
      }
    />
  )
}
