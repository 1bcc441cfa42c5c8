/*
 * Opens the editor of one scene, for its canvas or its schedule, on the live list of the library.
 * It remembers the scene it last found there, so the editor still has something to show and to
 * save when the scene leaves the list. Both editors share one onSave, which closes the dialog only
 * after the library has stored the change.
 */
import { type ComponentProps, useState } from 'react'
import { useLive } from '@/lib/live/useLive'
import type { SceneFields } from '@/stage/rules/scenes/scene'
import type { DialogProps } from '../../../places/Place'
import { useStudio } from '../../../state/useStudio'
import { SceneCanvasEditor } from '../canvas/SceneCanvasEditor'
import { scenesOf } from '../StudioScenes'
import { SceneTransitionDialog } from '../transitions/SceneTransitionDialog'
import { useRoomElements } from './sceneLinks'

interface SceneDialogProps extends DialogProps {
  part: 'canvas' | 'schedule'
  sceneId: string
}

/**
 * A component of its own, so that the hook, which loads the element library, runs for the schedule
 * and not for the canvas.
 */
const ScheduleDialog = (props: Omit<ComponentProps<typeof SceneTransitionDialog>, 'elements'>) => (
  <SceneTransitionDialog {...props} elements={useRoomElements()} />
)

/** Edits one scene: the boxes on its canvas, or when it moves on. */
export default function SceneDialog({ part, sceneId, isOpen, onClose }: SceneDialogProps) {
  const studioScenes = scenesOf(useStudio())
  const { scenes } = useLive(studioScenes.library)
  const listed = scenes.find(({ id }) => id === sceneId)
  // If a colleague deletes the scene meanwhile, the dialog stays open, and its next save makes a new one.
  const [known, setKnown] = useState(listed)
  // Setting state while rendering makes React render again at once with the newer scene. The
  // comparison ends that after one round, and a scene that is no longer listed leaves the
  // remembered one in place.
  if (listed && listed !== known) setKnown(listed)
  // After a change of sceneId, the remembered scene may still be the former one, hence the check
  // of its id.
  const scene = known?.id === sceneId ? known : listed
  if (!scene || !isOpen) return null
  const store = (changes: Partial<SceneFields>) =>
    listed
      ? studioScenes.library.update(sceneId, changes)
      : studioScenes.library.create({ name: scene.name, templateData: { ...scene, ...changes } })
  const onSave = async (changes: Partial<SceneFields>) => {
    // A falsy answer from update or create leaves the dialog open with the host's work in it.
    if (!(await store(changes))) return
    // The scene here is the copy from before the save, so the changes are laid over it.
    if (changes.scene_canvas) studioScenes.showEdit({ ...scene, ...changes })
    onClose()
  }
  return part === 'canvas' ? (
    <SceneCanvasEditor {...{ scene, onSave, onClose }} />
  ) : (
    <ScheduleDialog {...{ scene, scenes, onSave, onClose }} />
  )
}
