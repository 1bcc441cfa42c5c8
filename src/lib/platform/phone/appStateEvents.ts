/** Window event: the phone app came to the front or left it. */
export const APP_STATE_EVENT = 'halvo:app-state'

/** Window event: camera and microphone may run, or the phone stopped the app. */
export const CAPTURE_STATE_EVENT = 'halvo:capture-state'

export interface AppStateDetail {
  isActive: boolean
}
