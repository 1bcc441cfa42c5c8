/*
 * Shows the last stop before a live room and picks one of two forms of it. A participant gets a
 * camera and microphone preview with a background, and on joining the devices are released and
 * their choices passed on; a viewer gets the name form and a speaker test. Both use the same join
 * form and differ in the handOver function they give it, which supplies the device choices. The
 * preview object holds the device state, and the components here read it through useLive.
 */
import { Suspense, useEffect, useEffectEvent, useState } from 'react'
import { BackgroundProblem } from '@/components/backgrounds/BackgroundProblem'
import { toAccountBackground } from '@/components/backgrounds/backgroundRecords'
import { rememberBackgroundHandoff, type RoomBackground } from '@/components/backgrounds/useRoomBackground'
import { Alert } from '@/components/ui/Alert'
import { wait } from '@/lib/async/wait'
import { translate, useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useRoomDoor } from '@/lib/live/roomDoor'
import { useLive } from '@/lib/live/useLive'
import { getStoredUser } from '@/lib/session/tokenStore'
import type { User } from '@/lib/session/user'
import { toast } from '@/lib/toasts/toast'
import { chosenSpeaker } from '@/realtime/local-media/devices/memory/speaker'
import {
  saveAccountStudioSettings,
  useAccountStudioSettings,
} from '@/realtime/local-media/devices/memory/useAccountStudioSettings'
import { touchUpStrength, useCameraTouchUp } from '@/realtime/local-media/effects/touchUp'
import { useBackgroundPreview } from '@/realtime/local-media/effects/useBackgroundPreview'
import { useCameraBackground } from '@/realtime/local-media/effects/useCameraBackground'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import type { PreJoinScreenProps } from './prejoinChoice'
import { PrejoinPreview } from './preview/PrejoinPreview'
import { isDeviceOn } from './preview/previewState'
import { DeviceTroubles } from './screen/DeviceTroubles'
import { JoinForm } from './screen/JoinForm'
import { PrejoinFrame } from './screen/PrejoinFrame'
import { PrejoinHeading } from './screen/PrejoinHeading'
import { PreviewTile } from './screen/PreviewTile'
import { SpeakerTestButton } from './screen/SpeakerTestButton'
import { useJoinForm, type DeviceChoice } from './useJoinForm'

// Lists and popovers weigh as much as the rest of the screen; they load while the camera starts.
const DeviceRow = lazyPage(() => import('./screen/DeviceRow'))
const BackgroundButton = lazyPage(() => import('./screen/BackgroundButton'))

/** Some systems need a moment to free the microphone before the session can open it. */
const HAND_OVER_PAUSE_MS = 500

/** Opens the preview. Until the person moves a switch, it follows the settings and the room. */
function usePreview(user: User | null, initialMicOn: boolean): PrejoinPreview {
  // The microphone starts on only if both sides agree: a room that allows it (initialMicOn true)
  // still gives false when the person's own settings have muteOnJoin. The camera depends on the
  // settings alone.
  const wanted = useLive(studioSettings, ({ cameraOffOnJoin, muteOnJoin }) => ({
    camera: !cameraOffOnJoin,
    microphone: initialMicOn && !muteOnJoin,
  }))
  // The initialiser runs once, so one preview lives as long as the component. Creating it during
  // each render would lose the open devices; later changes of the defaults reach it through the
  // effect below.
  const [preview] = useState(() => new PrejoinPreview(wanted))
  useEffect(() => {
    preview.setDefault('camera', wanted.camera)
    preview.setDefault('microphone', wanted.microphone)
  }, [preview, wanted])
  // The camera opens before the profile has loaded: the stored user names the same devices.
  const open = useEffectEvent(() => preview.open(user ?? getStoredUser()))
  // The effect event reads the user of the latest render without being a dependency, so a profile
  // that arrives later does not open the devices again. The result of open is passed on to React,
  // which runs a returned function as the effect's clean-up; braces around the call would drop it.
  useEffect(() => open(), [])
  return preview
}

/**
 * Passes the background on for the session in any case, but writes it to the account only for a
 * signed-in user whose browser supports it and who chose it explicitly. A background that merely
 * came from a default is thus not saved as a personal choice.
 */
function keepBackground(background: RoomBackground, user: User | null) {
  rememberBackgroundHandoff(background)
  if (!user || !background.supported || !background.explicit) return
  // Nobody waits for this save: joining goes on meanwhile, and a failure ends in a notice instead
  // of an unhandled rejection.
  saveAccountStudioSettings(user, toAccountBackground(background.choice)).catch(() =>
    toast(translate('Background saved on this device'), {
      description: translate('Your account could not be updated. Try again when connected.'),
    }),
  )
}

