/*
 * Checks the wording of reward weeks, within a month and across two, and of payout states.
 */
import { expect, test } from 'vitest'
import { formatRewardsWeekRange, payoutStatusLabel } from './rewardTexts'

test('a week names its second month only when it has one', () => {
  expect(['2024-01-29', '2024-03-03'].map(formatRewardsWeekRange)).toEqual(['Jan 29 to Feb 4', 'Mar 3 to 9'])
})

test('an approval shows only until the payout has a state of its own', () => {
  // No label exists for queued, so the approval date decides; processing has one, which wins.
  const labels = ['queued', 'processing'].map((status) =>
    payoutStatusLabel({ status, approvedAt: '2024-03-03' }),
  )
  expect(labels).toEqual(['Approved for payout run', 'Processing'])
})
