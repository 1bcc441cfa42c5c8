/*
 * Wires the modules of a session around one shared engine and exposes its state, its options and a
 * start function. Construction only connects things; `start` begins to follow the inputs, and
 * whenever they name another channel the engine leaves the old one and joins the new one. Code for
 * the upkeep of a running client and for the phone's own engine is imported later, when it is
 * first needed. The order of construction matters, because later modules take earlier ones as
 * arguments or read them from the engine.
 */
import { createLiveRecord, type Live } from '@/lib/live/Live'
import { isNativeVoiceAvailable } from '@/lib/platform/nativeVoice'
import { createScreenShare } from '@/realtime/local-media/screen/client/createScreenShare'
import { followRole } from '@/realtime/local-media/screen/client/followRole'
import { resetStageAudio } from '@/realtime/playback/stageAudio'
import { createEngine, toEngineInputs } from './core/createEngine'
import type { Engine, EngineInputs } from './core/Engine'
import { followWith } from './core/followWith'
import { MainClient } from './core/MainClient'
import { installDevices } from './devices/installDevices'
import { installObservers } from './diagnostics/installObservers'
import { ChannelJoining } from './joining/ChannelJoining'
import { Leaving } from './joining/Leaving'
import { Receiving } from './receiving/Receiving'
import { ConnectionRecovery, type ChannelModules } from './recovery/ConnectionRecovery'
import { keepTokenFresh } from './recovery/keepTokenFresh'
import { NetworkRejoin } from './recovery/NetworkRejoin'
import { createPlaybackActions } from './session/createPlaybackActions'
import type { RealtimeSession } from './session/RealtimeSession'
import type { RealtimeSessionOptions } from './session/RealtimeSessionOptions'
import { showSession } from './session/showSession'
import { followTranscript } from './transcript/followTranscript'

/** The media engine of one live page. */
export interface SessionEngine {
  readonly session: Live<RealtimeSession>
  readonly setOptions: (options: RealtimeSessionOptions) => void
  /**
   * From now on the engine is in the channel that its options name. Returns the function that stops
   * it.
   */
  readonly start: () => () => void
}

/** Puts the engine's modules together. Nothing happens before `start`. */
export function createSessionEngine(options: RealtimeSessionOptions): SessionEngine {
  const inputs = createLiveRecord(toEngineInputs(options))
  const engine = createEngine(inputs)
  engine.share = createScreenShare(engine)
  followRole(engine)
  installDevices(engine)
  const receiving = new Receiving(engine)
  engine.reconcileRemoteUsers = receiving.reconcileRemoteUsers
  const channel = createChannelModules(engine)
  followWith(engine.events.clientBound, async () => {
    const { careForClient } = await import('./care')
    return (binding) => careForClient(engine, receiving, channel, binding)
  })
  const { joining, leaving } = channel
  // Needs the devices in place: the default device ignores `setWish`, and an unchanged choice is
  // not sent a second time.
  followInitialWishes(engine)
  installObservers(engine)
  if (isNativeVoiceAvailable()) offerNativeMedia(engine, receiving, channel)

  const session = showSession(engine, receiving, {
    ...actionsOfCurrent(() => engine.microphone.actions),
    ...actionsOfCurrent(() => engine.camera.actions),
    ...engine.share.actions,
    ...createPlaybackActions(engine),
    ...followTranscript(engine),
    joinChannel: joining.joinChannel,
    rejoinFromTerminal: joining.rejoinFromTerminal,
    beginTeardown: leaving.beginTeardown,
    leaveChannel: leaving.leaveChannel,
    awaitNativeMeetingInactive: leaving.awaitNativeMeetingInactive,
    setDesiredVideoUids: receiving.setDesiredVideoUids,
  })
  return {
    session,
    // The inputs are completed again each time, so an option missing from `next` returns to its
    // default instead of keeping its last value.
    setOptions: (next) => inputs.patch(toEngineInputs(next)),
    start: () => followChannel(engine, channel),
  }
}

/** Actions that keep their identity while the module behind them is exchanged, as it is in the phone app. */
function actionsOfCurrent<Actions extends object>(current: () => Actions): Actions {
  // The module is looked up at each call, so a caller that kept the function reaches the present
  // one. A name that the present module lacks returns undefined.
  const forward =
    (name: string) =>
    (...details: unknown[]) =>
      (current() as Record<string, (...details: unknown[]) => unknown>)[name]?.(...details)
  // The names are fixed here, once; an action that only a later module has is not forwarded.
  return Object.fromEntries(Object.keys(current()).map((name) => [name, forward(name)])) as Actions
}

