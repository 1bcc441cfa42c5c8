/*
 * Lays out an event as one long page: a running strip, a sticky header, then hero, agenda, host,
 * voices, registration form and questions. The content is read once from the event, and the
 * helpers in `editorialContent` turn it into agenda segments, a host profile and short labels.
 * Agenda, host, voices and questions are left out when they have nothing to show, while the form's
 * section is always drawn. The header's links and button depend on the same values as the
 * sections, so a link to a missing agenda or host is not offered.
 */
import { PRODUCT_NAME } from '@/lib/branding/productBrand'
import { useBrandAppName } from '@/lib/branding/WhiteLabelBrandingProvider'
import { useTranslation } from '@/lib/language/translate'
import { type LandingContent, readLandingContent } from '../../model/landing/landingContent'
import { hasNothingLeft } from '../../model/landing/landingState'
import { readFormFacts } from '../../registration-form/formFacts'
import { RegistrationForm } from '../../registration-form/RegistrationForm'
import type { LandingProps } from '../../registration-form/registrationTypes'
import { LandingFrame } from '../pieces/LandingFrame'
import { leadsToForm, Picture, StartLine } from '../pieces/pieces'
import {
  EditorialCountdownTiles,
  EditorialFaqItem,
  EditorialHeader,
  EditorialHeroVisual,
  EditorialMarquee,
  EditorialSection,
} from './editorialBlocks'
import {
  editorialAgendaSegments,
  editorialHostProfile,
  editorialSeatsLabel,
  editorialShortDate,
  splitEditorialHeadline,
} from './editorialContent'
import './editorial.css'

/**
 * The headline arrives in two parts, and the second stands on its own line in the primary color.
 * For a headline of one word that part is empty, so everything is in the first line. The countdown
 * decides by itself whether it shows.
 */
function Hero({ page, content }: { page: LandingProps; content: LandingContent }) {
  const t = useTranslation()
  const [firstLine, secondLine] = splitEditorialHeadline(content, t)
  return (
    <section className="relative isolate grid items-center gap-12 py-12 sm:py-20 lg:grid-cols-[3fr_2fr] lg:gap-16">
      <div className="editorial-blob absolute -top-10 -left-32 -z-1 size-120 bg-radial from-primary/12 to-transparent to-70%" />
      <div className="flex flex-col gap-6">
        <p className="editorial-caps text-muted-foreground">{t(content.typeLabel)}</p>
        <h1 className="editorial-serif text-[clamp(3.25rem,7.5vw,6.5rem)]/[0.95]">
          {firstLine} <em className="block text-primary">{secondLine}</em>
        </h1>
        {content.subheadline && (
          <p className="max-w-xl whitespace-pre-line text-muted-foreground sm:text-lg">
            {content.subheadline}
          </p>
        )}
        <StartLine>{content.startText}</StartLine>
        <EditorialCountdownTiles {...page} />
      </div>
      <EditorialHeroVisual content={content} date={editorialShortDate(page, t)} />
    </section>
  )
}

/**
 * Takes a profile that exists; the caller checks for null. The initials lie beneath the picture,
 * which covers them when it is drawn. In the list of figures each label comes first in the markup,
 * as a `dl` needs, and `flex-col-reverse` puts the number above it. The labels serve as keys, so
 * they must differ from each other.
 */
function Host({ host }: { host: NonNullable<ReturnType<typeof editorialHostProfile>> }) {
  const t = useTranslation()
  return (
    <EditorialSection id="host" kicker={t('Host')} title={host.name} subtitle={t(host.title)}>
      <div className="flex flex-col gap-6 sm:flex-row sm:items-center">
        <span
          aria-hidden
          className="editorial-poster editorial-serif relative grid size-32 shrink-0 place-items-center overflow-hidden rounded-3xl text-5xl text-(--paper)"
        >
          {host.initials}
          <Picture src={host.photo} className="absolute inset-0 size-full object-cover" />
        </span>
        <p className="text-muted-foreground sm:text-lg">{host.bio}</p>
      </div>
      <dl className="mt-8 grid grid-cols-3 border-t pt-6">
        {host.stats.map(([value, label]) => (
          <div key={label} className="flex flex-col-reverse gap-1">
            <dt className="editorial-caps text-muted-foreground">{t(label)}</dt>
            <dd className="editorial-serif text-4xl">{value}</dd>
          </div>
        ))}
      </dl>
    </EditorialSection>
  )
}

/**
 * Testimonials and logos share one section, which disappears only when both lists are empty. A
 * logo entry without a picture shows its content or author as plain text instead. The index is a
 * sufficient key here, since the entries hold no state of their own.
 */
