import { useLayoutEffect, useState } from 'react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { Button } from '@/components/ui/Button'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { useTranslation } from '@/lib/language/translate'
import { forgetFailedPages, lazyPage } from '@/lib/lazy/lazyPage'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { contentRoom } from '@/stage/contentRoom'
import type { WhiteboardPanelProps } from './panel/WhiteboardPanel'
import { describeSavedWork } from './service/describeSavedWork'

const Panel = lazyPage(async () => ({ default: (await import('./panel/WhiteboardPanel')).WhiteboardPanel }))

function WhiteboardErrorFallback({ onRetry }: { onRetry: () => void }) {
  const t = useTranslation()
  return (
    <div className="absolute inset-0 grid place-items-center bg-card">
      <NoticePanel title={t('Whiteboard couldn’t open')} message={t(describeSavedWork())}>
        <Button onClick={onRetry}>{t('Try again')}</Button>
      </NoticePanel>
    </div>
  )
}

/** The whiteboard as pages hand it to the stage: loaded when it is first shown, and unable to take the meeting down. */
export function Whiteboard(props: WhiteboardPanelProps) {
  const [attempt, setAttempt] = useState(0)
  const openSince = useMeetingState(({ whiteboardSession }) => whiteboardSession._shownAt ?? null)
  useLayoutEffect(() => {
    contentRoom.patch({ boardSince: openSince })
    return () => contentRoom.patch({ boardSince: null })
  }, [openSince])
  const retry = () => {
    forgetFailedPages()
    setAttempt(attempt + 1)
  }
  return (
    <PartBoundary key={attempt} id="whiteboard" failed={<WhiteboardErrorFallback onRetry={retry} />}>
      <Panel {...props} />
    </PartBoundary>
  )
}
