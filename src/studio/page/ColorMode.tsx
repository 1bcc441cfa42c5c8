import { useEffect } from 'react'
import { useLive } from '@/lib/live/useLive'
import { useMediaQuery } from '@/lib/look/mediaQueries'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'

/** Gives the whole document the Studio's own color mode while the page stands, so that menus and dialogs follow. */
export function ColorMode() {
  const mode = useLive(studioSettings, ({ colorMode }) => colorMode)
  const prefersLight = useMediaQuery('(prefers-color-scheme: light)')
  const isDark = mode === 'auto' ? !prefersLight : mode === 'dark'
  useEffect(() => {
    const { classList } = document.documentElement
    const wasDark = classList.contains('dark')
    classList.toggle('dark', isDark)
    return () => void classList.toggle('dark', wasDark)
  }, [isDark])
  return null
}
