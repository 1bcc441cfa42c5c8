import mermaid, { type MermaidConfig } from 'mermaid'

const [PAPER, EDGE, LINE, INK, SOFT_INK] = ['#2a1150', '#a64dff', '#67e8f9', '#f5f3ff', '#e9e4ff']

/** Without colors of their own the branches of a mind map are black on black. */
const BRANCHES = ['#3b1a6e', '#0f3440', '#4a1d5c', '#1c2f5e']
const branchColors = Array.from({ length: 12 }, (_, index) => [
  [`cScale${index}`, BRANCHES[index % BRANCHES.length]],
  [`cScaleLabel${index}`, INK],
]).flat()

const OXA_DIAGRAM_RENDER_OPTIONS: MermaidConfig = {
  startOnLoad: false,
  securityLevel: 'strict',
  suppressErrorRendering: true,
  theme: 'base',
  // The default layout is three times the download.
  layout: 'dagre',
  htmlLabels: false,
  themeCSS: '.edgeLabel rect { opacity: 1; }',
  fontFamily: 'Inter, ui-sans-serif, system-ui, sans-serif',
  flowchart: { curve: 'basis', padding: 14 },
  sequence: { mirrorActors: false },
  themeVariables: {
    darkMode: true,
    background: 'transparent',
    fontSize: '15px',
    primaryColor: PAPER,
    mainBkg: PAPER,
    primaryTextColor: INK,
    primaryBorderColor: EDGE,
    nodeBorder: EDGE,
    secondaryColor: '#0f3440',
    tertiaryColor: '#160c2b',
    lineColor: LINE,
    textColor: SOFT_INK,
    clusterBkg: '#140a26',
    edgeLabelBackground: '#0b0618',
    actorBkg: PAPER,
    actorBorder: EDGE,
    actorTextColor: INK,
    actorLineColor: '#5b4a7a',
    signalColor: LINE,
    signalTextColor: SOFT_INK,
    labelBoxBkgColor: PAPER,
    labelTextColor: INK,
    noteBkgColor: '#fde68a',
    noteTextColor: '#422006',
    dropShadow: 'drop-shadow(0 0 6px rgba(166,77,255,0.35))',
    git0: EDGE,
    gitBranchLabel0: '#ffffff',
    ...Object.fromEntries(branchColors),
  },
}

/**
 * Starts the renderer, and returns a function that draws a text as SVG. `secure` keeps a diagram's
 * text from changing the options.
 */
export function startDiagramRenderer() {
  const secure = [...Object.keys(OXA_DIAGRAM_RENDER_OPTIONS), 'secure', 'maxTextSize', 'maxEdges']
  mermaid.initialize({ ...OXA_DIAGRAM_RENDER_OPTIONS, secure })
  return async (elementId: string, text: string) => (await mermaid.render(elementId, text)).svg
}
