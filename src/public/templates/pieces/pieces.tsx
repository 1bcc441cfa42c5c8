/*
 * Renders the shared pieces of a landing page: pictures, cards, quotes, bullets, the button that
 * leads to the form and the band with the countdown and seats. Most pieces are plain functions of
 * their props and render nothing when their content is empty. `leadsToForm` decides whether
 * `CallToAction` appears at all, `callToActionLabel` picks its text, and a press runs
 * `scrollToForm`. Both decisions read the same page facts, so a new state of an event or form has
 * to be considered in both.
 */
import { ArrowRight, CalendarDays, CircleCheck, Clock, Users } from 'lucide-react'
import { type ComponentProps, type ReactNode, useState } from 'react'
import { firstText, idText } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import type { LandingPerson } from '../../model/landing/landingContent'
import { readFormFacts } from '../../registration-form/formFacts'
import { useStartCountdown } from '../../registration-form/pieces/CountdownBoxes'
import { REGISTRATION_FORM_ID } from '../../registration-form/RegistrationForm'
import type { LandingProps } from '../../registration-form/registrationTypes'

/** A picture that the host named. Without one, or when it fails to load, it takes no room. */
export function Picture({ src, alt = '', ...props }: ComponentProps<'img'> & { src: string }) {
  // Holds the address that failed instead of a flag, so a changed `src` gets a new attempt without
  // a reset.
  const [failed, setFailed] = useState('')
  return src && failed !== src ? <img src={src} alt={alt} onError={() => setFailed(src)} {...props} /> : null
}

export function Pill({ className, ...props }: ComponentProps<'span'>) {
  return (
    <span
      className={cn(
        'inline-flex items-center gap-2 rounded-2xl border bg-foreground/4 px-3 py-1.5 text-left text-sm font-medium',
        className,
      )}
      {...props}
    />
  )
}

export function StartLine({ children, className }: { children: string; className?: string }) {
  // An empty text would otherwise leave a calendar icon standing alone.
  if (!children) return null
  return (
    <p className={cn('flex gap-2 text-left text-sm font-medium', className)}>
      <CalendarDays aria-hidden className="mt-0.5 size-4 shrink-0 text-primary" />
      {children}
    </p>
  )
}

export function Bullets({
  items,
  className,
  itemClassName,
}: {
  /**
   * The same text may appear twice, because rows are keyed by position and not by content.
   */
  items: readonly string[]
  className?: string
  itemClassName?: string
}) {
  if (items.length === 0) return null
  return (
    <ul className={cn('grid gap-3', className)}>
      {items.map((item, index) => (
        <li key={index} className={cn('flex gap-3', itemClassName)}>
          <CircleCheck aria-hidden className="mt-0.5 size-5 shrink-0 text-(--accent-ink)" />
          {item}
        </li>
      ))}
    </ul>
  )
}

/** A person's photo over their first letter. */
export function Avatar({ person, className }: { person: LandingPerson; className?: string }) {
  // The letter stays underneath, so it shows when `Picture` renders nothing. `Array.from` splits
  // by code point, which keeps a first character outside the basic plane whole; an empty name
  // gives no letter.
  return (
    <span
      aria-hidden
      className={cn(
        'landing-gradient relative grid size-12 shrink-0 place-items-center overflow-hidden rounded-full text-lg font-semibold text-white ring-1 ring-white/20',
        className,
      )}
    >
      {Array.from(person.name)[0]?.toUpperCase()}
      <Picture src={person.photo} loading="lazy" className="absolute inset-0 size-full object-cover" />
    </span>
  )
}

export function SpeakerCard({ person }: { person: LandingPerson }) {
  const t = useTranslation()
  // The title goes through translation, while the name and the bio are shown as they were written.
  return (
    <article className="flex gap-4 rounded-2xl border bg-card p-5">
      <Avatar person={person} />
      <div>
        <h3 className="font-semibold">{person.name}</h3>
        <p className="text-sm text-primary">{t(person.title)}</p>
        {person.bio && <p className="mt-2 text-sm text-muted-foreground">{person.bio}</p>}
      </div>
    </article>
  )
}

