/*
 * Shows one registrant's join link with ways to copy it and to email it. The work is done by the
 * object from createJoinLink: the dialog opens it on mount, closes it on unmount and renders
 * whatever its live state says. The link's state picks the view: a spinner, a message, or the link
 * with its mail button. LinkField covers the case of a browser that refuses to copy.
 */
import { Check, Copy, Mail } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { formatTimeOfDay } from '@/lib/time/formats'
import { displayNameOf } from '../model/registrant'
import { createJoinLink, type JoinLinkOptions, type MailState } from './joinLink'

export interface JoinLinkDialogProps extends JoinLinkOptions {
  onClose: () => void
  onCloseAutoFocus?: (event: Event) => void
}

/** Hands the host one person's join link. For another person, mount it anew. */
export function JoinLinkDialog({ onClose, onCloseAutoFocus, ...options }: JoinLinkDialogProps) {
  const t = useTranslation()
  // Created once per mount, with the options of the first render. Later props, callbacks included,
  // don't reach it, which is why another person needs a new mount.
  const [joinLink] = useState(() => createJoinLink(options))
  const { link, clipboard, mail } = useLive(joinLink.state)
  useEffect(() => {
    void joinLink.open()
    // Handed over as the cleanup, so that an answer arriving after the dialog is gone is ignored.
    return joinLink.close
  }, [joinLink])
  const { email = '' } = options.registrant
  const who = displayNameOf(options.registrant)
  // 'error' and 'refused' both show their message, but only 'error' offers another try, as a
  // refusal is final. The mail button is disabled while sending, and after 'sent' or 'queued' it
  // offers to mail again. The paragraph beside it stays mounted even when empty, so that screen
  // readers notice when its text changes.
  return (
    <TitledDialog
      title={t("{who}'s join link", { who })}
      description={email}
      onClose={onClose}
      onCloseAutoFocus={onCloseAutoFocus}
    >
      {link.at === 'loading' && (
        <p role="status" className="flex items-center gap-2 py-6 text-sm text-muted-foreground">
          <Spinner />
          {t('Getting their link…')}
        </p>
      )}
      {(link.at === 'error' || link.at === 'refused') && <Alert>{link.message}</Alert>}
      {link.at === 'error' && (
        <Button variant="outline" className="justify-self-end" onClick={() => void joinLink.open()}>
          {t('Try again')}
        </Button>
      )}
      {link.at === 'ready' && (
        <>
          <LinkField
            url={link.url}
            who={who}
            clipboard={clipboard}
            onCopy={() => void joinLink.copy(link.url)}
          />
          <div className="flex flex-wrap items-center gap-3 border-t pt-4">
            <Button variant="outline" disabled={mail.at === 'sending'} onClick={() => void joinLink.mail()}>
              {mail.at === 'sending' ? <Spinner /> : <Mail aria-hidden />}
              {t(mail.at === 'sent' || mail.at === 'queued' ? 'Email it again' : 'Email it to them')}
            </Button>
            <p
              role="status"
              className={cn(
                'min-w-40 flex-1 text-xs wrap-anywhere',
                mail.at === 'error' ? 'text-destructive' : 'text-muted-foreground',
              )}
            >
              {describeMail(t, mail, email)}
            </p>
          </div>
        </>
      )}
    </TitledDialog>
  )
}

/**
 * Words for the line beside the mail button. 'idle' and 'sending' give an empty text, the latter
 * because the button already shows a spinner.
 */
function describeMail(t: Translate, mail: MailState, email: string): string {
  if (mail.at === 'sent') return t('Sent to {email} at {time}', { email, time: formatTimeOfDay(mail.time) })
  if (mail.at === 'queued') return t("Email is delayed. We'll keep trying automatically.")
  if (mail.at === 'captured') return t('Join link email saved for staging tests.')
  return mail.at === 'error' ? mail.message : ''
}

interface LinkFieldProps {
  url: string
  who: string
  /**
   * 'blocked' brings up the hint to copy by hand; 'untried' and 'copied' differ only in the
   * button's icon and word.
   */
  clipboard: 'untried' | 'copied' | 'blocked'
  onCopy: () => void
}

/**
 * The link sits in a read-only input, not in plain text, so that it can take the focus and be
 * selected in one go.
 */
function LinkField({ url, who, clipboard, onCopy }: LinkFieldProps) {
  const t = useTranslation()
  const field = useRef<HTMLInputElement>(null)
  // After a refused copy the field is focused, and its onFocus selects the whole link, which
  // leaves the host just the copy shortcut to press.
  useEffect(() => {
    if (clipboard !== 'blocked') return undefined
    // Waits for the next frame, so that focus set while the dialog is being rendered doesn't win
    // over this one.
    const frame = requestAnimationFrame(() => field.current?.focus())
    // Drops the pending focus if the state changes or the field unmounts before that frame.
    return () => cancelAnimationFrame(frame)
  }, [clipboard])
  return (
    <div className="grid gap-2">
      <div className="flex gap-2">
        <Input
          ref={field}
          readOnly
          value={url}
          aria-label={t('Join link')}
          className="font-mono"
          onFocus={(event) => event.target.select()}
        />
        <Button className="min-w-26" onClick={onCopy}>
          {clipboard === 'copied' ? (
            <Check aria-hidden className="motion-safe:animate-rise" />
          ) : (
            <Copy aria-hidden />
          )}
          <span aria-live="polite">{t(clipboard === 'copied' ? 'Copied' : 'Copy')}</span>
        </Button>
      </div>
      <p className="text-xs text-muted-foreground wrap-anywhere">
        {t("It's {who}'s own way in, so send it just to them.", { who })}
      </p>
      {clipboard === 'blocked' && (
        <p role="status" className="text-xs text-warning">
          {t('Your browser blocked automatic copying. Select the link above and copy it yourself.')}
        </p>
      )}
    </div>
  )
}
