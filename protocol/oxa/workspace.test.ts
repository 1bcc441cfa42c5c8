/*
 * Runs edits against one fixed workspace and compares the changed parts or the refusal code. An
 * accepted edit returns a workspace one version higher and leaves its input alone, so the rows
 * don't depend on each other. The last test covers helpers beside the edits: emptiness, the
 * presented payload and note colors.
 */
import { expect, test } from 'vitest'
import {
  completeOxaWorkspace,
  isOxaWorkspaceEmpty,
  nextOxaNoteColor,
  oxaPresentedPayload,
  type OxaWorkspace,
} from './workspace'
import { applyWorkspaceEdit } from './workspaceEdits'

/**
 * The clock stands at 5, like the block's `updatedAt`, so the notes row shows that an edit moves
 * the stamp on to 6 even when no time has passed.
 */
const GUS = { id: 'gus', name: 'Gus', now: 5, newId: () => 'new' }
const BEFORE = completeOxaWorkspace({
  version: 3,
  board: {
    title: 'Ideas',
    sections: [{ id: 's', title: 'Later', color: 'pink' }],
    notes: [{ id: 'n', sectionId: 's', text: 'Tour', votes: ['gus', 'hana'] }],
  },
  notes: { blocks: [{ id: 'b', kind: 'decision', text: 'Launch', updatedAt: 5 }] },
  todos: [{ id: 't', text: 'Call', owner: 'Hana', ownerId: 'hana' }],
  diagrams: [{ id: 'd' }],
  presented: { view: 'diagram', id: 'd' },
})

// Expected objects are partial, but arrays must match in length: `[{}, {…}]` demands two notes and
// leaves the first open. Gus has already voted, so voting again takes his vote back. A new owner
// name empties `ownerId` even if the edit sends the old one along.
test.each<[string, object, object]>([
  [
    'board_add',
    { text: ' Demo ', section: 's' },
    { board: { notes: [{}, { text: 'Demo', color: 'pink', author: 'Gus' }] } },
  ],
  ['board_vote', { id: 'n' }, { board: { notes: [{ votes: ['hana'] }] } }],
  ['board_update', { id: 'n', section: '' }, { board: { notes: [{ text: 'Tour', sectionId: '' }] } }],
  ['board_title', { title: 'x'.repeat(500) }, { board: { title: 'x'.repeat(120) } }],
  [
    'notes_update',
    { upsert: [{ id: 'b', text: 'Wait' }] },
    { notes: { blocks: [{ kind: 'decision', updatedAt: 6, humanEdited: true }] } },
  ],
  ['todos_update', { update: [{ id: 't', done: true }] }, { todos: [{ done: true, ownerId: 'hana' }] }],
  [
    'todos_update',
    { update: [{ id: 't', owner: 'Tom', ownerId: 'hana' }] },
    { todos: [{ owner: 'Tom', ownerId: '' }] },
  ],
  ['diagram', { id: 'd', remove: true }, { diagrams: [], presented: null }],
  ['present', { view: 'plan', id: 'd' }, { presented: { view: 'plan', id: null, by: 'Gus' } }],
])('%s with %j', (op, args, changed) => {
  const untouched = structuredClone(BEFORE)
  expect(applyWorkspaceEdit(BEFORE, { op, args }, GUS)).toMatchObject({
    ok: true,
    workspace: { ...changed, version: 4 },
  })
  // The rows share `BEFORE`, so an edit that changed it in place would spoil those after it.
  expect(BEFORE).toEqual(untouched)
})

// Plain objects inherit `constructor`, and it must not pass for an operation.
test.each<[unknown, unknown, string]>([
  ['board_add', { text: '  ' }, 'nothing_to_add'],
  ['board_vote', { id: 'gone' }, 'note_not_found'],
  ['board_update', { id: 'n', text: '' }, 'nothing_changed'],
  ['board_title', null, 'title_required'],
  [
    'notes_update',
    {
      upsert: [
        { kind: 'summary', text: 'Mine' },
        { id: 'gone', text: 'Back' },
      ],
    },
    'nothing_changed',
  ],
  ['todos_update', { add: Array.from({ length: 400 }, () => ({ text: 'More' })) }, 'workspace_full'],
  ['present', { view: 'diagram', id: 'gone' }, 'diagram_not_found'],
  ['constructor', {}, 'unknown_edit'],
])('%s is refused (%#)', (op, args, error) => {
  expect(applyWorkspaceEdit(BEFORE, { op, args }, GUS)).toEqual({ ok: false, error })
})

test('empty sections are no content, a presented diagram may be gone, and the colors repeat', () => {
  expect(isOxaWorkspaceEmpty(completeOxaWorkspace({ board: { ...BEFORE.board, notes: [] } }))).toBe(true)
  // Put together by hand, because removing the diagram through an edit also clears `presented`.
  const withoutDiagram: OxaWorkspace = { ...BEFORE, diagrams: [] }
  expect(oxaPresentedPayload(withoutDiagram)).toEqual({
    view: 'diagram',
    id: 'd',
    by: '',
    at: 0,
    data: { diagram: null },
  })
  expect(['yellow', 'orange', 'teal'].map(nextOxaNoteColor)).toEqual(['pink', 'yellow', 'yellow'])
})
