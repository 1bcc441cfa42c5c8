import { useEffect, useState } from 'react'
import { setOwnerTitle } from './tabTitle'

/** Names the tab for as long as a screen is shown. */
export function useTabTitle(title: string): void {
  const [owner] = useState(() => Symbol('tab title'))
  useEffect(() => {
    setOwnerTitle(owner, title || null)
    return () => setOwnerTitle(owner, null)
  }, [owner, title])
}
