/*
 * Tells people when a headset arrives, vanishes or fails to take the sound. Losses pass through a
 * watcher that collects missing entries, waits, looks at the current list again and then announces
 * at most one. Arrivals and failed switches go straight to a toast. The wording depends on whether
 * this device offers microphones only, which is asked anew for each notice.
 */
import { ToastAction } from '@/components/ui/ToastAction'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { buildAudioRouteOptions, type AudioRouteKey } from './audioRoutes'
import {
  findDevice,
  isConcreteDevice,
  matchesDevice,
  micSourceDeviceId,
  type DeviceEntry,
  type DeviceList,
} from './deviceEntries'
import { deviceDisplayName, isHeadsetDevice } from './deviceLabels'
import { offersMicrophonesOnly } from './microphoneChoice'

/** Bluetooth devices vanish from the list for a moment when they change their mode. */
const HEADSET_LOSS_HOLD_MS = 2000
const NOTICE_MS = 10_000

/** The headsets that a new listing lacks. A listing without ids proves nothing. */
export function disappearedHeadsets(previous: DeviceList, current: DeviceList): DeviceList {
  if (!current.some(isConcreteDevice)) return []
  // With `built-in` and `buds` before and `built-in` alone now, this gives `buds`. Aliases are
  // left out, as they name no device that could be unplugged.
  return previous.filter(
    (entry) =>
      isConcreteDevice(entry) && isHeadsetDevice(entry) && !findDevice(current, micSourceDeviceId(entry)),
  )
}

interface HeadsetLoss {
  name: string
  /**
   * Empty when no route counts as selected; the notice then asks people to choose their audio
   * again.
   */
  nowOn: AudioRouteKey | ''
}

interface WatcherOptions {
  /**
   * A function and not a list, because the answer is needed as it stands when the hold ends.
   */
  getInputs: () => DeviceList
  getSelectedId: () => string
  announce?: (loss: HeadsetLoss) => void
}

/** Announces a headset that is still missing after the hold; at most one for each hold. */
export function createHeadsetLossWatcher({
  getInputs,
  getSelectedId,
  announce = showHeadsetDisconnectedNotice,
}: WatcherOptions) {
  // `missing` and `timer` belong together: entries wait here only while a hold is running, and
  // `cancel` clears both.
  let missing: DeviceList = []
  let timer: ReturnType<typeof setTimeout> | undefined
  const cancel = () => {
    clearTimeout(timer)
    // Without this reset, `??=` in `note` would see the spent timer and never start another hold.
    timer = undefined
    missing = []
  }
  const judge = () => {
    const inputs = getInputs()
    // Takes the first noted entry that is still absent. Others lost in the same hold are dropped
    // without a notice.
    const lost = missing.find((entry) => !findDevice(inputs, micSourceDeviceId(entry)))
    // Comes before the early return, so a hold in which every headset came back also leaves a
    // clean start.
    cancel()
    if (!lost) return
    const nowOn = buildAudioRouteOptions(inputs, getSelectedId()).selectedKey
    announce({ name: deviceDisplayName(lost, 'Headset'), nowOn })
  }
  const note = (entries: DeviceList) => {
    // If this device only offers microphones, only the loss of the selected one matters.
    const matters = (entry: DeviceEntry) => !offersMicrophonesOnly() || matchesDevice(entry, getSelectedId())
    missing = [...missing, ...entries.filter(matters)]
    // A later loss joins the running hold without extending it: noted at 1500 ms, it is judged 500
    // ms later.
    if (missing.length > 0) timer ??= setTimeout(judge, HEADSET_LOSS_HOLD_MS)
  }
  return { note, cancel }
}

function showHeadsetDisconnectedNotice({ name, nowOn }: HeadsetLoss): void {
  if (offersMicrophonesOnly()) {
    const description = translate(
      '{name} is no longer available as a microphone. Check your microphone selection if people can’t hear you.',
      { name },
    )
    toast(translate('Microphone unavailable'), { description, duration: NOTICE_MS })
    return
  }
  // The keys have to cover each value of `nowOn`, since it picks the text by direct lookup.
  const descriptions = {
    phone: translate("{name} is no longer connected. You're on phone audio.", { name }),
    headset: translate('{name} is no longer connected.', { name }),
    '': translate("{name} is no longer connected. Choose your audio again if people can't hear you.", {
      name,
    }),
  }
  toast(translate('Headset disconnected'), { description: descriptions[nowOn], duration: NOTICE_MS })
}

