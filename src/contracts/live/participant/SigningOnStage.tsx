/*
 * Puts a participant's own copy into the contract stage frame and lets them sign it there. The
 * signing session holds the state; the component reads it live and derives from it the texts, the
 * banners, the actions and whether the document follows the leader. Zoom and scroll come from the
 * shared view until a proposal is open, when the participant gets a zoom of their own. Work in
 * progress is reported to the held share, and the texts also cover a share that the host has ended
 * meanwhile.
 */
import { use, useMemo, useRef, useState } from 'react'
import type { LiveContractShare } from '@protocol/contracts/live'
import type { ContractRecipientView } from '@protocol/contracts/records'
import { translateErrorMessage } from '@/lib/language/errorText'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { ContractShareMarksContext } from '../../core/viewer/marks/ContractShareMarksContext'
import { usePageRegistry } from '../../core/viewer/usePageRegistry'
import { describeMailing, describeObstacle, namesOfOthers } from '../../signing/page/describeCopy'
import { SigningDocument, OpenSigningDialog } from '../../signing/page/signingParts'
import { createLiveSigningSession } from '../../signing/session/createSigningSession'
import { loadedCopyOf, type SigningState } from '../../signing/session/signingState'
import { useSigningSession, useSigningFocus } from '../../signing/session/useSigningSession'
import { areProposalsOpen, canRecipientSign, isFinalReady } from '../../signing/session/viewRules'
import type { LiveContractsClient } from '../client/createLiveContractsClient'
import { ContractStageFrame } from '../frame/ContractStageFrame'
import { describeLeader, FrameMessage } from '../frame/frameParts'
import { useIsInRoom } from '../share/contractShare'
import { useFollowedView } from '../share/useFollowedView'
import { useHeldShare } from '../share/useHeldShare'
import { countsOfView, RefreshStatusButton, SignerActions, SignerBanners, SignersOfCopy } from './signerParts'

/** Long enough to read that the signature was recorded. */
const READ_FOR_MS = 4000

/**
 * The order of the checks decides the sentence: a completed copy comes first, then the
 * participant's own signature, then whatever keeps them from signing. Only when none of these
 * applies are they invited to sign.
 */
export function describeStatus(
  t: Translate,
  view: ContractRecipientView,
  isSigned: boolean,
  name?: string,
): string {
  if (view.status === 'completed') return t('Fully executed. Every signer has signed this copy.')
  const names = namesOfOthers(view, false)
  // With nobody left to name, the sentence ends after "You signed."
  if (isSigned) return names ? t('You signed. Waiting for {names}.', { names }) : t('You signed.')
  if (!canRecipientSign(view)) return t(describeObstacle({ view, isLive: true }))
  return name
    ? t('{name} is scrolling through the agreement with you. Sign whenever you are ready.', { name })
    : t('The host is scrolling through the agreement with you. Sign whenever you are ready.')
}

/**
 * Covers a copy without bytes to draw. If its view is known, the text depends on whether the final
 * document is ready; otherwise it tells of loading, then of the session's notice, and last of a
 * copy that is not available yet.
 */
function describeMissingDocument(t: Translate, state: SigningState): string {
  const view = loadedCopyOf(state)?.view
  if (view)
    return isFinalReady(view) ? t('The signed preview could not be loaded.') : t('Preparing the signed copy…')
  if (state.content.at === 'loading') return t('Loading and verifying your document…')
  return translateErrorMessage(t, state.notice?.message) || t('Your copy is not available yet.')
}

/**
 * Takes the place of the texts about following, but only while the host is still sharing. After
 * that, the news that the sharing has stopped matters more.
 */
const describeProposing = (t: Translate) => ({
  live: t('Reviewing your proposed change'),
  scrollLabel: t('Scroll freely to review your proposed change.'),
  status: t('Scroll freely while proposing. Close the proposal to follow the host again.'),
})

interface SigningOnStageProps {
  api: LiveContractsClient
  copyId: string
  share: LiveContractShare
}

/**
 * A participant's own copy on stage. It follows the leader, except while they write a proposal; in between they scroll as
 * they like, for they also sign the pages that nobody has shown them.
 */
