/*
 * Renders a board's sections and notes, and turns what people do there into edits. The board
 * passes through `layOutSections`, and each resulting section draws its notes and, for an editor,
 * a field for new ones. Nothing here changes the board itself: a drop, recolor or rename calls
 * `edit`, and the view shows whatever the `board` prop then holds. The only state this code keeps
 * is which section lies under a dragged note. Whether `edit` is present decides between a board to
 * work on and one to read or vote on.
 */
import { AnimatePresence } from 'motion/react'
import { type DragEvent, useState } from 'react'
import {
  EMPTY_OXA_WORKSPACE,
  nextOxaNoteColor,
  OXA_TEXT_LIMITS,
  type OxaBoard,
  oxaNoteColor,
} from '@protocol/oxa/workspace'
import type { OxaEdit } from '@protocol/oxa/workspaceEdits'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { InlineEditableText } from '../controls/InlineEditableText'
import { WorkspaceAddField } from '../controls/WorkspaceAddField'
import { EmptyViewHint, WorkspaceMotion } from '../controls/workspaceParts'
import { type LaidOutSection, layOutSections } from './boardLayout'
import { type NoteActions, OxaStickyNote } from './OxaStickyNote'

/**
 * Written at drag start and looked for by the drop handlers, so files or selected text dragged
 * over a section are not taken for notes. Keep it in lower case: browsers list types that way, and
 * `includes` compares exactly.
 */
const OXA_NOTE_DRAG_TYPE = 'application/x-oxa-note'

export interface OxaBoardViewProps {
  board?: OxaBoard | null
  selfId?: string | null
  /** Only for a viewer who may edit. */
  edit?: OxaEdit
  /** For a viewer who may vote and nothing else. */
  vote?: (noteId: string) => unknown
  /** Larger, for everybody's screen. */
  big?: boolean
}

/**
 * Without `edit` the result holds at most `onVote`, so the note draws no other control and can't
 * be dragged. With `edit`, voting goes through it and `vote` is ignored.
 */
function noteActionsOf({ edit, vote }: OxaBoardViewProps): NoteActions {
  if (!edit) return { onVote: vote && (({ id }) => vote(id)) }
  return {
    onVote: ({ id }) => edit('board_vote', { id }),
    onEdit: ({ id }, text) => edit('board_update', { id, text }),
    onRemove: ({ id }) => edit('board_update', { id, remove: true }),
    onRecolor: ({ id, color }) => edit('board_update', { id, color: nextOxaNoteColor(color) }),
    onDragStart: ({ id }, { dataTransfer }) => {
      dataTransfer.setData(OXA_NOTE_DRAG_TYPE, id)
      // Has to allow the 'move' that `onDragOver` sets as its `dropEffect`; if the two disagree,
      // the browser refuses the drop.
      dataTransfer.effectAllowed = 'move'
    },
  }
}

/** Lets people drop notes on sections, and tells which section the dragged note is over. */
function useNoteDrops({ notes }: OxaBoard, edit: OxaEdit | undefined) {
  // Null means no section. The loose section's id is the empty string, so compare with null or an
  // id, not by truthiness.
  const [targetId, setTargetId] = useState<string | null>(null)
  const dropsOn = (section: string) =>
    edit && {
      onDragOver(event: DragEvent) {
        // While a drag is under way browsers reveal only the types, not the data, so the note's id
        // can't be read before the drop. Returning before `preventDefault` leaves the section
        // closed to other drags.
        if (!event.dataTransfer.types.includes(OXA_NOTE_DRAG_TYPE)) return
        event.preventDefault()
        event.dataTransfer.dropEffect = 'move'
        setTargetId(section)
      },
      onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
        // A leave event also fires when the pointer moves onto a child of the section, and that
        // must not end the highlight. The updater clears only this section's own id, so a late
        // leave can't wipe the mark of the section entered next.
        if (!currentTarget.contains(relatedTarget as Node | null))
          setTargetId((id) => (id === section ? null : id))
      },
      onDrop(event: DragEvent) {
        event.preventDefault()
        setTargetId(null)
        const note = notes.find(({ id }) => id === event.dataTransfer.getData(OXA_NOTE_DRAG_TYPE))
        // A note without a `sectionId` counts as lying in the loose section. Dropping a note from
        // 's1' on 's1' sends nothing; dropping it on the loose section sends the empty id.
        if (note && (note.sectionId ?? '') !== section) edit('board_update', { id: note.id, section })
      },
    }
  return { targetId, dropsOn }
}

