/*
 * Shows a waiting notice inside one status region that stays mounted while its contents change.
 * The inner block is keyed by `reason`, so a new reason remounts it and plays the rise animation
 * again, whereas a changed title alone replaces the text in place.
 */
import { useTranslation } from '@/lib/language/translate'
import type { WaitingNotice } from './describeWaiting'

/** The notice as text. Screen readers read out its changes. */
export function WaitingStatus({ notice: { mood, title, reason, next } }: { notice: WaitingNotice }) {
  const t = useTranslation()
  // `next` needs the mood 'waiting' as well, so its pulsing dot can't show while connecting.
  return (
    <div role="status" className="flex flex-col gap-2">
      <div key={reason} className="flex flex-col gap-1 motion-safe:animate-rise">
        <h2 className="text-xl font-semibold text-balance">{t(title)}</h2>
        <p className="text-base text-pretty text-muted-foreground wrap-anywhere">{t(reason)}</p>
      </div>
      {next && mood === 'waiting' && (
        <p className="flex items-baseline gap-2 text-sm text-success">
          <span
            aria-hidden
            className="size-2 shrink-0 -translate-y-px rounded-full bg-success motion-safe:animate-breathe"
          />
          <span className="text-balance">{t(next)}</span>
        </p>
      )}
    </div>
  )
}
