/*
 * Draws the speaker notes panel: a header with a close button, and below it either the notes of
 * the page or a line that says why there are none. The notes, their status and the switch all come
 * from the `SpeakerNotes` object, and the caller picks the place through `layout`.
 */
import { EyeOff, RotateCw, X } from 'lucide-react'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { NotesStatus } from '../../../records/media/presentation'
import { BarButton } from '../../playback/barControls'
import type { NotesLayout } from '../deckLayout'
import type { SpeakerNotes } from './useSpeakerNotes'

/** What a page without notes says. */
const SPEAKER_NOTES_EMPTY_TEXTS: Record<NotesStatus, string> = {
  read: text('No notes for this slide'),
  unread: text(
    'Studio hasn’t read the speaker notes in this deck yet. Upload the PowerPoint file again and they’ll show up here.',
  ),
  unreadable: text(
    'Studio couldn’t read the speaker notes in this file. Save it as a .pptx and upload it again to see them here.',
  ),
  keynote: text(
    'Studio can’t read Keynote speaker notes yet. In Keynote, choose File › Export To › PowerPoint, then upload that file to see them here.',
  ),
}

/**
 * These sizes mirror the figures that `chooseNotesLayout` reckons with: 320 px wide, or 40% high
 * with at least 168 px, at a root font size of 16 px. Change both together, or the layout is
 * chosen for a panel of another size. 'replace' covers the nearest positioned ancestor, which is
 * the row that also holds the slide.
 */
const PLACES: Record<NotesLayout, string> = {
  beside: 'w-80',
  below: 'h-2/5 min-h-42',
  replace: 'absolute inset-0',
}

/**
 * The order of the checks matters: text is shown whatever the status, and an empty string falls
 * through to an explanation.
 */
function NotesBody({ status, notes, notesStatus, retry }: SpeakerNotes) {
  const t = useTranslation()
  if (notes) return <p className="text-base leading-relaxed wrap-anywhere whitespace-pre-wrap">{notes}</p>
  if (status === 'ready')
    return <p className="text-sm text-white/60">{t(SPEAKER_NOTES_EMPTY_TEXTS[notesStatus])}</p>
  // What remains is loading, retrying or reconnecting. The button appears only in 'retrying', once
  // a request has missed.
  return (
    <div role="status" className="flex items-center gap-2 text-sm text-white/60">
      <Spinner />
      <span className="flex-1">{status === 'reconnecting' ? t('Reconnecting…') : t('Loading notes…')}</span>
      {status === 'retrying' && <BarButton icon={RotateCw} title={t('Try Again')} onClick={retry} />}
    </div>
  )
}

/** The notes of the page that is shown, for its presenter alone. */
export function SpeakerNotesPanel({
  notes,
  page,
  layout,
}: {
  notes: SpeakerNotes
  page: number
  layout: NotesLayout
}) {
  const t = useTranslation()
  // The scrolling box is keyed by page, so each new page starts at the top instead of at the last
  // scroll position.
  return (
    <aside
      aria-label={t('Speaker notes')}
      className={cn(
        'flex shrink-0 animate-fade-in flex-col rounded-xl border border-white/10 bg-stage-tile text-white',
        PLACES[layout],
      )}
    >
      <header className="flex items-center gap-2 border-b border-white/10 py-2 pr-2 pl-4">
        <div className="min-w-0 flex-1">
          <h2 className="text-sm font-semibold">{t('Speaker notes')}</h2>
          <p className="flex items-center gap-1.5 text-xs text-white/60">
            <EyeOff aria-hidden className="size-3" />
            {t('Only you can see these')}
          </p>
        </div>
        <BarButton icon={X} title={t('Close notes')} onClick={notes.toggle} />
      </header>
      <div key={page} className="min-h-0 flex-1 overflow-y-auto p-4">
        <NotesBody {...notes} />
      </div>
    </aside>
  )
}
