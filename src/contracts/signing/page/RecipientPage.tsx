/*
 * Carries one recipient from opening a link or joining a meeting to the signed copy. RecipientPage
 * obtains a session for its setup, SigningPage wraps it in the shell and reports when it is busy,
 * and SigningScreen picks what to show from the state's content. Actions go to the session, and
 * its live state redraws the page. A session with a live signer is one in a meeting, which changes
 * the loading screen, the email question and the wording.
 */
import { DoorClosed, FileWarning, X } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { translateErrorMessage } from '@/lib/language/errorText'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { FollowedView } from '../../core/viewer/viewPosition'
import { CodeGateScreen } from '../email-code/CodeGateScreen'
import { LinkRecoveryScreen } from '../email-code/LinkRecoveryScreen'
import type { SigningSession, SigningSetup } from '../session/SigningSession'
import { loadedCopyOf, type Notice } from '../session/signingState'
import { useSigningSession, useSigningFocus } from '../session/useSigningSession'
import { DocumentHeader, HEADER_BUTTON_CLASSES, HEADER_BUTTON_TEXT_CLASSES } from './DocumentHeader'
import { EmailCapture } from './EmailCapture'
import { CopyScreen } from './lazyCopyScreen'
import { useSignerRedirect } from './signerRedirect'
import { BrandMark, CardText, MessageCard, SigningShell } from './SigningShell'

export interface RecipientPageProps {
  /** A new object starts the page anew. */
  setup: SigningSetup
  /** In a meeting: the leader's view, which the document follows. */
  followView?: FollowedView | null
  /**
   * Called after the session has been closed. Its presence also keeps the header's close button
   * disabled while an action runs.
   */
  onClose?: () => void
  /** A dialog around the page stays open while an action runs. */
  onBusyChange?: (isBusy: boolean) => void
}

const MIDDLE_CLASSES =
  'flex flex-1 flex-col items-center justify-center gap-5 px-6 pt-12 pb-[12vh] text-center'

/**
 * Outside a meeting this fills the whole screen and takes a close button as its child; in a
 * meeting it stands under a header that already has one.
 */
function Loading({ children }: { children?: ReactNode }) {
  const t = useTranslation()
  return (
    <div className={MIDDLE_CLASSES}>
      <Spinner className="size-8 text-(--brand-ink)" />
      <output className="text-base text-muted-foreground">{t('Loading and verifying your document…')}</output>
      {children}
    </div>
  )
}

/**
 * Shown when no copy could be loaded. The header leaves out its notice without a copy, so the
 * message appears once.
 */
function Failure({ notice }: { notice: Notice | null }) {
  const t = useTranslation()
  return (
    <div className={MIDDLE_CLASSES}>
      <BrandMark icon={FileWarning} />
      <p
        role="alert"
        data-focus="notice"
        tabIndex={-1}
        className="max-w-md text-base text-balance outline-none"
      >
        {translateErrorMessage(t, notice?.message)}
      </p>
    </div>
  )
}

/**
 * The setup is left out because it has already been turned into the session by this point.
 */
type SigningScreenProps = Omit<RecipientPageProps, 'setup'> & { session: SigningSession }

