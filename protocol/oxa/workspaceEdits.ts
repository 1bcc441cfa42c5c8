/** The edits of the assistant's workspace. A page shows one before the server has answered, so both run this code. */
import { type AnyRecord, choiceOf, cutText, idText, listOf, recordOf, trimmedTextOf } from '../fields'
import {
  OXA_BLOCK_KINDS,
  OXA_TEXT_LIMITS,
  OXA_WORKSPACE_VIEWS,
  type OxaBoardNote,
  oxaNoteColor,
  type OxaTodo,
  type OxaWorkspace,
} from './workspace'

/** Who edits, and when. Whether they may is for the caller to check. */
export interface OxaEditor {
  id: string
  name: string
  /** The assistant's own notes are not marked as edited by a person. */
  isAssistant?: boolean
  now: number
  /** Gives the id of each new entry. */
  newId: () => string
}

/**
 * A refusal is a bare string and a change is an object. `applyWorkspaceEdit` tells the two apart
 * by exactly that.
 */
export type OxaEditRefusal =
  | 'nothing_changed'
  | 'nothing_to_add'
  | 'title_required'
  | 'note_not_found'
  | 'diagram_not_found'
  | 'workspace_full'
  | 'unknown_edit'

/**
 * Returns just the top-level parts that it replaces. It must build new objects, because the result
 * is compared with the given workspace afterwards.
 */
type Edit = (
  workspace: OxaWorkspace,
  args: AnyRecord,
  editor: OxaEditor,
) => Partial<OxaWorkspace> | OxaEditRefusal

/** The whole workspace goes to everyone at each change, so no list may grow without end. */
const MAX_ENTRIES = 300

/**
 * An empty result has several meanings: a new note is refused, an existing note or to-do keeps its
 * words, and a due date or owner is cleared.
 */
const typed = (value: unknown, kind: keyof typeof OXA_TEXT_LIMITS) =>
  cutText(trimmedTextOf(value), OXA_TEXT_LIMITS[kind])
/**
 * Bounds the work of one edit: records after the first 300 are ignored without a refusal.
 */
const recordsOf = (list: unknown) => listOf(list).slice(0, MAX_ENTRIES).map(recordOf)
/**
 * Undefined for an unknown id. The callers then store an empty `sectionId`, which makes the note a
 * loose one.
 */
const sectionOf = ({ board }: OxaWorkspace, id: unknown) =>
  board.sections.find((section) => section.id === id)

/**
 * `change` returns a list so that `flatMap` can drop the note for an empty one or replace it in
 * its place for a list of one.
 */
function changeNote(workspace: OxaWorkspace, id: unknown, change: (note: OxaBoardNote) => OxaBoardNote[]) {
  const { board } = workspace
  if (!board.notes.some((note) => note.id === id)) return 'note_not_found'
  return { board: { ...board, notes: board.notes.flatMap((note) => (note.id === id ? change(note) : note)) } }
}

const addNote: Edit = (workspace, args, editor) => {
  const { board } = workspace
  const text = typed(args.text, 'note')
  if (!text) return 'nothing_to_add'
  // With 299 notes one more fits; with 300 it is refused.
  if (board.notes.length >= MAX_ENTRIES) return 'workspace_full'
  const section = sectionOf(workspace, args.section)
  // A given color wins over the section's even when its name is unknown: "red" in a pink section
  // gives yellow, not pink.
  const color = oxaNoteColor(args.color ?? section?.color).name
  const note = {
    id: editor.newId(),
    sectionId: section?.id ?? '',
    text,
    color,
    votes: [],
    author: editor.name,
  }
  return { board: { ...board, notes: [...board.notes, note] } }
}

/**
 * The same voter's second vote takes back the first: with votes a and b, a vote by b leaves a, and
 * another gives a and b again.
 */
const toggleVote: Edit = (workspace, args, { id: voter }) =>
  changeNote(workspace, args.id, ({ votes = [], ...note }) => [
    { ...note, votes: votes.includes(voter) ? votes.filter((id) => id !== voter) : [...votes, voter] },
  ])

