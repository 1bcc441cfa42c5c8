/*
 * Shows the current auction in a dialog that attendees can read and close but not bid in. The
 * facts and the theme are worked out from the stage element on each render, and the only state
 * kept is the key of the run that was closed.
 */
import { Gavel, X } from 'lucide-react'
import { useState } from 'react'
import { isRecord } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogClose, DialogContent, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { auctionFacts } from '@/elements/stage/auction/auctionFacts'
import { AuctionFigures, AuctionItemSummary, AuctionStatusPill } from '@/elements/stage/auction/auctionParts'
import { auctionTheme } from '@/elements/stage/auction/auctionTheme'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

/** An auction as attendees follow it. After closing the card, they see it again at the next run. */
export default function ViewerAuctionView({ element }: { element: StageElement }) {
  const t = useTranslation()
  const [dismissedRunKey, setDismissedRunKey] = useState<string | null>(null)
  const facts = auctionFacts(element)
  const { name, item } = facts.auction
  // Element 'lot' started at 'first' gives `lot:first`. Once that is dismissed, a start at
  // 'second' gives `lot:second`, which no longer matches, and the card opens again.
  const runKey = `${element.id}:${facts.session?.started_at ?? ''}`
  // Without an item record there is nothing to show. The return stands after the hooks, which must
  // run in the same order on every render.
  if (!isRecord(element.data.item)) return null
  const theme = auctionTheme(facts)
  // There is no trigger, so a change of `open` can only be a closing, and its argument is ignored.
  // Escape still closes the card but goes no further up, and a click outside is kept from closing
  // it.
  return (
    <Dialog open={dismissedRunKey !== runKey} onOpenChange={() => setDismissedRunKey(runKey)}>
      <DialogContent
        closeButton={false}
        overlayClassName="z-46 backdrop-blur-sm"
        style={theme.style}
        className={cn(theme.name, 'z-46 max-w-md gap-4 p-5 text-foreground')}
        onEscapeKeyDown={(event) => event.stopPropagation()}
        onInteractOutside={(event) => event.preventDefault()}
      >
        <DialogTitle className="sr-only">{t('Auction: {name}', { name })}</DialogTitle>
        <header className="-mt-1 -mr-2 flex min-w-0 items-center gap-3">
          <span className="grid size-9 shrink-0 place-items-center rounded-xl bg-primary text-primary-foreground">
            <Gavel aria-hidden className="size-4.5" />
          </span>
          <p aria-hidden className="min-w-0 flex-1 truncate font-semibold tracking-tight">
            {name}
          </p>
          <AuctionStatusPill facts={facts} />
          <DialogClose asChild>
            <Button variant="ghost" size="icon" aria-label={t('Close auction')}>
              <X aria-hidden />
            </Button>
          </DialogClose>
        </header>
        <AuctionItemSummary item={item} />
        <AuctionFigures facts={facts} />
        <DialogDescription className="text-center">
          {t('You are following along. Bidding happens in the room.')}
        </DialogDescription>
      </DialogContent>
    </Dialog>
  )
}
