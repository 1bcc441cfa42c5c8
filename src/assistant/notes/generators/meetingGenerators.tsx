/*
 * Defines what the assistant can make of a meeting and runs it. An entry of the table joins a
 * request builder, a check of the answer and the component that draws it. runGenerator sends the
 * request, applies the check and returns the answer for that component, or null. A new kind of
 * result needs an entry here, while the runner stays the same.
 */
import { FileText, type LucideIcon, Mail, MessageSquare, TrendingUp } from 'lucide-react'
import type { ComponentType } from 'react'
import { type AnyRecord, listOf, textOf } from '@protocol/fields'
import { integrationsApi } from '@/lib/api/resources/integrationsApi'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import type { MeetingNote } from '../meetingNote'
import { SentimentResult, SuggestedTopics } from './generatedViews'
import {
  executiveSummaryRequest,
  followUpEmailRequest,
  nextTopicsRequest,
  sentimentRequest,
} from './meetingPrompts'

/** One thing that the language model can make of a meeting. */
export interface MeetingGenerator {
  title: string
  icon: LucideIcon
  button: string
  again: string
  request: (note: MeetingNote) => { prompt: string }
  /** Whether the note has the content that this needs. If missing, every note has. */
  isFor?: (note: MeetingNote) => boolean
  /**
   * Decides whether an answer is worth showing; on false, runGenerator returns null and the
   * section stays empty.
   */
  hasContent: (answer: AnyRecord) => boolean
  View: ComponentType<{ answer: AnyRecord }>
  logged: string
  /** Shown after a failure. If missing, the section stays empty. */
  failureText?: string
}

/**
 * Shared by the entries whose answer is plain text in answer.text. A failureText is delivered in
 * that same field, so it suits only entries with such a View.
 */
const WRITES_TEXT = {
  again: text('Regenerate'),
  hasContent: (answer: AnyRecord) => textOf(answer.text) !== '',
  View: ({ answer }: { answer: AnyRecord }) => (
    <p className="rounded-lg border bg-foreground/3 p-4 leading-6 whitespace-pre-wrap wrap-anywhere">
      {textOf(answer.text)}
    </p>
  ),
}

/**
 * The panel shows the entries in this order, opens the first at the start and uses the title as
 * React key, so titles must differ.
 */
export const MEETING_ASSISTANT_SECTIONS: readonly MeetingGenerator[] = [
  {
    ...WRITES_TEXT,
    title: text('Executive Summary'),
    icon: FileText,
    button: text('Generate Summary'),
    request: executiveSummaryRequest,
    logged: 'Error generating summary:',
    failureText: text('Unable to generate summary at this time.'),
  },
  {
    ...WRITES_TEXT,
    title: text('Follow-Up Email'),
    icon: Mail,
    button: text('Draft Email'),
    request: followUpEmailRequest,
    logged: 'Error generating email:',
    failureText: text('Unable to generate email at this time.'),
  },
  {
    title: text('Future Meeting Topics'),
    icon: MessageSquare,
    button: text('Generate Suggestions'),
    again: text('Regenerate'),
    request: nextTopicsRequest,
    hasContent: (answer) => listOf(answer.suggestions).length > 0,
    View: SuggestedTopics,
    logged: 'Error generating suggestions:',
  },
  {
    title: text('Sentiment Analysis'),
    icon: TrendingUp,
    button: text('Analyze Sentiment'),
    again: text('Re-analyze'),
    request: sentimentRequest,
    // The prompt is built from transcript lines alone, so a null or empty transcript hides the
    // section.
    isFor: ({ transcript_entries: entries }) => !!entries?.length,
    hasContent: () => true,
    View: SentimentResult,
    logged: 'Error analyzing sentiment:',
  },
]

/** The model's answer; null when there is nothing to show. It never rejects. */
export async function runGenerator(
  generator: MeetingGenerator,
  note: MeetingNote,
): Promise<AnyRecord | null> {
  // The request is built inside the try as well, so an error from a prompt builder or from
  // hasContent ends in the catch like a failed call.
  try {
    const answer = await integrationsApi.Core.InvokeLLM<AnyRecord>({
      ...generator.request(note),
      add_context_from_internet: false,
    })
    return generator.hasContent(answer) ? answer : null
  } catch (error) {
    logger.error(generator.logged, error)
    // A failed summary yields { text: 'Unable to generate…' }, which is drawn like an answer;
    // failed suggestions yield null.
    return generator.failureText ? { text: translate(generator.failureText) } : null
  }
}
