/*
 * Shows live insights into a room's chat: suggested actions for the host, the mood, the topics and
 * the most active writers. The panel derives the topics, sentiments and ranking from the messages
 * in one memoized step, and the suggestions are then built from those same topics. Each group
 * hides itself when it has no entries, so a quiet chat leaves little more than the heading. The
 * only state is the list of dismissed suggestions; acting on one is left to the callback of the
 * parent.
 */
import { Sparkles, X } from 'lucide-react'
import { useMemo, useState, type ReactNode } from 'react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import {
  buildInsightSuggestions,
  CHAT_TOPICS,
  countSentiments,
  extractChatTopics,
  rankEngagedChatters,
  type ChatTopic,
  type InsightAction,
  type InsightMessage,
  type InsightSuggestion,
} from './chatInsights'

/**
 * The number of people at which a topic's bar is full. 4 people give a width of 40%; 15 would give
 * 150%, which `max-w-full` holds at the end of the track.
 */
const FULL_BAR_COUNT = 10
/**
 * The keys have to match the priorities that `buildInsightSuggestions` gives out, as a card looks
 * up its edge colour by them.
 */
const PRIORITY_EDGES = {
  high: 'border-l-destructive',
  medium: 'border-l-yellow-400',
  low: 'border-l-sky-400',
}
/**
 * One colour for each rank, best first. The length also decides how many chatters are listed, so a
 * fourth colour would bring a fourth row.
 */
const MEDALS = ['bg-yellow-400', 'bg-slate-300', 'bg-orange-400']
/**
 * Needs an entry for every `ChatSentiment`, since the panel reads it without a fallback. The
 * labels are only marked with `text` here and go through `t` while rendering, because the
 * translation hook cannot run outside a component.
 */
const SENTIMENTS = {
  excited: { emoji: '🤩', label: text('Excited') },
  confused: { emoji: '🤔', label: text('Confused') },
  positive: { emoji: '😊', label: text('Positive') },
  negative: { emoji: '😟', label: text('Negative') },
  neutral: { emoji: '😐', label: text('Neutral') },
}

interface InsightsProps {
  /**
   * Has to be a new array whenever a message is added or changed. The memo compares by reference
   * and would not notice a change inside the same array.
   */
  messages: readonly InsightMessage[]
  /**
   * Without it the action button of a suggestion does nothing. Acting on a suggestion does not
   * dismiss it.
   */
  onSuggestionClick?: (action: InsightAction) => void
}

/**
 * The children must be a single mapped array. Its length decides whether the title is shown, so a
 * further child beside the map would keep an otherwise empty group on the page.
 */
function Group({ title, className, children }: { title: string; className?: string; children: ReactNode[] }) {
  if (children.length === 0) return null
  return (
    <div>
      <h4 className="mb-2 text-xs font-medium text-muted-foreground">{title}</h4>
      <ul className={cn('flex flex-col gap-2 text-sm', className)}>{children}</ul>
    </div>
  )
}

function SuggestionCard({
  suggestion,
  onAct,
  onDismiss,
}: {
  suggestion: InsightSuggestion
  onAct: () => void
  onDismiss: () => void
}) {
  const t = useTranslation()
  // The title has a `{count}` placeholder that `titleVars` fills, so 4 people make "4 people
  // asking about pricing". The description is translated without variables.
  const { priority, title, titleVars, description } = suggestion
  return (
    <li
      className={cn(
        'relative rounded-lg border border-l-3 bg-background/50 p-3 motion-safe:animate-rise',
        PRIORITY_EDGES[priority],
      )}
    >
      <p className="pr-6 font-medium">{t(title, titleVars)}</p>
      <p className="mt-0.5 text-xs text-muted-foreground">{t(description)}</p>
      <Button size="sm" variant="outline" className="mt-2.5" onClick={onAct}>
        {t('Take Action')}
      </Button>
      <Button
        variant="ghost"
        size="icon"
        className="absolute top-0.5 right-0.5 text-muted-foreground"
        aria-label={t('Dismiss')}
        onClick={onDismiss}
      >
        <X aria-hidden />
      </Button>
    </li>
  )
}

