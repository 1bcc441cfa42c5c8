import { cn } from '@/lib/look/classNames'
import { safeLink } from '@/lib/safety/safeLink'

const VIDEO_FILE = /\.(mp4|m4v|mov|webm|ogv)([?#]|$)/i

interface SceneBackgroundProps {
  url: string | undefined
  /** Shows only the first picture of a video. */
  isStill?: boolean
  className?: string
}

/** A scene's picture or silent video. It fills the positioned box around it. */
export function SceneBackground({ url, isStill = false, className }: SceneBackgroundProps) {
  const src = safeLink(url)
  if (!src) return null
  const classes = cn('absolute inset-0 size-full object-cover', className)
  if (!VIDEO_FILE.test(src)) return <img src={src} alt="" className={classes} />
  return (
    <video
      aria-hidden
      src={src}
      autoPlay={!isStill}
      preload="metadata"
      loop
      muted
      playsInline
      className={classes}
    />
  )
}
