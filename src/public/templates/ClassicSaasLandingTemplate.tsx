/*
 * Puts the event's content on a card beside a registration form that stays in view on large
 * screens. readLandingContent supplies the texts, and the event's state decides what the boxes in
 * the card say about access, seats and replay. The card overlaps the banner picture above it, and
 * the full page props go on to the countdown bar and the form.
 */
import { useTranslation } from '@/lib/language/translate'
import { readLandingContent } from '../model/landing/landingContent'
import { RegistrationForm } from '../registration-form/RegistrationForm'
import type { LandingProps } from '../registration-form/registrationTypes'
import { editorialSeatsLabel } from './editorial/editorialContent'
import { LandingFrame } from './pieces/LandingFrame'
import { Bullets, CountdownScarcityBar, Picture, Pill, StartLine } from './pieces/pieces'

/**
 * Expects texts that are already translated. The note is rendered even when it is an empty string,
 * which leaves an empty paragraph rather than a shorter box.
 */
function FactBox({ label, value, note }: { label: string; value: string; note: string }) {
  return (
    <div className="rounded-xl border p-4">
      <p className="text-xs font-semibold tracking-wider text-muted-foreground uppercase">{label}</p>
      <p className="mt-1.5 font-semibold">{value}</p>
      <p className="text-sm text-muted-foreground">{note}</p>
    </div>
  )
}

/** A light product page: the content on a card, and a form that stays in view. */
export function ClassicSaasLandingTemplate(page: LandingProps) {
  const t = useTranslation()
  const { event, eventState } = page
  const content = readLandingContent(event)
  const { person } = content
  // Needs a literal true, and an ended event doesn't count as open. Both the label and the value
  // of the access box follow this flag, so they can't disagree.
  const isOpen = event.open_access === true && !eventState.is_ended
  // The fallback note, used only if the event is neither evergreen nor has a replay to watch. An
  // ended event without a replay therefore gets an empty note instead of a promise of a live
  // event.
  const live = eventState.is_ended ? '' : t('Live event experience')
  // The grid aligns its items to the start, so the form keeps its own height and can stick while
  // the taller card scrolls by; stretched to the row it would have no room to move. The fact boxes
  // flow into equal columns from the sm width on, so if there is no person the remaining box takes
  // the full width. A person is labelled as speaker only when the speakers list has entries,
  // otherwise as organizer. Of the bullets, the first four are shown: a list of 6 loses its last
  // 2.
  return (
    <LandingFrame event={event} tone="light" className="landing-wash">
      <CountdownScarcityBar {...page} />
      <Picture
        src={content.image}
        className="landing-banner -mb-20 h-44 w-full object-cover sm:-mb-44 sm:h-72"
      />
      <div className="relative mx-auto grid w-full max-w-page items-start gap-4 p-3 pb-10 sm:p-10 lg:grid-cols-[minmax(0,1fr)_26rem] lg:gap-8">
        <article className="overflow-hidden rounded-2xl border bg-card shadow-float">
          <div className="landing-line h-1" />
          <div className="flex flex-col gap-6 p-5 sm:p-10">
            <div className="flex flex-wrap items-center gap-2">
              <Picture src={content.logo} alt={t('Logo')} className="mr-2 h-8 max-w-40 object-contain" />
              <Pill className="border-transparent bg-primary/10 text-primary">{t(content.typeLabel)}</Pill>
              <StartLine className="rounded-2xl border px-3 py-1.5">{content.startText}</StartLine>
            </div>
            <h1 className="text-3xl font-bold tracking-tight text-balance sm:text-5xl/[1.08]">
              {content.headline || t('Upcoming Event')}
            </h1>
            {content.subheadline && (
              <p className="whitespace-pre-line text-muted-foreground sm:text-lg">{content.subheadline}</p>
            )}
            {content.extraDescription && (
              <p className="whitespace-pre-line text-muted-foreground">{content.extraDescription}</p>
            )}
            <div className="grid gap-3 sm:auto-cols-fr sm:grid-flow-col">
              {person && (
                <FactBox
                  label={content.speakers.length > 0 ? t('Featured speaker') : t('Organizer')}
                  value={person.name}
                  note={t(person.title)}
                />
              )}
              <FactBox
                label={isOpen ? t('Access') : t('Registration')}
                value={isOpen ? t('No registration required') : editorialSeatsLabel(page, content, t)}
                note={eventState.is_evergreen || eventState.can_watch_replay ? t('Watch on demand') : live}
              />
            </div>
            <Bullets
              items={content.bullets.slice(0, 4)}
              className="sm:grid-cols-2"
              itemClassName="rounded-xl bg-muted p-4"
            />
          </div>
        </article>
        <RegistrationForm {...page} className="lg:sticky lg:top-10" />
      </div>
    </LandingFrame>
  )
}
