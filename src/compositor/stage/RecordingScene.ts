/*
 * Holds the state of the recording page in one live record: locale, frame, current effect and
 * dismissed elements. Loading a timeline resets it, and Playhead then feeds it frames and effects.
 * Those updates run inside flushSync, so the caller can go on to measure the DOM or step a frame.
 */
import { flushSync } from 'react-dom'
import type { StageElement } from '@protocol/room/records'
import { withoutRuntime } from '@/elements/records/common/stageForm'
import { createLiveRecord } from '@/lib/live/Live'
import type { RecordingFrame } from '../timeline/timelineIndex'

/** An element that was dismissed shows again as soon as its content changes. */
export const elementDismissalKey = ({ type, id, data }: StageElement): string =>
  [type, id, JSON.stringify(withoutRuntime(data))].join(':')

interface SceneState {
  locale: string | null
  frame: RecordingFrame | null
  activeEffect: string | null
  dismissed: readonly string[]
}

const EMPTY = { frame: null, activeEffect: null, dismissed: [] }

/** What the page shows. Each change has been drawn when its function returns. */
export class RecordingScene {
  readonly state = createLiveRecord<SceneState>({ ...EMPTY, locale: null })

  reset(locale: string): void {
    flushSync(() => this.state.patch({ ...EMPTY, locale }))
  }

  show(frame: RecordingFrame): void {
    // Keys without a matching element in the new frame are dropped, so an element that leaves and
    // later returns unchanged shows again.
    const present = frame.elements.map(elementDismissalKey)
    const dismissed = this.state.get().dismissed.filter((key) => present.includes(key))
    flushSync(() => this.state.patch({ frame, dismissed }))
  }

  /**
   * Playhead appends the burst's place to the name, so the same effect twice in a row still
   * changes the state.
   */
  playEffect(activeEffect: string): void {
    flushSync(() => this.state.patch({ activeEffect }))
  }

  readonly endEffect = (): void => this.state.patch({ activeEffect: null })

  readonly dismiss = (element: StageElement): void =>
    this.state.patch({ dismissed: [...this.state.get().dismissed, elementDismissalKey(element)] })
}
