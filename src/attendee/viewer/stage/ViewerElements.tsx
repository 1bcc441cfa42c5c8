/*
 * Draws what the host has put on stage for an attendee, either on the live stage or over a stream
 * whose picture may already contain the cards. One list of active elements feeds it all: most go
 * to the shared element layer, while the auction, the contract and the audience question have
 * views of their own. `useAttendeeStage` supplies the layer with the person, the room and the
 * actions, and `useTakingPart` decides when cards are held back because the recorded stream shows
 * them.
 */
import { useMemo, useState } from 'react'
import { QA_STAGE_ELEMENT_TYPE } from '@protocol/room/questions'
import type { StageElement } from '@protocol/room/records'
import { toStageQuestion } from '@/audience/questions/stage/stageQuestion'
import { StageQuestionCard } from '@/audience/questions/stage/StageQuestionCard'
import { useClosedHere } from '@/audience/questions/stage/useClosedHere'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { ElementLayer } from '@/elements/layer/ElementLayer'
import type { ElementStage } from '@/elements/layer/ElementStage'
import { isAnsweredKind, isBehindAnswered } from '@/elements/layer/isAnsweredKind'
import { useReadOutElements } from '@/elements/layer/useReadOutElements'
import { PostPurchaseLayer } from '@/elements/stage/checkout/after-purchase/PostPurchaseLayer'
import { text } from '@/lib/language/text'
import { useTranslation } from '@/lib/language/translate'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { useMediaQuery } from '@/lib/look/mediaQueries'
import { getTokenUserId } from '@/lib/session/tokenStore'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import type { Addressee } from '../../room/ViewerChat'
import { useViewerSession } from '../useViewerSession'
import { viewerElementActions } from '../widgets/elementRequests'
import { TakePart } from './TakePart'

/**
 * These views are loaded apart from the main bundle, and each is mounted inside a `LoadBoundary`.
 */
const LiveOverlayCards = lazyExtra(() => import('@/stage/overlays/stream/LiveOverlayCards'))

const ViewerAuctionView = lazyExtra(() => import('../auction/ViewerAuctionView'))

const ViewerContractStage = lazyExtra(() => import('../contracts/ViewerContractStage'))

/**
 * A window 600 pixels wide matches only when upright; one of 479 or less matches in either
 * orientation.
 */
const UPRIGHT_PHONE = '(max-width: 767px) and (orientation: portrait), (max-width: 479px)'

/** The host, if they are in the room. */
function useHost(): Addressee | null {
  const t = useTranslation()
  const id = useMeetingState(({ snapshot }) => snapshot?.hostId ?? '')
  // Participants are looked up by the host's media uid, while the addressee carries `hostId`. If
  // the host is not among them, the name is empty and the general word "Host" is used.
  const name = useMeetingState(
    ({ snapshot }) => snapshot?.participants[snapshot.hostAgoraUid ?? '']?.name ?? '',
  )
  // The object keeps its identity until the id, the name or the language changes.
  // `useAttendeeStage` depends on it, so a fresh object each time would rebuild the whole stage
  // description.
  return useMemo(() => (id ? { id, name: name || t('Host') } : null), [id, name, t])
}

function useAttendeeStage(onOpenChat: () => void): ElementStage {
  const { attendee, room } = useViewerSession()
  const participantId = useMeetingState((state) => state.participantId ?? '')
  const branding = useMeetingState((state) => state.liveBrandKit)
  const hasSmallTiles = useMediaQuery(UPRIGHT_PHONE)
  const host = useHost()
  // Memoised because the element layer takes this object as a prop. `onOpenChat` is among the
  // dependencies, so a caller that passes a new function at each render undoes the saving.
  return useMemo(() => {
    const { roomId, meetingId, name, email } = attendee
    return {
      view: 'attendee',
      isPlaybackAuthority: false,
      hasSmallTiles,
      branding,
      room: { key: roomId, recordId: meetingId || null },
      person: { participantId, userId: getTokenUserId() || null, name, email },
      actions: {
        ...viewerElementActions(attendee, room.socket),
        // The card closes first, then the chat is addressed to the host, and only then opened, so
        // it appears with the right recipient. Without a host id in the snapshot, the addressee is
        // set to null.
        messageHost(close) {
          close()
          room.chat.addressee.set(host)
          onOpenChat()
        },
      },
    }
  }, [attendee, room, participantId, branding, hasSmallTiles, host, onOpenChat])
}

