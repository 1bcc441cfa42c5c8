/*
 * Draws a choice as one large button, so a click anywhere on the card counts. Its type keeps it
 * from submitting a form that it may stand in. The icon and the arrow are hidden from screen
 * readers, which read the title, the badge and the body as the button's name.
 */
import { ArrowRight } from 'lucide-react'
import { Badge } from '@/components/ui/Badge'

export interface MfaMethodCardProps {
  icon: string
  title: string
  /**
   * Without it, or with an empty one, no badge is drawn.
   */
  badge?: string
  body: string
  onClick: () => void
}

/** One way to get codes, as a choice. */
export const MfaMethodCard = ({ icon, title, badge, body, onClick }: MfaMethodCardProps) => (
  <button
    type="button"
    onClick={onClick}
    className="group focus-ring flex w-full items-center gap-2.5 rounded-xl border border-input bg-field p-3.5 text-left sm:gap-3.5 sm:p-4 transition-colors hover:border-ring hover:bg-accent"
  >
    <span
      aria-hidden
      className="grid size-10 shrink-0 place-items-center rounded-lg bg-foreground/15 text-xl"
    >
      {icon}
    </span>
    <span className="flex min-w-0 flex-1 flex-col gap-1">
      <span className="flex flex-wrap items-center gap-x-1.5 gap-y-1 font-semibold sm:gap-x-2">
        {title}
        {badge && <Badge variant="success">{badge}</Badge>}
      </span>
      <span className="text-pretty text-muted-foreground">{body}</span>
    </span>
    <ArrowRight
      aria-hidden
      className="size-4 shrink-0 text-muted-foreground transition-transform motion-safe:group-hover:translate-x-0.5"
    />
  </button>
)
