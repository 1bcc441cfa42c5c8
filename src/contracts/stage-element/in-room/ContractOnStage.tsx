/*
 * Picks how a contract element appears on the stage. Previews and recordings get a card without
 * the room hook behind it; elsewhere RoomContract connects the contract to the room and switches
 * between card, full view and a button that reopens the card. Card and full view receive the same
 * view from useRoomContract, so an update takes the same path from either.
 */
import { useState } from 'react'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import type { ElementRendererProps } from '@/elements/layer/ElementStage'
import { type ContractElement, getContractRunKey, readContract } from '@/elements/records/contract'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { createLive } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { ContractStageRenderer } from '../card/ContractStageRenderer'
import { OpenContractButton } from '../card/OpenContractButton'
import type { ESignSettings } from '../e-sign/eSignSettings'
import { useRoomContract } from './useRoomContract'

const ContractFullView = lazyPage(() => import('../full-view/ContractFullView'))

/** They hold API keys, so they live in the page's memory and never in its storage. */
const eSignSettings = createLive<ESignSettings | undefined>(undefined)

function RoomContract({ contract, ...props }: ElementRendererProps & { contract: ContractElement }) {
  const view = useRoomContract(props, contract)
  // The store belongs to the module, so the settings outlast this component: closing the full view
  // keeps them, reloading the page loses them.
  const integrationSettings = useLive(eSignSettings)
  const [shown, setShown] = useState<'card' | 'full' | 'button'>('card')
  const showCard = () => setShown('card')
  // The early returns stand below the hooks, because React needs the same hooks in the same order
  // on each render.
  if (shown === 'button')
    return <OpenContractButton className="left-1/2 -translate-x-1/2" onClick={showCard} />
  if (shown === 'full')
    return (
      <LoadBoundary>
        <ContractFullView
          {...view}
          integrationSettings={integrationSettings}
          onIntegrationSettingsChange={eSignSettings.set}
          onClose={showCard}
        />
      </LoadBoundary>
    )
  return (
    <ContractStageRenderer
      {...view}
      onClose={view.isGuestSigner ? () => setShown('button') : props.onClose}
      onOpenFull={view.isPreview ? undefined : () => setShown('full')}
    />
  )
}

/** A contract element in the Studio, in its recording and in a library's preview. */
export default function ContractOnStage(props: ElementRendererProps) {
  const { element, stage } = props
  // id and name come after the spread, so the element's own values win over fields of the same
  // name in its data.
  const contract = readContract({ ...element.data, id: element.id, name: element.name })
  if (stage.view === 'preview') return <ContractStageRenderer contract={contract} isPreview embedded />
  if (stage.view === 'recorder') return <ContractStageRenderer contract={contract} isPreview maskSignatures />
  // A different run key mounts a fresh RoomContract, which puts shown back to 'card'.
  return <RoomContract key={getContractRunKey(element.id, contract)} {...props} contract={contract} />
}
