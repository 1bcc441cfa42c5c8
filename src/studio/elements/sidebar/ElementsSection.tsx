/*
 * Puts the elements panel of the sidebar together for the current room. The workspace built for
 * the studio reaches the panel and everything below it through a context, while the role of the
 * person decides which extras appear: removing the room's button is left to the owner, and the
 * contract templates to the team. The store tool and the button removal act on the same studio
 * object that the rest of the page reads.
 */
import { ShoppingBag } from 'lucide-react'
import { useAction } from '@/components/actions/useAction'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { ElementWorkspaceContext } from '@/elements/studio/ElementWorkspace'
import { ElementsPanel, PanelTool } from '@/elements/studio/panel/ElementsPanel'
import { apiRequest } from '@/lib/api/apiRequest'
import { useTranslation } from '@/lib/language/translate'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { customButtonOfRoom } from '@/lib/studio/customButtonStyle'
import type { Studio } from '../../state/Studio'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { toggleStoreButton } from '../toggleStoreButton'
import { workspaceOf } from './workspaceOf'

const ContractTemplateList = lazyExtra(() => import('@/contracts/panel/ContractTemplateList'))

async function removeRoomButton({ entry, room }: Studio): Promise<void> {
  await apiRequest('POST', `/rooms/${encodeURIComponent(entry.get().room.documentId)}`, {
    customButtonEnabled: false,
  })
  // A rejected request skips this line, so the room keeps showing its button unless the server
  // call went through.
  room.get().noteRoomCustomButton({ enabled: false })
}

/** The elements panel, wired to this room. */
export function ElementsSection() {
  const t = useTranslation()
  const studio = useStudio()
  const workspace = workspaceOf(studio)
  const { isOwner, isOfTeam, managesWorkspace } = useStudioRole()
  // The live value of the room wins, also after a removal. While it is null or undefined, the
  // record that came with the entry fills in.
  const roomButton =
    useLive(studio.room, (room) => room.roomCustomButton) ??
    customButtonOfRoom(studio.entry.get().room.record)
  const removal = useAction(removeRoomButton)
  // The library's elements are read at the click, not at render, so the tool works with what is
  // loaded by then.
  const store = (
    <PanelTool
      icon={ShoppingBag}
      label={t('Store')}
      onClick={() => toggleStoreButton(studio, workspace.library.store.get().elements)}
    />
  )
  return (
    <ElementWorkspaceContext value={workspace}>
      <ElementsPanel
        opensConsole={managesWorkspace}
        tools={store}
        roomButton={roomButton}
        onRemoveRoomButton={isOwner ? () => void removal.run(studio) : undefined}
      >
        {/* Contracts of another workspace can't be launched here. */}
        <LoadBoundary>{isOfTeam && <ContractTemplateList />}</LoadBoundary>
      </ElementsPanel>
    </ElementWorkspaceContext>
  )
}
