import { Avatar } from 'radix-ui'
import type { CSSProperties, ReactNode } from 'react'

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
  const address = sanitizeImageUrl(src) || undefined
  return (
    <Avatar.Root
      className={cn(
        'relative inline-flex size-9 shrink-0 overflow-hidden rounded-full select-none',
        className,
      )}
      style={style}
    >
      <Avatar.Image
        key={address ?? 'no-photo'}
        src={address}
        alt={alt}
        referrerPolicy="no-referrer"
        className="size-full object-cover motion-safe:animate-photo-in"
      />
      <Avatar.Fallback
        className={cn(
          'grid size-full place-items-center bg-brand-gradient text-xs font-semibold text-white',
          fallbackClassName,
        )}
        style={fallbackStyle}
      >
        {fallback}
      </Avatar.Fallback>
    </Avatar.Root>
  )
}
