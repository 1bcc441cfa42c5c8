/*
 * Subscribes to the room's element broadcasts and applies them to the stages in the store. Single
 * changes go through `change`, which also reports them to the stage sync, so that an answer still
 * under way cannot undo them. A full list replaces the elements directly and tells the sync to
 * ignore the elements it is waiting for.
 */
import { idText, numberOrNull, recordOf } from '@protocol/fields'
import type { Scoped } from '@protocol/room/events'
import type { StageElement } from '@protocol/room/records'
import { confirmPress } from '../../delivery/sendPressWithDelivery'
import { soundEffectKey } from '../../records/elements/liveElements'
import { toList } from '../../records/fields'
import type { RoomCore } from '../RoomCore'
import { changeElements, changeStage, currentScope } from '../state/stages'
import { changeElementList, type ElementChange } from './elementChanges'
import type { StageSync } from './StageSync'

const scopeOf = ({ _stageScope }: Scoped) => idText(_stageScope)
const revisionOf = ({ _stageRevision }: Scoped) => numberOrNull(_stageRevision)

/** Elements of all stages, as the room changes them. */
export function followElements(room: RoomCore, sync: StageSync): void {
  const { socket, store } = room

  // Both steps are needed: the store shows the change now, and the sync can replay it if an older
  // list arrives later.
  const change = (notice: Scoped, made: ElementChange) => {
    const scope = scopeOf(notice)
    sync.noteChange(scope, made)
    store.change('stages', (stages) =>
      changeElements(stages, scope, (elements) => changeElementList(elements, made)),
    )
  }

  socket.on('meeting-state:element-added', (notice) => {
    // The underscored fields describe the delivery and are split off, so they do not end up in the
    // stored element.
    const { _stageScope, _stageRevision, _replace, _pressId, ...fields } = notice
    const element = fields as StageElement
    // A sound effect plays once, and only for people on its stage.
    if (soundEffectKey(element) && scopeOf(notice) !== currentScope(room)) return
    change(notice, { kind: 'add', element, isReplacing: _replace === true, revision: revisionOf(notice) })
    // This broadcast also answers the page's own press, which is shown ahead until now.
    if (_pressId) confirmPress(socket, _pressId)
  })

  socket.on('meeting-state:element-removed', (notice) => {
    const { elementId, elementType } = notice
    // Some notices may name the type in `type`, which serves when `elementType` is absent.
    const type = elementType ?? (notice as { type?: string }).type
    change(notice, { kind: 'remove', elementId, elementType: type, revision: revisionOf(notice) })
  })

  socket.on('meeting-state:element-updated', (notice) => {
    const values = recordOf(notice.config)
    change(notice, { kind: 'config', elementId: notice.elementId, values, revision: revisionOf(notice) })
  })

  socket.on('meeting-state:element-runtime-changed', (notice) => {
    const values = recordOf(notice.data)
    change(notice, { kind: 'data', elementId: notice.elementId, values, revision: revisionOf(notice) })
  })

  socket.on('meeting-state:active-elements-sync', ({ activeElements, roomStages, presenterKey }) => {
    sync.noteReplacement()
    store.change('stages', (held) => {
      // The main stage comes from `activeElements`, so an entry under the empty scope is skipped.
      const scopes = roomStages ? Object.entries(roomStages).filter(([scope]) => scope !== '') : null
      // When room stages are sent they are the full set: with `a` and `b` held and `b` and `c`
      // sent, `a` disappears. Without them all held stages stay.
      const kept = scopes ? Object.fromEntries(scopes.map(([scope]) => [scope, held[scope]])) : held
      // Removes scopes that are not held yet, such as `c`, whose value would be undefined, and
      // keeps the main stage in either case.
      const known = Object.fromEntries(
        Object.entries({ ...kept, '': held[''] }).filter(([, stage]) => stage !== undefined),
      ) as typeof held
      // Changes only the elements, so the screen share and other surfaces of a kept stage survive.
      return [['', activeElements] as const, ...(scopes ?? [])].reduce(
        (stages, [scope, elements]) =>
          changeStage(stages, scope, { elements: toList<StageElement>(elements) }),
        known,
      )
    })
    // A sync without a key leaves the held one in place.
    if (presenterKey) store.set({ presenterKey })
  })
}
