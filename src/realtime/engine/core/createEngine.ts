/*
 * Builds the object that the modules of one session share, and turns the page's partial options
 * into complete inputs. The engine can be used as soon as it exists: its devices do nothing and
 * reconciling remote users resolves at once, until the real modules are assigned to its fields.
 * The methods read `inputs`, `client`, `tracks` and the devices when they are called, so a later
 * assignment counts from the next call on.
 */
import { createLive, createLiveRecord, createSignal, type Live } from '@/lib/live/Live'
import { getWebVideoCodec } from '@/lib/settings/features'
import { IDLE_ACTIONS, IDLE_STATE } from '../session/defaultSession'
import type { RealtimeSessionOptions } from '../session/RealtimeSessionOptions'
import type { Engine, EngineInputs } from './Engine'
import { EngineLife } from './EngineLife'
import type { DeviceModule } from './modules'
import { createRecoveryLock } from './recoveryLock'

/**
 * The type requires all options, so a new option without a default here does not compile.
 */
const DEFAULT_INPUTS: EngineInputs = {
  enabled: false,
  channelName: null,
  appId: null,
  token: null,
  uid: null,
  mode: 'rtc',
  role: 'host',
  onTokenExpiring: null,
  nativeVoiceToken: null,
  confirmMediaSeat: null,
  isInRoom: true,
  meetingId: null,
  initialMicOn: true,
  initialCameraOn: true,
  microphoneAllowed: true,
  background: null,
  speakerMuted: false,
  audioHeld: false,
  videoEnabled: true,
  ownsPage: true,
  participants: {},
  presenceByUid: {},
  localDisplayName: null,
  localAvatar: null,
  greenRoomParticipants: [],
  runsRoom: false,
  heldBackTiles: null,
  onCaptionDraft: null,
  onTranscript: null,
}

/** The page's options with every default filled in. */
export function toEngineInputs(options: RealtimeSessionOptions): EngineInputs {
  // Options given as undefined are dropped, since spreading them would overwrite the defaults. `{
  // enabled: true, speakerMuted: undefined }` keeps `speakerMuted: false`, while an explicit null
  // or false still counts.
  const given = Object.entries(options).filter(([, value]) => value !== undefined)
  return { ...DEFAULT_INPUTS, ...Object.fromEntries(given) }
}

/** Stands in until the device's module is plugged in, which needs the engine to exist. */
const NO_DEVICE: DeviceModule = {
  isWanted: () => false,
  setWish: () => {},
  reconcile: async () => {},
  release: () => {},
  isBusy: () => false,
}

/** The shared state of a session, without any module. */
export function createEngine(inputs: Live<EngineInputs>): Engine {
  const life = new EngineLife()
  const state = createLiveRecord(IDLE_STATE)
  const engine: Engine = {
    inputs,
    state,
    life,
    events: {
      clientBound: createSignal(),
      joinStarting: createSignal(),
      teardown: createSignal(),
      sessionEnded: createSignal(),
      terminalRejoin: createSignal(),
      pageReturned: createSignal(),
      foregroundCheck: createSignal(),
      mediaWarning: createSignal(),
    },
    recoveryLock: createRecoveryLock(),
    tracks: { audioTrack: null, videoTrack: null },
    suspectTracks: new Set(),
    thermalLevel: createLive(0),
    media: null,
    client: null,
    token: inputs.get().token,
    microphone: { ...NO_DEVICE, actions: IDLE_ACTIONS },
    camera: { ...NO_DEVICE, actions: IDLE_ACTIONS },
    share: null,
    native: null,
    loadNative: async () => {},

    localUid: () => engine.client?.uid ?? inputs.get().uid,
    isAudience: () => inputs.get().mode === 'live' && inputs.get().role === 'audience',
    isConnected: () => engine.client?.connectionState === 'CONNECTED',
    // Voice mode holds the web client's sound only while the phone's engine carries no pictures. A
    // null `native` counts as carrying none.
    isAudioHeld: () =>
      inputs.get().audioHeld || (state.get().nativeVoiceMode && !engine.native?.carriesVideo),
    isAuthoritativeLocalTrack: (track) =>
      track === engine.tracks.audioTrack || track === engine.tracks.videoTrack,

    // `tracks` is a plain object, so changing it notifies nobody. The comparison avoids giving
    // `localUser` a new identity when both tracks are the same.
    showLocalTracks() {
      const { localUser } = state.get()
      const { audioTrack, videoTrack } = engine.tracks
      if (localUser && (localUser.audioTrack !== audioTrack || localUser.videoTrack !== videoTrack))
        state.patch({ localUser: { ...localUser, audioTrack, videoTrack } })
    },

    // Client and generation are remembered now and compared at each later call. A guard taken at
    // generation 4 stays false after a leave has made it 5, even when `isLeaving` is false again.
    guard() {
      const { client } = engine
      const { generation } = life
      return () => engine.client === client && life.generation === generation && !life.isLeaving
    },

    // Throws when neither source is ready. `MainClient.replace` builds before it drops, so a throw
    // leaves the client before it bound.
    buildClient() {
      if (engine.native?.carriesVideo) return engine.native.createClient()
      if (!engine.media) throw new Error('The media network is not loaded.')
      return engine.media.createClient({ mode: inputs.get().mode, codec: getWebVideoCodec() })
    },

    reconcileRemoteUsers: async () => {},
    async reconcileLocalPublish(reason) {
      await Promise.all([engine.microphone.reconcile(reason), engine.camera.reconcile(reason)])
    },
  }
  return engine
}
