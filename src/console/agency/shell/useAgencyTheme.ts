/*
 * Keeps the portal's light or dark choice in local storage and in React state. The state is read
 * from storage at the start, and a toggle updates both.
 */
import { useEffect, useState } from 'react'
import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'

type AgencyTheme = 'light' | 'dark'

const THEME_KEY = 'halvo-agency-theme'

/**
 * Nothing stored means dark; a stored text other than 'dark' means light.
 */
const readAgencyTheme = (): AgencyTheme =>
  (readStorageItem('localStorage', THEME_KEY) || 'dark') === 'dark' ? 'dark' : 'light'

const writeAgencyTheme = (theme: AgencyTheme) => writeStorageItem('localStorage', THEME_KEY, theme)

/** The portal's own look, which all of its windows share, and the way to switch it. */
export function useAgencyTheme(): [theme: AgencyTheme, toggle: () => void] {
  const [theme, setTheme] = useState(readAgencyTheme)
  useEffect(() => {
    // Browsers send this event to the other windows only, which is why toggle sets its own state
    // as well.
    const follow = () => setTheme(readAgencyTheme())
    window.addEventListener('storage', follow)
    return () => window.removeEventListener('storage', follow)
  }, [])

  function toggle() {
    const next = theme === 'dark' ? 'light' : 'dark'
    writeAgencyTheme(next)
    setTheme(next)
  }
  return [theme, toggle]
}
