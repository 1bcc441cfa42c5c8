/*
 * Lays out the console: sidebar and header by viewport width, the main content, and extras that
 * load on demand. The frame reads the workspace, so it has to stand inside the provider. Parts
 * that depend on the user's rights wait until those are resolved, while the main content is
 * rendered regardless.
 */
import { Suspense, useEffect } from 'react'
import { AskOxaDrawer } from '@/assistant/chat/AskOxaDrawer'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useIsNarrowViewport } from '@/lib/look/mediaQueries'
import { forgetLaunchedSession } from '@/lib/rooms/launchedSession'
import { useWorkspace, WorkspaceProvider } from './access/WorkspaceProvider'
import { ConsoleMain } from './frame/content/ConsoleMain'
import { resetFrame } from './frame/frameState'
import { ConsoleHeader } from './frame/header/ConsoleHeader'
import { ConsoleSubtabBar } from './frame/header/ConsoleSubtabBar'
import { PhoneHeader } from './frame/header/PhoneHeader'
import { LiveWebinarBanner } from './frame/live/LiveWebinarBanner'
import { DockedSidebar } from './frame/sidebar/ConsoleSidebar'
import { useConsoleKeys } from './frame/useConsoleKeys'
import { useConsoleAddress } from './navigation/useConsoleAddress'
import './frame/console.css'

/**
 * Shared by the whole module and settled once; later events of the other types resolve it again
 * without effect. Listening in the capture phase notices a press even if a component stops it from
 * bubbling.
 */
const firstSignOfLife = new Promise<void>((resolve) => {
  for (const type of ['pointermove', 'pointerdown', 'keydown', 'click'])
    window.addEventListener(type, () => resolve(), { once: true, capture: true })
})

/** Overlays open on request, so they load when the user first moves, presses or types. */
const ConsoleOverlays = lazyExtra(() => import('./frame/ConsoleOverlays'), firstSignOfLife)

const LinkedMeetingStart = lazyExtra(() => import('./launch/LinkedMeetingStart'))

/**
 * The panel is a named export, and lazy loading expects a default one.
 */
const ContractsPanel = lazyExtra(async () => ({
  default: (await import('@/contracts/panel/ContractsPanel')).ContractsPanel,
}))

function ConsoleFrame() {
  const { action, query } = useConsoleAddress()
  const isAskedToSign = query.get('contractAction') === 'sign'
  const isPhone = useIsNarrowViewport()
  const isResolved = !useWorkspace().access.tabAccessUnresolved
  useConsoleKeys()
  useEffect(() => {
    forgetLaunchedSession()
    // Returned as the effect's cleanup, so the frame's state is reset when the console unmounts,
    // not when it opens.
    return resetFrame
  }, [])
  // Each lazy part has its own Suspense, so one that is still loading does not blank the others or
  // the frame.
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
        <Suspense>{isAskedToSign && <ContractsPanel emailSigningOnly />}</Suspense>
        <Suspense>{isResolved && action === 'start-meeting' && <LinkedMeetingStart />}</Suspense>
        <AskOxaDrawer />
      </div>
    </div>
  )
}

/** The host's workspace: the address names a section, and the frame stands around it. */
export default function ConsolePage() {
  return (
    <WorkspaceProvider>
      <ConsoleFrame />
    </WorkspaceProvider>
  )
}
