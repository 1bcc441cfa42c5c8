/*
 * Shows the rewards balance on a button and keeps it current by polling. Pressing it fetches the
 * balance once more and then either opens a popover with the full rewards content or hands over to
 * the caller. The summary feeds both the amount and the terms that decide whether the check mark
 * appears.
 */
import { Check, Coins } from 'lucide-react'
import { Suspense, useState } from 'react'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { Skeleton } from '@/components/ui/Skeleton'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { accentOf } from './activityLooks'
import { formatTokenAmount, reachesMinimum } from './rewardAmounts'
import { useRewardsSummary } from './rewardsApi'
import { useRewardTerms } from './rewardsConfig'

/**
 * Loaded on demand, so the content's code isn't fetched just to show the button. The Suspense
 * fallback below fills the popover meanwhile.
 */
const RewardsDialogContent = lazyPage(() => import('./dialog/RewardsDialogContent'))

const RELOAD_MS = 60_000

/** In English, thousands aren't separated, to keep the button narrow. */
const showAmount = (units: number) =>
  getIntlLocale('en').startsWith('en') ? units.toFixed(2) : formatTokenAmount(units)

export interface RewardsBalanceButtonProps {
  /** Without the caption. */
  compact?: boolean
  /** Where there is no room for the popover: called instead of opening it. */
  onOpenRewards?: () => void
}

/** The balance in the Studio's top bar, with a check once it can be withdrawn. It opens the rewards dialog. */
export function RewardsBalanceButton({ compact = false, onOpenRewards }: RewardsBalanceButtonProps) {
  const t = useTranslation()
  const [isOpen, setOpen] = useState(false)
  // Refetches every minute, so rewards earned during a session turn up without opening anything.
  const { data: summary, refetch } = useRewardsSummary({ refetchInterval: RELOAD_MS })
  const terms = useRewardTerms(summary)
  const available = summary?.balance.availableBalance ?? 0
  // A dash stands for a balance that isn't loaded yet, so it can't be mistaken for a real 0.00.
  const amount = summary ? showAmount(available) : '—'
  // With onOpenRewards given, opening leaves isOpen false, so the popover stays shut and the next
  // press counts as opening again. Closing always goes to the state and doesn't refetch.
  const toggle = (opens: boolean) => {
    if (opens) void refetch()
    if (opens && onOpenRewards) onOpenRewards()
    else setOpen(opens)
  }
  // The aria-label replaces the button's inner text for screen readers, so it has to repeat the
  // amount, and it names the button even when compact hides the caption.
  return (
    <Popover open={isOpen} onOpenChange={toggle}>
      <PopoverTrigger
        aria-label={`${t('Rewards')} ${amount}`}
        className="focus-ring relative flex h-9 shrink-0 items-center gap-2 rounded-lg bg-secondary px-2.5 text-left transition-colors hover:bg-accent data-[state=open]:bg-accent pointer-coarse:h-11"
      >
        <Coins aria-hidden className={`size-4 ${accentOf('bonus')}`} />
        <span className="flex flex-col">
          {!compact && <span className="text-[10px]/3 text-muted-foreground">{t('Rewards')}</span>}
          <span className="text-sm/4 font-semibold tabular-nums">{amount}</span>
        </span>
        {reachesMinimum(available, terms) && (
          <Check
            aria-hidden
            strokeWidth={4}
            className="absolute -top-1 -right-1 size-4 rounded-full bg-stage-success p-0.75 text-stage"
          />
        )}
      </PopoverTrigger>
      <PopoverContent
        align="end"
        sideOffset={8}
        collisionPadding={12}
        aria-label={t('Rewards')}
        className="max-h-[min(40rem,var(--radix-popover-content-available-height))] w-120 max-w-[calc(100vw-1.5rem)] overflow-y-auto p-0"
      >
        <Suspense fallback={<Skeleton className="m-4 h-96" />}>
          <RewardsDialogContent />
        </Suspense>
      </PopoverContent>
    </Popover>
  )
}
