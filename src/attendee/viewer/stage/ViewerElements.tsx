import { Suspense, useMemo } from 'react'
import { StageQuestionCard } from '@/audience/questions/stage/StageQuestionCard'
import { toStageQuestion } from '@/audience/questions/stage/stageQuestion'
import { OnceLoaded } from '@/components/parts/OnceLoaded'
import { ElementLayer } from '@/elements/layer/ElementLayer'
import type { ElementStage } from '@/elements/layer/ElementStage'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { getTokenUserId } from '@/lib/session/tokenStore'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { useVisit } from '../useVisit'
import { viewerElementActions } from '../widgets/elementRequests'
import { QA_STAGE_ELEMENT_TYPE } from '@protocol/room/questions'

const LiveOverlayCards = lazyExtra(() => import('@/stage/overlays/stream/LiveOverlayCards'))

const ViewerAuctionView = lazyExtra(() => import('../auction/ViewerAuctionView'))

/** The stream's picture shows every element already. These are drawn over it, for attendees do something with them. */
const ANSWERED_KINDS = ['poll', 'cta', 'product_showcase', 'spin_wheel', 'lead_capture', 'checkout']

function useAttendeeStage(onOpenChat: () => void): ElementStage {
  const { attendee, room } = useVisit()
  const participantId = useMeetingState((state) => state.participantId ?? '')
  const branding = useMeetingState((state) => state.liveBrandKit)
  return useMemo(() => {
    const { roomId, meetingId, webinarId, name, email } = attendee
    return {
      view: 'attendee',
      isPlaybackAuthority: false,
      branding,
      room: { key: roomId, recordId: meetingId || null, eventId: webinarId || null },
      person: { participantId, userId: getTokenUserId() || null, name, email },
      actions: {
        ...viewerElementActions(attendee, room.socket),
        messageHost(close) {
          close()
          onOpenChat()
        },
      },
    }
  }, [attendee, room, participantId, branding, onOpenChat])
}

/** What the host has put on stage. Contracts for attendees belong here too. */
export default function ViewerElements(props: { isOverStream: boolean; onOpenChat: () => void }) {
  const { isOverStream } = props
  const stage = useAttendeeStage(props.onOpenChat)
  const active = useMeetingState(({ activeElements }) => activeElements)
  const elements = useMemo(
    () =>
      active
        .filter(({ type }) => (isOverStream ? ANSWERED_KINDS.includes(type) : type !== 'auction'))
        .map((element) => ({ element, isStaged: false })),
    [active, isOverStream],
  )
  const auction = active.find(({ type }) => type === 'auction')
  const asked = elements.find(({ element }) => element.type === QA_STAGE_ELEMENT_TYPE)?.element
  const question = useMemo(() => (asked ? toStageQuestion(asked.data) : null), [asked])
  return (
    <>
      {!isOverStream && isBuildFeatureEnabled('OVERLAYS') && (
        <Suspense>
          <LiveOverlayCards />
        </Suspense>
      )}
      <ElementLayer elements={elements} stage={stage} />
      <OnceLoaded>{auction && <ViewerAuctionView element={auction} />}</OnceLoaded>
      {/* The card is fixed to the window; inside a transformed box it keeps to the stage. */}
      <div className="pointer-events-none absolute inset-0 z-48 transform-gpu *:pointer-events-auto">
        <StageQuestionCard question={question} canClose={false} bottomOffsetPx={12} />
      </div>
    </>
  )
}
