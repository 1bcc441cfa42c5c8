import { Maximize, Minimize, Pause } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { useStageFullscreen } from './useStageFullscreen'

interface SharedContentFrameProps {
  videoElement: HTMLVideoElement | null
  isPhoneStage?: boolean
  isPaused?: boolean
  children: ReactNode
}

/** The frame of a shared screen: says when it is paused, and shows it full screen. */
export function SharedContentFrame({
  videoElement,
  isPhoneStage,
  isPaused,
  children,
}: SharedContentFrameProps) {
  const t = useTranslation()
  const frameRef = useRef<HTMLDivElement>(null)
  const { isFullscreen, toggleFullscreen } = useStageFullscreen(frameRef, videoElement, {
    lockLandscape: isPhoneStage,
  })
  const label = isFullscreen ? t('Exit fullscreen') : t('Fullscreen')
  const Icon = isFullscreen ? Minimize : Maximize
  return (
    <div ref={frameRef} className="absolute inset-0">
      {children}
      {isPaused && (
        <div role="status" className="hv-stage-notices">
          <p className="hv-stage-pill">
            <Pause aria-hidden className="size-4 text-stage-warning" />
            {t('Frozen for you')}
          </p>
        </div>
      )}
      <button
        type="button"
        title={label}
        aria-label={label}
        className="hv-stage-button hv-share-corner focus-ring"
        onClick={toggleFullscreen}
      >
        <Icon aria-hidden className="size-4" />
      </button>
    </div>
  )
}
