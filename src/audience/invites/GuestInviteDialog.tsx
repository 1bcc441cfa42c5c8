/*
 * Gives the host a dialog for copying the link that brings guests into a room. The dialog hands
 * its props on to GuestLink, which asks useVisitInvite how the visit's invite stands, has
 * guestLinkOf turn room and invite into a link, and lets VisitStatus explain a missing link or how
 * long a present one holds. The ref to the copy button is made in the dialog and shared with
 * GuestLink, because both move the focus there. When a webinarId is given, the personal links of
 * its speakers follow underneath.
 */
import { Check, Copy } from 'lucide-react'
import { useId, useRef, type RefObject } from 'react'
import { useCopied } from '@/components/clipboard/useCopied'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { Input } from '@/components/ui/Input'
import { Label } from '@/components/ui/Label'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import { toast } from '@/lib/toasts/toast'
import { useVisitInvite, type Visit, type VisitInvite } from './visitInvite'
import { COPY_FAILED, WebinarSpeakerInvites } from './WebinarSpeakerInvites'

export interface GuestInviteDialogProps extends Visit {
  isOpen: boolean
  onClose: () => void
  roomId: string
  /** Absent for rooms without a webinar. */
  webinarId?: string | null
}

const HELP = 'text-xs text-muted-foreground'
/**
 * Serves both a pending invite and the not_ready failure, so when the waiting time runs out the
 * sentence stays and only the retry button is added.
 */
const CONNECTING = text('Waiting for the visit to finish connecting.')
/**
 * Needs a key for each VisitInviteError, because VisitStatus looks the text up by the error's
 * name.
 */
const ERRORS = {
  retry: text('The visit link could not be created.'),
  not_ready: CONNECTING,
  sign_in: text('Sign in to create a visit link.'),
  not_authorized: text('Only a clinic manager can create a visit link.'),
}

/** Empty while a visit has no invite. */
function guestLinkOf(roomId: string, invite: VisitInvite): string {
  // The token is put in the URL fragment, which browsers keep out of the request they send to the
  // server. Encoding keeps special characters intact: a token "a+b" ends up as
  // "#visitInvite=a%2Bb".
  const link = toPublicAppUrl(buildStudioUrl({ roomId, guest: true }))
  if (invite.at === 'issued') return `${link}#visitInvite=${encodeURIComponent(invite.token)}`
  // Pending and failed invites give an empty string, which GuestLink takes as "nothing to copy
  // yet".
  return invite.at === 'needless' ? link : ''
}

function VisitStatus({ invite, visit, onRetry }: { invite: VisitInvite; visit: Visit; onRetry: () => void }) {
  const t = useTranslation()
  if (invite.at === 'needless') return null
  if (invite.at === 'issued') {
    return (
      <p className={HELP}>{t('This link is for this visit. If everyone leaves, you’ll need a new one.')}</p>
    )
  }
  if (invite.at === 'pending') {
    // Read only when the visit is not connected; visitConnected wins if both flags are set.
    const outside = visit.visitConnecting ? t(CONNECTING) : t('Join the visit to create a link.')
    return (
      <p role="status" className={HELP}>
        {visit.visitConnected ? t('Preparing your visit link...') : outside}
      </p>
    )
  }
  // Asking again would not sign the host in or change their role, so these two errors get an alert
  // without a retry button. The errors retry and not_ready fall through to the block with the
  // button.
  if (invite.error === 'sign_in' || invite.error === 'not_authorized') {
    return (
      <p role="alert" className="text-xs text-destructive">
        {t(ERRORS[invite.error])}
      </p>
    )
  }
  return (
    <div className="flex items-center justify-between gap-2">
      <p role="status" className={HELP}>
        {t(ERRORS[invite.error])}
      </p>
      <Button variant="outline" size="sm" onClick={onRetry}>
        {t('Try again')}
      </Button>
    </div>
  )
}

interface GuestLinkProps extends GuestInviteDialogProps {
  copyButton: RefObject<HTMLButtonElement | null>
}

function GuestLink({ roomId, webinarId, copyButton, ...visit }: GuestLinkProps) {
  const t = useTranslation()
  const id = useId()
  const { outcome, copy } = useCopied()
  const { invite, retry } = useVisitInvite(roomId, visit)
  // Where no invite is required the query is disabled and its state would stay pending forever.
  // Putting "needless" in its place yields the plain guest link at once.
  const link = guestLinkOf(roomId, visit.visitInviteRequired ? invite : { at: 'needless' })
  const copyLink = async () => {
    // The button is only marked with aria-disabled, which keeps it focusable but still lets clicks
    // through, so an empty link has to be stopped here.
    if (!link) return
    if (await copy(link)) toast.success(t('Guest link copied'))
    else toast.error(t(COPY_FAILED))
  }
  const tryAgain = () => {
    retry()
    // Retrying sets the invite back to pending, which takes the "Try again" button off the page
    // together with the focus. A frame later the focus goes to the copy button, which is there in
    // every state.
    requestAnimationFrame(() => copyButton.current?.focus())
  }
  return (
    <div className="grid grid-cols-1 gap-2">
      <Label htmlFor={id}>{webinarId ? t('Audience link') : t('Guest Join Link')}</Label>
      <div className="flex gap-2">
        <Input id={id} readOnly value={link} className="truncate" onFocus={({ target }) => target.select()} />
        <Button
          ref={copyButton}
          size="icon"
          variant={webinarId ? 'outline' : 'default'}
          aria-label={outcome === 'copied' ? t('Guest link copied') : t('Copy guest link')}
          aria-disabled={!link || undefined}
          onClick={() => void copyLink()}
        >
          {outcome === 'copied' ? <Check aria-hidden /> : <Copy aria-hidden />}
        </Button>
      </div>
      {webinarId && (
        <p className={HELP}>{t('This link is for your audience. Speakers need their own link, below.')}</p>
      )}
      {visit.visitInviteRequired && <VisitStatus invite={invite} visit={visit} onRetry={tryAgain} />}
    </div>
  )
}

/** The links that bring people into the room. Its content lives only while it is open, and so do its requests. */
export function GuestInviteDialog(props: GuestInviteDialogProps) {
  const t = useTranslation()
  const { isOpen, onClose, webinarId } = props
  const copyButton = useRef<HTMLButtonElement>(null)
  const focusCopyButton = (event: Event) => {
    // Stops the dialog from choosing the first focus itself; otherwise it could land on the link
    // field, whose focus handler selects the text.
    event.preventDefault()
    copyButton.current?.focus({ preventScroll: true })
  }
  // The key on WebinarSpeakerInvites makes a new instance for another webinar, so typed text and
  // the answer of the last save do not carry over.
  return (
    <TitledDialog
      isOpen={isOpen}
      title={t('Manage Co-Streaming & Guests')}
      onClose={onClose}
      className="max-w-xl"
      onOpenAutoFocus={focusCopyButton}
    >
      <GuestLink {...props} copyButton={copyButton} />
      {webinarId && <WebinarSpeakerInvites key={webinarId} webinarId={webinarId} />}
      <DialogFooter>
        <Button variant="outline" onClick={onClose}>
          {t('Close')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}
