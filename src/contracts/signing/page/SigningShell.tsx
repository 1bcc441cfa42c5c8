import { type LucideIcon, ShieldCheck } from 'lucide-react'
import { type CSSProperties, type ReactNode, type Ref, useEffect, useRef } from 'react'
import { parseBrandColor } from '@/lib/branding/brandColors'
import { useTranslation } from '@/lib/language/translate'
import { brandPalette } from './brandPalette'

interface SigningShellProps {
  sender?: { senderName: string; senderCompany?: string; brandColor: string } | null
  hasShield?: boolean
  ref?: Ref<HTMLDivElement>
  children: ReactNode
}

/** Every screen of a signer: light as paper, under a bar in the sender's color, which all buttons take too. */
export function SigningShell({ sender, hasShield = true, ref, children }: SigningShellProps) {
  const t = useTranslation()
  const { brand, brandText, brandInk } = brandPalette(sender?.brandColor)
  const colors = {
    '--primary': parseBrandColor(brand),
    '--primary-foreground': parseBrandColor(brandText),
    '--ring': parseBrandColor(brandInk),
    '--brand-ink': brandInk,
  } as CSSProperties
  return (
    <div ref={ref} style={colors} className="light @container size-full bg-muted text-sm text-foreground">
      <div className="flex h-full flex-col overflow-y-auto">
        <header
          className="flex h-14 shrink-0 sideways:h-8 items-center justify-between gap-4 border-b px-4 @2xl:px-6"
          style={{ background: brand, color: brandText }}
        >
          <p className="line-clamp-2 text-base/5 font-semibold tracking-tight wrap-anywhere sideways:line-clamp-1">
            {sender?.senderCompany || sender?.senderName || t('Contract signing')}
          </p>
          <p className="flex shrink-0 items-center gap-1.5 text-xs font-medium">
            {hasShield && <ShieldCheck aria-hidden className="size-4" />}
            {t('Secured by Halvo Studio')}
          </p>
        </header>
        {children}
      </div>
    </div>
  )
}

/** A round sign in the sender's color. */
export function BrandMark({ icon: Icon }: { icon: LucideIcon }) {
  return (
    <span className="grid size-14 shrink-0 place-items-center rounded-full bg-primary/10 text-(--brand-ink) ring-8 ring-primary/5">
      <Icon aria-hidden className="size-6" />
    </span>
  )
}

interface MessageCardProps {
  icon: LucideIcon
  title: string
  /** Stands between the mark and the heading. */
  notice?: ReactNode
  /** The heading takes the focus when the card appears. */
  takesFocus?: boolean
  /** Stands under the card. */
  after?: ReactNode
  children?: ReactNode
}

/** A screen that says one thing: the steps before a document, and the ends of a link. */
export function MessageCard({ icon, title, notice, takesFocus, after, children }: MessageCardProps) {
  const heading = useRef<HTMLHeadingElement>(null)
  useEffect(() => {
    if (takesFocus) heading.current?.focus()
  }, [takesFocus])
  return (
    <main className="mx-auto flex w-full max-w-lg flex-1 flex-col items-center justify-center gap-4 px-4 pt-8 pb-[12vh] text-center sideways:py-3">
      <div className="flex w-full flex-col items-center gap-5 rounded-2xl border bg-card px-6 py-9 shadow-sm motion-safe:animate-rise @lg:p-10 sideways:gap-4 sideways:py-4">
        <BrandMark icon={icon} />
        {notice}
        <h1
          ref={heading}
          data-focus="heading"
          tabIndex={-1}
          className="mt-1 -mb-2 text-2xl font-semibold text-balance outline-none"
        >
          {title}
        </h1>
        {children}
      </div>
      {after}
    </main>
  )
}

/** The text under a card's heading. */
export const CardText = ({ children }: { children: ReactNode }) => (
  <p className="text-base text-pretty wrap-anywhere text-muted-foreground">{children}</p>
)

/** A name inside such a text. */
export const Named = ({ children }: { children: ReactNode }) => (
  <strong className="font-medium text-foreground">{children}</strong>
)
