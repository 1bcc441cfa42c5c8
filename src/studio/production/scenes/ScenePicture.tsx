import { cn } from '@/lib/look/classNames'
import { SceneBackground } from '@/stage/main/plane/SceneBackground'
import type { Scene } from '@/stage/rules/scenes/scene'
import { SceneCanvasThumbnail } from './canvas/SceneCanvasThumbnail'

/** A scene at a glance: its picture, or without one its canvas. */
export function ScenePicture({
  scene,
  compact,
  className,
}: {
  scene: Scene
  compact?: boolean
  className?: string
}) {
  if (!scene.thumbnail_url)
    return <SceneCanvasThumbnail items={scene.scene_canvas} compact={compact} className={className} />
  return (
    <span className={cn('scene-canvas overflow-hidden rounded-lg', className)}>
      <SceneBackground url={scene.thumbnail_url} isStill />
    </span>
  )
}
