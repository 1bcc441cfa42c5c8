import { hideSplashWhenReady, installNativeAppShell } from '@/lib/platform/phone/nativeAppShell'

installNativeAppShell()
void hideSplashWhenReady()