/** The phone's own engine is loaded by the first join, and nowhere but in the phone app. */
function offerNativeMedia(engine: Engine, receiving: Receiving, { joining, leaving }: ChannelModules) {
  const rejoinWithNewClient = () => {
    leaving.leaveForChange()
    joining.start()
  }
  engine.loadNative = async () => {
    const { NativeMedia } = await import('@/realtime/local-media/native/NativeMedia')
    // Assigned after the import, so two overlapping calls still create one instance: the second
    // finds the field filled.
    engine.native ??= new NativeMedia(engine, { showLevels: receiving.showNativeLevels, rejoinWithNewClient })
  }
}

function createChannelModules(engine: Engine): ChannelModules & { connection: ConnectionRecovery } {
  const mainClient = new MainClient(engine)
  const joining = new ChannelJoining(engine, mainClient)
  const leaving = new Leaving(engine, mainClient, joining)
  const rejoin = new NetworkRejoin(engine, mainClient, leaving)
  const modules = { mainClient, joining, leaving, rejoin }
  const connection = new ConnectionRecovery(engine, modules)
  keepTokenFresh(engine, rejoin)
  return { ...modules, connection }
}

/** The prejoin's choices count until the first join begins; from then on the user's presses do. */
function followInitialWishes(engine: Engine) {
  const { inputs, events } = engine
  // The last choice sent. It starts empty, which matches no pair, so the first call always reaches
  // the devices.
  let applied = ''
  const apply = () => {
    const { initialMicOn, initialCameraOn, microphoneAllowed } = inputs.get()
    // With `initialMicOn` true but `microphoneAllowed` false the pair reads "false true" for a
    // host with the camera on. A member of a live audience gets "false false".
    const isMicOn = initialMicOn && microphoneAllowed && !engine.isAudience()
    const isCameraOn = initialCameraOn && !engine.isAudience()
    if (applied === `${isMicOn} ${isCameraOn}`) return
    applied = `${isMicOn} ${isCameraOn}`
    engine.microphone.setWish(isMicOn)
    engine.camera.setWish(isCameraOn)
  }
  apply()
  // `inputs.subscribe` returns the function that ends the subscription, and that function is the
  // listener here. The first join therefore stops later option changes from overriding the user's
  // presses.
  events.joinStarting.subscribe(inputs.subscribe(apply))
}

/** Names the channel that the inputs ask for; a change of it means leaving and joining. */
const channelKeyOf = ({ enabled, appId, channelName, mode }: EngineInputs) =>
  enabled && appId && channelName ? JSON.stringify([appId, channelName, mode]) : null

function followChannel(engine: Engine, { mainClient, joining, leaving }: ChannelModules): () => void {
  let current: { key: string; page: AbortController } | null = null
  const moveTo = (key: string | null) => {
    // Runs on any change of the inputs, but only a different key goes on. A new token or role
    // keeps the key, while `mode` going from "rtc" to "live" changes it and causes a leave and a
    // join.
    if (key === (current?.key ?? null)) return
    const before = current
    current = key === null ? null : { key, page: new AbortController() }
    before?.page.abort()
    if (before) leaving.leaveForChange()
    if (!current) return
    // The engine may still hold the token of the channel before, so the join must start from the
    // one in the inputs.
    engine.token = engine.inputs.get().token
    leaving.followPage(current.page.signal)
    joining.start()
  }
  const follow = () => moveTo(channelKeyOf(engine.inputs.get()))

  engine.life.isMounted = true
  const stopFollowing = engine.inputs.subscribe(follow)
  follow()
  // Following stops first, so that a change of options during the stop cannot join again.
  // `moveTo(null)` then ends the page's signal and leaves, if there was a channel, and after that
  // the main client is dropped.
  return () => {
    stopFollowing()
    moveTo(null)
    mainClient.drop()
    engine.life.isMounted = false
    // Sound is shared by the page, so an engine that does not own the page leaves it alone.
    if (!engine.media || !engine.inputs.get().ownsPage) return
    resetStageAudio()
    engine.media.closeAudioContext?.()
  }
}
