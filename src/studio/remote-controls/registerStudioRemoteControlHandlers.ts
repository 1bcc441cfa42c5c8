/*
 * Builds the callbacks through which the room applies hosts' orders to this person's devices, and
 * registers them as one object. Orders to switch off act on the media session at once and withdraw
 * the host's grant. Requests to switch on leave the press to the person, except when an own unmute
 * is restored or a manager's camera comes back. The microphone and camera builders each keep a
 * flag in their closure; callbacks set it and a watcher on the media state resets it, so that the
 * code knows whether the person has acted since the order.
 */
import { idText } from '@protocol/fields'
import { NO_REASON } from '@/audience/people/actions/participantActions'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { showToast, type ToastHandle, toast } from '@/lib/toasts/toast'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import type { RoomNoticeHandlers } from '@/realtime/room/client/actions/RoomActions'
import { announcementsOf } from '../announcements/Announcements'
import { deviceWishesOf } from '../media/deviceWishes'
import { hostGrantsOf, isCameraKeptOff, isKeptMuted } from '../media/hostGrants'
import { toggleStudioCamera } from '../media/toggleCamera'
import { isMicrophoneOff } from '../media/toggleMicrophone'
import type { Studio } from '../state/Studio'
import { watch } from '../state/watch'

type Handlers = Partial<RoomNoticeHandlers>

/**
 * The ids are `unknown`, so they have to go through `idText` before they are compared.
 */
interface Addressed {
  targetParticipantId?: unknown
  targetAgoraUid?: unknown
}

const USE_MICROPHONE_BUTTON = text('Use the microphone button when you are ready.')
const USE_CAMERA_BUTTON = text('Use the camera button when you are ready.')

function isRemoteControlForMe({ entry, media }: Studio, notice: Addressed): boolean {
  const { participantId, mediaUid } = entry.get()
  // The uid of the running media session counts first; the one from the entry serves until there
  // is a local user.
  const uid = String(media.get().localUser?.uid ?? mediaUid)
  // One matching id is enough: a notice for participant 'me' with an empty `targetAgoraUid` still
  // arrives.
  return idText(notice.targetParticipantId) === participantId || idText(notice.targetAgoraUid) === uid
}

const tell = (title: string, description: string, senderName?: string): ToastHandle =>
  showToast({
    title: translate(title, { name: senderName || translate('Host') }),
    description: translate(description),
  })

/** Asks somebody to switch a device on. The notice goes once the device is on. */
function createAsk({ media }: Studio, isOn: (now: RealtimeSession) => boolean, signal: AbortSignal) {
  const shown: ToastHandle[] = []
  // `splice(0)` empties the list as it hands out the toasts, so none is dismissed a second time
  // when the device comes on again.
  const clear = () => shown.splice(0).forEach(({ dismiss }) => dismiss())
  watch(media, isOn, clear, signal)
  return (...words: Parameters<typeof tell>) => void shown.push(tell(...words))
}

/**
 * Mutes the microphone. If that fails, the person is told, as others may still hear them. Returns
 * whether it worked.
 */
async function obeyMute(studio: Studio): Promise<boolean> {
  // Withdrawn before the call that may fail, so the wish is off even if the mute does not succeed.
  deviceWishesOf(studio).patch({ isMicOn: false })
  try {
    await studio.media.get().forceMute()
    return true
  } catch (error) {
    logger.warn('[Studio] Host microphone mute failed', error)
    toast.error(translate('Could not mute your microphone'), {
      description: translate('Please check your mic icon, your audio may still be live.'),
    })
    return false
  }
}

function microphoneHandlers(studio: Studio, signal: AbortSignal): Handlers {
  const { media, role, room } = studio
  const ask = createAsk(studio, ({ isMuted }) => !isMuted, signal)
  // The room repeats a host's mute at every rejoin, until it hears that the person has unmuted.
  let isMuteRemembered = false
  // Silent unless a host's mute came before. The flag falls before the room is told, so one mute
  // leads to at most one report, however often the person toggles afterwards.
  const reportUnmute = (isMuted: boolean) => {
    if (isMuted || !isMuteRemembered) return
    isMuteRemembered = false
    room.get().clearSelfForceMute()
  }
  watch(media, ({ isMuted }) => isMuted, reportUnmute, signal)
  // Shared by the mute of one person and the mute of all. The flag is set before the device is
  // touched, so that an unmute right afterwards is reported too.
  const mute = () => {
    isMuteRemembered = true
    hostGrantsOf(studio).patch({ microphone: false })
    return obeyMute(studio)
  }

  return {
    isMicLive: () => !signal.aborted && media.get().joined && !media.get().isMuted,
    onForceMuted(notice) {
      if (!isRemoteControlForMe(studio, notice)) return
      // Has to be read before `mute` runs. A mute that the room merely repeats finds the
      // microphone off and therefore shows no toast.
      const wasMuted = isMicrophoneOff(studio)
      const advice =
        notice.reason === 'host_microphone_locked'
          ? text('The host has turned off attendee microphones. You can speak when the host allows it.')
          : text('You can unmute yourself anytime with the microphone button.')
      void mute().then((isOff) => {
        // If the mute failed, `obeyMute` has already shown its own message, and this one would
        // contradict it.
        if (isOff && !wasMuted) tell(text('{name} muted your microphone'), advice, notice.senderName)
      })
    },
    onForceMuteAll({ attendeesOnly, presentersToo }) {
      const { canManage, canPresent } = role.get()
      // Counts only for a mute of attendees: managers are spared, and presenters are unless
      // `presentersToo` is set. Without `attendeesOnly` the mute reaches everybody, managers
      // included.
      const isSpared = canManage || (canPresent && !presentersToo)
      if (attendeesOnly && isSpared) return
      void mute()
    },
    onSelfUnmuteRestore() {
      const { canPublish, areControlsLocked } = role.get()
      // The microphone comes on here without a press, so the role and the host's rules are checked
      // again first.
      if (!canPublish || isKeptMuted(studio) || areControlsLocked || !media.get().isMuted) return
      deviceWishesOf(studio).patch({ isMicOn: true })
      media
        .get()
        .unmuteMicrophone()
        .catch((error: unknown) =>
          logger.warn('[Studio] Failed to restore microphone after acknowledged unmute:', error),
        )
    },
    onUnmuteGranted(notice) {
      if (!isRemoteControlForMe(studio, notice) || !role.get().canPublish) return
      // Comes before the check of `replay`: after a reload the grant must hold again, but the
      // person is not asked twice.
      hostGrantsOf(studio).patch({ microphone: true })
      const { senderName, replay } = notice
      if (replay) return
      // The request disappears when the microphone comes on. If it is on already there is nothing
      // to wait for, so a plain toast is enough.
      if (media.get().isMuted) ask(text('{name} asked you to unmute'), USE_MICROPHONE_BUTTON, senderName)
      else tell(text('{name} asked you to stay unmuted'), text('Your microphone is already on.'), senderName)
    },
    onUnmuteGrantedAll() {
      hostGrantsOf(studio).patch({ microphone: true })
      if (media.get().isMuted && role.get().canPublish)
        ask(text('Host allowed microphones back on'), USE_MICROPHONE_BUTTON)
    },
  }
}

