import type { ReactNode } from 'react'
import { HostLogo } from '@/components/branding/HostLogo'
import { cn } from '@/lib/look/classNames'
import { RecordingBackdrop } from '@/recordings/RecordingBackdrop'

export interface ReplayFrameProps {
  /** The host's own brand, if they have one. Missing until it is known. */
  ownerBrand: object | null | undefined
  /** Stands beside the logo. */
  label: string
  /** Stands at the right end of the header. */
  action?: ReactNode
  /** Gives the page its width. */
  className: string
  children: ReactNode
}

/** The page around a replay: the host's logo above it, and the drifting ground behind. */
export function ReplayFrame({ ownerBrand, label, action, className, children }: ReplayFrameProps) {
  return (
    <RecordingBackdrop>
      <main className={cn('mx-auto flex flex-col gap-5 px-4 pt-4 pb-12 md:px-8 md:pt-6', className)}>
        <div className="flex min-h-9 items-center gap-2.5 md:mb-3">
          {ownerBrand === undefined ? (
            <span className="size-7" />
          ) : (
            <HostLogo ownerBrand={ownerBrand} size={28} />
          )}
          <p className="mr-auto text-sm font-medium text-muted-foreground">{label}</p>
          {action}
        </div>
        {children}
      </main>
    </RecordingBackdrop>
  )
}
