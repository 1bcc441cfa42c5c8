/*
 * Shows the recipient of a signing link the document next to a form for signing it. The token from
 * the route loads the contract through a query, and its state picks between a loading screen, a
 * failure screen and the page itself. The loaded contract goes to both the document panel and the
 * form, so what is signed is what was shown. When the form reports success, a local flag replaces
 * the page with the closing screen.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck, ExternalLink, FileText, ShieldCheck, TriangleAlert } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useParams } from 'react-router'
import { describeFailure } from '@/components/actions/useAction'
import { AppLogo } from '@/components/branding/AppLogo'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { Spinner } from '@/components/ui/Spinner'
import { isFinalRefusal, statusOf } from '@/lib/api/ApiError'
import { useTranslation } from '@/lib/language/translate'
import { parseUrl } from '@/lib/links/parseUrl'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import { ContractPdfPreview } from '../../stage-element/parts/ContractPdfPreview'
import { ClickBursts, ExpiryCard, FloatingCircles, StepTicker } from './ornaments'
import { loadSigningLink, type PublicSignContract } from './publicSignContract'
import { RecipientSignatureForm } from './RecipientSignatureForm'

/**
 * May be absent, which the users of it allow for: the logo's link then has no address and the
 * closing screen leaves out its button.
 */
const SITE = parseUrl(BUILD_ENV.MARKETING_SITE_URL ?? '')

/**
 * One centred card for the loading, failed and signed states. `role="status"` lets screen readers
 * announce its text without moving the focus.
 */
function ContractSignerStatusScreen({
  icon,
  title,
  message,
  children,
}: {
  icon: ReactNode
  title: string
  message: string
  /**
   * Buttons below the message; the loading screen passes none.
   */
  children?: ReactNode
}) {
  return (
    <main className="grid min-h-dvh place-items-center p-4">
      <div
        role="status"
        className="flex w-full max-w-md flex-col items-center gap-3 rounded-2xl border bg-card p-8 text-center"
      >
        <span className="grid size-14 place-items-center rounded-2xl bg-muted *:size-7">{icon}</span>
        <h1 className="text-2xl font-semibold">{title}</h1>
        <p className="mb-2 text-sm text-balance text-muted-foreground">{message}</p>
        {children}
      </div>
    </main>
  )
}

/**
 * Picks one way to show the document. Without an address there is only a notice, an image goes
 * into an `img`, and anything else is treated as a PDF. A PDF goes into a frame if the browser
 * reports a built-in viewer, and otherwise to `ContractPdfPreview`.
 */
function DocumentPanel({ contract: { name, fileName, fileUrl, isImage } }: { contract: PublicSignContract }) {
  const t = useTranslation()
  // Many phones leave a frame with a PDF blank.
  if (fileUrl && !isImage && !navigator.pdfViewerEnabled)
    return (
      <ContractPdfPreview
        url={fileUrl}
        title={fileName || name || undefined}
        className="h-[min(75dvh,48rem)] min-w-0 rounded-2xl bg-card"
      />
    )
  // The three bodies below exclude one another: no address, address of an image, address of
  // something else. The Open link depends on the address alone, so it is offered for images and
  // PDFs alike.
  return (
    <section className="flex h-[min(75dvh,48rem)] min-w-0 flex-col overflow-hidden rounded-2xl border bg-card">
      <header className="flex min-h-12 items-center gap-2 border-b pr-2 pl-4">
        <FileText aria-hidden className="size-4 shrink-0 text-highlight" />
        <h2 className="flex-1 truncate text-sm font-medium">{fileName || name || t('Document')}</h2>
        {fileUrl && (
          <Button asChild variant="ghost" size="sm">
            <a href={fileUrl} target="_blank" rel="noopener noreferrer">
              <ExternalLink aria-hidden />
              {t('Open')}
            </a>
          </Button>
        )}
      </header>
      {!fileUrl && (
        <EmptyState
          icon={FileText}
          title={t('This contract does not have an attached document.')}
          className="m-auto"
        />
      )}
      {fileUrl && isImage && (
        <img
          src={fileUrl}
          alt={fileName || name || t('Contract document')}
          className="min-h-0 flex-1 object-contain p-3"
        />
      )}
      {/* oxlint-disable-next-line react/iframe-missing-sandbox -- browsers show no PDF in a sandboxed frame */}
      {fileUrl && !isImage && (
        <iframe
          src={fileUrl}
          title={t('Contract document')}
          referrerPolicy="no-referrer"
          className="flex-1 bg-white"
        />
      )}
    </section>
  )
}

/**
 * The layout around a loaded contract. `children` is the signing form, placed in a 24rem column
 * beside the document on large screens and below it on smaller ones.
 */
