/*
 * Checks how a diagram becomes the renderer's text, how drawings are cached and how a title
 * becomes a file name. The renderer module is replaced by a mock that answers with the element id
 * it was given, so a result such as `oxa-diagram-33` tells which draw call produced it. Those
 * numbers come from a counter that lives as long as the module, so another test that draws before
 * the cache test would shift them.
 */
import { expect, test, vi } from 'vitest'
import type { OxaDiagram } from '@protocol/oxa/workspace'
import { oxaDiagramText } from './diagramText'
import { oxaDiagramFileName, renderOxaDiagram } from './drawDiagram'

const draw = vi.hoisted(() => vi.fn(async (elementId: string) => elementId))
vi.mock('./diagramRenderer', () => ({ startDiagramRenderer: () => draw }))

const [A, B] = [
  { id: 'a', label: 'One' },
  { id: 'b', label: 'Two' },
]

// Edges and messages with an unknown or empty end give no line, except that a state edge from an
// unknown node becomes the start arrow `[*]`. In the mind map, `a` and `b` are each other's parent
// and so cannot be reached from the root, while `c`, its own parent, hangs under the root.
test.each<[Partial<OxaDiagram>, string[]]>([
  [
    {
      nodes: [
        { id: 'a', label: 'Say "hi"\n#1 %%{init}%%' },
        { id: 'b', shape: 'diamond' },
      ],
      edges: [
        { from: 'a', to: 'b', label: 'x;y' },
        { from: 'a', to: 'gone' },
      ],
    },
    ['flowchart TD', `n0["Say 'hi' ♯1 %% {init}%%"]`, 'n1{" "}', 'n0 -->|"x,y"| n1'],
  ],
  [
    {
      kind: 'state',
      nodes: [A, B],
      edges: [
        { from: 'b', to: 'a', label: 'at 9:30' },
        { from: 'gone', to: 'b' },
      ],
    },
    [
      'stateDiagram-v2',
      'direction TB',
      'state "One" as s0',
      'state "Two" as s1',
      '[*] --> s1',
      's1 --> s0 : at 9 30',
    ],
  ],
  [
    {
      kind: 'mindmap',
      nodes: [
        { id: 'r' },
        { ...A, parent: 'b' },
        { ...B, parent: 'a' },
        { id: 'c', label: 'f(x)', parent: 'c' },
      ],
    },
    ['mindmap', 'm0((Topic))', '  m3[f x]'],
  ],
  [
    {
      kind: 'sequence',
      messages: [
        { from: 'A:B', to: 'C', text: 'Hi' },
        { from: '', to: 'C' },
      ],
    },
    ['sequenceDiagram', 'participant a0 as A B', 'participant a1 as C', 'a0->>a1: Hi'],
  ],
])('diagram %#', (diagram, lines) => {
  expect(oxaDiagramText({ id: 'd', ...diagram })).toBe(lines.join('\n  '))
})

test('a mind map ends eight levels below its root', () => {
  const nodes = Array.from({ length: 11 }, (_, level) => ({ id: `n${level}`, parent: `n${level - 1}` }))
  expect(oxaDiagramText({ id: 'd', kind: 'mindmap', nodes })).toMatch(/m8\[ \]$/)
})

test('a drawing is made once, and again after a change, a failure or thirty others', async () => {
  const drawn = (updatedAt: number) => renderOxaDiagram({ id: 'd', updatedAt })
  expect(await Promise.all([drawn(0), drawn(0)])).toEqual(['oxa-diagram-1', 'oxa-diagram-1'])
  draw.mockRejectedValueOnce(new Error('Parse error'))
  await expect(drawn(1)).rejects.toThrow()
  // The failed draw used number 2, so versions 1 to 29 take 3 to 31 and the cache holds exactly
  // thirty. Version 30 takes 32 and pushes out version 0, the first inserted, which a cache hit
  // does not move back; drawing it again gives 33.
  for (let version = 1; version < 30; version++) await drawn(version)
  expect(await drawn(0)).toBe('oxa-diagram-1')
  await drawn(30)
  expect(await drawn(0)).toBe('oxa-diagram-33')
})

test('a title becomes a file name', () => {
  expect(['a/b ?: c', '/?', undefined].map(oxaDiagramFileName)).toEqual(['a b c', 'diagram', 'diagram'])
})
