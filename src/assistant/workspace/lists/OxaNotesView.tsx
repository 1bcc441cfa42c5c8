/*
 * Shows meeting notes grouped by kind and, for a viewer who has `edit`, lets them be changed,
 * removed and added to. The blocks come in as props and are sorted into sections in the order of
 * `OXA_BLOCK_KINDS`; a composer for new notes closes the list. No copy of the blocks is kept here:
 * saving, removing and adding all go out as `notes_update` edits, and the sections follow whatever
 * blocks the next props bring. Without `edit` the same sections are drawn with neither the remove
 * buttons nor the composer.
 */
import { CircleCheck, CircleHelp, Hash, Pencil, Sparkles } from 'lucide-react'
import { AnimatePresence } from 'motion/react'
import { type KeyboardEvent, useRef, useState } from 'react'
import { OXA_BLOCK_KINDS, OXA_TEXT_LIMITS, type OxaNotesBlock } from '@protocol/oxa/workspace'
import type { OxaEdit } from '@protocol/oxa/workspaceEdits'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { InlineEditableText } from '../controls/InlineEditableText'
import { WorkspaceAddField } from '../controls/WorkspaceAddField'
import { EmptyViewHint, RemoveButton, WorkspaceMotion, WorkspaceRow } from '../controls/workspaceParts'

/**
 * Look of each kind, shared by the section headings and the composer's buttons. The view looks up
 * every entry of `OXA_BLOCK_KINDS` here and takes the result apart at once, so a kind added there
 * needs an entry here or rendering throws.
 */
const OXA_NOTE_KINDS = {
  summary: { heading: text('Summary'), icon: Sparkles, accent: 'text-violet-700 dark:text-violet-300' },
  topic: { heading: text('Topics'), icon: Hash, accent: 'text-cyan-700 dark:text-cyan-300' },
  decision: {
    heading: text('Decisions'),
    icon: CircleCheck,
    accent: 'text-emerald-700 dark:text-emerald-300',
  },
  question: {
    heading: text('Open questions'),
    icon: CircleHelp,
    accent: 'text-amber-700 dark:text-amber-300',
  },
}

/** The summary is the assistant's alone. */
const OXA_ADDABLE_NOTE_KINDS = [
  { kind: 'topic', label: text('Topic'), placeholder: text('Add a topic') },
  { kind: 'decision', label: text('Decision'), placeholder: text('Add a decision') },
  { kind: 'question', label: text('Question'), placeholder: text('Add an open question') },
] as const

/**
 * Right and down go forward, left and up go back, as in a native radio group. Other keys give
 * undefined, which the key handler takes as a sign to leave the event alone.
 */
const ARROW_STEPS: Record<string, number | undefined> = {
  ArrowRight: 1,
  ArrowDown: 1,
  ArrowLeft: -1,
  ArrowUp: -1,
}

/**
 * Picks a kind and adds a note of that kind. The state holds the option object itself out of
 * `OXA_ADDABLE_NOTE_KINDS`, not a copy, because `indexOf` and the `===` checks below compare by
 * identity.
 */
