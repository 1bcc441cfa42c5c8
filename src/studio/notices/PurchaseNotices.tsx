import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { useStudio } from '../state/useStudio'
import { purchasesOf } from './purchases'

const PurchaseNotice = lazyExtra(async () => ({
  default: (await import('@/audience/money/PurchaseNotice')).PurchaseNotice,
}))

/** The reported purchases, one under the other, until each is dismissed. */
export default function PurchaseNotices() {
  const purchases = purchasesOf(useStudio())
  const notices = useLive(purchases)
  if (notices.length === 0) return null
  return (
    <div
      // They stay for long, and must not cover what the column of notices says of the connection.
      style={{ top: 'max(4rem, anchor(--studio-notices bottom, 4rem))' }}
      className="pointer-events-none fixed top-16 right-0 z-50 flex max-h-[calc(100dvh-10rem)] max-w-full flex-col items-end gap-3 overflow-x-hidden overflow-y-auto p-4 pb-12 md:right-[var(--studio-panel-width,3.5rem)] md:pl-8"
    >
      <LoadBoundary>
        {notices.map((notice) => (
          <PurchaseNotice
            key={notice.id}
            purchase={notice}
            onDismiss={() => purchases.update((held) => held.filter((other) => other !== notice))}
          />
        ))}
      </LoadBoundary>
    </div>
  )
}
