/*
 * Turns the chosen banner into something to see: a thin strip for a passing state, or a full card
 * with a reload button. The shape of the entry in the table of words decides between the two, so a
 * banner changes its form by changing its words. The choice of banner is made elsewhere, and this
 * component keeps no state.
 */
import { RefreshCw, TriangleAlert, WifiOff } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { type Banner, TOKEN_WAIT_TEXTS } from './chooseBanner'

/**
 * A plain string makes a strip; an object makes a card and has to bring all four parts.
 */
type Words = string | { icon: ReactNode; title: string; body: string; action: string }

/**
 * The `Record` type makes the compiler ask for words for each banner. The texts are only marked
 * here and translated when drawn, because this table is built once, when the module loads.
 */
const WORDS: Record<Banner, Words> = {
  lost: {
    icon: <WifiOff className="text-stage-error" />,
    title: text('Connection lost'),
    body: text('The connection to the live stream was lost and could not be recovered.'),
    action: text('Click to rejoin'),
  },
  rejoining: {
    icon: <RefreshCw className="motion-safe:animate-spin" />,
    title: text('Reconnecting…'),
    body: text("We'll keep trying to reconnect you automatically. You can also rejoin now."),
    action: text('Click to rejoin'),
  },
  unreachable: {
    icon: <TriangleAlert className="text-stage-warning" />,
    title: text("Can't reach the live stream"),
    body: text(
      'Your network may be blocking the live video connection. Try refreshing, or join from another network.',
    ),
    action: text('Refresh'),
  },
  ...TOKEN_WAIT_TEXTS,
  unstable: text('Connection is unstable. Reconnecting…'),
  reconnecting: text('Reconnecting…'),
}

/** A strip along the top of the stage, or a card over all of it where a reload may help. */
export function ConnectionBanner({ banner }: { banner: Banner }) {
  const t = useTranslation()
  const words = WORDS[banner]
  // The strip lets clicks through to the stage and uses the `status` role, which screen readers
  // announce politely. Only 'unstable' gets the warning colour.
  if (typeof words === 'string') {
    return (
      <p
        role="status"
        className={cn(
          'pointer-events-none absolute inset-x-0 top-0 z-60 flex items-center justify-center gap-2 px-4 py-2 text-sm font-medium',
          banner === 'unstable' ? 'bg-stage-warning text-black' : 'bg-black/75 text-white',
        )}
      >
        <Spinner />
        {t(words)}
      </p>
    )
  }
  // The card covers the stage and takes clicks. Its `alert` role is announced at once. Whatever
  // the button says, "Refresh" or "Click to rejoin", it reloads the page.
  return (
    <div
      role="alert"
      className="absolute inset-0 z-60 flex flex-col items-center justify-center gap-2 bg-black p-4 text-center"
    >
      <span aria-hidden className="*:size-7 md:mb-2 md:*:size-10">
        {words.icon}
      </span>
      <h2 className="text-base font-semibold md:text-xl">{t(words.title)}</h2>
      <p className="max-w-md text-sm text-balance text-muted-foreground">{t(words.body)}</p>
      <Button className="md:mt-3" onClick={() => window.location.reload()}>
        {t(words.action)}
      </Button>
    </div>
  )
}
