import { normalizeMeetingType } from '@/realtime/room/records/session/meetingTypes'

/** What the Viewer's address says; every text is empty where it says nothing. */
export interface ViewerAddress {
  /** A room's name, permalink or id. */
  room: string
  webinarId: string
  registrationToken: string
  email: string
  name: string
  type: string | null
  panel: 'chat' | 'qa'
  pick: string
}

/** The first of the named parameters that says anything. */
export const firstParam = (params: URLSearchParams, ...names: string[]): string =>
  names.map((name) => params.get(name)?.trim()).find(Boolean) ?? ''

export function readViewerAddress(search = window.location.search): ViewerAddress {
  const params = new URLSearchParams(search)
  const registrationToken = firstParam(params, 'r', 'registrationToken', 'registration_token', 'token')
  return {
    room: firstParam(params, 'room', 'roomId', 'meeting'),
    webinarId: firstParam(params, 'webinarId', 'webinar_id'),
    registrationToken,
    email: firstParam(params, 'email'),
    name: firstParam(params, 'name'),
    type: normalizeMeetingType(params.get('type')) ?? (registrationToken ? 'webinar' : null),
    panel: firstParam(params, 'panel').toLowerCase() === 'qa' ? 'qa' : 'chat',
    pick: firstParam(params, 'pick'),
  }
}

/** Takes parameters out of the address's hash without a new entry in the history. */
export function removeHashParams(...names: string[]): void {
  const { pathname, search, hash } = window.location
  const params = new URLSearchParams(hash.slice(1))
  for (const name of names) params.delete(name)
  window.history.replaceState(window.history.state, '', pathname + search + (params.size ? `#${params}` : ''))
}
