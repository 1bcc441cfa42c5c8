/*
 * Lets staff turn on a public view-only link for a customer's recording and copy it.
 * `useViewOnlyLink` asks for the link through the `copyViewOnlyLink` prop, builds the address from
 * the answer and tries the clipboard. A refused clipboard leaves the address in `uncopied`, which
 * brings up a box for copying by hand. A failure goes one of two ways: a blocking error becomes
 * the reason why the button is disabled, and another error is shown as text below it.
 */
import { Check, Link2, RefreshCw, X } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { type AnyRecord, textOf } from '@protocol/fields'
import { describeFailure } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Spinner } from '@/components/ui/Spinner'
import { useStillWanted } from '@/lib/async/useStillWanted'
import { useTranslation } from '@/lib/language/translate'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { cn } from '@/lib/look/classNames'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { toast } from '@/lib/toasts/toast'
import type { Recording } from '../../record/recording'
import { LinkField } from '../LinkField'
import { recordingShareUrl } from '../shareLinks'
import { useBriefly } from '../useBriefly'
import {
  getViewOnlyLinkBlocker,
  hasViewOnlyLink,
  isBlockingError,
  type ViewOnlyBlocker,
} from './viewOnlyLink'

/**
 * Longer than the two seconds that `useBriefly` takes by default.
 */
const COPIED_MS = 2_600

export interface ViewOnlyLinkPanelProps {
  recording: Recording
  isViewOnly: boolean
  /** Turns the link on; resolves to its `sharePath` or `shareToken`. */
  copyViewOnlyLink: (recordingId: string) => Promise<AnyRecord>
  /**
   * Gets the raw answer once a usable address has been built from it, and before the copy is
   * tried.
   */
  onShareUpdated?: (recordingId: string, answer: AnyRecord) => void
  /**
   * Without this callback the refresh button is left out, even for a blocker that could be
   * refreshed.
   */
  onRefreshEligibility?: () => void
  isRefreshing?: boolean
  /** The card's other actions. */
  children?: ReactNode
}

/** A failure is shown until one of these facts changes. */
const factsOf = ({
  id,
  status,
  hasVideo,
  publicShareBlocked,
  replayExpired,
  viewOnlyLinkEligibility,
}: Recording) =>
  JSON.stringify([id, status, hasVideo, publicShareBlocked, replayExpired, viewOnlyLinkEligibility])

function useViewOnlyLink({ recording, copyViewOnlyLink, onShareUpdated }: ViewOnlyLinkPanelProps) {
  const t = useTranslation()
  const [isCreating, setIsCreating] = useState(false)
  // The raw `error` is kept beside its message because `isBlockingError` has to examine it on
  // later renders.
  const [failure, setFailure] = useState<{ facts: string; error: unknown; message: string } | null>(null)
  /** The address, while the clipboard has refused it. */
  const [uncopied, setUncopied] = useState('')
  const [isCopied, showCopied] = useBriefly(COPIED_MS)
  const tries = useStillWanted()
  // Cleared while rendering, so a recording with a new status or eligibility is not shown with the
  // old failure. For a blocking error this also lifts the block that came from it.
  if (failure && failure.facts !== factsOf(recording)) setFailure(null)

  async function copy(address: string): Promise<boolean> {
    const isDone = await copyTextWithFallback(address)
    // Serves both the first copy and a retry from the box: success empties the address and closes
    // the box, a refusal keeps it open.
    setUncopied(isDone ? '' : address)
    if (!isDone) return false
    showCopied()
    toast.success(t('View-only link copied. Anyone with the link can watch — downloads and exports are off.'))
    return true
  }

  async function create() {
    const signal = tries.begin()
    setIsCreating(true)
    setFailure(null)
    // A box left from an earlier try would offer an old address while the new one is being made.
    setUncopied('')
    try {
      const answer = await copyViewOnlyLink(recording.id)
      // An answer to a try that is no longer wanted is dropped before it can report an update or
      // touch the clipboard.
      if (signal.aborted) return
      const path = textOf(answer.sharePath)
      // `sharePath` wins over the token: `/recording/abc` gets the public app's origin, while a
      // token `abc` is first made into that path. With neither, `recordingShareUrl` returns null.
      const address = path ? toPublicAppUrl(path) : recordingShareUrl({ token: textOf(answer.shareToken) })
      // Caught below, so a missing address is shown like a failed request.
      if (!address) throw new Error(t('Could not generate a view-only link. Please try again.'))
      // Comes before the copy because the link is on by now, whether or not the clipboard accepts
      // it.
      onShareUpdated?.(recording.id, answer)
      if (!(await copy(address)))
        toast.info(t('View-only link is ready. Tap Copy link below, or press and hold the link to copy.'))
    } catch (error) {
      if (signal.aborted) return
      const message = describeFailure(
        t,
        error,
        t('Couldn’t copy a view-only link right now. Please try again.'),
      )
      // The facts of the recording that was asked about are stored with the failure; the check
      // during rendering compares against them.
      setFailure({ facts: factsOf(recording), error, message })
      toast.error(message)
    } finally {
      // Runs on the early returns too, so the button does not stay in its busy state.
      setIsCreating(false)
    }
  }

  return { isCreating, isCopied, failure, uncopied, create, copy, dismiss: () => setUncopied('') }
}

