/*
 * Lays out a landing page as a gradient hero over a body with the agenda on one side and the hosts
 * and registration form on the other. The texts, picture and lists come from readLandingContent,
 * while the page props are handed on whole to the countdown bar, the call to action and the form.
 * Parts without content are left out, and an empty agenda also changes the grid.
 */
import { CircleCheck } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { readLandingContent } from '../model/landing/landingContent'
import { RegistrationForm } from '../registration-form/RegistrationForm'
import type { LandingProps } from '../registration-form/registrationTypes'
import { LandingFrame } from './pieces/LandingFrame'
import { CallToAction, CountdownScarcityBar, Picture, Section, SpeakerCard, StartLine } from './pieces/pieces'

/** For events that convince by their program: the brand on top, agenda and hosts below. */
export function AgendaFirstLandingTemplate(page: LandingProps) {
  const t = useTranslation()
  // Headline, tagline and agenda items are shown as they come from the event; only the fixed
  // section titles pass through t().
  const { image, headline, tagline, startText, agenda, speakers } = readLandingContent(page.event)
  // With 0 agenda items the body is one narrow column; with 1 or more it gets a 28rem second
  // column on large screens. There minmax(0,1fr) lets the agenda shrink below its content width,
  // so a long word can't push the form out. The grid stretches the second column to the agenda's
  // height, which gives the sticky form room to travel; aligning the items to the start would take
  // that away.
  return (
    <LandingFrame event={page.event} tone="light" className="bg-muted">
      <CountdownScarcityBar {...page} />
      <section className="dark landing-gradient flex flex-col items-center gap-6 px-5 py-14 text-center text-white sm:py-20">
        <Picture
          src={image}
          className="aspect-1366/1100 w-full max-w-sm rounded-2xl object-cover shadow-2xl"
        />
        <h1 className="max-w-4xl text-4xl font-bold tracking-tight text-balance sm:text-6xl">{headline}</h1>
        {tagline && (
          <p className="max-w-2xl text-pretty whitespace-pre-line text-white/85 sm:text-lg">{tagline}</p>
        )}
        <StartLine className="rounded-2xl bg-black/20 px-4 py-2">{startText}</StartLine>
        <CallToAction
          {...page}
          className="bg-white text-(--brand-deep) inset-ring-0 hover:bg-white/90 active:bg-white/90"
        />
      </section>
      <div
        className={cn(
          'mx-auto grid w-full gap-10 px-4 py-10 sm:px-10 sm:py-16',
          agenda.length > 0 ? 'max-w-page lg:grid-cols-[minmax(0,1fr)_28rem] lg:gap-16' : 'max-w-2xl',
        )}
      >
        {agenda.length > 0 && (
          <Section title={t("What You'll Learn")}>
            <ol className="flex flex-col gap-3 *:flex *:gap-4 *:rounded-2xl *:border *:bg-card *:p-5">
              {agenda.map((item, index) => (
                <li key={index} className="font-medium">
                  <CircleCheck aria-hidden className="size-6 shrink-0 text-primary" />
                  {item}
                </li>
              ))}
            </ol>
          </Section>
        )}
        <div className="flex flex-col gap-8">
          {speakers.length > 0 && (
            <Section title={t('Meet Your Hosts')}>
              {speakers.map((person, index) => (
                <SpeakerCard key={index} person={person} />
              ))}
            </Section>
          )}
          <RegistrationForm {...page} className="lg:sticky lg:top-10" />
        </div>
      </div>
    </LandingFrame>
  )
}
