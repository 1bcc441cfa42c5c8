import { recordOf } from '@protocol/fields'
import type { AudioEngineReport } from '@protocol/room/events'
import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { getNativePlatform, isNativeApp } from '@/lib/platform/device'
import { getNativeVoiceUnavailableReason, tryNativeVoice } from '@/lib/platform/nativeVoice'
import { getNativeAppVersion } from '@/lib/platform/phone/nativeAppPlugin'
import { WEB_BUILD_INFO } from '@/lib/settings/buildEnv'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import type { Studio } from '../state/Studio'
import { watchAll } from '../state/watch'

const REPORT_EVERY_MS = 15_000
const OWNERSHIP_FIELDS = [
  'active',
  'held',
  'interrupted',
  'otherCall',
  'captureInterrupted',
  'sdkAudioEnabled',
  'sdkCaptureEnabled',
]
const ROUTE_FIELDS = ['outputVolume', 'sdkLocalAudioState', 'userMuted', 'callKitOwnerUUID', 'callKitCalls']

function modeOf({ nativeVoiceMode, nativeVoiceState }: RealtimeSession): AudioEngineReport['mode'] {
  if (nativeVoiceMode) return nativeVoiceState === 'live' ? 'native' : 'native-starting'
  return isNativeApp() ? 'web-fallback' : 'web'
}

function readEngine(session: RealtimeSession) {
  const mode = modeOf(session)
  const fallbackReason =
    mode === 'web-fallback'
      ? (session.nativeVoiceFallbackReason ?? getNativeVoiceUnavailableReason() ?? 'native-not-selected')
      : null
  return {
    mode,
    fallbackReason,
    routeKind: session.nativeAudioRoute?.kind ?? null,
    interrupted: session.nativeVoiceInterrupted,
  }
}

const pick = (record: Record<string, unknown>, names: string[]) =>
  Object.fromEntries(names.map((name) => [name, record[name]]))

/** The system's audio session, which only the phone's own engine on iOS can tell. */
async function readAudioSession(mode: AudioEngineReport['mode']): Promise<AudioEngineReport['audioSession']> {
  const answer =
    mode.startsWith('native') && getNativePlatform() === 'ios' && (await tryNativeVoice('getRoute'))
  if (!answer) return null
  const route = recordOf(answer)
  return {
    ...pick(route, ROUTE_FIELDS),
    ...pick(recordOf(route.ownership), OWNERSHIP_FIELDS),
    category: route.audioCategory,
    mode: route.audioMode,
  }
}

/** Tells the room which engine carries this page's audio: after the join, at each change, and at intervals. */
export function reportAudioEngine({ media, room }: Studio, signal: AbortSignal): void {
  const runs = createStillWanted(signal)
  const read = () => {
    const { socket, meetingId, isRoomJoinConfirmed } = room.get()
    return {
      socket,
      meetingId,
      isInside: isRoomJoinConfirmed && media.get().joined,
      ...readEngine(media.get()),
    }
  }
  const report = async ({ socket, meetingId, isInside, ...engine }: ReturnType<typeof read>) => {
    const run = runs.begin()
    if (!socket || !meetingId || !isInside) return
    do {
      const [app, audioSession] = await Promise.all([getNativeAppVersion(), readAudioSession(engine.mode)])
      if (run.aborted) return
      socket.emit('meeting-state:audio-engine', {
        meetingId,
        ...engine,
        platform: getNativePlatform(),
        shellVersion: app?.app_version ?? null,
        shellBuild: app?.app_build ?? null,
        webBuild: WEB_BUILD_INFO.id,
        audioSession,
      })
    } while (await wait(REPORT_EVERY_MS, run))
  }
  watchAll([media, room], read, (facts) => void report(facts), signal)
}
