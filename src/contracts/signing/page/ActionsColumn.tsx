/*
 * Shows a signer either what is needed to sign or what came of signing, followed by change
 * proposals, the list of signers and the downloads. The choice is worked out on each render from
 * the facts about the copy and the session's live state. Buttons call the session, and its changed
 * state comes back through useLive to redraw the column. In a narrow window the outer element has
 * no box of its own, so its blocks become items of the parent's column and can be ordered around
 * the document.
 */
import { ArrowRight, BadgeCheck, Download, LocateFixed, MessageSquareText, PenLine } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import type { SigningSession } from '../session/SigningSession'
import { canSignNow } from '../session/signingState'
import { areProposalsOpen, canRecipientSign, isFinalReady, ownFieldsOf } from '../session/viewRules'
import {
  type CopyFacts,
  describeMailing,
  describeObstacle,
  describeOutcome,
  describeOwnFields,
  hasFinalFailed,
} from './describeCopy'
import { NoticeLine } from './NoticeLine'
import { SignerList } from './SignerList'
import type { SignerRedirect } from './signerRedirect'
import { DownloadFinalButton, ProposalForm } from './signingParts'

/**
 * The wording matches the 'final_artifact_failed' sentence in messages.ts, so change both
 * together. It is marked here and not translated, because NoticeLine translates the message it is
 * given.
 */
const FINAL_FAILED = text(
  'Your signatures are recorded, but the final PDF could not be prepared. Contact the sender for help.',
)

/**
 * Turn and Outcome take the same props as the column, so the whole set is passed on and each picks
 * what it needs.
 */
interface ActionsColumnProps {
  session: SigningSession
  facts: CopyFacts
  /**
   * Null leaves out the Continue button in Outcome.
   */
  redirect: SignerRedirect | null
  /**
   * Receives the lowest page that holds one of the signer's fields; CopyScreen answers by
   * scrolling there.
   */
  onShowPage: (page: number) => void
}

/**
 * Stacks its children in one column under a dividing line. Callers use the class name to drop the
 * line or the upper padding where a block should read as part of the one above it.
 */
function Block({ title, className, children }: { title?: string; className?: string; children: ReactNode }) {
  return (
    <div className={cn('grid grid-cols-1 gap-3 border-t bg-card px-4 py-5 @2xl:px-6', className)}>
      {title && <h2 className="text-base font-semibold">{title}</h2>}
      {children}
    </div>
  )
}

/** For somebody who has not signed. In a narrow window the Sign button stays at the bottom edge. */
function Turn({ session, facts: { view, isLive }, onShowPage }: ActionsColumnProps) {
  const t = useTranslation()
  const state = useLive(session.state)
  // One entry for each field, so pages can repeat and need not be in order: fields on pages 3, 3
  // and 2 give [3, 3, 2], and the button below goes to page 2. The minimum of an empty list is
  // Infinity, which is why that button also requires at least one entry.
  const pages = ownFieldsOf(view).map(({ page }) => page)
  // This comes from the view alone, while the Sign button depends on the session's state through
  // canSignNow. The heading can therefore announce a turn before the button appears.
  const isTurn = canRecipientSign(view)
  // A completed copy gets here just in a meeting, for somebody who has not signed; elsewhere the
  // column shows Outcome for it.
  const isOpen = view.status !== 'completed'
  // The two grey boxes exclude each other: before the document displays, the signer is told to
  // wait for it; afterwards, a signer whose turn it isn't reads what stands in the way. The Sign
  // button has a block of its own so that it can stick to the bottom edge without taking the text
  // along.
  return (
    <>
      <Block className="gap-2 @4xl:border-t-0 @4xl:pt-6">
        {isOpen && view.status !== 'expired' && !view.hasLostSigner && (
          <>
            <h2 className="text-lg font-semibold">
              {isLive || isTurn ? t('Your turn to sign') : t('Review your contract')}
            </h2>
            <p>{describeOwnFields(view, t)}</p>
            {!isLive && isTurn && pages.length > 0 && (
              <p className="text-muted-foreground">
                {t('Fill your fields in one step. Your signature is added only when you confirm.')}
              </p>
            )}
          </>
        )}
        {!state.isDisplayed && isOpen && (
          <p className="mt-2 rounded-lg bg-muted p-3 text-muted-foreground">
            {t('Signing becomes available after the verified document displays.')}
          </p>
        )}
        {state.isDisplayed && !isTurn && (
          <p className="mt-2 rounded-lg bg-muted p-3">{t(describeObstacle({ view, isLive }))}</p>
        )}
      </Block>
      {canSignNow(state) && (
        <Block className="z-10 @max-4xl:sticky @max-4xl:bottom-0 @max-4xl:order-last @max-4xl:py-3 @max-4xl:shadow-float @max-4xl:sideways:py-1 @4xl:border-t-0 @4xl:pt-0 @4xl:pb-2">
          <Button data-focus="sign" size="lg" disabled={state.isBusy} onClick={() => session.openDialog()}>
            <PenLine aria-hidden />
            {t('Sign')}
          </Button>
        </Block>
      )}
      {state.isDisplayed && isOpen && pages.length > 0 && (
        <Block className="border-t-0 pt-0">
          <Button variant="outline" onClick={() => onShowPage(Math.min(...pages))}>
            <LocateFixed aria-hidden />
            {t('Show my fields')}
          </Button>
        </Block>
      )}
    </>
  )
}

