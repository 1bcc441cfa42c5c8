import { logger } from '@/lib/logging/logger'
import type { RoomCore } from '../RoomCore'

/** A page in the background shows no reactions, so only the newest are kept. */
const MAX_PENDING = 200

/** The reactions that people send. Each waits in a queue until the stage shows it. */
export function followReactions({ socket, store, inputs }: RoomCore): void {
  let seq = 0
  const senderOf = (sender: { agoraUid?: string; userId?: string; userName?: string }) => ({
    agoraUid: sender.agoraUid ?? null,
    userId: sender.userId ?? null,
    userName: sender.userName ?? null,
  })

  socket.on('meeting-state:reaction-broadcast', (notice) => {
    const reaction = { reaction: notice.reaction, ...senderOf(notice) }
    seq += 1
    const pending = [...store.getConfirmed().pendingReactions, { seq, reaction }].slice(-MAX_PENDING)
    const { reactionTotals } = notice
    store.set({
      lastReceivedReaction: reaction,
      pendingReactions: pending,
      ...(reactionTotals ? { serverReactionCount: reactionTotals.total } : {}),
    })
  })

  socket.on('meeting-state:effect-broadcast', (notice) => {
    const { effectId } = notice
    if (!effectId) return
    logger.info('[MeetingState][Effect][receive]', { meetingId: inputs.meetingId, ...notice })
    const effect = { effectId, ...senderOf(notice), _ts: Date.now() }
    seq += 1
    const pending = [...store.getConfirmed().pendingEffects, { seq, effect }].slice(-MAX_PENDING)
    store.set({ lastReceivedEffect: effect, pendingEffects: pending })
  })
}
