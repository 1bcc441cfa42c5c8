import type { Plugin } from 'vite'

const LEFT_OUT = '\0left-out-of-the-diagram-renderer'

/** The renderer's kinds of diagram and its large layout engines, each of which it loads by itself when asked for. */
const OPTIONAL = /\/(\w*[dD]iagram|\w+-definition|elk|cose-bilkent|swimlanes|bpmnIcons)-[\w-]+\.mjs$/
const DRAWN = /\/(flowDiagram|stateDiagram|sequenceDiagram|mindmap-definition)-/

/** The assistant draws four kinds of diagram. The renderer knows some thirty more, which would only weigh on the build. */
export const onlyDrawnDiagrams = (): Plugin => ({
  name: 'halvo-only-drawn-diagrams',
  apply: 'build',
  enforce: 'pre',
  resolveId: {
    filter: { id: OPTIONAL },
    handler: (id, importer) => (importer?.includes('/mermaid/') && !DRAWN.test(id) ? LEFT_OUT : null),
  },
  load: {
    filter: { id: /left-out-of-the-diagram-renderer$/ },
    handler: () => 'throw new Error("This part of the diagram renderer is not in the build.")',
  },
})
