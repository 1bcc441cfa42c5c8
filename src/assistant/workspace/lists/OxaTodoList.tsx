import { CalendarClock, Check, ChevronRight, User } from 'lucide-react'
import { AnimatePresence } from 'motion/react'
import { useState } from 'react'
import { OXA_TEXT_LIMITS, type OxaTodo } from '@protocol/oxa/workspace'
import type { OxaEdit } from '@protocol/oxa/workspaceEdits'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { InlineEditableText } from '../controls/InlineEditableText'
import { WorkspaceAddField } from '../controls/WorkspaceAddField'
import { EmptyViewHint, RemoveButton, WorkspaceMotion, WorkspaceRow } from '../controls/workspaceParts'

/**
 * Each `field` does three jobs: it is the property read from the to-do, the key of its limit in
 * `OXA_TEXT_LIMITS` and the property sent back in an edit. `as const` keeps the names as literal
 * types, which these lookups need.
 */
const DETAILS = [
  { field: 'owner', icon: User, label: text('Owner'), placeholder: text('Add owner') },
  { field: 'due', icon: CalendarClock, label: text('Due'), placeholder: text('Add due date') },
] as const

export interface OxaTodoListProps {
  todos?: readonly OxaTodo[]
  selfId?: string | null
  /** Only for a viewer who may edit. */
  edit?: OxaEdit
  /** Larger, for everybody's screen. */
  big?: boolean
}

/**
 * One to-do with its tick button, text, owner and due date. An owner or due date that is not
 * filled in shows its placeholder to a viewer who may edit and is left out for everybody else.
 */
function OxaTodoItem({ todo, selfId, edit, big }: Omit<OxaTodoListProps, 'todos'> & { todo: OxaTodo }) {
  const t = useTranslation()
  const { id, done = false } = todo
  // The check on `selfId` matters: without it, a viewer with no id and a to-do with no `ownerId`
  // would compare as undefined === undefined, and the to-do would be marked as the viewer's own.
  const isOwn = Boolean(selfId) && selfId === todo.ownerId
  // Sends the id and just the fields that changed, so ticking a to-do does not send its text
  // along. Without `edit` this is undefined, which disables the tick button and leaves the text
  // fields without `onSave`.
  const update = edit && ((fields: Partial<OxaTodo>) => edit('todos_update', { update: [{ id, ...fields }] }))
  return (
    <WorkspaceRow className={isOwn ? 'border-highlight/40 bg-highlight/10' : 'bg-foreground/3'}>
      <button
        type="button"
        disabled={!update}
        aria-pressed={done}
        aria-label={done ? t('Mark as not done') : t('Mark as done')}
        className={cn(
          'focus-ring relative grid size-5 shrink-0 place-items-center rounded-full border-[1.5px] transition-colors after:absolute after:-inset-2.5',
          done
            ? 'border-transparent bg-success text-background'
            : 'border-control text-transparent enabled:hover:border-success enabled:hover:text-success',
          big && 'mt-1',
        )}
        onClick={() => update?.({ done: !done })}
      >
        <Check aria-hidden strokeWidth={3} className="size-3" />
      </button>
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <InlineEditableText
          className={cn(big ? 'text-lg' : 'text-sm', done && 'text-muted-foreground line-through')}
          value={todo.text}
          label={t('Edit to-do')}
          maxLength={OXA_TEXT_LIMITS.todo}
          onSave={update && ((words) => update({ text: words }))}
        />
        <div
          className={cn(
            'flex flex-wrap items-center gap-x-3 gap-y-1 text-muted-foreground empty:hidden',
            big ? 'text-sm' : 'text-xs',
          )}
        >
          {isOwn && (
            <span className="rounded-full bg-primary px-1.5 font-medium text-primary-foreground">
              {t('You')}
            </span>
          )}
          {DETAILS.filter(({ field }) => update || todo[field]).map(
            ({ field, icon: Icon, label, placeholder }) => (
              <span key={field} className="flex min-w-0 items-center gap-1.5">
                <Icon aria-hidden className="size-[1em] shrink-0" />
                <InlineEditableText
                  value={todo[field]}
                  label={t(label)}
                  placeholder={t(placeholder)}
                  maxLength={OXA_TEXT_LIMITS[field]}
                  onSave={update && ((words) => update({ [field]: words }))}
                />
              </span>
            ),
          )}
        </div>
      </div>
      {edit && (
        <RemoveButton label={t('Remove to-do')} onClick={() => edit('todos_update', { remove: [id] })} />
      )}
    </WorkspaceRow>
  )
}

/**
 * Draws one half of the list. An empty `ul` is hidden because, as an item of the parent's flex
 * column, it would otherwise still take up a gap.
 */
const Rows = ({ todos = [], ...viewer }: OxaTodoListProps) => (
  <ul className="empty:hidden">
    <AnimatePresence>
      {todos.map((todo) => (
        <OxaTodoItem key={todo.id} todo={todo} {...viewer} />
      ))}
    </AnimatePresence>
  </ul>
)

/** The action items of a meeting: the open ones, and the done ones folded away. */
export function OxaTodoList({ todos = [], ...viewer }: OxaTodoListProps) {
  const t = useTranslation()
  // Folded at first. The value outlives the button: if the last done to-do is reopened and another
  // is ticked later, the done ones appear as they were left, folded or not.
  const [showsDone, setShowsDone] = useState(false)
  const { edit } = viewer
  // A to-do without `done` counts as open, both here and in the opposite filter below, so each
  // to-do lands in exactly one half.
  const doneTodos = todos.filter(({ done }) => done)
  return (
    <WorkspaceMotion>
      <div className="flex flex-col gap-1.5">
        {todos.length === 0 && (
          <EmptyViewHint view="todos">
            {t('Action items land here. Say “Hey Oxa, add a to-do for…” or type one.')}
          </EmptyViewHint>
        )}
        <Rows todos={todos.filter(({ done }) => !done)} {...viewer} />
        {edit && (
          <WorkspaceAddField
            placeholder={t('Add a to-do')}
            maxLength={OXA_TEXT_LIMITS.todo}
            onAdd={(words) => edit('todos_update', { add: [{ text: words }] })}
          />
        )}
        {doneTodos.length > 0 && (
          <button
            type="button"
            aria-expanded={showsDone}
            className="focus-ring flex h-8 items-center gap-1 self-start rounded-md pr-2 text-xs font-medium text-muted-foreground hover:text-foreground pointer-coarse:h-11"
            onClick={() => setShowsDone(!showsDone)}
          >
            <ChevronRight
              aria-hidden
              className={cn('size-4 transition-transform', showsDone && 'rotate-90')}
            />
            {t('Done ({count})', { count: doneTodos.length })}
          </button>
        )}
        {showsDone && <Rows todos={doneTodos} {...viewer} />}
      </div>
    </WorkspaceMotion>
  )
}
