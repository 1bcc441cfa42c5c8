import type { SceneTransitionStyle } from '@protocol/room/sceneTransitions'
import { elementKey } from '@/elements/records/common/elementRecord'
import { translate } from '@/lib/language/translate'
import { createLive } from '@/lib/live/Live'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import { toast } from '@/lib/toasts/toast'
import { defaultLayoutForSessionType, normalizeSceneId } from '@/realtime/room/records/session/activeScene'
import { normalizeScene, type Scene } from '@/stage/rules/scenes/scene'
import { stageElementsOf } from '../../elements/StageElements'
import { libraryOf } from '../../elements/studioLibrary'
import { readAgainOn } from '../../state/readAgainOn'
import type { Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'
import { overlaysOf } from '../overlays/StudioOverlays'
import { SceneLibrary } from './SceneLibrary'

interface SceneOptions {
  clearWhenMissing?: boolean
  transition?: SceneTransitionStyle
}

/** Shows a session's scenes on its stage. The room knows which one is on stage: `activeSceneId`. */
class StudioScenes {
  /** The scene that is lined up to be taken next. Only this page knows of it. */
  readonly previewId = createLive<string | null>(null)
  readonly library: SceneLibrary
  readonly #studio: Studio
  #latestChange: Promise<{ ok: boolean }> = Promise.resolve({ ok: true })

  constructor(studio: Studio) {
    this.#studio = studio
    this.library = new SceneLibrary({
      // A live stream calls itself a webinar from its launch on, and keeps its scenes.
      isWebinar: studio.role.get().shownType === 'webinar',
      roomId: studio.entry.get().room.documentId,
      hasOverlays: isBuildFeatureEnabled('OVERLAYS'),
    })
    readAgainOn(studio, 'scenes:changed', this.library.reload)
  }

  /**
   * Shows a scene to everybody, with its elements and overlays, and returns it. Without an id the
   * stage is cleared. An unknown id changes nothing, unless `clearWhenMissing` is set. A host who
   * visits a breakout room has its stage at hand, and not the one that scenes are for.
   */
  readonly applyScene = (
    sceneOrId: unknown,
    record?: unknown,
    { clearWhenMissing = false, transition }: SceneOptions = {},
  ): Scene | null => {
    if (!this.#studio.role.get().controlsStage) return null
    if (this.#room.stageScope !== '') {
      toast.error(translate('Scenes are for the main room'), {
        description: translate('Leave the breakout room to change the scene.'),
      })
      return null
    }
    const id = normalizeSceneId(sceneOrId)
    const scene = normalizeScene(record, this.library.source.isWebinar) ?? this.library.find(id)
    if (scene) this.#take(scene, transition)
    else if (!id || clearWhenMissing) this.#clear()
    return scene ?? null
  }

  /** Whether the room has accepted the last scene. */
  readonly confirmed = (): Promise<{ ok: boolean }> => this.#latestChange

  /** Shows the saved edit of a scene that is on screen. What runs on the stage runs on. */
  showEdit(scene: Scene): void {
    if (scene.id === this.#room.activeSceneId) this.#send(scene)
  }

  get #room() {
    return this.#studio.room.get()
  }

  #send({ id, layoutId, scene_canvas, background_url }: Scene, transition?: SceneTransitionStyle): void {
    this.#latestChange = this.#room.emitSceneChange(id, layoutId, scene_canvas, background_url, transition)
  }

  #take(scene: Scene, transition?: SceneTransitionStyle): void {
    if (this.previewId.get() === scene.id) this.previewId.set(null)
    this.#send(scene, transition)
    this.#showOverlaysOf(scene.id)
    void this.library.markActive(scene.id)
    if (scene.sessionKind === 'studio') void this.#showElementsOf(scene)
  }

  #clear(): void {
    const ownIds = this.library.find(this.#room.activeSceneId)?.active_element_ids ?? []
    const stage = stageElementsOf(this.#studio)
    for (const { element } of stage.get())
      if (ownIds.some((id) => id === element.id || id === element.sharedSourceElementId))
        void stage.deactivateElement(element)
    void this.#room.emitSceneChange(null, defaultLayoutForSessionType(this.#room.sessionType), [], '')
    this.#showOverlaysOf(null)
    void this.library.markActive(null)
  }

  async #showElementsOf({ id, active_element_ids: ownIds }: Scene): Promise<void> {
    const { store } = libraryOf(this.#studio)
    const isKnown = () => ownIds.length === 0 || store.get().status === 'ready'
    if (!isKnown()) await store.reload()
    // Without the library, the stage stays as it is: the scene's elements may be on it.
    if (this.#room.activeSceneId !== id || !isKnown()) return
    const own = store.get().elements.filter((element) => ownIds.includes(elementKey(element)))
    // The stage shows one element of each kind. Another one that comes and goes would count as ended.
    stageElementsOf(this.#studio).showOnly([
      ...new Map(own.map((element) => [element.type, element])).values(),
    ])
  }

  /** An overlay that is bound to scenes shows with those alone; the others stay as they are. */
  #showOverlaysOf(sceneId: string | null): void {
    const { bindings } = this.library.get()
    overlaysOf(this.#studio).change((overlays) =>
      overlays.map((overlay) => {
        const own = bindings.filter(({ overlayId }) => overlayId === overlay.id)
        const isVisible = own.some((binding) => binding.sceneId === sceneId && binding.isVisible)
        return own.length > 0 ? { ...overlay, isVisible } : overlay
      }),
    )
  }
}

/** The scenes of this page's session. */
export const scenesOf = studioPart((studio) => new StudioScenes(studio))
