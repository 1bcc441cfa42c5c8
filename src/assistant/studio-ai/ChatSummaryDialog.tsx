/*
 * Lets a user have the room's chat summarized by a language model, then read, copy or download the
 * result. The dialog gives its body a new key at each opening, and the body moves through idle,
 * generating, and done or failed. A request starts only at the press of the button, and its
 * outcome comes back as the next state to show. A failure offers another try, while a finished
 * summary replaces the button with its own copy and download actions.
 */
import { Check, Copy, Download, FileText, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { utcDayOf } from '@protocol/utcDays'
import { useCopied } from '@/components/clipboard/useCopied'
import { ModelText } from '@/components/model/ModelText'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from '@/components/ui/Dialog'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { askModel } from '@/lib/model/askModel'
import { downloadText } from '@/lib/platform/downloadBlob'
import { useAuth } from '@/lib/session/AuthProvider'
import { toast } from '@/lib/toasts/toast'
import { chatSummaryErrorText, SUMMARY_SIGNED_OUT } from './modelFailures'
import { buildChatSummaryPrompt, isSummarizableMessage, type PromptMessage } from './roomPrompts'

/**
 * The text exists only in `done` and the reason only in `failed`, so no view can show an answer
 * left from another step. The reason is kept untranslated, since it is also compared with
 * `SUMMARY_SIGNED_OUT`.
 */
type Summary =
  | { at: 'idle' }
  | { at: 'generating' }
  | { at: 'done'; text: string }
  | { at: 'failed'; reason: string }

interface SummaryProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  messages: readonly PromptMessage[]
}

/**
 * Failures come back as a value instead of a rejection, so that `generate` can store the result
 * without a `try` of its own and does not stay at the spinner.
 */
async function summarize(messages: readonly PromptMessage[]): Promise<Summary> {
  try {
    const text = await askModel(buildChatSummaryPrompt(messages))
    // An empty answer is handled like a failed request. Otherwise the user would get an empty box
    // to copy and no button for another try.
    if (!text) throw new Error('The model gave no summary.')
    return { at: 'done', text }
  } catch (error) {
    logger.error('Summary generation failed:', error)
    return { at: 'failed', reason: chatSummaryErrorText(error) }
  }
}

const saveSummary = (summary: string) => downloadText(summary, `chat-summary-${utcDayOf()}.txt`)

function FinishedSummary({ summary }: { summary: string }) {
  const t = useTranslation()
  const { outcome, copy } = useCopied()
  const copySummary = async () => {
    // `copy` reports failure through its result. The summary is still on screen at that point,
    // which is why the message can suggest selecting it by hand.
    if (!(await copy(summary))) toast.error(t('Could not copy the summary. Try selecting it manually.'))
  }
  return (
    <>
      <div className="min-h-[min(16rem,30dvh)] overflow-y-auto rounded-xl border bg-background/50 p-4">
        <ModelText text={summary} />
      </div>
      <DialogFooter>
        <Button variant="outline" onClick={() => void copySummary()}>
          {outcome === 'copied' ? <Check aria-hidden /> : <Copy aria-hidden />}
          {outcome === 'copied' ? t('Copied!') : t('Copy')}
        </Button>
        <Button onClick={() => saveSummary(summary)}>
          <Download aria-hidden />
          {t('Download')}
        </Button>
      </DialogFooter>
    </>
  )
}

function SummaryBody({ messages }: Pick<SummaryProps, 'messages'>) {
  const t = useTranslation()
  const { checkAppState } = useAuth()
  // The state lives here and not in the dialog, so that a new key on this component is enough to
  // discard it. An answer that arrives late for a discarded body is not shown in the new one.
  const [summary, setSummary] = useState<Summary>({ at: 'idle' })
  // Worked out on each render, so the button becomes available as soon as a suitable message
  // arrives while the dialog is open.
  const hasMessages = messages.some(isSummarizableMessage)
  const generate = async () => {
    // The view for this state has no button, so a second request cannot be started while the first
    // is running.
    setSummary({ at: 'generating' })
    const result = await summarize(messages)
    setSummary(result)
    // The failure is stored first, so its message is already on the way to the screen while the
    // app state is checked. Other failures leave the session alone.
    if (result.at === 'failed' && result.reason === SUMMARY_SIGNED_OUT) await checkAppState()
  }
  if (summary.at === 'done') return <FinishedSummary summary={summary.text} />
  if (summary.at === 'generating')
    return (
      <p role="status" className="flex items-center justify-center gap-2 py-12 text-sm text-muted-foreground">
        <Spinner />
        {t('Analyzing chat messages...')}
      </p>
    )
  // Idle and failed share this view. After a failure the reason takes the place of the hint about
  // missing messages, and the button still needs a message to summarize.
  return (
    <>
      {summary.at === 'failed' && (
        <Alert severity="error" title={t('Summary Unavailable')}>
          {t(summary.reason)}
        </Alert>
      )}
      {summary.at === 'idle' && !hasMessages && (
        <Alert severity="info">
          {t('Send a few text messages in chat first, then generate a summary here.')}
        </Alert>
      )}
      <DialogFooter>
        <Button disabled={!hasMessages} onClick={() => void generate()}>
          <Sparkles aria-hidden />
          {summary.at === 'failed' ? t('Try Again') : t('Generate Summary')}
        </Button>
      </DialogFooter>
    </>
  )
}

/** A written recap of the room's public chat. Each opening starts afresh, and never shows an earlier one's answer. */
export function ChatSummaryDialog({ open, onOpenChange, messages }: SummaryProps) {
  const t = useTranslation()
  const [opening, setOpening] = useState({ open, count: 0 })
  // Setting state during rendering makes React render again before it draws the children, so the
  // old body never appears in a new opening. The comparison stops this from looping. Only openings
  // add to the count: it goes from 0 to 1 on opening, stays at 1 on closing and becomes 2 on the
  // next opening, so the body is not reset while the dialog closes.
  if (open !== opening.open) setOpening({ open, count: opening.count + Number(open) })
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="flex max-h-[85dvh] max-w-xl flex-col">
        <div className="flex gap-3 pr-6">
          <span className="bg-brand-gradient grid size-10 shrink-0 place-items-center rounded-xl text-white">
            <FileText aria-hidden className="size-5" />
          </span>
          <div>
            <DialogTitle>{t('Chat Summary')}</DialogTitle>
            <DialogDescription>
              {t(
                'Generate a quick recap of the current room conversation without taking over the chat panel.',
              )}
            </DialogDescription>
          </div>
        </div>
        <SummaryBody key={opening.count} messages={messages} />
      </DialogContent>
    </Dialog>
  )
}
