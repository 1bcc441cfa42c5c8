import { Radio } from 'lucide-react'
import { cn } from '@/lib/look/classNames'
import { streamPlatformOf } from '@/lib/streamPlatforms'

/** Each in a box of 24 × 24. */
const LOGOS: Readonly<Record<string, string>> = {
  youtube: 'M6 4.5h12a5 5 0 0 1 5 5v5a5 5 0 0 1-5 5H6a5 5 0 0 1-5-5v-5a5 5 0 0 1 5-5Zm3.8 4.2v6.6l5.7-3.3Z',
  facebook:
    'M12 1.5a10.5 10.5 0 0 0-1.6 20.9V15H7.7v-3h2.7V9.7c0-2.6 1.5-4.1 3.9-4.1l2.4.2v2.6h-1.4c-1.3 0-1.7.8-1.7 1.6v2h2.9l-.4 3h-2.5v7.4A10.5 10.5 0 0 0 12 1.5Z',
  twitch:
    'M6.5 2 3 5.5V19h4.5v3.5L11 19h3l7-7V2Zm1 1.7h11.8v7.5l-3.1 3.1h-3.1l-2.7 2.7v-2.7H7.5Zm3.8 2.6v4.6H13V6.3Zm4.3 0v4.6h1.7V6.3Z',
  linkedin:
    'M4 2h16a2 2 0 0 1 2 2v16a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V4a2 2 0 0 1 2-2Zm1 7.5V19h3V9.5Zm1.5-4.8a1.7 1.7 0 1 0 0 3.4 1.7 1.7 0 0 0 0-3.4ZM9.8 9.5V19h3v-4.7c0-1.3.4-2.4 1.8-2.4s1.5 1.3 1.5 2.5V19h3v-5.2c0-2.6-.6-4.5-3.6-4.5-1.4 0-2.4.7-2.8 1.5V9.5Z',
  x: 'M2.5 3h6l4.3 6L18 3h2.6l-6.6 7.6L21.5 21h-6l-4.6-6.4L5.3 21H2.7l7-8Zm3.5 1.8 10.4 14.4H18L7.6 4.8Z',
}

/** The logo of "x" is white, which can't be seen on a light page: it takes the text's color. */
const colorOf = (platform: string) => (platform === 'x' ? 'currentColor' : streamPlatformOf(platform).color)

/** A streaming platform's logo in its color. */
export function StreamPlatformIcon({ platform, className }: { platform: string; className?: string }) {
  const logo = LOGOS[platform]
  const classes = cn('size-4 shrink-0', platform === 'custom' && 'dark:brightness-175', className)
  if (!logo) return <Radio aria-hidden className={classes} color={colorOf(platform)} />
  return (
    <svg aria-hidden viewBox="0 0 24 24" className={classes} fill={colorOf(platform)} fillRule="evenodd">
      <path d={logo} />
    </svg>
  )
}

/** The logo on a tint of its color. */
export function StreamPlatformTile({ platform }: { platform: string }) {
  return (
    <span
      className="grid size-10 shrink-0 place-items-center rounded-xl"
      style={{ background: `color-mix(in srgb, ${colorOf(platform)} 15%, transparent)` }}
    >
      <StreamPlatformIcon platform={platform} className="size-5" />
    </span>
  )
}
