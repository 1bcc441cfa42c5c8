/*
 * Turns the insights stored with a meeting note into cards. One table says which fields belong to
 * which type of meeting and how they are drawn. listInsights picks the rows for the note's type,
 * reads their fields and drops the empty ones, and ScenarioInsights draws what remains. Items
 * reach the component as a list of texts even when the field holds a single text, so it needs no
 * second look at the note.
 */
import { Mail } from 'lucide-react'
import { listOf, recordOf, textOf } from '@protocol/fields'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { Card } from '@/components/ui/Card'
import { text, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { MeetingNote } from '../meetingNote'
import { RecapBulletList } from '../recap/recapSections'

type Insight = [
  type: string,
  field: string,
  shownAs: 'list' | 'text' | 'email' | 'quotes',
  heading: string,
  mark?: string,
]

/**
 * Rows are drawn in this order. The heading doubles as the React key of its card, so two rows of
 * one meeting type must not share a heading.
 */
const INSIGHTS: readonly Insight[] = [
  ['sales', 'objections', 'list', text('Objections Raised'), '🚫'],
  ['sales', 'buying_signals', 'list', text('Buying Signals'), '✅'],
  ['sales', 'pain_points', 'list', text('Pain Points'), '😣'],
  ['sales', 'budget_mentioned', 'text', text('Budget Mentioned')],
  ['sales', 'follow_up_email_draft', 'email', text('Suggested Follow-Up Email')],
  ['coaching', 'wins', 'list', text('Wins & Achievements'), '🏆'],
  ['coaching', 'insights', 'list', text('Key Insights'), '💡'],
  ['coaching', 'homework', 'list', text('Homework/Assignments'), '📚'],
  ['coaching', 'commitments', 'list', text('Commitments Made'), '🤝'],
  ['coaching', 'emotional_tone_shifts', 'list', text('Emotional Tone Shifts'), '💭'],
  ['podcast', 'viral_quotes', 'quotes', text('Viral-Worthy Quotes'), '✨'],
  ['podcast', 'suggested_titles', 'list', text('Episode Title Ideas'), '📺'],
  ['podcast', 'short_form_ideas', 'list', text('Short-Form Content Ideas'), '🎬'],
  ['podcast', 'episode_summary', 'text', text('Show Notes Summary')],
]

/**
 * An entry that is no string is shown as JSON rather than dropped: { a: 1 } becomes {"a":1}.
 */
const asText = (entry: unknown) => (typeof entry === 'string' ? entry : JSON.stringify(entry))

/** The insights that a note has for its own type of meeting. */
export function listInsights({ scenario_insights, meeting_type }: MeetingNote) {
  const own = recordOf(scenario_insights[meeting_type])
  return INSIGHTS.filter(([type]) => type === meeting_type)
    .map(([, field, shownAs, heading, mark]) => {
      // Quotes are stored as a list too; they differ from 'list' only in how they are drawn.
      const isList = shownAs === 'list' || shownAs === 'quotes'
      // A single text is wrapped in an array and an empty one filtered out, so the length check
      // below works for both kinds. A budget of '' gives [] and no card; '10k' gives ['10k'].
      return {
        shownAs,
        heading,
        mark,
        items: isList ? listOf(own[field]).map(asText) : [textOf(own[field])].filter(Boolean),
      }
    })
    .filter(({ items }) => items.length > 0)
}

/** What matters in a sales call, a coaching session or a podcast; nothing for other meetings. */
export function ScenarioInsights({ note }: { note: MeetingNote }) {
  const t = useTranslation()
  // The toast appears only after a successful copy; a failed one passes without a word from here.
  const onCopied = (isCopied: boolean) => isCopied && toast.success(t('Follow-up email copied to clipboard.'))
  return listInsights(note).map(({ shownAs, heading, mark, items }) => (
    <Card key={heading} className="flex flex-col items-start gap-3 p-4 text-sm wrap-anywhere">
      <h3 className="flex items-center gap-2 text-base font-semibold">
        {shownAs === 'email' && <Mail aria-hidden className="size-4 text-primary" />}
        {mark ? `${mark} ${t(heading)}` : t(heading)}
      </h3>
      {shownAs === 'list' && <RecapBulletList items={items} />}
      {shownAs === 'quotes' &&
        items.map((quote, index) => (
          <blockquote
            key={index}
            className="w-full rounded-r-lg border-l-2 border-highlight bg-highlight/10 px-3 py-2 italic"
          >{`"${quote}"`}</blockquote>
        ))}
      {(shownAs === 'text' || shownAs === 'email') && (
        <p className="leading-6 whitespace-pre-wrap">{items[0]}</p>
      )}
      {shownAs === 'email' && (
        <CopyButton size="sm" value={items.join('')} label={t('Copy to Clipboard')} onOutcome={onCopied} />
      )}
    </Card>
  ))
}
