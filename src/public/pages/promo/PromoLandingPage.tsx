/*
 * Draws the promo page and reports the visit after it has mounted. The affiliate's code is taken
 * from the address, normalized, and then goes two ways: to the tracking effect, and through Hero
 * into the sign-up link or the subject of a mail. The remaining content comes from promoContent
 * and is mapped to Tile cards inside Section grids. Tile translates the texts it is given, while
 * Section expects a title that is already translated.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { useParams, useSearchParams } from 'react-router'
import { AppLogo } from '@/components/branding/AppLogo'
import { Button } from '@/components/ui/Button'
import { useTabTitle } from '@/lib/branding/useTabTitle'
import { useTranslation } from '@/lib/language/translate'
import { SUPPORT_EMAIL } from '@/lib/links/helpLinks'
import { signUpAddress } from '@/lib/links/signUpAddress'
import { useGoogleFonts } from '@/lib/look/webFonts'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import {
  AUDIENCES,
  CHAT_SAMPLE,
  ELEMENT_CATEGORIES,
  FOOTER_LINKS,
  QUESTIONS,
  STEPS,
  VALUE_CARDS,
} from './promoContent'
import { trackPromoReferral } from './trackPromoReferral'

/**
 * Without the setting, the media and footer addresses are bare paths, which the browser resolves
 * against the page's own host.
 */
const SITE = BUILD_ENV.MARKETING_SITE_URL ?? ''
/**
 * Keyed by the role of a chat line. A new role in CHAT_SAMPLE needs an entry here, or its author's
 * name gets no colour.
 */
const CHAT_INKS = { host: 'text-primary', question: 'text-warning', plain: 'text-muted-foreground' }

/**
 * Wide screens get three columns, or four if the fourth child is also the last. Four categories
 * thus share one row, while six audiences fill two rows of three. The selector counts direct
 * children, so a wrapper around the tiles would break it.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h2 className="mb-8 text-center text-3xl font-bold text-balance">{title}</h2>
      <div className="grid gap-4 sm:grid-cols-2 lg:grid-cols-3 lg:has-[>:nth-child(4):last-child]:grid-cols-4">
        {children}
      </div>
    </section>
  )
}

/**
 * Without chips the last paragraph has no children, and empty:hidden removes it together with its
 * margin. A mark must not be 0, which && would print bare instead of skipping; the steps therefore
 * count from 1.
 */
function Tile({
  title,
  body,
  mark,
  chips = [],
}: {
  title: string
  body: string
  mark?: ReactNode
  chips?: readonly string[]
}) {
  const t = useTranslation()
  return (
    <article className="rounded-2xl border bg-card p-6">
      {mark && (
        <span className="mb-4 grid size-11 place-items-center rounded-xl bg-primary/15 font-semibold text-primary">
          {mark}
        </span>
      )}
      <h3 className="text-lg font-semibold">{t(title)}</h3>
      <p className="mt-1 text-muted-foreground">{t(body)}</p>
      <p className="mt-4 flex flex-wrap gap-1.5 text-sm empty:hidden">
        {chips.map((chip) => (
          <span key={chip} className="rounded-full border px-2.5 py-1">
            {t(chip)}
          </span>
        ))}
      </p>
    </article>
  )
}

/** The video comes from the marketing site, and is hidden until it has loaded. */
function DemoVideo() {
  const [isThere, setIsThere] = useState(false)
  // Preloading the metadata is what lets a hidden video fire the event that reveals it; with
  // preload="none" it could stay hidden for good. If the file can't be loaded, the event doesn't
  // come and no broken player is seen.
  return (
    <video
      controls
      muted
      playsInline
      hidden={!isThere}
      preload="metadata"
      src={`${SITE}/media/demo.mp4`}
      poster={`${SITE}/media/demo-poster.jpg`}
      className="aspect-video w-full rounded-2xl border"
      onLoadedMetadata={() => setIsThere(true)}
    />
  )
}

