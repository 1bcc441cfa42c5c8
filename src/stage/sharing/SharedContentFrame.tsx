import { Maximize, Minimize, Pause } from 'lucide-react'
import { type CSSProperties, type ReactNode, useRef } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useStageFullscreen } from './useStageFullscreen'

interface SharedContentFrameProps {
  videoElement: HTMLVideoElement | null
  /** The picture's shape, once it is known. */
  aspect?: number | null
  isPhoneStage?: boolean
  isPaused?: boolean
  children: ReactNode
}

/** The frame of a shared screen: says when it is paused, and shows it full screen. */
export function SharedContentFrame({
  videoElement,
  aspect,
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
  // On a phone the frame stays larger than the picture, to leave room for zooming.
  const hugsPicture = !!aspect && !isPhoneStage
  return (
    <div
      ref={frameRef}
      className={cn('hv-share-frame', hugsPicture && 'hv-share-picture')}
      style={{ '--hv-share-aspect': aspect } as CSSProperties}
    >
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
