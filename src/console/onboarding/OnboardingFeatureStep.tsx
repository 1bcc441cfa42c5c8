/*
 * Keeps the feature steps of the tour as data and draws one of them beside its demo. The page
 * picks an entry and passes the object itself, which is then compared by identity with the array
 * to find the first step, the last step and the current dot. The order of the array is thus the
 * order of the tour, and the page derives its step names and their number from it, so a new entry
 * lengthens the tour without further wiring.
 */
import { ArrowRight, Check, LayoutGrid, Shapes, SlidersHorizontal } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { ControlsDemo, ElementsDemo, LayoutsDemo } from './demos'

/** The steps of the tour that show the Studio, in their order. */
export const FEATURE_STEPS = [
  {
    name: text('Controls'),
    Icon: SlidersHorizontal,
    title: text('Everything at your fingertips'),
    description: text('Microphone, camera and screen sit in one bar under the stage.'),
    keyPoints: [
      text('Check how you look and sound before you go in'),
      text('Mute or stop your camera with one press'),
      text('Share a screen, a window or a tab'),
    ],
    Demo: ControlsDemo,
  },
  {
    name: text('Elements'),
    Icon: Shapes,
    title: text('Bring your audience in'),
    description: text('Elements put something to do on stage, for everyone at the same moment.'),
    keyPoints: [
      text('Ask a question and watch the votes arrive'),
      text('Chat with everyone or with one person'),
      text('See who is here and invite them on stage'),
    ],
    Demo: ElementsDemo,
  },
  {
    name: text('Layouts'),
    Icon: LayoutGrid,
    title: text('Direct the show'),
    description: text('Choose how people are arranged, and change it while you are live.'),
    keyPoints: [
      text('Gallery gives everyone the same space'),
      text('Speaker follows whoever is talking'),
      text('Side by Side sets two people next to each other'),
    ],
    Demo: LayoutsDemo,
  },
]

interface FeatureStepProps {
  /**
   * Must be an entry of FEATURE_STEPS itself. An equal copy would match nothing: no dot would be
   * wide, "Previous" would show on the first feature, and the last would say "Next".
   */
  step: (typeof FEATURE_STEPS)[number]
  /**
   * The last feature labels this button "Get Started", but the callback is the same. It is the
   * page that notices there is no further step and ends the tour.
   */
  onNext: () => void
  /**
   * The first feature offers no button for this, so it does not lead back to the account form. The
   * div around the button stays even then, because it holds the left column that keeps the dots
   * centred.
   */
  onPrevious: () => void
}

/** One feature in words, beside its demo. */
export function OnboardingFeatureStep({ step, onNext, onPrevious }: FeatureStepProps) {
  // The key points rise one after the other: the three of them wait 300, 400 and 500 ms. The page
  // mounts this component anew for each step, so the sequence plays again on every feature.
  const t = useTranslation()
  return (
    <div className="flex flex-col gap-8">
      <div className="grid items-center gap-8 md:grid-cols-2 md:gap-14">
        <div>
          <step.Icon
            aria-hidden
            className="mb-5 size-12 rounded-xl bg-brand-gradient p-3 text-white max-md:hidden"
          />
          <h1 className="text-2xl font-semibold text-balance md:text-3xl">{t(step.title)}</h1>
          <p className="mt-2 text-base text-muted-foreground">{t(step.description)}</p>
          <ul className="mt-6 flex flex-col gap-3">
            {step.keyPoints.map((point, index) => (
              <li
                key={point}
                className="flex gap-3 motion-safe:animate-rise"
                style={{ animationDelay: `${300 + index * 100}ms` }}
              >
                <Check aria-hidden className="size-5 shrink-0 rounded-full bg-success/15 p-1 text-success" />
                {t(point)}
              </li>
            ))}
          </ul>
        </div>
        <step.Demo />
      </div>
      <div className="grid grid-cols-[1fr_auto_1fr] items-center border-t pt-5">
        <div>
          {step !== FEATURE_STEPS[0] && (
            <Button variant="ghost" onClick={onPrevious}>
              {t('Previous')}
            </Button>
          )}
        </div>
        <div aria-hidden className="flex gap-1.5">
          {FEATURE_STEPS.map((other) => (
            <span
              key={other.name}
              className={cn(
                'h-1.5 rounded-full',
                other === step ? 'w-6 bg-primary' : 'w-1.5 bg-foreground/20',
              )}
            />
          ))}
        </div>
        <Button className="justify-self-end" onClick={onNext}>
          {step === FEATURE_STEPS.at(-1) ? t('Get Started') : t('Next')}
          <ArrowRight aria-hidden />
        </Button>
      </div>
    </div>
  )
}
