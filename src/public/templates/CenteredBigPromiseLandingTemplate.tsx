/*
 * Stacks a landing page on one central axis: banner, logo, event type, a very large headline, a
 * small table of facts, a call to action and the form in a section of its own. The facts are
 * worked out from the event and its state before rendering; the other texts come from
 * readLandingContent. The call to action and the form both receive the full page props.
 */
import { Sparkles } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { readLandingContent } from '../model/landing/landingContent'
import { RegistrationForm } from '../registration-form/RegistrationForm'
import type { LandingProps } from '../registration-form/registrationTypes'
import { LandingFrame } from './pieces/LandingFrame'
import { CallToAction, CountdownScarcityBar, Picture, Pill, StartLine } from './pieces/pieces'

/** One promise in the largest type, and everything on one axis under it. */
export function CenteredBigPromiseLandingTemplate(page: LandingProps) {
  const t = useTranslation()
  const content = readLandingContent(page.event)
  const { person } = content
  const { is_ended: isEnded, is_evergreen: isEvergreen } = page.eventState
  // Only a literal true opens the event, so null or a missing value counts as closed. An ended
  // event is not open, whatever its setting.
  const isOpen = page.event.open_access === true && !isEnded
  const restrictedAccess = isEvergreen ? t('On demand') : t('Registration')
  // An upcoming event gives three facts; an ended or evergreen one gives two, because the empty
  // array spreads to nothing. An ended evergreen event with open_access true thus shows its type
  // and 'On demand', since isOpen is false. The translated label is the React key below, so two
  // facts must not share one.
  const facts = [
    [t('Event focus'), t(content.typeLabel)],
    ...(isEnded || isEvergreen ? [] : [[t('Best for'), t('Live attendees')]]),
    [t('Access'), isOpen ? t('No registration required') : restrictedAccess],
  ]
  // The banner's negative margin pulls the next section over it: 7rem of its 14rem height on small
  // screens. That section is "relative" so that it is painted above the picture. In the person
  // pill, filter(Boolean) drops an empty title, so a name alone gets no trailing dot.
  return (
    <LandingFrame event={page.event} tone="light" className="landing-wash">
      <CountdownScarcityBar {...page} />
      <Picture
        src={content.image}
        className="landing-banner -mb-28 h-56 w-full object-cover sm:-mb-52 sm:h-96"
      />
      <section className="relative mx-auto flex w-full max-w-5xl flex-col items-center gap-6 px-5 py-12 text-center sm:py-24">
        <Picture src={content.logo} alt={t('Logo')} className="h-10 max-w-48 object-contain" />
        <Pill className="bg-card">
          <Sparkles aria-hidden className="size-4 text-primary" />
          {t(content.typeLabel)}
        </Pill>
        <h1 className="text-[clamp(2.75rem,7.5vw,5.5rem)]/[1] font-extrabold tracking-[-0.045em] text-balance">
          {content.headline || t('Upcoming Event')}
        </h1>
        {content.subheadline && (
          <p className="max-w-2xl text-pretty whitespace-pre-line text-muted-foreground sm:text-lg">
            {content.subheadline}
          </p>
        )}
        {content.extraDescription && (
          <p className="max-w-2xl whitespace-pre-line text-muted-foreground">{content.extraDescription}</p>
        )}
        <div className="flex flex-wrap justify-center gap-2">
          <StartLine className="rounded-2xl border bg-card px-3 py-1.5">{content.startText}</StartLine>
          {person && (
            <Pill className="bg-card">{[person.name, t(person.title)].filter(Boolean).join(' · ')}</Pill>
          )}
        </div>
        <div className="w-full max-w-2xl overflow-hidden rounded-2xl border bg-card">
          <div className="landing-line h-1" />
          <dl className="grid grid-cols-3 divide-x">
            {facts.map(([label, value]) => (
              <div key={label} className="px-2 py-4">
                <dt className="text-xs text-muted-foreground">{label}</dt>
                <dd className="mt-1 text-sm font-semibold sm:text-base">{value}</dd>
              </div>
            ))}
          </dl>
        </div>
        <CallToAction {...page} className="landing-gradient text-white" />
      </section>
      <section className="grow border-t bg-card px-3 py-10 sm:py-20">
        <RegistrationForm {...page} className="mx-auto max-w-lg" />
      </section>
    </LandingFrame>
  )
}
