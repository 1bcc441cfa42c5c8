import type { ComponentProps } from 'react'
import { isWebUrl, parseUrl } from '@/lib/links/parseUrl'
import { cn } from '@/lib/look/classNames'
import { isPhoneDevice } from '@/lib/platform/phoneLayout'
import { customButtonStyle } from '@/lib/studio/customButtonStyle'

interface RoomCustomButtonLinkProps extends ComponentProps<'a'> {
  /** The room's settings for this button. */
  button: unknown
  /** It shares a row with other controls. */
  inActionLane?: boolean
}

/** The room's own call to action, as its owner has styled it. */
export function RoomCustomButtonLink({
  button,
  inActionLane = false,
  className,
  ...props
}: RoomCustomButtonLinkProps) {
  const look = customButtonStyle(button)
  if (!look) return null
  const url = parseUrl(look.url)
  return (
    <a
      href={isWebUrl(url) ? url.href : '#'}
      target="_blank"
      rel="noopener noreferrer"
      title={look.text}
      style={look.style}
      className={cn(
        'focus-ring truncate rounded-lg text-center font-semibold transition hover:brightness-110',
        inActionLane && isPhoneDevice() ? 'max-w-50 min-w-24' : 'max-w-[70vw] shrink-0',
        look.sizeClassName,
        className,
      )}
      {...props}
    >
      {look.text}
    </a>
  )
}