function ManualCopy({
  address,
  onCopy,
  onDismiss,
}: {
  address: string
  onCopy: () => Promise<boolean>
  onDismiss: () => void
}) {
  const t = useTranslation()
  const field = useRef<HTMLInputElement>(null)
  async function copy() {
    // Resolves to false when the clipboard refuses again. The box then stays, and focus moves to
    // the address for the keyboard shortcut that the message names.
    if (await onCopy()) return
    field.current?.focus()
    toast.info(
      t(
        'Your browser blocked clipboard access. Press and hold the selected link to copy, or press Ctrl+C / Cmd+C.',
      ),
    )
  }
  return (
    <div className="flex flex-col gap-2 rounded-lg border bg-muted/40 p-3">
      <LinkField ref={field} aria-label={t('Public view-only recording link')} value={address}>
        <Button variant="outline" onClick={() => void copy()}>
          {t('Copy link')}
        </Button>
        <Button variant="ghost" size="icon" aria-label={t('Dismiss link box')} onClick={onDismiss}>
          <X aria-hidden />
        </Button>
      </LinkField>
      <p className="text-xs text-muted-foreground">
        {t('Tap Copy link, or press and hold the link to copy (Ctrl+C / Cmd+C on desktop).')}
      </p>
    </div>
  )
}

/**
 * Shows why the button is disabled. The refresh button needs both a blocker that can change by
 * refreshing and a callback to do it, and is itself disabled while a refresh runs.
 */
function BlockerLine({
  blocker,
  onRefreshEligibility,
  isRefreshing,
}: ViewOnlyLinkPanelProps & { blocker: ViewOnlyBlocker }) {
  const t = useTranslation()
  return (
    <p
      className={cn(
        'flex flex-wrap items-center gap-1.5 text-xs',
        blocker.tone === 'amber' ? 'text-warning' : 'text-muted-foreground',
      )}
    >
      <blocker.icon aria-hidden className="size-3.5" />
      {t(blocker.reason)}
      {blocker.refreshable && onRefreshEligibility && (
        <Button variant="ghost" size="sm" disabled={isRefreshing} onClick={onRefreshEligibility}>
          <RefreshCw aria-hidden className={cn(isRefreshing && 'animate-spin')} />
          {t('Refresh status')}
        </Button>
      )}
    </p>
  )
}

/** For staff in a customer's library: turns on a public link without downloads and exports, and copies it. */
export function ViewOnlyLinkPanel(props: ViewOnlyLinkPanelProps) {
  const t = useTranslation()
  const { recording, isViewOnly, children } = props
  const { isCreating, isCopied, failure, uncopied, create, copy, dismiss } = useViewOnlyLink(props)
  // Also sorts the failure for display: a blocking error is passed on to the blocker and kept out
  // of the error text, so it is not reported in both places.
  const blockedError = isBlockingError(failure?.error) ? failure.error : null
  // Null means that nothing stands in the way; the button is then disabled just while a link is
  // being created.
  const blocker = getViewOnlyLinkBlocker(recording, isViewOnly, blockedError)
  const linkIcon = isCopied ? <Check aria-hidden /> : <Link2 aria-hidden />
  const linkLabel = isCopied ? t('View-only link copied') : t('Copy view-only link')
  return (
    <div className="flex flex-col gap-2">
      <div className="flex flex-wrap items-center gap-2">
        <Button
          size="sm"
          disabled={blocker !== null || isCreating}
          title={
            blocker
              ? t(blocker.reason)
              : t('Enable and copy a public view-only link with downloads and exports off')
          }
          onClick={() => void create()}
        >
          {isCreating ? <Spinner /> : linkIcon}
          {isCreating ? t('Creating link…') : linkLabel}
        </Button>
        {children}
      </div>
      {blocker ? (
        <BlockerLine {...props} blocker={blocker} />
      ) : (
        <p className="text-xs text-muted-foreground">
          {hasViewOnlyLink(recording)
            ? t('Public view-only link is on (downloads & exports off) — click to copy.')
            : t('Enables a public view-only link (downloads & exports off) and copies it.')}
        </p>
      )}
      {failure && !blockedError && <ErrorText>{failure.message}</ErrorText>}
      {uncopied && <ManualCopy address={uncopied} onCopy={() => copy(uncopied)} onDismiss={dismiss} />}
    </div>
  )
}
