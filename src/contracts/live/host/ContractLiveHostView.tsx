import { Download, Library, PenLine } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useMemo, useState } from 'react'
import type { LiveContractShare } from '@protocol/contracts/live'
import { Button } from '@/components/ui/Button'
import { type Translate, text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { usePageRegistry } from '../../core/viewer/usePageRegistry'
import { CONTRACT_ZOOM_STEPS } from '../../core/viewer/viewPosition'
import { HostSignDialog } from '../../host-signing/HostSignDialog'
import { ContractStageFrame } from '../frame/ContractStageFrame'
import { Amendments, describeLeader, FrameMessage } from '../frame/frameParts'
import { LaunchDocument } from '../frame/LaunchDocument'
import { CopySelector, countsOf, describeFollowing, LaunchBanner, LaunchSigners } from '../frame/launchParts'
import type { ContractLiveSession } from '../liveSession'
import { syncContractShare } from '../share/shareRequests'
import { useRunning } from '../useRunning'
import { ChangeRequests } from './ChangeRequests'
import { FINAL_FAILED, HostLaunch, type HostLaunchState, isFinalPending } from './HostLaunch'
import { useLeadView } from './useLeadView'

export interface ContractLiveHostViewProps {
  adapters: ContractManagerApi
  liveSession: ContractLiveSession
  groupId: string
  share: LiveContractShare
  /** The user's workspace has sent the launch. Others sign as team members, and only follow. */
  canLead?: boolean
  initialCopyId?: string | null
  onOpenLibrary?: () => void
  onStop?: () => void
  stopping?: boolean
  /** Hears whether the user signs for the host's side. */
  onRole?: (holdsRole: boolean) => void
}

const PREPARING = text('Everyone has signed this copy. Its final PDF is being prepared.')

const countSignable = ({ eligibility }: HostLaunchState) =>
  eligibility.filter(({ canSign }) => canSign).length

function describeMissingDocument({ rows, failure }: HostLaunchState): string {
  if (failure === 'final_artifact_failed') return FINAL_FAILED
  if (failure === 'final_artifact_not_ready') return PREPARING
  if (failure) return text("Couldn't load the contract. Retrying…")
  return rows?.length === 0 ? text('Waiting for the participant copies…') : text('Loading the contract…')
}

/** What there is to say about the host's own signature and the signed PDF; empty when nothing. */
function describeSigning(t: Translate, state: HostLaunchState): string {
  const count = countSignable(state)
  if (count > 1) return t('{count} copies need your signature. You sign once for all of them.', { count })
  if (count === 1) return t('1 copy needs your signature.')
  if (isFinalPending(state)) return t(PREPARING)
  if (state.rows?.find(({ id }) => id === state.selectedId)?.artifactStatus === 'failed')
    return t(FINAL_FAILED)
  const isLater = state.eligibility.some(({ reason }) => reason === 'waiting_for_other_signers')
  return isLater ? t('You sign after the others. Your turn shows here.') : ''
}

function HostActions({
  hostSigning,
  onOpenLibrary,
  children,
}: {
  hostSigning: HostLaunch
  onOpenLibrary?: () => void
  children: ReactNode
}) {
  const t = useTranslation()
  const state = useLive(hostSigning.state)
  const { rows, selectedId, loaded, isBusy } = state
  return (
    <>
      <CopySelector copies={rows ?? []} copyId={selectedId} onSelect={hostSigning.select} />
      {children}
      {onOpenLibrary && (
        <Button variant="outline" className="grow-0!" title={t('Contracts library')} onClick={onOpenLibrary}>
          <Library aria-hidden />
          <span className="@max-6xl:sr-only">{t('Contracts library')}</span>
        </Button>
      )}
      {rows?.some(({ status }) => status === 'completed') && (
        <Button variant="outline" disabled={isBusy} onClick={() => void hostSigning.downloadSignedCopy()}>
          <Download aria-hidden />
          {t('Download signed PDF')}
        </Button>
      )}
      {countSignable(state) > 0 && (
        <Button
          disabled={isBusy || loaded?.copyId !== selectedId}
          onClick={() => void hostSigning.startHostSigning()}
        >
          <PenLine aria-hidden />
          {t('Sign')}
        </Button>
      )}
    </>
  )
}

function useHostSigning({
  adapters: api,
  liveSession,
  groupId,
  canLead = false,
  ...props
}: ContractLiveHostViewProps) {
  const { roomId, sessionId } = liveSession
  const [initialCopyId] = useState(props.initialCopyId)
  const hostSigning = useRunning(
    useMemo(
      () => new HostLaunch({ api, roomId, sessionId, groupId, initialCopyId, isManager: canLead }),
      [api, roomId, sessionId, groupId, initialCopyId, canLead],
    ),
  )
  const holdsRole = useLive(hostSigning.state, ({ rows }) => rows === null || rows.length > 0)
  const tellRole = useEffectEvent((holds: boolean) => props.onRole?.(holds))
  useEffect(() => {
    tellRole(holdsRole)
    return () => tellRole(false)
  }, [holdsRole])
  return hostSigning
}

/** A shared launch for the host's side: they lead everybody through it, sign once for all, and watch the signatures come. */
export function ContractLiveHostView(props: ContractLiveHostViewProps) {
  const { adapters, liveSession, groupId, share, canLead, onStop, stopping } = props
  const t = useTranslation()
  const hostSigning = useHostSigning(props)
  const state = useLive(hostSigning.state)
  const { rows, selectedId, loaded, failure, signing, notice } = state
  const row = rows?.find(({ id }) => id === selectedId)
  const shown = loaded?.copyId === selectedId ? loaded : null
  const isLeading =
    canLead === true && (share.leaderParticipantId ?? liveSession.participantId) === liveSession.participantId
  const { onPage, onZoom, ...view } = useLeadView(share, isLeading, shown?.bytes)
  const registry = usePageRegistry()
  const [position, setPosition] = useState(0)
  const takeLead = () =>
    void syncContractShare({ groupId, page: share.page, offset: share.offset, zoom: share.zoom })
  const leadStatus = isLeading
    ? t('Everyone follows your page and zoom on their own copy.')
    : describeFollowing(t, share.leaderName, false)

  return (
    <>
      <ContractStageFrame
        {...(isLeading ? { live: t('You are leading the view') } : describeLeader(t, share.leaderName))}
        {...countsOf(row)}
        {...{ position, onPage, onZoom, onStop, stopping }}
        title={row?.title || share.title || t('Live contract')}
        meetingName={liveSession.meetingName}
        revision={row?.revision}
        page={registry.currentPage}
        pages={shown?.pages.length}
        zoom={view.zoom}
        zoomSteps={CONTRACT_ZOOM_STEPS}
        signers={rows && row && <LaunchSigners copies={rows} shown={row} hasFailed={failure !== null} />}
        banner={
          <>
            <LaunchBanner copies={rows ?? []} />
            {canLead && <ChangeRequests copies={rows ?? []} api={adapters} />}
            <Amendments text={shown?.amendments} />
          </>
        }
        notice={notice && t(notice)}
        status={describeSigning(t, state) || leadStatus}
        actions={
          <HostActions hostSigning={hostSigning} onOpenLibrary={props.onOpenLibrary}>
            {canLead && !isLeading && (
              <Button variant="outline" onClick={takeLead}>
                {t('Lead the view')}
              </Button>
            )}
          </HostActions>
        }
      >
        {shown ? (
          // Colleagues who only follow may sign, too, so they scroll as they like in between.
          <LaunchDocument {...registry} {...view} copy={shown} onScrollFraction={setPosition} />
        ) : (
          <FrameMessage isWaiting={failure !== 'final_artifact_failed'}>
            {t(describeMissingDocument(state))}
          </FrameMessage>
        )}
      </ContractStageFrame>
      {signing && (
        <HostSignDialog
          key={signing.key}
          copy={signing.copy}
          group={signing.group}
          attempt={signing.attempt}
          adapters={adapters}
          onConfirmed={hostSigning.refresh}
          onClose={hostSigning.closeSigning}
        />
      )}
    </>
  )
}