function SigningScreen({ session, followView, onClose }: SigningScreenProps) {
  const t = useTranslation()
  const state = useLive(session.state)
  const redirect = useSignerRedirect(state)
  // Kept in this component and not saved, so the question can come back when the page is mounted
  // anew.
  const [isEmailSkipped, setIsEmailSkipped] = useState(false)
  const { content, isBusy, isSigned } = state
  const isLive = Boolean(session.liveSigner)
  const copy = loadedCopyOf(state)
  // Null as long as there is no copy, which the header takes as a sign to leave out the notice and
  // status.
  const facts = copy && { view: copy.view, isSigned, isLive }

  // The session closes first, so the parent is told about a page that has already stopped its
  // work.
  const close = () => {
    session.close()
    onClose?.()
  }
  const plainClose = (
    <Button variant="ghost" className="text-muted-foreground" disabled={isBusy} onClick={close}>
      {t('Close page')}
    </Button>
  )
  // With an onClose, as in a dialog, closing waits until the action ends. Without one it stays
  // possible during an action, and the closed screen then warns that the request may already have
  // reached the server.
  const headerClose = (
    <Button
      variant="ghost"
      className={HEADER_BUTTON_CLASSES}
      disabled={isBusy && Boolean(onClose)}
      onClick={close}
    >
      <X aria-hidden />
      <span className={HEADER_BUTTON_TEXT_CLASSES}>{t('Close page')}</span>
    </Button>
  )

  // Recovery, closed and gate each replace the whole screen and return early, so the layout
  // further down deals with loading, a failure or a loaded copy.
  if (content.at === 'recovery')
    return <LinkRecoveryScreen recovery={content} onRequest={() => void session.link?.requestNewLink()} />
  if (content.at === 'closed')
    return (
      <MessageCard takesFocus icon={DoorClosed} title={t('Signing page closed')}>
        <CardText>
          {isSigned
            ? t('Your signature was recorded.')
            : t(
                'Your request may already have reached the server. Reopen your current link to check the document.',
              )}
        </CardText>
      </MessageCard>
    )
  // The gate is checked as well as the content, because a session may have none; the check also
  // satisfies the type of the screen's prop.
  if (content.at === 'gate' && session.gate)
    return <CodeGateScreen gate={session.gate} state={state} closeButton={plainClose} />
  // In a meeting loading goes on to the layout below, so the header with its close button stays in
  // place.
  if (content.at === 'loading' && !isLive) return <Loading>{plainClose}</Loading>
  // The email question needs a loaded copy, a live signer without an address, no signature yet and
  // no earlier 'Not now'. CopyScreen is loaded lazily, so its boundary shows the same loading
  // screen while its code arrives.
  return (
    <main className="flex shrink-0 grow flex-col">
      <DocumentHeader
        state={state}
        facts={facts}
        onRefresh={() => session.refresh()}
        closeButton={headerClose}
      />
      {content.at === 'loading' && <Loading />}
      {content.at === 'failed' && <Failure notice={state.notice} />}
      {copy && !isSigned && !isEmailSkipped && session.liveSigner?.lacksEmail(copy.view) && (
        <EmailCapture session={session} onSkip={() => setIsEmailSkipped(true)} />
      )}
      {copy && facts && (
        <LoadBoundary pending={<Loading />}>
          <CopyScreen
            session={session}
            copy={copy}
            facts={facts}
            redirect={redirect}
            followView={followView}
          />
        </LoadBoundary>
      )}
    </main>
  )
}

function SigningPage(props: SigningScreenProps) {
  const { session } = props
  const { content, intro, isBusy } = useLive(session.state)
  const root = useRef<HTMLDivElement>(null)
  useSigningFocus(session, root)
  // Lets the effect call the newest onBusyChange without depending on it, so a parent that passes
  // a new function on each render does not set the effect off again.
  const tellBusy = useEffectEvent((now: boolean) => props.onBusyChange?.(now))
  // Also runs on mount, so the parent learns the starting value and not just the changes.
  useEffect(() => tellBusy(isBusy), [isBusy])
  // On the recovery screen the sender's details come from the recovery link; otherwise from the
  // intro.
  return (
    <SigningShell
      ref={root}
      sender={content.at === 'recovery' ? content.link : intro}
      hasShield={!session.liveSigner}
    >
      <SigningScreen {...props} />
    </SigningShell>
  )
}

/** Where one recipient reads one copy and signs it, asks for a change, or takes the signed PDF. It fills its parent. */
export function RecipientPage({ setup, ...props }: RecipientPageProps) {
  const session = useSigningSession(setup)
  // The key remounts everything below when another copy is opened, so local state such as a
  // skipped email question does not carry over to it.
  return <SigningPage key={setup.copyId} session={session} {...props} />
}
