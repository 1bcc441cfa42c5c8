import { isDeepStrictEqual } from 'node:util'
import { liveOf } from '../../live/live'
import { showOnStage, takeOffStage } from '../../live/stage/changeStage'
import { asStored } from '../../live/stage/elementHandlers'
import type { Platform } from '../../platform'
import { ELEMENTS } from '../../workspace/elements/libraryRecords'

/**
 * Keeps checkouts on stage as they are stored, because orders are priced and checked by that. A
 * colleague may change one in the console during the session: buyers could not fill in a field that
 * they do not see.
 */
export function followStoredCheckouts(platform: Platform): void {
  platform.events.on(['record.updated', 'record.deleted'], ({ data: { kind, id } }) => {
    if (kind !== 'element') return
    const stored = platform.records.of(ELEMENTS).get(String(id))
    for (const room of liveOf(platform).rooms.all())
      for (const [scope, stage] of Object.entries(room.state?.stages ?? {})) {
        const shown = stage.elements.find((element) => element.id === id && element.type === 'checkout')
        if (!shown) continue
        const current = stored && asStored(shown, stored)
        if (!current)
          takeOffStage(room, { scope, stage }, (element) => element === shown, { elementId: shown.id })
        else if (!isDeepStrictEqual(current, shown)) showOnStage(room, { scope, stage }, current)
      }
  })
}