export function Quote({ content, author }: { content: string; author: string }) {
  return (
    <figure className="flex flex-col justify-between gap-3 rounded-2xl border bg-foreground/5 p-6">
      <blockquote className="italic">“{content}”</blockquote>
      {author && <figcaption className="text-sm opacity-75">— {author}</figcaption>}
    </figure>
  )
}

export function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="flex flex-col gap-5">
      <h2 className="text-2xl font-semibold sm:text-3xl">{title}</h2>
      {children}
    </section>
  )
}

/**
 * Does nothing when the form is not on the page.
 */
export const scrollToForm = () =>
  document
    .getElementById(REGISTRATION_FORM_ID)
    ?.scrollIntoView({ behavior: prefersReducedMotion() ? 'auto' : 'smooth' })

/** The text of the button that leads to a page's form. */
export function callToActionLabel(page: LandingProps, t: Translate): string {
  // The order of the checks is the priority. A listed person whose event has ended reads "Get
  // replay access", not "Your registration".
  const { event, eventState } = page
  if (eventState.is_ended) return t('Get replay access')
  if (page.isListed) return t('Your registration')
  if (readFormFacts(page).joinsWaitlist) return t('Join the waitlist')
  // Open access ignores the host's own button text. Otherwise that text wins, and an empty one
  // falls back to "Register Now".
  return event.open_access ? t('How to join') : t(firstText(event, 'cta_text')) || t('Register Now')
}

/** Whether the form has something to offer. If it can only refuse, no button leads to it. */
export function leadsToForm(page: LandingProps): boolean {
  // Being listed comes first, so a message that registration is unavailable does not hide the
  // button from someone who already has a place.
  if (page.isListed) return true
  if (page.registrationUnavailableMessage) return false
  // These two cases skip the form's facts, so a blocked form does not hide the button here.
  if (page.event.open_access || page.eventState.is_ended) return true
  const { isBlocked, unavailableMessage } = readFormFacts(page)
  return !isBlocked && !unavailableMessage
}

/** Leads from the top of a long page down to its form. */
export function CallToAction({ className, ...page }: LandingProps & { className: string }) {
  // Must run before the early return, since React needs the same hooks on every render.
  const t = useTranslation()
  if (!leadsToForm(page)) return null
  return (
    <Button
      size="lg"
      wrap
      className={cn('landing-call min-h-13 rounded-full px-8 font-semibold shadow-float', className)}
      onClick={scrollToForm}
    >
      {callToActionLabel(page, t)}
      <ArrowRight aria-hidden />
    </Button>
  )
}

/**
 * Compares text, not numbers: "0" and "1" have their own sentences, and "7" gives "Only 7 spots
 * left!".
 */
function describeSpots(count: string, t: Translate): string {
  if (count === '0') return t('All spots are taken')
  return count === '1' ? t('Only 1 spot left!') : t('Only {count} spots left!', { count })
}

/** The band above a page that says how soon it starts and how few seats are left. */
export function CountdownScarcityBar({ event, eventState }: Pick<LandingProps, 'event' | 'eventState'>) {
  const t = useTranslation()
  const countdown = useStartCountdown({ event, eventState })
  // An event that has ended shows no seats, even with scarcity switched on.
  const showsSeats = eventState.show_scarcity && !eventState.is_ended
  // Either half is enough to show the band.
  if (!countdown && !showsSeats) return null
  return (
    <div className="flex flex-wrap justify-center gap-x-8 gap-y-1 bg-linear-to-r from-red-700 to-orange-700 px-4 py-2.5 text-sm font-semibold text-white tabular-nums *:flex *:items-center *:gap-2">
      {countdown && (
        <p role="timer">
          <Clock aria-hidden className="size-4" />
          {t('Starts in: {days}d {hours}h {minutes}m {seconds}s', countdown)}
        </p>
      )}
      {showsSeats && (
        <p>
          <Users aria-hidden className="size-4" />
          {describeSpots(idText(event.capacity_remaining), t)}
        </p>
      )}
    </div>
  )
}