function NotesComposer({ edit }: { edit: OxaEdit }) {
  const t = useTranslation()
  const [chosen, choose] = useState<(typeof OXA_ADDABLE_NOTE_KINDS)[number]>(OXA_ADDABLE_NOTE_KINDS[0])
  const field = useRef<HTMLInputElement>(null)

  function onKeyDown(event: KeyboardEvent) {
    const [kinds, step] = [OXA_ADDABLE_NOTE_KINDS, ARROW_STEPS[event.key]]
    // Wraps at both ends. Back from the first option gives -1 % 3 = -1, which `at` reads as the
    // last one; forward from the last gives 3 % 3 = 0, the first.
    const next = step && kinds.at((kinds.indexOf(chosen) + step) % kinds.length)
    if (!next) return
    // Stops the arrow key from scrolling the page. It comes after the early return, so Tab, Space
    // and Enter keep their normal effect.
    event.preventDefault()
    choose(next)
    // Focus has to move along with the choice, since only the chosen button has `tabIndex` 0. The
    // others have -1, which keeps them out of the Tab order but still lets a script focus them, so
    // this works before the new choice is rendered.
    event.currentTarget.parentElement?.querySelector<HTMLElement>(`[data-kind=${next.kind}]`)?.focus()
  }

  return (
    <div className="flex flex-col gap-2">
      <div role="radiogroup" aria-label={t('Kind of note')} className="flex flex-wrap gap-2">
        {OXA_ADDABLE_NOTE_KINDS.map((option) => {
          const { icon: Icon, accent } = OXA_NOTE_KINDS[option.kind]
          return (
            <button
              key={option.kind}
              type="button"
              role="radio"
              data-kind={option.kind}
              aria-checked={option === chosen}
              tabIndex={option === chosen ? 0 : -1}
              className={cn(
                'focus-ring flex h-7 items-center gap-1 rounded-full border px-2.5 text-xs font-medium transition pointer-coarse:h-10',
                'motion-safe:hover:-translate-y-px motion-safe:active:scale-92',
                option === chosen
                  ? cn(accent, 'border-current/40 bg-current/12 motion-safe:scale-106')
                  : 'text-muted-foreground',
              )}
              onKeyDown={onKeyDown}
              onClick={({ detail: pointerClicks }) => {
                choose(option)
                // `detail` counts pointer clicks and is 0 when a key pressed the button. A pointer
                // user goes straight on to typing, while a keyboard user stays in the group and
                // can keep using the arrows.
                if (pointerClicks > 0) field.current?.focus()
              }}
            >
              <Icon aria-hidden className="size-3.5" />
              {t(option.label)}
            </button>
          )
        })}
      </div>
      <WorkspaceAddField
        ref={field}
        placeholder={t(chosen.placeholder)}
        maxLength={OXA_TEXT_LIMITS.block}
        onAdd={(words) => edit('notes_update', { upsert: [{ kind: chosen.kind, text: words }] })}
      />
    </div>
  )
}

export interface OxaNotesViewProps {
  blocks?: readonly OxaNotesBlock[]
  /** Only for a viewer who may edit. */
  edit?: OxaEdit
  /** Larger, for everybody's screen. */
  big?: boolean
}

/**
 * One note, with its text editable in place. The edit carries the block's `id` so that it names
 * this note, whereas the composer sends a new note without one. Without `edit`, `onSave` is
 * undefined.
 */
function NotesBlock({ block, edit, big }: Omit<OxaNotesViewProps, 'blocks'> & { block: OxaNotesBlock }) {
  const t = useTranslation()
  const { id, kind } = block
  return (
    <WorkspaceRow className={kind === 'summary' ? 'border-highlight/30 bg-highlight/10' : 'bg-foreground/3'}>
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <InlineEditableText
          multiline
          className={big ? 'text-lg' : 'text-sm'}
          value={block.text}
          label={t('Edit note')}
          maxLength={OXA_TEXT_LIMITS.block}
          onSave={edit && ((words) => edit('notes_update', { upsert: [{ id, kind, text: words }] }))}
        />
        {block.humanEdited && !big && (
          <p className="flex items-center gap-1 text-xs text-muted-foreground">
            <Pencil aria-hidden className="size-3" />
            {t('Edited by a person')}
          </p>
        )}
      </div>
      {edit && (
        <RemoveButton label={t('Remove note')} onClick={() => edit('notes_update', { remove: [id] })} />
      )}
    </WorkspaceRow>
  )
}

/** The running notes of a meeting, by kind. */
export function OxaNotesView({ blocks = [], edit, big = false }: OxaNotesViewProps) {
  const t = useTranslation()
  return (
    <WorkspaceMotion>
      <div className="flex flex-col gap-3">
        {blocks.length === 0 && (
          <EmptyViewHint view="notes">
            {t('Oxa writes notes as the meeting goes: a summary, the decisions and the open questions.')}
          </EmptyViewHint>
        )}
        {OXA_BLOCK_KINDS.map((kind) => {
          const { heading, icon: Icon, accent } = OXA_NOTE_KINDS[kind]
          // A block with a missing or empty kind is listed under topics. The filter keeps the
          // order in which the blocks came, and a kind without blocks gets no heading.
          const ofKind = blocks.filter((block) => (block.kind || 'topic') === kind)
          if (ofKind.length === 0) return null
          return (
            <section key={kind}>
              <h4
                className={cn(
                  'mb-2 flex items-center gap-1.5 font-semibold',
                  accent,
                  big ? 'text-base' : 'text-xs',
                )}
              >
                <Icon aria-hidden className="size-[1.15em]" />
                {t(heading)}
              </h4>
              <ul>
                <AnimatePresence>
                  {ofKind.map((block) => (
                    <NotesBlock key={block.id} block={block} edit={edit} big={big} />
                  ))}
                </AnimatePresence>
              </ul>
            </section>
          )
        })}
        {edit && <NotesComposer edit={edit} />}
      </div>
    </WorkspaceMotion>
  )
}
