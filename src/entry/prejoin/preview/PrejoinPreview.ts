import { createLiveRecord, type Live, type LiveRecord } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { isMobileRuntime } from '@/lib/platform/device'
import { isNativeVoiceAvailable } from '@/lib/platform/nativeVoice'
import { isPhoneDevice } from '@/lib/platform/phoneLayout'
import type { User } from '@/lib/session/user'
import { storeAudioRoute } from '@/realtime/local-media/devices/audioRoutes'
import {
  findDevice,
  isConcreteId,
  isPlaceholderId,
  NO_DEVICES,
  toDeviceEntries,
  type DeviceLists,
} from '@/realtime/local-media/devices/deviceEntries'
import { InputArrivals, listDevices } from '@/realtime/local-media/devices/enumerateDevices'
import { createHeadsetLossWatcher, disappearedHeadsets } from '@/realtime/local-media/devices/headsetNotices'
import { readAccountDevices, saveAccountDevices } from '@/realtime/local-media/devices/memory/accountDevices'
import {
  intendedDeviceOf,
  knownInputIds,
  pinnedMicrophone,
  type PrejoinDevicePreferences,
  readTabDevices,
  rememberInputs,
  rememberMicrophoneChoice,
  writeTabDevices,
} from '@/realtime/local-media/devices/memory/deviceMemory'
import { chosenSpeaker, followPresentSpeakers } from '@/realtime/local-media/devices/memory/speaker'
import {
  pickAutomaticMicrophone,
  pickPhoneMicrophoneId,
  platformPicksMicrophone,
  resolveMicrophoneSelection,
} from '@/realtime/local-media/devices/microphoneChoice'
import {
  holdPrejoinCameraTrack,
  holdPrejoinMicrophoneTrack,
  isHeldForHandOff,
  isMicrophoneHandOffAvailable,
} from '@/realtime/local-media/devices/prejoinHandOff'
import { CAPTURE_KINDS, watchDevices, watchPermissions } from '@/realtime/local-media/devices/watchDevices'
import { disposeCustomCameraTrack } from '@/realtime/local-media/effects/customCameraTrack'
import { captureError, type CaptureKind } from '@/realtime/local-media/publishing/boundedCapture'
import { isDeviceNotFoundError, isPermissionDeniedError } from '@/realtime/media/mediaErrors'
import type { PrejoinDevices } from '../prejoinChoice'
import { avoidContinuityMicrophone, runPrejoinCaptureLadder, type CaptureOutcome } from './captureLadder'
import { pickEntryForTrack, resolveDeviceState, type PreviewDevice, type PreviewState } from './previewState'

/**
 * A device that ends sooner than this is not opened again by itself: it could go on without end.
 */
const SHORTEST_LIFE_MS = 2000

const LIST_OF = { camera: 'cameras', microphone: 'microphones' } as const

/** A phone opens one camera at a time. */
const opensOneAtATime = (kind: CaptureKind) => kind === 'camera' && isMobileRuntime()

function release(track: MediaStreamTrack | null) {
  if (!track || isHeldForHandOff(track)) return
  if (track.kind === 'video') disposeCustomCameraTrack(track)
  else track.stop()
}

/** Tells the phone's engine whether the microphone was just refused, so that nobody is asked twice. */
const preparePhoneVoice = (refused: boolean) =>
  void import('@/realtime/local-media/native/bridge/permissions')
    .then(({ preparePermissions }) => preparePermissions({ publish: false, fresh: true, refused }))
    .catch(() => {})

/**
 * The camera and microphone of the prejoin screen. One capture runs at a time, and the latest wish
 * counts: a device that is switched off is released at once, and a capture that is no longer wanted
 * is stopped as soon as it arrives.
 */
