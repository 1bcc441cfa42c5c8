/*
 * Shows the assistant's presence, mood and status as one row, from the live store of the session
 * that oxaOf keeps for this studio.
 */
import { oxaMood, oxaStatusWord } from '@/assistant/face/oxaMoods'
import { OxaOrb } from '@/assistant/face/OxaOrb'
import { OxaPresenceRow } from '@/audience/people/panel/OxaPresenceRow'
import { useLive } from '@/lib/live/useLive'
import { useStudio, useStudioRole } from '../state/useStudio'
import { oxaOf } from './oxaOf'

/** The assistant in the list of people, while she is in the room. */
export function StudioOxaRow() {
  const oxa = oxaOf(useStudio())
  const { canManage } = useStudioRole()
  const state = useLive(oxa.store, (live) => live.state)
  const canCommand = useLive(oxa.store, (live) => live.canCommand)
  // No state means she isn't in the room. The return stands below the hooks because React needs
  // the same hooks called on each render.
  if (!state) return null
  return (
    <OxaPresenceRow
      orb={<OxaOrb size={32} mood={oxaMood(state)} deaf={state.deaf} />}
      status={oxaStatusWord(state)}
      isPaused={state.paused}
      invitedByName={state.invitedByName}
      onOpen={canCommand ? oxa.sources.openTab : undefined}
      commands={canManage ? oxa : undefined}
    />
  )
}
