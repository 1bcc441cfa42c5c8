import { useEffect } from 'react'
import type { ContractLiveSession } from '@/contracts/live/liveSession'
import { ContractProposalsPopover } from '@/contracts/live/proposals/ContractProposalsPopover'
import { ContractsPanel } from '@/contracts/panel/ContractsPanel'
import { openContracts } from '@/contracts/panel/openContracts'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { librarySurfaceOf } from '../elements/librarySurface'
import { useStudioLayoutKind } from '../page/studioLayout'
import { useStudio } from '../state/useStudio'
import { liveContractsOf } from './liveContractsOf'

/** The host's contracts panel, with its cards in the stage's upper right corner. */
export default function HostContracts({ liveSession }: { liveSession: ContractLiveSession }) {
  const studio = useStudio()
  const state = liveContractsOf(studio)
  const { sessionId } = liveSession
  const dismissed = useLive(state, ({ dismissedIn }) => dismissedIn === sessionId)
  // With a contract element on stage, its own card shows the proposals.
  const hasElement = useLive(studio.room, ({ activeElements }) =>
    activeElements.some(({ type }) => type === 'contract'),
  )

  const coversStage = useStudioLayoutKind() !== 'desk'
  /** On phones, the panel in which the host chose the contract covers the stage. */
  const uncoverStage = () => {
    if (!coversStage) return
    librarySurfaceOf(studio).isSidebarOpen.set(false)
    studio.panels.closePanel()
  }

  useEffect(() => {
    const { wish } = state.get()
    state.patch({ hasPanel: true, wish: null })
    if (wish) openContracts(wish)
    return () => state.patch({ hasPanel: false })
  }, [state])

  // An open whiteboard has its buttons where the signers' row usually is.
  const isOverBoard = useLive(studio.room, ({ whiteboardSession }) => whiteboardSession.isOpen)

  return (
    <div
      // The cards stand below the page's notices, such as a breakout's countdown. Those are outside
      // the stage, and only a fixed element can be anchored to them.
      style={{
        top: 'max(anchor(--studio-stage top, 4rem) + 1.25rem, anchor(--studio-notices bottom, 0px))',
        right: 'calc(anchor(--studio-stage right, 0px) + 1.25rem)',
        bottom: 'calc(anchor(--studio-stage bottom, 0px) + 0.5rem)',
        left: 'calc(anchor(--studio-stage left, 0px) + 1.25rem)',
      }}
      className={cn(
        'pointer-events-none fixed inset-x-5 top-20 bottom-24 z-46 flex flex-col items-end gap-2 *:pointer-events-auto',
        isOverBoard ? 'justify-end' : 'studio-contracts-on-top',
      )}
    >
      <ContractsPanel
        liveSession={liveSession}
        dismissed={dismissed}
        onDismiss={() => state.patch({ dismissedIn: sessionId })}
        onLaunched={uncoverStage}
      />
      {!hasElement && !dismissed && <ContractProposalsPopover floating />}
    </div>
  )
}