export class PrejoinPreview {
  readonly state: Live<PreviewState>
  readonly arrivals = new InputArrivals()
  readonly #state: LiveRecord<PreviewState>
  /** The devices to open with the next capture, by kind. An empty id means the preferred device. */
  readonly #owed = new Map<CaptureKind, string>()
  readonly #headsetLoss = createHeadsetLossWatcher({
    getInputs: () => this.#state.get().microphones,
    getSelectedId: () => this.#device('microphone').deviceId,
  })
  #life = AbortSignal.abort()
  #close = () => {}
  /** What the person picked from the lists. */
  readonly #chosenIds: Partial<Record<CaptureKind, string>> = {}
  #isCapturing = false
  #user: User | null = null

  constructor(wanted: Record<CaptureKind, boolean>) {
    const idle = { isTouched: false, isOpening: false, track: null, error: null, deviceId: '' }
    this.state = this.#state = createLiveRecord<PreviewState>({
      ...NO_DEVICES,
      camera: { ...idle, isWanted: wanted.camera },
      microphone: { ...idle, isWanted: wanted.microphone },
    })
  }

  /** Opens the devices; returns the function that lets go of them. */
  open(user: User | null): () => void {
    const life = new AbortController()
    this.#life = life.signal
    this.#user = user
    this.#close = () => life.abort()
    life.signal.addEventListener('abort', this.#headsetLoss.cancel)
    watchDevices(() => void this.refresh(), life.signal)
    watchPermissions((kind, state) => {
      if (state === 'granted' && resolveDeviceState(this.#device(kind)) === 'denied') this.#acquire([kind])
    }, life.signal)
    // A microphone that is off is opened for a moment, too: the browser then asks for permission
    // now, and not when the person wants to speak.
    this.#acquire(this.#device('camera').isWanted ? CAPTURE_KINDS : ['microphone'])
    return () => {
      life.abort()
      for (const kind of CAPTURE_KINDS) this.#install(kind, null)
    }
  }

  /** The person's switch. Switching on a device that failed tries it again. */
  setWanted(kind: CaptureKind, isWanted: boolean): void {
    this.#patch(kind, { isTouched: true })
    this.#follow(kind, isWanted)
  }

  /** Where the switch stands as long as the person has not moved it. */
  setDefault(kind: CaptureKind, isWanted: boolean): void {
    const device = this.#device(kind)
    if (!device.isTouched && device.isWanted !== isWanted) this.#follow(kind, isWanted)
  }

  select(kind: CaptureKind, deviceId: string): void {
    this.#chosenIds[kind] = deviceId
    if (kind === 'microphone') {
      rememberMicrophoneChoice(deviceId, this.#state.get().microphones)
      this.arrivals.connectedThisSession.clear()
    }
    this.#moveTo(kind, deviceId)
  }

  /** Tries every device again that failed. */
  retry(): void {
    this.#acquire(CAPTURE_KINDS.filter((kind) => this.#device(kind).isWanted && this.#device(kind).error))
  }

  /** Lists the devices again. Opens a device that was missing, and switches to a new headset. */
  async refresh(): Promise<void> {
    const before = this.#state.get()
    const lists = await this.#list()
    const appeared = (kind: CaptureKind) => lists[LIST_OF[kind]].length > before[LIST_OF[kind]].length
    const isMissing = (kind: CaptureKind) =>
      this.#device(kind).isWanted && isDeviceNotFoundError(this.#device(kind).error)
    this.#acquire(CAPTURE_KINDS.filter((kind) => isMissing(kind) && appeared(kind)))
    if (appeared('microphone')) this.#followHeadset()
  }

  /**
   * Ends the preview when the person presses Join. The camera stays open for the session, and the
   * chosen devices are remembered.
   */
  handOver(user: User | null): PrejoinDevices {
    this.#close()
    const { camera, microphone, cameras, microphones } = this.#state.get()
    if (camera.track?.readyState === 'live') holdPrejoinCameraTrack(camera.track)
    if (microphone.track && isMicrophoneHandOffAvailable()) holdPrejoinMicrophoneTrack(microphone.track)
    if (isNativeVoiceAvailable()) preparePhoneVoice(resolveDeviceState(microphone) === 'denied')
    this.#install('microphone', null)

    const microphoneId = platformPicksMicrophone()
      ? pickPhoneMicrophoneId(microphones, microphone.deviceId)
      : microphone.deviceId
    const chosen = {
      camera: findDevice(cameras, camera.deviceId),
      microphone: findDevice(microphones, microphoneId),
    }
    const devices = {
      camera: chosen.camera?.sourceDeviceId ?? '',
      cameraLabel: chosen.camera?.label ?? '',
      microphone: chosen.microphone?.sourceDeviceId ?? '',
    }
    writeTabDevices({
      ...devices,
      ...this.#describeStandIn('camera', devices.camera),
      ...this.#describeStandIn('microphone', devices.microphone),
    })
    rememberInputs(microphones)
    // Only devices that the person picked are stored. A stand-in for a missing device is not.
    saveAccountDevices(user, {
      camera: this.#isByHand('camera') ? chosen.camera : undefined,
      microphone: this.#isByHand('microphone') ? chosen.microphone : undefined,
    }).catch((error: unknown) =>
      logger.warn('[PreJoin] Failed to persist device preferences on join:', error),
    )
    return { ...devices, speaker: chosenSpeaker.get() }
  }

  #device(kind: CaptureKind): PreviewDevice {
    return this.#state.get()[kind]
  }

  #patch(kind: CaptureKind, changes: Partial<PreviewDevice>) {
    this.#state.patch({ [kind]: { ...this.#device(kind), ...changes } })
  }

  #follow(kind: CaptureKind, isWanted: boolean) {
    this.#patch(kind, { isWanted, error: null })
    const { track, isOpening } = this.#device(kind)
    if (!isWanted) this.#install(kind, null)
    else if (!track && !isOpening) this.#acquire([kind])
  }

  #moveTo(kind: CaptureKind, deviceId: string) {
    const device = this.#device(kind)
    if (device.track && device.deviceId === deviceId) return
    this.#patch(kind, { deviceId })
    if (!device.isWanted) return
    if (opensOneAtATime(kind)) this.#install(kind, null)
    this.#acquire([kind], deviceId)
  }

  #acquire(kinds: readonly CaptureKind[], deviceId = '') {
    if (this.#life.aborted) return
    for (const kind of kinds) {
      this.#owed.set(kind, deviceId)
      this.#patch(kind, { isOpening: true })
    }
    if (!this.#isCapturing) void this.#captureOwed()
  }

  async #captureOwed() {
    this.#isCapturing = true
    while (this.#owed.size > 0) {
      await this.#list()
      const owed = [...this.#owed].map(
        ([kind, deviceId]) => [kind, deviceId || this.#preferredId(kind)] as const,
      )
      this.#owed.clear()
      if (this.#life.aborted) break
      const wish = Object.fromEntries(
        owed.filter(([kind]) => kind === 'microphone' || this.#device(kind).isWanted),
      )
      const isWanted = (kind: CaptureKind) => !this.#life.aborted && this.#device(kind).isWanted
      const outcome = Object.keys(wish).length > 0 ? await runPrejoinCaptureLadder(wish, isWanted) : {}
      for (const [kind, preferredId] of owed) await this.#adopt(kind, outcome[kind], preferredId)
      await this.#list()
    }
    this.#isCapturing = false
  }

  async #adopt(kind: CaptureKind, result: CaptureOutcome[CaptureKind], preferredId: string) {
    let track = result && 'track' in result ? result.track : null
    if (track && kind === 'microphone') track = await avoidContinuityMicrophone(track, preferredId)
    const isOwed = this.#owed.has(kind)
    const makesWay = isOwed && opensOneAtATime(kind)
    if (this.#life.aborted || !this.#device(kind).isWanted || makesWay) release(track)
    else if (track) this.#install(kind, track)
    // There is no result if the device was off when its turn came. It has been switched on again
    // since.
    else if (!result) return this.#acquire([kind])
    this.#patch(kind, { isOpening: isOwed, error: result && 'error' in result ? result.error : null })
  }

  #install(kind: CaptureKind, track: MediaStreamTrack | null) {
    release(this.#device(kind).track)
    this.#patch(kind, { track })
    const openedAt = Date.now()
    const onEnded = () => {
      if (this.#device(kind).track !== track) return
      this.#install(kind, null)
      if (Date.now() - openedAt >= SHORTEST_LIFE_MS) this.#acquire([kind])
      else
        this.#patch(kind, {
          error: captureError('CAPTURE_ENDED', 'The device stopped right after it started.'),
        })
    }
    track?.addEventListener('ended', onEnded, { signal: this.#life })
  }

  #isByHand(kind: CaptureKind): boolean {
    return this.#chosenIds[kind] === this.#device(kind).deviceId
  }

  /** The device of earlier visits. */
  #usualId(kind: CaptureKind): string {
    return readAccountDevices(this.#user)[`${kind}Id`] || intendedDeviceOf(readTabDevices(), kind)
  }

  /**
   * Notes that another device stands in for the usual one, so that the session switches back when
   * the usual one is plugged in.
   */
  #describeStandIn(kind: CaptureKind, usedId: string): Partial<PrejoinDevicePreferences> {
    const usualId = this.#usualId(kind)
    const isMissing = isConcreteId(usualId) && !findDevice(this.#state.get()[LIST_OF[kind]], usualId)
    if (!isMissing || this.#isByHand(kind)) return {}
    return { [`${kind}Followed`]: usedId, [`${kind}Intended`]: usualId }
  }

  /** The device to ask for: what is selected, else what was chosen at earlier visits. */
  #preferredId(kind: CaptureKind): string {
    const { microphones, camera, microphone } = this.#state.get()
    const usable = (...ids: (string | undefined)[]) => ids.find((id) => id && !isPlaceholderId(id)) ?? ''
    if (kind === 'camera') return usable(camera.deviceId, this.#usualId(kind))
    if (platformPicksMicrophone()) return usable(pickPhoneMicrophoneId(microphones) ?? '')
    const pinned = pinnedMicrophone(microphones)?.deviceId
    const preferredId = usable(microphone.deviceId, pinned, this.#usualId(kind))
    return this.#headsetToFollow(preferredId) || preferredId
  }

  #headsetToFollow(preferredId: string): string {
    const { connectedThisSession } = this.arrivals
    const devices = this.#state.get().microphones
    return resolveMicrophoneSelection({
      preferredId,
      devices,
      knownInputIds: knownInputIds(),
      connectedThisSession,
    })
  }

  #followHeadset() {
    const { deviceId, error } = this.#device('microphone')
    const headsetId = isPermissionDeniedError(error) ? '' : this.#headsetToFollow(deviceId)
    if (!headsetId) return
    this.#moveTo('microphone', headsetId)
    this.#storeRoute({ isFollowing: true })
  }

  async #list(): Promise<DeviceLists> {
    const devices = await listDevices().catch(() => null)
    const before = this.#state.get()
    if (!devices || this.#life.aborted) return before
    const lists = toDeviceEntries(devices)
    this.arrivals.note(lists.microphones)
    if (isPhoneDevice()) this.#headsetLoss.note(disappearedHeadsets(before.microphones, lists.microphones))
    this.#state.patch(lists)
    followPresentSpeakers(lists.speakers)
    for (const kind of CAPTURE_KINDS) if (!this.#device(kind).isOpening) this.#showSelection(kind)
    this.#storeRoute({ isFollowing: false })
    return lists
  }

  /** The list shows the device that is really open or, while none is, the one that would be. */
  #showSelection(kind: CaptureKind) {
    const entries = this.#state.get()[LIST_OF[kind]]
    const { track, deviceId } = this.#device(kind)
    if (track) return this.#patch(kind, { deviceId: pickEntryForTrack(track, entries, deviceId) })
    const first = kind === 'camera' ? entries[0] : pickAutomaticMicrophone(entries)
    this.#patch(kind, { deviceId: (findDevice(entries, this.#preferredId(kind)) ?? first)?.deviceId ?? '' })
  }

  #storeRoute(options: { isFollowing: boolean }) {
    const { microphone, microphones, speakers } = this.#state.get()
    const selection = { selectedInputId: microphone.deviceId, selectedOutputId: chosenSpeaker.get() }
    storeAudioRoute({ ...selection, audioInputs: microphones, audioOutputs: speakers }, options)
  }
}
