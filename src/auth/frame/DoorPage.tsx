import type { CSSProperties, ReactNode } from 'react'
import { BrandLogo } from '@/components/branding/BrandLogo'
import { cn } from '@/lib/classNames'
import { ClickBurstParticle } from '@/lib/motion/ClickBurstParticle'
import { useClickBurst } from '@/lib/motion/useClickBurst'
import './doors.css'

const SYMBOLS = ['✦', '◆', '●', '▲', '★', '⬥', '⬡', '◉', '✸', '⚡']

interface Blob {
  readonly size: string
  readonly time: string
  readonly tint: string
  readonly place: CSSProperties
}

const BLOBS: readonly Blob[] = [
  { size: '900px', time: '22s', tint: 'rgb(106 31 191 / 0.22)', place: { left: '-16%', top: '-8%' } },
  { size: '760px', time: '28s', tint: 'rgb(0 200 83 / 0.10)', place: { right: '-12%', bottom: '-26%' } },
  { size: '640px', time: '24s', tint: 'rgb(6 182 212 / 0.10)', place: { right: '2%', top: '-22%' } },
]

const blobStyle = ({ size, time, tint, place }: Blob): CSSProperties =>
  ({ '--size': size, '--time': time, '--tint': tint, ...place }) as CSSProperties

export interface DoorPageProps {
  /** Without one the card brings its own. */
  title?: ReactNode
  line?: ReactNode
  /** Beside the words, such as the small "Ready". */
  status?: ReactNode
  logoSize?: number
  /** A small window needs its room for the step that is shown. */
  isLogoOptional?: boolean
  children: ReactNode
}

/** The page around every account door: logo, title and one card on a quiet ground. */
export function DoorPage(props: DoorPageProps) {
  const { title, line, status, logoSize = 64, isLogoOptional, children } = props
  const { particles, handleClick, removeParticle } = useClickBurst({ emojis: SYMBOLS })
  return (
    // A click on the ground only throws a few symbols; there is nothing here that the keyboard could miss.
    // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-noninteractive-element-interactions
    <main
      onClick={handleClick}
      className="relative isolate flex min-h-[calc(100dvh-env(safe-area-inset-top)-env(safe-area-inset-bottom))] flex-col items-center px-3 py-8 sm:px-6 sm:py-12"
    >
      <div aria-hidden className="door-ground -z-1">
        {BLOBS.map((blob) => (
          <span key={blob.size} className="door-blob" style={blobStyle(blob)} />
        ))}
      </div>
      <div className="my-auto flex w-full max-w-[26.5rem] flex-col items-center">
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
