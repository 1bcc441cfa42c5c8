import { firstField, idText, type AnyRecord } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { isForbiddenError, statusOf } from '@/lib/api/ApiError'
import type { Skippable } from '@/lib/api/entityClient'
import { sceneOverlayBindingsApi } from '@/lib/api/resources/sceneOverlayBindingsApi'
import { translate } from '@/lib/language/translate'
import { createLoadedRecord, type LoadedRecord } from '@/lib/live/createLoadedRecord'
import type { Live } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { normalizeSceneList } from '@/lib/studio/sceneLayouts'
import { toast } from '@/lib/toasts/toast'
import {
  buildSceneRecord,
  normalizeScene,
  type NewScene,
  type Scene,
  type SceneFields,
} from '@/stage/rules/scenes/scene'
import { reportSceneFailure } from './reportSceneFailure'

/** Ties an overlay to a scene: it comes and goes with it. */
interface SceneOverlayBinding {
  sceneId: string
  overlayId: string
  isVisible: boolean
}

export interface SceneLists {
  scenes: readonly Scene[]
  bindings: readonly SceneOverlayBinding[]
}

/**
 * Says which scenes to load. Each webinar has its own list; all other sessions share one library.
 */
export interface SceneSource {
  isWebinar: boolean
  roomId: string
  hasOverlays: boolean
}

const readBinding = (record: AnyRecord): SceneOverlayBinding => ({
  sceneId: idText(firstField(record, 'scene_id', 'sceneId')),
  overlayId: idText(firstField(record, 'overlay_id', 'overlayId')),
  isVisible: record.is_visible !== false,
})

function needSent(answer: Skippable): void {
  if (answer.skipped) throw new Error('This scene is not stored.')
}

/**
 * A session's stored scenes, in order. Failed changes are reported here. After each change the list
 * is loaded again.
 */
export class SceneLibrary implements Live<LoadedRecord<SceneLists>> {
  readonly #state = createLoadedRecord<SceneLists>({ scenes: [], bindings: [] }, () => this.#fetch())
  /**
   * The order that the host has set on this page. It is preferred to the stored one, which can't be
   * saved for scenes of other accounts.
   */
  #arrangement: readonly string[] = []
  #writes: Promise<unknown> = Promise.resolve()

  readonly get = this.#state.get
  readonly subscribe = this.#state.subscribe
  readonly reload = this.#state.reload
  readonly loaded = this.#state.loaded
  readonly source: SceneSource

  constructor(source: SceneSource) {
    this.source = source
  }

  find(id: string | null): Scene | undefined {
    return this.get().scenes.find((scene) => scene.id === id)
  }

