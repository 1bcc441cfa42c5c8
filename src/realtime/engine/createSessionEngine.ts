import { createLive } from '@/lib/live/Live'
import { DEFAULT_SESSION } from './session/defaultSession'
import type { RealtimeSessionOptions } from './session/RealtimeSessionOptions'

export function createSessionEngine({ channelName }: RealtimeSessionOptions) {
  const session = createLive({ ...DEFAULT_SESSION, channelName })
  return { session, setOptions: (_options: RealtimeSessionOptions) => {}, start: () => () => {} }
}
