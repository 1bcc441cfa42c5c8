/*
 * Connects the pieces a signer works with to one SigningSession: the document, the signing dialog,
 * the proposal form and the download of the final PDF. Each piece reads the session's state
 * through useLive and reports back by calling the session's methods; none keeps React state of its
 * own. What is entered therefore lives in the session and not in these components. The document
 * reports its painted pages or a failure, and the dialog appears once the state holds a dialog key
 * and allows signing.
 */
import { Download } from 'lucide-react'
import { useEffect, useRef } from 'react'
/** What a signer sees both on the signing page and in the frame on a meeting's stage. */
import { CONTRACT_PROPOSAL_MAX_LENGTH } from '@protocol/contracts/formats'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Textarea } from '@/components/ui/Textarea'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { coloredRoles } from '../../core/document/roles'
import {
  ContractDocumentViewer,
  type ContractDocumentViewerProps,
} from '../../core/viewer/ContractDocumentViewer'
import { useImageAddresses } from '../../core/viewer/useImageAddresses'
import { SigningDialog } from '../dialog/SigningDialog'
import type { LoadedCopy } from '../session/ContractSigningSession'
import type { SigningSession } from '../session/SigningSession'
import { canSignNow, loadedCopyOf } from '../session/signingState'
import { ownFieldsOf, ownRecipientOf } from '../session/viewRules'
import { brandPalette } from './brandPalette'

interface SigningProps {
  session: SigningSession
}

/**
 * The caller may pass any other setting of the viewer, but bytes and pages are left out because
 * they must come from the same copy as the fields and signatures.
 */
type SigningDocumentProps = SigningProps & { copy: LoadedCopy } & Omit<
    ContractDocumentViewerProps,
    'bytes' | 'pages'
  >

/** The verified document with its fields. Its first drawn page is what allows signing. */
export function SigningDocument({ session, copy, ...viewer }: SigningDocumentProps) {
  // For a final copy the viewer gets an empty list of fields, so nothing is left to fill in; the
  // signatures are passed on either way.
  const { view, final } = copy
  const intro = useLive(session.state, (state) => state.intro)
  // Passing the color through brandPalette puts the default in place of a malformed one. Without
  // an intro there is no own color, and the signer keeps the one from coloredRoles.
  const ownColor = intro && brandPalette(intro.brandColor).brand
  // Only the signer's own role is recolored, and on a copy of the object, so the others stay
  // distinguishable by their usual colors.
  const recipients = coloredRoles(view.recipients).map((role) =>
    ownColor && role.roleId === view.recipientRoleId ? { ...role, color: ownColor } : role,
  )
  return (
    <ContractDocumentViewer
      {...viewer}
      recipientMode
      bytes={copy.bytes}
      pages={copy.pages}
      fields={final ? [] : view.fields}
      signatures={view.signatures}
      signatureImages={useImageAddresses(copy.images)}
      recipients={recipients}
      ownRoleId={view.recipientRoleId}
      onPagePainted={() => session.notePainted()}
      onError={() => session.noteDisplayFailed()}
    />
  )
}

/** The signing dialog, while it is open and its signer can sign. */
export function OpenSigningDialog({ session }: SigningProps) {
  const state = useLive(session.state)
  const view = loadedCopyOf(state)?.view
  const canSign = canSignNow(state)
  // A reload, or Back on a phone, would lose the link and what was entered.
  useUnsavedWork(canSign && state.hasEntered && session.link !== undefined)
  // This return has to stay below the hooks, which React needs to run in the same order on every
  // render. The dialog key is also the component's key, so a new one mounts a fresh dialog, which
  // starts from what the session keeps in "entered".
  if (!view || !canSign || !state.dialogKey) return null
  const own = ownRecipientOf(view)
  // The two sources rank differently: a remembered name wins over the one on the copy, but the
  // copy's email wins over a remembered one. With "A. Berg" on the copy and "Anna Berg"
  // remembered, the dialog starts with "Anna Berg". By link, an email on the copy is also locked;
  // in a meeting it can be changed.
  const remembered = session.liveSigner?.remembered
  return (
    <SigningDialog
      key={state.dialogKey}
      fields={ownFieldsOf(view)}
      recipient={{ ...own, name: remembered?.name || own?.name, email: own?.email || remembered?.email }}
      signatureMethod={view.signatureMethod}
      consentText={view.consentText}
      contractName={view.name}
      emailLocked={Boolean(session.link && own?.email)}
      entered={session.entered}
      onEnter={session.keepEntered}
      onSign={(details, options) => session.sign(details, options)}
      onCancel={() => session.closeDialog()}
    />
  )
}

/** The form in which a signer asks for a change. */
export function ProposalForm({ session, onCancel }: SigningProps & { onCancel?: () => void }) {
  const t = useTranslation()
  const { proposal, isBusy } = useLive(session.state)
  // The form locks while the session is busy and stays locked once the proposal is recorded, so
  // the same text can't be sent twice from here.
  const isLocked = isBusy || proposal.isRecorded
  // Text of spaces alone does not count as work to lose, just as it does not enable the send
  // button. In a meeting there is no link, and no warning is asked for.
  useUnsavedWork(session.link !== undefined && !proposal.isRecorded && proposal.text.trim() !== '')
  const input = useRef<HTMLTextAreaElement>(null)
  // Runs once, on mount. A draft kept in the session fills the field again when the form
  // reappears, and then the focus stays where it is.
  useEffect(() => {
    if (!input.current?.value) input.current?.focus()
  }, [])
  return (
    <form
      aria-label={t('Propose changes')}
      className="grid gap-3"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault()
        void session.sendProposal()
      }}
    >
      <h2 className="text-base font-semibold">{t('Propose changes')}</h2>
      <Field label={t('Describe your proposed change')}>
        {(attributes) => (
          <Textarea
            {...attributes}
            ref={input}
            required
            rows={3}
            maxLength={CONTRACT_PROPOSAL_MAX_LENGTH}
            disabled={isLocked}
            className="max-h-56"
            value={proposal.text}
            onChange={(event) => session.editProposal({ text: event.target.value })}
          />
        )}
      </Field>
      <div className="flex gap-2">
        <Button
          type="submit"
          variant="outline"
          className="flex-1"
          disabled={isLocked || !proposal.text.trim()}
        >
          {t('Send proposal')}
        </Button>
        {onCancel && (
          <Button type="button" variant="ghost" onClick={onCancel}>
            {t('Cancel')}
          </Button>
        )}
      </div>
    </form>
  )
}

/**
 * Checks only that the session is not busy. Whether there is a final PDF to fetch is for the
 * caller to know before showing the button.
 */
export function DownloadFinalButton({ session }: SigningProps) {
  const t = useTranslation()
  const isBusy = useLive(session.state, (state) => state.isBusy)
  return (
    <Button size="lg" disabled={isBusy} onClick={() => void session.downloadFinal()}>
      <Download aria-hidden />
      {t('Download signed PDF')}
    </Button>
  )
}
