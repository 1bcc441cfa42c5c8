import type { CaptureKind } from '@/realtime/local-media/publishing/boundedCapture'
import type { Engine } from '../core/Engine'
import type { CaptureDeviceIssue } from '../session/RealtimeSession'

/** What is wrong with each device. The session shows one notice at a time, the microphone's first. */
export class CaptureIssues {
  readonly #engine: Engine
  readonly #issues = new Map<CaptureKind, CaptureDeviceIssue & { isDismissed?: true }>()

  constructor(engine: Engine) {
    this.#engine = engine
    engine.events.joinStarting.subscribe(() => this.#reset())
    engine.events.sessionEnded.subscribe(() => this.#reset())
  }

  /** The id of the wanted device that could not be opened. */
  missingDevice(kind: CaptureKind): string | null {
    return this.#issues.get(kind)?.deviceId ?? null
  }

  /** Whether the device has an issue that the user has not dismissed. */
  isOpen(kind: CaptureKind): boolean {
    const issue = this.#issues.get(kind)
    return issue !== undefined && !issue.isDismissed
  }

  /** Null says that the device is as wanted. An issue that was dismissed does not come back by itself. */
  set(kind: CaptureKind, state: 'fallback' | 'unavailable' | null, deviceId: string | null = null): void {
    const before = this.#issues.get(kind)
    if (!state) this.#issues.delete(kind)
    else if (before?.state !== state || before.deviceId !== deviceId)
      this.#issues.set(kind, { kind, state, deviceId })
    this.#show()
  }

  /** Call it when the user asks for the device again: its notice may then be shown again. */
  undismiss(kind: CaptureKind): void {
    if (this.#issues.get(kind)?.isDismissed) this.#issues.delete(kind)
  }

  dismissShown(): void {
    const shown = this.#engine.state.get().captureDeviceIssue
    if (shown) this.#issues.set(shown.kind, { ...shown, isDismissed: true })
    this.#show()
  }

  #reset() {
    this.#issues.clear()
    this.#show()
  }

  #show() {
    const issues = [this.#issues.get('microphone'), this.#issues.get('camera')]
    this.#engine.state.patch({
      captureDeviceIssue: issues.find((issue) => issue && !issue.isDismissed) ?? null,
    })
  }
}
