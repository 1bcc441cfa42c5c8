/*
 * Supplies the parts that SigningOnStage places around the document: the signers with their count,
 * the banners and the action buttons. They take what they show from the recipient's view or from
 * the live state of the session, and their buttons call the session, which owns each change. The
 * one exception is the button for proposals, whose handler comes from the stage because it also
 * sets the zoom. The `data-focus` marks name the elements that can take the focus after a step.
 */
import { CircleCheck, Download, PenLine } from 'lucide-react'
/** What a participant has around their copy on stage. */
import type { ContractRecipientView } from '@protocol/contracts/records'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { getRoleKindLabel } from '../../core/document/roles'
import { hasFinalFailed } from '../../signing/page/describeCopy'
import { ProposalForm } from '../../signing/page/signingParts'
import type { LoadedCopy } from '../../signing/session/ContractSigningSession'
import type { SigningSession } from '../../signing/session/SigningSession'
import { canSignNow, loadedCopyOf, isAtRest } from '../../signing/session/signingState'
import { isFinalReady, signatureOf } from '../../signing/session/viewRules'
import {
  Amendments,
  BANNER_CLASSES,
  ContractStageSignerRow,
  FrameBanner,
  SignerGroup,
} from '../frame/frameParts'

interface SigningProps {
  session: SigningSession
}

export function RefreshStatusButton({ session }: SigningProps) {
  const t = useTranslation()
  // Disabled until the session is at rest, so that a refresh does not start in the middle of other
  // work.
  const isIdle = useLive(session.state, isAtRest)
  return (
    <Button variant="outline" data-focus="refresh" disabled={!isIdle} onClick={() => session.refresh()}>
      {t('Refresh status')}
    </Button>
  )
}

/** The frame's `signed` and `total`: the sender's side signs, too, as the list under them says. */
export const countsOfView = (view: ContractRecipientView) => ({
  signed: view.recipients.filter(({ roleId }) => signatureOf(view, roleId)).length,
  total: view.recipients.length,
})

export function SignersOfCopy({ view }: { view: ContractRecipientView }) {
  const t = useTranslation()
  return (
    <SignerGroup title={t('Signers')} note={t('Signatures appear as soon as they are added.')}>
      {view.recipients.map((recipient) => {
        // Matched by role. Without a match the row counts as unsigned and has no time, which is
        // the same test that countsOfView uses for its number.
        const signature = signatureOf(view, recipient.roleId)
        return (
          <ContractStageSignerRow
            key={recipient.roleId}
            name={recipient.name}
            role={t(getRoleKindLabel(recipient))}
            signed={Boolean(signature)}
            signedAt={signature?.signedAt}
            you={recipient.roleId === view.recipientRoleId}
          />
        )
      })}
    </SignerGroup>
  )
}

/**
 * Shown once the copy is completed, which can be earlier than the final PDF. Until the PDF is
 * ready, the action is a refresh instead of the download, and the text tells whether the PDF is
 * still being prepared or has failed.
 */
function ExecutedBanner({ session, view }: SigningProps & { view: ContractRecipientView }) {
  const t = useTranslation()
  const isBusy = useLive(session.state, (state) => state.isBusy)
  const download = (
    <Button className="@max-[640px]:grow" disabled={isBusy} onClick={() => void session.downloadFinal()}>
      <Download aria-hidden />
      {t('Download signed PDF')}
    </Button>
  )
  // Only the failure is an alert; waiting for the PDF is normal. Neither text is used once the PDF
  // is ready.
  const unfinished = hasFinalFailed(view) ? (
    <span role="alert">
      {t(
        'Your signatures are recorded, but the final PDF could not be prepared. Contact the sender for help.',
      )}
    </span>
  ) : (
    t('Every signer on this copy has signed. Your final PDF is being prepared.')
  )
  const isReady = isFinalReady(view)
  return (
    <FrameBanner
      isDone
      title={t('Fully Executed')}
      action={isReady ? download : <RefreshStatusButton session={session} />}
    >
      {isReady ? t('Every signer on this copy has signed it.') : unfinished}
    </FrameBanner>
  )
}

/**
 * The banners depend on separate conditions and can appear together. The executed banner and the
 * request for an email exclude each other, though, because the latter needs a copy that is neither
 * completed nor signed by this participant.
 */
export function SignerBanners({
  session,
  copy,
  isProposing,
}: SigningProps & { copy: LoadedCopy; isProposing: boolean }) {
  const t = useTranslation()
  const { view, final } = copy
  const isSigned = useLive(session.state, (state) => state.isSigned)
  const isCompleted = view.status === 'completed'
  // A session without a live signer shows no request for an email. The amendments are listed only
  // until the copy has its final document. Cancelling the form sets `isOpen` to false outright,
  // while the button in SignerActions toggles it.
  return (
    <>
      {isCompleted && <ExecutedBanner session={session} view={view} />}
      {!isCompleted && !isSigned && session.liveSigner?.lacksEmail(view) && (
        // On a phone held sideways the lines of the contract matter more; the form asks for the address anyway.
        <div className="low:hidden">
          <FrameBanner>{t('Enter your email when signing to receive your copy.')}</FrameBanner>
        </div>
      )}
      {!final && <Amendments isOpen text={view.amendments} />}
      {isProposing && (
        <div className={BANNER_CLASSES}>
          <div className="mx-auto max-w-xl py-1">
            <ProposalForm session={session} onCancel={() => session.editProposal({ isOpen: false })} />
          </div>
        </div>
      )}
    </>
  )
}

/**
 * Without `onPropose` there is no button for proposals; the stage leaves it out once the
 * participant has signed or the view closes them.
 */
export function SignerActions({ session, onPropose }: SigningProps & { onPropose?: () => void }) {
  const t = useTranslation()
  const state = useLive(session.state)
  // `isDisplayed` separates the alerts: one that comes up while the document is drawn does not
  // count as broken.
  const { isBusy, isSigned, proposal, notice, isDisplayed } = state
  // A document that could not be drawn allows no signature until it is read again.
  const isBroken = Boolean(loadedCopyOf(state)?.bytes && notice?.isAlert) && !isDisplayed
  // A recorded proposal disables its button and brings up the refresh, which is how the
  // participant learns of an answer. After signing, the result takes the place of the sign button;
  // its `tabIndex` of -1 lets code focus the paragraph without adding a stop for the Tab key.
  return (
    <>
      {onPropose && (
        <Button
          variant="outline"
          aria-expanded={proposal.isOpen}
          disabled={isBusy || proposal.isRecorded}
          onClick={onPropose}
        >
          {t('Propose changes')}
        </Button>
      )}
      {(proposal.isRecorded || isBroken) && <RefreshStatusButton session={session} />}
      {canSignNow(state) && !isSigned && (
        <Button
          data-focus="sign"
          className="min-w-28"
          disabled={isBusy}
          onClick={() => void session.syncAndOpenDialog()}
        >
          <PenLine aria-hidden />
          {t('Sign')}
        </Button>
      )}
      {isSigned && (
        <p
          data-focus="result"
          tabIndex={-1}
          className="flex h-9 items-center gap-1.5 font-medium text-success outline-none"
        >
          <CircleCheck aria-hidden className="size-4" />
          {t('You signed')}
        </p>
      )}
    </>
  )
}
