import { APP_STATE_EVENT, type AppStateDetail } from '@/lib/platform/phone/appStateEvents'
import { createNativeKeepAwake } from '@/lib/platform/wake-lock/nativeKeepAwake'
import { createWebWakeLock } from '@/lib/platform/wake-lock/webWakeLock'

export { isNativeKeepAwakeAvailable } from '@/lib/platform/wake-lock/nativeKeepAwake'

/** Keeps the screen on while a meeting wants it: through the phone app where it can, else through the browser. */
function createMeetingWakeLock() {
  let isWanted = false
  let isHidden = false
  let isFollowingPage = false

  const isActive = () => isWanted && !isHidden
  const web = createWebWakeLock({ isNeeded: () => isActive() && !native.isOn() })
  const native = createNativeKeepAwake({
    isActive,
    onUnconfirmed: () => void web.requestWebWakeLock(),
    onConfirmed() {
      web.stopRetries()
      web.releaseWebWakeLock()
    },
  })

  function keepOn(): void {
    if (native.isUsable()) native.setNativeKeepAwake(true)
    else void web.requestWebWakeLock()
  }

  function letGo(): void {
    stopFollowingVisibility()
    native.stopRetries()
    web.stopRetries()
    web.releaseWebWakeLock()
    if (!native.isUsable() || native.isOff()) return
    followPage()
    native.setNativeKeepAwake(false)
  }

  function resume(): void {
    if (!isActive()) return
    web.renewRetries()
    if (native.isUsable() && native.isOn()) return
    native.resetEnableRetries()
    keepOn()
  }

  const resumeWhenVisible = () => {
    if (document.visibilityState === 'visible') resume()
  }
  const resumeWithApp = (event: Event) => {
    if ((event as CustomEvent<AppStateDetail | null>).detail?.isActive === true) resume()
  }

  function followVisibility(): void {
    document.addEventListener('visibilitychange', resumeWhenVisible)
    window.addEventListener(APP_STATE_EVENT, resumeWithApp)
  }

  function stopFollowingVisibility(): void {
    document.removeEventListener('visibilitychange', resumeWhenVisible)
    window.removeEventListener(APP_STATE_EVENT, resumeWithApp)
  }

  /** A page that the browser stores wants the screen on again when it returns; others are over. */
  function hide({ persisted }: PageTransitionEvent): void {
    isHidden = true
    if (!persisted) isWanted = false
    letGo()
  }

  function show({ persisted }: PageTransitionEvent): void {
    if (!isHidden && !persisted) return
    isHidden = false
    native.renewDocument()
    if (!isWanted) return
    web.renewRetries()
    followVisibility()
    keepOn()
  }

  function followPage(): void {
    if (isFollowingPage) return
    isFollowingPage = true
    window.addEventListener('pagehide', hide)
    window.addEventListener('pageshow', show)
  }

  return {
    hold(): void {
      if (typeof document === 'undefined') return
      const isHeldAlready = isActive() && native.isOn()
      isWanted = true
      isHidden = false
      web.renewRetries()
      native.stopRetries()
      followPage()
      followVisibility()
      if (!isHeldAlready) keepOn()
    },
    release(): void {
      isWanted = false
      letGo()
    },
    /** After a reload in mid-meeting, the phone still keeps the screen on: this ends that. */
    endEarlier(): void {
      if (isWanted || !native.isUsable() || native.isOff()) return
      followPage()
      native.setNativeKeepAwake(false)
    },
  }
}

let meetingWakeLock: ReturnType<typeof createMeetingWakeLock> | undefined
const getMeetingWakeLock = () => (meetingWakeLock ??= createMeetingWakeLock())

/** Keeps the screen on until `releaseMeetingWakeLock`. */
export const holdMeetingWakeLock = (): void => getMeetingWakeLock().hold()

export const releaseMeetingWakeLock = (): void => getMeetingWakeLock().release()

/** Ends what an earlier page left on. The phone app's start calls it. */
export const ensureKeepAwakeOffAtStart = (): void => getMeetingWakeLock().endEarlier()