function cameraHandlers(studio: Studio, signal: AbortSignal): Handlers {
  const { media, role } = studio
  const ask = createAsk(studio, ({ isCameraOn }) => isCameraOn, signal)
  // A host's order switches a camera on only if a host's order had switched it off.
  let wasOnBeforeAllOff = false
  // If the person has had the camera on since, it was they who switched it off.
  const forgetIfOn = (isOn: boolean) => {
    // Example: a host switches all cameras off (true), the person switches theirs on (false) and
    // off again. The host's next order to enable cameras then only asks.
    if (isOn) wasOnBeforeAllOff = false
  }
  watch(media, ({ isCameraOn }) => isCameraOn, forgetIfOn, signal)
  const switchOff = () => {
    hostGrantsOf(studio).patch({ camera: false })
    deviceWishesOf(studio).patch({ isCameraOn: false })
    media
      .get()
      .forceDisableCamera()
      .catch((error: unknown) => logger.warn('[Studio] Host camera control failed', error))
  }
  // Also for those who come later, or were away when the host switched all cameras off.
  const obeyRule = () => {
    // A wish counts like a running camera, so one that is still to start is stopped as well.
    const isOn = media.get().isCameraOn || deviceWishesOf(studio).get().isCameraOn
    if (isOn && isCameraKeptOff(studio)) switchOff()
  }
  watch(role, ({ isCameraBarred }) => isCameraBarred, obeyRule, signal)
  return {
    onForceDisableAllCameras() {
      // Only ever set here, not cleared: a second order finds the camera off and must not erase
      // what the first one noted.
      if (media.get().isCameraOn) wasOnBeforeAllOff = true
      switchOff()
    },
    onForceEnableAllCameras() {
      const comesBack = wasOnBeforeAllOff && role.get().canManage
      // Used up before the early return below, so that one order to switch off brings the camera
      // back once at most.
      wasOnBeforeAllOff = false
      if (media.get().isCameraOn || !role.get().canPublish) return
      // This is a toggle, so it depends on the check above that the camera is off.
      if (comesBack) void toggleStudioCamera(studio)
      else ask(text('Host allowed cameras back on'), USE_CAMERA_BUTTON)
    },
    onCameraControl(notice) {
      if (!isRemoteControlForMe(studio, notice)) return
      // Whatever is not a request to switch on switches the camera off.
      if (notice.action !== 'request-on') return switchOff()
      hostGrantsOf(studio).patch({ camera: true })
      if (notice.replay) return
      const advice = media.get().isCameraOn ? text('Your camera is already on.') : USE_CAMERA_BUTTON
      ask(text('{name} wants you to turn on your camera'), advice, notice.senderName)
    },
  }
}

const REPORT_SHOWN_MS = 60_000

/** The room tells those who run it whom somebody has reported. */
function reportHandlers({ room }: Studio): Handlers {
  return {
    onParticipantReported({ participantId, reason, reporterName }) {
      // Without a snapshot the list is empty and the toast says 'Guest'. The search goes through
      // the values because the keys need not be participant ids.
      const people = Object.values(room.get().snapshot?.participants ?? {})
      const name = people.find((person) => person.participantId === participantId)?.name
      toast.error(
        translate('{reporter} has reported {name}', {
          reporter: reporterName || translate('Guest'),
          name: name || translate('Guest'),
        }),
        { description: reason === NO_REASON ? undefined : reason, duration: REPORT_SHOWN_MS },
      )
    },
  }
}

/**
 * Carries out what hosts do to this person's microphone and camera. Also receives announcements and
 * reports.
 */
export function registerStudioRemoteControlHandlers(studio: Studio, signal: AbortSignal): void {
  // Registered before the media join too: a microphone that a host has muted then never goes on the air.
  studio.room.get().registerMuteCallbacks({
    ...microphoneHandlers(studio, signal),
    ...cameraHandlers(studio, signal),
    ...reportHandlers(studio),
    onBroadcastMessage: announcementsOf(studio).receive,
  })
}
