/*
 * Lays out the parts of a written recap as titled cards. A section supplies the frame, the heading
 * and the entry animation and takes its body as children, which the bullet list or the action item
 * list can fill. Nothing here holds state or loads data: the lists draw what they are given, in
 * the order in which it comes.
 */
import { CalendarClock, Circle, CircleCheck, type LucideIcon, User } from 'lucide-react'
import type { ReactNode } from 'react'
import type { OxaActionItem } from '@protocol/oxa/records'
import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

interface RecapSectionProps {
  icon: LucideIcon
  title: string
  /**
   * Leaving it out and passing 0 look the same: the title then stands without a number.
   */
  count?: number
  /** In seconds. */
  delay?: number
  className?: string
  children: ReactNode
}

export const RecapSection = ({
  icon: Icon,
  title,
  count = 0,
  delay = 0,
  className,
  children,
}: RecapSectionProps) => (
  <section
    className={cn('min-w-0 rounded-xl border bg-card p-4 motion-safe:animate-rise sm:p-5', className)}
    style={{ animationDelay: `${delay}s` }}
  >
    <h2 className="mb-4 flex items-center gap-2 font-semibold">
      <Icon aria-hidden className="size-4 text-primary" />
      {title}
      {count > 0 && <Badge variant="secondary">{count}</Badge>}
    </h2>
    {children}
  </section>
)

/**
 * The index serves as the key because two entries may have the same words, and the rows hold no
 * state that could move to the wrong one.
 */
export const RecapBulletList = ({ items }: { items: readonly string[] }) => (
  <ul className="flex list-disc flex-col gap-2 pl-5 text-sm wrap-anywhere marker:text-highlight">
    {items.map((item, index) => (
      <li key={index} className="pl-1">
        {item}
      </li>
    ))}
  </ul>
)

/**
 * Missing or empty `words` draw nothing, so an item with neither owner nor due date leaves its
 * detail row empty and `empty:hidden` drops the margin as well.
 */
const Detail = ({ icon: Icon, words }: { icon: LucideIcon; words?: string }) =>
  words && (
    <Badge variant="outline">
      <Icon aria-hidden />
      <span className="truncate">{words}</span>
    </Badge>
  )

/**
 * The icons are hidden from screen readers and a struck-through line is easily missed by them, so
 * a finished item also carries a visually hidden "Done" before its text.
 */
export function RecapActionItemList({ items }: { items: readonly OxaActionItem[] }) {
  const t = useTranslation()
  return (
    <ul className="divide-y">
      {items.map(({ text, owner, due, done }, index) => (
        <li key={index} className="flex gap-2.5 py-3 text-sm first:pt-0 last:pb-0">
          {done ? (
            <CircleCheck aria-hidden className="mt-0.5 size-4 shrink-0 text-success" />
          ) : (
            <Circle aria-hidden className="mt-0.5 size-4 shrink-0 text-control" />
          )}
          <div className="min-w-0">
            <p className={cn('wrap-anywhere', done && 'text-muted-foreground line-through')}>
              {done && <span className="sr-only">{t('Done')}: </span>}
              {text}
            </p>
            <div className="mt-1.5 flex flex-wrap gap-1.5 empty:hidden">
              <Detail icon={User} words={owner} />
              <Detail icon={CalendarClock} words={due} />
            </div>
          </div>
        </li>
      ))}
    </ul>
  )
}
