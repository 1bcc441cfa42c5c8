import { useEffect, useMemo } from 'react'
import { OxaSession, type OxaSessionSources } from './OxaSession'

/** Follows the assistant of a room while the page is mounted. Hand the answer to `OxaLiveProvider`. */
export function useOxaLiveSession({ room, role, audience }: OxaSessionSources): OxaSession {
  const session = useMemo(() => new OxaSession({ room, role, audience }), [room, role, audience])
  useEffect(() => {
    const mounted = new AbortController()
    session.follow(mounted.signal)
    return () => mounted.abort()
  }, [session])
  return session
}
