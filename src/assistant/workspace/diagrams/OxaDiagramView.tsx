/*
 * Draws a diagram as SVG, and falls back to a plain list when the renderer fails. `OxaDiagramView`
 * keys `Drawing` by `drawingKeyOf`, so a changed key starts over with a fresh component. Each one
 * goes from 'drawing' to either the markup or 'failed', and never back.
 */
import { ArrowRight } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { OxaDiagram } from '@protocol/oxa/workspace'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { drawingKeyOf, renderOxaDiagram } from './drawDiagram'
import '../workspace.css'

/**
 * Brings every kind to rows of `from`, `to` and `text`. Edges name nodes by id, so labels are
 * looked up, and an id without a node stands for itself: with only a node 'a' labelled Start, an
 * edge from 'a' to 'b' reads Start → b.
 */
function rowsOf({ kind, nodes = [], edges = [], messages = [] }: OxaDiagram) {
  if (kind === 'sequence') return messages
  const labelOf = (id: string) => nodes.find((node) => node.id === id)?.label ?? id
  return edges.map(({ from, to, label }) => ({ from: labelOf(from), to: labelOf(to), text: label }))
}

function OxaDiagramFallback({ diagram }: { diagram: OxaDiagram }) {
  const t = useTranslation()
  // A mind map may link its nodes by `parent` and have no edges. The rows are then empty, and the
  // list shows the node labels instead.
  const rows = rowsOf(diagram)
  return (
    <div className="flex flex-col gap-2 text-sm wrap-anywhere">
      <p className="text-muted-foreground">{t("Couldn't draw this one. Here is what it shows:")}</p>
      <ul className="flex flex-col gap-1">
        {rows.map(({ from, to, text }, index) => (
          <li key={index}>
            {from} <ArrowRight aria-label="→" className="inline size-3.5 text-cyan-300" /> {to}
            {text && <span className="text-muted-foreground"> ({text})</span>}
          </li>
        ))}
        {rows.length === 0 && diagram.nodes?.map(({ label }, index) => <li key={index}>{label}</li>)}
      </ul>
    </div>
  )
}

/** Draws one version of a diagram. Each new version mounts a new component. */
function Drawing(props: { diagram: OxaDiagram; big: boolean }) {
  const t = useTranslation()
  // Holds the first diagram for the component's whole life. A parent that renders again with an
  // equal key but a new object would otherwise run the effect, and the renderer, once more.
  const [diagram] = useState(props.diagram)
  const [outcome, setOutcome] = useState<{ svg: string } | 'failed' | 'drawing'>('drawing')
  useEffect(() => {
    renderOxaDiagram(diagram).then(
      (svg) => setOutcome({ svg }),
      () => setOutcome('failed'),
    )
  }, [diagram])

  // Uses the same held diagram, so the list matches what failed to draw.
  if (outcome === 'failed') return <OxaDiagramFallback diagram={diagram} />
  if (outcome === 'drawing')
    return (
      <p
        className={cn(
          'grid place-items-center text-sm text-muted-foreground motion-safe:animate-pulse',
          props.big ? 'h-full min-h-64' : 'h-48',
        )}
      >
        {t('Drawing…')}
      </p>
    )
  return (
    <div
      role="img"
      aria-label={diagram.title || t('Diagram')}
      className="oxa-diagram"
      data-big={props.big || undefined}
      // The renderer's markup; the page's Trusted Types policy sanitises it on the way in.
      dangerouslySetInnerHTML={{ __html: outcome.svg }}
    />
  )
}

/** A diagram as a drawing, or as a list when it cannot be drawn. It needs a dark ground; `big` fills its parent. */
export const OxaDiagramView = ({ diagram, big = false }: { diagram?: OxaDiagram | null; big?: boolean }) =>
  diagram ? <Drawing key={drawingKeyOf(diagram)} diagram={diagram} big={big} /> : null
