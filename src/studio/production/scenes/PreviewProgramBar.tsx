/*
 * Draws the lined-up scene and the scene on stage side by side, and takes the first one live on
 * request. Both are looked up by id in the scene library, so a renamed or reloaded scene shows its
 * current data. The preview id is known to this page alone, while the active id comes from the
 * room and is the same for everybody. The bar exists only while there is a scene to preview.
 */
import { ArrowRight, Eye, Play, Radio, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { Scene } from '@/stage/rules/scenes/scene'
import { useStudio } from '../../state/useStudio'
import { layoutLabelOf } from './sceneChoices'
import { ScenePicture } from './ScenePicture'
import { scenesOf } from './StudioScenes'

/**
 * One side of the bar. Its children are the badge above the name. Without a scene, the picture and
 * the layout line are left out and the name reads "None".
 */
function Slot({ scene, children }: { scene: Scene | undefined; children: ReactNode }) {
  const t = useTranslation()
  return (
    <div className="flex min-w-0 items-center gap-2.5">
      {scene && (
        <div className="w-24 shrink-0 max-xl:hidden">
          <ScenePicture scene={scene} compact />
        </div>
      )}
      <div className="max-w-36 min-w-0">
        {children}
        <p className="mt-0.5 truncate text-sm font-semibold">{scene?.name ?? t('None')}</p>
        {scene && <p className="truncate text-xs text-muted-foreground">{t(layoutLabelOf(scene))}</p>}
      </div>
    </div>
  )
}

/**
 * Shows the scene that was picked as the next one beside the one on screen, with the button that
 * switches to it.
 */
export default function PreviewProgramBar() {
  const t = useTranslation()
  const studio = useStudio()
  const { library, previewId, applyScene } = scenesOf(studio)
  const { scenes } = useLive(library)
  // The order matters: the first id becomes the preview and the second the program below. These
  // hooks must run before the early return, so that each render calls the same ones.
  const ids = [useLive(previewId), useLive(studio.room, ({ activeSceneId }) => activeSceneId)]
  // An id that is null or not in the library finds no scene. With preview 'b' and nothing on
  // stage, the result is scene b and undefined, and the right side shows "None".
  const [preview, program] = ids.map((id) => scenes.find((scene) => scene.id === id))
  // This also hides the bar when the lined-up scene has been deleted from the library, although
  // previewId still holds its id. The button below can therefore rely on preview.id. Taking the
  // scene resets previewId inside applyScene, which closes the bar; when applyScene refuses, the
  // bar stays.
  if (!preview) return null
  return (
    <section
      aria-label={t('Preview and program')}
      className="pointer-events-auto flex max-w-full items-center gap-2 rounded-xl border bg-popover p-2.5 shadow-float motion-safe:animate-rise sm:gap-4"
    >
      <Slot scene={preview}>
        <Badge variant="success">
          <Eye aria-hidden />
          {t('Preview')}
        </Badge>
      </Slot>
      <ArrowRight aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <Slot scene={program}>
        <Badge variant="destructive">
          <Radio aria-hidden />
          {t('Program')}
        </Badge>
      </Slot>
      <div className="flex gap-1">
        <Button variant="destructive" className="max-sm:px-2.5" onClick={() => applyScene(preview.id)}>
          <Play aria-hidden className="fill-current" />
          {t('Take')}
        </Button>
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('Close preview')}
          onClick={() => previewId.set(null)}
        >
          <X aria-hidden />
        </Button>
      </div>
    </section>
  )
}
