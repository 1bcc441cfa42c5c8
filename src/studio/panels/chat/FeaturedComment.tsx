import { useState } from 'react'
import { featureMessage } from '@/audience/chat/messages/changeMessage'
import { shownFrames } from '@/contracts/live/frame/framePlace'
import { createLive } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { FeaturedCommentOverlay } from '@/stage/overlays/FeaturedCommentOverlay'
import { studioPart } from '../../state/studioPart'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { chatOf } from './chatOf'

/** The featured comment's height in px, for what must keep clear of it; 0 without one. */
export const commentHeightOf = studioPart(() => createLive(0))

/**
 * The featured message over the stage. Hosts dismiss it for everybody, others only for themselves.
 */
export default function FeaturedComment() {
  const studio = useStudio()
  const { canManage, isRecorder } = useStudioRole()
  const [dismissedAt, setDismissedAt] = useState<number | null>(null)
  const featuredAt = useLive(studio.room, (room) => room.featuredCommentUpdatedAt)
  const branding = useLive(studio.room, (room) => room.liveBrandKit)
  // The message in the chat's history is preferred, because it contains later edits.
  const comment = useLive(
    studio.room,
    ({ featuredComment, chatHistory }) =>
      featuredComment && (chatHistory.findLast(({ id }) => id === featuredComment.id) ?? featuredComment),
  )
  // The comment is hidden during a contract, which signers must be able to read completely.
  const hasContract = useLive(shownFrames, (count) => count > 0)
  const dismiss = () => (canManage ? void featureMessage(chatOf(studio), null) : setDismissedAt(featuredAt))
  return (
    <FeaturedCommentOverlay
      comment={hasContract || dismissedAt === featuredAt ? null : comment}
      branding={branding}
      onHeightChange={commentHeightOf(studio).set}
      onUnfeature={isRecorder ? undefined : dismiss}
    />
  )
}
