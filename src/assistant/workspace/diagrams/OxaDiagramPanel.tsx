/*
 * Shows one diagram with its title and tools, and a row of buttons to switch when there are
 * several. The choice is not kept here: a press calls `onPick`, and the caller passes the chosen
 * diagram back as `current`. Deleting goes through `edit`, while the download works for every
 * viewer.
 */
import { Download, Trash2 } from 'lucide-react'
import type { OxaDiagram } from '@protocol/oxa/workspace'
import type { OxaEdit } from '@protocol/oxa/workspaceEdits'
import { IconButton, type IconButtonProps } from '@/components/ui/IconButton'
import { useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { EmptyViewHint } from '../controls/workspaceParts'
import { DIAGRAM_BACKGROUND, downloadOxaDiagramSvg } from './drawDiagram'
import { OxaDiagramView } from './OxaDiagramView'

interface OxaDiagramPanelProps {
  diagrams: readonly OxaDiagram[]
  /**
   * Undefined brings up the hint, even if `diagrams` has entries. The pressed button is found by
   * comparing ids with this one.
   */
  current: OxaDiagram | undefined
  onPick: (id: string) => void
  /** Only for a viewer who may edit. */
  edit?: OxaEdit
}

/**
 * The given props are spread last, so a `className` among them would replace the default classes,
 * not add to them.
 */
const Tool = (button: IconButtonProps) => <IconButton className="size-8 text-muted-foreground" {...button} />

/** The workspace's diagrams, one at a time. */
export function OxaDiagramPanel({ diagrams, current, onPick, edit }: OxaDiagramPanelProps) {
  const t = useTranslation()
  // Leaving here lets everything below, the callbacks included, rely on a diagram being there.
  if (!current)
    return (
      <EmptyViewHint view="diagram">
        {t('Say “Hey Oxa, draw a flowchart of…” and it shows up here.')}
      </EmptyViewHint>
    )
  // The `catch` turns a failed download into a toast, so the click handler can drop the promise
  // without an unhandled rejection.
  const save = () =>
    downloadOxaDiagramSvg(current).catch(() =>
      toast.error(t("Couldn't save this diagram."), { duration: 3_500 }),
    )
  // The frame around the drawing is dark in either theme, because `OxaDiagramView` needs a dark
  // ground.
  return (
    <div className="flex flex-col gap-2">
      {diagrams.length > 1 && (
        <div className="-m-1 flex gap-1.5 overflow-x-auto p-1">
          {diagrams.map(({ id, title }) => (
            <button
              key={id}
              type="button"
              aria-pressed={id === current.id}
              className="focus-ring h-7 max-w-40 shrink-0 truncate rounded-full border px-3 text-xs font-medium text-muted-foreground transition-colors hover:text-foreground aria-pressed:border-highlight/50 aria-pressed:bg-highlight/15 aria-pressed:text-foreground pointer-coarse:h-10"
              onClick={() => onPick(id)}
            >
              {title || t('Diagram')}
            </button>
          ))}
        </div>
      )}
      <div className="flex items-center">
        <h4 className="min-w-0 flex-1 truncate font-semibold tracking-tight">{current.title}</h4>
        <Tool icon={Download} label={t('Download as SVG')} onClick={() => void save()} />
        {edit && (
          <Tool
            icon={Trash2}
            label={t('Delete diagram')}
            onClick={() => edit('diagram', { remove: true, id: current.id })}
          />
        )}
      </div>
      <div
        className="dark oxa-diagram-frame rounded-xl border p-3 text-foreground"
        style={{ backgroundColor: DIAGRAM_BACKGROUND }}
      >
        <OxaDiagramView diagram={current} />
      </div>
    </div>
  )
}
