import { useEffect, useLayoutEffect, useState } from 'react'
import type { Live } from '@/lib/live/Live'
import { createSessionEngine } from './createSessionEngine'
import type { RealtimeSession } from './session/RealtimeSession'
import type { RealtimeSessionOptions } from './session/RealtimeSessionOptions'

/** Runs one media engine while the component is mounted. After `beginTeardown` the engine never joins again. */
export function useRealtimeSessionEngine(options: RealtimeSessionOptions): Live<RealtimeSession> {
  const [engine] = useState(() => createSessionEngine(options))
  useLayoutEffect(() => engine.setOptions(options))
  useEffect(() => engine.start(), [engine])
  return engine.session
}
