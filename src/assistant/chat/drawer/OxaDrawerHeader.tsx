/*
 * Shows the state of the conversation as a face, a mood and one line of text, next to the buttons
 * for history, a new chat and closing. Everything shown is derived from the two live records of
 * the drawer, while the buttons write to the view state or call back to the panel. A new chat is
 * left to the panel, since that also concerns the draft and the focus.
 */
import { History, SquarePen, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Badge } from '@/components/ui/Badge'
import { DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { IconButton, type IconButtonProps } from '@/components/ui/IconButton'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { translateOxaLine } from '../../face/oxaLines'
import { OxaOrb } from '../../face/OxaOrb'
import { useWaitingCard } from '../../live/island/goAhead'
import { cardOf } from './OxaChatLog'
import type { OxaDrawer } from './useOxaDrawer'

const OXA_DONE_MOOD_MS = 1_400

/**
 * Props are spread last, so a className given by a caller would replace these classes, not add to
 * them.
 */
const OxaDrawerIconButton = (button: IconButtonProps) => (
  <IconButton
    className="text-muted-foreground aria-pressed:bg-accent aria-pressed:text-foreground"
    {...button}
  />
)

/**
 * True for 1.4 seconds after answeredAt changes. Going from 0 to 5000, settledAt is still 0 and
 * differs at once; when the timer copies 5000 over, they match again. Both start equal, so
 * mounting with an old answer shows nothing.
 */
function useHasJustAnswered(answeredAt: number): boolean {
  const [settledAt, setSettledAt] = useState(answeredAt)
  useEffect(() => {
    const timer = setTimeout(() => setSettledAt(answeredAt), OXA_DONE_MOOD_MS)
    // A second answer within that time restarts the wait, so an old timer cannot end the new mood
    // early.
    return () => clearTimeout(timer)
  }, [answeredAt])
  return settledAt !== answeredAt
}

/** The assistant's face, what she is doing, and the buttons for a new chat and earlier ones. */
export function OxaDrawerHeader({
  drawer: { conversation, state },
  onNewChat,
}: {
  drawer: OxaDrawer
  onNewChat: () => void
}) {
  const t = useTranslation()
  const { thread, live, loading, answeredAt } = useLive(conversation)
  const isHistory = useLive(state, ({ view }) => view === 'history')
  const hasJustAnswered = useHasJustAnswered(answeredAt)
  const isWaiting = useWaitingCard(thread.pending && cardOf(thread.pending)) !== null
  const describe = () => {
    // Looks for the newest step still open. When all are done the line falls back to "Thinking…".
    const step = live?.steps.findLast(({ done }) => !done)
    if (live)
      return {
        mood: live.thinking ? 'thinking' : 'working',
        line: step ? translateOxaLine(step, t) : t('Thinking…'),
      }
    // Order matters: a running answer outranks a waiting card, and a waiting card outranks the
    // short "done" mood.
    if (isWaiting) return { mood: 'waiting', line: t('Waiting for your go-ahead') }
    return { mood: hasJustAnswered ? 'done' : 'idle', line: t('Your AI teammate') }
  }
  const { mood, line } = describe()
  // There is no thread to leave in this state, so "New chat" is disabled, except in the history,
  // where it also leads back to the chat.
  const isFresh = thread.messages.length === 0 && !thread.about && !loading
  return (
    <header className="flex shrink-0 items-center border-b py-3 pr-2 pl-4">
      <OxaOrb size={36} mood={mood} />
      <div className="ml-3 min-w-0 flex-1">
        <div className="flex items-center gap-2">
          <DialogTitle className="pr-0 text-base">{t('Ask Oxa')}</DialogTitle>
          <Badge variant="secondary" className="h-4.5 min-h-0 rounded px-1 py-0 text-[10px]">
            {t('AI')}
          </Badge>
        </div>
        <DialogDescription className="truncate text-xs">{line}</DialogDescription>
      </div>
      <OxaDrawerIconButton
        icon={History}
        label={t('Your chats')}
        aria-pressed={isHistory}
        onClick={() => state.patch({ view: isHistory ? 'chat' : 'history' })}
      />
      <OxaDrawerIconButton
        icon={SquarePen}
        label={t('New chat')}
        disabled={isFresh && !isHistory}
        onClick={onNewChat}
      />
      <OxaDrawerIconButton icon={X} label={t('Close')} onClick={() => state.patch({ isOpen: false })} />
    </header>
  )
}
