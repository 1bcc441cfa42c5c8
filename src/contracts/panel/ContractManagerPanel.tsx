/*
 * Puts the contract library on a page or in a dialog and, in a live session, adds the contracts on
 * stage. One `ManagerPanel` store for each mount holds whether the library is open and at work,
 * and `useAvailability` supplies the account id that decides between the work area and a notice. A
 * launch made in the work area comes back through `onLaunched`, is kept in state here and goes on
 * to `LiveContractsArea`, which shares it. Others open the library by a window event, which only
 * the dialog form listens for.
 */
import { X } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useMemo, useState } from 'react'
import { recordOf } from '@protocol/fields'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage, preloadablePage } from '@/lib/lazy/lazyPage'
import { createLive } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { useAuth } from '@/lib/session/AuthProvider'
import { WaitingLine } from '../copies/dialogParts'
import { CONTRACT_TEMPLATES_UPDATED } from '../core/operations/templateOperations'
import { createLiveContractsClient } from '../live/client/createLiveContractsClient'
import type { LiveLaunch } from '../live/launch/LiveContractLaunch'
import type { ContractLiveSession } from '../live/liveSession'
import { useHeldShare } from '../live/share/useHeldShare'
import { holdsWork, ManagerPanel } from './ManagerPanel'
import { OPEN_CONTRACTS, type OpenContractsWish } from './openContracts'
import { type Availability, useAvailability } from './useAvailability'
import type { ContractsAccount } from './useContractsAccount'

const workArea = preloadablePage(() => import('./WorkArea'))
const LiveContractsArea = lazyPage(async () => ({
  default: (await import('../live/stage-area/LiveContractsArea')).LiveContractsArea,
}))

export interface ManagerPanelOptions {
  /**
   * With a session the stage area is rendered, and the library trigger is not.
   */
  liveSession?: ContractLiveSession | null
  /** As a section of the page instead of a dialog. */
  inline?: boolean
  /** Uploaded files, listed beside the contracts. */
  legacyContracts?: readonly unknown[]
  /** Shown to those who have no contract library. */
  fallback?: ReactNode
  /**
   * Told after a check has ended: true if there is an account id.
   */
  onAvailability?: (isAvailable: boolean) => void
  /**
   * Hides the library trigger. In a live session it goes to the stage area, where a shared
   * contract is shown all the same.
   */
  dismissed?: boolean
  onDismiss?: () => void
  /** A contract that was launched here is on stage. */
  onLaunched?: () => void
  /**
   * True unless given. It makes no difference inline or in a live session, where there is no
   * trigger.
   */
  showLibraryTrigger?: boolean
}

const stayOpen = (event: Event) => event.preventDefault()
/**
 * Serves as a ref, so it gets null when the element goes. It has to stay a constant outside the
 * component: React calls a ref function again whenever its identity changes, and the focus would
 * be taken at each render.
 */
const takeFocus = (element: HTMLElement | null) => element?.focus({ preventScroll: true })

/** Only its button closes it: a stray key or click must not end an hour's editing. */
function LibraryDialog({ panel, children }: { panel: ManagerPanel; children: ReactNode }) {
  const t = useTranslation()
  const { isOpen, isSending } = useLive(panel.state)
  // There is no `onOpenChange`, so the dialog opens and closes by the store alone. While something
  // is being sent, its close button is disabled too.
  return (
    <Dialog open={isOpen}>
      <DialogContent
        closeButton={false}
        className="flex h-dvh max-w-7xl flex-col gap-0 overflow-hidden p-0 max-sm:max-h-none max-sm:w-full max-sm:rounded-none max-sm:pt-[env(safe-area-inset-top)] sm:has-[.hv-live-launch]:h-fit sm:has-[.hv-live-launch]:max-w-xl"
        onEscapeKeyDown={stayOpen}
        onInteractOutside={stayOpen}
      >
        <header className="flex items-center gap-3 border-b py-3 pr-3 pl-4 sm:pl-6">
          <div className="min-w-0 flex-1">
            <DialogTitle>{t('Contracts')}</DialogTitle>
            <DialogDescription>{t('Prepare, send and track your contracts.')}</DialogDescription>
          </div>
          <Button
            variant="ghost"
            size="icon"
            aria-label={t('Close contracts')}
            disabled={isSending}
            onClick={() => void panel.close()}
          >
            <X aria-hidden />
          </Button>
        </header>
        <div className="min-h-0 flex-1 overflow-y-auto overscroll-contain p-4 sm:px-6">{children}</div>
      </DialogContent>
    </Dialog>
  )
}

