import { Suspense } from 'react'
import { useOxaStatus } from '@/assistant/chat/useOxaStatus'
import { lazyExtra } from '@/lib/lazy/lazyPage'

const AskOxaLauncher = lazyExtra(async () => ({
  default: (await import('@/assistant/chat/AskOxaLauncher')).AskOxaLauncher,
}))

/** The way to the assistant, loaded only for an account that has her. */
export function AssistantLauncher({ compact = false }: { compact?: boolean }) {
  return (
    useOxaStatus().enabled && (
      <Suspense>
        <AskOxaLauncher compact={compact} />
      </Suspense>
    )
  )
}
