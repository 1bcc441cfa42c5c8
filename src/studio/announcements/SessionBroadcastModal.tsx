/*
 * Collects a message and its target in a form and sends them through the room. The form holds the
 * draft, the target and the id of the current attempt. Only a send that the room confirms closes
 * the dialog; a failed one is logged and shown as a toast, and the form keeps its text for another
 * try.
 */
import { LayoutGrid, Megaphone, Users } from 'lucide-react'
import { useId, useRef, useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '@/components/ui/Dialog'
import { Spinner } from '@/components/ui/Spinner'
import { Textarea } from '@/components/ui/Textarea'
import { text, translate, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { logger } from '@/lib/logging/logger'
import { cn } from '@/lib/look/classNames'
import { toast } from '@/lib/toasts/toast'
import type { DialogProps } from '../places/Place'
import type { Studio } from '../state/Studio'
import { useStudio } from '../state/useStudio'

/**
 * Counted in UTF-16 units, as `length` does, so most emoji use up two or more.
 */
const LONGEST = 280
/**
 * The counter changes its look below this number, so from 19 down.
 */
const FEW_LEFT = 20

const TARGETS = [
  { value: 'everyone', Icon: Users, label: text('Everyone'), help: text('Also those who are waiting') },
  {
    value: 'breakouts',
    Icon: LayoutGrid,
    label: text('Breakout rooms'),
    help: text('Only people in a room'),
  },
] as const

/**
 * `as const` above keeps the literal values, which makes this 'everyone' | 'breakouts' and not
 * just string.
 */
type Target = (typeof TARGETS)[number]['value']

/**
 * Resolves to true or false and does not pass the failure on: a falsy answer is thrown on purpose,
 * so that it ends in the same catch as a rejected call. The await must stay inside the try for
 * that.
 */
async function sendBroadcast({ room }: Studio, message: string, target: Target, messageId: string) {
  try {
    if (await room.get().emitBroadcastMessage(message, target, messageId)) return true
    throw new Error('Broadcast channel is not connected yet.')
  } catch (error) {
    logger.error('Failed to send broadcast:', error)
    toast.error(translate('Broadcast not confirmed'), {
      description: translate('Reconnect and retry your announcement.'),
    })
    return false
  }
}

function TargetChoice({ target, onChange }: { target: Target; onChange: (target: Target) => void }) {
  const t = useTranslation()
  // The selector follows the live room, so the choice opens up while the dialog is showing, as
  // soon as a breakout session becomes active.
  const hasRooms = useLive(useStudio().room, ({ breakoutSession }) => breakoutSession?.status === 'active')
  return (
    <div role="radiogroup" aria-label={t('Send to')} className="grid gap-2 sm:grid-cols-2">
      {TARGETS.map(({ value, Icon, label, help }) => {
        // Only the breakout choice can be empty; its help text then says why it is disabled.
        const isEmpty = value === 'breakouts' && !hasRooms
        return (
          <label
            key={value}
            className="flex items-center gap-3 rounded-xl border px-3 py-2.5 transition-colors has-checked:border-primary has-checked:bg-primary/10 has-focus-visible:ring-2 has-focus-visible:ring-ring has-enabled:cursor-pointer has-disabled:opacity-60"
          >
            <input
              type="radio"
              name="target"
              className="sr-only"
              checked={value === target}
              disabled={isEmpty}
              onChange={() => onChange(value)}
            />
            <Icon aria-hidden className="size-4.5 shrink-0 text-muted-foreground" />
            <span className="text-sm font-medium">
              {t(label)}
              <span className="block text-xs font-normal text-muted-foreground">
                {isEmpty ? t('No rooms are open') : t(help)}
              </span>
            </span>
          </label>
        )
      })}
    </div>
  )
}

function BroadcastForm({ onClose }: Pick<DialogProps, 'onClose'>) {
  const t = useTranslation()
  const studio = useStudio()
  const counterId = useId()
  const [typed, setTyped] = useState('')
  const [target, setTarget] = useState<Target>('everyone')
  // A ref, since a new id needs no redraw. It lasts as long as the form is mounted, and so
  // survives a failed send.
  const attempt = useRef({ key: '', messageId: '' })
  const message = typed.trim()
  // Counts the raw text, spaces included, because the limit cuts that and not the trimmed message.
  // With 275 characters typed, 5 remain, and the warning look is on.
  const count = LONGEST - typed.length

  const { run, isBusy: isSending } = useAction(async () => {
    // A retry keeps its id, so that nobody gets the announcement twice.
    const key = `${target}:${message}`
    // If "Back at 3" to everyone fails and is sent again, the key is still "everyone:Back at 3"
    // and the id stays, so pages that have already received it drop the repeat. Another text or
    // target changes the key and gets a new id.
    if (attempt.current.key !== key) attempt.current = { key, messageId: newMessageId() }
    if (await sendBroadcast(studio, message, target, attempt.current.messageId)) onClose()
  })
  // The keyboard shortcut does not go through the Send button, so the test for an empty message
  // has to be here as well as in the button's `disabled`.
  const send = () => message && void run()

  return (
    <form
      className="flex flex-col gap-4"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page again.
        event.preventDefault()
        send()
      }}
    >
      <div>
        <Textarea
          aria-label={t('Message')}
          aria-describedby={counterId}
          placeholder={t('We start again in five minutes.')}
          rows={4}
          maxLength={LONGEST}
          value={typed}
          onChange={({ target: field }) => setTyped(field.value.slice(0, LONGEST))}
          onKeyDown={({ key, ctrlKey, metaKey }) => key === 'Enter' && (ctrlKey || metaKey) && send()}
        />
        <p
          id={counterId}
          className={cn(
            'mt-1.5 text-right text-xs tabular-nums',
            count < FEW_LEFT ? 'font-medium text-warning' : 'text-muted-foreground',
          )}
        >
          {count === 1
            ? t('{count} character remaining', { count })
            : t('{count} characters remaining', { count })}
        </p>
      </div>
      <TargetChoice target={target} onChange={setTarget} />
      <DialogFooter>
        <Button type="button" variant="outline" disabled={isSending} onClick={onClose}>
          {t('Cancel')}
        </Button>
        <Button type="submit" disabled={!message} aria-busy={isSending}>
          {isSending ? <Spinner /> : <Megaphone aria-hidden />}
          {t('Send')}
        </Button>
      </DialogFooter>
    </form>
  )
}

/**
 * Browsers offer `randomUUID` only in secure contexts; elsewhere the id is put together from the
 * time and a random part. The constant may stand below its use, because it is read only when a
 * message is sent.
 */
const newMessageId = (): string =>
  crypto.randomUUID?.() ?? `bc-${Date.now()}-${Math.random().toString(36).slice(2)}`

/** Where a host writes an announcement for everybody, or for the breakout rooms. */
export default function SessionBroadcastModal({ isOpen, onClose }: DialogProps) {
  const t = useTranslation()
  // The dialog reports both opening and closing, but only a false calls `onClose`; whether it is
  // open is up to the parent.
  return (
    <Dialog open={isOpen} onOpenChange={(isStillOpen) => isStillOpen || onClose()}>
      <DialogContent aria-describedby={undefined} className="max-w-lg">
        <DialogHeader>
          <DialogTitle>{t('Session Announcement')}</DialogTitle>
        </DialogHeader>
        <BroadcastForm onClose={onClose} />
      </DialogContent>
    </Dialog>
  )
}
