/*
 * Shows the assistant's recap of a past meeting as one or more cards. Visits to the meeting come
 * from a query, and each chosen visit is read into a state of writing, ready or empty along with
 * its to-dos, notes and board. That state decides the orb's mood, the message and the link to the
 * full page, while the lists fill up to three columns. The records are loosely typed, so values
 * pass through the field readers before they are shown.
 */
import { Check, Circle, ListChecks, type LucideIcon, NotebookPen, StickyNote } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { type AnyRecord, idText, isRecord, listOf, recordOf, textOf } from '@protocol/fields'
import { OxaOrb } from '@/assistant/face/OxaOrb'
import { useOxaVisitsTo } from '@/assistant/notes/recap/recapQueries'
import { recapPagePath } from '@/assistant/notes/recap/recapTexts'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'

const FRESH_MS = 10_000
/**
 * Columns are cut to this many rows, but the number in their heading counts everything. With 8
 * items, 5 are listed, the heading says 8 and the last line says +3 more.
 */
const COLUMN_LIMIT = 5

/**
 * Drops entries that are not records, so the filters and renderers below can take fields straight
 * from each item.
 */
const recordsOf = (value: unknown) => listOf(value).filter(isRecord)
/**
 * True during the meeting and afterwards while the recap is pending. It is tested before the recap
 * itself, so a visit with a recap that is pending again still counts as writing.
 */
const isWriting = ({ status, recapPending }: AnyRecord) => status === 'active' || Boolean(recapPending)

function readRecap(session: AnyRecord) {
  const [recap, workspace] = [recordOf(session.recap), recordOf(session.workspace)]
  // The workspace's to-dos replace the recap's action items and are not merged with them. With 2
  // in the workspace and 5 action items, the card lists 2; with none in the workspace, it lists
  // the 5.
  const ownTodos = recordsOf(workspace.todos)
  const todos = ownTodos.length > 0 ? ownTodos : recordsOf(recap.actionItems)
  // Blocks without text would leave a bare bullet. Blocks of the kind "summary" are kept out of
  // the column as well.
  const notes = recordsOf(recordOf(workspace.notes).blocks).filter(
    ({ text, kind }) => text && kind !== 'summary',
  )
  const board = recordsOf(recordOf(workspace.board).notes).filter(({ text }) => text)
  // Diagrams and plan items have no column in the card but still count as content. A meeting that
  // left only a diagram therefore gets the link to its notes, even without a recap.
  const lists = [todos, notes, board, listOf(workspace.diagrams), listOf(recordOf(workspace.plan).items)]
  // Applies only once nothing is being written any more. The lists play no part in it, so "empty"
  // can go together with `hasContent`.
  const writtenState = session.recap ? 'ready' : 'empty'
  return {
    state: isWriting(session) ? 'writing' : writtenState,
    title: textOf(recap.title) || textOf(session.roomName),
    summary: textOf(recap.summary),
    hasContent: lists.some((list) => list.length > 0),
    todos,
    notes,
    board,
  }
}

interface RecapColumnProps {
  icon: LucideIcon
  title: string
  items: readonly AnyRecord[]
  /**
   * Returns only what goes inside the list item. The column supplies the `li` and its key.
   */
  render: (item: AnyRecord) => ReactNode
}

function RecapColumn({ icon: Icon, title, items, render }: RecapColumnProps) {
  const t = useTranslation()
  // Has to be null and not an empty box: the grid around the columns is hidden by `empty:hidden`,
  // which works only when none of them renders an element.
  if (items.length === 0) return null
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <h4 className="flex items-center gap-1.5 text-xs font-semibold">
        <Icon aria-hidden className="size-3.5" />
        {title}
        <span className="text-muted-foreground tabular-nums">{items.length}</span>
      </h4>
      <ul className="flex flex-col gap-1">
        {items.slice(0, COLUMN_LIMIT).map((item, index) => (
          <li key={idText(item.id) || index} className="flex gap-2">
            {render(item)}
          </li>
        ))}
      </ul>
      {items.length > COLUMN_LIMIT && (
        <p className="text-xs text-muted-foreground">
          {t('+{count} more', { count: items.length - COLUMN_LIMIT })}
        </p>
      )}
    </div>
  )
}