/**
 * Whether the stream of a recorded room shows this card. Each buyer has a checkout of their own,
 * and a contract is always drawn here.
 */
const isAlsoRecorded = ({ type }: StageElement) =>
  isAnsweredKind(type) && type !== 'checkout' && type !== 'contract'

/**
 * While a room is recorded, its stream already shows the cards. So that nobody sees them twice,
 * they are drawn here only on request.
 */
function useTakingPart(active: readonly StageElement[], isOverStream: boolean) {
  const isRecorded = useLive(
    useViewerSession().room.mirror.session,
    (session) => session?.isRecording === true,
  )
  // All three must hold: drawn over a stream, recording under way, and at least one card that the
  // stream shows too. With only a checkout on stage there is no offer, and the checkout is drawn
  // as usual.
  const isOffered = isOverStream && isRecorded && active.some(isAlsoRecorded)
  const [isOpen, setOpen] = useState(false)
  // When the offer ends, because recording stops or the last such card goes, the choice is
  // forgotten. The next offer starts closed again.
  if (isOpen && !isOffered) setOpen(false)
  // Cards are held back only while the offer stands and has not been taken up.
  return { isOffered, isOpen, setOpen, holdsBack: isOffered && !isOpen }
}

/** What the host has put on stage. */
export default function ViewerElements(props: { isOverStream: boolean; onOpenChat: () => void }) {
  const { isOverStream } = props
  const stage = useAttendeeStage(props.onOpenChat)
  const active = useMeetingState(({ activeElements }) => activeElements)
  // Gets the full list, before any filter, so it does not depend on which cards are drawn here.
  useReadOutElements(active)
  const { isOffered, isOpen, setOpen, holdsBack } = useTakingPart(active, isOverStream)
  // Over a stream only the kinds that are answered remain; elsewhere everything but the auction
  // does. The contract is dropped in both cases, since it is drawn on its own below. While cards
  // are held back, those in the recording go too: a checkout beside a recorded card still stays.
  const elements = useMemo(
    () =>
      active
        .filter(({ type }) => (isOverStream ? isAnsweredKind(type) : type !== 'auction'))
        .filter(({ type }) => type !== 'contract')
        .filter((element) => !(holdsBack && isAlsoRecorded(element)))
        .map((element) => ({ element, isStaged: false })),
    [active, isOverStream, holdsBack],
  )
  // `find` takes the first match, so one auction, one contract and one question are shown at a
  // time, whatever the list holds.
  const auction = active.find(({ type }) => type === 'auction')
  const contract = active.find(({ type }) => type === 'contract')
  const asked = active.find(({ type }) => type === QA_STAGE_ELEMENT_TYPE)
  // A stream shows the question in its picture, where the cards that are drawn here would cover it.
  const isDrawnHere = !isOverStream || elements.length > 0
  const { isClosed, close } = useClosedHere(asked)
  // The question also gives way when the attendee has closed it, or when it lies behind a card
  // that is to be answered.
  const isAsking = isDrawnHere && asked && !isClosed && !isBehindAnswered(active, asked)
  // Null leaves the card without a question. The card itself stays mounted, so only its content
  // comes and goes.
  const question = useMemo(() => (isAsking ? toStageQuestion(asked.data) : null), [asked, isAsking])
  return (
    <>
      {!isOverStream && isBuildFeatureEnabled('OVERLAYS') && (
        <LoadBoundary>
          <LiveOverlayCards />
        </LoadBoundary>
      )}
      {isOffered && <TakePart isOpen={isOpen} onChange={setOpen} />}
      {/* "Take part" would lie on the buttons that close the cards. A phone held sideways has no height to spare. */}
      <div
        className={cn('pointer-events-none absolute inset-0', isOffered && 'top-13 md:top-15 sideways:top-0')}
      >
        <ElementLayer elements={elements} stage={stage} />
      </div>
      <LoadBoundary>
        <PostPurchaseLayer />
      </LoadBoundary>
      <LoadBoundary>{auction && <ViewerAuctionView element={auction} />}</LoadBoundary>
      <LoadBoundary>{contract && <ViewerContractStage element={contract} />}</LoadBoundary>
      {/* The card is fixed to the window; inside a transformed box it keeps to the stage. */}
      <div className="pointer-events-none absolute inset-0 z-48 transform-gpu *:pointer-events-auto">
        <StageQuestionCard
          question={question}
          closeLabel={text('Close')}
          onClose={close}
          bottomOffsetPx={12}
        />
      </div>
    </>
  )
}
