import { createSignal } from '@/lib/live/Live'

/** The state of one step outside React: a screen subscribes to it, and answers that come late change it safely. */
export abstract class StepModel<Props, State extends object> {
  protected props: Props
  protected state: State
  readonly #changed = createSignal()

  protected constructor(props: Props, state: State) {
    this.props = props
    this.state = state
  }

  /** Ends whatever runs: the step is gone. */
  abstract readonly end: () => void

  /** Takes what the page says now, so that an answer that comes late reaches the latest callbacks. */
  readonly follow = (props: Props): void => {
    this.props = props
  }

  readonly get = (): State => this.state

  readonly subscribe = this.#changed.subscribe

  protected change(change: Partial<State>): void {
    this.state = { ...this.state, ...change }
    this.#changed.emit()
  }
}
