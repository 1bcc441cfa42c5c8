import { ArrowUpRight, CalendarCheck, Coins, Users, Video } from 'lucide-react'
import { cn } from '@/lib/look/classNames'

const YELLOW = { Icon: Coins, accent: 'text-amber-600 dark:text-amber-300' }
const GRAY = { Icon: Coins, accent: 'text-muted-foreground' }

const LOOKS = new Map([
  ['host', { Icon: Video, accent: 'text-violet-600 dark:text-violet-400' }],
  ['invite', { Icon: Users, accent: 'text-success' }],
  ['attend', { Icon: CalendarCheck, accent: 'text-sky-600 dark:text-sky-400' }],
  ['signup', YELLOW],
  ['bonus', YELLOW],
  ['withdrawal', { Icon: ArrowUpRight, accent: 'text-destructive' }],
])

/** The text color of a kind of transaction, the same on every screen. Tints follow it as `bg-current/…`. */
export const accentOf = (type: string): string => (LOOKS.get(type) ?? GRAY).accent

/** The icon of a kind of transaction, on a tile of its color. */
export function ActivityIcon({ type }: { type: string }) {
  const { Icon, accent } = LOOKS.get(type) ?? GRAY
  return (
    <span className={cn('grid size-8 shrink-0 place-items-center rounded-lg bg-current/12', accent)}>
      <Icon aria-hidden className="size-4" />
    </span>
  )
}
