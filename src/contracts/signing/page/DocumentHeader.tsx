/*
 * Names the contract and its sender, and shows the latest notice and the state of the copy. Before
 * a copy is loaded it relies on the intro and leaves out the notice and status line. Refreshing
 * and closing are left to the caller, which passes in a callback and a finished button.
 */
import { CalendarClock, RefreshCw } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatDayTime } from '@/lib/time/formats'
import { isAtRest, type SigningState } from '../session/signingState'
import { type CopyFacts, describeStatus } from './describeCopy'
import { NoticeLine } from './NoticeLine'

/**
 * Keyed by the tone that describeStatus returns, so a new tone needs an entry here. The dot in the
 * label takes its colour from the text class.
 */
const TONES = {
  done: 'bg-success/10 text-success',
  turn: 'bg-primary/10 text-(--brand-ink)',
  idle: 'bg-secondary text-muted-foreground',
}

/** In a narrow or low window the header's buttons show only their signs. */
export const HEADER_BUTTON_CLASSES =
  'text-muted-foreground @max-2xl:w-11 @max-2xl:px-0 sideways:w-11 sideways:px-0'
/**
 * Hides the words from sight but keeps them for screen readers, so a button reduced to its icon
 * still has a name. The window conditions must match those in the classes above, or a button would
 * shrink with its words still showing.
 */
export const HEADER_BUTTON_TEXT_CLASSES = '@max-2xl:sr-only sideways:sr-only'

/**
 * An output element is announced politely by screen readers, so a change of status after a refresh
 * is read out without moving focus.
 */
function StatusLine({ facts }: { facts: CopyFacts }) {
  const t = useTranslation()
  const { tone, title, detail } = describeStatus(facts, t)
  const { expiresAt, status } = facts.view
  // The deadline matters to somebody who can still sign, so it goes once they have signed, and on
  // completion outside a meeting. A copy without an expiry date shows none.
  const showsExpiry = expiresAt && !facts.isSigned && (facts.isLive || status !== 'completed')
  return (
    <output className="flex flex-wrap items-center gap-x-3 gap-y-1.5 text-muted-foreground sideways:order-first">
      <strong
        className={cn(
          'flex items-center gap-1.5 rounded-full px-2.5 py-1 text-xs font-semibold',
          TONES[tone],
        )}
      >
        <span className="size-1.5 rounded-full bg-current" />
        {title}
      </strong>
      {detail && <span className="min-w-0 wrap-anywhere sideways:hidden">{detail}</span>}
      {showsExpiry && (
        <span className="flex items-center gap-1.5">
          <CalendarClock aria-hidden className="size-4" />
          {t('Sign by {date}', {
            // With the hour: the sender's day ends at another time on a signer's clock elsewhere.
            date: formatDayTime(expiresAt),
          })}
        </span>
      )}
    </output>
  )
}

interface DocumentHeaderProps {
  state: SigningState
  /**
   * Null until a copy is loaded. The notice is then left out here, because the page shows it in
   * the middle when loading has failed.
   */
  facts: CopyFacts | null
  onRefresh: () => void
  /**
   * Built by the caller, which knows when closing is allowed; it should use the two exported class
   * strings to shrink along with the refresh button.
   */
  closeButton: ReactNode
}

/** Whose contract this is, what has just happened, and where the copy stands. */
export function DocumentHeader({ state, facts, onRefresh, closeButton }: DocumentHeaderProps) {
  const t = useTranslation()
  const { intro } = state
  // Falls through on empty names as well as missing ones: a copy named '' takes the contract name
  // of the intro, and without that the general title.
  const title = facts?.view.name || intro?.contractName || t('Your contract')
  // Refresh is disabled unless the session is at rest, so it cannot be started in the middle of
  // another action. The full title is also set as a tooltip, since the heading is cut after two
  // lines, or one in a low window.
  return (
    <div className="grid grid-cols-1 gap-2.5 border-b bg-card px-4 py-3 @2xl:px-6 @2xl:py-4 sideways:flex sideways:flex-wrap sideways:items-center sideways:gap-x-4 sideways:gap-y-1 sideways:py-0">
      <div className="flex items-center sideways:min-w-0 sideways:flex-1">
        <div className="mr-2 min-w-0 flex-1">
          <p className="text-xs font-medium wrap-anywhere text-muted-foreground sideways:hidden">
            {intro?.senderName ? t('From {name}', { name: intro.senderName }) : t('Private contract signing')}
          </p>
          <h1
            title={title}
            className="line-clamp-2 text-lg font-semibold wrap-anywhere @2xl:text-2xl sideways:line-clamp-1 sideways:text-base"
          >
            {title}
          </h1>
        </div>
        <Button
          data-focus="refresh"
          variant="ghost"
          className={HEADER_BUTTON_CLASSES}
          disabled={!isAtRest(state)}
          onClick={onRefresh}
        >
          <RefreshCw aria-hidden />
          <span className={HEADER_BUTTON_TEXT_CLASSES}>{t('Refresh status')}</span>
        </Button>
        {closeButton}
      </div>
      {facts && (
        <NoticeLine notice={state.notice} className="sideways:order-last sideways:my-1 sideways:w-full" />
      )}
      {facts && <StatusLine facts={facts} />}
    </div>
  )
}