/**
 * A fragment, because its icon and text are laid out side by side by the column's list item. The
 * tick carries a label, so that being done is not told by the strike-through alone; the open
 * circle is decoration and hidden from screen readers.
 */
function Todo({ todo: { text, owner, done } }: { todo: AnyRecord }) {
  const t = useTranslation()
  return (
    <>
      {done ? (
        <Check aria-label={t('Done')} className="mt-0.5 size-3.5 shrink-0 text-success" />
      ) : (
        <Circle aria-hidden className="mt-0.5 size-3.5 shrink-0 text-muted-foreground" />
      )}
      <span>
        {done ? <s>{textOf(text)}</s> : textOf(text)}
        {textOf(owner) && <span className="text-muted-foreground"> · {textOf(owner)}</span>}
      </span>
    </>
  )
}

/**
 * A plain function handed over as `render`, used for notes and board alike because both keep their
 * words in `text`.
 */
const bullet = ({ text }: AnyRecord) => (
  <>
    <span aria-hidden>•</span>
    {textOf(text)}
  </>
)

function RecapCard({ session }: { session: AnyRecord }) {
  const t = useTranslation()
  const { state, title, summary, hasContent, todos, notes, board } = readRecap(session)
  // Two different waits share the writing state: the meeting is still going on, or it has ended
  // and the recap is pending. The sentence is chosen here but shown only in that state.
  const whileWriting =
    session.status === 'active'
      ? t('Oxa is still in this meeting. Her recap shows up here when it ends.')
      : t('Oxa is writing her recap. It will show up here when it’s ready.')
  // The link appears for a finished recap, or under another label when there is no recap but some
  // content. While writing there is no link, though a summary and lists that already exist are
  // shown below the message.
  return (
    <section
      aria-label={t('Recap from Oxa')}
      data-oxa-history-recap={state}
      className="flex flex-col gap-3 rounded-lg border border-primary/40 bg-primary/8 p-4 text-sm wrap-anywhere"
    >
      <header className="flex flex-wrap items-center gap-3">
        <OxaOrb size={30} mood={state === 'writing' ? 'thinking' : 'idle'} />
        <div className="min-w-0 flex-1">
          <p className="text-xs text-muted-foreground">{t('Recap from Oxa')}</p>
          <h3 className="font-semibold">{title}</h3>
        </div>
        {(state === 'ready' || (state === 'empty' && hasContent)) && (
          <Button asChild variant="outline" size="sm">
            <Link to={recapPagePath(idText(session.id))}>
              {state === 'ready' ? t('Open the full recap') : t('Open meeting notes')}
            </Link>
          </Button>
        )}
      </header>
      {state === 'writing' && <p className="text-muted-foreground">{whileWriting}</p>}
      {summary && <p className="line-clamp-5 whitespace-pre-line">{summary}</p>}
      {state === 'empty' && (
        <p className="text-muted-foreground">{t('There wasn’t enough in this meeting for a recap.')}</p>
      )}
      <div className="grid gap-4 empty:hidden sm:grid-cols-3">
        <RecapColumn
          icon={ListChecks}
          title={t('To-dos')}
          items={todos}
          render={(todo) => <Todo todo={todo} />}
        />
        <RecapColumn icon={NotebookPen} title={t('Notes')} items={notes} render={bullet} />
        <RecapColumn icon={StickyNote} title={t('Board')} items={board} render={bullet} />
      </div>
    </section>
  )
}

/** The assistant's recap of a meeting, where the user gets recaps and she was there. One for each guest of a host who stayed. */
export function OxaHistoryRecap({ meetingId, sessionId }: { meetingId: string; sessionId: string }) {
  const visits = useOxaVisitsTo(meetingId, sessionId, FRESH_MS)
  // Every visit with a recap gets a card. If none has one, only the first visit is shown, so the
  // waiting or empty message does not repeat: three visits with two recaps give two cards, three
  // without any give one, and no visits give nothing.
  const written = visits.filter(({ recap }) => recap)
  return (written.length > 0 ? written : visits.slice(0, 1)).map((visit) => (
    <RecapCard key={visit.id} session={{ ...visit }} />
  ))
}
