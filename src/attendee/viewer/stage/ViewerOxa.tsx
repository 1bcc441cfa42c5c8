import { oxaNoticeStatus } from '@/assistant/live/notice/aiFeaturesStatus'
import { IslandWhilePresent, StageWhileShown } from '@/assistant/live/OxaPlaces'
import { useOxaState } from '@/assistant/live/session/oxaPresence'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { STAGE_LEVELS } from '@/stage/chrome'

const AiFeaturesNotice = lazyExtra(() => import('@/assistant/live/notice/AiFeaturesNotice'))

/** The assistant on an attendee's stage. A broadcast has what she shows in its picture already. */
export function ViewerOxa({ isOverStream }: { isOverStream: boolean }) {
  const status = useOxaState(oxaNoticeStatus)
  if (!status) return null
  return (
    <>
      {!isOverStream && <StageWhileShown />}
      <div
        className="pointer-events-none absolute inset-x-2 top-3 flex justify-center"
        style={{ zIndex: STAGE_LEVELS.featuredComment }}
      >
        <IslandWhilePresent />
      </div>
      <AiFeaturesNotice status={status} />
    </>
  )
}
