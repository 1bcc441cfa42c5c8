import { useEffect, useLayoutEffect, useState } from 'react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { framePlace, shownFrames } from '@/contracts/live/frame/framePlace'
import { buildContractLiveSession, type ContractLiveSession } from '@/contracts/live/liveSession'
import { ParticipantLiveContracts } from '@/contracts/live/participant/ParticipantLiveContracts'
import {
  contractShareHolders,
  contractShareSigners,
  requestContractSigners,
  sharedGroupOf,
  useLiveContractShare,
} from '@/contracts/live/share/contractShare'
import { SharedLaunch } from '@/contracts/live/stage-area/SharedLaunch'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { contentRoom } from '@/stage/contentRoom'
import type { StudioRole } from '../state/StudioRole'
import { useStudio, useStudioRole } from '../state/useStudio'
import { ContractMarks } from './ContractMarks'
import { liveContractsOf } from './liveContractsOf'

const HostContracts = lazyPage(() => import('./HostContracts'))
const ContractsPanel = lazyPage(async () => ({
  default: (await import('@/contracts/panel/ContractsPanel')).ContractsPanel,
}))

/** Marks the tiles of those who have signed. */
function useSignedMarks() {
  const { room, stageInputs } = useStudio()
  const signedParticipantIds = useLive(contractShareSigners).ids
  const isJoined = useLive(room, ({ isRoomJoinConfirmed }) => isRoomJoinConfirmed)
  useEffect(() => stageInputs.patch({ signedParticipantIds }), [stageInputs, signedParticipantIds])
  useEffect(() => {
    // Asks for the signatures at each join: the first share may arrive before the room answers
    // questions, and signatures are missed while the connection is lost.
    if (isJoined) requestContractSigners()
  }, [isJoined])
}

/**
 * Makes the stage leave room beside the shared contract, so that people see each other and who has
 * signed.
 */
function usePlaceBesideTiles() {
  const { stageInputs } = useStudio()
  const isShown = useLive(shownFrames, (count) => count > 0)
  useLayoutEffect(() => {
    stageInputs.patch({ onDocumentPlaced: isShown ? framePlace.set : undefined })
    return () => stageInputs.patch({ onDocumentPlaced: undefined })
  }, [stageInputs, isShown])
  const sharedAt = useLiveContractShare()?.sharedAt ?? Infinity
  useLayoutEffect(() => {
    if (!isShown) return undefined
    contentRoom.patch({ contractSince: sharedAt })
    return () => contentRoom.patch({ contractSince: null })
  }, [isShown, sharedAt])
}

/**
 * The role in which this person deals with contracts. It stays while they sign or write one: with
 * another role, as that of a co-host, they would lose their form.
 */
function useContractRole(): StudioRole {
  const role = useStudioRole()
  const isAtWork = useLive(contractShareHolders, (count) => count > 0)
  const [held, hold] = useState(role)
  if (role !== held && !isAtWork) hold(role)
  return isAtWork ? held : role
}

function SessionContracts({ liveSession }: { liveSession: ContractLiveSession }) {
  const { roomId, sessionId } = liveSession
  const { canManage, isGuest } = useContractRole()
  const listSlot = useLive(liveContractsOf(useStudio()), (state) => state.listSlot)
  const share = useLiveContractShare()
  const groupId = sharedGroupOf(share, sessionId)
  const [holdsTeamRole, setTeamRole] = useState(false)
  useSignedMarks()
  usePlaceBesideTiles()
  return (
    <ContractMarks groupId={groupId}>
      <ParticipantLiveContracts
        key={sessionId}
        {...{ roomId, sessionId, listSlot }}
        manager={canManage || holdsTeamRole}
      />
      <PartBoundary id="contracts-panel">
        {canManage && !isGuest && <HostContracts liveSession={liveSession} />}
        {canManage && isGuest && share && groupId && (
          <SharedLaunch key={groupId} adapters={null} isOwn={false} liveSession={liveSession} share={share} />
        )}
        {!canManage && !isGuest && groupId && (
          <ContractsPanel teamOnly liveSession={liveSession} onTeamRole={setTeamRole} />
        )}
      </PartBoundary>
    </ContractMarks>
  )
}

/** The running session. Whoever signs or writes a contract keeps the last one after its end. */
function useContractSession(running: ContractLiveSession | null): ContractLiveSession | null {
  const isAtWork = useLive(contractShareHolders, (count) => count > 0)
  const [last, setLast] = useState(running)
  if (running && running !== last) setLast(running)
  return running ?? (isAtWork ? last : null)
}

/** Live contracts in the form that this person needs: participant, team signer, co-host or host. */
export default function StudioLiveContracts() {
  const studio = useStudio()
  const { key: roomId, name: roomName } = useLive(studio.entry, ({ room }) => room)
  const liveSession = useContractSession(
    useLive(studio.room, (room) => buildContractLiveSession({ ...room, roomId, roomName })),
  )
  // Without a key: a host may be writing a contract when the next session begins.
  return liveSession && <SessionContracts liveSession={liveSession} />
}
