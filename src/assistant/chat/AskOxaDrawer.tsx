import { useEffect, useState } from 'react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { subscribeAskOxa, type AskOxaRequest } from './openAskOxa'
import { useOxaStatus } from './useOxaStatus'

const OxaDrawerPanel = lazyPage(() => import('./drawer/OxaDrawerPanel'))

/** The assistant's chat outside live rooms. A page mounts one; all of it is loaded at the first `openAskOxa`. */
export function AskOxaDrawer() {
  const { enabled } = useOxaStatus()
  const [request, setRequest] = useState<AskOxaRequest | null>(null)
  useEffect(
    () => subscribeAskOxa((asked) => setRequest({ ...asked, send: enabled && asked.send })),
    [enabled],
  )
  if (!enabled || !request) return null
  return (
    <PartBoundary id="ask-oxa">
      <OxaDrawerPanel request={request} />
    </PartBoundary>
  )
}
