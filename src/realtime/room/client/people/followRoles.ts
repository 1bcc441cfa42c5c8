/*
 * Keeps host, co-host and role data in step with the room's notices. One person may be known by
 * participant id, media uid or account id, so the handlers gather these ids and change the co-host
 * list, role assignments and participant entries under all of them. Notices about this page's own
 * person can also block or free screen sharing and bring a greeting. What a greeting depends on
 * must be read from the store before the update.
 */
import { idText } from '@protocol/fields'
import { isManagerRole, normalizePermissionRole } from '@protocol/roles'
import type { RoomParticipant } from '@protocol/room/records'
import { textOrNull, toggleListMember } from '../../records/fields'
import { PRESENTER_INVITE_WINDOW_MS } from '../../records/session/sessionStart'
import type { RoomCore } from '../RoomCore'
import type { RoomSnapshot } from '../state/RoomState'
import { without } from '../state/without'

interface Named {
  participantId?: unknown
  agoraUid?: unknown
  accountUserId?: unknown
}

const idsOf = ({ participantId, agoraUid, accountUserId }: Named): string[] =>
  [participantId, agoraUid, accountUserId].map(idText).filter(Boolean)

/**
 * People may be listed under just one of their ids, so the list is run through once per id.
 */
const toggleAll = (list: readonly string[], ids: readonly string[], isPresent: boolean) =>
  ids.reduce((toggled, id) => toggleListMember(toggled, id, isPresent), list) as string[]

/** Changes the entries of whoever goes by one of the ids. */
function changeNamed(
  people: RoomSnapshot['participants'],
  ids: readonly string[],
  change: (person: RoomParticipant, isNamed: boolean) => RoomParticipant,
): RoomSnapshot['participants'] {
  const entries = Object.entries(people).map(([uid, person]) => {
    // The map key counts as an id as well, for entries whose own fields lack it.
    const isNamed = ids.includes(uid) || idsOf(person).some((id) => ids.includes(id))
    return [uid, change(person, isNamed)] as const
  })
  return Object.fromEntries(entries)
}

const withRole = (role: string) => (person: RoomParticipant, isNamed: boolean) =>
  isNamed ? { ...person, role } : person

const loadGreetings = () => import('./greetings')

