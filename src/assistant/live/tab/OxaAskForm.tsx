/*
 * Sends a typed or picked request to the assistant and shows how it went. The typed draft and the
 * quick prompts go through the same `run`, so one busy flag disables the prompt buttons and the
 * send button together. The answer of `oxa.command` is kept in `reply`, which the line at the
 * bottom turns into a sentence. A timer clears it again, and the line falls back to the notice
 * that the tab is shared.
 */
import { ArrowUp } from 'lucide-react'
import { type KeyboardEvent, useEffect, useState } from 'react'
import { OXA_LONGEST_REQUEST, type OxaReply } from '@protocol/oxa/live'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { Textarea } from '@/components/ui/Textarea'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { OxaLive } from '../useOxaLive'

const NOTICE_MS = 4_000
/**
 * The set holds `unknown`, so that `has` takes a reply's code whatever its declared type is.
 */
const CHAT_OFF_CODES = new Set<unknown>(['disabled_by_host', 'chat_disabled_for_all'])

const QUICK_PROMPTS = [
  text('Brainstorm ideas for next steps'),
  text('Turn this into a plan'),
  text('Show everyone the notes'),
]

/** Otherwise hosts could take the tab for theirs alone, as its views have a button "Show everyone". */
const SHARED = text('Everyone on stage can read this tab. Oxa answers in chat.')

/**
 * Gives the sentence untranslated, and the form passes it through `t`. A failed reply with the
 * code 'disabled_by_host' gets the sentence about chat being off. One with another code, or with
 * none, asks the person to try again.
 */
function describeReply({ ok, code }: OxaReply): string {
  if (ok) return text('Sent. Oxa answers in chat.')
  return CHAT_OFF_CODES.has(code)
    ? text("Chat is off in this room, so Oxa can't take typed requests.")
    : text("Oxa didn't get that. Try again.")
}

/** Where people type a request to the assistant, or pick one. */
export function OxaAskForm({ oxa }: { oxa: Pick<OxaLive, 'ask' | 'command'> }) {
  const t = useTranslation()
  const [draft, setDraft] = useState('')
  const [reply, setReply] = useState<OxaReply | null>(null)
  // The cleanup stops the timer of the previous reply, so an old timer can't cut a newer notice
  // short. With replies at 0 s and 3 s, the second one stays until 7 s and isn't cleared at 4 s.
  useEffect(() => {
    if (!reply) return undefined
    const timer = setTimeout(() => setReply(null), NOTICE_MS)
    return () => clearTimeout(timer)
  }, [reply])

  // A failed request leaves the draft in place, so it can be sent again. A quick prompt leaves a
  // different draft alone too, because the draft is compared with the words that were sent.
  const { run, isBusy: isSending } = useAction(async (words: string) => {
    const answer = await oxa.command(words)
    setReply(answer)
    // The field is emptied unless the person has typed on while it was sent.
    if (answer.ok) setDraft((typed) => (typed === words ? '' : typed))
  })
  // Trimming only decides whether there is anything to send. The draft itself goes out untrimmed,
  // since `run` later compares the field with exactly these words: after a trimmed send, "plan "
  // would not equal "plan" and would stay in the field.
  const sendDraft = () => draft.trim() && void run(draft)
  function sendOnEnter(event: KeyboardEvent) {
    // Shift+Enter keeps its line break, and an Enter that confirms a word in an input method must
    // not send a half-written request.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    // Without this, Enter would also put a line break in the field. It runs for a blank draft too,
    // so Enter on an empty field does nothing visible.
    event.preventDefault()
    sendDraft()
  }

  return (
    <div className="flex shrink-0 flex-col gap-2 border-t px-3 pt-3 pb-1">
      {oxa.ask?.status !== 'pending' && (
        <div className="flex gap-1.5 pointer-coarse:overflow-x-auto pointer-fine:flex-wrap">
          {QUICK_PROMPTS.map((prompt) => (
            <Button
              key={prompt}
              size="sm"
              variant="outline"
              className="h-7 rounded-full px-2.5 text-xs font-normal"
              disabled={isSending}
              onClick={() => void run(t(prompt))}
            >
              {t(prompt)}
            </Button>
          ))}
        </div>
      )}
      <div className="flex items-end gap-2">
        <Textarea
          rows={1}
          dir="auto"
          className="max-h-28 min-h-9 resize-none py-1.5"
          aria-label={t('Ask Oxa')}
          placeholder={t('Ask Oxa to…')}
          maxLength={OXA_LONGEST_REQUEST}
          enterKeyHint="send"
          value={draft}
          onChange={(event) => setDraft(event.target.value)}
          onKeyDown={sendOnEnter}
        />
        <Button
          size="icon"
          aria-label={t('Send to Oxa')}
          disabled={isSending || !draft.trim()}
          onClick={sendDraft}
        >
          {isSending ? <Spinner /> : <ArrowUp aria-hidden />}
        </Button>
      </div>
      <p
        aria-live="polite"
        className={cn(
          '-mt-1 min-h-4 text-xs',
          reply?.ok === false ? 'text-destructive' : 'text-muted-foreground',
        )}
      >
        {t(reply ? describeReply(reply) : SHARED)}
      </p>
    </div>
  )
}
