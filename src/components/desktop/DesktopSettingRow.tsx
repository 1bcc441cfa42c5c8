/*
 * Lays out a single setting with its icon, title, shortcut keys and hint, and places whatever
 * controls it is given beside them. It holds no state, and on a narrow panel the controls wrap
 * below the text.
 */
import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'

interface DesktopSettingRowProps {
  Icon: LucideIcon
  title: string
  hint: string
  /**
   * Each text becomes one key cap and also serves as its React key, so a row must not list the
   * same text twice.
   */
  keys: string[]
  children: ReactNode
}

/** One setting of the desktop app: what it is on the left, its controls on the right. */
export function DesktopSettingRow({ Icon, title, hint, keys, children }: DesktopSettingRowProps) {
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-3 p-4">
      <Icon aria-hidden className="size-5 shrink-0 text-muted-foreground" />
      <div className="min-w-52 flex-1">
        <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
          <h4 className="text-sm font-medium">{title}</h4>
          <ShortcutKeys keys={keys} />
        </div>
        <p className="mt-0.5 text-sm text-muted-foreground">{hint}</p>
      </div>
      <div className="ml-auto flex flex-wrap items-center gap-2">{children}</div>
    </div>
  )
}

/** Keyboard shortcuts as key caps. */
function ShortcutKeys({ keys }: { keys: string[] }) {
  // Hidden where the main pointer is coarse, as on a touch screen.
  return (
    <span className="flex gap-1 pointer-coarse:hidden">
      {keys.map((key) => (
        <kbd
          key={key}
          className="rounded-md border border-b-2 bg-muted px-1.5 font-sans text-xs leading-4.5 text-muted-foreground"
        >
          {key}
        </kbd>
      ))}
    </span>
  )
}
