/*
 * Translates a diagram into Mermaid text, with one writer for each kind. Nodes and actors are
 * written under short names made from their position, and labels are stripped of signs that would
 * be read as syntax. Links to unknown nodes are left out, since the renderer would invent a node
 * or fail on them.
 */
import type { OxaDiagram, OxaDiagramNode } from '@protocol/oxa/workspace'

const DEEPEST_BRANCH = 8

/** Labels are people's words: none may end its line or its quotes, or start a directive to the renderer. */
const escapeDiagramLabel = (label: string | undefined) =>
  String(label ?? '')
    .replace(/[\r\n]+/g, ' ')
    .replaceAll('"', "'")
    .replaceAll('#', '♯')
    .replaceAll(';', ',')
    .replaceAll('%%{', '%% {')
    .trim()

/**
 * Signs become spaces before the runs are collapsed, so words stay apart: `plainDiagramLabel`
 * turns 'a: [b]' into 'a b'. The result can be empty, which callers must handle.
 */
const labelWithout = (signs: RegExp) => (label: string | undefined) =>
  escapeDiagramLabel(label).replace(signs, ' ').replace(/\s+/g, ' ').trim()
const plainDiagramLabel = labelWithout(/[:<>{}[\]]/g)
const mindmapLabel = labelWithout(/[()[\]{}]/g)

const linesOf = (header: string, lines: readonly string[]) =>
  [header, ...lines.map((line) => `  ${line}`)].join('\n')

/** The nodes' own ids never reach the text: each is written under its position. */
function readGraph({ nodes = [], edges = [] }: Partial<OxaDiagram>, prefix: string) {
  // With the prefix 'n' the third node becomes n2, whatever its own id contains.
  const shortIds = new Map(nodes.map(({ id }, index) => [id, `${prefix}${index}`]))
  return {
    nodes,
    edges: edges.filter(({ from, to }) => shortIds.has(from) && shortIds.has(to)),
    short: (id: string) => shortIds.get(id) ?? '',
  }
}

function inFlowchartShape({ shape, label }: OxaDiagramNode): string {
  // An empty label becomes a space, so the shape still has text between its quotes.
  const quoted = `"${escapeDiagramLabel(label) || ' '}"`
  if (shape === 'round') return `(${quoted})`
  if (shape === 'diamond') return `{${quoted}}`
  return shape === 'circle' ? `((${quoted}))` : `[${quoted}]`
}

function flowchartText(diagram: Partial<OxaDiagram>): string {
  const { nodes, edges, short } = readGraph(diagram, 'n')
  return linesOf(`flowchart ${diagram.direction === 'LR' ? 'LR' : 'TD'}`, [
    ...nodes.map((node) => short(node.id) + inFlowchartShape(node)),
    ...edges.map(({ from, to, label }) => {
      const words = escapeDiagramLabel(label)
      // Gives `n0 -->|"yes"| n1`, or a bare arrow when the label is empty.
      return `${short(from)} -->${words && `|"${words}"|`} ${short(to)}`
    }),
  ])
}

function stateDiagramText(diagram: OxaDiagram): string {
  const { nodes, edges, short } = readGraph(diagram, 's')
  // The start is the first node no edge points to. In a closed loop there is none, so the first
  // node serves; without nodes the start line is left out.
  const start = nodes.find(({ id }) => !edges.some(({ to }) => to === id)) ?? nodes[0]
  return linesOf('stateDiagram-v2', [
    `direction ${diagram.direction === 'LR' ? 'LR' : 'TB'}`,
    ...nodes.map(({ id, label }) => `state "${escapeDiagramLabel(label) || ' '}" as ${short(id)}`),
    ...(start ? [`[*] --> ${short(start.id)}`] : []),
    ...edges.map(({ from, to, label }) => {
      const words = plainDiagramLabel(label)
      return `${short(from)} --> ${short(to)}${words && ` : ${words}`}`
    }),
  ])
}

function inMindmapShape({ shape, label }: OxaDiagramNode): string {
  const words = mindmapLabel(label) || ' '
  if (shape === 'round') return `(${words})`
  return shape === 'circle' ? `((${words}))` : `[${words}]`
}

function mindmapText(diagram: OxaDiagram): string {
  const { nodes, short } = readGraph(diagram, 'm')
  // The root is the first node without a known parent, or the first node if all have one.
  const root = nodes.find(({ parent }) => !parent || !short(parent)) ?? nodes[0]
  if (!root) return linesOf('mindmap', ['root((" "))'])
  // A node whose parent is missing, unknown or itself hangs from the root, as a mind map has a
  // single root.
  const parentOf = ({ id, parent }: OxaDiagramNode) =>
    parent && parent !== id && short(parent) ? parent : root.id
  const lines = [`${short(root.id)}((${mindmapLabel(root.label) || 'Topic'}))`]
  const written = new Set([root.id])
  // Indentation carries the tree. `written` keeps nodes that name each other as parents from
  // recursing forever, and nodes below `DEEPEST_BRANCH` levels are not written.
  function writeChildren(parentId: string, depth: number) {
    for (const node of nodes) {
      if (written.has(node.id) || parentOf(node) !== parentId) continue
      written.add(node.id)
      lines.push('  '.repeat(depth) + short(node.id) + inMindmapShape(node))
      if (depth < DEEPEST_BRANCH) writeChildren(node.id, depth + 1)
    }
  }
  writeChildren(root.id, 1)
  return linesOf('mindmap', lines)
}

function sequenceDiagramText({ actors = [], messages = [] }: OxaDiagram): string {
  const mentioned = [...actors, ...messages.flatMap(({ from, to }) => [from, to])]
  // Names are cleaned before duplicates go, and looked up in the same cleaned form below. With
  // actor Ann and a message from Ann to Bob, Bob joins as a1 and the line starts `a0->>a1`.
  const names = [...new Set(mentioned.map(plainDiagramLabel).filter(Boolean))]
  return linesOf('sequenceDiagram', [
    ...names.map((name, index) => `participant a${index} as ${name}`),
    ...messages.flatMap(({ from, to, text }) => {
      const [sender, receiver] = [
        names.indexOf(plainDiagramLabel(from)),
        names.indexOf(plainDiagramLabel(to)),
      ]
      // A sender or receiver whose name is empty after cleaning is not in `names`, so its message
      // is dropped.
      return sender < 0 || receiver < 0 ? [] : `a${sender}->>a${receiver}: ${plainDiagramLabel(text) || ' '}`
    }),
  ])
}

/** A diagram in the renderer's language. */
export function oxaDiagramText(diagram: OxaDiagram | null | undefined): string {
  if (diagram?.kind === 'sequence') return sequenceDiagramText(diagram)
  if (diagram?.kind === 'mindmap') return mindmapText(diagram)
  // Any other kind is written as a flowchart; no diagram at all gives just the header `flowchart
  // TD`.
  return diagram?.kind === 'state' ? stateDiagramText(diagram) : flowchartText(diagram ?? {})
}
