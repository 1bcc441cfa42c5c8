import { MINUTE_MS } from '@protocol/durations'

/** The platform's time. Tests move it ahead, and everything that waits for a time then happens. */
export class Clock {
  #aheadMs: number
  readonly #waiting = new Set<Appointment>()
  /** Wraps every call that has waited for its time. */
  around: (run: () => void) => void = (run) => run()

  constructor(aheadMs = 0) {
    this.#aheadMs = aheadMs
  }

  get aheadMs() {
    return this.#aheadMs
  }

  now = () => Date.now() + this.#aheadMs

  isoNow = () => this.isoIn(0)

  /** The time after this many milliseconds, as ISO text. A negative number is in the past. */
  isoIn = (delayMs: number) => new Date(this.now() + delayMs).toISOString()

  moveTo(aheadMs: number) {
    this.#aheadMs = aheadMs
    for (const appointment of this.#waiting) this.#arrange(appointment)
  }

  /** Calls `run` after this much platform time. Returns a function that cancels it. */
  after(delayMs: number, run: () => void): () => void {
    const appointment: Appointment = { dueMs: this.now() + delayMs, run }
    this.#waiting.add(appointment)
    this.#arrange(appointment)
    return () => this.#drop(appointment)
  }

  /** Back to real time, with nothing left to wait for. */
  reset() {
    this.stop()
    this.#aheadMs = 0
  }

  stop() {
    for (const appointment of this.#waiting) this.#drop(appointment)
  }

  #arrange(appointment: Appointment) {
    clearTimeout(appointment.timer)
    const waitMs = Math.max(0, appointment.dueMs - this.now())
    appointment.timer = setTimeout(
      () => {
        if (appointment.dueMs > this.now()) return this.#arrange(appointment)
        this.#drop(appointment)
        this.#runSafely(appointment)
      },
      Math.min(waitMs, LOOK_AGAIN_MS),
    )
    appointment.timer.unref()
  }

  #drop(appointment: Appointment) {
    clearTimeout(appointment.timer)
    this.#waiting.delete(appointment)
  }

  #runSafely({ run }: Appointment) {
    try {
      this.around(run)
    } catch (error) {
      console.error('Something that waited for its time failed:', error)
    }
  }
}

interface Appointment {
  dueMs: number
  run: () => void
  timer?: NodeJS.Timeout
}

/**
 * Timers stand still while the machine sleeps, and don't notice when its clock is set. So long waits
 * look at the time again and again.
 */
const LOOK_AGAIN_MS = MINUTE_MS
