import { useEffect, useMemo, useRef, useSyncExternalStore } from 'react'
import { shownFrames } from '@/contracts/live/frame/framePlace'
import { isAnsweredKind } from '@/elements/layer/isAnsweredKind'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { exitFullscreen, followFullscreen, getFullscreenElement } from '@/lib/platform/fullscreen'
import { toast } from '@/lib/toasts/toast'
import { useStudioLayoutKind } from '../page/studioLayout'
import { useStudio, useStudioRole } from '../state/useStudio'

const TOAST_ID = 'covered-stage'

const isShareFullscreen = () => getFullscreenElement(document)?.matches('.hv-share-frame') === true

/**
 * Tells guests that something new is on stage, if a phone's panel or a full-screen share covers it.
 * Otherwise a poll would get no votes from them.
 */
export default function CoveredStageNotice() {
  const t = useTranslation()
  const { panels, room } = useStudio()
  const { attends } = useStudioRole()
  const isPhone = useStudioLayoutKind() !== 'desk'
  const isUnderPanel = useLive(panels, ({ isPanelOpen }) => isPanelOpen) && isPhone
  const isUnderShare = useSyncExternalStore(followFullscreen, isShareFullscreen)
  const hasContract = useLive(shownFrames, (count) => count > 0)
  const elements = useLive(room, ({ activeElements }) =>
    activeElements.filter(({ type }) => isAnsweredKind(type) || type === 'auction').map(({ id }) => id),
  )
  const offered = useMemo(() => (hasContract ? [...elements, 'contract'] : elements), [elements, hasContract])
  const known = useRef(offered)
  useEffect(() => {
    const isNew = offered.some((id) => !known.current.includes(id))
    known.current = offered
    const isCovered = isUnderPanel || isUnderShare
    if (!attends || !isCovered || offered.length === 0) toast.dismiss(TOAST_ID)
    else if (isNew)
      toast.info(t('There is something for you on stage.'), {
        id: TOAST_ID,
        // The toast stays as long as the thing on stage, so that people who look away for a while
        // still find it.
        duration: Infinity,
        action: {
          label: t('Show'),
          onClick: () => {
            if (isUnderPanel) panels.closePanel()
            if (isUnderShare) void exitFullscreen(document)
          },
        },
      })
  }, [t, panels, attends, isUnderPanel, isUnderShare, offered])
  return null
}