/**
 * A section without a color keeps the grey dot from the class, since the inline background is then
 * not set.
 */
const SectionHeader = ({ title, color, notes, big }: LaidOutSection & { big: boolean }) => (
  <h4 className={cn('flex items-center gap-2 font-semibold', big ? 'text-base' : 'text-xs')}>
    <span
      className="size-2 shrink-0 rounded-full bg-foreground/40"
      style={{ background: color && oxaNoteColor(color).edge }}
    />
    <span className="min-w-0 flex-1 truncate">{title}</span>
    <span className="font-normal text-muted-foreground tabular-nums">{notes.length}</span>
  </h4>
)

/** The wall of sticky notes. */
export function OxaBoardView(props: OxaBoardViewProps) {
  const t = useTranslation()
  const { selfId, edit, big = false } = props
  const board = props.board ?? EMPTY_OXA_WORKSPACE.board
  const { targetId, dropsOn } = useNoteDrops(board, edit)
  const actions = noteActionsOf(props)
  // Named sections stay even when empty. The loose one stays for editors, who need its add field,
  // but goes for others when it has no notes: an empty board without sections leaves a viewer just
  // the hint.
  const sections = layOutSections(board, t('Ideas')).filter(({ id, notes }) => id || edit || notes.length > 0)
  // A board still carrying the default title counts as untitled, so it shows the translated name.
  const hasOwnTitle = board.title && board.title !== EMPTY_OXA_WORKSPACE.board.title
  return (
    <WorkspaceMotion>
      <div className={cn('@container flex flex-col', big ? 'gap-4' : 'gap-2.5')}>
        <InlineEditableText
          className={cn('font-semibold tracking-tight', big ? 'text-2xl' : 'text-base')}
          value={hasOwnTitle ? board.title : t('Oxa Board')}
          label={t('Rename the board')}
          maxLength={OXA_TEXT_LIMITS.boardTitle}
          onSave={edit && ((title) => edit('board_title', { title }))}
        />
        {board.notes.length === 0 && (
          <EmptyViewHint view="board">
            {t('Nothing on the board yet. Say “Hey Oxa, brainstorm ideas for…” or add a note.')}
          </EmptyViewHint>
        )}
        <div className={cn('flex', big ? 'items-start gap-4 overflow-x-auto pb-2' : 'flex-col gap-2.5')}>
          {sections.map((section) => (
            <section
              key={section.id}
              aria-label={section.title || undefined}
              className={cn(
                'flex flex-col gap-3.5 rounded-xl border bg-foreground/3 transition-colors',
                big ? 'min-w-56 flex-1 p-4 only:max-w-none' : 'p-2.5',
                !section.title && section.notes.length === 0 && 'border-0 bg-transparent p-0',
                targetId === section.id && 'border-highlight bg-highlight/10',
              )}
              {...dropsOn(section.id)}
            >
              {section.title && <SectionHeader {...section} big={big} />}
              <ul
                className={cn(
                  'relative grid pt-1 empty:hidden',
                  big
                    ? 'grid-cols-[repeat(auto-fill,minmax(min(16rem,100%),1fr))] gap-5'
                    : 'grid-cols-2 gap-x-2.5 gap-y-4 @xl:grid-cols-3 @xl:gap-x-4',
                )}
              >
                <AnimatePresence initial={false} mode="popLayout">
                  {section.notes.map((note) => (
                    <OxaStickyNote key={note.id} note={note} selfId={selfId} big={big} {...actions} />
                  ))}
                </AnimatePresence>
              </ul>
              {edit && (
                <WorkspaceAddField
                  placeholder={t('Add a note')}
                  maxLength={OXA_TEXT_LIMITS.note}
                  onAdd={(text) => edit('board_add', { text, ...(section.id && { section: section.id }) })}
                />
              )}
            </section>
          ))}
        </div>
      </div>
    </WorkspaceMotion>
  )
}
