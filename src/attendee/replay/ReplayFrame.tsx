import type { ReactNode } from 'react'
import { BrandLogo } from '@/components/branding/BrandLogo'
import { cn } from '@/lib/look/classNames'
import { RecordingBackdrop } from '@/recordings/RecordingBackdrop'

export interface ReplayFrameProps {
  /** Stands beside the logo. */
  label: string
  /** Stands at the right end of the header. */
  action?: ReactNode
  /** Gives the page its width. */
  className: string
  children: ReactNode
}

/** The page around a replay: the brand's logo above it, and the drifting ground behind. */
export function ReplayFrame({ label, action, className, children }: ReplayFrameProps) {
  return (
    <RecordingBackdrop>
      <main className={cn('mx-auto flex flex-col gap-5 px-4 pt-4 pb-12 md:px-8 md:pt-6', className)}>
        <div className="flex min-h-9 items-center gap-2.5 md:mb-3">
          <BrandLogo size={28} />
          <p className="mr-auto text-sm font-medium text-muted-foreground">{label}</p>
          {action}
        </div>
        {children}
      </main>
    </RecordingBackdrop>
  )
}
