/*
 * Shows a shared launch to the host's side, who can sign it, download a signed copy and, if
 * allowed, lead the view. `useHostLaunch` lists the rows and loads the document of the selected
 * copy, and the view lays both out in the frame. `HostActions` passes clicks on to a single
 * `HostLaunch`, whose live state holds the open signing, the busy flag and the notice. Rows go
 * stale when somebody signs, so the launch is refreshed after a confirmed signature, when the
 * signing dialog closes, and when a signing finds no copy that waits.
 */
import { Download, Library, PenLine } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import type { LiveContractShare } from '@protocol/contracts/live'
import { Button } from '@/components/ui/Button'
import { type Translate, text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { describeContractFailure } from '../../core/messages/describeContractFailure'
import { usePageRegistry } from '../../core/viewer/usePageRegistry'
import { CONTRACT_ZOOM_STEPS } from '../../core/viewer/viewPosition'
import { HostSignDialog } from '../../host-signing/HostSignDialog'
import { ContractStageFrame } from '../frame/ContractStageFrame'
import { Amendments, describeLeader, FrameMessage } from '../frame/frameParts'
import { LaunchDocument, type LiveCopyDocument } from '../frame/LaunchDocument'
import { CopySelector, countsOf, describeFollowing, LaunchBanner, LaunchSigners } from '../frame/launchParts'
import { editionOf } from '../launchCopies'
import type { ContractLiveSession } from '../liveSession'
import { syncContractShare } from '../share/shareRequests'
import { useHeldShare } from '../share/useHeldShare'
import { useLaunch } from '../useLaunch'
import { ChangeRequests } from './ChangeRequests'
import { FINAL_FAILED, HostLaunch, type HostRow, listHostRows } from './HostLaunch'
import { awaitsFinal, loadCopyDocument } from './loadCopyDocument'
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

type Launch = ReturnType<typeof useHostLaunch>

/**
 * Before the rows have loaded, `copies` is undefined and counts as empty. A row without an
 * eligibility answer is not signable either.
 */
const listSignable = ({ copies = [] }: Launch) => copies.filter(({ eligibility }) => eligibility?.canSign)

/** Whether the copy is completed while an earlier document stands in for its signed PDF. */
const isFinalPending = (copy: HostRow | undefined, shown: LiveCopyDocument | undefined) =>
  copy !== undefined && awaitsFinal(copy) && !shown?.isFinal

/**
 * The result is still to be translated by the caller. A failure goes before the loading texts, and
 * an unknown code is described as a retry.
 */
function describeMissingDocument({ copies, failure }: Launch): string {
  if (failure === 'final_artifact_failed') return FINAL_FAILED
  if (failure === 'final_artifact_not_ready') return PREPARING
  if (failure) return text("Couldn't load the contract. Retrying…")
  // An empty list has been loaded and has no copies yet; undefined means that it is still loading.
  return copies?.length === 0 ? text('Waiting for the participant copies…') : text('Loading the contract…')
}

/** What there is to say about the host's own signature and the signed PDF; empty when nothing. */
function describeSigning(t: Translate, launch: Launch): string {
  // The first match wins: the user's own signature, then the final PDF of the selected copy, then
  // the reasons why the user can't sign.
  const { copies, copy, shown } = launch
  const signable = listSignable(launch)
  const count = signable.length
  // A copy that was amended for one client is signed by itself.
  const isOneText = new Set(signable.map(({ revision }) => revision)).size === 1
  // Signable copies at revisions 2, 2 and 3 make a set of two, so the sentence leaves out that one
  // signature covers them all. At 2, 2 and 2 it is promised.
  if (count > 1 && !isOneText) return t('{count} copies need your signature.', { count })
  if (count > 1) return t('{count} copies need your signature. You sign once for all of them.', { count })
  if (count === 1) return t('1 copy needs your signature.')
  if (isFinalPending(copy, shown)) return t(PREPARING)
  if (copy?.artifactStatus === 'failed') return t(FINAL_FAILED)
  // Looks through all copies, not just the selected one. As a departed signer is asked about
  // first, that reason wins where copies differ.
  const isRefusedFor = (reason: string) => copies?.some(({ eligibility }) => eligibility?.reason === reason)
  if (isRefusedFor('signer_has_left')) return t(describeContractFailure('signer_has_left').sentence)
  // The empty string lets the caller fall back to its sentence about who leads.
  return isRefusedFor('waiting_for_other_signers')
    ? t('You sign after the others. Your turn shows here.')
    : ''
}

function HostActions({
  launch,
  actions,
  onOpenLibrary,
  children,
}: {
  launch: Launch
  actions: HostLaunch
  onOpenLibrary?: () => void
  children: ReactNode
}) {
  const t = useTranslation()
  const isBusy = useLive(actions.state, (state) => state.isBusy)
  const { copies = [], copy, shown, select, refresh } = launch
  // Also clears the notice, which would otherwise stay on beside a copy that it is not about.
  const choose = (copyId: string) => {
    select(copyId)
    actions.state.patch({ notice: '' })
  }
  // Prefers the selected copy, then takes the first completed one. If the selected copy is still
  // out for signing and the second of the list is completed, the second is offered.
  const signedCopy = [copy, ...copies].find((one) => one?.status === 'completed')
  /** Also shows the copy, which may be another participant's than the one on the screen. */
  const download = (signed: HostRow) => {
    // Has to come before the download: it clears the notice, so choosing afterwards could wipe out
    // the message about the result.
    choose(signed.id)
    void actions.downloadSignedCopy(signed)
  }
  const sign = async (selected: HostRow) => {
    // Signing starts only if the document on the screen belongs to the row's current edition, so
    // that users sign what they have in front of them. Otherwise the click does nothing.
    const isCurrent = shown?.edition === editionOf(selected)
    // False means that no copy waits for this user any more, hence the refresh. A failed check
    // returns true and leaves a notice instead.
    if (isCurrent && !(await actions.startHostSigning(copies, selected))) refresh()
  }
  return (
    <>
      <CopySelector copies={copies} copyId={copy?.id} onSelect={choose} />
      {children}
      {onOpenLibrary && (
        <Button variant="outline" className="grow-0!" title={t('Contracts library')} onClick={onOpenLibrary}>
          <Library aria-hidden />
          <span className="@max-6xl:sr-only">{t('Contracts library')}</span>
        </Button>
      )}
      {signedCopy && (
        <Button variant="outline" disabled={isBusy} onClick={() => download(signedCopy)}>
          <Download aria-hidden />
          {t('Download signed PDF')}
        </Button>
      )}
      {copy && listSignable(launch).length > 0 && (
        <Button disabled={isBusy || !shown} onClick={() => void sign(copy)}>
          <PenLine aria-hidden />
          {t('Sign')}
        </Button>
      )}
    </>
  )
}

function useHostLaunch({
  adapters: api,
  liveSession,
  groupId,
  canLead = false,
  ...props
}: ContractLiveHostViewProps) {
  const { roomId, sessionId } = liveSession
  // `canLead` is part of the key because it decides which list is asked for: all copies of the
  // workspace, or those that the user signs.
  const launch = useLaunch<HostRow>({
    queryKey: ['host', groupId, canLead],
    sessionId,
    initialCopyId: props.initialCopyId,
    list: (signal) => listHostRows(api, { roomId, sessionId }, { groupId, isManager: canLead }, signal),
    load: (row, shown, signal) => {
      // Only this one reason marks somebody who doesn't sign. A user who waits for other signers
      // counts as a signer, and so does a row without an answer.
      const isSigner = row.eligibility?.reason !== 'recipient_not_authorized'
      return loadCopyDocument({ api, row, isSigner, isManager: canLead, shown, signal })
    },
    awaitsFinal: isFinalPending,
  })
  // Undefined is not 0, so the role is assumed while the rows load. Only a loaded, empty list
  // denies it.
  const holdsRole = launch.copies?.length !== 0
  // An effect event calls the newest `onRole` without being a dependency, so a new callback from
  // the parent doesn't run the effect again.
  const tellRole = useEffectEvent((holds: boolean) => props.onRole?.(holds))
  useEffect(() => {
    tellRole(holdsRole)
    // Withdraws the role when the view goes away. It also runs before a changed value is reported,
    // so the callback can hear false twice in a row.
    return () => tellRole(false)
  }, [holdsRole])
  return launch
}

/** A shared launch for the host's side: they lead everybody through it, sign once for all, and watch the signatures come. */
export function ContractLiveHostView(props: ContractLiveHostViewProps) {
  const { adapters, liveSession, groupId, share, canLead, onStop, stopping } = props
  const t = useTranslation()
  const launch = useHostLaunch(props)
  const { copies = [], copy, shown, failure } = launch
  // Kept in state because it remembers the signing attempts and their uploads; a new object at
  // each render would lose them. It goes on with the `adapters` of the first render.
  const [actions] = useState(() => new HostLaunch(adapters))
  const { signing, notice } = useLive(actions.state)
  useHeldShare(signing !== null)
  // A share that names no leader counts as led by the user, provided that `canLead` is set. If it
  // names 'b' and the user is 'a', the user follows.
  const isLeading =
    canLead === true && (share.leaderParticipantId ?? liveSession.participantId) === liveSession.participantId
  const { onPage, onZoom, ...view } = useLeadView(share, isLeading, shown?.bytes)
  const registry = usePageRegistry()
  // Reported by the document as it scrolls, and handed to the frame.
  const [position, setPosition] = useState(0)
  // Sends the share's present page, offset and zoom back unchanged, so that taking the lead asks
  // for no jump. `isLeading` turns true only once the share names the user as leader.
  const takeLead = () =>
    void syncContractShare({ groupId, page: share.page, offset: share.offset, zoom: share.zoom })
  // Refreshes after a cancelled signing too, as the rows may have changed while the dialog was
  // open.
  const closeSigning = () => {
    actions.state.patch({ signing: null })
    launch.refresh()
  }
  // Shown only while `describeSigning` has nothing to say.
  const leadStatus = isLeading
    ? t('Everyone follows your page and zoom on their own copy.')
    : describeFollowing(t, share.leaderName, false)

  return (
    <>
      <ContractStageFrame
        {...(isLeading ? { live: t('You are leading the view') } : describeLeader(t, share.leaderName))}
        {...countsOf(copy)}
        {...{ position, onPage, onZoom, onStop, stopping }}
        title={copy?.title || share.title || t('Live contract')}
        meetingName={liveSession.meetingName}
        revision={copy?.revision}
        page={registry.currentPage}
        pages={shown?.pages.length}
        zoom={view.zoom}
        zoomSteps={CONTRACT_ZOOM_STEPS}
        signers={copy && <LaunchSigners copies={copies} shown={copy} hasFailed={failure !== null} />}
        banner={
          <>
            <LaunchBanner copies={copies} />
            {canLead && <ChangeRequests copies={copies} api={adapters} />}
            <Amendments text={shown?.amendments} />
          </>
        }
        notice={notice && t(notice)}
        status={describeSigning(t, launch) || leadStatus}
        actions={
          <HostActions launch={launch} actions={actions} onOpenLibrary={props.onOpenLibrary}>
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
            {t(describeMissingDocument(launch))}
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
          onConfirmed={launch.refresh}
          onClose={closeSigning}
        />
      )}
    </>
  )
}