function Hero({ refCode }: { refCode: string }) {
  const t = useTranslation()
  // Without a sign-up address the button becomes a mail link, and an extra line explains why. The
  // code 'ann' gives the subject 'Halvo Studio ann', and trim removes the trailing blank when
  // there is no code. Encoding keeps an & in the code from starting another mail field.
  const address = signUpAddress(refCode)
  // Chat lines are keyed by their text, since authors such as Maya speak more than once.
  return (
    <section className="grid items-center gap-12 lg:grid-cols-[3fr_2fr]">
      <div className="flex flex-col items-start gap-6">
        <h1 className="text-5xl font-extrabold tracking-tight text-balance sm:text-7xl">
          {t('Sell While You’re Still Talking')}
        </h1>
        <p className="max-w-xl text-lg text-muted-foreground">
          {t('One studio for meetings, webinars and live streams, with selling built in.')}
        </p>
        {!address && <p>{t('Write to us, and we set up your account.')}</p>}
        <Button asChild size="lg">
          {address ? (
            <a href={address}>{t('Get started')}</a>
          ) : (
            // The code in the subject tells the team which affiliate to credit.
            <a
              href={`mailto:${SUPPORT_EMAIL}?subject=${encodeURIComponent(`Halvo Studio ${refCode}`.trim())}`}
            >
              {t('Contact us')}
            </a>
          )}
        </Button>
      </div>
      <figure className="flex flex-col gap-3 rounded-2xl border bg-card p-6 shadow-float">
        <figcaption className="border-b pb-3 font-semibold">
          {t('What a link in the chat costs you')}
        </figcaption>
        {CHAT_SAMPLE.map(({ role, author, line }) => (
          <p key={line}>
            <strong className={CHAT_INKS[role]}>{author}</strong> {t(line)}
          </p>
        ))}
      </figure>
    </section>
  )
}

/** Where an affiliate's link leads: it presents the product, and credits the visit to the affiliate. */
export default function PromoLandingPage() {
  const t = useTranslation()
  const [address] = useSearchParams()
  // The slug in the path wins over ?ref=. With || a blank slug falls through as well, where ??
  // would stop at it. ' Ann ' and 'ann' end up as the same code, and so share one tracking key in
  // storage. Without a code, the tracking returns at once.
  const refCode = (useParams().slug?.trim() || address.get('ref')?.trim() || '').toLowerCase()
  // A missing id fails the 24-digit test in trackPromoReferral, which then reports the click
  // itself.
  const countedClick = address.get('rc') ?? ''
  // An effect may return only a cleanup function or nothing, so void drops the promise. Both
  // dependencies are strings, compared by value, so a plain re-render doesn't track again.
  useEffect(() => void trackPromoReferral(refCode, countedClick), [refCode, countedClick])
  useTabTitle(t('Halvo Studio | Sell While You’re Still Talking'))
  // The names must match those in the font classes below, where Tailwind writes a blank as an
  // underscore.
  useGoogleFonts(['Open Sans', 'Raleway'])
  // In the footer, + binds tighter than ||, so a link's own address is used whole and only the
  // fallback gets SITE in front.
  return (
    <div className="bg-radial-[90%_40rem_at_50%_0] from-primary/20 to-transparent font-[Open_Sans,Inter,sans-serif] text-base [&_:is(h1,h2,h3)]:font-[Raleway,Inter,sans-serif]">
      <main className="mx-auto flex max-w-page flex-col gap-16 px-5 py-6 sm:gap-24">
        <header className="flex items-center gap-3 text-lg font-semibold">
          <AppLogo size={40} alt="" />
          Halvo Studio
        </header>
        <Hero refCode={refCode} />
        <DemoVideo />
        <Section title={t('Keep the room, make the sale')}>
          {VALUE_CARDS.map(({ Icon, ...card }) => (
            <Tile key={card.title} {...card} mark={<Icon aria-hidden />} />
          ))}
        </Section>
        <Section title={t('Everything goes on stage')}>
          {ELEMENT_CATEGORIES.map((group) => (
            <Tile key={group.title} {...group} />
          ))}
        </Section>
        <Section title={t('Made for people who sell live')}>
          {AUDIENCES.map((audience) => (
            <Tile key={audience.title} {...audience} />
          ))}
        </Section>
        <Section title={t('How it works')}>
          {STEPS.map((step, index) => (
            <Tile key={step.title} {...step} mark={index + 1} />
          ))}
        </Section>
        <Section title={t('Frequently Asked Questions')}>
          {QUESTIONS.map((question) => (
            <Tile key={question.title} {...question} />
          ))}
        </Section>
        <footer className="flex flex-wrap justify-center gap-x-8 gap-y-3 border-t py-8 text-sm text-muted-foreground">
          {FOOTER_LINKS.map(({ label, path, address }) => (
            <a key={path} href={address || SITE + path} className="focus-ring hover:text-foreground">
              {t(label)}
            </a>
          ))}
        </footer>
      </main>
    </div>
  )
}
