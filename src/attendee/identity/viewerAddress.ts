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

/**
 * The values that pages of this tab have put into the address's hash. Others are ignored, because
 * somebody else may have made the link. Its maker would know the attendee's id, and so could take
 * their seat, read what is written to them and sign in their name. Nor may a link make anybody
 * join.
 */
const handedOver = new Set<string>()

/** The hash by which one page of an attendee hands them to the next. */
export function handOver(values: { viewerSession?: string; viewerName: string }): string {
  for (const value of Object.values(values)) handedOver.add(value)
  return `#${new URLSearchParams(values)}`
}

/** A value of the address's hash, if a page of this tab has written it. */
export function readHandedOver(name: 'viewerSession' | 'viewerName'): string | null {
  const value = new URLSearchParams(window.location.hash.slice(1)).get(name)
  return value !== null && handedOver.has(value) ? value : null
}

/** Takes parameters out of the address's hash without a new entry in the history. */
export function removeHashParams(...names: string[]): void {
  const { pathname, search, hash } = window.location
  const params = new URLSearchParams(hash.slice(1))
  if (!names.some((name) => params.has(name))) return
  for (const name of names) params.delete(name)
  window.history.replaceState(window.history.state, '', pathname + search + (params.size ? `#${params}` : ''))
}
