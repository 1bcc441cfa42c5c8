/*
 * Matches a request against a list of patterns and lets the first one that fits work on the
 * assistant's notes, to-dos, board, diagrams, plan or shared screen. The pattern's named groups
 * become the handler's arguments, and the handler answers with a line and, if it succeeded, the
 * resulting workspace. Changes go either through `edit`, which can refuse them, or through
 * `changed`, which replaces whole parts and raises the version. Nothing is stored here, so the
 * caller has to take over the returned workspace.
 */
import { DAY_MS } from '@protocol/durations'
import { type AnyRecord, cutText } from '@protocol/fields'
import type { OxaLine } from '@protocol/oxa/records'
import { matchOxaName } from '@protocol/oxa/spokenNames'
import type { OxaPerson } from '@protocol/oxa/tools'
import {
  OXA_NOTE_COLORS,
  type OxaBlockKind,
  type OxaDiagram,
  type OxaPlanItem,
  oxaViewHasContent,
  type OxaWorkspace,
  type OxaWorkspaceView,
} from '@protocol/oxa/workspace'
import { applyWorkspaceEdit, type OxaEditOp, type OxaEditor } from '@protocol/oxa/workspaceEdits'
import { utcDayOf } from '@protocol/utcDays'
import { text } from '@/lib/language/text'
import { capitalize } from '../../../../protocol/fields'
import { type Said, splitList, whole } from './actionWords'

const MAX_DIAGRAMS = 30
const MAX_STEPS = 24
const LONGEST_LABEL = 80
const DAYS_PER_TASK = 2

/** Everything that a request for the assistant's workspace needs. */
export interface Desk {
  workspace: OxaWorkspace
  editor: OxaEditor
  people: readonly OxaPerson[]
  asker: OxaPerson
  /** Whether the asker runs the room. */
  isManager: boolean
  /** The asker's calendar day, as YYYY-MM-DD. */
  today: string
}

/** The outcome of a request. Without a `workspace`, she could not do it. */
interface Work {
  line: OxaLine
  workspace?: OxaWorkspace
  /**
   * Where the result can be seen. Only a diagram comes with an `id`, because the workspace can
   * hold several. `recall` sets this too, although it writes nothing.
   */
  made?: { view: OxaWorkspaceView; id?: string }
}

const FULL: Work = { line: text('The workspace is full. Remove something first.') }

/**
 * A refusal comes back as undefined, without its reason, so each caller has to choose its own
 * answer or fallback.
 */
function edit({ workspace, editor }: Desk, op: OxaEditOp, args: AnyRecord): OxaWorkspace | undefined {
  const result = applyWorkspaceEdit(workspace, { op, args }, editor)
  return result.ok ? result.workspace : undefined
}

/**
 * Checks no limits: whoever adds something this way must do that first, as `drawDiagram` does.
 * Each part given replaces the old one whole, so lists must be passed with their earlier entries.
 */
const changed = (workspace: OxaWorkspace, parts: Partial<OxaWorkspace>): OxaWorkspace => ({
  ...workspace,
  ...parts,
  version: workspace.version + 1,
})

function brainstorm(desk: Desk, { topic = '' }: Said): Work {
  const { board } = desk.workspace
  // Colors repeat once the palette is used up: with five colors, the sixth section (5 % 5 = 0)
  // gets the first one again.
  const color = OXA_NOTE_COLORS[board.sections.length % OXA_NOTE_COLORS.length]?.name
  const section = { id: desk.editor.newId(), title: cutText(capitalize(topic), LONGEST_LABEL), color }
  const ideas = [
    `Ask five customers what they expect of ${topic}`,
    `Try the smallest version of ${topic} for one week`,
    `Find a partner who already cares about ${topic}`,
    `Pick one number that shows whether ${topic} works`,
  ]
  // The section must be in the workspace before the ideas, which refer to it by its id.
  let workspace = changed(desk.workspace, { board: { ...board, sections: [...board.sections, section] } })
  for (const idea of ideas) {
    // Each idea builds on the workspace that the one before it returned. If one is refused, `FULL`
    // carries no workspace, so the section and the earlier ideas are dropped as well.
    const next = edit({ ...desk, workspace }, 'board_add', { text: idea, section: section.id })
    if (!next) return FULL
    workspace = next
  }
  const line = { text: text('I put {count} ideas on the board.'), vars: { count: ideas.length } }
  return { workspace, line, made: { view: 'board' } }
}

