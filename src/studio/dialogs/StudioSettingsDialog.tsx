/*
 * Collects the state of the devices, the room, the media and this person's view, and passes it in
 * groups to the shared DeviceSettingsDialog. The values come from the studio's live stores, and
 * changes go back through callbacks to those stores or to functions such as toggleStudioCamera.
 * This component therefore keeps no state of its own.
 */
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { DeviceSettingsDialog } from '@/realtime/local-media/dialog/DeviceSettingsDialog'
import type { SettingsTab } from '@/realtime/local-media/dialog/dialogProps'
import { choppyAudioFixOf, fixChoppyAudio } from '../device-health/audioProcessing'
import { useDevices } from '../media/devices/devicesOf'
import { toggleStudioCamera } from '../media/toggleCamera'
import type { DialogProps } from '../places/Place'
import { changeHostControls } from '../session/admission/admission'
import { ownViewOf } from '../stage/shownLayout'
import { useStudio, useStudioRole } from '../state/useStudio'

/** The settings dialog with the session's tracks, this person's view, and for managers the room's switches. */
export default function StudioSettingsDialog(dialog: DialogProps & { initialTab?: SettingsTab }) {
  const t = useTranslation()
  const studio = useStudio()
  // Each flag opens something different: canPublish the camera switch, canManage the whole host
  // section and hasStanding the upload of backgrounds. areControlsLocked only gives the microphone
  // a reason to show.
  const { canManage, canPublish, areControlsLocked, hasStanding } = useStudioRole()
  const { picker, background } = useDevices()
  const view = ownViewOf(studio)
  const { hideSelfView, hideNoVideoParticipants } = useLive(view)
  const controls = useLive(studio.room, ({ hostControls }) => hostControls)
  // Goes to the host section next to the controls, so that it can tell whether the room's own
  // settings have arrived.
  const areControlsLoaded = useLive(studio.room, (room) => room.hostControlsSnapshotReady)
  const { localUser, isCameraOn, isMuted, backgroundStatus, rtcClient, networkQualities, connectionState } =
    useLive(studio.media)
  // These need no subscription of their own: the useLive above takes the whole media store, so a
  // change there renders the component again and get() reads the new values.
  const { nativeAudioRoute, setNativeVoiceRoute, getNativeMicLevel } = studio.media.get()
  const isFixingChoppyAudio = useLive(choppyAudioFixOf(studio))
  // Has to stay below the hooks, since React needs the same hooks in the same order on every
  // render, also on those without devices.
  if (!picker || !background) return null
  return (
    <DeviceSettingsDialog
      {...dialog}
      picker={picker}
      camera={{
        track: localUser?.videoTrack,
        isOn: isCameraOn,
        isNative: rtcClient?.isNativeEngineClient,
        onToggle: canPublish ? () => void toggleStudioCamera(studio) : undefined,
        background,
        backgroundStatus,
        canUploadBackground: hasStanding,
      }}
      microphone={{
        track: localUser?.audioTrack,
        isLive: !isMuted,
        lockedReason: areControlsLocked ? t('Host locked your controls') : null,
        nativeRoute: nativeAudioRoute,
        onNativeRouteChange: setNativeVoiceRoute,
        getNativeLevel: getNativeMicLevel ?? undefined,
        isFixingChoppyAudio,
        onFixChoppyAudio: () => void fixChoppyAudio(studio),
      }}
      view={{
        hideSelfView,
        hideNoVideoParticipants,
        // Flips the value of the current render, so false is stored as true, and the live view
        // brings the new value back into the dialog.
        onToggleHideSelfView: () => view.patch({ hideSelfView: !hideSelfView }),
        onToggleHideNoVideoParticipants: () =>
          view.patch({ hideNoVideoParticipants: !hideNoVideoParticipants }),
      }}
      connection={{
        client: rtcClient,
        networkQuality: Object.fromEntries(networkQualities),
        state: connectionState,
      }}
      host={
        canManage
          ? {
              controls,
              areControlsLoaded,
              // Exists only for managers; for everybody else host is undefined and there is no way
              // to change the controls from here.
              onChange: (changes) => changeHostControls(studio, changes),
            }
          : undefined
      }
    />
  )
}
