import { useEffect, useState } from 'react'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { shownFrames } from '@/contracts/live/frame/framePlace'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { useStudioLayoutKind } from '../page/studioLayout'
import { useStudio } from '../state/useStudio'
import { purchasesOf } from './purchases'

const PurchaseNotice = lazyExtra(async () => ({
  default: (await import('@/audience/money/PurchaseNotice')).PurchaseNotice,
}))
const FoldedPurchases = lazyExtra(async () => ({
  default: (await import('@/audience/money/PurchaseNotice')).FoldedPurchases,
}))

const WHOLE_FOR_MS = 10_000

/**
 * The purchases in this room, until each is dismissed. The newest shows in full for a moment. Then
 * all shrink to one line, to leave the stage to the checkout and the auction.
 */
export default function PurchaseNotices() {
  const purchases = purchasesOf(useStudio())
  const notices = useLive(purchases)
  const hasContract = useLive(shownFrames, (count) => count > 0)
  const isDesk = useStudioLayoutKind() === 'desk'
  const [isUnfolded, setUnfolded] = useState(false)
  const [readId, setReadId] = useState<string>()
  const newest = notices.at(-1)
  const newestId = newest?.id
  useEffect(() => {
    const timer = setTimeout(() => setReadId(newestId), WHOLE_FOR_MS)
    return () => clearTimeout(timer)
  }, [newestId])
  if (!newest) {
    if (isUnfolded) setUnfolded(false)
    return null
  }
  const isFresh = newestId !== readId
  // A phone has no free corner: there even the newest is one line.
  const isWhole = isFresh && isDesk
  // An unfolded list would cover a contract that opens later.
  const isOpen = isUnfolded && !hasContract
  const isFolded = !hasContract && (notices.length > 1 || !isWhole)
  const dismiss = (notice: typeof newest) => {
    // The earlier purchases were shown in full already.
    if (notice === newest) setReadId(notices.at(-2)?.id)
    purchases.update((held) => held.filter((other) => other !== notice))
  }
  const draw = (notice: typeof newest) => (
    <PurchaseNotice key={notice.id} purchase={notice} onDismiss={() => dismiss(notice)} />
  )
  return (
    <div
      // They stay for long, and must not cover what the column of notices says of the connection.
      style={{
        top: 'max(4rem, anchor(--studio-notices bottom, 4rem))',
        left: 'anchor(--studio-stage left, 0px)',
      }}
      className="studio-purchases pointer-events-none fixed top-16 left-0 z-50 flex max-h-[calc(100dvh-10rem)] max-w-full flex-col items-start gap-3 overflow-x-hidden overflow-y-auto p-4 pb-12"
    >
      <LoadBoundary>
        {(isOpen || isFolded) && (
          <FoldedPurchases
            notices={notices}
            isSmall={!isFresh && !isOpen}
            isUnfolded={isOpen}
            onUnfold={setUnfolded}
          />
        )}
        {isOpen ? notices.map(draw) : isWhole && draw(newest)}
      </LoadBoundary>
    </div>
  )
}
