import { useEffect, useLayoutEffect, useState, type ReactNode } from 'react'
import type { Live } from '@/lib/live/Live'
import { createSessionEngine } from './createSessionEngine'
import type { RealtimeSession } from './session/RealtimeSession'
import type { RealtimeSessionOptions } from './session/RealtimeSessionOptions'
import { RealtimeSessionContext } from './useRealtimeSession'

/** Runs one media engine for as long as the component is mounted. */
export function useRealtimeSessionEngine(options: RealtimeSessionOptions): Live<RealtimeSession> {
  const [engine] = useState(() => createSessionEngine(options))
  useLayoutEffect(() => engine.setOptions(options))
  useEffect(() => engine.start(), [engine])
  return engine.session
}

/** One for each live page. After `beginTeardown` it never joins again: give it a new key for a new entry. */
export function RealtimeSessionProvider({
  children,
  ...options
}: RealtimeSessionOptions & { children?: ReactNode }) {
  return <RealtimeSessionContext value={useRealtimeSessionEngine(options)}>{children}</RealtimeSessionContext>
}
