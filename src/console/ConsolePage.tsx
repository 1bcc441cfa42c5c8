import { Suspense, useEffect } from 'react'
import { TooltipProvider } from '@/components/ui/Tooltip'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useIsNarrowViewport } from '@/lib/look/mediaQueries'
import { useWorkspace, WorkspaceProvider } from './access/WorkspaceProvider'
import { ConsoleMain } from './frame/content/ConsoleMain'
import { resetFrame } from './frame/frameState'
import { ConsoleHeader } from './frame/header/ConsoleHeader'
import { ConsoleSubtabBar } from './frame/header/ConsoleSubtabBar'
import { PhoneHeader } from './frame/header/PhoneHeader'
import { LiveWebinarBanner } from './frame/live/LiveWebinarBanner'
import { DockedSidebar } from './frame/sidebar/ConsoleSidebar'
import { useConsoleKeys } from './frame/useConsoleKeys'
import './frame/console.css'

/** Nothing of it shows at first, so it loads beside the first screen. */
const ConsoleOverlays = lazyExtra(() => import('./frame/ConsoleOverlays'))

function ConsoleFrame() {
  const isPhone = useIsNarrowViewport()
  const isResolved = !useWorkspace().access.tabAccessUnresolved
  useConsoleKeys()
  useEffect(() => resetFrame, [])
  return (
    <div className="hv-app">
      {!isPhone && <DockedSidebar />}
      <div className="hv-column">
        {isPhone ? <PhoneHeader /> : <ConsoleHeader />}
        {isResolved && <LiveWebinarBanner />}
        {isResolved && <ConsoleSubtabBar />}
        <ConsoleMain />
        <Suspense>
          <ConsoleOverlays />
        </Suspense>
      </div>
    </div>
  )
}

/** The host's workspace: the address names a section, and the frame stands around it. */
export default function ConsolePage() {
  return (
    <WorkspaceProvider>
      <TooltipProvider>
        <ConsoleFrame />
      </TooltipProvider>
    </WorkspaceProvider>
  )
}
