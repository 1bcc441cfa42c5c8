/*
 * Shows a dialog from which a single scene or a whole pack is added to the room. A starter goes to
 * `createScene`, a pack to the scene library with its scenes already translated, and the dialog is
 * marked as busy while a pack is being added.
 */
import { useAction } from '@/components/actions/useAction'
import { useTranslation } from '@/lib/language/translate'
import type { DialogProps } from '../../../places/Place'
import { useStudio } from '../../../state/useStudio'
import { createScene } from '../manager/createScene'
import { scenesOf } from '../StudioScenes'
import type { ScenePack } from '../templates/scenePacks'
import { AddSceneDialog } from './AddSceneDialog'

/** Adds a ready-made scene to the room, or the scenes of a whole show. */
export default function StudioAddScene({ isOpen, onClose }: DialogProps) {
  const t = useTranslation()
  const studio = useStudio()
  const addPack = useAction(({ name, scenes }: ScenePack) =>
    scenesOf(studio).library.addPack(
      name,
      scenes.map((scene) => ({ ...scene, name: t(scene.name), description: t(scene.description) })),
    ),
  )
  // Stays below the hooks, which React needs in the same order on each render.
  if (!isOpen) return null
  return (
    <AddSceneDialog
      isCreatingPack={addPack.isBusy}
      onSelectTemplate={(starter) => void createScene(studio, { name: starter.name, templateData: starter })}
      onSelectPack={(pack) => void addPack.run(pack)}
      onClose={onClose}
    />
  )
}
