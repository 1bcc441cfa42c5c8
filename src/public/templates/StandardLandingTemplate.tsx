/*
 * Draws the default landing page in two columns: a panel that presents the event and a section
 * that holds the registration form. The heading above the form is worked out first, from the
 * event's state and from whether an email for replay access is known. An empty heading means that
 * none is drawn. The panel reads its texts through `readLandingContent` and leaves out the parts
 * for which the event has no content.
 */
import { Clock } from 'lucide-react'
import { firstText } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { useTranslation } from '@/lib/language/translate'
import { readLandingContent } from '../model/landing/landingContent'
import { isReplaySignupClosed } from '../model/landing/landingState'
import { sessionNounOf } from '../model/page/sessionNoun'
import { RegistrationForm } from '../registration-form/RegistrationForm'
import type { LandingProps } from '../registration-form/registrationTypes'
import { useReplayAccessEmail } from '../replay/useReplayAccessEmail'
import { useSessionNounTranslator } from '../replay/useSessionNounTranslator'
import { LandingFrame } from './pieces/LandingFrame'
import { Avatar, Bullets, Picture, Pill, StartLine } from './pieces/pieces'

/**
 * A replay that is still being processed counts too, so the heading offers access to it before it
 * can be watched.
 */
const hasReplay = ({ eventState: state }: LandingProps) =>
  state.is_ended && (state.can_watch_replay || state.replay_status === 'processing')

/**
 * Returns the untranslated heading, or an empty string where none fits; the caller translates it.
 * The order of the checks matters: drafts and cancelled events leave first, then events still to
 * end, so the last lines deal with ended events only.
 */
function chooseFormHeading(page: LandingProps, hasReplayAccess: boolean): string {
  const { event, eventState: state } = page
  if (state.is_draft || state.is_cancelled) return ''
  if (!state.is_ended) {
    // A full event keeps a heading only if it has a waitlist: with `no_seat_left` and
    // `waitlist_enabled` both true it reads "All spots are taken", without the waitlist it is
    // empty. While seats are left, the event's own `form_title` goes before "Save your spot".
    const isFull = event.no_seat_left === true
    if (event.open_access || !state.can_register || (isFull && !event.waitlist_enabled)) return ''
    return isFull ? text('All spots are taken') : firstText(event, 'form_title') || text('Save your spot')
  }
  if (!hasReplay(page)) return text('This webinar has ended')
  // Whoever already has access needs no invitation. The check comes after the one for a missing
  // replay, so such a visitor is still told that the webinar has ended.
  if (hasReplayAccess) return ''
  // Once signup for the replay is closed, the heading addresses only people who registered
  // earlier.
  return isReplaySignupClosed(state) ? text('Registered for this webinar?') : text('Get replay access')
}

/**
 * The event's panel. In the pill, `flatMap` drops a missing label before the join, so no separator
 * is left hanging: a published event shows its type alone, another state adds its label after a
 * dot. At most four bullets are shown, and the host's row appears only if there is a person.
 */
function Hero({ event, eventState }: LandingProps) {
  const t = useTranslation()
  const content = readLandingContent(event)
  const { person } = content
  return (
    <section className="landing-night-panel flex flex-col overflow-hidden rounded-3xl border lg:sticky lg:top-10 lg:min-h-[min(100%,40rem)]">
      <Picture src={content.image} className="aspect-1366/1100 max-h-52 w-full object-cover lg:max-h-72" />
      <div className="flex grow flex-col items-start justify-center gap-5 p-6 sm:p-10">
        <Picture src={content.logo} alt={t('Logo')} className="h-9 max-w-48 object-contain" />
        <Pill className="bg-white/10">
          {eventState.is_live && (
            <span className="size-2 rounded-full bg-brand-green motion-safe:animate-breathe" />
          )}
          {[content.typeLabel, eventState.state !== 'published' && eventState.label]
            .flatMap((label) => (label ? t(label) : []))
            .join(' · ')}
        </Pill>
        <h1 className="text-3xl font-semibold tracking-tight text-balance sm:text-6xl/[1.05]">
          {content.headline || t('Upcoming Event')}
        </h1>
        {content.subheadline && (
          <p className="line-clamp-6 whitespace-pre-line text-white/80">{content.subheadline}</p>
        )}
        <div className="flex flex-col gap-2">
          <StartLine>{content.startText}</StartLine>
          {/* After the event, the planned length may differ from that of the replay. */}
          {content.minutes !== null && !eventState.is_ended && (
            <p className="flex items-center gap-2 text-sm font-medium">
              <Clock aria-hidden className="size-4 text-primary" />
              {t('{count} minutes', { count: content.minutes })}
            </p>
          )}
        </div>
        <Bullets items={content.bullets.slice(0, 4)} />
        {person && (
          <div className="mt-auto flex w-full items-center gap-4 border-t pt-5">
            <Avatar person={person} />
            <div>
              <p className="font-semibold">{person.name}</p>
              <p className="text-sm text-white/70">{t(person.title) || t('Host')}</p>
            </div>
          </div>
        )}
      </div>
    </section>
  )
}

/** The default page: the event on a panel in the brand's color, the form on glass beside it, both on a night sky. */
export function StandardLandingTemplate(page: LandingProps) {
  const { event } = page
  // Only the form's heading goes through this translator, which is given the event's session noun;
  // the panel uses the plain one.
  const t = useSessionNounTranslator(sessionNounOf(event))
  // The email is looked up under the registration target's id, or under the event's own id when
  // there is no target. The hook runs on every render, as React requires, even where the heading
  // will not depend on it.
  const heading = chooseFormHeading(
    page,
    useReplayAccessEmail(event.registration_target_id || event.id || '') !== '',
  )
  // The heading hides itself through `group-has` as soon as the form inside the same section shows
  // an `h2` of its own within a `data-look` element, so two headings never stand above each other.
  return (
    <LandingFrame event={event} tone="dark" className="landing-night justify-center">
      <div className="mx-auto grid w-full max-w-page items-start gap-4 p-3 sm:p-10 lg:grid-cols-[minmax(0,1fr)_28rem] lg:gap-6">
        <Hero {...page} />
        <section className="group rounded-3xl border bg-white/5 p-6 shadow-float sm:p-8 lg:sticky lg:top-10">
          {heading && (
            <h2 className="mb-5 text-2xl font-semibold group-has-[[data-look]_h2]:hidden">{t(heading)}</h2>
          )}
          <RegistrationForm {...page} look="embedded" />
        </section>
      </div>
    </LandingFrame>
  )
}
