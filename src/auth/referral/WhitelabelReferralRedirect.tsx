/*
 * Shows a short waiting page while followReferral tries to count the click, then replaces the
 * address with the program's page. The slug from the route is cleaned first, and the destination
 * starts as an address without a click id, so the link in the text works from the first render.
 * When followReferral hands over the final address, the link and the redirect both take it.
 */
import { useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { LoaderMark } from '@/components/loading/LoaderMark'
import { setOwnerTitle } from '@/lib/branding/tabTitle'
import { useTranslation } from '@/lib/language/translate'
import { buildWhiteLabelProgramUrl } from '@/lib/referrals/referralAttribution'
import { followReferral, readReferralSlug } from './followReferral'

const TITLE_OWNER = Symbol('white-label referral')

/** Counts a referral to the white-label program and goes on to its page, whatever becomes of the counting. */
export default function WhitelabelReferralRedirect() {
  const t = useTranslation()
  const slug = readReferralSlug(useParams().slug)
  const [destination, setDestination] = useState(() => buildWhiteLabelProgramUrl(slug, null))
  const title = t('Halvo White Label Program')

  useEffect(() => {
    setOwnerTitle(TITLE_OWNER, title)
    return () => setOwnerTitle(TITLE_OWNER, null)
  }, [title])

  // The function that followReferral returns serves as the cleanup: after an unmount or a change
  // of slug, its timer is cleared and a late answer no longer navigates.
  useEffect(
    () =>
      followReferral(slug, (address) => {
        setDestination(address)
        // `replace` keeps this page out of the history, so Back does not land here and redirect
        // again.
        window.location.replace(address)
      }),
    [slug],
  )

  // Splitting the translated sentence at its placeholder lets each language put the link where it
  // belongs. Without a placeholder, `after` is empty and the link comes last.
  const [before, after = ''] = t('If nothing happens, {link}.').split('{link}')
  return (
    <main className="flex min-h-dvh flex-col items-center justify-center gap-3 px-6 py-12 text-center">
      <LoaderMark size={132} />
      <h1 className="mt-4 max-w-md text-2xl font-semibold tracking-tight text-balance">
        {t('Taking you to the Halvo White Label Program')}
      </h1>
      <p className="text-muted-foreground">
        {before}
        <a href={destination} className="focus-ring rounded-sm text-foreground underline underline-offset-2">
          {t('continue to the White Label page')}
        </a>
        {after}
      </p>
    </main>
  )
}