/**
 * `aria-disabled` in place of `disabled` keeps the trigger focusable while the check runs.
 */
function LibraryTrigger({
  isChecking,
  onOpen,
  onDismiss,
}: {
  isChecking: boolean
  onOpen: () => void
  onDismiss?: () => void
}) {
  const t = useTranslation()
  return (
    <div className="flex items-center gap-1">
      <Button variant="outline" aria-disabled={isChecking} onClick={onOpen}>
        {isChecking ? t('Checking contracts…') : t('Contracts library')}
      </Button>
      {onDismiss && (
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('Close contracts panel')}
          title={t('Close')}
          onClick={onDismiss}
        >
          <X aria-hidden />
        </Button>
      )}
    </div>
  )
}

/** Stands in for the work area while the library is not known to be there. */
function CheckNotice({ isChecking, hasFailed, check }: Availability) {
  const t = useTranslation()
  if (isChecking) return <WaitingLine>{t('Checking contract library…')}</WaitingLine>
  // The key mounts a new alert when the outcome changes between a failure and a library that is
  // not open to the user. Only the latter takes the focus, which `tabIndex` of -1 allows; a
  // failure leaves it where it is.
  return (
    <Alert
      key={String(hasFailed)}
      ref={hasFailed ? undefined : takeFocus}
      tabIndex={-1}
      severity={hasFailed ? 'error' : 'info'}
      className="mb-4 outline-none"
      action={
        <Button variant="outline" size="sm" onClick={check}>
          {t('Try again')}
        </Button>
      }
    >
      {hasFailed
        ? t("Couldn't load the contract library. Try again.")
        : t('This workspace’s contracts are not open to you. Ask its owner to send the one that you need.')}
    </Alert>
  )
}

/** One client for each session. It asks for the stage anew at each request. */
function useLiveApi({ session }: ContractsAccount, liveSession: ContractLiveSession | null) {
  // A box that outlives the renders: the client's callbacks look into it when they are called, and
  // so see the present session and not the one they were created with.
  const [latest] = useState(() => createLive(liveSession))
  // The cleanup empties the box, so after unmounting `isCurrent` is false and `stageScope` is an
  // empty string, even for a request that is still under way.
  useEffect(() => {
    latest.set(liveSession)
    return () => latest.set(null)
  }, [latest, liveSession])
  const { roomId, sessionId } = liveSession ?? {}
  // Depends on the ids and not on `liveSession` itself: a new object for the same session, with
  // another `stageScope` for instance, keeps the client. Without a session id there is none.
  return useMemo(
    () =>
      sessionId
        ? createLiveContractsClient({
            // A getter, so that a token renewed in `session` is used without a new client.
            get token() {
              return session.token
            },
            roomId,
            sessionId,
            stageScope: () => latest.get()?.stageScope ?? '',
            // False as soon as another live session has taken over, or the account's own session
            // has ended.
            isCurrent: () => latest.get()?.sessionId === sessionId && session.isCurrent(),
          })
        : null,
    [session, roomId, sessionId, latest],
  )
}

/**
 * An inline panel does not listen, and leaves the request to a panel that can open a dialog.
 */
function useOpenRequests(panel: ManagerPanel, isListening: boolean) {
  useEffect(() => {
    if (!isListening) return undefined
    const take = (event: Event) => {
      // Whoever takes the request cancels it, so that of several panels only the first one opens.
      // This works only if the event is dispatched as cancelable.
      if (event.defaultPrevented) return
      event.preventDefault()
      panel.follow(recordOf((event as CustomEvent).detail) as OpenContractsWish)
    }
    window.addEventListener(OPEN_CONTRACTS, take)
    return () => window.removeEventListener(OPEN_CONTRACTS, take)
  }, [panel, isListening])
}