/** A dismissed suggestion is back with the next message. */
function Suggestions({
  topics,
  onSuggestionClick,
}: { topics: [ChatTopic, number][] } & Pick<InsightsProps, 'onSuggestionClick'>) {
  const t = useTranslation()
  // Dismissing depends on this memo. While `topics` stays the same array, the suggestions stay the
  // same objects and `includes` finds them; built anew on each render, a dismissed card would
  // return at once.
  const suggestions = useMemo(() => buildInsightSuggestions(topics), [topics])
  // Holds the suggestion objects and not their topics, so an entry matches nothing in a list that
  // was built later, even for the same topic.
  const [dismissed, setDismissed] = useState<InsightSuggestion[]>([])
  return (
    <Group title={t('Action Suggestions')}>
      {suggestions
        .filter((suggestion) => !dismissed.includes(suggestion))
        .map((suggestion) => (
          <SuggestionCard
            key={suggestion.topic}
            suggestion={suggestion}
            onAct={() => onSuggestionClick?.(suggestion.action)}
            onDismiss={() => setDismissed([...dismissed, suggestion])}
          />
        ))}
    </Group>
  )
}

/**
 * The mood of the chat, its topics and who writes most. Word lists in the page find them, not a
 * language model.
 */
export function AIInsightsPanel({ messages, onSuggestionClick }: InsightsProps) {
  const t = useTranslation()
  // Besides saving work on unrelated renders, this keeps the identity of `topics` stable, on which
  // the memo in `Suggestions` relies. The ranking is cut only after sorting, so the highest scores
  // remain.
  const { topics, sentiments, chatters } = useMemo(
    () => ({
      topics: extractChatTopics(messages),
      sentiments: countSentiments(messages),
      chatters: rankEngagedChatters(messages).slice(0, MEDALS.length),
    }),
    [messages],
  )
  return (
    <section aria-label={t('AI Insights')} className="rounded-xl border bg-card">
      <div className="flex items-center gap-2 border-b p-3">
        <Sparkles aria-hidden className="size-4 text-highlight" />
        <h3 className="flex-1 text-sm font-semibold">{t('AI Insights')}</h3>
        <Badge variant="success">{t('Live')}</Badge>
      </div>
      <div className="flex max-h-96 flex-col gap-4 overflow-y-auto p-3">
        <Suggestions topics={topics} onSuggestionClick={onSuggestionClick} />
        <Group title={t('Chat Sentiment')} className="flex-row flex-wrap gap-1.5">
          {sentiments.map(([sentiment, count]) => (
            <li
              key={sentiment}
              className="flex items-center gap-1.5 rounded-full bg-muted px-2.5 py-1 text-xs"
            >
              <span aria-hidden>{SENTIMENTS[sentiment].emoji}</span>
              {t(SENTIMENTS[sentiment].label)}
              <b className="font-semibold tabular-nums">{count}</b>
            </li>
          ))}
        </Group>
        <Group title={t('Trending Topics')}>
          {topics.map(([topic, count]) => (
            <li key={topic} className="flex items-center gap-3">
              <span className="w-24 truncate">{t(CHAT_TOPICS[topic].name)}</span>
              <span className="h-1.5 flex-1 overflow-hidden rounded-full bg-muted">
                <span
                  className="block h-full max-w-full rounded-full bg-highlight motion-safe:transition-[width]"
                  style={{ width: `${(100 * count) / FULL_BAR_COUNT}%` }}
                />
              </span>
              <span className="min-w-4 text-right text-xs tabular-nums">{count}</span>
            </li>
          ))}
        </Group>
        <Group title={t('Most Engaged')}>
          {chatters.map(({ user, score }, index) => (
            <li key={index} className="flex items-center gap-2">
              <span
                className={cn(
                  'grid size-5 shrink-0 place-items-center rounded-full text-xs font-semibold text-black',
                  MEDALS[index],
                )}
              >
                {index + 1}
              </span>
              <span className="flex-1 truncate">{user || t('Guest')}</span>
              <Badge variant="secondary">
                {score === 1 ? t('1 pt') : t('{count} pts', { count: score })}
              </Badge>
            </li>
          ))}
        </Group>
      </div>
    </section>
  )
}