/** For somebody who has signed. In a narrow window it stands above the document. */
function Outcome({ session, facts, redirect }: ActionsColumnProps) {
  const t = useTranslation()
  const { view, isLive } = facts
  // In a meeting a failed PDF is reported in the column's 'Final document' block, so it is not
  // counted here and the signer does not read it twice.
  const hasFailed = !isLive && hasFinalFailed(view)
  // Three results outside a meeting: completed without a failure reads "You're all set"; completed
  // with a failed PDF keeps 'Your signature is recorded' and adds an alert; a copy still waiting
  // for others keeps that heading with a quiet status.
  const isAllSet = !isLive && view.status === 'completed' && !hasFailed
  // The heading has a tab index of -1, so code can move focus to it while the Tab key passes it
  // by. The mailing line appears in a meeting, the download outside one.
  return (
    <Block className="border-t-0 @max-4xl:order-first @max-4xl:border-b @4xl:py-6">
      <span className="grid size-12 place-items-center rounded-full bg-success/10 text-success motion-safe:animate-photo-in">
        <BadgeCheck aria-hidden className="size-6" />
      </span>
      <h2 data-focus="result" tabIndex={-1} className="-mb-1 scroll-mt-60 text-lg font-semibold outline-none">
        {isAllSet ? t("You're all set") : t('Your signature is recorded')}
      </h2>
      <p
        role={hasFailed ? 'alert' : 'status'}
        className={hasFailed ? 'text-destructive' : 'text-muted-foreground'}
      >
        {t(describeOutcome(facts))}
      </p>
      {isLive && (
        <p className="wrap-anywhere text-muted-foreground empty:hidden">{describeMailing(view, t)}</p>
      )}
      {!isLive && isFinalReady(view) && <DownloadFinalButton session={session} />}
      {redirect && (
        <Button asChild wrap variant="outline">
          <a
            href={redirect.href}
            target={redirect.target === 'new' ? '_blank' : '_self'}
            rel="noopener noreferrer"
          >
            {t('Continue to {host}', { host: redirect.host })}
            <ArrowRight aria-hidden />
          </a>
        </Button>
      )}
    </Block>
  )
}

function Proposal({ session }: { session: SigningSession }) {
  const t = useTranslation()
  // Either flag keeps the form in place, so a recorded proposal does not fall back to the button
  // when the form is no longer open.
  const isShown = useLive(session.state, ({ proposal }) => proposal.isOpen || proposal.isRecorded)
  // The button does nothing but set isOpen in the session; the live value above then swaps it for
  // the form.
  return isShown ? (
    <Block>
      <ProposalForm session={session} />
    </Block>
  ) : (
    <Block className="-mt-3 border-t-0 pt-0">
      <Button variant="ghost" onClick={() => session.editProposal({ isOpen: true })}>
        <MessageSquareText aria-hidden />
        {t('Propose changes')}
      </Button>
    </Block>
  )
}

/** What a signer can do, beside the document or under it. */
export function ActionsColumn(props: ActionsColumnProps) {
  const { session, facts } = props
  const { view, isSigned, isLive } = facts
  const t = useTranslation()
  // The download of the unsigned document waits for the same sign as signing does: that the
  // document has been displayed.
  const isDisplayed = useLive(session.state, (state) => state.isDisplayed)
  const isCompleted = view.status === 'completed'
  // Outcome also serves somebody who did not sign a copy that is completed outside a meeting,
  // since nothing is left for them to do. In a meeting an unsigned person keeps Turn, and the
  // completed copy gets a separate block for the final PDF. The ordinary download is dropped on
  // completion, when the final PDF takes its place.
  return (
    <div className="contents w-90 shrink-0 flex-col overflow-y-auto border-l bg-card @4xl:flex">
      {isSigned || (isCompleted && !isLive) ? <Outcome {...props} /> : <Turn {...props} />}
      {!isSigned && areProposalsOpen(view) && <Proposal session={session} />}
      <Block title={t('Signers')}>
        <SignerList view={view} />
      </Block>
      {isLive && isCompleted && (
        <Block title={t('Final document')}>
          {isFinalReady(view) && <DownloadFinalButton session={session} />}
          {hasFinalFailed(view) && <NoticeLine notice={{ message: FINAL_FAILED, isAlert: true }} />}
          {!isFinalReady(view) && !hasFinalFailed(view) && (
            <p className="text-muted-foreground">
              {t('The final PDF is not ready yet. Refresh status to check again.')}
            </p>
          )}
        </Block>
      )}
      {!isCompleted && (
        <Block>
          <Button variant="outline" disabled={!isDisplayed} onClick={() => session.downloadDocument()}>
            <Download aria-hidden />
            {t('Download document (PDF)')}
          </Button>
        </Block>
      )}
      {!isLive && (
        <footer className="mt-auto bg-card px-6 py-4 text-center text-xs text-balance text-muted-foreground">
          {t('Need help? Reply to the invitation email from your sender.')}
        </footer>
      )}
    </div>
  )
}
