/*
 * Turns the page's requests into named calls to the phone's media plugin, each with its own
 * arguments and time limit, and passes the plugin's events to handlers. One counter for the whole
 * module numbers the sessions: a caller draws a number, sends it along with its calls, and later
 * compares it to tell stale answers from current ones. Calls made through tryNativeVoice are those
 * that answer null on failure, while callNativeVoice leaves the error to the caller.
 */
import { recordOf, textOf } from '@protocol/fields'
import type { MediaUid } from '@protocol/mediaUids'
import { logger } from '@/lib/logging/logger'
import { getNativePlatform } from '@/lib/platform/device'
import { getNativeRuntime } from '@/lib/platform/nativePlugins'
import {
  callNativeVoice,
  NATIVE_CALL_TIMEOUT_MS,
  NATIVE_MEDIA_PLUGIN,
  NATIVE_SCREEN_CAPTURE_TIMEOUT_MS,
  tryNativeVoice,
} from '@/lib/platform/nativeVoice'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { FrameSize, NativeEvents, NativeRouteReport } from './nativeEvents'
import { prepareCamera, preparePermissions } from './permissions'

/** Opening a device may show one of the system's questions. */
const OPEN_TIMEOUT_MS = 60_000
const MUTE_TIMEOUT_MS = 30_000
const ROUTE_TIMEOUT_MS = 20_000
const SLOW_CALL_TIMEOUT_MS = 15_000
/**
 * Bounds only how long the caller waits: onReleased can still run when the engine answers after
 * this.
 */
const LEAVE_TIMEOUT_MS = 4_000

/**
 * Spread unchanged into the plugin's join request, so these field names are part of what the
 * engine receives.
 */
export interface NativeJoin {
  appId: string
  channel: string
  uid: MediaUid
  token: string
  session: number
  muted: boolean
  publish: boolean
  speakerOn: boolean
  noiseCleanup: boolean
  profile: 'live' | 'rtc'
  /** The engine also carries the camera and the others' pictures. */
  media: boolean
  camera: boolean
}

export interface CameraCapabilities {
  zoomMax?: number
  exposure?: boolean
  exposureStep?: number
  torch?: boolean
  beauty?: boolean
  virtualBackground?: boolean
}

interface Leaving {
  session?: number
  release?: boolean
  /** A failure is thrown instead of logged. */
  strict?: boolean
  /** Runs when the engine answers, however late. */
  onReleased?: () => void
}

/** The code of a failure of the phone's engine; empty when it has none. */
export const nativeCodeOf = (error: unknown): string => textOf(recordOf(error).code)

/**
 * Raised before it is returned, so the first session is 1. All users of the client share it, and a
 * new session anywhere outdates the one before.
 */
let latestSession = 0

/**
 * Returns nothing to unsubscribe with: aborting the signal is the way to stop listening.
 */
function on<Name extends keyof NativeEvents>(
  event: Name,
  handler: (details: NativeEvents[Name]) => void,
  signal: AbortSignal,
): void {
  if (!NATIVE_MEDIA_PLUGIN) return
  // Removal is asynchronous, so an event can still arrive after the abort; it is dropped here.
  const hear = (details: unknown) => signal.aborted || handler(recordOf(details) as NativeEvents[Name])
  void getNativeRuntime()
    ?.addPluginListener(NATIVE_MEDIA_PLUGIN, event, hear)
    .then((handle) => {
      const remove = () => void handle.remove().catch(() => {})
      // The signal may have aborted while the listener was being added. Its abort event is then
      // over and would not fire again, so the handle is removed directly.
      if (signal.aborted) remove()
      else signal.addEventListener('abort', remove)
    })
    .catch(() => {})
}

async function setRemoteVolume(uid: MediaUid, volume: number, session: number | null) {
  // Rounds and then limits the volume to 0 to 200: 33.6 becomes 34, 250 becomes 200 and -5 becomes
  // 0.
  const request = { session, uid: Number(uid), volume: Math.min(200, Math.max(0, Math.round(volume))) }
  try {
    // An empty answer becomes an object, so that null is left to mean failure.
    return (await callNativeVoice<{ uid?: number } | null>('setRemoteVolume', request)) ?? {}
  } catch (error) {
    logger.warn('[NativeVoice] setRemoteVolume failed:', errorMessageOf(error))
    return null
  }
}

const setTranslationAudio = (uid: MediaUid, listening: boolean, session: number) =>
  callNativeVoice('setTranslationAudio', { uid: Number(uid), listening, session })

/**
 * The phone's media engine, as the page calls it. Every call has a time limit. Those whose failure changes nothing
 * answer null; the others throw.
 */
