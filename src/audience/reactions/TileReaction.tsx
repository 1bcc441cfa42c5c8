/*
 * Follows the stream and draws the newest active reaction that matches one of the ids, or nothing.
 * The reaction's id is the element's key, so the same emoji sent twice in a row mounts a new
 * bubble.
 */
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { ReactionStream } from './ReactionStream'
import './reactions.css'

/** The emoji that somebody has just sent, as a bubble on their tile. */
export function TileReaction({ stream, ids }: { stream: ReactionStream; ids: readonly unknown[] }) {
  const t = useTranslation()
  const reaction = useLive(stream, () => stream.getActiveReactionForUser(ids))
  if (!reaction) return null
  const { id, emoji, userName } = reaction
  return (
    <span
      key={id}
      role="img"
      aria-label={t('{name} reacted with {emoji}', { name: userName, emoji })}
      className="hv-tile-reaction hv-emoji"
    >
      {emoji}
    </span>
  )
}
