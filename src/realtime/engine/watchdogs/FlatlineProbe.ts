import { logger } from '@/lib/logging/logger'

const GRACE_TICKS = 6
const PROBE_LIMIT_MS = 20_000
const REARM_MS = 300_000
const STANDING_DOWN = 'standing down until the re-arm window'

/** The bytes of one remote's sound at this tick, and whether they are those of the last. */
export interface AudioFlow {
  uid: string
  bytes: number
  isFlat: boolean
}

/**
 * When all remote sound stops at once the device is to blame, and subscribing everybody again would only churn.
 * The probe tries one remote, and leaves it at that for a long while.
 */
export class FlatlineProbe {
  readonly #resubscribe: (uid: string) => Promise<boolean>
  #ticks = 0
  #probe: { uid: string; baselineBytes: number; startedAt: number } | null = null
  #lastProbeAt = -Infinity

  constructor(resubscribe: (uid: string) => Promise<boolean>) {
    this.#resubscribe = resubscribe
  }

  /** Returns whether the sound of the whole device is flat. */
  tick(flows: readonly AudioFlow[]): boolean {
    const [first] = flows
    const isFlatline = flows.length >= 2 && flows.every(({ isFlat }) => isFlat)
    this.#ticks = isFlatline ? this.#ticks + 1 : 0
    if (this.#probe) this.#follow(this.#probe, flows)
    else if (first && this.#ticks >= GRACE_TICKS && Date.now() - this.#lastProbeAt >= REARM_MS)
      void this.#start(first, flows.length)
    if (!isFlatline) this.#probe = null
    return isFlatline
  }

  #follow(probe: { uid: string; baselineBytes: number; startedAt: number }, flows: readonly AudioFlow[]) {
    const bytes = flows.find(({ uid }) => uid === probe.uid)?.bytes ?? probe.baselineBytes
    // A new subscription counts from 0 again.
    probe.baselineBytes = Math.min(probe.baselineBytes, bytes)
    if (bytes > probe.baselineBytes) this.#end('recovered - per-remote recovery resumes')
    else if (Date.now() - probe.startedAt >= PROBE_LIMIT_MS)
      this.#end(`did not restart its flow - ${STANDING_DOWN}`)
  }

  async #start({ uid, bytes }: AudioFlow, remotes: number) {
    logger.warn(
      '[Agora] Remote-audio watchdog: ALL remote audio flows flatlined past grace - probing one resubscribe',
      { ticks: this.#ticks, remotes },
    )
    const probe = { uid, baselineBytes: bytes, startedAt: Date.now() }
    this.#probe = probe
    this.#lastProbeAt = probe.startedAt
    const hasStarted = await this.#resubscribe(uid)
    if (!hasStarted && this.#probe === probe) this.#end(`resubscribe failed to initiate - ${STANDING_DOWN}`)
  }

  #end(outcome: string) {
    logger.warn(`[Agora] Remote-audio watchdog: device-wide audio flatline probe ${outcome}`)
    this.#probe = null
    this.#lastProbeAt = Date.now()
  }
}
