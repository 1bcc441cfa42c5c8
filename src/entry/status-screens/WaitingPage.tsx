import type { ComponentProps, CSSProperties, ReactNode } from 'react'
import type { OwnerBrand } from '@/lib/branding/ownerBrand'
import { isPhoneThermalGovernorEnabled } from '@/lib/platform/device'
import { WaitingRoomHeader } from '../waiting-room/screen/WaitingRoomHeader'
import './waitingPage.css'

export interface WaitingPageProps extends ComponentProps<'section'> {
  ownerBrand: OwnerBrand | null
  /** The event's colors, for the light around the card. */
  colors?: { primary: string; accent: string }
  /** What happens next; missing while nothing can be promised. */
  next?: ReactNode
  /** Below the card. */
  footer?: ReactNode
}

/**
 * The page for people who wait and will be let in by themselves. Its card says what they wait for.
 */
export function WaitingPage({ ownerBrand, colors, next, footer, children, ...card }: WaitingPageProps) {
  const light = { '--wait-primary': colors?.primary, '--wait-accent': colors?.accent }
  return (
    <main className="waiting-page" style={light as CSSProperties}>
      {!isPhoneThermalGovernorEnabled() && <div aria-hidden className="waiting-glows" />}
      <WaitingRoomHeader ownerBrand={ownerBrand} />
      <div className="m-auto flex w-full max-w-lg flex-col gap-6 px-4 pt-4 pb-20">
        <section
          className="overflow-hidden rounded-2xl border bg-card text-center shadow-float motion-safe:animate-rise"
          {...card}
        >
          <div className="flex flex-col items-center gap-6 p-6 sm:p-10">
            <div aria-hidden className="waiting-dots">
              <i />
              <i />
              <i />
            </div>
            {children}
          </div>
          {next && (
            <div
              role="status"
              className="flex items-baseline justify-center gap-3 border-t bg-muted px-6 py-4 text-left text-sm"
            >
              <span
                aria-hidden
                className="size-2 shrink-0 -translate-y-px rounded-full bg-success motion-safe:animate-breathe"
              />
              {next}
            </div>
          )}
        </section>
        {footer}
      </div>
    </main>
  )
}
