import type { OxaLiveState } from '../session/oxaLiveReducer'

/** Which AI feature is at work in a room; "active" is the notetaker. */
export type AiFeaturesStatus = 'off' | 'active' | 'oxa-active' | 'oxa-paused' | 'oxa-deaf'

/** What the room should be told of the assistant; null while she is not there. */
export function oxaNoticeStatus({ state }: OxaLiveState): AiFeaturesStatus | null {
  if (!state) return null
  if (state.paused) return 'oxa-paused'
  return state.deaf ? 'oxa-deaf' : 'oxa-active'
}
