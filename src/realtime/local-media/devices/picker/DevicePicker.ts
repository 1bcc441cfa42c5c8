import { recordOf, textOf } from '@protocol/fields'
import { translate } from '@/lib/language/translate'
import { createLiveRecord, type Live } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { isMobileRuntime } from '@/lib/platform/device'
import { isNativeVoiceAvailable } from '@/lib/platform/nativeVoice'
import { isPhoneDevice } from '@/lib/platform/phoneLayout'
import type { User } from '@/lib/session/user'
import { buildAudioRouteOptions, storeAudioRoute } from '../audioRoutes'
import { cameraChanges, type CameraChange } from '../cameraChanges'
import {
  findDevice,
  isAmong,
  isConcreteId,
  NO_DEVICES,
  sortDevices,
  type DeviceLists,
  type DeviceList,
} from '../deviceEntries'
import { audioRouteKindOf, deviceDisplayName, isBluetoothDevice, isHeadsetDevice } from '../deviceLabels'
import { enumerateDevicesWithProbe, InputArrivals } from '../enumerateDevices'
import {
  createHeadsetLossWatcher,
  disappearedHeadsets,
  showAudioSwitchFailure,
  showHeadsetConnectedNotice,
  type AudioSwitchFailure,
} from '../headsetNotices'
import { readAccountDevices, saveAccountDevices } from '../memory/accountDevices'
import {
  intendedDeviceOf,
  knownInputIds,
  mergeTabDevices,
  pinnedMicrophone,
  readTabDevices,
  rememberMicrophoneChoice,
} from '../memory/deviceMemory'
import { setBluetoothRoutePreference } from '../memory/routePreference'
import { chooseSpeaker, chosenSpeaker, followPresentSpeakers } from '../memory/speaker'
import {
  pickAutomaticMicrophone,
  pickPhoneMicrophoneId,
  resolveMicrophoneSelection,
} from '../microphoneChoice'
import { watchDevices } from '../watchDevices'
import { applyReturnRule, firstConnected, pickAutomaticCamera } from './choiceRules'

export interface DevicePickerOptions {
  user: User | null | undefined
  /** For somebody who sends nothing: only speakers are listed, and no permission is asked for. */
  speakersOnly?: boolean
  /** With `force` the microphone is opened anew although it is the one in use. */
  changeMicrophone: (deviceId: string, options: { force: boolean }) => unknown
  changeCamera: (deviceId: string) => unknown
}

export interface DevicePickerState extends DeviceLists {
  /**
   * May name a microphone that is unplugged for now, so it need not be found in the list.
   */
  readonly microphoneId: string
  readonly cameraId: string
  readonly speakerId: string
  /** The person asked for whichever microphone the system uses. */
  readonly followsSystemDefault: boolean
  readonly switchFailure: AudioSwitchFailure | null
  readonly hasListingFailed: boolean
}

/** The device to return to, which no automatic choice overwrites. */
interface Desire {
  /**
   * Empty for a microphone that follows the system's default.
   */
  id: string
  /**
   * While false, the account's device replaces the id at a listing that has it.
   */
  isByHand: boolean
}

const detailOf = (event: Event) => recordOf((event as CustomEvent<unknown>).detail)

