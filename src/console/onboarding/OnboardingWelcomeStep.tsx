/*
 * Greets the host by first name, names three strengths of the product and offers to start or skip
 * the tour. It keeps no state and makes no requests: both buttons call back into the page, which
 * moves the step on or asks for confirmation before skipping.
 */
import { ArrowRight, Clapperboard, Sparkles, Users } from 'lucide-react'
import { BrandLogo } from '@/components/branding/BrandLogo'
import { Button } from '@/components/ui/Button'
import { useShortBrandName } from '@/lib/branding/WhiteLabelBrandingProvider'
import { text, useTranslation } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'

/**
 * The titles also serve as React keys, so they must differ from one another.
 */
const HIGHLIGHTS = [
  {
    Icon: Clapperboard,
    title: text('Professional Studio'),
    about: text('Broadcast-quality streaming with custom layouts'),
  },
  { Icon: Users, title: text('Engage Audiences'), about: text('Polls, Q&A, reactions, and more') },
  { Icon: Sparkles, title: text('AI-Powered Tools'), about: text('Transcription, notes, and insights') },
]

/** The greeting with which the tour begins. */
export function OnboardingWelcomeStep({ onNext, onSkip }: { onNext: () => void; onSkip: () => void }) {
  const t = useTranslation()
  const brand = useShortBrandName()
  const { user } = useAuth()
  // Takes the first word: "Jo Ann Smith" gives "Jo". An empty full_name falls through to name,
  // because || passes over empty strings too. Trimming first matters, since a leading space would
  // make the first piece empty. With no name at all the split gives one empty string, and the
  // greeting without a name is used.
  const [name] = (user?.full_name || user?.name || '').trim().split(/\s+/)
  // The skip button down here is hidden on small screens, where the one in the page's header
  // remains.
  return (
    <div className="mx-auto flex max-w-3xl flex-col items-center text-center">
      <BrandLogo size={72} className="shadow-float" />
      <h1 className="mt-6 text-3xl font-semibold text-balance wrap-anywhere">
        {name ? t('Welcome to {brand}, {name}!', { brand, name }) : t('Welcome to {brand}!', { brand })}
      </h1>
      <p className="mt-3 max-w-md text-base text-balance text-muted-foreground">
        {t('Your all-in-one platform for powerful live events, webinars, and virtual meetings')}
      </p>
      <ul className="my-8 grid w-full gap-3 text-left sm:my-10 sm:grid-cols-3 sm:gap-4">
        {HIGHLIGHTS.map(({ Icon, title, about }) => (
          <li
            key={title}
            className="flex items-center gap-4 rounded-xl border bg-card p-4 sm:flex-col sm:items-start sm:p-5"
          >
            <Icon aria-hidden className="size-10 shrink-0 rounded-lg bg-primary/15 p-2.5 text-primary" />
            <div>
              <h2 className="font-semibold sm:text-base">{t(title)}</h2>
              <p className="mt-0.5 text-muted-foreground">{t(about)}</p>
            </div>
          </li>
        ))}
      </ul>
      <div className="flex flex-wrap justify-center gap-2">
        <Button size="lg" onClick={onNext}>
          {t("Let's Get Started")}
          <ArrowRight aria-hidden />
        </Button>
        <Button size="lg" variant="ghost" className="max-sm:hidden" onClick={onSkip}>
          {t('Skip Tour')}
        </Button>
      </div>
      <p className="mt-4 text-xs text-muted-foreground">{t('Takes about 2 minutes')}</p>
    </div>
  )
}
