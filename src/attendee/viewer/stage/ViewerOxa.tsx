import { oxaNoticeStatus } from '@/assistant/live/notice/aiFeaturesStatus'
import { IslandWhilePresent, StageTopDock, StageWhileShown } from '@/assistant/live/OxaPlaces'
import { useOxaState } from '@/assistant/live/session/oxaPresence'
import { lazyExtra } from '@/lib/lazy/lazyPage'

const AiFeaturesNotice = lazyExtra(() => import('@/assistant/live/notice/AiFeaturesNotice'))

/** The assistant on an attendee's stage. A broadcast has what she shows in its picture already. */
export function ViewerOxa({ isOverStream }: { isOverStream: boolean }) {
  const status = useOxaState(oxaNoticeStatus)
  if (!status) return null
  return (
    <>
      {!isOverStream && <StageWhileShown />}
      <StageTopDock>
        <IslandWhilePresent />
      </StageTopDock>
      <AiFeaturesNotice status={status} />
    </>
  )
}
