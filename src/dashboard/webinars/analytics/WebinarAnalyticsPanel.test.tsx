/*
 * Covers when the report shows a figure, a curve or a note, and how money is worded. The panel
 * cases render with an empty faked API answer and pass `stats` directly, so the props alone decide
 * what is asserted.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { translate } from '@/lib/language/translate'
import { fakeApiAnswer } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { averageOrderText, revenueText } from './figures'
import { WebinarAnalyticsPanel } from './WebinarAnalyticsPanel'

// Unmounts the panel after each case, so that `screen` finds only the current one.
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

// Two values are the least that make a curve; one point is not drawn.
it.each([
  [[], false],
  [[100], false],
  [[100, 80], true],
])('draws a retention curve only of what was measured: %j', async (values, isDrawn) => {
  fakeApiAnswer({})
  render(
    <WithQueries>
      <WebinarAnalyticsPanel
        webinarId="w"
        stats={{ retentionCurve: { values } }}
        isLoading={false}
        error={null}
      />
    </WithQueries>,
  )
  // This heading is part of each full report, so waiting for it shows that a missing curve was
  // left out, not just late.
  await screen.findByText('Registrations by Source')
  expect(screen.queryByText('Audience Retention Curve') !== null).toBe(isDrawn)
})

// A single currency is divided, as in 100 / 3 = 33.33. Two currencies are listed side by side and
// have no average. The upper-bound wording belongs to the sum only.
it.each([
  [{ total: 100, count: 3 }, '$100', '$33.33'],
  [{ total: 19.2, count: 1, byCurrency: [['EUR', 19.2]] as const }, '€19.20', '€19.20'],
  [
    {
      total: 93.47,
      count: 3,
      byCurrency: [
        ['USD', 74.27],
        ['EUR', 19.2],
      ] as const,
    },
    '$74.27 + €19.20',
    '—',
  ],
  [{ total: 40, count: 1, isUpperBound: true }, 'Up to $40', '$40'],
])('never adds up what was sold in several currencies: %j', (revenue, sum, average) => {
  expect([revenueText(translate, revenue), averageOrderText(revenue)]).toEqual([sum, average])
})

// The breakdown adds up to 3 + 0 + 1 = 4 people. Four registered match it, so no note appears; a
// fifth is somebody the rate doesn't cover.
it.each([
  [4, false],
  [5, true],
])(
  'names the base of the show rate if some signed up after the event: %j registered',
  async (registered, isNamed) => {
    fakeApiAnswer({})
    const attendanceBreakdown = { attended: 3, registered: 0, no_show: 1 }
    const stats = { showRate: 75, attendanceBreakdown, conversionFunnel: { registered } }
    render(
      <WithQueries>
        <WebinarAnalyticsPanel webinarId="w" stats={stats} isLoading={false} error={null} />
      </WithQueries>,
    )
    await screen.findByText('Show Rate')
    expect(screen.queryByText('Of those who registered in time') !== null).toBe(isNamed)
  },
)
