import { SceneBackground } from '@/stage/main/plane/SceneBackground'
import type { Scene } from '@/stage/rules/scenes/scene'
import { SceneCanvasThumbnail } from './canvas/SceneCanvasThumbnail'

/** A scene at a glance: its picture, or without one its canvas. */
export function ScenePicture({ scene, compact }: { scene: Scene; compact?: boolean }) {
  if (!scene.thumbnail_url) return <SceneCanvasThumbnail items={scene.scene_canvas} compact={compact} />
  return (
    <span className="scene-canvas overflow-hidden rounded-lg">
      <SceneBackground url={scene.thumbnail_url} isStill />
    </span>
  )
}
