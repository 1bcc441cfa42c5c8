/*
 * Sends the asker of a question a private chat message and reports the outcome in a toast. The
 * dialog holds the typed text; `useSendQaPrivateMessage` holds the last attempt, so that pressing
 * the button again after an unclear outcome repeats the same message instead of making a second
 * one. The room answers with `ok` or a reason: success closes the dialog, a reason listed in
 * `REFUSALS` discards the attempt, and anything else keeps it for the next try.
 */
import { useRef, useState } from 'react'
import type { QaQuestion } from '@protocol/room/questions'
import { useAction } from '@/components/actions/useAction'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Textarea } from '@/components/ui/Textarea'
import { text, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { QuestionDialogFrame } from './QuestionDialogFrame'

/** After these refusals, nothing was delivered. After others, a new try keeps the message's id. */
const REFUSALS = new Map<unknown, readonly ['info' | 'error', string]>([
  [
    'webinar_not_started',
    ['info', text('Start the webinar first to send private chat messages to waiting attendees.')],
  ],
  ['cannot_message_self', ['info', text('You cannot send a private message to yourself')]],
  [
    'recipient_unverified',
    ['error', text('Could not verify this attendee in chat. Message them directly from Chat.')],
  ],
  ['recipient_offline', ['error', text('{name} is not currently in the room')]],
  ['recipient_ambiguous', ['error', text('Multiple attendees match {name}. Message them directly in Chat.')]],
  ['chat_disabled_for_all', ['error', text('Chat is currently disabled for this room')]],
  ['session_changed', ['error', text('This question belongs to an earlier session.')]],
  ['retry_expired', ['error', text('Could not confirm delivery. Check Chat, then send again.')]],
])

/**
 * Builds what identifies one message across retries. The random part always has eight characters:
 * 0.5 is "0.i" in base 36, which leaves "i" and is padded to "i0000000".
 */
function newAttempt(sessionId: string) {
  // Taken from the server's clock, as the host's own may be off, and used both in the id and as
  // the time of issue.
  const issuedAt = Math.round(getServerNow())
  return {
    clientMessageId: `qa_dm_${issuedAt}_${Math.random().toString(36).slice(2, 10).padEnd(8, '0')}`,
    issuedAt,
    sessionId,
  }
}

function useSendQaPrivateMessage({ id, asker_name }: QaQuestion, onSent: () => void) {
  const t = useTranslation()
  const { emitQaMessage, liveSessionId = '' } = useMeetingState(({ emitQaMessage, liveSessionId }) => ({
    emitQaMessage,
    liveSessionId,
  }))
  // A ref, because a new attempt changes nothing on screen and must outlast renders between two
  // tries.
  const last = useRef<{ words: string; attempt: ReturnType<typeof newAttempt> } | null>(null)
  return useAction(async (words: string) => {
    // The same words reuse the attempt, with its id, time and session; changed words are a new
    // message. "Hello" sent twice after a lost reply carries one id, while "Hello!" gets another.
    if (last.current?.words !== words) last.current = { words, attempt: newAttempt(liveSessionId) }
    // A rejected call becomes null and is treated like an unknown reason: the message may have
    // arrived all the same, so the attempt has to be kept.
    const answer = await emitQaMessage(id, words, last.current.attempt).catch((error: unknown) => {
      logger.error('Failed to send Q&A chat message:', error)
      return null
    })
    if (answer?.ok) {
      toast.success(t('Message sent to {name}', { name: asker_name || t('Attendee') }))
      return onSent()
    }
    const refusal = REFUSALS.get(answer?.reason)
    // Nothing was delivered, so the next try may start afresh, with a new id and the session that
    // is live by then.
    if (refusal) last.current = null
    const [kind, sentence] = refusal ?? ['error', text('Could not deliver message. Please try again.')]
    toast[kind](t(sentence, { name: asker_name || t('This attendee') }))
  })
}

/** Answers the asker of a question alone, in the room's chat. It stays open with its text until that is delivered. */
export function QaPrivateMessageDialog({ question, onClose }: { question: QaQuestion; onClose: () => void }) {
  const t = useTranslation()
  const [typed, setTyped] = useState('')
  const leave = useUnsavedWork(typed.trim() !== '')
  const cancel = () => void leave(onClose)
  // Success calls `onClose` directly and so skips the check for unsaved work that `cancel` makes.
  const { run, isBusy } = useSendQaPrivateMessage(question, onClose)
  // While a message is on its way, the frame gets no `onClose` and the field and buttons are
  // disabled, so the words cannot change before the outcome is known. The text is trimmed before
  // sending, so an added space at its end does not count as a new message.
  return (
    <QuestionDialogFrame
      title={t('Private Message')}
      question={question}
      onClose={isBusy ? undefined : cancel}
    >
      <Field
        label={t('Your Message')}
        help={t('This message will be sent privately to {asker_name} in room chat.', {
          asker_name: question.asker_name,
        })}
      >
        {(field) => (
          <Textarea
            {...field}
            value={typed}
            disabled={isBusy}
            placeholder={t('Type your private response...')}
            className="max-h-60 min-h-24"
            onChange={({ target }) => setTyped(target.value)}
          />
        )}
      </Field>
      <DialogFooter>
        <Button variant="outline" disabled={isBusy} onClick={cancel}>
          {t('Cancel')}
        </Button>
        <Button disabled={isBusy || !typed.trim()} onClick={() => void run(typed.trim())}>
          {isBusy ? t('Sending...') : t('Send Private Message')}
        </Button>
      </DialogFooter>
    </QuestionDialogFrame>
  )
}
