/*
 * Lets an attendee send reactions and shows those that float over the stage. The buttons send
 * through the viewer's room, and the overlay draws that room's live list of bursts, so the two
 * share the room and no state of their own.
 */
import { Heart, Sparkles, ThumbsUp } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { toast } from '@/lib/toasts/toast'
import { useViewerSession } from '../useViewerSession'
import './reactions.css'

/**
 * The emoji is what is sent and also the list key, so no two entries may have the same one.
 */
const VIEWER_REACTION_BUTTONS = [
  { emoji: '❤️', Icon: Heart, color: 'text-red-400' },
  { emoji: '👍', Icon: ThumbsUp, color: 'text-blue-400' },
  { emoji: '✨', Icon: Sparkles, color: 'text-yellow-400' },
]

/** Other refusals are not worth a word: the reaction simply does not float. */
const REACTION_REFUSAL_TEXTS = new Map([
  ['disabled_by_host', text('The host has turned off reactions.')],
  ['session_changed', text('Reactions open once the host is live.')],
])

export function ReactionButtons() {
  const t = useTranslation()
  const { room } = useViewerSession()
  const react = async (emoji: string) => {
    const outcome = await room.sendReaction(emoji)
    // This is false after a success and undefined for a reason that has no text, and in both cases
    // no toast appears.
    const refusal = !outcome.ok && REACTION_REFUSAL_TEXTS.get(outcome.reason)
    if (refusal) toast.info(t(refusal))
  }
  return (
    <div className="flex gap-0.5 rounded-full border bg-card p-0.5">
      {VIEWER_REACTION_BUTTONS.map(({ emoji, Icon, color }) => (
        <Button
          key={emoji}
          variant="ghost"
          size="icon"
          className="size-11 rounded-full transition active:scale-90"
          aria-label={t('React with {emoji}', { emoji })}
          title={t('React with {emoji}', { emoji })}
          onClick={() => void react(emoji)}
        >
          <Icon aria-hidden className={`size-5 ${color}`} />
        </Button>
      ))}
    </div>
  )
}

/** Everybody's reactions, floating up the stage. */
export function ReactionBurstsOverlay() {
  // The id of a burst also staggers its start: ids 4, 5, 6 and 7 wait 0, 0.15, 0.3 and 0.45
  // seconds, and id 8 is back at 0. The overlay takes no pointer events, so clicks reach the stage
  // beneath it.
  const bursts = useLive(useViewerSession().room.reactions.bursts)
  return (
    <div aria-hidden className="pointer-events-none absolute inset-0 z-55 overflow-hidden">
      {bursts.map(({ id, emoji, left }) => (
        <span
          key={id}
          className="reaction-burst"
          style={{ left: `${left}%`, animationDelay: `${(id % 4) * 0.15}s` }}
        >
          {emoji}
        </span>
      ))}
    </div>
  )
}
