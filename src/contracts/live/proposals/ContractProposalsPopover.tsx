/*
 * Lists the contract changes that signers propose, one page at a time, behind a button with an
 * unread badge. The view state picks the scope and the cursor, useProposalPage turns them into a
 * page, and the buttons in the popover either change that view or call back into the hook. Whether
 * the popover is open also goes to the hook, which reads more often then. The hook runs while the
 * popover is closed too, since the badge and the floating button depend on its answer.
 */
import { MessageSquareDiff } from 'lucide-react'
import { useState } from 'react'
import { isTime } from '@protocol/contracts/formats'
import { type AnyRecord, textOf } from '@protocol/fields'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { LAYER_CLASSES } from '@/lib/look/layers'
import { formatDayTime } from '@/lib/time/formats'
import { useProposalPage } from './useProposalPage'

/**
 * The proposal is an untyped record, so each field is converted or checked before it is shown. The
 * unread mark needs exactly true; another truthy value gives neither the tint nor the badge.
 */
function Proposal({
  proposal: { participantName, contractName, createdAt, message, unread },
}: {
  proposal: AnyRecord
}) {
  const t = useTranslation()
  // An invalid time yields false and a missing contract name an empty text. Both are filtered out
  // below, so the separator appears just when both facts exist.
  const facts = [textOf(contractName), isTime(createdAt) && formatDayTime(createdAt)]
  return (
    <li className={cn('rounded-lg border p-3', unread === true && 'bg-primary/10')}>
      <p className="flex items-center justify-between gap-2">
        <strong className="truncate font-medium">{textOf(participantName)}</strong>
        {unread === true && <Badge>{t('New')}</Badge>}
      </p>
      <p className="truncate text-xs text-muted-foreground">{facts.filter(Boolean).join(' · ')}</p>
      <p className="mt-1.5 wrap-anywhere whitespace-pre-wrap">{textOf(message)}</p>
    </li>
  )
}

interface ContractProposalsPopoverProps {
  /** The contract element on stage; without one, the proposals to all of them. */
  contractId?: string | null
  /** Stands by itself over the stage, and only while it has something to say. */
  floating?: boolean
}

/** The changes that signers have proposed to contracts on stage, for those who run the room. */
export function ContractProposalsPopover({
  contractId = null,
  floating = false,
}: ContractProposalsPopoverProps) {
  const t = useTranslation()
  const [isOpen, setOpen] = useState(false)
  // Scope and cursor are set together because a cursor belongs to the list it came from: switching
  // between this contract and all of them goes back to null, the latest page.
  const [{ showsAll, cursor }, setView] = useState({ showsAll: false, cursor: null as unknown })
  // A null scope asks for the proposals to all contracts. That is also the case when no contractId
  // was given, whatever showsAll says.
  const page = useProposalPage(showsAll ? null : contractId, cursor, isOpen)
  // The hook keeps the former page until the requested one has come. Say the page on show has
  // nextCursor "older": pressing "Older proposals" sets cursor to "older", and if that read fails,
  // the page still has nextCursor "older". The two being equal is how the button below knows that
  // this page was already asked for.
  const { proposals, unreadCount, nextCursor, isLoading, error, markPageRead } = page
  // An error keeps the floating button on view, so that its message and "Retry" stay within reach.
  // An open popover stays as well, even if its list becomes empty, rather than closing under the
  // reader. The return has to come after the hooks, which must run on each render.
  if (floating && !isOpen && !error && proposals.length === 0) return null

  // The footer's buttons are conditional, and empty:hidden removes the footer and its gap when
  // none of them renders. markPageRead is undefined while marking isn't possible, which disables
  // its button.
  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <Button
          variant="outline"
          size="sm"
          className={cn(floating && 'pointer-events-auto bg-popover shadow-float')}
        >
          <MessageSquareDiff aria-hidden />
          {t('Proposed Changes')}
          {unreadCount > 0 && <Badge>{unreadCount}</Badge>}
        </Button>
      </PopoverTrigger>
      <PopoverContent
        aria-label={t('Proposed Changes')}
        align="end"
        className={cn('grid w-96 grid-cols-1 gap-3 text-sm', LAYER_CLASSES.menu)}
      >
        <header className="flex items-center justify-between gap-2">
          <h2 className="text-base font-semibold">{t('Proposed Changes')}</h2>
          {contractId && (
            <Button variant="ghost" size="sm" onClick={() => setView({ showsAll: !showsAll, cursor: null })}>
              {showsAll ? t('This contract') : t('All contracts')}
            </Button>
          )}
        </header>
        {error && (
          <div role="alert" className="flex items-center justify-between gap-2">
            <ErrorText>{error}</ErrorText>
            <Button variant="outline" size="sm" onClick={page.reload}>
              {t('Retry')}
            </Button>
          </div>
        )}
        {proposals.length === 0 && !error && (
          <output className="py-4 text-center text-muted-foreground">
            {isLoading ? t('Loading…') : t('Nobody has proposed a change yet.')}
          </output>
        )}
        <ul className="grid grid-cols-1 gap-2 empty:hidden">
          {proposals.map((proposal) => (
            <Proposal key={textOf(proposal.id)} proposal={proposal} />
          ))}
        </ul>
        <footer className="flex flex-wrap justify-end gap-2 empty:hidden">
          {cursor !== null && (
            <Button variant="ghost" size="sm" onClick={() => setView({ showsAll, cursor: null })}>
              {t('Latest proposals')}
            </Button>
          )}
          {nextCursor !== null && (
            <Button
              variant="ghost"
              size="sm"
              // They have been asked for and didn't come: "Retry" asks again.
              disabled={isLoading || nextCursor === cursor}
              onClick={() => setView({ showsAll, cursor: nextCursor })}
            >
              {t('Older proposals')}
            </Button>
          )}
          {proposals.some(({ unread }) => unread) && (
            <Button variant="outline" size="sm" disabled={!markPageRead} onClick={markPageRead}>
              {t('Mark page read')}
            </Button>
          )}
        </footer>
      </PopoverContent>
    </Popover>
  )
}
