/*
 * Fills an empty thread with a greeting and a list of first questions, chosen by whether the
 * thread has a subject. A click hands the translated line to one of two callbacks: one sends it at
 * once, the other places it in the question box for editing. The component keeps no state; once a
 * question is sent the thread has a message, and the chat shows its log instead.
 */
import { CalendarDays, CalendarPlus, DoorOpen, Gavel, ListChecks, Mail, Users, Video } from 'lucide-react'
import type { OxaAbout } from '@protocol/oxa/records'
import { text, useTranslation } from '@/lib/language/translate'
import { OxaOrb } from '../../face/OxaOrb'

/**
 * Suggestions that would change something are not sent: they go into the question box, to be
 * checked first.
 */
const OXA_GENERAL_SUGGESTIONS = [
  { icon: CalendarDays, line: text('What meetings do I have this week?'), send: true },
  { icon: Video, line: text('Find my most recent recordings'), send: true },
  { icon: Users, line: text('Show my latest leads'), send: true },
  { icon: CalendarPlus, line: text('Schedule a 30-minute call tomorrow at 10am'), send: false },
  { icon: DoorOpen, line: text('Create a room called Weekly Standup'), send: false },
]

/**
 * Used when the thread is about a meeting, so the lines can say "we" and "the follow-up" without
 * naming it. The line doubles as the list key and must be unique within its list.
 */
const OXA_MEETING_SUGGESTIONS = [
  { icon: Gavel, line: text('What did we decide?'), send: true },
  { icon: ListChecks, line: text('List the action items and who owns them'), send: true },
  { icon: Mail, line: text('Draft a follow-up email to everyone'), send: true },
  { icon: CalendarPlus, line: text('Schedule the follow-up meeting'), send: false },
]

interface WelcomeProps {
  about: OxaAbout | null
  /**
   * The result is ignored here. A click while the question cannot be sent leaves the welcome as it
   * is.
   */
  onAsk: (question: string) => unknown
  /**
   * Gets the finished text and sends nothing; the user still has to press Enter or the send
   * button.
   */
  onDraft: (question: string) => void
}

/** The start of an empty thread: what she is for, and first questions. */
export function OxaWelcome({ about, onAsk, onDraft }: WelcomeProps) {
  // Translates the lines for display and again on click, so the question goes out in the language
  // in which it was read.
  const t = useTranslation()
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-8 overflow-y-auto p-5">
      <div className="mt-auto flex flex-col items-center text-center">
        <OxaOrb size={72} />
        <h3 className="mt-5 text-xl font-semibold tracking-tight">{t('How can I help?')}</h3>
        <p className="mt-1.5 max-w-xs text-sm text-muted-foreground">
          {about
            ? t('Ask me what was said, what was decided and what comes next.')
            : t('I can look up your meetings, recordings and leads, and set things up for you.')}
        </p>
      </div>
      <ul className="mb-auto flex flex-col gap-2">
        {(about ? OXA_MEETING_SUGGESTIONS : OXA_GENERAL_SUGGESTIONS).map(({ icon: Icon, line, send }) => (
          <li key={line}>
            <button
              type="button"
              className="focus-ring flex min-h-11 w-full items-center gap-3 rounded-xl border px-3.5 py-2 text-left text-sm transition-colors hover:border-primary/50 hover:bg-primary/8"
              onClick={() => (send ? onAsk : onDraft)(t(line))}
            >
              <Icon aria-hidden className="size-4 shrink-0 text-highlight" />
              {t(line)}
            </button>
          </li>
        ))}
      </ul>
    </div>
  )
}
