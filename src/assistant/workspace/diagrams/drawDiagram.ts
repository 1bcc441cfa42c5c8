import type { OxaDiagram } from '@protocol/oxa/workspace'
import { downloadBlob } from '@/lib/platform/downloadBlob'
import { loadSanitizer } from '@/lib/safety/trustedTypes'
import { oxaDiagramText } from './diagramText'

const OXA_DIAGRAM_CACHE_LIMIT = 30
const LONGEST_FILE_NAME = 80

/** The palette is made for this dark ground. Drawings have it in both themes and in saved files. */
export const DIAGRAM_BACKGROUND = '#0b0618'

/** Finished drawings and those under way. */
const drawings = new Map<string, Promise<string>>()
let renderer: Promise<(elementId: string, text: string) => Promise<string>> | undefined
let queue: Promise<unknown> = Promise.resolve()
let drawingCount = 0

function loadDiagramRenderer() {
  renderer ??= Promise.all([import('./diagramRenderer'), loadSanitizer()])
    .then(([{ startDiagramRenderer }]) => startDiagramRenderer())
    .catch((error: unknown) => {
      renderer = undefined
      throw error
    })
  return renderer
}

/** Names one drawing: it changes whenever the diagram does. */
export const drawingKeyOf = ({ id, updatedAt }: OxaDiagram) => `${id}:${updatedAt}`

/** A diagram as SVG text. Drawings are made one at a time, because the renderer keeps state; failures are not kept. */
export function renderOxaDiagram(diagram: OxaDiagram): Promise<string> {
  const key = drawingKeyOf(diagram)
  const known = drawings.get(key)
  if (known) return known
  const drawing = queue.then(async () => {
    const draw = await loadDiagramRenderer()
    return draw(`oxa-diagram-${++drawingCount}`, oxaDiagramText(diagram))
  })
  drawings.set(key, drawing)
  queue = drawing.then(
    () => {
      const [oldest = ''] = drawings.keys()
      if (drawings.size > OXA_DIAGRAM_CACHE_LIMIT) drawings.delete(oldest)
    },
    () => drawings.delete(key),
  )
  return drawing
}

/** The name under which a diagram is saved, without its ending. */
export const oxaDiagramFileName = (title = ''): string =>
  title
    .replace(/[\\/:*?"<>|\s]+/g, ' ')
    .trim()
    .slice(0, LONGEST_FILE_NAME) || 'diagram'

function withBackground(svg: string): string {
  try {
    const parsed = new DOMParser().parseFromString(svg, 'image/svg+xml')
    if (parsed.querySelector('parsererror')) return svg
    const root = parsed.documentElement
    root.setAttribute('style', `${root.getAttribute('style') ?? ''};background-color:${DIAGRAM_BACKGROUND}`)
    return new XMLSerializer().serializeToString(parsed)
  } catch {
    return svg
  }
}

/** Saves a diagram's drawing as a file; fails when it cannot be drawn. */
export async function downloadOxaDiagramSvg(diagram: OxaDiagram): Promise<void> {
  const svg = withBackground(await renderOxaDiagram(diagram))
  downloadBlob(new Blob([svg], { type: 'image/svg+xml' }), `${oxaDiagramFileName(diagram.title)}.svg`)
}
