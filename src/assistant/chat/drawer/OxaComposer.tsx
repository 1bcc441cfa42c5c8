/*
 * Draws a text box whose draft belongs to the caller: each edit goes out through onChange and
 * comes back as value, which also refits the height. Enter and the submit button end in the same
 * send handler, so one check guards both. Given onStop, the box swaps its send button for a stop
 * button and blocks sending, while typing still works.
 */
import { ArrowUp, Square } from 'lucide-react'
import { useLayoutEffect, type KeyboardEvent, type RefObject, type SyntheticEvent } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'

const OXA_COMPOSER_MAX_LENGTH = 2_000
const OXA_COMPOSER_MAX_HEIGHT = 168

interface ComposerProps {
  inputRef: RefObject<HTMLTextAreaElement | null>
  value: string
  placeholder: string
  onChange: (typed: string) => void
  onSend: () => unknown
  /** Given while an answer runs. */
  onStop?: () => void
}

function fitToText(box: HTMLElement | null) {
  if (!box) return
  // Without this reset scrollHeight would be at least the current height, so the box could grow
  // but not shrink after text is deleted.
  box.style.height = 'auto'
  // Text 60 px tall gives 60px; text 400 px tall stops at 168px and scrolls inside the box.
  box.style.height = `${Math.min(box.scrollHeight, OXA_COMPOSER_MAX_HEIGHT)}px`
}

/** The question box. It grows with its text; Enter sends, Shift+Enter breaks the line. */
export function OxaComposer({ inputRef, value, placeholder, onChange, onSend, onStop }: ComposerProps) {
  const t = useTranslation()
  const canSend = value.trim() !== '' && !onStop
  // Runs before the browser paints, so the old height does not flash. Depending on value also
  // covers changes by the caller, such as clearing the draft.
  useLayoutEffect(() => fitToText(inputRef.current), [inputRef, value])
  const send = (event: SyntheticEvent) => {
    // Comes before the check: Enter must add no line break even when there is nothing to send.
    event.preventDefault()
    if (canSend) onSend()
  }
  const sendByEnter = (event: KeyboardEvent) => {
    // While an input method is composing, Enter accepts its suggestion and must not send.
    if (event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing) send(event)
  }
  return (
    <form className="shrink-0 px-4 pt-2 pb-[max(0.75rem,env(safe-area-inset-bottom))]" onSubmit={send}>
      <div className="flex items-end gap-2 rounded-2xl border border-input bg-background p-1.5 pl-3.5 transition-colors focus-within:border-ring">
        <textarea
          ref={inputRef}
          rows={1}
          dir="auto"
          maxLength={OXA_COMPOSER_MAX_LENGTH}
          aria-label={placeholder}
          placeholder={placeholder}
          value={value}
          className="min-w-0 flex-1 resize-none self-center bg-transparent py-1.5 text-base outline-none placeholder:text-muted-foreground md:text-sm"
          onChange={({ target }) => onChange(target.value)}
          onKeyDown={sendByEnter}
        />
        {onStop ? (
          <Button
            key="stop"
            type="button"
            variant="outline"
            size="icon"
            className="rounded-xl"
            aria-label={t('Stop')}
            title={t('Stop')}
            onClick={onStop}
          >
            <Square aria-hidden className="size-3 fill-current" />
          </Button>
        ) : (
          <Button
            type="submit"
            size="icon"
            className="rounded-xl"
            aria-label={t('Send')}
            title={t('Send')}
            disabled={!canSend}
          >
            <ArrowUp aria-hidden />
          </Button>
        )}
      </div>
      <p className="mt-2 text-center text-xs text-balance text-muted-foreground">
        {t('Oxa can make mistakes. She checks with you before anything big.')}
      </p>
    </form>
  )
}
