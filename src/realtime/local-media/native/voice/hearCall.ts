/*
 * Subscribes to the engine's events for one call and turns them into changes of the session's
 * state, mute, routes and levels. The events pass through one filter on the session, so a late
 * event of an earlier call changes nothing here. A state event with `failed` takes the call off
 * `voice` and then decides who brings it back: the session's rejoin, a tap, or a new start at
 * once. Interruptions carry a sequence number, and stale ones are dropped before they reach the
 * state.
 */
import { isTranslationVoiceUid } from '@protocol/mediaUids'
import { addDiagnosticBreadcrumb, captureDiagnosticMessage } from '@/lib/logging/diagnostics'
import { logger } from '@/lib/logging/logger'
import type { NativeEvents, NativeInterruption } from '../bridge/nativeEvents'
import { NativeVoiceClient } from '../bridge/NativeVoiceClient'
import type { NativeVoice } from './NativeVoice'
import { fetchNativeVoiceCredentials } from './voiceCredentials'
import { VOICE_ERRORS } from './voiceNotices'

/** Follows what the engine tells of the call, until the signal aborts. */
export function hearCall(voice: NativeVoice, signal: AbortSignal): void {
  // Compares with `voice.session` as it is when the event comes, so the same subscriptions go on
  // serving after a restart. An event without a session counts as one of the current call.
  const hear = <Name extends keyof NativeEvents>(
    event: Name,
    handler: (details: NativeEvents[Name]) => unknown,
  ) =>
    NativeVoiceClient.on(
      event,
      (details) => (details.session ?? voice.session) === voice.session && handler(details),
      signal,
    )
  let lastSeq = -Infinity

  hear('callAvailable', () => voice.starter.hearCallAvailable())
  hear('state', (event) => hearState(voice, event))
  hear('micState', (event) => hearMicrophone(voice, event))
  hear('interruption', (event) => {
    // An event without `seq` counts as Infinity here, so it passes and leaves `lastSeq` as it was.
    // After 2 has been heard, a late 1 is dropped and 3 passes.
    if (typeof event.began !== 'boolean' || (event.seq ?? Infinity) <= lastSeq) return
    lastSeq = event.seq ?? lastSeq
    hearInterruption(voice, event)
  })
  hear('error', ({ sdkReason }) =>
    captureDiagnosticMessage('Native voice SDK error', {
      level: 'warning',
      extra: { sdkReason, session: voice.session },
    }),
  )
  hear('route', (route) => {
    silenceTranslatedVoices(voice)
    logger.info('[NativeVoice] audio-route', route.kind)
    voice.routes.show(route)
  })
  hear('tokenWillExpire', () => renewVoiceToken(voice))
  hear('volumes', ({ speakers = [] }) => voice.levels.hear(speakers))
}

/** Beside a web client the page plays translated voices itself, so the engine must not. */
export function silenceTranslatedVoices({ engine, mediaClient, call, session }: NativeVoice): void {
  if (mediaClient || !call) return
  // Goes by the users of the page's own client, and does not wait for the engine's answers.
  for (const { uid } of engine.client?.remoteUsers ?? [])
    if (isTranslationVoiceUid(uid)) void NativeVoiceClient.silenceVoiceOnlyTranslation(uid, session)
}

function hearState(voice: NativeVoice, { state, reason, sdkReason }: NativeEvents['state']) {
  const { engine, mediaClient } = voice
  const data = { state, reason, sdkReason, session: voice.session }
  const hasFailed = state === 'failed'
  addDiagnosticBreadcrumb({ category: 'native-voice', level: hasFailed ? 'error' : 'info', data })
  if (hasFailed) captureDiagnosticMessage('Native voice engine failed', { level: 'warning', extra: data })
  // The report above comes first, so a failure is recorded even when no call is left to act on.
  if (!voice.call) return
  if (!hasFailed) return engine.state.patch({ nativeVoiceState: state })

  logger.warn('[NativeVoice] engine failed', { reason })
  // Cleared before the patches below: a publishing switch still under way compares `voice.call`
  // with its own call and stops, and a second failure ends at the check above.
  voice.call = null
  voice.clearInterruption()
  // A native client that has lost its connection is brought back by the session's rejoin.
  const isReconnectable = reason === 'connection' && mediaClient !== null
  engine.state.patch({
    microphonePendingOn: false,
    nativeVoiceState: isReconnectable ? 'reconnecting' : 'failed',
  })
  if (isReconnectable) engine.state.patch({ nativeVoiceNeedsReconnect: false })
  if (reason === 'ended') voice.awaitReconnect(VOICE_ERRORS.paused)
  if (reason === 'mute-failed') voice.awaitReconnect(VOICE_ERRORS.stayedOff)
  mediaClient?.markEngineDown()
  const isFinal = reason === 'ended' || reason === 'mute-failed' || reason === 'banned'
  // With the reason `connection` and no native client, nothing else rejoins, so the engine is
  // started again here. `ended`, `mute-failed` and `banned` stay down.
  if (!isFinal && !isReconnectable) void voice.starter.startNativeVoice()
}

function hearMicrophone(voice: NativeVoice, { muted, reason }: NativeEvents['micState']) {
  if (!voice.call || typeof muted !== 'boolean') return
  if (reason) logger.warn('[NativeVoice] mic state', { muted, reason })
  // A failed capture counts as an interruption and not as a mute, so the state it reports is not
  // applied.
  if (reason?.startsWith('capture-failed'))
    voice.engine.state.patch({ microphonePendingOn: false, nativeVoiceInterrupted: true })
  else void voice.mute.applyNativeMuteState(muted)
}

function hearInterruption(voice: NativeVoice, event: NativeInterruption) {
  const { began = false, systemMuted = false, ownershipBegan, sdkState, sdkReason } = event
  // Read before the patch overwrites it, because the routes need both the old and the new value.
  const wasInterrupted = voice.facts.nativeVoiceInterrupted
  const isInterrupted = began || systemMuted
  const data = { began, sdkState, sdkReason, session: voice.session }
  addDiagnosticBreadcrumb({ category: 'native-voice.interruption', data })
  // `ownershipBegan: false` wins over `began: true`: the voice is then interrupted, but not by a
  // call. The end of an interruption leaves `microphonePendingOn` alone.
  voice.engine.state.patch({
    nativeVoiceInterrupted: isInterrupted,
    nativeVoiceSystemMuted: systemMuted,
    nativeVoiceCallInterrupted: ownershipBegan ?? began,
    ...(isInterrupted && { microphonePendingOn: false }),
  })
  voice.routes.onInterruption(event, wasInterrupted)
  if (ownershipBegan) voice.levels.clear()
}

/** A native client renews its token by itself. */
async function renewVoiceToken(voice: NativeVoice) {
  if (voice.mediaClient) return
  // Taken before the request, so that a token which arrives after the call has changed is not
  // handed to the engine.
  const isCurrent = voice.guard()
  const { token } = await fetchNativeVoiceCredentials(voice)
  if (token && isCurrent()) await NativeVoiceClient.renewToken(token)
}
