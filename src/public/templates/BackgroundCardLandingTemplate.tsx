/*
 * Covers a tall section with the event's picture, darkens it with a half-opaque black layer and
 * centers a card on top that holds the headline, start line, bullets and form. Speakers,
 * testimonials and logos follow below it when the event has them. The page props go whole to the
 * countdown bar and the form.
 */
import { useTranslation } from '@/lib/language/translate'
import { readLandingContent } from '../model/landing/landingContent'
import { RegistrationForm } from '../registration-form/RegistrationForm'
import type { LandingProps } from '../registration-form/registrationTypes'
import { LandingFrame } from './pieces/LandingFrame'
import {
  Bullets,
  CountdownScarcityBar,
  Picture,
  Quote,
  Section,
  SpeakerCard,
  StartLine,
} from './pieces/pieces'

/** The host's picture over the whole window, and one white card on it. */
export function BackgroundCardLandingTemplate(page: LandingProps) {
  const t = useTranslation()
  // Bullets gets its list even when that is empty, so the heading above it needs a length test of
  // its own, or it would stand over nothing.
  const { image, headline, tagline, startText, bullets, speakers, testimonials, logos } = readLandingContent(
    page.event,
  )
  // Picture, shade and card are stacked by their order alone: all three are positioned without a
  // z-index, so the later one is painted on top. Without "relative" the card would end up under
  // the shade. In the lower block, false conditions render nothing, so with no speakers, quotes or
  // logos the div is truly empty and empty:hidden removes its padding. The lengths are added so
  // that either list opens the grid: 0 quotes and 3 logos give 3.
  return (
    <LandingFrame event={page.event} tone="light" className="bg-background">
      <CountdownScarcityBar {...page} />
      <section className="landing-line relative grid min-h-[88dvh] grow place-items-center px-3 pt-28 pb-10 sm:py-20">
        <Picture src={image} className="absolute inset-0 size-full object-cover" />
        <div className="absolute inset-0 bg-black/50" />
        <div className="relative flex w-full max-w-xl flex-col gap-5 rounded-3xl bg-card p-5 shadow-2xl sm:p-10">
          <h1 className="text-3xl font-bold tracking-tight text-balance sm:text-4xl">{headline}</h1>
          {tagline && <p className="whitespace-pre-line text-muted-foreground">{tagline}</p>}
          <StartLine className="rounded-xl bg-muted p-4">{startText}</StartLine>
          {bullets.length > 0 && <h2 className="-mb-2 font-semibold">{t("What You'll Get:")}</h2>}
          <Bullets items={bullets} />
          <RegistrationForm {...page} isFrameless className="border-t pt-6" />
        </div>
      </section>
      <div className="mx-auto flex w-full max-w-5xl flex-col gap-8 px-4 py-14 empty:hidden">
        {speakers.length > 0 && (
          <Section title={t('Your Speakers')}>
            <div className="grid gap-4 sm:grid-cols-2">
              {speakers.map((person, index) => (
                <SpeakerCard key={index} person={person} />
              ))}
            </div>
          </Section>
        )}
        {testimonials.length + logos.length > 0 && (
          <div className="grid gap-4 sm:grid-cols-2">
            {testimonials.map((quote, index) => (
              <Quote key={index} {...quote} />
            ))}
            {logos.map(({ logo }, index) => (
              <Picture key={index} src={logo} alt={t('Company')} className="m-auto h-10 object-contain" />
            ))}
          </div>
        )}
      </div>
    </LandingFrame>
  )
}
