import { setAudioSessionMeetingActive } from '@/lib/platform/audioSession'
import { hideSplashWhenReady, installNativeAppShell } from '@/lib/platform/phone/nativeAppShell'

installNativeAppShell()
void hideSplashWhenReady()
// A page that was closed in a meeting may have left the phone's sound in call mode.
void setAudioSessionMeetingActive(false).catch(() => {})
