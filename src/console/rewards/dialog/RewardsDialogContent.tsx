/*
 * Loads the rewards summary once and shares it among three tabs. The rewards and badges tabs
 * cannot be drawn without it and show a notice in its place. The calculator is rendered in any
 * case, with an undefined balance until the summary arrives.
 */
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Skeleton } from '@/components/ui/Skeleton'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { text, useTranslation } from '@/lib/language/translate'
import { useRewardsSummary } from '../rewardsApi'
import { BadgesTab } from './BadgesTab'
import { EarningsCalculator } from './EarningsCalculator'
import { MyRewardsPanel } from './MyRewardsPanel'

/**
 * Each id must match the `value` of a TabsContent below; the first is also the default tab.
 */
const TABS = [
  ['rewards', text('My Rewards')],
  ['badges', text('Badges')],
  ['calculator', text('Calculator')],
] as const

const COLUMN = 'flex flex-col gap-3 empty:hidden'

/** A user's digital rewards in three tabs: the body of the top bar's popover, the Wallet tab and the rewards panel. */
export default function RewardsDialogContent() {
  const t = useTranslation()
  const { data: summary, isError, refetch } = useRewardsSummary()
  // An alert after a failure, placeholders before the first data, and `false`, which React renders
  // as nothing, once loaded. React Query keeps earlier data when a later fetch fails, so the alert
  // can stand above a summary that is still shown.
  const notice = isError ? (
    <Alert
      severity="warning"
      title={t('Rewards are temporarily unavailable')}
      action={
        <Button variant="outline" size="sm" onClick={() => void refetch()}>
          {t('Try again')}
        </Button>
      }
    >
      {t('Your balance is safe. Please try again in a moment.')}
    </Alert>
  ) : (
    !summary && [1, 2, 3].map((block) => <Skeleton key={block} className="h-32 rounded-xl" />)
  )
  return (
    <Tabs defaultValue="rewards" className="min-h-0 flex-1 overflow-y-auto p-4">
      <TabsList className="flex">
        {TABS.map(([id, label]) => (
          <TabsTrigger key={id} value={id} className="grow px-2">
            {t(label)}
          </TabsTrigger>
        ))}
      </TabsList>
      <TabsContent value="rewards" className={COLUMN}>
        {notice}
        {summary && <MyRewardsPanel summary={summary} />}
      </TabsContent>
      <TabsContent value="badges" className={COLUMN}>
        {notice}
        {summary && <BadgesTab balance={summary.balance} badges={summary.badges} />}
      </TabsContent>
      <TabsContent value="calculator" className={COLUMN}>
        <EarningsCalculator balance={summary?.balance} />
      </TabsContent>
    </Tabs>
  )
}
