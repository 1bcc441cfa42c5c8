import { Tag } from 'lucide-react'
import { cn } from '@/lib/look/classNames'
import { CATEGORY_ICONS, type ParticipantCategory } from './RolesAndCategories'

/** A category's icon in its color, on a faint tile of the same. */
export function CategoryIcon({
  category: { icon, color },
  className,
}: {
  category: ParticipantCategory
  className?: string
}) {
  const Icon = CATEGORY_ICONS[icon] ?? Tag
  return (
    <span
      aria-hidden
      className={cn('grid size-5 shrink-0 place-items-center rounded-md', className)}
      style={{ color, backgroundColor: `${color}20` }}
    >
      <Icon className="size-3/5" />
    </span>
  )
}