function ReadyPage({ contract, children }: { contract: PublicSignContract; children: ReactNode }) {
  const t = useTranslation()
  return (
    <>
      <div className="mx-auto flex max-w-300 px-4 py-4 sm:px-8">
        <a
          href={SITE?.href}
          className="focus-ring flex items-center gap-2.5 rounded-lg text-sm font-semibold"
        >
          <AppLogo alt="Halvo" size={32} />
          {SITE?.hostname}
        </a>
      </div>
      <StepTicker />
      <main className="mx-auto flex max-w-300 flex-col gap-6 px-4 py-8 sm:px-8">
        <header className="flex flex-wrap items-end justify-between gap-4">
          <div className="flex min-w-0 flex-col items-start gap-2">
            <Badge variant="success">
              <ShieldCheck aria-hidden />
              {t('Secure signing link')}
            </Badge>
            <h1 className="text-3xl font-semibold wrap-anywhere">{contract.name || t('Contract')}</h1>
            <p className="wrap-anywhere text-muted-foreground">
              {contract.signerEmail
                ? t('Review the attached document and sign as {email}.', { email: contract.signerEmail })
                : t('Review the attached document and sign as the invited recipient.')}
            </p>
          </div>
          <ExpiryCard expiresAt={contract.expiresAt} />
        </header>
        <div className="grid items-start gap-6 lg:grid-cols-[1fr_24rem]">
          <DocumentPanel contract={contract} />
          {children}
        </div>
      </main>
      <ClickBursts />
    </>
  )
}

/**
 * Walks through the states of one link. The order of the checks matters: signed comes before
 * loaded, because the query still holds its data after signing and would otherwise keep showing
 * the form.
 */
function SigningScreen({ token }: { token: string }) {
  const t = useTranslation()
  const [isSigned, setSigned] = useState(false)
  // A failure shows at once, since nothing is retried until the visitor presses the button. With
  // `gcTime` 0 the contract is dropped from the cache when the page is left, so opening the link
  // again loads it afresh.
  const link = useQuery({
    queryKey: ['publicSignContract', token],
    // Passing the signal on lets the query abort a request that nobody waits for any more.
    queryFn: ({ signal }) => loadSigningLink(token, signal),
    retry: false,
    // People sign the document that they have read.
    staleTime: 'static',
    gcTime: 0,
  })
  if (isSigned)
    return (
      <ContractSignerStatusScreen
        icon={<CircleCheck aria-hidden className="text-success" />}
        title={t('Signature complete')}
        message={t('The contract is signed and the host has been notified.')}
      >
        {SITE && (
          <Button asChild>
            <a href={SITE.href}>{t('Return to {site}', { site: SITE.hostname })}</a>
          </Button>
        )}
      </ContractSignerStatusScreen>
    )
  if (link.data)
    return (
      <ReadyPage contract={link.data}>
        <RecipientSignatureForm token={token} contract={link.data} onSigned={() => setSigned(true)} />
      </ReadyPage>
    )
  // `isFetching` covers Try again: pressing it brings back the loading screen while the new
  // request runs, instead of leaving the failure up.
  if (!link.error || link.isFetching)
    return (
      <ContractSignerStatusScreen
        icon={<Spinner />}
        title={t('Loading contract')}
        message={t('Checking this recipient link now.')}
      />
    )
  // HTTP 410 means gone, and here it stands for an expired link with its own message. Other
  // failures are worded by `describeFailure`, which is handed the "no longer valid" text only if
  // the refusal is final.
  const hasExpired = statusOf(link.error) === 410
  const isRefused = isFinalRefusal(link.error)
  return (
    <ContractSignerStatusScreen
      icon={<TriangleAlert aria-hidden className="text-warning" />}
      title={t('Signing link unavailable')}
      message={
        hasExpired
          ? t('This signing link has expired.')
          : describeFailure(t, link.error, isRefused ? t('This signing link is no longer valid.') : undefined)
      }
    >
      <Button variant="outline" onClick={() => void link.refetch()}>
        {t('Try again')}
      </Button>
    </ContractSignerStatusScreen>
  )
}

/** The page behind the signing link of an uploaded contract. */
export default function ContractSigner() {
  const { token = '' } = useParams()
  // The key remounts the screen when the route moves to another token. Without it `isSigned` would
  // carry over, and a second link would open on the first one's "Signature complete". `isolate`
  // makes this element a stacking context, so the circles with their negative z-index stay above
  // its background.
  return (
    <div className="dark isolate min-h-dvh overflow-x-clip bg-background text-foreground">
      <FloatingCircles />
      <SigningScreen key={token} token={token} />
    </div>
  )
}
