import { createLive } from '@/lib/live/Live'
import { studioPart } from '../../state/studioPart'

/** Whether this person has the board open, and what they can do about it. */
export const whiteboardOf = studioPart(({ room, role }) => {
  const openForMe = createLive(false)
  return {
    openForMe,
    open: () => openForMe.set(true),

    /** Those who run the room end the board for everyone; the others only leave it. */
    close: () => {
      openForMe.set(false)
      const { whiteboardSession, emitWhiteboardSessionUpdate } = room.get()
      if (!role.get().canManage) return
      const closedAt = new Date().toISOString()
      emitWhiteboardSessionUpdate({ roomUUID: whiteboardSession.roomUUID, isOpen: false, closedAt })
    },

    setInteractive: (interactive: boolean) => {
      const { whiteboardSession, hostControls, emitWhiteboardSessionUpdate, emitHostControlsUpdate } =
        room.get()
      const { roomUUID, isOpen } = whiteboardSession
      emitWhiteboardSessionUpdate({ roomUUID, isOpen, interactive })
      // The room's control lets guests draw as well: "Static" would be untrue beside it.
      if (!interactive && hostControls.allowGuestWhiteboard)
        void emitHostControlsUpdate({ allowGuestWhiteboard: false })
    },
  }
})
