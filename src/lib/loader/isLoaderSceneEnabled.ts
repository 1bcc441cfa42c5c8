import { isRecorderMode } from '../live/recorderMode'

/** Whether full-screen waiting shows a loader scene; a recording must not hold one. */
export function isLoaderSceneEnabled(): boolean {
  return !isRecorderMode()
}
