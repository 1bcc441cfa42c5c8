/*
 * Feeds the chart components fixed numbers, so the pictures stay the same from one visit to the
 * next. One list of registrations serves the sparkline and the large chart, where a second series
 * is derived from it. One chart gets no series on purpose, to show its empty state.
 */
import { AnimatedCounter } from '@/components/charts/AnimatedCounter'
import { MultiSeriesChart, type ChartSeries } from '@/components/charts/MultiSeriesChart'
import { RetentionCurve } from '@/components/charts/RetentionCurve'
import { Sparkline } from '@/components/charts/Sparkline'
import { TickerStrip } from '@/components/charts/TickerStrip'
import type { KitSection } from '../kitSection'
import { Specimen, SpecimenGrid } from '../Specimen'

/**
 * Twelve points. The engagement values below also number twelve, so the three series line up point
 * by point; add or remove a point in both lists.
 */
const REGISTERED = [120, 180, 150, 260, 310, 280, 420, 460, 510, 480, 640, 720]
/**
 * Attended is 60 percent of registered: 120 gives 72, and 720 gives 432. Engagement is a
 * percentage with an axis of its own; on the scale of the registrations its 58 to 86 would lie
 * almost flat near the bottom.
 */
const SERIES: ChartSeries[] = [
  { name: 'Registered', color: '#a78bfa', values: REGISTERED },
  { name: 'Attended', color: '#00c853', values: REGISTERED.map((count) => count * 0.6) },
  {
    name: 'Engaged, in %',
    color: '#06b6d4',
    axis: 'right',
    values: [62, 58, 66, 71, 69, 74, 72, 78, 81, 77, 84, 86],
  },
]

/**
 * The right axis is set to end at 100 because its one series is in percent.
 */
function ChartsSection() {
  return (
    <div className="grid gap-6">
      <SpecimenGrid>
        <Specimen name="A figure and its course">
          <span className="text-2xl font-semibold tabular-nums">
            <AnimatedCounter value={4_530} />
          </span>
          <Sparkline data={REGISTERED} />
        </Specimen>
        <Specimen name="Retention">
          <RetentionCurve data={[40, 92, 100, 96, 71, 68, 66, 61, 52]} />
        </Specimen>
        <Specimen name="Without data">
          <MultiSeriesChart height={140} />
        </Specimen>
      </SpecimenGrid>
      <Specimen name="Several series, one on the right axis">
        <MultiSeriesChart series={SERIES} rightAxisMax={100} />
      </Specimen>
      <Specimen name="Ticker">
        <TickerStrip
          items={['3 rooms live', 'Next session in 12 minutes', '41 registrations today', '2 guests waiting']}
        />
      </Specimen>
    </div>
  )
}

export const section: KitSection = {
  id: 'charts',
  title: 'Charts',
  about: 'Few lines, and the number that people came for in large type. Never a curve that was not measured.',
  order: 370,
  Content: ChartsSection,
}
