import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { readRoomPasswordToken } from '@/realtime/room/credentials/roomPassword'
import { admissionKeyPrefix } from './viewerKeys'

/** Who watches which room and event. All requests of an attendee are made from it. */
export interface ViewerIdentity {
  roomId: string
  webinarId: string
  viewerSessionId: string
  email: string
}

const admissionKey = (roomId: string, webinarId: string) => admissionKeyPrefix(roomId) + (webinarId || 'room')

export const readViewerAdmissionToken = (roomId: string, webinarId: string): string | null =>
  readStorageItem('sessionStorage', admissionKey(roomId, webinarId))

/** An empty token removes the stored one. */
export function storeViewerAdmissionToken(roomId: string, webinarId: string, token: string): void {
  const key = admissionKey(roomId, webinarId)
  if (token) writeStorageItem('sessionStorage', key, token)
  else removeStorageItem('sessionStorage', key)
}

/** The fields that name an attendee and prove their seat, in a query or a body. The tokens are read anew each time. */
export function viewerFields({ roomId, webinarId, viewerSessionId, email }: ViewerIdentity) {
  const fields = {
    roomPasswordToken: readRoomPasswordToken(roomId),
    viewerAdmissionToken: readViewerAdmissionToken(roomId, webinarId),
    viewerSessionId,
    viewerEmail: email,
    webinarId,
  }
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value)) as Record<string, string>
}

export const viewerQueryParams = (identity: ViewerIdentity, extra: Record<string, string> = {}) =>
  new URLSearchParams({ ...extra, ...viewerFields(identity) })

/** Tells the room that this page is gone. Only a leave on purpose frees the seat at once. */
export function sendViewerLeaveBeacon(identity: ViewerIdentity, { leftOnPurpose = false } = {}): void {
  const { roomId, webinarId, viewerSessionId } = identity
  const token = readViewerAdmissionToken(roomId, webinarId)
  storeViewerAdmissionToken(roomId, webinarId, '')
  const body = JSON.stringify({
    viewerSessionId,
    ...(webinarId && { webinarId }),
    ...(token && leftOnPurpose && { leftOnPurpose, admissionToken: token }),
    ...(token && { viewerAdmissionToken: token }),
  })
  const url = `${API_BASE_URL}/webinar-viewer/${encodeURIComponent(roomId)}/leave`
  if (navigator.sendBeacon?.(url, new Blob([body], { type: 'application/json' }))) return
  const headers = { 'Content-Type': 'application/json' }
  fetch(url, { method: 'POST', headers, body, keepalive: true }).catch(() => undefined)
}
