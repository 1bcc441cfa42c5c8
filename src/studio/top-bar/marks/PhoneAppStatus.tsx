import { useEffect, useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { getNativeAppVersion, type NativeAppVersion } from '@/lib/platform/phone/nativeAppPlugin'
import { WEB_BUILD_INFO } from '@/lib/settings/buildEnv'
import type { RealtimeSession } from '@/realtime/engine/session/RealtimeSession'
import { useStudio } from '../../state/useStudio'
import { phoneAudioLine } from '../topBarWords'
import { StatusMark } from './StatusMark'

function BuildLine() {
  const t = useTranslation()
  const [app, setApp] = useState<NativeAppVersion | null>(null)
  useEffect(() => void getNativeAppVersion().then(setApp), [])
  if (!app) return null
  return (
    <p data-testid="native-build-info" className="text-xs text-muted-foreground">
      {t('Version')} {app.app_version} ({app.app_build})
      <br />
      {t('Studio')} {(WEB_BUILD_INFO.commit || WEB_BUILD_INFO.id).slice(0, 12)}
    </p>
  )
}

function audioModeOf({ nativeVoiceFallbackReason, nativeVoiceState }: RealtimeSession) {
  if (nativeVoiceFallbackReason) return 'web-fallback'
  return nativeVoiceState === 'live' ? 'native' : 'connecting'
}

/** What the phone app's audio is doing, and which app and page these are. */
export default function PhoneAppStatus() {
  const t = useTranslation()
  const audio = useLive(useStudio().media, (session) => ({
    mode: audioModeOf(session),
    isInUse: session.nativeVoiceMode || session.nativeVoiceFallbackReason !== null,
    failed: session.nativeVoiceState === 'failed',
    permissionPending: session.nativeVoiceState === 'permissions',
    interrupted: session.nativeVoiceInterrupted,
    callInterrupted: session.nativeVoiceCallInterrupted,
    systemMuted: session.nativeVoiceSystemMuted,
    fallbackReason: session.nativeVoiceFallbackReason,
  }))
  return (
    <div className="flex flex-col items-center gap-2 pb-5 text-center">
      {audio.isInUse && (
        <StatusMark
          role="status"
          tone={audio.mode === 'native' && !audio.interrupted ? 'success' : 'warning'}
          title={audio.fallbackReason ?? t('Audio is handled by this phone')}
        >
          {t(phoneAudioLine(audio))}
        </StatusMark>
      )}
      <BuildLine />
    </div>
  )
}
