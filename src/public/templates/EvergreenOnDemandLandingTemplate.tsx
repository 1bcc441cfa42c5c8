/*
 * Presents a recording, or an event still to come, as a dark page whose single button gives way to
 * the registration form. The template derives the kind of page from the event, then the icon,
 * labels and time slots from that. SlotsAndForm holds the visitor's chosen time and adds it to the
 * answers when the form registers. Testimonials and questions follow below if there are any.
 */
import { ArrowRight, Check, Clock, Play } from 'lucide-react'
import { useState } from 'react'
import { listOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { formatWeekdayMoment } from '@/lib/time/formats'
import { toInstant } from '../model/eventFields'
import { readLandingContent } from '../model/landing/landingContent'
import { readRememberedRegistration } from '../model/page/registrationMemory'
import { RegistrationForm } from '../registration-form/RegistrationForm'
import type { LandingProps } from '../registration-form/registrationTypes'
import { LandingFrame } from './pieces/LandingFrame'
import { callToActionLabel, leadsToForm, Picture, Pill, Quote, Section, StartLine } from './pieces/pieces'

/** The form under the times to choose from; the chosen one goes along as an answer. */
function SlotsAndForm({ slots, ...page }: LandingProps & { slots: readonly number[] }) {
  const t = useTranslation()
  // An instant in milliseconds, or null until a time is picked. Picking is optional, and pressing
  // the chosen time again keeps it.
  const [chosen, setChosen] = useState<number | null>(null)
  // Stands between the form and the page's own handler, and returns that handler's result so the
  // form still gets it.
  const onRegister: LandingProps['onRegister'] = (values) => {
    // Compared with null and not by truthiness, because 0 is a valid instant: it gives
    // '1970-01-01T00:00:00.000Z'. With nothing chosen no selected_time key is added at all.
    const slot: Record<string, string> =
      chosen === null ? {} : { selected_time: new Date(chosen).toISOString() }
    // The slot is spread last, so it wins over an answer also named selected_time while the other
    // answers stay. Missing custom_fields spread to nothing.
    return page.onRegister({ ...values, custom_fields: { ...values.custom_fields, ...slot } })
  }
  // In RegistrationForm, onRegister has to follow the spread of page; placed before it, the page's
  // own handler would win and the chosen time would be lost.
  return (
    <div className="flex w-full max-w-lg flex-col gap-4 *:rounded-3xl *:border *:bg-black/45 *:p-5 motion-safe:animate-rise sm:*:p-8">
      {slots.length > 0 && (
        <div role="group" aria-labelledby="evergreen-slots" className="flex flex-col gap-2 text-left">
          <p id="evergreen-slots" className="mb-1 font-semibold">
            {t('Select Your Preferred Time:')}
          </p>
          {slots.map((slot) => (
            <Button
              key={slot}
              size="lg"
              variant="outline"
              aria-pressed={slot === chosen}
              className="justify-start rounded-xl px-4 aria-pressed:border-(--brand-accent) aria-pressed:bg-(--accent-deep)"
              onClick={() => setChosen(slot)}
            >
              <Clock aria-hidden />
              {formatWeekdayMoment(slot, { english: 'en-US' })}
              {slot === chosen && <Check aria-hidden className="ml-auto" />}
            </Button>
          ))}
        </div>
      )}
      <RegistrationForm {...page} onRegister={onRegister} isFrameless />
    </div>
  )
}

/** For recordings: white on the brand's gradient, and one button that reveals the form. */
export function EvergreenOnDemandLandingTemplate(page: LandingProps) {
  const t = useTranslation()
  const { event, eventState } = page
  const { image, headline, tagline, startText, testimonials, faq } = readLandingContent(event)
  // Whoever has registered on this device finds their registration, and no button that asks them to.
  const [isRevealed, setIsRevealed] = useState(() => readRememberedRegistration(event.id ?? '') !== null)
  const picksSlot = event.evergreen_cta_type === 'time_slot_picker'
  // A time that toInstant turns into null becomes an empty array, which flatMap drops. The Set
  // then removes repeats and keeps the first order: times A, unreadable, B, A leave A, B. This
  // matters below, where the instant is both the React key and the mark of the chosen button.
  // Without the picker the list is empty, so no time buttons appear.
  const slots = picksSlot
    ? [...new Set(listOf(event.evergreen_times).flatMap((time) => toInstant(time) ?? []))]
    : []
  // Hosts also choose this template for events that are still to come.
  const isLive = !picksSlot && !eventState.is_evergreen && !eventState.can_watch_replay
  // The capital letter matters: JSX would take a lowercase name for an HTML element instead of
  // this component.
  const Icon = isLive ? ArrowRight : Play
  // Used only when isLive is false; otherwise the button takes its text from callToActionLabel.
  const watchLabel = picksSlot ? t('Choose Your Time') : t('Watch Now')
  // The form shows at once for a remembered registration, for a listed visitor, or if leadsToForm
  // says the page has no form to lead to; otherwise the button comes first. Nothing here sets
  // isRevealed back to false, so once revealed the form stays mounted and keeps the chosen time.
  // The lower block has no children when there are neither testimonials nor questions, and
  // empty:hidden then removes its padding.
  return (
    <LandingFrame event={event} tone="dark" className="landing-gradient text-white">
      <Picture
        src={image}
        className="landing-banner -mb-36 h-60 w-full object-cover brightness-80 sm:-mb-64 sm:h-96"
      />
      <section className="relative flex min-h-[72dvh] grow flex-col items-center justify-center gap-6 px-4 py-14 text-center">
        {isLive ? (
          <StartLine>{startText}</StartLine>
        ) : (
          <Pill className="border-(--brand-accent) bg-(--accent-deep)">
            {picksSlot ? t('Choose Your Time') : t('Watch Instantly')}
          </Pill>
        )}
        <h1 className="max-w-4xl text-4xl font-bold tracking-tight text-balance sm:text-7xl">{headline}</h1>
        {tagline && (
          <p className="max-w-2xl text-pretty whitespace-pre-line text-white/85 sm:text-lg">{tagline}</p>
        )}
        {isRevealed || page.isListed || !leadsToForm(page) ? (
          <SlotsAndForm {...page} slots={slots} />
        ) : (
          <Button
            size="lg"
            className="mt-2 h-16 gap-3 rounded-full bg-linear-to-r from-(--accent-deep) to-(--brand-deep) px-10 text-lg font-semibold text-white shadow-2xl ring-2 ring-white/60"
            onClick={() => setIsRevealed(true)}
          >
            <Icon aria-hidden className="size-5 fill-current" />
            {isLive ? callToActionLabel(page, t) : watchLabel}
          </Button>
        )}
      </section>
      <div className="mx-auto flex w-full max-w-4xl flex-col gap-14 px-4 pb-20 empty:hidden">
        {testimonials.length > 0 && (
          <Section title={t('What Others Are Saying')}>
            <div className="grid gap-4 sm:grid-cols-2">
              {testimonials.map((quote, index) => (
                <Quote key={index} {...quote} />
              ))}
            </div>
          </Section>
        )}
        {faq.length > 0 && (
          <Section title={t('Frequently Asked Questions')}>
            {faq.map(({ question, answer }, index) => (
              <article key={index} className="rounded-2xl border bg-black/15 p-6">
                <h3 className="font-semibold">{question}</h3>
                <p className="mt-2 text-white/85">{answer}</p>
              </article>
            ))}
          </Section>
        )}
      </div>
    </LandingFrame>
  )
}
