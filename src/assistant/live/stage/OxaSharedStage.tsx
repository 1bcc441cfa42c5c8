/*
 * Draws the part of her workspace that is being presented, with a header that names who shares it.
 * What is presented comes from the live state, and the votes and the stop button go back through
 * the same `edit`, so both show at once and are undone if the server refuses. Without presented
 * data it renders nothing, which leaves the stage box as it was.
 */
import { MonitorOff } from 'lucide-react'
import type { OxaPresentedPayload } from '@protocol/oxa/workspace'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { STAGE_LEVELS } from '@/stage/chrome'
import { oxaMood } from '../../face/oxaMoods'
import { OxaOrb } from '../../face/OxaOrb'
import { OxaBoardView } from '../../workspace/board/OxaBoardView'
import { OxaDiagramView } from '../../workspace/diagrams/OxaDiagramView'
import { OxaNotesView } from '../../workspace/lists/OxaNotesView'
import { OxaTodoList } from '../../workspace/lists/OxaTodoList'
import { OxaPlanView } from '../../workspace/plan/OxaPlanView'
import { useOxaLive } from '../useOxaLive'

interface OxaPresentedViewProps {
  presented: OxaPresentedPayload
  selfId: string | null
  /**
   * Left undefined for somebody who may not vote.
   */
  vote?: (noteId: string) => unknown
}

/** A view of the workspace, big. Nothing in it can be changed but the votes. */
function OxaPresentedView({ presented: { view, data }, selfId, vote }: OxaPresentedViewProps) {
  // `view` tells which shape `data` has, so each case reads just the field of its own view.
  switch (view) {
    case 'board':
      // The board is the data itself, while the other views take one field out of it.
      return <OxaBoardView big board={data} selfId={selfId} vote={vote} />
    case 'notes':
      return <OxaNotesView big blocks={data.blocks} />
    case 'todos':
      return <OxaTodoList big todos={data.todos} selfId={selfId} />
    case 'diagram':
      return <OxaDiagramView big diagram={data.diagram} />
    case 'plan':
      return <OxaPlanView big plan={data.plan} />
    // A view without a case leaves the area under the header empty.
    default:
      return null
  }
}

/** What a host shows everybody of the assistant's workspace. It covers the stage box that it is put into. */
export default function OxaSharedStage({ interactive = true }: { interactive?: boolean }) {
  const t = useTranslation()
  const { presented, state, selfId, canCommand, isManager, edit } = useOxaLive()
  // Stands after the hooks, which must run on every render.
  if (!presented?.data) return null
  // `view` and `id` together key the box below: another item mounts it anew, scrolled to the top,
  // while new data for the same item keeps the place.
  const { view, id, by } = presented
  // Voting needs `canCommand`, while the stop button needs `isManager`; a stage that isn't
  // interactive has neither.
  const vote = interactive && canCommand ? (noteId: string) => edit('board_vote', { id: noteId }) : undefined
  return (
    <section
      data-oxa-stage={view}
      aria-label="Oxa"
      className="absolute inset-0 flex animate-fade-in flex-col bg-stage-tile bg-radial-[at_top] from-highlight/15 to-70%"
      style={{ zIndex: STAGE_LEVELS.notices }}
    >
      {/* The assistant's pill is at the top of the stage. On a phone the header stands below
          it. */}
      <header className="flex h-14 shrink-0 items-center gap-2.5 px-4 text-sm max-sm:mt-9">
        <OxaOrb size={26} mood={oxaMood(state)} />
        <p className="min-w-0 grow truncate text-muted-foreground">
          <span translate="no" className="font-semibold text-foreground">
            Oxa
          </span>
          {by && by !== 'Oxa' && ` · ${t('Shared by {name}', { name: by })}`}
        </p>
        {interactive && isManager && (
          <Button size="sm" variant="outline" onClick={() => void edit('present', { view: 'none' })}>
            <MonitorOff aria-hidden />
            {t('Stop showing')}
          </Button>
        )}
      </header>
      <div
        key={`${view} ${id}`}
        className="min-h-0 flex-1 overflow-auto p-4 motion-safe:animate-rise sm:px-8"
      >
        <OxaPresentedView presented={presented} selfId={selfId} vote={vote} />
      </div>
    </section>
  )
}
