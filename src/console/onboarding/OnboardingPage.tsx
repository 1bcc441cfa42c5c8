/*
 * Runs the tour for new hosts: a welcome, the account form, then one step for each feature. A
 * single step number drives it all; the progress, the component in view and the end of the tour
 * are derived from it. The profile is read first, and a host who has already finished is sent to
 * the dashboard. Reaching the end and confirming a skip both go through complete, which stores the
 * flag and then leaves.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Check } from 'lucide-react'
import { useState } from 'react'
import { Navigate, useNavigate } from 'react-router'
import { BrandLogo } from '@/components/branding/BrandLogo'
import { Button } from '@/components/ui/Button'
import { authApi } from '@/lib/api/authApi'
import { useShortBrandName, useSupportAddress } from '@/lib/branding/WhiteLabelBrandingProvider'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { fillSentence } from '@/lib/language/fillSentence'
import { text, useTranslation } from '@/lib/language/translate'
import { HELP_CENTER_BASE_URL } from '@/lib/links/helpLinks'
import { createPageUrl } from '@/lib/links/pageUrl'
import { logger } from '@/lib/logging/logger'
import { cn } from '@/lib/look/classNames'
import { OnboardingAccountStep } from './OnboardingAccountStep'
import { FEATURE_STEPS, OnboardingFeatureStep } from './OnboardingFeatureStep'
import { OnboardingWelcomeStep } from './OnboardingWelcomeStep'

/**
 * These are only the names for the progress. The two components are chosen by the numbers 0 and 1
 * in the markup, so another opening step needs a branch there as well.
 */
const OPENING_STEPS = [text('Welcome'), text('Account')]
/**
 * An index in this list is a step number: two opening steps and three features make five, 0 to 4.
 */
const STEP_NAMES = [...OPENING_STEPS, ...FEATURE_STEPS.map(({ name }) => name)]

const askToSkip = () =>
  confirmDialog({
    title: text('Skip the tour?'),
    description: text('You can always find help under Support.'),
    badge: text('Quick tour'),
    confirmLabel: text('Skip tour'),
    cancelLabel: text('Continue tour'),
    tone: 'primary',
    icon: 'sparkles',
  })

/**
 * Steps count from 0 but the bar counts from 1: the account step is 1, so the bar stands at 2 / 5,
 * or 40%, and the last step fills it. The page leaves the progress out on the welcome.
 */
function OnboardingProgress({ current }: { current: number }) {
  const t = useTranslation()
  return (
    <div className="mx-auto w-full max-w-xl px-4">
      <div className="h-1 overflow-hidden rounded-full bg-foreground/10">
        <div
          className="h-full rounded-full bg-primary duration-500 motion-safe:transition-[width]"
          style={{ width: `${((current + 1) / STEP_NAMES.length) * 100}%` }}
        />
      </div>
      <ol className="mt-4 flex text-xs text-muted-foreground">
        {STEP_NAMES.map((name, step) => (
          <li
            key={name}
            aria-current={step === current ? 'step' : undefined}
            className="flex flex-1 flex-col items-center gap-1.5 aria-[current]:text-foreground"
          >
            <span
              className={cn(
                'grid size-7 place-items-center rounded-full border font-medium',
                step === current && 'border-primary bg-primary text-primary-foreground',
              )}
            >
              {step < current ? <Check aria-hidden className="size-3.5 text-success" /> : step + 1}
            </span>
            <span className="max-sm:sr-only">{t(name)}</span>
          </li>
        ))}
      </ol>
    </div>
  )
}

function HelpLine() {
  const t = useTranslation()
  const link = 'focus-ring rounded-sm font-medium text-primary hover:underline'
  // Encoded because the spaces would not be valid in the query of a mailto link.
  const subject = encodeURIComponent('Halvo Studio Onboarding Help')
  const address = useSupportAddress()
  return (
    <footer className="p-5 text-center text-xs text-muted-foreground">
      {fillSentence(t('Need help? Visit our {helpCenter} or {contactSupport}'), {
        helpCenter: (
          <a className={link} href={HELP_CENTER_BASE_URL} target="_blank" rel="noopener noreferrer">
            {t('Help Center')}
          </a>
        ),
        contactSupport: (
          <a className={link} href={`mailto:${address}?subject=${subject}`}>
            {t('Contact Support')}
          </a>
        ),
      })}
    </footer>
  )
}

/** The tour of a new host. Finishing and skipping both end it for good. */
export default function OnboardingPage() {
  const t = useTranslation()
  const brand = useShortBrandName()
  const navigate = useNavigate()
  const cache = useQueryClient()
  const [step, setStep] = useState(0)
  const { data: profile, isFetched } = useQuery({
    queryKey: ['currentUser'],
    queryFn: () => authApi.me(),
    retry: false,
  })
  // Waits for the first answer, so that a host who has finished does not see the welcome before
  // being sent on. isFetched also turns true after a failure, and with retries off one failed
  // request is enough to show the tour. Hooks must stay above this line, since it returns early.
  if (!isFetched) return null
  // Replaces the history entry, so that the back button does not return to the tour.
  if (profile?.onboarding_completed) return <Navigate to={createPageUrl('Dashboard')} replace />

  async function complete() {
    try {
      // Putting the answer in the cache lets everything that reads this key, the check above
      // included, see the new profile without another request.
      cache.setQueryData(['currentUser'], await authApi.updateMe({ onboarding_completed: true }))
    } catch (error) {
      // A failed update is only logged; the host still reaches the dashboard.
      logger.error('Failed to update user:', error)
    }
    await navigate(createPageUrl('Dashboard'), { replace: true })
  }
  const onSkip = () => void askToSkip().then((isConfirmed) => (isConfirmed ? complete() : undefined))
  // On step 3, 4 < 5 moves on; on step 4, 5 < 5 is false and the tour ends.
  const onNext = () => (step + 1 < STEP_NAMES.length ? setStep(step + 1) : void complete())
  // Has no lower bound of its own and relies on the welcome step offering no way back.
  const onPrevious = () => setStep(step - 1)
  // Step 2 gives index 0. On steps 0 and 1 the index is negative, which reads as undefined, so no
  // feature is drawn.
  const feature = FEATURE_STEPS[step - OPENING_STEPS.length]

  // The key on main changes with the step and mounts its content anew. This replays the entrance,
  // and it also drops a step's own state, such as account entries that were not saved.
  return (
    <div className="flex min-h-dvh flex-col bg-radial-[60rem_28rem_at_top] from-primary/14 to-transparent pt-[env(safe-area-inset-top)]">
      <header className="flex items-center gap-2.5 p-4 md:px-8">
        <BrandLogo size={32} />
        <span className="flex-1 text-base font-semibold tracking-tight">{brand}</span>
        <Button variant="ghost" className="text-muted-foreground" onClick={onSkip}>
          {t('Skip Tour')}
        </Button>
      </header>
      {step > 0 && <OnboardingProgress current={step} />}
      <main key={step} className="m-auto w-full max-w-5xl px-4 py-8 motion-safe:animate-rise md:px-8">
        {step === 0 && <OnboardingWelcomeStep onNext={onNext} onSkip={onSkip} />}
        {step === 1 && <OnboardingAccountStep onNext={onNext} onPrevious={onPrevious} />}
        {feature && <OnboardingFeatureStep step={feature} onNext={onNext} onPrevious={onPrevious} />}
      </main>
      <HelpLine />
    </div>
  )
}