function ParticipantPrejoin(screen: PreJoinScreenProps) {
  const t = useTranslation()
  const form = useJoinForm(screen)
  const { user, isJoining, selectedRoom } = form
  useAccountStudioSettings(user)
  // Without a word from the caller the microphone may start on, subject to the person's own
  // settings.
  const preview = usePreview(user, screen.initialMicOn ?? true)
  // A room picked in the form outranks the one the screen was opened with, so its settings decide
  // about the background.
  const roomSettings = selectedRoom ?? screen.room
  const background = useCameraBackground({ roomId: form.channelName, roomSettings, currentUser: user })
  // Selecting just the track spares this component a render when other parts of the preview's
  // state change.
  const capture = useLive(preview.state, ({ camera }) => camera.track)
  const strength = touchUpStrength(useCameraTouchUp())
  // The effects stop as soon as joining begins, since the camera behind the picture is about to be
  // handed over.
  const picture = useBackgroundPreview(capture, background, { enabled: !isJoining, strength })

  // Runs when the form joins, and its promise holds the join back until the devices have been
  // released. The pause has to follow preview.handOver, because it gives the system time after the
  // release. micTouched tells the receiver whether the microphone's state is the person's own
  // decision or just the default.
  const handOver = async (): Promise<DeviceChoice> => {
    // The state is read before the hand-over, so that the answers describe the switches as the
    // person left them and not what releasing the devices makes of them.
    const { camera, microphone } = preview.state.get()
    const devices = preview.handOver(user)
    keepBackground(background, user)
    await wait(HAND_OVER_PAUSE_MS)
    return {
      devices,
      isCameraOn: isDeviceOn(camera),
      isMicOn: isDeviceOn(microphone),
      micTouched: microphone.isTouched,
    }
  }
  // The picture and the device row have named grid areas, so their place does not depend on the
  // order here. The row's fallback fills its area while the chunk loads, which keeps the layout
  // from jumping; the background button lies within the picture's tile and needs none. A
  // background notice waits for a camera track, as it would mean little without a picture.
  return (
    <div className="prejoin-layout w-full max-w-reading animate-rise lg:max-w-page">
      <PrejoinHeading {...screen} title={selectedRoom?.name ?? (screen.roomDisplayName || screen.roomName)}>
        {t('Check how you look and sound, then come on in.')}
      </PrejoinHeading>
      <div className="[grid-area:picture]">
        <PreviewTile preview={preview} picture={picture} name={form.name} isLocked={isJoining}>
          <Suspense>
            <BackgroundButton
              background={background}
              canUpload={selectedRoom !== null || screen.canUploadBackground}
              pending={picture.pending}
              error={picture.warning}
              disabled={isJoining}
            />
          </Suspense>
        </PreviewTile>
      </div>
      <JoinForm screen={screen} form={form} handOver={handOver}>
        {screen.doctorWithPatient && (
          <Alert severity="warning">
            {t('{name} is with a patient in this room. If you join, you come into their visit.', {
              name: screen.doctorWithPatient,
            })}
          </Alert>
        )}
        <DeviceTroubles preview={preview} />
        {picture.warning && <BackgroundProblem message={picture.warning} retry={background.retry} />}
        {capture && background.notice && <BackgroundProblem message={background.notice} />}
      </JoinForm>
      <Suspense fallback={<div className="h-9 [grid-area:devices]" />}>
        <DeviceRow preview={preview} disabled={isJoining} />
      </Suspense>
    </div>
  )
}

/**
 * Gives a viewer's join the same shape as a participant's, so the form needs no special case. The
 * speaker is still filled in, because viewers listen, and there is no pause, because no device was
 * opened.
 */
const handOverNothing = async (): Promise<DeviceChoice> => ({
  devices: { camera: '', cameraLabel: '', microphone: '', speaker: chosenSpeaker.get() },
  isCameraOn: false,
  isMicOn: false,
  micTouched: false,
})

/**
 * No preview is created on this path, so the screen itself opens neither camera nor microphone for
 * somebody who only watches.
 */
function ViewerPrejoin(screen: PreJoinScreenProps) {
  const t = useTranslation()
  const form = useJoinForm(screen)
  return (
    <div className="my-auto flex w-full max-w-md animate-rise flex-col gap-6 rounded-2xl border bg-card/70 p-6 shadow-float *:self-stretch sm:p-8">
      <PrejoinHeading {...screen} title={screen.roomDisplayName || screen.roomName}>
        {t('You are here to watch: your camera and microphone stay off.')}
      </PrejoinHeading>
      <JoinForm screen={screen} form={form} handOver={handOverNothing}>
        <SpeakerTestButton />
      </JoinForm>
    </div>
  )
}

/** What everybody passes before a live room: their name and, unless they only watch, a check of their devices. */
export function PreJoinScreen(props: PreJoinScreenProps) {
  // The two forms are separate components because they call different hooks, which React does not
  // allow to vary within one. If isViewerOnly changes while the screen is open, one is unmounted
  // and the other starts with fresh state.
  const { sessionType, ownerBrand, isClinicVisit, isViewerOnly } = props
  // Called above the branch, so that it applies to viewers and participants alike and survives a
  // switch between them.
  useRoomDoor('choices')
  return (
    <PrejoinFrame
      sessionType={sessionType}
      ownerBrand={ownerBrand}
      isClinicVisit={isClinicVisit}
      watches={isViewerOnly}
    >
      {isViewerOnly ? <ViewerPrejoin {...props} /> : <ParticipantPrejoin {...props} />}
    </PrejoinFrame>
  )
}
