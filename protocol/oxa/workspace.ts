/** The workspace that the assistant keeps during one meeting, and what is derived from it. */
import { numberOf } from '../fields'

/** In the order of the panel's tabs. */
export const OXA_WORKSPACE_VIEWS = ['board', 'notes', 'todos', 'diagram', 'plan'] as const
export type OxaWorkspaceView = (typeof OXA_WORKSPACE_VIEWS)[number]

/** How much a person can type, in UTF-16 code units as input fields count them. */
export const OXA_TEXT_LIMITS = {
  boardTitle: 120,
  note: 400,
  block: 1500,
  todo: 300,
  owner: 80,
  due: 40,
} as const

export interface OxaBoardSection {
  id: string
  title: string
  color?: string
}

/** One entry of a workspace. */
interface OxaEntry {
  /** Later entries have greater ids. */
  id: string
  /** When somebody last changed the words, as an id of the same order. */
  rewrittenId?: string
}

export interface OxaBoardNote extends OxaEntry {
  /** A note whose section is missing or gone is a loose note. */
  sectionId?: string
  text: string
  color?: string
  /** The participant ids that voted. Audiences get `voteCount` instead. */
  votes?: readonly string[]
  voteCount?: number
  author?: string
}

export interface OxaBoard {
  title: string
  /** When somebody last changed the title, as an id of the same order as those of entries. */
  titledId?: string
  sections: readonly OxaBoardSection[]
  notes: readonly OxaBoardNote[]
}

export const OXA_BLOCK_KINDS = ['summary', 'topic', 'decision', 'question'] as const
export type OxaBlockKind = (typeof OXA_BLOCK_KINDS)[number]

export interface OxaNotesBlock extends OxaEntry {
  /** Missing means "topic". */
  kind?: OxaBlockKind
  text: string
  updatedAt?: number
  humanEdited?: boolean
}

export interface OxaTodo extends OxaEntry {
  text: string
  owner?: string
  /** The owner's participant id, when the owner is in the room. */
  ownerId?: string
  /** Free text, never parsed. */
  due?: string
  done?: boolean
}

export interface OxaDiagramNode {
  id: string
  label?: string
  shape?: 'box' | 'round' | 'diamond' | 'circle'
  /** In mind maps. */
  parent?: string
}

export interface OxaDiagram {
  id: string
  /** Missing means "flowchart". */
  kind?: 'flowchart' | 'state' | 'mindmap' | 'sequence'
  title?: string
  /** "LR" is left to right; anything else top to bottom. */
  direction?: string
  nodes?: readonly OxaDiagramNode[]
  edges?: readonly { from: string; to: string; label?: string }[]
  actors?: readonly string[]
  messages?: readonly { from: string; to: string; text?: string }[]
  /** This and `id` together identify one version of the drawing. */
  updatedAt?: number
}

export interface OxaPlanItem extends OxaEntry {
  title: string
  owner?: string
  /** Calendar days as YYYY-MM-DD. */
  start?: string
  end?: string
  milestone?: boolean
  dependsOn?: readonly string[]
}

export interface OxaPlan {
  title: string
  items: readonly OxaPlanItem[]
}

/** What a host has put on everyone's screen. */
interface OxaPresented {
  view: OxaWorkspaceView
  /** The diagram's id; null for the other views. */
  id?: string | null
  by?: string
  at?: number
}

export interface OxaWorkspace {
  version: number
  board: OxaBoard
  notes: { blocks: readonly OxaNotesBlock[] }
  todos: readonly OxaTodo[]
  /** The last one is the newest. */
  diagrams: readonly OxaDiagram[]
  plan: OxaPlan
  presented: OxaPresented | null
}

const NONE = Object.freeze([])

/** Stands in until a workspace has arrived. */
export const EMPTY_OXA_WORKSPACE: OxaWorkspace = Object.freeze({
  version: 0,
  board: Object.freeze({ title: 'Oxa Board', sections: NONE, notes: NONE }),
  notes: Object.freeze({ blocks: NONE }),
  todos: NONE,
  diagrams: NONE,
  plan: Object.freeze({ title: '', items: NONE }),
  presented: null,
})

const entriesOf = <Entry>(list: readonly Entry[] | undefined): readonly Entry[] =>
  Array.isArray(list) ? list : NONE