const updateNote: Edit = (workspace, args, { newId }) =>
  changeNote(workspace, args.id, (note) => {
    // Removal comes first, so any text, color or section sent along with it is ignored.
    if (args.remove === true) return []
    const changed = { ...note, text: typed(args.text, 'note') || note.text }
    // Only new words give a new `rewrittenId`; recoloring or moving a note leaves it as it was.
    if (changed.text !== note.text) changed.rewrittenId = newId()
    if (args.color !== undefined) changed.color = oxaNoteColor(args.color).name
    if (args.section !== undefined) changed.sectionId = sectionOf(workspace, args.section)?.id ?? ''
    return [changed]
  })

const renameBoard: Edit = ({ board }, args, { newId }) => {
  const title = typed(args.title, 'boardTitle')
  if (title === board.title) return 'nothing_changed'
  // An empty title gets here only if the board has a title, since two empty ones already count as
  // no change.
  return title ? { board: { ...board, title, titledId: newId() } } : 'title_required'
}

const updateBlocks: Edit = ({ notes }, args, { now, newId, isAssistant = false }) => {
  const removed = listOf(args.remove)
  // Removal works on a copy and comes before the upserts, so it can make room: in a full list, one
  // block can be removed and another added in the same edit.
  const blocks = notes.blocks.filter(({ id }) => !removed.includes(id))
  for (const entry of recordsOf(args.upsert)) {
    const text = typed(entry.text, 'block')
    const place = blocks.findIndex(({ id }) => id === entry.id)
    // Without a match `place` is -1, and `blocks[-1]` is undefined.
    const known = blocks[place]
    // Repeating a block's text leaves its time and its mark untouched, and an empty text never
    // deletes a block.
    if (!text || known?.text === text) continue
    if (known) {
      // Two changes within one millisecond must still differ.
      const updatedAt = Math.max(now, (known.updatedAt ?? 0) + 1)
      // Once a person has edited a block, the mark stays, even when the assistant rewrites it
      // later.
      const humanEdited = known.humanEdited === true || !isAssistant
      blocks[place] = { ...known, text, updatedAt, humanEdited, rewrittenId: newId() }
    } else if (!entry.id) {
      const kind = choiceOf(entry.kind, OXA_BLOCK_KINDS, 'topic')
      // A person's new summary is skipped, while the other entries of the edit still count.
      if (kind === 'summary' && !isAssistant) continue
      // This gives up the whole edit, including the removals and rewrites already made in the
      // copy.
      if (blocks.length >= MAX_ENTRIES) return 'workspace_full'
      blocks.push({ id: newId(), kind, text, updatedAt: now, humanEdited: !isAssistant })
    }
  }
  return { notes: { blocks } }
}

function changedTodo(todo: OxaTodo, fields: AnyRecord, editor: OxaEditor): OxaTodo {
  const changed = { ...todo, text: typed(fields.text, 'todo') || todo.text }
  // A new to-do starts with an empty text, so its first words don't count as a rewrite.
  if (todo.text && changed.text !== todo.text) changed.rewrittenId = editor.newId()
  if (typeof fields.done === 'boolean') changed.done = fields.done
  if (fields.due !== undefined) changed.due = typed(fields.due, 'due')
  if (fields.owner !== undefined && fields.owner !== todo.owner) {
    changed.owner = typed(fields.owner, 'owner')
    const isOwn = changed.owner.toLowerCase() === editor.name.toLowerCase()
    const idOfTyped = isOwn ? editor.id : ''
    // People can link a to-do only to themselves. If Ana types "ana", her id is stored; if she
    // types "Ben", the id is emptied. Only the assistant can pass another participant's id.
    changed.ownerId = editor.isAssistant ? idText(fields.ownerId) : idOfTyped
  }
  return changed
}

/**
 * Several updates of one to-do apply in turn, each to the result of the last. A to-do that is also
 * listed for removal is gone before its updates are looked at.
 */
