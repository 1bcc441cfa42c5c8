/*
 * Translates the stage's view into the viewer's switches: only a host may close, and a recorder
 * gets no page controls.
 */
import type { ElementRendererProps } from '../../layer/ElementStage'
import { FileStageViewer } from './FileStageViewer'

/** An image element on a stage. */
export default function FileRenderer({ element, stage, onClose }: ElementRendererProps) {
  return (
    <FileStageViewer
      image={element}
      isHost={stage.view === 'host'}
      isBare={stage.view === 'recorder'}
      onClose={onClose}
    />
  )
}