/** With their first template, new hosts are asked to confirm the address in whose name contracts go out. */
function useReloadUser() {
  const { user, reloadUser } = useAuth()
  // An effect event, so that the listener, added once, still sees the latest `user`. Someone who
  // already awaits proof is not loaded again.
  const reload = useEffectEvent(() => {
    if (!user?.awaitsProof) void reloadUser()
  })
  useEffect(() => {
    const life = new AbortController()
    window.addEventListener(CONTRACT_TEMPLATES_UPDATED, () => reload(), { signal: life.signal })
    return () => life.abort()
  }, [])
}

/** The contract library on a page or in a dialog, and in a live session the contracts on stage. */
export function ContractManagerPanel({
  account,
  ...options
}: ManagerPanelOptions & { account: ContractsAccount }) {
  const { liveSession = null, inline = false, dismissed = false, showLibraryTrigger = true } = options
  const t = useTranslation()
  const [panel] = useState(() => new ManagerPanel())
  const [launch, setLaunch] = useState<LiveLaunch | null>(null)
  const liveApi = useLiveApi(account, liveSession)
  const isOpen = useLive(panel.state, (state) => state.isOpen)
  // While `holdsWork` says so, a share that the host replaces or ends stays on this page. It is
  // let go right after, as no reading time is given.
  useHeldShare(useLive(panel.state, holdsWork))
  const availability = useAvailability(account, { isLive: liveSession !== null, isOpen })
  const { isChecking, isFetched: hasChecked, accountId } = availability
  useOpenRequests(panel, !inline)
  useReloadUser()
  // Its script comes while the check runs. One that fails is asked for again when it is shown.
  useEffect(() => void ((inline || isOpen) && workArea.preload().catch(() => {})), [inline, isOpen])
  // Runs on mount unless a check is under way, and then each time one ends. As an effect event it
  // reads the latest callback and account id without running again when the parent passes a new
  // function.
  const tellAvailability = useEffectEvent(() => options.onAvailability?.(accountId !== null))
  useEffect(() => {
    if (!isChecking) tellAvailability()
  }, [isChecking])

  const onLaunched = (sent: LiveLaunch) => {
    setLaunch(sent)
    // With no copies created, the library stays open and `onLaunched` is not called. The launch is
    // stored even so, and `useSharing` passes over it by the same count.
    if (sent.receipt.created === 0) return
    void panel.close()
    options.onLaunched?.()
  }
  // The key gives each account a work area of its own, so nothing typed or loaded for one carries
  // over to the next.
  const library = accountId ? (
    <PartBoundary
      key={accountId}
      id="contract-library"
      pending={<WaitingLine>{t('Loading contracts…')}</WaitingLine>}
      failed={<Alert>{t('This part of Contracts could not be shown. Reload the page and try again.')}</Alert>}
    >
      <workArea.Page
        {...{ panel, account, accountId, liveApi, inline, onLaunched }}
        legacyContracts={options.legacyContracts}
      />
    </PartBoundary>
  ) : (
    <CheckNotice {...availability} />
  )
  // `fallback` waits for `hasChecked`, so that it does not appear before it is known whether there
  // is an account. In a live session the stage area gets `panel.open`, as there is no trigger
  // beside it.
  return (
    <>
      {inline ? library : <LibraryDialog panel={panel}>{library}</LibraryDialog>}
      {hasChecked && !accountId && options.fallback}
      {!inline && !dismissed && showLibraryTrigger && !liveSession && (
        <LibraryTrigger isChecking={isChecking} onOpen={panel.open} onDismiss={options.onDismiss} />
      )}
      {liveSession && (
        <PartBoundary id="live-contracts">
          <LiveContractsArea
            {...{ liveSession, accountId, dismissed, launch }}
            onDismiss={options.onDismiss}
            adapters={account.manager}
            checked={hasChecked}
            onOpenLibrary={panel.open}
          />
        </PartBoundary>
      )}
    </>
  )
}