const updateTodos: Edit = (workspace, args, editor) => {
  const [removed, updates] = [listOf(args.remove), recordsOf(args.update)]
  const kept = workspace.todos
    .filter(({ id }) => !removed.includes(id))
    .map((todo) =>
      updates
        .filter(({ id }) => id === todo.id)
        .reduce((last: OxaTodo, fields) => changedTodo(last, fields, editor), todo),
    )
  const added = recordsOf(args.add)
    .filter(({ text }) => trimmedTextOf(text))
    .map((fields) => changedTodo({ id: editor.newId(), text: '', done: false }, fields, editor))
  // Checked only when something is added, so a full list can still be changed or shortened.
  if (added.length > 0 && kept.length + added.length > MAX_ENTRIES) return 'workspace_full'
  return { todos: [...kept, ...added] }
}

/**
 * Removing the diagram that is on everyone's screen also ends its presentation, which would
 * otherwise point to an id that is gone.
 */
const removeDiagram: Edit = ({ diagrams, presented }, { id, remove }) => {
  if (remove !== true) return 'nothing_changed'
  if (!diagrams.some((diagram) => diagram.id === id)) return 'diagram_not_found'
  return {
    diagrams: diagrams.filter((diagram) => diagram.id !== id),
    presented: presented?.view === 'diagram' && presented.id === id ? null : presented,
  }
}

const present: Edit = ({ diagrams, presented }, args, editor) => {
  if (args.view === 'none') return { presented: null }
  const view = choiceOf(args.view, OXA_WORKSPACE_VIEWS, null)
  if (!view) return 'unknown_edit'
  // Without an id the newest diagram is meant. For other views the result goes unused.
  const diagram = args.id ? diagrams.find(({ id }) => id === args.id) : diagrams.at(-1)
  if (view === 'diagram' && !diagram) return 'diagram_not_found'
  const id = (view === 'diagram' && diagram?.id) || null
  // Presenting the same thing again is refused, so `by` and `at` keep naming whoever presented it
  // first.
  if (presented?.view === view && (presented.id ?? null) === id) return 'nothing_changed'
  return { presented: { view, id, by: editor.name, at: editor.now } }
}

/**
 * `satisfies` checks each function but keeps the exact keys, from which `OxaEditOp` is made.
 */
const EDITS = {
  board_add: addNote,
  board_vote: toggleVote,
  board_update: updateNote,
  board_title: renameBoard,
  notes_update: updateBlocks,
  todos_update: updateTodos,
  diagram: removeDiagram,
  present,
} satisfies Record<string, Edit>

export type OxaEditOp = keyof typeof EDITS

/**
 * Views call this to change something. It doesn't wait. The function behind it also reports
 * refusals.
 */
export type OxaEdit = (op: OxaEditOp, args?: AnyRecord) => unknown

/**
 * Own keys only: a name that every object inherits, such as "toString", must not pass as an edit.
 */
const isEditOp = (op: unknown): op is OxaEditOp => typeof op === 'string' && Object.hasOwn(EDITS, op)

/** The workspace after an edit, one version higher, or why there is none. `op` and `args` may be anything. */
export function applyWorkspaceEdit(
  workspace: OxaWorkspace,
  { op, args }: { op?: unknown; args?: unknown },
  editor: OxaEditor,
): { ok: true; workspace: OxaWorkspace } | { ok: false; error: OxaEditRefusal } {
  const change = isEditOp(op) ? EDITS[op](workspace, recordOf(args), editor) : 'unknown_edit'
  if (typeof change === 'string') return { ok: false, error: change }
  const parts = Object.keys(change) as (keyof OxaWorkspace)[]
  // Edits may rebuild a part without altering it, for example when the ids to remove don't exist.
  // Comparing the contents keeps the version from rising then.
  const isSame = parts.every((part) => JSON.stringify(change[part]) === JSON.stringify(workspace[part]))
  if (isSame) return { ok: false, error: 'nothing_changed' }
  return { ok: true, workspace: { ...workspace, ...change, version: workspace.version + 1 } }
}
