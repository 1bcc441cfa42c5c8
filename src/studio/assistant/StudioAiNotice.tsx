/*
 * Feeds the shared notice of AI features with the studio's state. The status comes from the
 * caller; the side panel, the layout and the role are read here.
 */
import AiFeaturesNotice from '@/assistant/live/notice/AiFeaturesNotice'
import type { AiFeaturesStatus } from '@/assistant/live/notice/aiFeaturesStatus'
import { useLive } from '@/lib/live/useLive'
import { requestNotetakerOff } from '../captions/service/notetaker'
import { useStudioLayoutKind } from '../page/studioLayout'
import { useStudio, useStudioRole } from '../state/useStudio'

/** The notice of AI features. It waits while a side panel covers the page. */
export default function StudioAiNotice({ status }: { status: AiFeaturesStatus }) {
  const studio = useStudio()
  const { canManage } = useStudioRole()
  const isPanelOpen = useLive(studio.panels, (panels) => panels.isPanelOpen)
  // A panel beside a desk page leaves room for the notice, so there it is not made quiet.
  const isDesk = useStudioLayoutKind() === 'desk'
  return (
    <AiFeaturesNotice
      status={status}
      quiet={isPanelOpen && !isDesk}
      onRequestOff={() => requestNotetakerOff(studio)}
      canTurnOff={canManage}
    />
  )
}
