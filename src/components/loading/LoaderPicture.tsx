import type { LoaderSceneSource } from '@/lib/loader/loaderScenes'
import { trustedOwnPicture } from '@/lib/safety/trustedTypes'

/** The drawing itself, from the same text as in the splash. */
export const LoaderPicture = ({ scene }: { scene: LoaderSceneSource }) => (
  <span className="sl-scene" dangerouslySetInnerHTML={{ __html: trustedOwnPicture(scene.picture) }} />
)
