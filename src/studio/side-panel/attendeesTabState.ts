/*
 * Derives the numbers and the visibility of the attendees tab from the media channel, the room's
 * snapshot, the role, the waiting room and the webinar viewers. The result is live, and
 * `usePanelTabs` merges it into the tab.
 */
import { isPersonParticipant, isServiceUid } from '@protocol/mediaUids'
import { isWaitingGuestPending } from '@/entry/waiting-room/host/waitingList'
import { webinarViewersOf } from '../panels/people/webinarViewers'
import { deriveLive } from '../state/deriveLive'
import { studioPart } from '../state/studioPart'

/** How many are in the room, whether the room or only the media channel knows them, and how many wait to come in. */
export const attendeesTabStateOf = studioPart((studio) => {
  const {
    media,
    room,
    role,
    waitingRoom: { store },
  } = studio
  const viewers = webinarViewersOf(studio)
  return deriveLive([media, room, role, store, viewers], () => {
    const inChannel = media
      .get()
      .participants.filter(isPersonParticipant)
      .map(({ rawUid }) => rawUid)
    const inRoom = Object.keys(room.get().snapshot?.participants ?? {}).filter((uid) => !isServiceUid(uid))
    const { peopleListHidden, headCountHidden } = room.get().hostControls
    const { canManage } = role.get()
    const isCounted = canManage || !headCountHidden
    // Someone known to both the channel and the room counts once, while viewers are added on top.
    // Uids 1 and 2 in the channel, 2 and 3 in the room and 4 viewers make 7.
    return {
      headCount: isCounted ? new Set([...inChannel, ...inRoom]).size + viewers.get().length : 0,
      unread: store.get().waitingParticipants.filter(isWaitingGuestPending).length,
      isHidden: peopleListHidden === true && !canManage,
    }
  })
})