  /** Adds a scene at the end; null when that failed. */
  create(scene: NewScene): Promise<Scene | null> {
    return this.#write(async () => {
      try {
        const created = await this.#store(scene, this.#nextOrder)
        toast.success(translate('Scene saved'))
        return created
      } catch (error) {
        logger.error('Failed to create scene:', error)
        toast.error(translate('Failed to create scene'))
        return null
      }
    })
  }

  /** Adds the scenes of a pack one after the other, up to the first that fails. */
  addPack(name: string, scenes: readonly Pick<SceneFields, 'name' | 'description'>[]): Promise<void> {
    return this.#write(async () => {
      let count = 0
      try {
        for (const scene of scenes) {
          const description = scene.description || translate('{name} scene', { name })
          await this.#store(
            { name: scene.name, templateData: { ...scene, description } },
            this.#nextOrder + count,
          )
          count += 1
        }
        toast.success(translate('{name} pack added ({count} scenes)', { name, count }))
      } catch (error) {
        logger.error('Failed to create scene pack:', error)
        toast.error(translate('Failed to add scene pack'), {
          description: translate('{count} of {total} scenes were added.', { count, total: scenes.length }),
        })
      }
    })
  }

  /** Returns whether the changes were stored. */
  update(id: string, changes: Partial<SceneFields>): Promise<boolean> {
    return this.#attempt('update', async () => needSent(await this.#entity.update(id, changes)))
  }

  async remove(id: string): Promise<void> {
    if (await this.#attempt('delete', async () => needSent(await this.#entity.delete(id))))
      toast.success(translate('Scene deleted'))
  }

  /** Shows these scenes first, in this order, and stores the places that changed. */
  reorder(ids: readonly string[]): Promise<void> {
    this.#arrangement = ids
    const scenes = this.#arranged(this.get().scenes)
    this.#state.patch({ scenes })
    return this.#write(async () => {
      const field = this.source.isWebinar ? 'order_index' : 'order'
      const writes = await Promise.allSettled(
        scenes.flatMap(({ id }, index) =>
          this.find(id)?.order === index ? [] : [this.#entity.update(id, { [field]: index })],
        ),
      )
      // A colleague may have deleted a scene meanwhile.
      const isExpected = (reason: unknown) => isForbiddenError(reason) || statusOf(reason) === 404
      const failure = writes.find((write) => write.status === 'rejected' && !isExpected(write.reason))
      // The stored order holds from then on: a colleague may change it again.
      const isStored = writes.every((write) => write.status === 'fulfilled')
      if (failure || (isStored && this.#arrangement === ids)) this.#arrangement = []
      if (!failure) return
      logger.error('Failed to reorder scenes:', failure)
      toast.error(translate('Failed to reorder scenes'))
    })
  }

  /** Notes in a webinar's list which of its scenes is on screen. */
  async markActive(activeId: string | null): Promise<void> {
    if (!this.source.isWebinar) return
    await this.#write(async () => {
      const stale = this.get().scenes.filter(({ id, is_active }) => is_active !== (id === activeId))
      await Promise.all(stale.map(({ id }) => this.#entity.update(id, { is_active: id === activeId })))
    }).catch((error: unknown) =>
      activeId
        ? logger.error('Failed to update scene active state:', error)
        : reportSceneFailure('clear', error),
    )
  }

  async setBinding(sceneId: string, overlayId: string, isBound: boolean): Promise<void> {
    const { roomId } = this.source
    if (!roomId) return void toast.error(translate('Open a room before binding overlays to a scene'))
    const change = isBound ? sceneOverlayBindingsApi.add : sceneOverlayBindingsApi.remove
    await this.#write(() => change(sceneId, overlayId, { roomId })).catch((error: unknown) => {
      logger.error('Failed to update scene overlay binding:', error)
      toast.error(translate('Failed to update scene overlay binding'))
    })
  }

  get #entity() {
    return this.source.isWebinar ? apiClient.entities.WebinarScene : apiClient.entities.SceneTemplate
  }

  /** Deletions leave gaps, so the number of scenes may be a place before the last. */
  get #nextOrder(): number {
    const { scenes } = this.get()
    return Math.max(scenes.length, ...scenes.map(({ order }) => order + 1))
  }

  async #fetch(): Promise<SceneLists> {
    const { isWebinar, roomId, hasOverlays } = this.source
    if (isWebinar && !roomId) return { scenes: [], bindings: [] }
    const [records, bindings] = await Promise.all([
      isWebinar ? this.#entity.filter({ webinar_id: roomId }, 'order_index') : this.#entity.list('-order'),
      // Scenes also work without their overlays, so a failure here doesn't matter.
      hasOverlays ? sceneOverlayBindingsApi.listByRoom(roomId).catch(() => null) : null,
    ])
    return {
      scenes: this.#arranged(normalizeSceneList(normalizeScene, records, isWebinar)),
      bindings: bindings?.map(readBinding) ?? this.get().bindings,
    }
  }

  #arranged(scenes: readonly Scene[]): Scene[] {
    const ids = this.#arrangement
    const placeOf = ({ id }: Scene) => (ids.includes(id) ? ids.indexOf(id) : ids.length)
    return scenes.toSorted((one, other) => placeOf(one) - placeOf(other))
  }

  async #store(scene: NewScene, order: number): Promise<Scene | null> {
    const { isWebinar, roomId } = this.source
    if (isWebinar && !roomId) throw new Error('This webinar has no room.')
    const record = buildSceneRecord({ ...scene, isWebinar, order })
    return normalizeScene(
      await this.#entity.create(isWebinar ? { ...record, webinar_id: roomId } : record),
      isWebinar,
    )
  }

  /** Writes run one after the other, each on the lists as the one before left them. */
  #write<Result>(work: () => Promise<Result>): Promise<Result> {
    const written = this.#writes.then(work).finally(this.reload)
    this.#writes = written.catch(() => {})
    return written
  }

  async #attempt(action: 'update' | 'delete', work: () => Promise<void>): Promise<boolean> {
    try {
      await this.#write(work)
      return true
    } catch (error) {
      reportSceneFailure(action, error)
      return false
    }
  }
}
