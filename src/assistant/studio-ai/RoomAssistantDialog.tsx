/*
 * Draws a floating panel in which the user questions a language model about the room. The
 * conversation, the typed text and the waiting flag come from `useRoomAssistant`, which the panel
 * feeds with its remaining props. Submitting the form calls `ask`, and the turns it leads to
 * return through the hook and are drawn in the log. This component adds the focus, the scrolling
 * and the look of the different kinds of turn.
 */
import { Bot, SendHorizontal, TriangleAlert, X } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef, type SyntheticEvent } from 'react'
import { ModelText } from '@/components/model/ModelText'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatEvenTimeOfDay } from '@/lib/time/formats'
import { useRoomAssistant, type RoomAssistantInputs, type RoomAssistantMessage } from './useRoomAssistant'

/**
 * The second entry stretches the panel over a small screen, clear of the notch and the home bar.
 * From the `sm` width on, the third one releases the top and left edges, which leaves the panel in
 * the bottom right corner with a size of its own.
 */
const PANEL_CLASSES = [
  'fixed z-60 flex flex-col overflow-hidden rounded-2xl border bg-popover text-popover-foreground shadow-float motion-safe:animate-rise',
  'inset-x-4 top-[calc(1rem+env(safe-area-inset-top))] bottom-[calc(1rem+env(safe-area-inset-bottom))]',
  'sm:top-auto sm:left-auto sm:h-125 sm:max-h-[calc(100dvh-2rem)] sm:w-96',
].join(' ')

/**
 * Picks the way the text is drawn by its source. The user's words appear exactly as typed, errors
 * and fallbacks are sentences that go through `t`, and other answers go to `ModelText` for
 * formatting.
 */
function Turn({
  turn: { role, content, timestamp, error, isFallback, isUrgent },
}: {
  turn: RoomAssistantMessage
}) {
  const t = useTranslation()
  // Any role other than `user` is drawn as the assistant's, with the robot icon and on the left.
  const isOwn = role === 'user'
  const answerLook = error ? 'bg-destructive/15' : 'bg-foreground/6'
  // The user's own turn keeps its colour even if it has `error` set; only an answer turns red.
  const look = isOwn ? 'ml-auto bg-primary text-primary-foreground' : answerLook
  return (
    <div className="flex gap-2">
      {!isOwn && <Bot aria-hidden className="mt-2 size-4 shrink-0 text-highlight" />}
      <div className={cn('max-w-[85%] min-w-0 rounded-2xl px-3 py-2 text-sm wrap-anywhere', look)}>
        {isUrgent && (
          <p className="mb-1.5 flex items-center gap-1.5 text-xs font-medium text-warning">
            <TriangleAlert aria-hidden className="size-3.5" />
            {t('Flagged as urgent for host')}
          </p>
        )}
        {isOwn || error || isFallback ? (
          <p dir="auto">{isOwn ? content : t(content)}</p>
        ) : (
          <ModelText text={content} />
        )}
        <time dateTime={timestamp} className="mt-1 block text-[11px] opacity-70">
          {formatEvenTimeOfDay(timestamp)}
        </time>
      </div>
    </div>
  )
}

function Conversation({ turns }: { turns: readonly RoomAssistantMessage[] }) {
  const t = useTranslation()
  const area = useRef<HTMLDivElement>(null)
  // A layout effect runs after the new turn is in the page but before the browser paints, so the
  // jump to the end is not seen. It also runs on mounting, so a reopened panel starts at the
  // latest turn. It depends on the identity of `turns`, so a turn added to the same array would
  // not scroll.
  useLayoutEffect(() => {
    if (area.current) area.current.scrollTop = area.current.scrollHeight
  }, [turns])
  return (
    <div
      ref={area}
      role="log"
      aria-live="polite"
      aria-label={t('AI assistant conversation')}
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls by keyboard
      tabIndex={0}
      className="focus-ring flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto p-3"
    >
      {turns.length === 0 && (
        <EmptyState
          icon={Bot}
          className="my-auto"
          title={t('Ask me questions about this room!')}
          message={t('I can summarize the chat, answer FAQs, and more.')}
        />
      )}
      {turns.map((turn, index) => (
        <Turn key={index} turn={turn} />
      ))}
    </div>
  )
}

/** A small floating chat with a language model about the room. It keeps its conversation while it is closed. */
export function RoomAssistantDialog({
  isOpen,
  onClose,
  ...inputs
}: RoomAssistantInputs & { isOpen: boolean; onClose: () => void }) {
  const t = useTranslation()
  const field = useRef<HTMLInputElement>(null)
  // Called whether or not the panel is open, which is how the turns and the typed text outlive
  // closing. The parent must therefore keep this component mounted and switch `isOpen` instead.
  const { turns, isWaiting, typed, setTyped, ask } = useRoomAssistant(inputs)
  // Puts the cursor in the field on opening and again when a reply ends the wait. The field stays
  // enabled meanwhile, so a next question can be typed early. An effect is needed because the
  // field exists only after the open panel has rendered.
  useEffect(() => {
    if (isOpen && !isWaiting) field.current?.focus()
  }, [isOpen, isWaiting])
  // Has to stay below the hooks, as React needs the same hooks to run in every render.
  if (!isOpen) return null
  const submit = (event: SyntheticEvent) => {
    // Without this the browser would submit the form itself and reload the page. Enter in the
    // field also ends up here, but not while the submit button is disabled, so a blank question or
    // one during a wait is not sent.
    event.preventDefault()
    void ask()
  }
  return (
    <div role="dialog" aria-label={t('AI Assistant')} className={PANEL_CLASSES}>
      <header className="flex items-center gap-3 border-b p-3">
        <span className="bg-brand-gradient grid size-9 shrink-0 place-items-center rounded-lg text-white">
          <Bot aria-hidden className="size-5" />
        </span>
        <div className="min-w-0 flex-1">
          <h2 className="text-sm font-semibold">{t('AI Assistant')}</h2>
          <p className="text-xs text-muted-foreground">{t('Ask me anything about this room')}</p>
        </div>
        <Button variant="ghost" size="icon" aria-label={t('Close AI Assistant')} onClick={onClose}>
          <X aria-hidden />
        </Button>
      </header>
      <Conversation turns={turns} />
      <form className="flex gap-2 border-t p-3" onSubmit={submit}>
        <Input
          ref={field}
          aria-label={t('Ask the AI assistant a question')}
          placeholder={
            isWaiting
              ? t('Waiting for reply… you can keep typing your next question.')
              : t('Ask a question...')
          }
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
          onKeyDown={({ key }) => key === 'Escape' && onClose()}
        />
        <Button
          type="submit"
          size="icon"
          aria-label={t('Send message')}
          disabled={isWaiting || !typed.trim()}
        >
          {isWaiting ? <Spinner /> : <SendHorizontal aria-hidden />}
        </Button>
      </form>
    </div>
  )
}
