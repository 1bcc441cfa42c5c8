import { useState, type CSSProperties, type ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'
import { sanitizeImageUrl } from '@/lib/safety/recordImages'

export interface ProfilePhotoProps {
  src?: string | null
  alt?: string
  /** Initials or an icon, shown while there is no picture. */
  fallback?: ReactNode
  className?: string
  style?: CSSProperties
  fallbackClassName?: string
  fallbackStyle?: CSSProperties
}

/** The picture of a person, or what stands for it. */
export function ProfilePhoto({
  src,
  alt = '',
  fallback,
  className,
  style,
  fallbackClassName,
  fallbackStyle,
}: ProfilePhotoProps) {
  const address = sanitizeImageUrl(src)
  const [loaded, setLoaded] = useState('')
  return (
    <span
      className={cn(
        'relative inline-flex size-9 shrink-0 overflow-hidden rounded-full select-none',
        className,
      )}
      style={style}
    >
      {address && (
        <img
          key={address}
          src={address}
          alt={alt}
          referrerPolicy="no-referrer"
          hidden={loaded !== address}
          className="size-full object-cover motion-safe:animate-photo-in"
          onLoad={() => setLoaded(address)}
        />
      )}
      {loaded !== address && (
        <span
          className={cn(
            'grid size-full place-items-center bg-brand-gradient text-xs font-semibold text-white',
            fallbackClassName,
          )}
          style={fallbackStyle}
        >
          {fallback}
        </span>
      )}
    </span>
  )
}
