/*
 * Gives the side column's panels a common heading, hint and spacing, and draws the colored dot of
 * a role.
 */
import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'

interface EditorPanelProps extends Omit<ComponentProps<'section'>, 'title'> {
  title: string
  hint?: string
  /**
   * Set on the fieldset around the children, so the browser disables every form control inside and
   * the children need not pass it on. The heading and hint stay as they are.
   */
  disabled?: boolean
}

/** One panel of the editor's side column. */
export function EditorPanel({ title, hint, disabled, className, children, ...section }: EditorPanelProps) {
  return (
    <section aria-label={title} className={cn('min-w-0 p-4', className)} {...section}>
      <h3 className="text-sm font-semibold">{title}</h3>
      {hint && <p className="mt-1 text-xs text-muted-foreground">{hint}</p>}
      <fieldset disabled={disabled} className="mt-4 flex min-w-0 flex-col gap-4">
        {children}
      </fieldset>
    </section>
  )
}

/** The color by which a role's fields are known. */
export function RoleDot({ color }: { color: string }) {
  return (
    <span
      aria-hidden
      className="size-2.5 shrink-0 rounded-full ring ring-white/30"
      style={{ background: color }}
    />
  )
}