function addTodo(desk: Desk, { who = '', task = '' }: Said): Work {
  // “send the draft by Friday” gives the task “send the draft”, due “Friday”. The first group is
  // greedy, so the last “by” or “due” is where the text splits. Without either, the whole task is
  // kept and `due` stays undefined.
  const [, what = task, due] = /^(.+) (?:by|due) (.+)$/i.exec(task) ?? []
  const isAsker = /^(me|myself)$/i.test(who)
  const person = isAsker ? desk.asker : matchOxaName(desk.people, who).item
  // A name without a match is kept as it was said, with no `ownerId`. When nobody was named, this
  // is an empty string, and spreading that adds no fields.
  const owner = who && { owner: person?.name ?? who, ownerId: person?.participantId }
  const workspace = edit(desk, 'todos_update', { add: [{ text: capitalize(what), due, ...owner }] })
  return workspace ? { workspace, line: text('Added to the to-dos.'), made: { view: 'todos' } } : FULL
}

/**
 * Makes a handler for one kind of block, so that decisions, questions and plain notes differ only
 * in their kind and answer.
 */
const addBlock =
  (kind: OxaBlockKind, line: string) =>
  (desk: Desk, { words }: Said): Work => {
    const workspace = edit(desk, 'notes_update', { upsert: [{ kind, text: capitalize(words) }] })
    return workspace ? { workspace, line, made: { view: 'notes' } } : FULL
  }

/**
 * Expects at least two labels. Nodes get their ids from their place (n0, n1, …), so two steps with
 * the same label remain two nodes. In a mind map, the first label is the root and the others hang
 * directly from it.
 */
function drawingOf(kind: string, labels: readonly string[]): Omit<OxaDiagram, 'id'> {
  const nodes = labels.map((label, index) => ({ id: `n${index}`, label }))
  const title = `${labels[0]} → ${labels.at(-1)}`
  if (kind.startsWith('mind')) {
    const branches = nodes.map((node, index) => (index > 0 ? { ...node, parent: 'n0' } : node))
    return { kind: 'mindmap', title: labels[0], nodes: branches }
  }
  if (kind.startsWith('sequence')) {
    // After `slice(1)`, `index` points at the label before `to`. “A, B, A” becomes A → B (“1”) and
    // B → A (“2”), with A listed once among the actors.
    const messages = labels
      .slice(1)
      .map((to, index) => ({ from: labels[index] ?? '', to, text: `${index + 1}` }))
    return { kind: 'sequence', title, actors: [...new Set(labels)], messages }
  }
  const edges = nodes.slice(1).map(({ id }, index) => ({ from: `n${index}`, to: id }))
  return { kind: kind.startsWith('state') ? 'state' : 'flowchart', title, nodes, edges }
}

function drawDiagram({ workspace, editor }: Desk, { kind = '', steps = '' }: Said): Work {
  // The first colon counts as a comma, so that in “launch: idea, draft” the heading becomes the
  // first label. Labels beyond `MAX_STEPS` are dropped silently.
  const labels = splitList(steps.replace(':', ','))
    .slice(0, MAX_STEPS)
    .map((label) => cutText(capitalize(label), LONGEST_LABEL))
  if (labels.length < 2)
    return { line: text('Name the steps, like “draw a flowchart of idea, draft, launch”.') }
  if (workspace.diagrams.length >= MAX_DIAGRAMS) return FULL
  const diagram = { id: editor.newId(), ...drawingOf(kind.toLowerCase(), labels), updatedAt: editor.now }
  return {
    workspace: changed(workspace, { diagrams: [...workspace.diagrams, diagram] }),
    line: text('I drew the diagram.'),
    made: { view: 'diagram', id: diagram.id },
  }
}

/** Plans the open to-dos one after the other from today, with a milestone at the end. */
function makePlan({ workspace, editor, today }: Desk): Work {
  const open = workspace.todos.filter(({ done }) => !done)
  if (open.length === 0) return { line: text('There are no open to-dos to plan yet. Add a few first.') }
  // A date without a time is parsed as UTC, so whole days can be added without daylight saving
  // time shifting the result.
  const day = (count: number) => utcDayOf(Date.parse(today) + count * DAY_MS)
  const tasks = open.map(({ id, rewrittenId, text: title, owner }, place): OxaPlanItem => {
    const first = place * DAYS_PER_TASK
    // Both days are inclusive. Three to-dos take days 0–1, 2–3 and 4–5 counted from today, and the
    // milestone falls on day 6.
    return { id, rewrittenId, title, owner, start: day(first), end: day(first + DAYS_PER_TASK - 1) }
  })
  const end = day(open.length * DAYS_PER_TASK)
  // The tasks keep the ids of their to-dos, so the milestone can name the last one. It depends on
  // that one alone.
  const dependsOn = open.slice(-1).map(({ id }) => id)
  const milestone = { id: editor.newId(), title: 'All done', start: end, end, milestone: true, dependsOn }
  return {
    // The recap takes over a plan's title: without one, it is called after its meeting.
    workspace: changed(workspace, { plan: { title: '', items: [...tasks, milestone] } }),
    line: text('I turned the to-dos into a plan.'),
    made: { view: 'plan' },
  }
}

