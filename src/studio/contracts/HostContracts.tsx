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
      // Under what the live page has to say, such as a breakout's countdown. That lies outside the stage, so only
      // something fixed can be anchored to it.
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
      />
      {!hasElement && !dismissed && <ContractProposalsPopover floating />}
    </div>
  )
}
