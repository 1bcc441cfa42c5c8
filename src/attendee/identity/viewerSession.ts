import { mayBeNamesOfOne } from '@protocol/oxa/spokenNames'
import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { clearRoomAdmissionGrants } from '@/realtime/room/credentials/admissionGrants'
import { readHandedOver, readViewerAddress, removeHashParams } from './viewerAddress'
import { prejoinCompleteKey, prejoinNameKey, viewerSessionKey } from './viewerKeys'

/** An attendee as the waiting room hands them to the Viewer, in the hash of the address. */
export interface ViewerHandoff {
  /** The viewer session id, until the page has adopted it. */
  session: string | null
  adoptedSession: string
  name: string
  /** Rises with each id that is new to this page, which then begins anew. */
  generation: number
}

/** By storage key, for browsers that store nothing. */
const sessionIds = new Map<string, string>()
let remembered: { scope: string; handoff: ViewerHandoff } | null = null
let generation = 0

export const makeViewerSessionId = (): string =>
  crypto.randomUUID?.() ?? `viewer-${Date.now()}-${Math.random().toString(36).slice(2, 10)}`

/** The hand-off to this room. It is taken out of the address, and remembered until the page is at another room. */
export function readViewerHandoff(): ViewerHandoff | null {
  const { room, webinarId } = readViewerAddress()
  const scope = `${room}|${webinarId}`
  if (remembered?.scope !== scope) remembered = null
  // A hash with a name only is for the waiting room.
  if (!new URLSearchParams(window.location.hash.slice(1)).has('viewerSession'))
    return remembered?.handoff ?? null

  const id = readHandedOver('viewerSession')
  const name = readHandedOver('viewerName') ?? ''
  removeHashParams('viewerSession', 'viewerName')
  if (!id) return remembered?.handoff ?? null

  const isAdopted = remembered?.handoff.adoptedSession === id || sessionIds.get(viewerSessionKey(room)) === id
  if (!isAdopted) generation += 1
  remembered = { scope, handoff: { session: isAdopted ? null : id, adoptedSession: id, name, generation } }
  return remembered.handoff
}

function adopt(roomId: string, id: string): string {
  sessionIds.set(viewerSessionKey(roomId), id)
  writeStorageItem('sessionStorage', viewerSessionKey(roomId), id)
  return id
}

/** The id by which a room knows this tab. It is a secret: a seat and its votes belong to whoever has it. */
export function getViewerSessionId(roomId: string): string {
  const handoff = readViewerHandoff()
  const handed = handoff?.session
  if (handoff) handoff.session = null
  const key = viewerSessionKey(roomId)
  const known = handed ?? sessionIds.get(key) ?? readStorageItem('sessionStorage', key)
  return adopt(roomId, known || makeViewerSessionId())
}

/** Gives the tab a new id, because the room says that its own is taken. */
export function renewViewerSessionId(roomId: string): string {
  clearRoomAdmissionGrants(roomId)
  return adopt(roomId, makeViewerSessionId())
}

/** Called when somebody joins in this tab. Another name than the last means another person. */
export function beginViewer(roomId: string, name: string): void {
  const former = readStorageItem('sessionStorage', prejoinNameKey(roomId))
  if (former && !mayBeNamesOfOne(former, name)) renewViewerSessionId(roomId)
}

const PASSED_WITHOUT_REGISTRATION = 'true'

/** Whether this tab has passed the prejoin screen. By a link of somebody else's registration, the next person comes. */
function hasPassedPrejoin(id: string): boolean {
  const passedBy = readStorageItem('sessionStorage', prejoinCompleteKey(id)) ?? ''
  return [PASSED_WITHOUT_REGISTRATION, readViewerAddress().registrationToken || null].includes(passedBy)
}

/** Whether the attendee has given their name already, here or in the waiting room. */
export function readViewerPrejoinState(roomId: string, webinarId: string) {
  const handoff = readViewerHandoff()
  if (handoff) return { complete: true, name: handoff.name, fromHandOff: true }
  const id = [webinarId, roomId].find((one) => one && hasPassedPrejoin(one))
  const name = (id && readStorageItem('sessionStorage', prejoinNameKey(id))) || ''
  return { complete: id !== undefined, name, fromHandOff: false }
}

/** `ids` are the room's and the webinar's. */
export function rememberViewerPrejoin(ids: readonly string[], name: string): void {
  const passedBy = readViewerAddress().registrationToken || PASSED_WITHOUT_REGISTRATION
  for (const id of ids.filter(Boolean)) {
    writeStorageItem('sessionStorage', prejoinCompleteKey(id), passedBy)
    writeStorageItem('sessionStorage', prejoinNameKey(id), name)
  }
}

/** After this a session begins at the prejoin screen again. */
export function forgetViewerPrejoin(ids: readonly string[]): void {
  remembered = null
  for (const id of ids) removeStorageItem('sessionStorage', prejoinCompleteKey(id))
}
