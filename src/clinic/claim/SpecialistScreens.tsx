/*
 * Draws the centred card that a specialist sees outside the call, and the farewell built on it.
 * The card takes finished text, so whoever uses it does the translating first. The claim page
 * fills it with its form, its error or its refusal, while the farewell picks one of two wordings
 * by its variant.
 */
import { CircleCheck, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'

interface SpecialistCardProps {
  icon: LucideIcon
  title: string
  /**
   * Can hold names typed by people, so the paragraph may break inside a long word and does not
   * push the card wider.
   */
  line: string
  /**
   * A form or buttons below the text. Without them the wrapper is left out too, so no empty gap
   * stays at the bottom.
   */
  children?: ReactNode
}

/** The one card of every page that a specialist sees outside the call. */
export function SpecialistCard({ icon: Icon, title, line, children }: SpecialistCardProps) {
  return (
    <main className="grid min-h-dvh place-items-center p-4">
      <div className="flex w-full max-w-md flex-col gap-3 rounded-2xl border bg-card p-6 shadow-float motion-safe:animate-rise sm:p-10">
        <span className="mx-auto mb-2 grid size-14 place-items-center rounded-2xl border bg-muted text-highlight">
          <Icon aria-hidden className="size-6" />
        </span>
        <h1 className="text-center text-2xl font-semibold tracking-tight text-balance">{title}</h1>
        <p className="text-center text-pretty text-muted-foreground wrap-anywhere">{line}</p>
        {children && <div className="mt-4 grid">{children}</div>}
      </div>
    </main>
  )
}

/** Thanks a specialist who is not needed any more, or whose part is done. */
export function SpecialistReleasedScreen({ variant = 'released' }: { variant?: 'released' | 'left' }) {
  const t = useTranslation()
  // This wording has no way onward, while the default one ends with a button to the home page.
  if (variant === 'left') {
    const line = t("Your part in this visit is complete. You're all set, and you can close this page.")
    return <SpecialistCard icon={CircleCheck} title={t('Thanks for stepping in')} line={line} />
  }
  return (
    <SpecialistCard
      icon={CircleCheck}
      title={t('Thanks for jumping in')}
      line={t("This request for a specialist is over. You're all set, and you can close this page.")}
    >
      <Button asChild variant="outline" size="lg">
        <Link to="/">{t('Back to home')}</Link>
      </Button>
    </SpecialistCard>
  )
}
