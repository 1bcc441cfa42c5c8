/*
 * Lays out icon, title and explanation at the top of the screen picker. The words go into the
 * dialog's own title and description parts, while the badge is hidden from screen readers because
 * it only decorates.
 */
import type { LucideIcon } from 'lucide-react'
import { DialogDescription, DialogTitle } from '@/components/ui/Dialog'

function ScreenPickerIconBadge({ icon: Icon }: { icon: LucideIcon }) {
  return (
    <span
      aria-hidden
      className="grid size-11 shrink-0 place-items-center rounded-xl bg-primary text-primary-foreground shadow-lg shadow-primary/40"
    >
      <Icon className="size-5" />
    </span>
  )
}

/** The head of both faces of the picker. */
export function PickerHeading({
  icon,
  title,
  children,
}: {
  icon: LucideIcon
  title: string
  children: string
}) {
  return (
    <div className="relative flex items-center gap-4 pr-8">
      <ScreenPickerIconBadge icon={icon} />
      <div className="min-w-0">
        <DialogTitle className="text-lg">{title}</DialogTitle>
        <DialogDescription>{children}</DialogDescription>
      </div>
    </div>
  )
}
