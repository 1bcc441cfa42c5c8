/*
 * Draws a floating chat that is closed, minimized or open. One call of useCoHostAssistant supplies
 * the view, the messages, the pending flag and `ask`, and its whole result is spread into the
 * message list and the question field, so both work on the same conversation. A question goes from
 * the field or a suggestion through `ask`, and the list scrolls down as messages or the pending
 * state change. Only the unsent draft lives outside the hook, in the question field.
 */
import { Bot, Maximize2, Minus, Send, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { Textarea } from '@/components/ui/Textarea'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { CoHostFigures, CoHostRoom } from './coHostRooms'
import { useCoHostAssistant } from './useCoHostAssistant'

/**
 * Taken from the hook itself, so that its result can be spread into the parts below without a
 * second list of its fields.
 */
type Assistant = ReturnType<typeof useCoHostAssistant>

/**
 * Shared by the round button and the panel, so that one opens where the other was. The inset keeps
 * both clear of the area that a phone reserves at the bottom of its screen.
 */
const CORNER = 'fixed right-4 bottom-[calc(1rem+env(safe-area-inset-bottom))] z-40 shadow-float'
/**
 * Shared by the messages and the waiting dots. Line breaks in an answer are kept, and a long link
 * is broken rather than widening the bubble.
 */
const BUBBLE = 'max-w-[88%] rounded-2xl px-3 py-2 whitespace-pre-line wrap-anywhere'

function Conversation({ messages, isPending, ask }: Assistant) {
  const t = useTranslation()
  const list = useRef<HTMLDivElement>(null)
  // Runs after the new content is in the page, so `scrollHeight` already includes it. The pending
  // flag is a dependency because the dots add height without adding a message. Other renders leave
  // the reader's scroll position alone. It also runs on mounting, so a panel that is opened again
  // starts at the latest message.
  useEffect(() => {
    list.current?.scrollTo({ top: list.current.scrollHeight })
  }, [messages.length, isPending])
  // The index is the key, which suits a list that grows only at its end; inserting or removing
  // earlier messages would need real ids. Text is translated while drawing, and a suggestion is
  // sent to `ask` in its untranslated form, although its button shows the translation.
  return (
    <div
      ref={list}
      role="log"
      className="flex max-h-[min(24rem,60dvh)] flex-col gap-3 overflow-y-auto border-y p-4 text-sm"
    >
      {messages.length === 0 && (
        <EmptyState
          className="py-4"
          title={t('How can I help you today?')}
          message={t('Ask me anything about attribution tracking or smart links!')}
        />
      )}
      {messages.map(({ role, content, vars, suggestions = [] }, index) => (
        <div key={index} className={cn('flex flex-col gap-2', role === 'user' ? 'items-end' : 'items-start')}>
          <p className={cn(BUBBLE, role === 'user' ? 'bg-primary text-primary-foreground' : 'bg-secondary')}>
            {t(content, vars)}
          </p>
          <div className="flex flex-wrap gap-1.5 empty:hidden">
            {suggestions.map((suggestion) => (
              <Button
                key={suggestion}
                wrap
                variant="outline"
                size="sm"
                className="rounded-full"
                onClick={() => ask(suggestion)}
              >
                {t(suggestion)}
              </Button>
            ))}
          </div>
        </div>
      ))}
      {isPending && (
        <p aria-hidden className={cn(BUBBLE, 'flex gap-1 self-start bg-secondary py-3')}>
          {[0, 150, 300].map((delay) => (
            <span
              key={delay}
              className="size-1.5 rounded-full bg-muted-foreground motion-safe:animate-bounce"
              style={{ animationDelay: `${delay}ms` }}
            />
          ))}
        </p>
      )}
    </div>
  )
}

function QuestionField({ isPending, ask }: Assistant) {
  const t = useTranslation()
  const [question, setQuestion] = useState('')
  // The draft is cleared only if `ask` returns something truthy; otherwise the text stays for
  // another try. Enter comes here without passing the button's `disabled` test, so on that path
  // the result of `ask` alone decides.
  const send = () => ask(question) && setQuestion('')
  return (
    <div className="grid grid-cols-[1fr_auto] items-end gap-2 p-3">
      <Textarea
        rows={1}
        className="min-h-9 resize-none"
        aria-label={t('Ask me anything...')}
        placeholder={t('Ask me anything...')}
        value={question}
        onChange={(event) => setQuestion(event.target.value)}
        onKeyDown={(event) => {
          // Shift+Enter keeps its usual effect of a new line. While an input method is composing,
          // as for Japanese, Enter confirms the candidate and must not send half a question.
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
          // Without this, the browser would also put a line break into the field.
          event.preventDefault()
          send()
        }}
      />
      <Button size="icon" aria-label={t('Send')} disabled={isPending || !question.trim()} onClick={send}>
        <Send />
      </Button>
      <p className="col-span-full text-xs text-muted-foreground">
        {t('Press Enter to send, Shift+Enter for new line')}
      </p>
    </div>
  )
}

/** The floating assistant. Mount it once the figures are known: it greets by them. */
export function CoHostAssistantChat({ coHostData, ...figures }: CoHostFigures & { coHostData?: CoHostRoom }) {
  const t = useTranslation()
  // Called before the early return below, as hooks must run in the same order on every render. It
  // also means that closing the panel does not unmount the hook and its state.
  const assistant = useCoHostAssistant(figures, coHostData)
  const { view, setView, needsHelp } = assistant
  // Closing removes the question field, and the unsent draft with it.
  if (view === 'closed') {
    return (
      <Button
        aria-label={t('Co-Host Assistant')}
        className={cn(CORNER, 'size-14 rounded-full p-0')}
        onClick={() => setView('open')}
      >
        <Bot className="size-6" />
        {needsHelp && (
          <span className="absolute top-0 right-0 size-3.5 rounded-full bg-live motion-safe:animate-breathe" />
        )}
      </Button>
    )
  }
  const isOpen = view === 'open'
  // The closed view has returned by now, so a panel that is not open is minimized. The message
  // list is then unmounted, but the question field is merely hidden: its draft is still there when
  // the panel is expanded.
  return (
    <aside
      aria-label={t('Co-Host Assistant')}
      className={cn(
        CORNER,
        'max-w-[calc(100vw-2rem)] rounded-2xl border bg-popover motion-safe:animate-rise',
        isOpen ? 'w-96' : 'w-80',
      )}
    >
      <header className="flex items-center p-3">
        <Bot aria-hidden className="mr-3 size-9 rounded-full bg-brand-gradient p-2 text-white" />
        <p className="flex-1 text-sm font-semibold">
          {t('Co-Host Assistant')}
          <span className="block text-xs font-normal text-muted-foreground">{t('Always here to help')}</span>
        </p>
        <Button
          variant="ghost"
          size="icon"
          aria-label={isOpen ? t('Minimize') : t('Expand')}
          onClick={() => setView(isOpen ? 'minimized' : 'open')}
        >
          {isOpen ? <Minus /> : <Maximize2 />}
        </Button>
        <Button variant="ghost" size="icon" aria-label={t('Close')} onClick={() => setView('closed')}>
          <X />
        </Button>
      </header>
      {isOpen && <Conversation {...assistant} />}
      <div hidden={!isOpen}>
        <QuestionField {...assistant} />
      </div>
    </aside>
  )
}
