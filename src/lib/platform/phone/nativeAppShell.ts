import { getNativePlatform, isNativeApp } from '@/lib/platform/device'
import { isNativePluginAvailable, registerNativePlugin } from '@/lib/platform/nativePlugins'
import {
  APP_STATE_EVENT,
  CAPTURE_STATE_EVENT,
  type AppStateDetail,
} from '@/lib/platform/phone/appStateEvents'
import { canListenToNativeAppEvents, NativeAppPlugin } from '@/lib/platform/phone/nativeAppPlugin'
import { installNativeWindows } from '@/lib/platform/phone/nativeWindows'
import { ensureKeepAwakeOffAtStart } from '@/lib/platform/wakeLock'

const APP_BACKGROUND = '#020817'
const SPLASH_FADE_MS = 250
const FRAME_MS = 16

const KeyboardPlugin = registerNativePlugin<{
  methods: { setAccessoryBarVisible: (bar: { isVisible: boolean }) => void }
}>('Keyboard')

const StatusBarPlugin = registerNativePlugin<{
  methods: {
    setOverlaysWebView: (bar: { overlay: boolean }) => void
    setStyle: (bar: { style: 'DARK' | 'LIGHT' }) => void
    setBackgroundColor: (bar: { color: string }) => void
  }
}>('StatusBar')

/** The status bar together with the bar of gestures or buttons at the bottom. */
const SystemBarsPlugin = registerNativePlugin<{
  methods: { setStyle: (bars: { style: 'DARK' | 'LIGHT' }) => void }
}>('SystemBars')

const SplashScreenPlugin = registerNativePlugin<{
  methods: { hide: (fade: { fadeOutDuration: number }) => void }
}>('SplashScreen')

/** Ignores a failed call: without the plugin, the phone only lacks this one thing. */
const attempt = (call: Promise<unknown>): void => void call.catch(() => {})

function dressPhone(): void {
  document.documentElement.classList.add('native-app')
  if (getNativePlatform() === 'ios') attempt(KeyboardPlugin.setAccessoryBarVisible({ isVisible: false }))
  attempt(StatusBarPlugin.setOverlaysWebView({ overlay: false }))
  attempt(StatusBarPlugin.setStyle({ style: 'DARK' }))
  attempt(StatusBarPlugin.setBackgroundColor({ color: APP_BACKGROUND }))
  if (isNativePluginAvailable('SystemBars')) attempt(SystemBarsPlugin.setStyle({ style: 'DARK' }))
}

function announceState(attribute: string, eventName: string, isActive: boolean): void {
  document.documentElement.setAttribute(attribute, isActive ? 'active' : 'background')
  window.dispatchEvent(new CustomEvent<AppStateDetail>(eventName, { detail: { isActive } }))
}

const setAppState = (isActive: boolean) => announceState('data-native-app-state', APP_STATE_EVENT, isActive)
const setCaptureState = (isActive: boolean) =>
  announceState('data-native-capture-state', CAPTURE_STATE_EVENT, isActive)

/**
 * On iOS, a system dialog over the app makes it inactive, but camera and microphone go on. They
 * stop only when the app is paused.
 */
function followAppState(): void {
  if (!canListenToNativeAppEvents()) return
  const isIos = getNativePlatform() === 'ios'
  attempt(
    NativeAppPlugin.addListener('appStateChange', ({ isActive }) => {
      setAppState(isActive)
      if (!isIos) setCaptureState(isActive)
    }),
  )
  if (!isIos) return
  attempt(NativeAppPlugin.addListener('pause', () => setCaptureState(false)))
  attempt(NativeAppPlugin.addListener('resume', () => setCaptureState(true)))
}

let isShellInstalled = false

/** Makes the page at home in the phone app. To be called at start; elsewhere it does nothing. */
export function installNativeAppShell(): void {
  if (isShellInstalled || !isNativeApp()) return
  isShellInstalled = true
  dressPhone()
  ensureKeepAwakeOffAtStart()
  followAppState()
  installNativeWindows()
}

function nextFrame(): Promise<void> {
  return new Promise((resolve) => {
    if (typeof requestAnimationFrame === 'function') requestAnimationFrame(() => resolve())
    else setTimeout(resolve, FRAME_MS)
  })
}

let isSplashLeaving = false

/** Fades the phone app's splash screen out once the page has painted, or when that takes too long. */
export async function hideSplashWhenReady(timeoutMs = 3000): Promise<void> {
  if (isSplashLeaving || !isNativeApp()) return
  isSplashLeaving = true
  const painted = nextFrame().then(nextFrame)
  await Promise.race([painted, new Promise((resolve) => setTimeout(resolve, timeoutMs))])
  attempt(SplashScreenPlugin.hide({ fadeOutDuration: SPLASH_FADE_MS }))
}