export default function SigningOnStage({ api, copyId, share }: SigningOnStageProps) {
  const t = useTranslation()
  // The memo keeps the setup the same object between renders, so that only another copy or client
  // changes it.
  const session = useSigningSession(
    useMemo(() => ({ copyId, api, createSession: createLiveSigningSession }), [copyId, api]),
  )
  const root = useRef<HTMLElement>(null)
  useSigningFocus(session, root)
  const state = useLive(session.state)
  const registry = usePageRegistry()
  const followView = useFollowedView(share)
  const isInRoom = useIsInRoom(share.groupId)
  // How far the document is scrolled, reported by SigningDocument and passed on to the frame.
  const [position, setPosition] = useState(0)
  const [proposalZoom, setProposalZoom] = useState(1)
  const { isSigned, proposal, notice, content } = state
  const copy = loadedCopyOf(state)
  const view = copy?.view
  // Derived on each render, so a proposal left open no longer counts once the participant has
  // signed or the view closes proposals.
  const mayPropose = view !== undefined && areProposalsOpen(view) && !isSigned
  const isProposing = mayPropose && proposal.isOpen
  // Spaces alone are no draft: a form that is open but blank does not hold the share.
  const isWriting = isProposing && !proposal.isRecorded && proposal.text.trim() !== ''
  useHeldShare(state.isBusy || state.dialogKey !== null || isWriting, READ_FOR_MS)
  const zoom = isProposing ? proposalZoom : followView.zoom
  const toggleProposal = () => {
    // Starts the proposal at the zoom that is on screen. Without this copy the page would jump
    // when the form opens, and later changes by the leader do not reach it.
    setProposalZoom(followView.zoom)
    session.editProposal({ isOpen: !proposal.isOpen })
  }
  // A clause that was struck out in the meeting still stands in what they sign.
  const isDrawnOn = !!use(ContractShareMarksContext)?.strokes.length && !isSigned
  const drawingsNote = isDrawnOn && t('Drawings on the pages are not part of the contract.')
  const mailing = view && isSigned ? describeMailing(view, t) : ''
  // At most one of the two has text, since the drawings note needs an unsigned copy and the
  // mailing text a signed one.
  const note = drawingsNote || mailing
  // The drawings note replaces the usual sentence. The trim removes the space that an empty
  // mailing text leaves behind.
  const status =
    view && (drawingsNote || `${describeStatus(t, view, isSigned, share.leaderName)} ${mailing}`.trim())
  const following = isInRoom
    ? { live: describeLeader(t, share.leaderName).live, status }
    : {
        live: t('The host has stopped sharing this contract'),
        status: isSigned ? status : drawingsNote || t('It stays here until you are done.'),
      }
  // Without a copy the same message already appears in the middle of the frame, through
  // describeMissingDocument.
  const said = copy ? translateErrorMessage(t, notice?.message) : undefined

  // During a proposal the document gets no view to follow, which is what lets the participant
  // scroll freely. The page count falls back to the one in the view while the copy has no pages of
  // its own.
  return (
    <>
      <ContractStageFrame
        {...(isProposing && isInRoom ? describeProposing(t) : following)}
        {...(view && countsOfView(view))}
        {...{ zoom, position }}
        ref={root}
        title={view?.name || share.title || t('Contract')}
        page={registry.currentPage}
        pages={copy?.pages.length || view?.document.pages.length}
        signers={view && <SignersOfCopy view={view} />}
        banner={copy && <SignerBanners session={session} copy={copy} isProposing={isProposing} />}
        notice={said && note ? `${said} ${note}` : said}
        actions={
          view && <SignerActions session={session} onPropose={mayPropose ? toggleProposal : undefined} />
        }
      >
        {copy?.bytes ? (
          <SigningDocument
            {...registry}
            {...{ session, copy, zoom }}
            annotatable
            toolbar={false}
            followView={isProposing ? null : followView}
            onScrollFraction={setPosition}
          />
        ) : (
          <FrameMessage
            isWaiting={content.at === 'loading'}
            action={content.at === 'failed' && <RefreshStatusButton session={session} />}
          >
            {describeMissingDocument(t, state)}
          </FrameMessage>
        )}
      </ContractStageFrame>
      <OpenSigningDialog session={session} />
    </>
  )
}
