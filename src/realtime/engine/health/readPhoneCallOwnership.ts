import { isRecord, listOf, recordOf } from '@protocol/fields'

/** Whether a phone call holds the sound, by the phone's audio session; null when the phone does not tell. */
export function readPhoneCallOwnership(audioSession: unknown): boolean | null {
  const state = recordOf(audioSession)
  const { ownership } = state
  if (!isRecord(ownership)) return null
  if (typeof ownership.phoneCall === 'boolean') return ownership.phoneCall
  if (ownership.held || ownership.otherCall) return true
  const { callKitCalls, callKitOwnerUUID } = { ...state, ...ownership }
  return listOf(callKitCalls).some((call) => isRecord(call) && !call.ended && call.uuid !== callKitOwnerUUID)
}
