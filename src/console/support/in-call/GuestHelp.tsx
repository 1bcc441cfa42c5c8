/*
 * Shows a guest how to get help during a call, in place of the ticket form. It points to the host
 * first, then offers the room reference for a later contact with support, and explains why no
 * ticket can be opened. Nothing is sent from here, and the button at the end only calls onClose.
 */
import { MessageCircle } from 'lucide-react'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'

/** Where a guest finds help: tickets need an account. */
export function GuestHelp({ roomReference, onClose }: { roomReference: string; onClose: () => void }) {
  const t = useTranslation()
  // Receives the outcome of each copy attempt. Success raises no toast here; a failure points to
  // copying by hand, which the select-all style on the reference makes easy, as one press selects
  // the whole text.
  const tellOfFailure = (isCopied: boolean) => {
    if (isCopied) return
    toast.error(t('Could not copy the reference'), {
      description: t('Long-press the reference above to copy it manually.'),
    })
  }
  // An empty roomReference leaves out the whole reference section. That happens when
  // InCallSupportPanel gets no roomSlug, since it then passes an empty string.
  return (
    <>
      <section className="flex gap-3 rounded-xl border border-primary/40 bg-primary/10 p-4">
        <MessageCircle aria-hidden className="mt-0.5 size-5 shrink-0 text-primary" />
        <div>
          <h3 className="font-semibold">{t('Ask the host in the meeting chat')}</h3>
          <p className="mt-1 text-sm text-foreground/80">
            {t(
              'The host can fix most problems on the spot, including audio, video, and screen sharing. That is faster than any ticket we could open for you.',
            )}
          </p>
        </div>
      </section>
      {roomReference && (
        <section>
          <h3 className="text-sm font-medium">{t('Room reference')}</h3>
          <p className="mt-1 text-xs text-muted-foreground">
            {t('Include this if you contact the support team after the session, so they can find this room.')}
          </p>
          <div className="mt-2 flex items-center gap-2">
            <code className="min-w-0 flex-1 rounded-lg border bg-field px-3 py-2 text-sm wrap-anywhere select-all">
              {roomReference}
            </code>
            <CopyButton
              value={roomReference}
              aria-label={t('Copy room reference')}
              onOutcome={tellOfFailure}
            />
          </div>
        </section>
      )}
      <p className="text-xs text-muted-foreground">
        {t(
          'Support tickets are tied to an account, so we cannot open one from a guest session. Signing in is not required to stay in this meeting.',
        )}
      </p>
      <DialogFooter>
        <Button onClick={onClose}>{t('Got it')}</Button>
      </DialogFooter>
    </>
  )
}