interface HeadsetArrival {
  name: string
  /** The sound is already on its way to the headset. */
  moving: boolean
  /** The microphone that `onUsePhone` goes back to. */
  fallbackName: string
  onUseHeadset: () => void
  /**
   * Without it, a notice about a sound already moving has no button.
   */
  onUsePhone?: (() => void) | undefined
}

/**
 * The text tells what is happening and the button offers the opposite: with `moving` set it leads
 * back, otherwise to the headset. `fallbackName` appears only in the microphone wording; elsewhere
 * the way back is simply "Phone audio".
 */
function wordArrival({ name, moving, fallbackName }: HeadsetArrival) {
  const ready = translate('{name} is ready to use.', { name })
  if (offersMicrophonesOnly()) {
    const button = moving ? translate('Use {name}', { name: fallbackName }) : translate('Use microphone')
    const description = moving ? translate('Switching your microphone to {name}.', { name }) : ready
    return { title: translate('Microphone available'), description, button, altText: button }
  }
  return {
    title: translate('Headset connected'),
    description: moving ? translate('Switching your audio to {name}.', { name }) : ready,
    button: moving ? translate('Phone audio') : translate('Use headset'),
    altText: moving ? translate('Switch back to phone audio') : translate('Use the connected headset'),
  }
}

/** Tells of a new headset, with a button for the other choice. */
export function showHeadsetConnectedNotice(arrival: HeadsetArrival): void {
  const { title, description, button, altText } = wordArrival(arrival)
  // Has to follow the same `moving` flag as the wording, or the button would do something other
  // than it says.
  const onClick = arrival.moving ? arrival.onUsePhone : arrival.onUseHeadset
  const action = onClick && (
    <ToastAction altText={altText} onClick={onClick}>
      {button}
    </ToastAction>
  )
  toast(title, { description, action, duration: NOTICE_MS })
}

export interface AudioSwitchFailure {
  /**
   * Either device may be unknown. A missing `failedDevice` gives a general sentence, a missing
   * `stillOnDevice` leaves out the second one.
   */
  failedDevice: DeviceEntry | undefined
  stillOnDevice: DeviceEntry | undefined
}

/** What went wrong and what is still in use: by name, or as "phone audio" and "headset". */
export function formatAudioSwitchFailure(
  { failedDevice, stillOnDevice }: AudioSwitchFailure,
  microphoneOnly: boolean,
): string {
  if (microphoneOnly) {
    // A blank label becomes an empty text and counts as no name, so no sentence is built around a
    // gap.
    const [failed, stillOn] = [failedDevice?.label.trim(), stillOnDevice?.label.trim()]
    const failure = failed
      ? translate("Couldn't switch to microphone {name}.", { name: failed })
      : translate('Could not switch microphone. The device may be unavailable or in use.')
    return stillOn ? `${failure} ${translate('Still using microphone {name}.', { name: stillOn })}` : failure
  }
  let failure = translate("Couldn't switch to that audio.")
  // A known device that is no headset counts as phone audio. Failing on `buds` while `built-in`
  // stays in use gives "Couldn't switch to your headset. Still on phone audio."
  if (isHeadsetDevice(failedDevice)) failure = translate("Couldn't switch to your headset.")
  else if (failedDevice) failure = translate("Couldn't switch to phone audio.")
  if (!stillOnDevice) return failure
  return `${failure} ${isHeadsetDevice(stillOnDevice) ? translate('Still on your headset.') : translate('Still on phone audio.')}`
}

export function showAudioSwitchFailure(
  failure: AudioSwitchFailure,
  tryAgain: (() => void) | undefined,
): void {
  // Asked once, so that the title and the description speak of the same thing.
  const microphoneOnly = offersMicrophonesOnly()
  toast(microphoneOnly ? translate("Couldn't switch microphone") : translate("Audio didn't switch"), {
    description: formatAudioSwitchFailure(failure, microphoneOnly),
    duration: 8000,
    action: tryAgain && (
      <ToastAction altText={translate('Try the switch again')} onClick={tryAgain}>
        {translate('Try again')}
      </ToastAction>
    ),
  })
}
