import { useEffect, useState } from 'react'
import { OnceLoaded } from '@/components/parts/OnceLoaded'
import type { PurchaseNotification } from '@/audience/money/PurchaseNotice'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { useStudio } from '../state/useStudio'

const PurchaseNotice = lazyExtra(async () => ({
  default: (await import('@/audience/money/PurchaseNotice')).PurchaseNotice,
}))

/** The purchases that the room reports, one under the other, until each is dismissed. */
export default function PurchaseNotices() {
  const socket = useLive(useStudio().room, (room) => room.socket)
  const [notices, setNotices] = useState<readonly PurchaseNotification[]>([])
  useEffect(() => {
    const add = (notice: object) => {
      const id = crypto.randomUUID()
      setNotices((held) => [...held, { ...notice, id }])
    }
    socket?.on('checkout:host-notice', add)
    return () => void socket?.off('checkout:host-notice', add)
  }, [socket])
  if (notices.length === 0) return null
  return (
    <div className="fixed top-16 right-0 z-50 flex max-h-[calc(100dvh-10rem)] max-w-full flex-col items-end gap-3 overflow-x-hidden overflow-y-auto p-4 md:right-[var(--studio-panel-width,3.5rem)]">
      <OnceLoaded>
        {notices.map((notice) => (
          <PurchaseNotice
            key={notice.id}
            purchase={notice}
            onDismiss={() => setNotices((held) => held.filter((other) => other !== notice))}
          />
        ))}
      </OnceLoaded>
    </div>
  )
}
