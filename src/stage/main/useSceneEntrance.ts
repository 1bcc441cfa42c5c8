import { useLayoutEffect, useRef } from 'react'
import type { SceneTransitionStyle } from '@protocol/room/sceneTransitions'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'

const ENTRANCES: Partial<Record<SceneTransitionStyle, Keyframe[]>> = {
  fade: [{ opacity: 0, offset: 0, easing: 'ease-in-out' }],
  slide: [{ translate: '100% 0', offset: 0, easing: 'cubic-bezier(0.22, 1, 0.36, 1)' }],
}
const ENTRANCE_MS = 600

/**
 * Fades or slides in what is on a stage when another scene comes on. Returns the ref for the
 * stage's clipping box.
 */
export function useSceneEntrance(sceneId: string | null = null, style: SceneTransitionStyle = 'cut') {
  const stageRef = useRef<HTMLDivElement>(null)
  const shownId = useRef(sceneId)
  useLayoutEffect(() => {
    const keyframes = sceneId !== shownId.current && ENTRANCES[style]
    shownId.current = sceneId
    if (!keyframes || prefersReducedMotion()) return
    for (const layer of stageRef.current?.children ?? [])
      layer.animate(keyframes, { id: `scene-${style}`, duration: ENTRANCE_MS })
  }, [sceneId, style])
  return stageRef
}
