/*
 * Lays out the common frame of a tool's card: icon, title, line, switch and an optional lower
 * part. It keeps no state: the caller passes the switch's position in and hears of a change
 * through the callback, so the switch moves only once the caller's own state has changed.
 */
import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { HelpTip } from '@/components/ui/HelpTip'
import { Switch } from '@/components/ui/Switch'

interface ToolCardProps {
  icon: LucideIcon
  title: string
  line: string
  help?: string
  isOn: boolean
  /** Absent while the tool cannot be switched. */
  onSwitch?: (isOn: boolean) => void
  /**
   * When this is empty or false, the lower part is left out together with its dividing line.
   */
  children?: ReactNode
}

/** One tool of the room with its switch, and under it what belongs to it. */
export function ToolCard({ icon: Icon, title, line, help, isOn, onSwitch, children }: ToolCardProps) {
  // The title also names the section and the switch for screen readers, so it should tell the
  // cards apart.
  return (
    <section aria-label={title} className="rounded-xl border bg-card">
      <div className="flex items-center gap-3 p-3">
        <span className="grid size-9 shrink-0 place-items-center rounded-lg bg-primary/15 text-primary">
          <Icon aria-hidden className="size-4.5" />
        </span>
        <div className="min-w-0 flex-1">
          <div className="flex items-center">
            <h3 className="text-sm font-semibold">{title}</h3>
            {help && <HelpTip text={help} />}
          </div>
          <p className="text-xs text-muted-foreground">{line}</p>
        </div>
        <Switch aria-label={title} checked={isOn} disabled={!onSwitch} onCheckedChange={onSwitch} />
      </div>
      {children && <div className="flex flex-col gap-3 border-t p-3">{children}</div>}
    </section>
  )
}
