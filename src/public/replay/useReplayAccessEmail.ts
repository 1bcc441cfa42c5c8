import { useSyncExternalStore } from 'react'
import { readReplayAccessEmail, subscribeReplayAccess } from '../model/replay/replayAccess'

/** The email address with which this tab may watch a webinar's replay; empty while it has none. */
export function useReplayAccessEmail(webinarId: string): string {
  return useSyncExternalStore(subscribeReplayAccess, () => readReplayAccessEmail(webinarId))
}
