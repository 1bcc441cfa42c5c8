import type { ReactNode } from 'react'
import { BrandLogo } from '@/components/branding/BrandLogo'
import { useBranding } from '@/lib/branding/WhiteLabelBrandingProvider'
import { cn } from '@/lib/look/classNames'
import { ClickBurstParticle } from '@/lib/motion/ClickBurstParticle'
import { useClickBurst } from '@/lib/motion/useClickBurst'
import './doors.css'

const SYMBOLS = ['✦', '◆', '●', '▲', '★', '⬥', '⬡', '◉', '✸', '⚡']

export interface DoorPageProps {
  /** Without one the card brings its own. */
  title?: ReactNode
  line?: ReactNode
  /** Beside the words, such as the small "Ready". */
  status?: ReactNode
  logoSize?: number
  /** Small windows leave the logo out, to make room for the step. */
  isLogoOptional?: boolean
  children: ReactNode
}

/** The page around every account door: logo, title and one card on a quiet ground. */
export function DoorPage(props: DoorPageProps) {
  const { title, line, status, logoSize = 64, isLogoOptional, children } = props
  const { isWhiteLabeled } = useBranding()
  const { particles, handleClick, removeParticle } = useClickBurst({ emojis: SYMBOLS })
  return (
    // A click on the ground only throws a few symbols; there is nothing here that the keyboard could miss.
    // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-noninteractive-element-interactions
    <main
      onClick={handleClick}
      className="relative isolate flex min-h-[calc(100dvh-env(safe-area-inset-top)-env(safe-area-inset-bottom))] flex-col items-center px-3 py-8 sm:px-6 sm:py-12"
    >
      <div aria-hidden className="door-ground -z-1" data-branded={isWhiteLabeled || undefined}>
        <span className="door-blob" />
        <span className="door-blob" />
        <span className="door-blob" />
      </div>
      <div className="door-column flex w-full max-w-[26.5rem] flex-col items-center">
        <div
          className={cn(
            'door-logo mb-5',
            isLogoOptional && 'max-sm:hidden [@media(max-height:640px)]:hidden',
          )}
        >
          <BrandLogo size={logoSize} />
        </div>
        {title && (
          <header className="mb-7 flex flex-col items-center gap-2 text-center">
            <h1 className="text-2xl font-semibold tracking-tight text-balance wrap-anywhere">{title}</h1>
            {line && <p className="text-balance text-muted-foreground">{line}</p>}
            {status}
          </header>
        )}
        {children}
      </div>
      {particles.map(({ id, ...particle }) => (
        <ClickBurstParticle key={id} {...particle} onDone={() => removeParticle(id)} />
      ))}
    </main>
  )
}
