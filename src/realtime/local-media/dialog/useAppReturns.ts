import { useEffect, useEffectEvent } from 'react'
import { APP_STATE_EVENT, type AppStateDetail } from '@/lib/platform/phone/appStateEvents'

/** Calls back when the phone app comes to the front again, such as from the system's permission settings. */
export function useAppReturns(onReturn: () => void): void {
  const onState = useEffectEvent((event: Event) => {
    if ((event as CustomEvent<AppStateDetail>).detail.isActive) onReturn()
  })
  useEffect(() => {
    const listener = (event: Event) => onState(event)
    window.addEventListener(APP_STATE_EVENT, listener)
    return () => window.removeEventListener(APP_STATE_EVENT, listener)
  }, [])
}
