import { idText, parseJson, recordOf } from '@protocol/fields'
import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { VISIT_INVITE_KEY_PREFIX } from '@/lib/settings/appParams'
import { clearRoomAdmissionGrants } from '../admissionGrants'
import { VISIT_PROOF_KEY_PREFIX } from '../entryKeys'
import { makeProof } from '../randomIds'

const PARAMETER = 'visitInvite'

/** The room that an invite names, by its key and by its record's id. Both are empty when it cannot be read. */
function readInvite(invite: string): { roomId: string; documentId: string } {
  const [, payload = '', , ...rest] = invite.split('.')
  if (rest.length > 0) return { roomId: '', documentId: '' }
  try {
    const bytes = atob(payload.replaceAll('-', '+').replaceAll('_', '/'))
    const text = new TextDecoder().decode(Uint8Array.from(bytes, (character) => character.charCodeAt(0)))
    const { roomId, documentId } = recordOf(parseJson(text))
    return { roomId: idText(roomId), documentId: idText(documentId) }
  } catch {
    return { roomId: '', documentId: '' }
  }
}

/**
 * Keeps the invite for a reload. Another one is for another visit: at a clinic's tablet, the next
 * patient may open it in the tab of the one before, who is still admitted.
 */
function keepInvite(roomId: string, invite: string): void {
  const key = VISIT_INVITE_KEY_PREFIX + roomId
  const before = readStorageItem('sessionStorage', key)
  if (before && before !== invite) clearRoomAdmissionGrants(roomId)
  writeStorageItem('sessionStorage', key, invite)
}

const readHash = (url: URL) => new URLSearchParams(url.hash.slice(1))

const inviteIn = (url: URL): string => readHash(url).get(PARAMETER) || url.searchParams.get(PARAMETER) || ''

/**
 * Notes the address's invite before its room is looked up, and returns it. Otherwise the next patient at a
 * clinic's tablet would read that their visit has ended, as that of the one before has.
 */
export function noteVisitInvite(): string {
  const invite = inviteIn(new URL(window.location.href))
  const { roomId } = readInvite(invite)
  if (roomId) keepInvite(roomId, invite)
  return invite
}

/** The invite stands in the hash, which no server, log or referrer sees. */
function moveVisitInviteToHash(url: URL, invite: string): void {
  const hash = readHash(url)
  hash.set(PARAMETER, invite)
  url.hash = hash.toString()
  url.searchParams.delete(PARAMETER)
  window.history.replaceState(window.history.state, '', url)
}

/** The clinic visit's invite that applies to a room: the one in the address, else the one from before. */
export function takeVisitInviteToken(roomId: string): string | null {
  if (!roomId) return null
  const url = new URL(window.location.href)
  const queried = url.searchParams.get(PARAMETER)
  const invite = readHash(url).get(PARAMETER) || queried
  const namesRoom = !!invite && readInvite(invite).roomId === roomId
  const isForRoom = namesRoom || (!!invite && url.searchParams.get('roomId') === roomId)
  if (!isForRoom) return readStorageItem('sessionStorage', VISIT_INVITE_KEY_PREFIX + roomId) || null
  if (namesRoom) keepInvite(roomId, invite)
  if (queried !== null) moveVisitInviteToHash(url, invite)
  return invite
}

/**
 * Keeps the address's invite for the room that the address leads to. The room may have got another
 * link since the invite was mailed, and so another key.
 */
export function keepVisitInvite(room: { key: string; documentId: string; kind: string }): void {
  const invite = inviteIn(new URL(window.location.href))
  const { roomId, documentId } = readInvite(invite)
  if (documentId && documentId === room.documentId) return keepInvite(room.key, invite)
  // A doctor's personal room also opens without an invite. At a clinic's tablet, the next patient may
  // come so in the tab of the one before.
  if (room.kind !== 'visit' && roomId !== room.key)
    removeStorageItem('sessionStorage', VISIT_INVITE_KEY_PREFIX + room.key)
}

/** Puts an invite that the server found good into an address that lost it, so that a reload or a copied link works. */
export function putVisitInviteInHash(
  roomId: string,
  invite: string | null | undefined,
  { applies, valid }: { applies?: boolean; valid?: boolean },
): void {
  if (!invite || !applies || !valid) return
  const url = new URL(window.location.href)
  const hasInvite = readHash(url).has(PARAMETER) || url.searchParams.has(PARAMETER)
  if (!hasInvite && url.searchParams.get('roomId') === roomId) moveVisitInviteToHash(url, invite)
}

const proofs = new Map<string, string>()

/** A secret of this tab that ties a participant to the visit; the same on every request. */
export function getVisitProof(roomId: string, participantId: string | null | undefined): string | null {
  if (!roomId || !participantId) return null
  const key = `${VISIT_PROOF_KEY_PREFIX}${roomId}:${participantId}`
  const known = proofs.get(key) ?? readStorageItem('sessionStorage', key)
  const proof = known || makeProof()
  if (!known) writeStorageItem('sessionStorage', key, proof)
  proofs.set(key, proof)
  return proof
}

export function visitInviteHeaders(channel: string, participantId?: string | null): Record<string, string> {
  const invite = takeVisitInviteToken(channel)
  if (!invite) return {}
  const proof = getVisitProof(channel, participantId)
  return { 'X-Halvo-Visit-Invite': invite, ...(proof ? { 'X-Halvo-Visit-Proof': proof } : {}) }
}
