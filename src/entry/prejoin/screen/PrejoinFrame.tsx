/*
 * Lays out the page in which the prejoin screen is shown as `children`. The session type is looked
 * up once; its theme goes onto the root element as `data-theme`, and its label goes to the
 * taglines that run below the content. Which taglines run depends on the audience flags instead,
 * which are collected by the rest parameter and handed on unread.
 */
import { useState, type ReactNode } from 'react'
import { useOwnerBrandTitle, type OwnerBrand } from '@/lib/branding/ownerBrand'
import { useTranslation } from '@/lib/language/translate'
import { OwnerHeader } from '../../OwnerHeader'
import { ClickParticles } from './ClickParticles'
import { sessionLookOf, taglinesFor } from './sessionLooks'
import './prejoin.css'

interface PrejoinFrameProps {
  sessionType: string
  ownerBrand?: OwnerBrand | null
  isClinicVisit?: boolean
  watches?: boolean
  children: ReactNode
}

/**
 * The list is rendered twice in a row, so every tagline occurs two times and the index has to
 * serve as key. The label is translated before it is put in capitals, because the capitals must be
 * those of the translated word.
 */
function PrejoinTaglineMarquee({ label, taglines }: { label: string; taglines: string[] }) {
  const t = useTranslation()
  return (
    <div aria-hidden className="pointer-events-none overflow-hidden pt-2 pb-6 select-none">
      <div className="prejoin-taglines">
        {[...taglines, ...taglines].map((tagline, index) => (
          <span key={index}>{t(tagline, { label: t(label).toLocaleUpperCase() })}</span>
        ))}
      </div>
    </div>
  )
}

const PrejoinDecorShape = () => (
  <div aria-hidden className="prejoin-shape prejoin-gradient pointer-events-none -z-10 max-lg:invisible">
    <div>
      <div className="prejoin-gradient" />
    </div>
  </div>
)

/** The page around the prejoin screen, in the colors of its kind of session. */
export function PrejoinFrame({ sessionType, ownerBrand = null, children, ...audience }: PrejoinFrameProps) {
  const { label, theme } = sessionLookOf(sessionType)
  // State instead of a plain ref: setting it renders again once the root element exists, so
  // `ClickParticles` gets null on the first render and the element right after.
  const [backdrop, setBackdrop] = useState<HTMLElement | null>(null)
  useOwnerBrandTitle(ownerBrand)
  return (
    <div
      ref={setBackdrop}
      data-theme={theme}
      className="prejoin relative isolate flex min-h-dvh flex-col overflow-clip pt-[env(safe-area-inset-top)] pb-[env(safe-area-inset-bottom)]"
    >
      <PrejoinDecorShape />
      <OwnerHeader ownerBrand={ownerBrand} />
      <main className="flex flex-1 flex-col items-center px-4 pb-6 sm:justify-center sm:px-8">
        {children}
      </main>
      <PrejoinTaglineMarquee label={label} taglines={taglinesFor(audience)} />
      <ClickParticles backdrop={backdrop} />
    </div>
  )
}