/** People who come later read the chat, too. So the answer there only says where the notes are. */
const recall = ({ workspace }: Desk): Work =>
  oxaViewHasContent(workspace, 'notes')
    ? { workspace, line: text('What was decided and asked stands in my notes.'), made: { view: 'notes' } }
    : { line: text('I have not noted anything yet.') }

/**
 * Tested in order, anywhere in the words. What fits none of them, such as “mind map”, is taken for
 * a diagram in `present`, so a new word in `VIEW` for another view needs an entry here.
 */
const VIEW_WORDS: [RegExp, OxaWorkspaceView][] = [
  [/board|ideas/i, 'board'],
  [/notes/i, 'notes'],
  [/to.?dos|action/i, 'todos'],
  [/plan/i, 'plan'],
]

const HOSTS_ONLY: Work = {
  line: text(
    'Only the host or a co-host can put something on everyone’s screen. You can ask the host to show it.',
  ),
}

function present(desk: Desk, { what = '' }: Said): Work {
  if (!desk.isManager) return HOSTS_ONLY
  const view = VIEW_WORDS.find(([words]) => words.test(what))?.[1] ?? 'diagram'
  if (!oxaViewHasContent(desk.workspace, view)) return { line: text("There's nothing there to show yet.") }
  const workspace = edit(desk, 'present', { view }) ?? desk.workspace
  return { workspace, line: text("It's on everyone's screen.") }
}

/**
 * Clears whatever is shown, even if the request names a particular view.
 */
const stopPresenting = (desk: Desk): Work =>
  desk.isManager
    ? {
        workspace: edit(desk, 'present', { view: 'none' }) ?? desk.workspace,
        line: text('The stage is back.'),
      }
    : HOSTS_ONLY

/**
 * Use it only once in a pattern: repeating the group name `what` in one sequence is a syntax
 * error.
 */
const VIEW = '(?<what>board|ideas|notes|to.?dos|action items|plan|diagram|flow ?chart|mind ?map)'

/**
 * The order matters. “note that we decided to wait” also fits the general rule for notes, so the
 * rule for decisions must come before it.
 */
const WORKSPACE_RULES: [RegExp, (desk: Desk, said: Said) => Work][] = [
  [whole('brainstorm(?: some)?(?: ideas)?(?: for| about| on)? (?<topic>.+)'), brainstorm],
  [
    whole(
      'add (?:an? )?(?:to.?do|task|action item)(?: for (?<who>[^:,]+?)(?= to |[:,]))?(?: to|:|,)? (?<task>.+)',
    ),
    addTodo,
  ],
  [
    whole("(?:note that )?we(?:'ve| have)? (?:decided|agreed)(?: that| to| on|:|,)? (?<words>.+)"),
    addBlock('decision', text('Noted as a decision.')),
  ],
  [whole('what (?:did|have) we (?:decide|agree).*|(?:summari[sz]e|sum up|recap)(?: .+)?'), recall],
  [
    whole('(?:add an )?open question[:,]? (?<words>.+)'),
    addBlock('question', text('Noted as an open question.')),
  ],
  [
    whole('(?:(?:take|make|add) a )?note(?: down)?(?: that|:|,)? (?<words>.+)'),
    addBlock('topic', text('Noted.')),
  ],
  [
    whole(
      '(?:draw|make|create) (?:an? )?(?<kind>flow ?chart|mind ?map|(?:state |sequence )?diagram)(?:(?: of| for| with|:|,)? (?<steps>.+))?',
    ),
    drawDiagram,
  ],
  [whole('turn (?:this|that|these|the to.?dos) into a plan|(?:make|create) a plan'), makePlan],
  [
    whole(`(?:show|present|share)(?: EVERYONE| us)? (?:the|our|your) ${VIEW}(?: (?:to|with) EVERYONE)?`),
    present,
  ],
  [whole(`stop (?:showing|presenting)(?: the ${VIEW})?`), stopPresenting],
]

/** Does what a request asks for in the workspace. Null if it asks for nothing there. */
export function workOnRequest(request: string, desk: Desk): Work | null {
  // The first match is final, even if its handler can only answer that it could not do it.
  for (const [pattern, work] of WORKSPACE_RULES) {
    const match = pattern.exec(request)
    // Optional groups that took no part are undefined, which lets the handlers' defaults apply. A
    // pattern without named groups passes an empty object.
    if (match) return work(desk, { ...match.groups })
  }
  return null
}
