/** One run of a room: a meeting from its start, or a webinar from its launch. Its start also names it. */
export interface WatchedRun {
  roomKey: string
  sessionId: string
  runStartMs: number
}

/** What the exit page asks over a connection of its own, without a seat in the room. */
export type RecapClientEvents = {
  'session-recap:watch': (run: WatchedRun, answer: (reply?: { ok: boolean }) => void) => void
}

export type RecapServerEvents = {
  'session-recap:ended': (notice: { runStartMs: number }) => void
  'server:draining': () => void
}
