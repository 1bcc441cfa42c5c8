/*
 * Draws the two structured answers of the language model: suggested topics, and the sentiment
 * analysis with its score tiles. The fields arrive as unknown values, so they go through the
 * protocol's readers or strict comparisons before they are shown. Known words such as 'high' are
 * looked up in a map and translated, while unknown ones are shown as the model wrote them. The
 * components keep no state and draw only from the answer they are given.
 */
import { Activity, Frown, type LucideIcon, Meh, Smile } from 'lucide-react'
import { type AnyRecord, isRecord, listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import { Badge } from '@/components/ui/Badge'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { RecapBulletList } from '../recap/recapSections'

/**
 * Serves both tiles: the levels are for engagement, the other three words for sentiment. Keys are
 * lower case and must match the words that the sentiment request allows.
 */
const ASSISTANT_VALUE_LABELS = new Map<string, string>([
  ['high', text('High')],
  ['medium', text('Medium')],
  ['low', text('Low')],
  ['positive', text('Positive')],
  ['neutral', text('Neutral')],
  ['negative', text('Negative')],
])

/** Priorities have keys of their own, because other languages bend the word to fit. */
const PRIORITY_LABEL_KEYS = new Map<string, string>([
  ['high', text('priority|High')],
  ['medium', text('priority|Medium')],
  ['low', text('priority|Low')],
  ['normal', text('priority|Normal')],
])

/**
 * Finds the wording of a priority, or gives the priority back as it came. An empty one stays
 * empty, and the badge then hides itself through empty:hidden.
 */
function priorityLabel(t: Translate, priority: string): string {
  const key = PRIORITY_LABEL_KEYS.get(priority)
  // If t hands the key back unchanged, there is no wording for it, and showing it would put
  // 'priority|High' on the badge. The plain 'high' is used instead, which the badge capitalizes by
  // its style.
  return key && t(key) !== key ? t(key) : priority
}

/**
 * Compares the raw value exactly, so 'normal', 'High' or a missing priority gets the outline.
 */
function priorityVariant(priority: unknown) {
  if (priority === 'high') return 'destructive'
  return priority === 'medium' ? 'warning' : 'outline'
}

/** The topics that the model suggests for the next meeting. */
export function SuggestedTopics({ answer }: { answer: AnyRecord }) {
  const t = useTranslation()
  return (
    <ul className="flex flex-col gap-2">
      {listOf(answer.suggestions)
        .map(recordOf)
        .map(({ title, description, priority }, index) => (
          <li key={index} className="rounded-lg border bg-foreground/3 p-3 wrap-anywhere">
            <div className="flex items-start justify-between gap-3">
              <h4 className="font-medium">{textOf(title)}</h4>
              <Badge className="capitalize empty:hidden" variant={priorityVariant(priority)}>
                {priorityLabel(t, textOf(priority))}
              </Badge>
            </div>
            <p className="mt-1 text-muted-foreground">{textOf(description)}</p>
          </li>
        ))}
    </ul>
  )
}

interface ScoreTileProps {
  icon: LucideIcon
  caption: string
  value: unknown
  /**
   * Expected as a share from 0 to 1 and drawn as the width of the bar: 0.75 gives 75%. A negative
   * score is raised to 0, and what goes beyond 100% is cut off by the track's overflow-hidden.
   */
  score: unknown
  /** A text color, for the icon and the bar. */
  tone: string
}

/**
 * Shows one value with its score. The tone is set on both the icon and the bar; the bar takes its
 * fill from the text color through bg-current, so a background class as tone would not color the
 * icon.
 */
function ScoreTile({ icon: Icon, caption, value, score, tone }: ScoreTileProps) {
  const t = useTranslation()
  // Undefined for a word outside the map. The value is then shown untranslated, with its first
  // letter in upper case: 'mixed' reads 'Mixed'.
  const label = ASSISTANT_VALUE_LABELS.get(textOf(value))
  return (
    <div className="rounded-lg border bg-foreground/3 p-3">
      <p className="flex items-center gap-1.5 text-xs text-muted-foreground">
        <Icon aria-hidden className={cn('size-4', tone)} />
        {caption}
      </p>
      <p className="mt-1 mb-2 text-xl font-semibold first-letter:uppercase">
        {label ? t(label) : textOf(value)}
      </p>
      <div className="h-1.5 overflow-hidden rounded-full bg-foreground/10">
        <div
          className={cn('h-full rounded-full bg-current', tone)}
          style={{ width: `${Math.max(0, numberOf(score)) * 100}%` }}
        />
      </div>
    </div>
  )
}

/**
 * Gives the icon and tone that SentimentResult spreads into its tile. Whatever is neither
 * 'positive' nor 'negative', a missing sentiment included, gets the neutral face.
 */
function moodOf(sentiment: unknown) {
  if (sentiment === 'positive') return { icon: Smile, tone: 'text-success' }
  return sentiment === 'negative'
    ? { icon: Frown, tone: 'text-destructive' }
    : { icon: Meh, tone: 'text-warning' }
}

/** How a meeting felt to the model, and who spoke. */
export function SentimentResult({ answer }: { answer: AnyRecord }) {
  const t = useTranslation()
  // Participation is drawn only if it is a record. Inside it, nothing but a literal true counts as
  // balanced; a missing value or the text 'true' reads as 'Could be improved'.
  const { sentiment, participation } = answer
  const moments = listOf(answer.emotionalMoments).map(textOf)
  return (
    <div className="flex flex-col gap-4">
      <div className="grid grid-cols-2 gap-2">
        <ScoreTile
          {...moodOf(sentiment)}
          caption={t('Sentiment')}
          value={sentiment}
          score={answer.sentimentScore}
        />
        <ScoreTile
          icon={Activity}
          tone="text-blue-500"
          caption={t('Engagement')}
          value={answer.engagement}
          score={answer.engagementScore}
        />
      </div>
      {moments.length > 0 && (
        <div>
          <h4 className="mb-2 font-semibold">{t('Key Emotional Moments')}</h4>
          <RecapBulletList items={moments} />
        </div>
      )}
      {isRecord(participation) && (
        <div className="flex flex-col gap-1 text-muted-foreground">
          <h4 className="mb-1 font-semibold text-foreground">{t('Participation Analysis')}</h4>
          <p>
            {t('Most Active:')} <span className="text-foreground">{textOf(participation.mostActive)}</span>
          </p>
          <p>
            {t('Balance:')}{' '}
            {participation.balanced === true ? (
              <span className="text-success">{t('Well balanced')}</span>
            ) : (
              <span className="text-warning">{t('Could be improved')}</span>
            )}
          </p>
          <p className="empty:hidden">{textOf(participation.notes)}</p>
        </div>
      )}
    </div>
  )
}
