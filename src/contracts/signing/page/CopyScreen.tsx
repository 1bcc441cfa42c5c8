/*
 * Puts the document next to what its signer can do, or above it in a narrow window. The viewer and
 * the actions column share one page registry: the viewer receives it whole, and the column's
 * request to show a page is answered by scrolling to a node in it. Without bytes to draw, a
 * sentence says why the preview is missing.
 */
import { FileClock, FilePenLine } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { MoreBelow } from '../../core/viewer/MoreBelow'
import { usePageRegistry } from '../../core/viewer/usePageRegistry'
import { type FollowedView, scrollToPage } from '../../core/viewer/viewPosition'
import type { LoadedCopy } from '../session/ContractSigningSession'
import type { SigningSession } from '../session/SigningSession'
import { isFinalReady } from '../session/viewRules'
import { ActionsColumn } from './ActionsColumn'
import { type CopyFacts, describeMissingPreview } from './describeCopy'
import type { SignerRedirect } from './signerRedirect'
import { SigningDocument, OpenSigningDialog } from './signingParts'

/**
 * Shows the amendments with their own line breaks, and breaks long words so they cannot widen the
 * column. In a wide window the height is capped and the text scrolls, so the section takes
 * keyboard focus.
 */
function Amendments({ text }: { text: string }) {
  const t = useTranslation()
  return (
    <section
      aria-label={t('Amendments')}
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- keyboards scroll it
      tabIndex={0}
      className="focus-ring shrink-0 overflow-y-auto border-t border-warning/30 bg-warning/7 px-4 py-4 -outline-offset-2! @4xl:max-h-48 @4xl:px-6"
    >
      <h2 className="mb-1 flex items-center gap-2 font-semibold">
        <FilePenLine aria-hidden className="size-4 text-warning" />
        {t('Amendments')}
      </h2>
      <p className="max-w-reading wrap-anywhere whitespace-pre-wrap">{text}</p>
      <MoreBelow />
    </section>
  )
}

interface CopyScreenProps {
  session: SigningSession
  /**
   * Its bytes decide between the viewer and the missing-preview sentence, and its final part
   * decides whether amendments are shown.
   */
  copy: LoadedCopy
  facts: CopyFacts
  redirect: SignerRedirect | null
  /**
   * Passed to the viewer whole, and its zoom once more as a separate prop. Without it the zoom is
   * undefined.
   */
  followView?: FollowedView | null
}

/** The document, and what its signer can do with it. */
export default function CopyScreen({ session, copy, facts, redirect, followView }: CopyScreenProps) {
  const t = useTranslation()
  // The viewer and the scroll call must use this same registry; with a second one, the scroll
  // would look for pages among nodes the viewer never filled in.
  const registry = usePageRegistry()
  const { view } = copy
  // A missing preview is announced as an alert when the final PDF is ready, because then there
  // should be something to see; before that it is an ordinary status. Amendments stand under the
  // document until the copy has its final part.
  return (
    <div className="flex shrink-0 grow flex-col @4xl:min-h-80 @4xl:basis-0 @4xl:flex-row">
      <div className="flex min-w-0 grow flex-col @4xl:basis-0">
        {copy.bytes ? (
          <SigningDocument
            {...registry}
            session={session}
            copy={copy}
            followView={followView}
            zoom={followView?.zoom}
            className="@max-4xl:h-[max(20rem,100dvh_-_18.25rem)] @max-4xl:sideways:h-[max(10rem,100dvh_-_8.5rem)]"
          />
        ) : (
          <p
            role={isFinalReady(view) ? 'alert' : 'status'}
            className="flex grow flex-col items-center justify-center gap-3 bg-secondary p-12 text-center text-muted-foreground"
          >
            <FileClock aria-hidden className="size-8 stroke-[1.5]" />
            {t(describeMissingPreview(view))}
          </p>
        )}
        {!copy.final && view.amendments && <Amendments text={view.amendments} />}
      </div>
      <ActionsColumn
        session={session}
        facts={facts}
        redirect={redirect}
        onShowPage={(page) => scrollToPage(registry.pageNodes, page)}
      />
      <OpenSigningDialog session={session} />
    </div>
  )
}