function Voices({ content: { testimonials, logos } }: { content: LandingContent }) {
  const t = useTranslation()
  if (testimonials.length + logos.length === 0) return null
  return (
    <EditorialSection kicker={t('Voices')} title={t('What Others Are Saying')}>
      {testimonials.map(({ content, author }, index) => (
        <figure key={index} className="mb-10 text-2xl first:text-4xl">
          <blockquote className="editorial-serif italic">“{content}”</blockquote>
          <figcaption className="editorial-caps mt-3 text-muted-foreground">{author}</figcaption>
        </figure>
      ))}
      <div className="editorial-caps flex flex-wrap items-center gap-x-10 gap-y-4">
        {logos.map(({ logo, content, author }, index) =>
          logo ? (
            <Picture key={index} src={logo} alt={content || author} className="h-8 grayscale" />
          ) : (
            <span key={index}>{content || author}</span>
          ),
        )}
      </div>
    </EditorialSection>
  )
}

/** The page as a magazine: ink on paper, a serif face, a running strip, and sections that rise into view. */
export function EditorialEventLandingTemplate(page: LandingProps) {
  const t = useTranslation()
  const { event, eventState } = page
  // The event's own brand name is passed in as the white-label name, so the hook can take it into
  // account.
  const brand = useBrandAppName({ whiteLabel: { appName: event.brand_name } })
  const content = readLandingContent(event)
  const segments = editorialAgendaSegments(content)
  const host = editorialHostProfile(content)
  // Governs the register link and the header's button together. The form's section does not depend
  // on it: it stays on the page when registration is not open, and only the ways to it from the
  // header go.
  const canRegister = leadsToForm(page) && eventState.registration_state === 'open'
  const { is_ended: isEnded } = eventState
  // After the end the label is either the state's own, when nothing is left to offer, or an
  // invitation to the replay.
  const endedLabel = hasNothingLeft(eventState) ? t(eventState.label) : t('Watch the replay')
  const joinLabel = event.open_access ? t('How to join') : t('Register')
  const registerLabel = isEnded ? endedLabel : joinLabel
  // False unless the visitor is listed and the event has not ended. The `||` further down then
  // falls through to the general labels, so after the end a listed visitor reads the same labels
  // as everybody else.
  const ownLabel = page.isListed && !isEnded && t('Your registration')
  // The ids must match those of the sections below, because the header turns them into `#` links.
  // An empty label means that there is nothing to link to, and such entries are filtered out
  // before the header gets them.
  const links = [
    ['agenda', segments.length > 0 ? t('Agenda') : ''],
    ['host', host ? t('Host') : ''],
    ['register', canRegister ? ownLabel || registerLabel : ''],
  ] as const
  // Whether a registration would end on the waitlist is asked of `readFormFacts`, so the button
  // does not promise a seat in that case.
  const seatLabel = readFormFacts(page).joinsWaitlist ? t('Join the waitlist') : t('Reserve seat')
  const callToAction = event.open_access ? t('How to join') : seatLabel
  // The button's text differs from the link's on purpose of space and tone: for an ended event
  // with a replay the link says "Watch the replay" and the button "Get replay access". An open
  // event has "Register" in the link and "Reserve seat" or "Join the waitlist" on the button. The
  // text reaches the header only if `canRegister` holds.
  const action = ownLabel || (isEnded ? t('Get replay access') : callToAction)
  return (
    <LandingFrame event={event} tone="light" className="editorial">
      <EditorialMarquee
        line={[t(content.typeLabel), editorialShortDate(page, t), editorialSeatsLabel(page, content, t)].join(
          ' · ',
        )}
      />
      <EditorialHeader
        brand={brand === PRODUCT_NAME ? 'Halvo' : brand}
        name={content.name}
        links={links.filter(([, label]) => label)}
        action={canRegister ? action : ''}
      />
      <div className="mx-auto w-full max-w-page px-5">
        <Hero page={page} content={content} />
        {segments.length > 0 && (
          <EditorialSection
            id="agenda"
            kicker={t('Agenda')}
            title={t("What You'll Learn")}
            subtitle={content.extraDescription}
          >
            <ol className="divide-y">
              {segments.map(({ number, title, tag }) => (
                <li key={number} className="flex items-baseline gap-5 py-5">
                  <span className="editorial-caps shrink-0 text-muted-foreground">{number}</span>
                  <span className="editorial-serif flex-1 text-2xl sm:text-3xl">{title}</span>
                  <span className="editorial-caps shrink-0 text-primary max-sm:hidden">{t(tag)}</span>
                </li>
              ))}
            </ol>
          </EditorialSection>
        )}
        {host && <Host host={host} />}
        <Voices content={content} />
        <EditorialSection
          id="register"
          kicker={ownLabel || registerLabel}
          title={content.name}
          subtitle={content.startText}
        >
          <RegistrationForm {...page} look="editorial" />
        </EditorialSection>
        {content.faq.length > 0 && (
          <EditorialSection kicker={t('Questions')} title={t('Frequently Asked Questions')}>
            {content.faq.map((item, index) => (
              <EditorialFaqItem key={index} item={item} index={index} />
            ))}
          </EditorialSection>
        )}
      </div>
    </LandingFrame>
  )
}
