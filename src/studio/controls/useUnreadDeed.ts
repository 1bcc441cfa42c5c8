import { useEffect, useState } from 'react'

/** Nobody reads what has come up under their finger, and presses it, sooner. */
const READING_MS = 1_000

/**
 * Whether a button that starts something has just become another one because a colleague has started it. Hosts who count down
 * together press at once: whoever comes second means the start, and not the end. One's own start comes by "wait".
 */
export function useUnreadDeed(deed: string): boolean {
  const [readDeed, setReadDeed] = useState(deed)
  useEffect(() => {
    const timer = setTimeout(() => setReadDeed(deed), deed === 'wait' ? 0 : READING_MS)
    return () => clearTimeout(timer)
  }, [deed])
  return readDeed === 'start' && deed !== 'start'
}