/** The devices of a live session and the one chosen of each kind, kept true while things are plugged in and out. */
export class DevicePicker {
  readonly #state = createLiveRecord<DevicePickerState>({
    ...NO_DEVICES,
    microphoneId: '',
    cameraId: '',
    speakerId: chosenSpeaker.get(),
    followsSystemDefault: false,
    switchFailure: null,
    hasListingFailed: false,
  })
  readonly state: Live<DevicePickerState> = this.#state
  readonly arrivals = new InputArrivals()
  /**
   * Headsets that already had their notice. An id leaves the set when its headset is gone, so
   * plugging it in again is announced.
   */
  readonly #announced = new Set<string>()
  readonly #headsetLoss = createHeadsetLossWatcher({
    getInputs: () => this.#state.get().microphones,
    getSelectedId: () => this.#state.get().microphoneId,
  })
  #options: DevicePickerOptions
  /**
   * Aborted from the outset, so a listing asked for before the start, as by setOptions, ends
   * without choosing anything.
   */
  #life = AbortSignal.abort()
  /** Null until the first listing has read what was stored. */
  #desired: { microphone: Desire; camera: Desire } | null = null
  /** The headset that was moved to unasked. */
  #followedId = ''

  constructor(options: DevicePickerOptions) {
    this.#options = options
  }

  setOptions(options: DevicePickerOptions): void {
    const mustList = !options.speakersOnly !== !this.#options.speakersOnly
    this.#options = options
    if (mustList) void this.refreshDevices()
  }

  /** Begins to watch the devices; returns the function that ends it. */
  start(): () => void {
    const life = new AbortController()
    const { signal } = life
    this.#life = signal
    watchDevices(() => void this.refreshDevices(), signal)
    window.addEventListener('halvo:microphone-switched', this.#onSwitched, { signal })
    window.addEventListener('halvo:microphone-switch-failed', this.#onSwitchFailed, { signal })
    const stopFollowing = chosenSpeaker.subscribe(() => this.#state.patch({ speakerId: chosenSpeaker.get() }))
    signal.addEventListener('abort', cameraChanges.subscribe(this.#onCameraChanged))
    // Comes last, so that a device plugged in while this listing runs is already being watched
    // for.
    void this.refreshDevices()
    return () => {
      life.abort()
      stopFollowing()
      this.#headsetLoss.cancel()
    }
  }

  /** Lists the devices and decides anew which are chosen. When listing fails, the last choices stay. */
  readonly refreshDevices = async (): Promise<void> => {
    // The first listing opens a microphone to learn the names, but not beside a call of the phone's own engine.
    const probe = !this.#desired && !this.#options.speakersOnly && !isNativeVoiceAvailable()
    const devices = await enumerateDevicesWithProbe({ audio: true, video: false }, { probe }).catch(
      (error: unknown) => {
        logger.error('Failed to enumerate devices:', error)
        return null
      },
    )
    this.#state.patch({ hasListingFailed: devices === null })
    // The watching may have ended during the wait; nothing may be chosen or sent to the session
    // after that.
    if (!devices || this.#life.aborted) return
    const lists = sortDevices(devices)
    // Taken before the new lists replace the old ones: comparing the two is how a device that came
    // back is recognised.
    const before = this.#state.get()
    followPresentSpeakers(lists.speakers)
    // Leaves before any desire is set, so somebody who only listened and may send later still gets
    // the first choices then.
    if (this.#options.speakersOnly) {
      this.#headsetLoss.cancel()
      return this.#state.patch({ ...NO_DEVICES, speakers: lists.speakers, isListed: true })
    }
    this.#state.patch(lists)
    // The arrivals must be noted before the choice, which looks in them for a headset that was
    // just connected.
    this.arrivals.note(lists.microphones)
    if (this.#desired) this.#followChanges(this.#desired, before)
    else this.#makeFirstChoices()
    const { microphoneId: selectedInputId, speakerId: selectedOutputId } = this.#state.get()
    storeAudioRoute(
      { selectedInputId, selectedOutputId, audioInputs: lists.microphones, audioOutputs: lists.speakers },
      { isFollowing: this.#followedId !== '' },
    )
  }

  /** The person's choice; "default" follows the system. Choosing the one in use opens it anew. */
  readonly selectMicrophone = (id: string): void => {
    if (!id || !this.#desired) return
    const { microphones, microphoneId } = this.#state.get()
    const followsSystemDefault = !isConcreteId(id)
    const targetId = followsSystemDefault ? pickPhoneMicrophoneId(microphones, microphoneId) : id
    this.#state.patch({ followsSystemDefault, switchFailure: null })
    this.#desired.microphone = { id: followsSystemDefault ? '' : id, isByHand: true }
    this.#followedId = ''
    // On a phone the choice is not pinned. A headset that still counted as just connected would
    // therefore win again at the next listing, over the microphone chosen here.
    this.arrivals.connectedThisSession.clear()
    rememberMicrophoneChoice(id, microphones)
    if (!targetId) return
    const entry = findDevice(microphones, targetId)
    if (entry)
      void setBluetoothRoutePreference(isBluetoothDevice(entry), {
        manual: true,
        routeIntent: audioRouteKindOf(entry),
      })
    // With usb in use, choosing usb gives force true and reopens it; choosing laptop gives force
    // false, as the switch opens it anyway.
    this.#moveMicrophone(targetId, { force: targetId === microphoneId })
    mergeTabDevices({ microphone: targetId, microphoneFollowed: '' })
    this.#persistAccountDevicePreferences()
  }

  /** Tells the session even if the camera is in use: that ends a warning about a missing one. */
  readonly selectCamera = (id: string): void => {
    if (!id || !this.#desired) return
    this.#moveCamera(id, { force: true })
    this.#desireCamera(id)
  }

  readonly selectSpeaker = chooseSpeaker

  /** The session has opened this tab's devices, but others may have been plugged in since. */
  #makeFirstChoices() {
    const { microphones, cameras } = this.#state.get()
    const account = readAccountDevices(this.#options.user)
    const tab = readTabDevices()
    // The tab's record is the prejoin screen's choice, and newer than the profile that this page loaded.
    const wanted = {
      microphone: intendedDeviceOf(tab, 'microphone'),
      camera: intendedDeviceOf(tab, 'camera'),
    }
    const wishes = [pinnedMicrophone(microphones)?.deviceId, wanted.microphone, account.microphoneId]
    const followsSystemDefault = wanted.microphone === 'default'
    const phoneId = followsSystemDefault ? pickPhoneMicrophoneId(microphones) : null
    const microphoneId =
      phoneId ||
      firstConnected(microphones, ...wishes, tab.microphone) ||
      (pickAutomaticMicrophone(microphones)?.deviceId ?? '')
    const cameraId = firstConnected(cameras, tab.camera, account.cameraId) || pickAutomaticCamera(cameras)
    // The desire takes the first concrete wish even if it is unplugged, so a later listing can
    // return to it. Without a wish it is the microphone that was picked.
    this.#desired = {
      microphone: {
        id: followsSystemDefault ? '' : (wishes.find(isConcreteId) ?? microphoneId),
        isByHand: tab.microphone !== '',
      },
      camera: { id: wanted.camera || account.cameraId || cameraId, isByHand: wanted.camera !== '' },
    }
    const usesStandIn = tab.microphone !== wanted.microphone
    const standInId = usesStandIn ? firstConnected(microphones, tab.microphone) : ''
    this.#state.patch({ microphoneId: standInId || microphoneId, cameraId, followsSystemDefault })
    const headsetId = this.#findHeadset(microphoneId)
    if (headsetId) this.#follow(headsetId, { force: false })
    else this.#moveMicrophone(microphoneId, { force: false })
    // An empty id does nothing, so the session's camera is left alone unless the wanted one is
    // there.
    this.#moveCamera(firstConnected(cameras, wanted.camera))
  }

  #followChanges(desired: { microphone: Desire; camera: Desire }, before: DeviceLists) {
    const { microphones, cameras, cameraId } = this.#state.get()
    const account = readAccountDevices(this.#options.user)
    const { microphone, camera } = desired
    // A choice by hand in this tab outranks the account's microphone, but a pinned one that is
    // plugged in outranks both.
    const accountMicrophoneId = microphone.isByHand ? '' : account.microphoneId
    microphone.id =
      firstConnected(microphones, pinnedMicrophone(microphones)?.deviceId, accountMicrophoneId) ||
      microphone.id
    if (!camera.isByHand) camera.id = firstConnected(cameras, account.cameraId) || camera.id

    const headsetId = this.#findHeadset(microphone.id)
    // A listing without any label does not count as proof that a microphone was missing, so
    // nothing is back after it.
    const isBack = (id: string) =>
      before.microphones.some(({ label }) => label) && !findDevice(before.microphones, id)
    if (isPhoneDevice()) this.#announceHeadsets(before.microphones, headsetId)
    if (headsetId) this.#follow(headsetId, { force: isBack(headsetId) })
    else {
      const id = this.#microphoneToReturnTo(microphone.id, account.microphoneId)
      if (this.#followedId) mergeTabDevices({ microphone: id, microphoneFollowed: '' })
      this.#followedId = ''
      // A microphone that was missing before and still is would also pass as back; the second test
      // keeps it from being opened while unplugged.
      this.#moveMicrophone(id, { force: isBack(id) && !!findDevice(microphones, id) })
    }
    const fallbackId = firstConnected(cameras, account.cameraId) || pickAutomaticCamera(cameras)
    this.#moveCamera(
      applyReturnRule({ devices: cameras, desiredId: camera.id, selectedId: cameraId, fallbackId }),
    )
  }

  #microphoneToReturnTo(desiredId: string, accountId: string): string {
    const { microphones: devices, microphoneId: selectedId, followsSystemDefault } = this.#state.get()
    // A phone's system moves its default microphone by itself.
    if (followsSystemDefault)
      return (!isMobileRuntime() && pickPhoneMicrophoneId(devices, selectedId)) || selectedId
    const fallbackId =
      firstConnected(devices, accountId) || (pickAutomaticMicrophone(devices)?.deviceId ?? '')
    return applyReturnRule({ devices, desiredId, selectedId, fallbackId })
  }

  /**
   * It has to be given the desired id, not the selected one. With usb desired and buds just
   * connected and followed, buds is found again at the next listing and kept. Asked about buds
   * itself, the rule answers with an empty text, and the picker would go back to usb.
   */
  #findHeadset(preferredId: string): string {
    const { connectedThisSession } = this.arrivals
    const devices = this.#state.get().microphones
    return resolveMicrophoneSelection({
      preferredId,
      devices,
      knownInputIds: knownInputIds(),
      connectedThisSession,
    })
  }

  #follow(headsetId: string, options: { force: boolean }) {
    this.#followedId = headsetId
    const microphoneIntended = this.#desired?.microphone.id ?? ''
    // The desire stays untouched. With buds followed in place of usb the tab stores both, so that
    // a later first listing can tell that buds was not chosen by hand.
    mergeTabDevices({ microphone: headsetId, microphoneFollowed: headsetId, microphoneIntended })
    this.#moveMicrophone(headsetId, options)
  }

  #moveMicrophone(microphoneId: string, { force }: { force: boolean }) {
    // Must be read before the patch below. Force reaches the session only for the microphone
    // already selected; a move to another one opens it anyway.
    const isSelected = microphoneId === this.#state.get().microphoneId
    if (!microphoneId || (isSelected && !force)) return
    this.#state.patch({ microphoneId })
    void this.#tell(() => this.#options.changeMicrophone(microphoneId, { force: isSelected }))
  }

  #moveCamera(cameraId: string, { force = false } = {}) {
    if (!cameraId || (cameraId === this.#state.get().cameraId && !force)) return
    this.#state.patch({ cameraId })
    void this.#tell(() => this.#options.changeCamera(cameraId))
  }

  #desireCamera(id: string) {
    if (!this.#desired) return
    this.#desired.camera = { id, isByHand: true }
    mergeTabDevices({ camera: id, cameraLabel: findDevice(this.#state.get().cameras, id)?.label ?? '' })
    this.#persistAccountDevicePreferences()
  }

  /** The session shows its failures to the user itself, so they are only logged here. */
  async #tell(change: () => unknown) {
    // Awaiting inside the try catches a thrown error as well as a rejected promise. The callers do
    // not wait for it, so a slow switch does not hold up a listing.
    try {
      await change()
    } catch (error) {
      logger.warn('[Devices] The session did not switch:', error)
    }
  }

  #announceHeadsets(previous: DeviceList, movingToId: string) {
    const { microphones, microphoneId } = this.#state.get()
    this.#headsetLoss.note(disappearedHeadsets(previous, microphones))
    for (const id of this.#announced) if (!findDevice(microphones, id)) this.#announced.delete(id)
    // One headset is announced per listing. A second one that arrived with it stays out of the set
    // and gets its turn at a later listing.
    const headset = microphones.find(
      (entry) =>
        isHeadsetDevice(entry) &&
        isAmong(entry, this.arrivals.connectedThisSession) &&
        !isAmong(entry, this.#announced),
    )
    if (!headset) return
    this.#announced.add(headset.deviceId)
    const [phone] = buildAudioRouteOptions(microphones, movingToId || microphoneId).options
    showHeadsetConnectedNotice({
      name: deviceDisplayName(headset, 'Headset'),
      moving: movingToId === headset.deviceId,
      fallbackName: phone.deviceName || translate('Microphone'),
      onUseHeadset: () => this.selectMicrophone(headset.deviceId),
      onUsePhone: phone.available ? () => this.#returnToPhone() : undefined,
    })
  }

  /** The list may have changed while the notice stood. */
  #returnToPhone() {
    const { microphones, microphoneId } = this.#state.get()
    this.selectMicrophone(buildAudioRouteOptions(microphones, microphoneId).options[0].deviceId)
  }

  /**
   * Selects the camera that is being sent. It also becomes the desired one, so that a failed camera
   * is not tried again. Only an unplugged camera stays desired.
   */
  readonly #onCameraChanged = ({ failedId, liveId, isStandIn }: CameraChange) => {
    const { cameras, cameraId } = this.#state.get()
    // A report about a camera that is no longer selected comes too late: with front selected by
    // now, a failure of desk changes nothing.
    const isOvertaken = failedId !== undefined && failedId !== cameraId
    if (isOvertaken || liveId === cameraId || !findDevice(cameras, liveId)) return
    // Patched directly, because the session is already sending this camera and must not be told to
    // switch to it.
    this.#state.patch({ cameraId: liveId })
    if (!isStandIn) this.#desireCamera(liveId)
  }

  readonly #onSwitched = (event: Event) => {
    const { microphones, microphoneId } = this.#state.get()
    const liveId = textOf(detailOf(event).deviceId)
    this.#state.patch({
      switchFailure: null,
      microphoneId: firstConnected(microphones, liveId) || microphoneId,
    })
  }

  readonly #onSwitchFailed = (event: Event) => {
    const { microphones, microphoneId, followsSystemDefault } = this.#state.get()
    const failedId = textOf(detailOf(event).deviceId)
    // The user has chosen another microphone since, so this failure no longer matters.
    if (failedId && failedId !== microphoneId) return
    const stillOnDevice = findDevice(microphones, textOf(detailOf(event).liveDeviceId))
    const switchFailure = { failedDevice: findDevice(microphones, failedId), stillOnDevice }
    // If the live microphone is not in the list, the selection and the desire stay as they are and
    // only the failure is noted.
    this.#state.patch({ switchFailure, microphoneId: stillOnDevice?.deviceId ?? microphoneId })
    if (stillOnDevice && this.#desired) {
      // Otherwise each later listing would try the failed microphone again.
      const { deviceId } = stillOnDevice
      this.#desired.microphone = { id: followsSystemDefault ? '' : deviceId, isByHand: true }
      this.#followedId = ''
      // A failed headset that still counted as just connected would be followed again at the next
      // listing.
      this.arrivals.connectedThisSession.delete(failedId)
      // Where a plugged-in microphone is pinned, the pin moves to the live one; otherwise none is
      // kept.
      rememberMicrophoneChoice(deviceId, microphones, { keepChoice: !!pinnedMicrophone(microphones) })
      mergeTabDevices({ microphone: deviceId, microphoneFollowed: '' })
      this.#persistAccountDevicePreferences()
    }
    if (isPhoneDevice())
      showAudioSwitchFailure(switchFailure, failedId ? () => this.selectMicrophone(failedId) : undefined)
  }

  /** Only what was desired goes to the account, never a stand-in or a followed headset. */
  #persistAccountDevicePreferences() {
    const { microphones, cameras, microphoneId, followsSystemDefault } = this.#state.get()
    // On the default the desired id is empty, so the microphone in use is saved instead, unless
    // that is a followed headset.
    const isOnDefault = followsSystemDefault && !this.#followedId
    saveAccountDevices(this.#options.user, {
      microphone: findDevice(microphones, isOnDefault ? microphoneId : this.#desired?.microphone.id),
      camera: findDevice(cameras, this.#desired?.camera.id),
    }).catch((error: unknown) => logger.error('Failed to persist device preferences:', error))
  }
}
