import { X } from 'lucide-react'
import { domMax, LazyMotion, m, MotionConfig } from 'motion/react'
import type { ReactNode, Ref } from 'react'
import type { OxaWorkspaceView } from '@protocol/oxa/workspace'
import { onFirstClick } from '@/components/actions/onFirstClick'
import { cn } from '@/lib/look/classNames'
import { OXA_VIEW_ICONS } from '../../face/viewIcons'

/** Shows a control while its `group` is under the pointer or it has the focus; on touch screens always. */
export const SHOWN_ON_HOVER =
  'opacity-0 transition-opacity group-hover:opacity-100 focus-visible:opacity-100 pointer-coarse:opacity-70'

/** Lets the entries inside come, go and glide, unless the person prefers less motion. */
export const WorkspaceMotion = ({ children }: { children: ReactNode }) => (
  <LazyMotion features={domMax}>
    <MotionConfig reducedMotion="user">{children}</MotionConfig>
  </LazyMotion>
)

/** A row that slides in and collapses when it goes. */
export const WorkspaceRow = ({
  className,
  children,
  ref,
}: {
  className: string
  children: ReactNode
  ref?: Ref<HTMLLIElement>
}) => (
  <m.li
    ref={ref}
    initial={{ opacity: 0, y: 6 }}
    animate={{ opacity: 1, y: 0 }}
    exit={{ opacity: 0, height: 0, overflow: 'hidden' }}
    transition={{ duration: 0.2 }}
  >
    <div className={cn('group mb-1.5 flex items-start gap-2.5 rounded-xl border px-3 py-2.5', className)}>
      {children}
    </div>
  </m.li>
)

export const RemoveButton = ({
  label,
  onClick,
  className,
}: {
  label: string
  onClick: () => void
  className?: string
}) => (
  <button
    type="button"
    aria-label={label}
    className={cn(
      'focus-ring grid size-5 shrink-0 place-items-center rounded-full hover:bg-current/12 pointer-coarse:size-7',
      SHOWN_ON_HOVER,
      className,
    )}
    // After a removal the next entry is under the pointer, so only the first click of a double
    // click counts.
    onClick={onFirstClick(onClick)}
  >
    <X aria-hidden className="size-3.5" />
  </button>
)

/** Says what an empty view is for. */
export function EmptyViewHint({ view, children }: { view: OxaWorkspaceView; children: ReactNode }) {
  const Icon = OXA_VIEW_ICONS[view]
  return (
    <div className="flex flex-col items-center gap-3 px-4 py-8 text-center">
      <span className="grid size-11 -rotate-6 place-items-center rounded-xl border border-highlight/30 bg-linear-to-br from-highlight/25 to-cyan-400/10 text-violet-700 dark:text-violet-200">
        <Icon aria-hidden className="size-5 rotate-6" />
      </span>
      <p className="max-w-72 text-sm text-balance text-muted-foreground">{children}</p>
    </div>
  )
}
