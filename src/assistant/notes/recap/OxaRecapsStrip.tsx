/*
 * Shows the recaps that match a search as a row of cards that scrolls sideways. `OxaRecapsStrip`
 * gets the digests from a shared query, filters them and decides between an error, nothing and the
 * row, while `DigestCard` draws one digest and reports its id when clicked. Opening the recap is
 * left to the caller.
 */
import type { OxaRecapDigest } from '@protocol/oxa/records'
import { Badge } from '@/components/ui/Badge'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { OxaOrb } from '../../face/OxaOrb'
import { RECAP_SURFACE, RecapChips } from './RecapChips'
import { filterOxaRecaps, useOxaRecaps } from './recapQueries'
import { formatRecapDate } from './recapTexts'

/**
 * Cards appear one after another, 40 ms apart, up to index 6. The card at index 2 waits 80 ms; the
 * one at index 6 and those after it wait 240 ms, so a long row does not keep its last cards hidden
 * for seconds.
 */
const STAGGER_MS = 40
const LAST_STAGGERED = 6

function DigestCard({ digest, onOpen }: { digest: OxaRecapDigest; onOpen: (id: string) => void }) {
  const t = useTranslation()
  // The heading falls back from title to room name to a general phrase. The room gets its own line
  // only if it adds something: with title and room both `Review`, the name appears once.
  const { id, title, roomName, startedAt, summary, decisions, actionItems } = digest
  return (
    <button
      type="button"
      className={cn(
        'focus-ring flex w-72 max-w-[80vw] flex-col gap-1 rounded-xl p-4 text-left transition-colors wrap-anywhere hover:border-highlight/60',
        RECAP_SURFACE,
      )}
      onClick={() => onOpen(id)}
    >
      <span className="text-xs font-medium text-primary">{formatRecapDate(startedAt)}</span>
      <span className="line-clamp-2 font-semibold">{title || roomName || t('Meeting recap')}</span>
      {title && roomName && title !== roomName && (
        <span className="line-clamp-1 text-xs text-muted-foreground">{roomName}</span>
      )}
      <span className="mt-1 mb-auto line-clamp-3 text-sm text-muted-foreground">{summary}</span>
      <span className="mt-2">
        <RecapChips decisions={decisions} actionItems={actionItems} />
      </span>
    </button>
  )
}

/** The assistant's recaps that fit a search, side by side; nothing when there are none. */
export function OxaRecapsStrip({
  search,
  onOpen,
}: {
  search: string
  onOpen: (oxaSessionId: string) => void
}) {
  const t = useTranslation()
  const recaps = useOxaRecaps()
  const digests = filterOxaRecaps(recaps.digests, search)
  // The failure replaces the strip only while no recaps are known; after an earlier success the
  // known ones stay. It has to come before the empty check, which would otherwise hide the failure
  // and its retry button.
  if (recaps.hasFailed && !recaps.isKnown)
    return <ReadFailure message={t('Oxa’s recaps could not be loaded.')} onRetry={recaps.refetch} />
  // An empty list also covers a search without matches, so the heading disappears together with
  // the cards.
  if (digests.length === 0) return null
  return (
    <section aria-labelledby="oxa-recaps-heading">
      <div className="mb-3 flex items-center gap-2.5">
        <OxaOrb still size={22} />
        <h2 id="oxa-recaps-heading" className="font-semibold">
          {t('Recaps from Oxa')}
        </h2>
        <Badge variant="secondary">{digests.length}</Badge>
      </div>
      <ul className="-m-1 flex snap-x scroll-px-1 gap-3 overflow-x-auto p-1 pb-2">
        {digests.map((digest, index) => (
          <li
            key={digest.id}
            className="flex shrink-0 snap-start motion-safe:animate-rise"
            style={{
              animationDuration: '0.25s',
              animationDelay: `${Math.min(index, LAST_STAGGERED) * STAGGER_MS}ms`,
            }}
          >
            <DigestCard digest={digest} onOpen={onOpen} />
          </li>
        ))}
      </ul>
    </section>
  )
}
