import { wait } from '@/lib/async/wait'
import { createLive } from '@/lib/live/Live'
import { studioPart } from '../../state/studioPart'

const END_AGAIN_MS = 3_000
const MAX_ENDS = 20

/** Whether this person has the board open, and what they can do about it. */
export const whiteboardOf = studioPart(({ room, role }) => {
  const openForMe = createLive(false)

  /**
   * Sends the end repeatedly: a message is lost while the room's connection is broken, and the
   * others would keep the board.
   */
  async function endForEveryone() {
    const { stageScope } = room.get()
    const closedAt = new Date().toISOString()
    for (let ends = 0; ends < MAX_ENDS; ends += 1) {
      const { whiteboardSession, emitWhiteboardSessionUpdate } = room.get()
      emitWhiteboardSessionUpdate(
        { roomUUID: whiteboardSession.roomUUID, isOpen: false, closedAt },
        stageScope,
      )
      await wait(END_AGAIN_MS)
      const now = room.get()
      if (!now.whiteboardSession.isOpen || now.stageScope !== stageScope || openForMe.get()) return
    }
  }

  return {
    openForMe,
    open: () => openForMe.set(true),

    /** Those who run the room end the board for everyone; the others only leave it. */
    close: () => {
      openForMe.set(false)
      if (role.get().canManage) void endForEveryone()
    },

    setInteractive: (interactive: boolean) => {
      const { whiteboardSession, hostControls, emitWhiteboardSessionUpdate, emitHostControlsUpdate } =
        room.get()
      const { roomUUID, isOpen } = whiteboardSession
      emitWhiteboardSessionUpdate({ roomUUID, isOpen, interactive })
      // The host control also lets guests draw, so it must be switched off as well.
      if (!interactive && hostControls.allowGuestWhiteboard)
        void emitHostControlsUpdate({ allowGuestWhiteboard: false })
    },
  }
})
