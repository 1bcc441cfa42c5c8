/*
 * Ties a recording to the assistant's visit to the same meeting and offers ways to ask about it.
 * `OxaRecapCard` fetches the visits, picks one and shows it through `RecapLink`; without a visit
 * it shows an invitation to ask instead. The buttons below open the chat about that same choice,
 * so the link and the questions refer to one meeting.
 */
import { ArrowUpRight, MessageCircle } from 'lucide-react'
import { Link } from 'react-router'
import { type AnyRecord, idText, textOf } from '@protocol/fields'
import type { OxaSessionRecap } from '@protocol/oxa/records'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { openAskOxa } from '../../chat/openAskOxa'
import { useOxaStatus } from '../../chat/useOxaStatus'
import { OxaOrb } from '../../face/OxaOrb'
import { hasMeetingNotes } from '../meetingNote'
import { RECAP_SURFACE, RecapChips } from './RecapChips'
import { listVisitsIn, useOxaVisitsTo } from './recapQueries'
import { recapPagePath, recapSessionId } from './recapTexts'

const FRESH_MS = 60_000

/**
 * Marked for translation here and translated on use. The untranslated sentence is the React key,
 * so each has to be unique, while the button label and the question sent both use the translated
 * one.
 */
const OXA_RECAP_PROMPTS = [
  text('Write an executive summary'),
  text('Draft a follow-up email to everyone'),
  text('What should we cover next time?'),
  text('How did the meeting go?'),
]

function RecapLink({ session, title }: { session: OxaSessionRecap; title: string }) {
  const t = useTranslation()
  const { id, recap, status, recapPending } = session
  // Separates a recap that may still come from one that will not: a visit still active or a
  // pending recap invites the reader in, and any other visit without a recap says there was too
  // little to go on.
  const isToCome = status === 'active' || recapPending
  return (
    <Link
      to={recapPagePath(id)}
      className="group focus-ring flex flex-col gap-3 rounded-t-xl border-b p-4 transition-colors hover:bg-highlight/5"
    >
      <span className="flex items-center gap-3">
        <OxaOrb />
        <span className="min-w-0 flex-1">
          <span className="block text-xs font-medium text-primary">{t('Recap from Oxa')}</span>
          <span className="block truncate font-semibold">{title || t('This meeting')}</span>
        </span>
        <ArrowUpRight
          aria-hidden
          className="size-4 text-muted-foreground transition group-hover:text-foreground"
        />
      </span>
      <span className="line-clamp-4 text-sm text-muted-foreground empty:hidden">
        {recap && recap.summary}
        {!recap && isToCome && t('Open her notes and workspace from this meeting.')}
        {!recap && !isToCome && t('There wasn’t enough in this meeting for a recap.')}
      </span>
      <RecapChips decisions={recap?.decisions?.length} actionItems={recap?.actionItems?.length} />
    </Link>
  )
}

/** Beside a recording: the assistant's recap of that meeting, or the offer to ask her about it. */
export function OxaRecapCard({ recording, className }: { recording: AnyRecord; className?: string }) {
  const t = useTranslation()
  const { recaps } = useOxaStatus()
  const recordingId = idText(recording._id) || idText(recording.id)
  // Runs before the early return below because React needs the same hooks in the same order on
  // each render. It may therefore be called with an empty meeting id.
  const visits = useOxaVisitsTo(idText(recording.meetingId), recapSessionId(recording), FRESH_MS)
  const recorded = listVisitsIn(recording, visits)
  // A visit with a recap goes before one without, even if it comes later in the list. If none has
  // a recap, the first visit is taken, and an empty list leaves `session` undefined.
  const session = recorded.find(({ recap }) => recap) ?? recorded[0]
  // Draws nothing when recaps are off or the recording has no id, as the questions below would
  // then have nothing to refer to.
  if (!recaps || !recordingId) return null
  // Goes from the most specific name to the least: recap title, room of the visit, then the
  // recording's own fields. Empty strings are passed over too, and if nothing is left `RecapLink`
  // writes a general title.
  const name =
    session?.recap?.title || session?.roomName || textOf(recording.roomName) || textOf(recording.name)
  // The chat gets either the visit or the recording, never both; a visit wins even if it has no
  // recap yet. The prompt buttons send their question at once, whereas the last button only opens
  // the chat on this subject.
  const about = session ? { oxaSessionId: session.id, name } : { recordingId, name }
  return (
    <section aria-label={t('Oxa')} className={cn('rounded-xl', RECAP_SURFACE, className)}>
      {session ? (
        <RecapLink session={session} title={name} />
      ) : (
        <header className="flex items-center gap-3 px-4 pt-4">
          <OxaOrb />
          <div className="min-w-0">
            <h3 className="font-semibold">{t('Ask Oxa about this meeting')}</h3>
            <p className="text-sm text-muted-foreground">
              {hasMeetingNotes(recording)
                ? t('She has its notes and can follow up for you.')
                : t('She answers from its notes, if it has any, and can follow up for you.')}
            </p>
          </div>
        </header>
      )}
      <div className="flex flex-wrap gap-2 p-4">
        {OXA_RECAP_PROMPTS.map((prompt) => (
          <Button
            key={prompt}
            wrap
            size="sm"
            variant="outline"
            className="rounded-2xl text-left"
            onClick={() => openAskOxa({ about, text: t(prompt), send: true })}
          >
            {t(prompt)}
          </Button>
        ))}
        <Button
          variant="outline"
          className="mt-1 w-full justify-start font-normal text-muted-foreground"
          onClick={() => openAskOxa({ about })}
        >
          <MessageCircle aria-hidden />
          {t('Ask anything about it…')}
        </Button>
      </div>
    </section>
  )
}
