/*
 * Draws one note as an animated list item: its text, author, votes and the controls its viewer may
 * use. The note keeps no copy of its data; every control hands the note to a callback from
 * `NoteActions`, and a missing callback takes its control away. The one state it holds is whether
 * somebody is typing, which switches dragging off. Colors and tilt reach the stylesheet as custom
 * properties.
 */
import { ThumbsUp } from 'lucide-react'
import { m } from 'motion/react'
import { type CSSProperties, type DragEvent, type Ref, useState } from 'react'
import { OXA_TEXT_LIMITS, type OxaBoardNote, oxaNoteColor, oxaVoteCount } from '@protocol/oxa/workspace'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { InlineEditableText } from '../controls/InlineEditableText'
import { RemoveButton, SHOWN_ON_HOVER } from '../controls/workspaceParts'
import { oxaNoteTilt } from './boardLayout'
import './stickyNote.css'

/** What a viewer may do with a note. Each control is drawn only when its action is there. */
export interface NoteActions {
  onVote?: (note: OxaBoardNote) => void
  /**
   * The result matters: `InlineEditableText` awaits it, and an answer whose `ok` is false makes
   * the field reopen with the refused text.
   */
  onEdit?: (note: OxaBoardNote, text: string) => unknown
  onRemove?: (note: OxaBoardNote) => void
  onRecolor?: (note: OxaBoardNote) => void
  onDragStart?: (note: OxaBoardNote, event: DragEvent) => void
}

/**
 * `AnimatePresence` in its `popLayout` mode needs `ref` to reach the list item, so that it can
 * measure a leaving note and lift it out of the layout.
 */
interface OxaStickyNoteProps extends NoteActions {
  note: OxaBoardNote
  selfId?: string | null
  big?: boolean
  ref?: Ref<HTMLLIElement>
}

/**
 * Without `onVote` this is a plain count, and nothing at all at zero votes. With it the button
 * stays at zero too, showing just the thumb.
 */
function Votes({ note, selfId, onVote }: Pick<OxaStickyNoteProps, 'note' | 'selfId' | 'onVote'>) {
  const t = useTranslation()
  const count = oxaVoteCount(note)
  // Votes that are no array count as none here. Ids are compared as strings, and a missing
  // `selfId` equals no string, so an unknown viewer has not voted.
  const hasVoted = Array.isArray(note.votes) && note.votes.some((id) => String(id) === selfId)
  const content = (
    <>
      <ThumbsUp aria-hidden />
      {count > 0 && count}
    </>
  )
  if (!onVote) return count > 0 && <span className="oxa-note-votes">{content}</span>
  return (
    <button
      type="button"
      className="oxa-note-votes focus-ring"
      aria-pressed={hasVoted}
      aria-label={hasVoted ? t('Remove your vote') : t('Vote for this note')}
      onClick={() => onVote(note)}
    >
      {content}
    </button>
  )
}

/**
 * `m.li` gets its animation features from a `LazyMotion` above it, here the one in
 * `WorkspaceMotion`. React's focus events bubble, so the wrapper notices the textarea inside
 * taking focus; focus on any other element, such as the text's button, allows dragging again.
 */
export function OxaStickyNote({
  note,
  selfId,
  big,
  ref,
  onVote,
  onEdit,
  onRemove,
  onRecolor,
  onDragStart,
}: OxaStickyNoteProps) {
  const t = useTranslation()
  // A note can't be dragged while somebody types in it: they could not select text with the mouse.
  const [isTyping, setTyping] = useState(false)
  const { paper, ink, edge } = oxaNoteColor(note.color)
  // The tilt lies between -1.4 and 1.4 degrees. For the id 'b' the hash is 98, 98 % 5 is 3, and (3
  // - 2) * 0.7 gives 0.7deg. React's style type knows no custom properties, hence the cast below.
  const look = { '--paper': paper, '--ink': ink, '--edge': edge, '--tilt': `${oxaNoteTilt(note.id)}deg` }
  return (
    <m.li
      ref={ref}
      layout="position"
      className="grid"
      initial={{ opacity: 0, scale: 0.85, y: -10 }}
      animate={{ opacity: 1, scale: 1, y: 0 }}
      exit={{ opacity: 0, scale: 0.8, transition: { duration: 0.15 } }}
      transition={{ type: 'spring', stiffness: 380, damping: 28 }}
    >
      <div
        className={cn(
          'oxa-note group',
          big ? 'min-h-32 p-4 pt-5 text-lg/snug' : 'min-h-24 p-2.5 pt-4 text-sm/snug',
        )}
        style={look as CSSProperties}
        draggable={onDragStart && !isTyping}
        onDragStart={(event) => onDragStart?.(note, event)}
        onFocus={({ target }) => setTyping(target instanceof HTMLTextAreaElement)}
        onBlur={() => setTyping(false)}
      >
        <InlineEditableText
          multiline
          className="font-medium"
          value={note.text}
          label={t('Edit note')}
          maxLength={OXA_TEXT_LIMITS.note}
          onSave={onEdit && ((text) => onEdit(note, text))}
        />
        <div className={cn('mt-auto flex min-h-6 items-center gap-1.5', big ? 'text-sm' : 'text-xs')}>
          {onRecolor && (
            <button
              type="button"
              aria-label={t('Change note color')}
              className={cn('oxa-note-recolor focus-ring', SHOWN_ON_HOVER)}
              onClick={() => onRecolor(note)}
            />
          )}
          <span className="min-w-0 flex-1 truncate opacity-70">{note.author}</span>
          <Votes note={note} selfId={selfId} onVote={onVote} />
        </div>
        {onRemove && (
          <RemoveButton
            label={t('Remove note')}
            className="absolute top-0.5 right-0.5"
            onClick={() => onRemove(note)}
          />
        )}
      </div>
    </m.li>
  )
}
