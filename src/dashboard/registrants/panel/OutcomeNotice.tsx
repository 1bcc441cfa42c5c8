/*
 * Shows the result of an operation as a colored box with a summary and, if there are details, a
 * scrolling list of them. A status that all details share is said once above the list instead of
 * on each line. Each new notice moves the focus to the box or scrolls it into view. The link
 * buttons report to the panel's actions and read `copiedEmail` back from the shared view, so
 * copying one person's link resets the button of the one before.
 */
import { Check, CircleAlert, CircleCheck, Link2, TriangleAlert, X } from 'lucide-react'
import { useEffect, useId, useRef } from 'react'
import type { RegistrantOutcome } from '@protocol/registrants'
import { TableRowAction } from '@/components/tables/TableRowAction'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import type { Notice } from '../model/outcomes'
import { emailKeyOf } from '../model/registrant'
import type { Panel } from './panel'

/**
 * Needs an entry for each notice type, since the lookup has no fallback. The role `alert`
 * interrupts a screen reader, while `status` waits its turn.
 */
const LOOKS = {
  success: { Icon: CircleCheck, box: 'border-success/35 bg-success/8', ink: 'text-success', role: 'status' },
  notice: { Icon: TriangleAlert, box: 'border-warning/40 bg-warning/8', ink: 'text-warning', role: 'status' },
  error: {
    Icon: CircleAlert,
    box: 'border-destructive/40 bg-destructive/8',
    ink: 'text-destructive',
    role: 'alert',
  },
}

interface OutcomeNoticeProps {
  notice: Notice
  panel: Panel
  onDismiss: () => void
}

/** How an operation went, with everybody it touched. */
export function OutcomeNotice({ notice, panel, onDismiss }: OutcomeNoticeProps) {
  const t = useTranslation()
  const box = useRef<HTMLDivElement>(null)
  const summaryId = useId()
  const { type, text, focus, details = [] } = notice
  const look = LOOKS[type]
  const firstStatus = details[0]?.status
  // Takes at least two details: three times "Approved" becomes one summary line, but a single
  // detail keeps its status beside its own text. If no detail has a status, this stays undefined
  // and no summary appears.
  const sharedStatus =
    details.length > 1 && details.every(({ status }) => status === firstStatus) ? firstStatus : undefined
  // Depends on the notice object, not its text, so the same words in a new notice bring the box
  // back into view.
  useEffect(() => {
    // Only `true` takes the focus here. The value 'after-dialog' just scrolls and leaves a data
    // attribute on the box as a mark.
    if (notice.focus === true) box.current?.focus()
    else box.current?.scrollIntoView({ block: 'nearest' })
  }, [notice])
  // A box meant to get the focus is a labelled group instead of a live region, as the focus
  // already has it read out. The negative `tabIndex` lets code focus it without adding a tab stop.
  return (
    <div
      ref={box}
      tabIndex={-1}
      role={focus ? 'group' : look.role}
      aria-label={focus ? text : undefined}
      aria-describedby={sharedStatus && summaryId}
      data-awaits-focus={focus === 'after-dialog' ? '' : undefined}
      className={cn(
        'flex scroll-m-6 gap-2.5 rounded-xl border p-3 text-sm outline-none motion-safe:animate-fade-in',
        look.box,
      )}
    >
      <look.Icon aria-hidden className={cn('mt-0.5 size-4 shrink-0', look.ink)} />
      <div className="grid min-w-0 flex-1 gap-1 wrap-anywhere">
        <p className="font-medium">{text}</p>
        {sharedStatus && <p id={summaryId}>{t('Everyone below: {status}', { status: sharedStatus })}</p>}
        {details.length > 0 && (
          <ul className="grid max-h-[min(55vh,30rem)] gap-1 overflow-y-auto text-foreground/75">
            {details.map(({ text: line, status, linkFor }) => (
              <li key={line} className="flex flex-wrap items-center justify-between gap-2">
                {status && !sharedStatus ? `${line}: ${status}` : line}
                {linkFor && <CopyJoinLink link={linkFor} panel={panel} />}
              </li>
            ))}
          </ul>
        )}
      </div>
      <TableRowAction
        label={t('Dismiss')}
        icon={X}
        iconOnly
        tone="ghost"
        className="-my-1.5"
        onClick={onDismiss}
      />
    </div>
  )
}

function CopyJoinLink({
  link,
  panel: { actions, registrants, readOnly },
}: {
  link: RegistrantOutcome
  panel: Panel
}) {
  const t = useTranslation()
  const email = emailKeyOf(link)
  const isCopied = useLive(actions.view, ({ copiedEmail }) => copiedEmail === email)
  // Both labels are needed at once, because the longer one sets the minimum width: "Copy link" has
  // 9 characters and "Copied" 6, so 9ch is reserved and the button keeps its size when the label
  // changes.
  const [before, after] = [t('Copy link'), t('Copied')]
  const who = link.name || link.email
  return (
    <TableRowAction
      label={isCopied ? after : before}
      aria-label={t(isCopied ? 'Copied link for {who}' : 'Copy link for {who}', { who })}
      aria-live="polite"
      icon={isCopied ? Check : Link2}
      tone={isCopied ? 'success' : 'active'}
      alwaysShowLabel
      style={{ minWidth: `calc(${Math.max(before.length, after.length)}ch + 2.75rem)` }}
      disabled={readOnly}
      onClick={() =>
        actions.copyLink(
          link,
          registrants.find((one) => emailKeyOf(one) === email),
        )
      }
    />
  )
}
