/*
 * Asks for an analysis of the clip figures and lists the topics, platforms and advice that come
 * back. TrendsCard owns the query and picks between skeleton, findings, a hint about too few views
 * and an error with a retry button. Trends turns the answer into pairs of a head and an optional
 * text, which Findings draws.
 */
import { useQuery } from '@tanstack/react-query'
import { Sparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import { CLIP_PLATFORM_IDS } from '@protocol/clips'
import { choiceOf } from '@protocol/fields'
import { describeFailure } from '@/components/actions/useAction'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { Skeleton } from '@/components/ui/Skeleton'
import { useTranslation } from '@/lib/language/translate'
import { PlatformName } from '../clipMarks'
import type { ClipAnalytics } from './clipAnalytics'
import { analyzeClipTrends, type ClipTrends, FEWEST_VIEWS_FOR_TRENDS } from './clipTrends'

/**
 * Used for gcTime as well as staleTime: the default would drop an unused answer after five
 * minutes, and coming back to the page would ask again.
 */
const KEPT_MS = 3_600_000

function Findings({
  title,
  items,
}: {
  title: string
  /**
   * Without a second entry the paragraph stays empty, and its style hides it.
   */
  items: readonly (readonly [head: ReactNode, more?: string])[]
}) {
  // Leaves out the heading too, so no title stands over an empty list.
  if (items.length === 0) return null
  return (
    <section className="flex flex-col gap-3">
      <h4 className="text-xs font-medium tracking-wide text-muted-foreground uppercase">{title}</h4>
      {items.map(([head, more], index) => (
        <div key={index} className="text-sm wrap-anywhere">
          <div className="flex items-center gap-2">{head}</div>
          <p className="text-muted-foreground empty:hidden">{more}</p>
        </div>
      ))}
    </section>
  )
}

function Trends({ topics, platforms, recommendations, patterns }: ClipTrends) {
  const t = useTranslation()
  return (
    <>
      <p className="text-sm empty:hidden">{patterns}</p>
      <div className="grid gap-6 md:grid-cols-3">
        <Findings
          title={t('Trending topics')}
          items={topics.map(({ topic, score, why }) => [
            <>
              {topic}
              {score !== null && <Badge variant="secondary">{score}</Badge>}
            </>,
            why,
          ])}
        />
        <Findings
          title={t('Platforms')}
          items={platforms.map(({ platform, bestFor, performance }) => {
            // The model writes platform names freely, so the name is lowercased before it is
            // matched. One that matches no known id is shown just as it was written.
            const known = choiceOf(platform.toLowerCase(), CLIP_PLATFORM_IDS, null)
            // Empty parts are dropped first, so a lone performance text gets no separator in front
            // of it.
            const more = [bestFor, performance].filter(Boolean).join(' · ')
            return [known ? <PlatformName key={known} platform={known} /> : platform, more]
          })}
        />
        <Findings title={t('Recommendations')} items={recommendations.map((advice) => [advice])} />
      </div>
    </>
  )
}

/** What the model makes of the figures. Its answer is kept for an hour, and its failure touches nothing else. */
export function TrendsCard({ analytics: { total, byClip } }: { analytics: ClipAnalytics }) {
  const t = useTranslation()
  // The key holds the clip ids and whether the views suffice, but not the figures. More views
  // within the hour therefore do not ask again, while reaching the threshold or a change in the
  // listed clips does. Without retries a failure shows at once, and asking again is left to the
  // button.
  const trends = useQuery({
    queryKey: ['clip-trends', total.views >= FEWEST_VIEWS_FOR_TRENDS, byClip.map(({ clip }) => clip.id)],
    // Null is a valid answer here and brings up the hint about views; undefined would mean that
    // there is no answer yet.
    queryFn: () => analyzeClipTrends(total.views, byClip),
    staleTime: KEPT_MS,
    gcTime: KEPT_MS,
    retry: false,
  })
  return (
    <Card className="flex flex-col gap-4 p-4">
      <h3 className="flex items-center gap-2 font-semibold">
        <Sparkles aria-hidden className="size-4 text-highlight" />
        {t('AI trend analysis')}
      </h3>
      {trends.isPending && <Skeleton className="h-28 rounded-lg" />}
      {trends.data && <Trends {...trends.data} />}
      {trends.data === null && (
        <p className="text-sm text-muted-foreground">
          {t('Trends appear once your clips have {count} views.', { count: FEWEST_VIEWS_FOR_TRENDS })}
        </p>
      )}
      {trends.isError && (
        <div role="alert" className="flex items-center justify-between gap-3 text-sm text-destructive">
          {describeFailure(t, trends.error)}
          <Button variant="outline" size="sm" onClick={() => void trends.refetch()}>
            {t('Try again')}
          </Button>
        </div>
      )}
    </Card>
  )
}
