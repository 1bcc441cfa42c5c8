import { useState } from 'react'
import { trimmedTextOf, type AnyRecord } from '@protocol/fields'
import { initialsOf } from '@/lib/initials'
import { cn } from '@/lib/look/classNames'
import { sanitizeImageUrl } from '@/lib/safety/recordImages'

/** The two letters that stand for the author of a message. */
export function commentInitials({ initials, user, user_name }: AnyRecord): string {
  const given = Array.from(trimmedTextOf(initials)).slice(0, 2).join('').toUpperCase()
  return given || initialsOf(trimmedTextOf(user) || trimmedTextOf(user_name))
}

interface CommentAvatarProps {
  msg: AnyRecord
  className?: string
  textClassName?: string
  loading?: 'lazy' | 'eager'
}

/** The picture of a message's author, or their initials. */
export function CommentAvatar({ msg, className, textClassName, loading = 'lazy' }: CommentAvatarProps) {
  const address = sanitizeImageUrl(msg.avatar || msg.user_avatar)
  const [failedAddress, setFailedAddress] = useState<string | null>(null)
  const fail = () => setFailedAddress(address)
  return (
    <span
      aria-hidden
      className={cn(
        'grid size-8 shrink-0 place-items-center overflow-hidden rounded-full bg-brand-gradient select-none',
        className,
      )}
    >
      {address && address !== failedAddress ? (
        <img
          key={address}
          // A cached picture can fail before `onError` is attached.
          ref={(picture) => {
            if (picture?.complete && picture.naturalWidth === 0) fail()
          }}
          src={address}
          alt=""
          loading={loading}
          referrerPolicy="no-referrer"
          className="size-full object-cover"
          onError={fail}
        />
      ) : (
        <span className={cn('text-xs font-bold text-white', textClassName)}>{commentInitials(msg)}</span>
      )}
    </span>
  )
}
