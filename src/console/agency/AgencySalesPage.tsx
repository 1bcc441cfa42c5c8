/*
 * Shows an agency's public sales page in the agency's own colors and font, with links to sign in
 * and to write to it. The page component finds out which account is meant, asks for its offer and
 * picks one of three views: loader, offer or an apology. The offer is drawn by a component of its
 * own, which mounts only once there is data.
 */
import { useQuery } from '@tanstack/react-query'
import { CirclePlay, Mail, Presentation, SearchX, Video } from 'lucide-react'
import { useParams } from 'react-router'
import type { AgencySalesOffer } from '@protocol/partners/agency'
import { StateCardPage } from '@/components/chrome/StateCardPage'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Button } from '@/components/ui/Button'
import { statusOf } from '@/lib/api/ApiError'
import { agencyApi } from '@/lib/api/resources/agencyApi'
import { useTabTitle } from '@/lib/branding/useTabTitle'
import { text, useTranslation } from '@/lib/language/translate'
import { useGoogleFonts } from '@/lib/look/webFonts'
import { brandStyleOf } from './records/brandLook'
import { AgencyLogo } from './shell/AgencyLogo'

/**
 * The texts are marked with text() here and go through t() when they are drawn, because the hook
 * that supplies t works only inside a component.
 */
const OFFERS = [
  {
    icon: Video,
    title: text('Meetings'),
    line: text('A room of your own, with one link that always works.'),
  },
  {
    icon: Presentation,
    title: text('Webinars'),
    line: text('Registration, reminders and a stage for your audience.'),
  },
  {
    icon: CirclePlay,
    title: text('Recordings'),
    line: text('Replays and clips, ready to share after every session.'),
  },
]

/**
 * Tab title and font are set by hooks that need a loaded offer. They can't stand in the page
 * component below its early returns, since hooks must run in the same order on every render.
 * Headline and text are optional: an empty one gives way to a translated default that names the
 * agency or invites the visitor to write.
 */
function Offer({ offer, signInAddress }: { offer: AgencySalesOffer; signInAddress: string }) {
  const t = useTranslation()
  const { name, contactEmail } = offer
  useTabTitle(name)
  useGoogleFonts([offer.fontFamily])
  return (
    <div
      style={brandStyleOf(offer.colors, offer.fontFamily)}
      className="min-h-dvh bg-radial-[at_50%_0] from-primary/30 to-transparent to-65%"
    >
      <div className="mx-auto flex min-h-dvh max-w-5xl flex-col px-5 pt-[env(safe-area-inset-top)]">
        <header className="flex h-20 items-center justify-between gap-4">
          <AgencyLogo agency={offer} />
          <Button asChild variant="outline">
            <a href={signInAddress}>{t('Sign In')}</a>
          </Button>
        </header>
        <main className="flex flex-1 flex-col items-center justify-center gap-6 py-12 text-center wrap-anywhere motion-safe:animate-rise">
          <h1 className="max-w-reading text-3xl font-semibold tracking-tight text-balance sm:text-5xl/tight">
            {offer.headline || t('Go live with {name}', { name })}
          </h1>
          <p className="max-w-xl text-balance whitespace-pre-line text-muted-foreground sm:text-lg">
            {offer.text ||
              t('Meet, present and record in one place. Write to us, and we set up your account.')}
          </p>
          <Button asChild size="lg">
            <a href={`mailto:${encodeURIComponent(contactEmail).replace('%40', '@')}`}>
              <Mail aria-hidden />
              {t('Contact us')}
            </a>
          </Button>
          <ul className="mt-10 grid w-full gap-4 text-left sm:grid-cols-3">
            {OFFERS.map(({ icon: Icon, title, line }) => (
              <li key={title} className="rounded-xl border bg-card p-5">
                <Icon aria-hidden className="mb-4 size-10 rounded-lg bg-primary/15 p-2.5 text-primary" />
                <h2 className="font-semibold">{t(title)}</h2>
                <p className="mt-1 text-sm text-muted-foreground">{t(line)}</p>
              </li>
            ))}
          </ul>
        </main>
        <footer className="py-6 text-center text-sm text-muted-foreground wrap-anywhere">
          {name} · {contactEmail}
        </footer>
      </div>
    </div>
  )
}

/** What visitors see of an agency. On its own site the account is given; elsewhere it stands in the address. */
export default function AgencySalesPage({ accountId: ofThisSite }: { accountId?: string }) {
  const t = useTranslation()
  // The account in the route wins. The one given by the site is used only when the route has no
  // such parameter.
  const { accountId = ofThisSite ?? '' } = useParams()
  // The account is part of the key, so the offers of two agencies never share a cache entry. With
  // retry off, a failure shows at once instead of after several silent attempts.
  const {
    data: offer,
    error,
    isPending,
    refetch,
  } = useQuery({
    queryKey: ['agency-sales-page', accountId],
    queryFn: () => agencyApi.getPublicSalesPage<AgencySalesOffer>(accountId),
    retry: false,
  })
  if (isPending) return <LoaderScene variant="screen" />
  // Data is looked at before the error, so an offer already shown stays when a later refetch
  // fails. On the agency's own site the sign-in link is the relative '/Login'; elsewhere siteUrl
  // goes in front, so that the visitor reaches the agency's site.
  if (offer) return <Offer offer={offer} signInAddress={`${ofThisSite ? '' : offer.siteUrl}/Login`} />
  // A 404 is a definite answer, so no retry is offered for it. After any other failure the button
  // asks again; as there is no data yet, the query turns pending and the loader returns.
  const isUnknown = statusOf(error) === 404
  return (
    <StateCardPage
      Icon={SearchX}
      title={t('This page is not available')}
      body={
        isUnknown ? t('No agency was found at this address.') : t('Something went wrong. Please try again.')
      }
    >
      {!isUnknown && (
        <Button size="lg" onClick={() => void refetch()}>
          {t('Try again')}
        </Button>
      )}
    </StateCardPage>
  )
}