/** Who is host, co-host, presenter and attendee. */
export function followRoles(room: RoomCore): void {
  const { socket, store, handlers } = room
  /** When the host asked this person to speak. */
  let invitedAt = Number.NEGATIVE_INFINITY

  const change = (changes: (held: RoomSnapshot) => Partial<RoomSnapshot>) =>
    store.change('snapshot', (held) => ({ ...held, ...changes(held) }))

  socket.on('meeting-state:unmute-granted', (notice) => {
    const { targetParticipantId: participantId, targetAgoraUid: agoraUid } = notice
    // performance.now() does not jump when the system clock is set, so the invitation window keeps
    // its length.
    if (room.isOwn({ participantId, agoraUid })) invitedAt = performance.now()
  })

  // Somebody who comes back may have lost their role. If hosts still saw it, they could not assign
  // it again.
  socket.on('meeting-state:participant-joined', (notice) => {
    const { participantId, role } = notice
    if (!participantId || !role) return
    const ids = idsOf(notice)
    // Suppose 'presenter' is held and the notice says 'attendee': the assignment goes, under all
    // ids. If the held role matches the notice, it stays.
    change((held) => ({
      cohostIds: toggleAll(held.cohostIds, ids, isManagerRole(role)),
      ...(normalizePermissionRole(held.roleAssignments[participantId], held) !== role && {
        roleAssignments: without(held.roleAssignments, ...ids),
      }),
    }))
  })

  socket.on('meeting-state:cohost-changed', (notice) => {
    const { isCohost, screenShareBlocked } = notice
    const ids = idsOf(notice)
    // A plain demotion, without screenShareBlocked, leaves the flag as it is. Becoming co-host
    // sets it to false, and a demotion with a block sets it to true.
    if (room.isOwn(notice) && (isCohost || screenShareBlocked))
      store.set({ localScreenShareBlocked: !isCohost })
    change((held) => ({
      cohostIds: toggleAll(held.cohostIds, ids, isCohost),
      roleAssignments: without(held.roleAssignments, ...ids),
      participants: changeNamed(held.participants, ids, withRole(isCohost ? 'admin' : 'attendee')),
    }))
  })

  socket.on('meeting-state:role-changed', (notice) => {
    const { sendingAllowed, screenShareBlocked, clearCohost } = notice
    if (!notice.participantId) return
    const role = idText(notice.role) || 'attendee'
    const ids = idsOf(notice)
    // Must be read before the change below, which stores the new role; after it, a promotion would
    // look like a repeat and bring no greeting.
    const before = store.getConfirmed().snapshot.roleAssignments[idText(notice.participantId)]
    const isPromotion =
      normalizePermissionRole(role) === 'presenter' &&
      (!before || normalizePermissionRole(before) !== 'presenter')
    if (room.isOwn(notice)) {
      if (isPromotion && sendingAllowed !== false) {
        // With no invitation the difference is Infinity and falls outside the window. An
        // invitation is used up by one promotion, so a later one gets the other title.
        const isInvited = performance.now() - invitedAt < PRESENTER_INVITE_WINDOW_MS
        invitedAt = Number.NEGATIVE_INFINITY
        void loadGreetings().then(({ greetPresenter }) => greetPresenter(room, isInvited))
      }
      if (screenShareBlocked !== undefined) store.set({ localScreenShareBlocked: screenShareBlocked })
    }
    // The role is stored under all ids as it came, so the lookup by participantId finds it next
    // time. The participant entry gets the normalized role.
    change((held) => ({
      ...(clearCohost ? { cohostIds: held.cohostIds.filter((id) => !ids.includes(id)) } : {}),
      roleAssignments: { ...held.roleAssignments, ...Object.fromEntries(ids.map((id) => [id, role])) },
      participants: changeNamed(held.participants, ids, withRole(normalizePermissionRole(role))),
    }))
  })

  socket.on('meeting-state:host-changed', (notice) => {
    const { newHostParticipantId, previousHostParticipantId, newHostAgoraUid, newHostAccountUserId } = notice
    const newIds = [newHostParticipantId, newHostAgoraUid, newHostAccountUserId].map(idText).filter(Boolean)
    const hostId = textOrNull(newHostParticipantId)
    // Both hosts become co-hosts: with ['cleo'] held and 'ana' replaced by 'ben', the list is
    // ['cleo', 'ben', 'ana']. Without a new host the co-host list stays, and the host fields
    // become null.
    const hosts = [hostId, textOrNull(previousHostParticipantId)].filter((id) => id !== null)
    // greetHost looks up the former host by the old hostId, so this state must come from before
    // the change.
    const before = store.getConfirmed()
    change((held) => ({
      hostId,
      hostAgoraUid: hostId && textOrNull(newHostAgoraUid),
      hostName: hostId && textOrNull(notice.newHostName),
      roleAssignments: without(held.roleAssignments, ...newIds, ...hosts),
      cohostIds: hostId ? [...new Set([...held.cohostIds, ...hosts])] : held.cohostIds,
      participants: changeNamed(held.participants, newIds, (person, isNamed) => {
        if (isNamed) return { ...person, isHost: true, role: 'owner' }
        // The former owner steps down to admin even when the notice names no successor.
        return person.isHost || person.role === 'owner' ? { ...person, isHost: false, role: 'admin' } : person
      }),
    }))
    const isOwn = room.isOwn({
      participantId: newHostParticipantId,
      agoraUid: newHostAgoraUid,
      accountUserId: newHostAccountUserId,
    })
    if (isOwn) {
      store.set({ localScreenShareBlocked: false })
      // Somebody who becomes the host by joining needs no notice.
      if (before.link.at === 'joined' && before.snapshot.hostId !== hostId)
        void loadGreetings().then(({ greetHost }) => greetHost(room, before.snapshot))
    }
    handlers.onHostChanged?.(notice)
  })
}
