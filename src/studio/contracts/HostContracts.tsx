import { useEffect } from 'react'
import type { ContractLiveSession } from '@/contracts/live/liveSession'
import { ContractProposalsPopover } from '@/contracts/live/proposals/ContractProposalsPopover'
import { ContractsPanel } from '@/contracts/panel/ContractsPanel'
import { openContracts } from '@/contracts/panel/openContracts'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { useStudio } from '../state/useStudio'
import { liveContractsOf } from './liveContractsOf'

/** The host's contracts panel, with its cards in the stage's upper right corner. */
export default function HostContracts({ liveSession }: { liveSession: ContractLiveSession }) {
  const studio = useStudio()
  const state = liveContractsOf(studio)
  const { sessionId } = liveSession
  const dismissed = useLive(state, ({ dismissedIn }) => dismissedIn === sessionId)
  // A contract element carries the proposals in its own card.
  const hasElement = useLive(studio.room, ({ activeElements }) =>
    activeElements.some(({ type }) => type === 'contract'),
  )

  useEffect(() => {
    const { wish } = state.get()
    state.patch({ hasPanel: true, wish: null })
    if (wish) openContracts(wish)
    return () => state.patch({ hasPanel: false })
  }, [state])

  // The board has its buttons where the signers' row stands otherwise.
  const isOverBoard = useLive(studio.room, ({ whiteboardSession }) => whiteboardSession.isOpen)

  return (
    <div
      // Under what the live page has to say, such as a breakout's countdown.
      style={{ top: 'max(0.5rem, anchor(--studio-notices bottom, 0.5rem))' }}
      className={cn(
        'pointer-events-none absolute inset-2 z-46 flex flex-col items-end gap-2 *:pointer-events-auto',
        isOverBoard ? 'justify-end' : 'studio-contracts-on-top',
      )}
    >
      <ContractsPanel
        liveSession={liveSession}
        dismissed={dismissed}
        onDismiss={() => state.patch({ dismissedIn: sessionId })}
      />
      {!hasElement && !dismissed && <ContractProposalsPopover floating />}
    </div>
  )
}