export const NativeVoiceClient = {
  /** Begins a new session, which makes the answers and events of all earlier ones stale. */
  nextSession: (): number => ++latestSession,
  // A strict comparison, so null and undefined never count as the current session.
  isCurrentSession: (session: number | null | undefined): boolean => session === latestSession,
  /** Hears one of the engine's events until the signal aborts. */
  on,
  preparePermissions,
  prepareCamera,

  join: (join: NativeJoin, timeoutMs = OPEN_TIMEOUT_MS) =>
    callNativeVoice<{ publishing?: boolean; callAccessUnavailable?: boolean } | null>(
      'join',
      {
        ...join,
        callKit: isBuildFeatureEnabled('NATIVE_VOICE_CALLKIT'),
        permissionsPrepared: getNativePlatform() === 'android',
      },
      timeoutMs,
    ),
  // With strict the same call is made through the throwing variant. The release field is sent only
  // when it is true.
  leave: ({ session, release, strict, onReleased }: Leaving) =>
    (strict ? callNativeVoice : tryNativeVoice)(
      'leave',
      { session, ...(release && { release }) },
      LEAVE_TIMEOUT_MS,
      onReleased,
    ),
  // The two flags are left out of the request unless set. A resuming call gets the general time
  // limit instead of the longer-named mute limit.
  setMuted: (muted: boolean, { resume = false, auto = false } = {}) =>
    callNativeVoice<{ muted?: boolean; resumeRequested?: boolean } | null>(
      'setMuted',
      { muted, ...(resume && { resume }), ...(auto && { auto }) },
      resume ? NATIVE_CALL_TIMEOUT_MS : MUTE_TIMEOUT_MS,
    ),
  // Starting to publish may open the microphone and bring up a system question, hence the long
  // limit; stopping gets the general one. A null token is left out.
  setPublishing: (publish: boolean, token: string | null) =>
    callNativeVoice(
      'setPublishing',
      { publish, ...(token && { token }) },
      publish ? OPEN_TIMEOUT_MS : NATIVE_CALL_TIMEOUT_MS,
    ),
  renewToken: (token: string) => tryNativeVoice('renewToken', { token }),

  setRoute: (kind: string, { allowExternal = false } = {}) =>
    callNativeVoice<NativeRouteReport | null>('setRoute', { kind, allowExternal }, ROUTE_TIMEOUT_MS),
  getRoute: () => tryNativeVoice<NativeRouteReport>('getRoute'),
  setPlaybackMuted: (muted: boolean) => tryNativeVoice('setPlaybackMuted', { muted }),
  /** Returns whether the engine took it. */
  setNoiseCleanup: async (enabled: boolean): Promise<boolean> => {
    // A failure is swallowed and a success may carry no value, so the callback records that the
    // engine answered. An answer after the time limit cannot change the false already returned.
    let isTaken = false
    await tryNativeVoice('setNoiseCleanup', { enabled }, NATIVE_CALL_TIMEOUT_MS, () => (isTaken = true))
    return isTaken
  },
  setRemoteVolume,
  setTranslationAudio,
  async silenceVoiceOnlyTranslation(uid: MediaUid, session: number): Promise<void> {
    // A newer session has begun, and this request must not touch its sound.
    if (session !== latestSession) return
    // Started without waiting, so that setting the volume to 0 is not held up by it. The catch is
    // attached at once, so a failure is logged and never rejects the await below. With another
    // plugin this is just false.
    const stopListening =
      NATIVE_MEDIA_PLUGIN === 'NativeMeeting' &&
      setTranslationAudio(uid, false, session).catch((error: unknown) =>
        logger.warn('[NativeVoice] voice-only translation mute failed', errorMessageOf(error)),
      )
    // Logs its own failures instead of throwing, so the wait for stopListening is always reached.
    await setRemoteVolume(uid, 0, session)
    await stopListening
  },

  // Only switching on can meet a system question, so only that gets the long limit.
  setCamera: (isOn: boolean) =>
    callNativeVoice('setCamera', { on: isOn }, isOn ? OPEN_TIMEOUT_MS : NATIVE_CALL_TIMEOUT_MS),
  flipCamera: () => callNativeVoice('flipCamera'),
  /** Shows the camera before a call, whose engine has to know the application. */
  startPreview: (appId: string) => callNativeVoice('startPreview', { appId }, OPEN_TIMEOUT_MS),
  stopPreview: () => tryNativeVoice('stopPreview'),
  setVideoEncoder: (encoder: FrameSize & { fps: number }) => callNativeVoice('setVideoEncoder', encoder),
  getCameraCapabilities: () => callNativeVoice<CameraCapabilities>('getCameraCapabilities'),
  setCameraControl: (control: object) => callNativeVoice('setCameraControl', control),
  setVideoEffects: (effects: object) =>
    callNativeVoice<{ backgrounds?: boolean } | null>('setVideoEffects', effects, SLOW_CALL_TIMEOUT_MS),

  setRemoteVideo: (uid: number, subscribed: boolean, streamType: 'high' | 'low' = 'high') =>
    callNativeVoice('setRemoteVideo', { uid, subscribed, streamType }),
  setTiles: (tiles: readonly object[]) => callNativeVoice('setTiles', { tiles }),
  // The default size describes an upright 9 to 16 picture.
  setPictureInPicture: (armed: boolean, width = 9, height = 16) =>
    tryNativeVoice('setPictureInPicture', { armed, width, height }),

  startScreenCapture: () => callNativeVoice('startScreenCapture', {}, NATIVE_SCREEN_CAPTURE_TIMEOUT_MS),
  stopScreenCapture: () => callNativeVoice('stopScreenCapture'),
  // Unlike in setPublishing, a null token is sent as null and not left out.
  joinScreenShare: (credentials: { token: string | null; channel: string; uid: number }) =>
    callNativeVoice('joinScreenShare', credentials, SLOW_CALL_TIMEOUT_MS),
  // Belongs to the screen share alone. Unlike renewToken it throws, so the caller has to handle a
  // failure.
  renewScreenToken: (token: string) => callNativeVoice('renewScreenToken', { token }),
  leaveScreenShare: () => callNativeVoice('leaveScreenShare'),
}
