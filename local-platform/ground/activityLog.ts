import { maskSecrets } from './secrets'

export interface Activity {
  at: string
  /** "POST /auth/login", or the name of a socket event. */
  on: string
  status?: number
  tookMs?: number
  content?: unknown
  [detail: string]: unknown
}

const KEPT = 2000

/** What the platform received lately, for tests and for people who look for a fault. */
export class ActivityLog {
  /** Strangers can fill the log, so it is only kept where somebody can read it. */
  isKept = false
  #entries: Activity[] = []

  add(entry: Activity) {
    if (!this.isKept) return
    this.#entries.push(maskSecrets(entry) as Activity)
    if (this.#entries.length > KEPT * 2) this.#entries = this.#entries.slice(-KEPT)
  }

  /** Oldest first. */
  list = () => this.#entries.slice(-KEPT)

  clear() {
    this.#entries = []
  }
}
