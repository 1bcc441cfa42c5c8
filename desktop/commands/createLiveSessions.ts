/** Which page views are in a meeting. Updates, closing by key and returning to a meeting all ask here. */
export interface LiveSessions {
  setLiveSession: (viewId: number, active: boolean) => void
  isLiveSessionOpen: () => boolean
  isLive: (viewId: number) => boolean
  /** Calls the listener for every report, even if nothing has changed. */
  onReport: (listener: (active: boolean) => void) => void
}

export function createLiveSessions(): LiveSessions {
  const liveSessionContents = new Set<number>()
  const listeners: ((active: boolean) => void)[] = []
  return {
    setLiveSession(viewId, active) {
      if (active) liveSessionContents.add(viewId)
      else liveSessionContents.delete(viewId)
      for (const listener of listeners) listener(active)
    },
    isLiveSessionOpen: () => liveSessionContents.size > 0,
    isLive: (viewId) => liveSessionContents.has(viewId),
    onReport: (listener) => void listeners.push(listener),
  }
}