/** A workspace as it arrived, with every missing part or list empty. Everything else here takes a complete one. */
export function completeOxaWorkspace(given: Partial<OxaWorkspace> | null | undefined): OxaWorkspace {
  if (!given) return EMPTY_OXA_WORKSPACE
  const { board, notes, plan } = given
  return {
    version: numberOf(given.version),
    board: board
      ? { title: board.title, sections: entriesOf(board.sections), notes: entriesOf(board.notes) }
      : EMPTY_OXA_WORKSPACE.board,
    notes: { blocks: entriesOf(notes?.blocks) },
    todos: entriesOf(given.todos),
    diagrams: entriesOf(given.diagrams),
    plan: { title: plan?.title ?? '', items: entriesOf(plan?.items) },
    presented: given.presented ?? null,
  }
}

type MaybeWorkspace = OxaWorkspace | null | undefined

const ENTRIES: Record<OxaWorkspaceView, (workspace: OxaWorkspace) => readonly OxaEntry[]> = {
  board: ({ board }) => board.notes,
  notes: ({ notes }) => notes.blocks,
  todos: ({ todos }) => todos,
  diagram: ({ diagrams }) => diagrams,
  plan: ({ plan }) => plan.items,
}

/** What stands in a view. */
export const oxaEntriesOf = (workspace: OxaWorkspace, view: OxaWorkspaceView): readonly OxaEntry[] =>
  ENTRIES[view](workspace)

/** Whether a view holds anything. To-dos that are done count; titles and sections do not. */
export const oxaViewHasContent = (workspace: MaybeWorkspace, view: OxaWorkspaceView): boolean =>
  !!workspace && ENTRIES[view](workspace).length > 0

/** Whether no view holds anything. */
export const isOxaWorkspaceEmpty = (workspace: MaybeWorkspace): boolean =>
  !OXA_WORKSPACE_VIEWS.some((view) => oxaViewHasContent(workspace, view))

/** The number on a view's tab; of the to-dos only the open ones count. */
export function oxaWorkspaceViewCount(workspace: MaybeWorkspace, view: OxaWorkspaceView): number {
  if (!workspace) return 0
  return (view === 'todos' ? workspace.todos.filter(({ done }) => !done) : ENTRIES[view](workspace)).length
}

/** The votes of a note, whether it lists its voters or only counts them. */
export const oxaVoteCount = ({ votes, voteCount }: OxaBoardNote): number =>
  Array.isArray(votes) ? votes.length : numberOf(voteCount)

/** The presented view with all that is needed to draw it, for pages that hold no workspace. */
export type OxaPresentedPayload = { id: string | null; by: string; at: number } & (
  | { view: 'board'; data: OxaBoard }
  | { view: 'notes'; data: { blocks: readonly OxaNotesBlock[] } }
  | { view: 'todos'; data: { todos: readonly OxaTodo[] } }
  | { view: 'diagram'; data: { diagram: OxaDiagram | null } }
  | { view: 'plan'; data: { plan: OxaPlan } }
)

/** What the shared stage shows; null when nothing is presented. */
export function oxaPresentedPayload(workspace: MaybeWorkspace): OxaPresentedPayload | null {
  if (!workspace?.presented) return null
  const { view, id = null, by = '', at = 0 } = workspace.presented
  const { board, notes, todos, diagrams, plan } = workspace
  switch (view) {
    case 'board':
      return { view, id, by, at, data: board }
    case 'notes':
      return { view, id, by, at, data: notes }
    case 'todos':
      return { view, id, by, at, data: { todos } }
    case 'diagram':
      return { view, id, by, at, data: { diagram: diagrams.find((diagram) => diagram.id === id) ?? null } }
    case 'plan':
      return { view, id, by, at, data: { plan } }
    default:
      return null
  }
}

/** The colors of sticky notes, in the order in which recoloring goes through them. */
export const OXA_NOTE_COLORS = [
  { name: 'yellow', paper: '#fde68a', ink: '#422006', edge: '#f59e0b' },
  { name: 'pink', paper: '#fbcfe8', ink: '#500724', edge: '#ec4899' },
  { name: 'blue', paper: '#bfdbfe', ink: '#172554', edge: '#3b82f6' },
  { name: 'green', paper: '#bbf7d0', ink: '#052e16', edge: '#22c55e' },
  { name: 'purple', paper: '#ddd6fe', ink: '#2e1065', edge: '#8b5cf6' },
  { name: 'orange', paper: '#fed7aa', ink: '#431407', edge: '#f97316' },
] as const

/** The colors of that name; yellow's for any other value. */
export const oxaNoteColor = (name: unknown) =>
  OXA_NOTE_COLORS.find((color) => color.name === name) ?? OXA_NOTE_COLORS[0]

/** The next color of the cycle; yellow after the last and after any other value. */
export const nextOxaNoteColor = (name: unknown): string =>
  (OXA_NOTE_COLORS[OXA_NOTE_COLORS.findIndex((color) => color.name === name) + 1] ?? OXA_NOTE_COLORS[0]).name
