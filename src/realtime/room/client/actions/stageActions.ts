/*
 * Changes what is on the shared stage: elements, scenes, layouts and the teleprompter. Lasting
 * changes go through pressRoomControl with a key, so a later press replaces an earlier one of the
 * same control, and many are shown before the room answers. Frequent playback changes are plain
 * emits, held back while their element is still being added. The maps and promises that keep this
 * order live in the closure of createStageActions, so one set of actions should serve a room.
 */
import { recordOf } from '@protocol/fields'
import { isManagerRole } from '@protocol/roles'
import type { StageElement } from '@protocol/room/records'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { emitRoomRequest } from '../../delivery/emitRoomRequest'
import type { PressOutcome } from '../../delivery/sendPressWithDelivery'
import { carryVideoRuntime } from '../../records/elements/liveElements'
import {
  elementMatchesIdOrType,
  PRESENTER_KEY_ELEMENT_TYPES,
  putStageElement,
  stageElementId,
} from '../../records/elements/stageElements'
import { isStageLayoutId } from '../../records/stage/sharedStageLayout'
import { getServerNow } from '../../socket/serverClock'
import type { RoomCore } from '../RoomCore'
import { changeElements, currentScope, stageIn } from '../state/stages'
import { pressRoomControl } from './presses'
import type { StageActions } from './RoomActions'

/**
 * One id for all prompter failures lets a new sync dismiss the old toast, or a new failure replace
 * it.
 */
const PROMPTER_TOAST = { id: 'press-prompter', duration: 20_000 }

/**
 * Passive playback in either the video or the audio runtime makes the whole element passive.
 */
const isPassive = ({ data }: StageElement) =>
  [recordOf(data)._videoRuntime, recordOf(data)._audioRuntime].some(
    (runtime) => recordOf(runtime).passive === true,
  )

/** Adding and removing an element share a key, so that the later wish holds. */
const elementKey = (type: string | undefined, id: string, passive = false) =>
  `${type ?? 'element'}:${id}${passive ? ':passive' : ''}`

/** The element as it is sent: with its playback, its notes' version and its presenter's key. */
function prepare(room: RoomCore, element: StageElement): StageElement {
  const { stages, presenterKey } = room.store.get()
  const id = stageElementId(element)
  // The copy already on this stage, if there is one, supplies the values that the caller's element
  // may lack.
  const shown = stageIn(stages, currentScope(room)).elements.find((other) => stageElementId(other) === id)
  const isPresented = !!presenterKey && PRESENTER_KEY_ELEMENT_TYPES.includes(element.type)
  // The version is copied only when the shown copy has one, so the field is never sent as
  // undefined.
  const keepsNotes = element.type === 'presentation' && shown?._notesVersion !== undefined
  return {
    ...carryVideoRuntime(shown, element),
    ...(keepsNotes ? { _notesVersion: shown._notesVersion } : {}),
    ...(isPresented ? { _presenterKey: presenterKey } : {}),
  }
}

function addElement(room: RoomCore, element: StageElement, takeOver: boolean): Promise<PressOutcome> {
  // Checked here before pressRoomControl does, so that the toast speaks of sharing with
  // participants.
  if (!room.inputs.meetingId || !room.isLive()) {
    toast.error(translate('Not connected, so that was not shared with participants.'))
    return Promise.resolve({ ok: false, reason: 'no_socket' })
  }
  // The same id marks the element and its delivery. It also stands in for a missing element id in
  // the key, so two elements without ids do not replace each other.
  const id = crypto.randomUUID()
  const stageScope = currentScope(room)
  // A passive add gets a key of its own, such as 'timer:one:passive', so it does not replace a
  // normal add under 'timer:one'.
  const passive = isPassive(element)
  const added = { ...prepare(room, element), _pressId: id }
  // A takeover or a passive add appears on this page only through the room, so its changes stay
  // empty.
  const isShownAhead = !takeOver && !passive
  return pressRoomControl(
    room,
    'meeting-state:element-add',
    { element: added, stageScope, ...(takeOver ? { takeOver } : {}) },
    {
      id,
      key: elementKey(element.type, stageElementId(element) ?? id, passive),
      changes: isShownAhead
        ? { stages: (held) => changeElements(held, stageScope, (shown) => putStageElement(shown, added)) }
        : {},
    },
  )
}

async function removeElement(
  room: RoomCore,
  elementId: string,
  elementType: string | undefined,
  isOver: boolean,
) {
  const stageScope = currentScope(room)
  const { elements } = stageIn(room.store.get().stages, stageScope)
  const isMeant = (shown: StageElement) => elementMatchesIdOrType(shown, elementId, elementType)
  // The key needs the type to match the one used for adding. Removing 'one' without a type finds
  // the timer on the stage and gives 'timer:one'; if nothing matches, the key is 'element:one'.
  const type = elementType ?? elements.find(isMeant)?.type
  const { ok, unchanged } = await pressRoomControl(
    room,
    'meeting-state:element-remove',
    { elementId, ...(type ? { elementType: type } : {}), stageScope, ...(isOver ? { isOver } : {}) },
    {
      key: elementKey(type, elementId),
      quiet: isOver,
      changes: {
        // The filter runs on the elements held when the change is applied, not on the list read
        // above, so elements added in between survive.
        stages: (held) =>
          changeElements(held, stageScope, (shown) => shown.filter((other) => !isMeant(other))),
      },
    },
  )
  // Undefined stands for a failed press, which is different from an element that was already gone.
  if (!ok) return undefined
  return unchanged ? 'already_off' : 'removed'
}

async function syncPrompter(
  room: RoomCore,
  prompter: Record<string, unknown> | null,
  { quiet, retry }: { quiet: boolean; retry: () => void },
): Promise<PressOutcome> {
  // Without a connection the local prompter is left untouched too, and no toast is shown.
  if (!room.inputs.meetingId || !room.isLive()) return { ok: false }
  if (!quiet) toast.dismiss(PROMPTER_TOAST.id)
  // The room tells only the others, so this page updates itself.
  room.store.set({ sharedPrompter: prompter })
  // The press is always quiet, because the general failure text would not say who missed the
  // prompter. The caller's own quiet is honoured further down.
  const press = { key: 'press:prompter', quiet: true }
  const outcome = await pressRoomControl(room, 'meeting-state:prompter-sync', { prompter }, press)
  // Roles outlast their people: the list of co-hosts also names those who have left, and this
  // person's earlier pages.
  const people = Object.values(room.store.get().snapshot.participants)
  // The participants are read after the answer, so this is about who is in the room now. With no
  // other manager there, nobody missed anything and no toast is needed.
  const isAlone = !people.some((person) => isManagerRole(person.role) && !room.isOwn(person))
  // An accepted press is not enough: it must also have been delivered to count as received by the
  // co-hosts.
  const isDelivered = outcome.ok && outcome.delivered
  // A superseded or duplicate press stays silent, since another press answers for the same wish.
  if (quiet || outcome.superseded || outcome.duplicate || isDelivered || isAlone) return outcome
  const title = prompter
    ? translate("Your co-hosts didn't get the teleprompter.")
    : translate('Your co-hosts still have the teleprompter open.')
  toast.error(title, { ...PROMPTER_TOAST, action: { label: translate('Try again'), onClick: retry } })
  return outcome
}

export function createStageActions(room: RoomCore): StageActions {
  const { socket, store, inputs } = room
  const { meetingId } = inputs
  /** Elements that are shown here already, while the room may not know them yet. */
  const onTheWay = new Map<string, Promise<PressOutcome>>()
  // Starts as a success, so a request made before any sync goes out without waiting for one.
  let prompterSync = Promise.resolve<PressOutcome>({ ok: true })
  const emitPrompterSync: StageActions['emitPrompterSync'] = (prompter, { quiet = false } = {}) => {
    // Trying again goes through emitPrompterSync, so the repeat becomes the sync that later
    // requests wait for. It is not quiet, and a second failure is shown again.
    prompterSync = syncPrompter(room, prompter, { quiet, retry: () => void emitPrompterSync(prompter) })
    return prompterSync
  }
  function add(element: StageElement, takeOver = false) {
    const added = addElement(room, element, takeOver)
    const id = stageElementId(element) ?? ''
    onTheWay.set(id, added)
    // A second add of the same element replaces the entry. The first one then finds another
    // promise there and leaves it, so runtime changes keep waiting for the newer add.
    void added.then(() => onTheWay.get(id) === added && onTheWay.delete(id))
    return added
  }
  function runIn(elementId: string, data: Record<string, unknown>) {
    // The scope is taken now, so a change that has to wait still goes to the stage where it was
    // made.
    const change = { meetingId, elementId, data, stageScope: currentScope(room) }
    const send = () => socket.emit('meeting-state:element-runtime', change)
    // The room ignores what runs in an element that it does not know.
    const added = onTheWay.get(elementId)
    // Waiting changes are sent once the add has settled, whatever its outcome, and in the order in
    // which they were made.
    if (added) void added.then(send)
    else send()
  }

  return {
    emitElementAdd: (element, { takeOver } = {}) => add(element, takeOver),
    emitElementRemove: (elementId, elementType, { isOver = false } = {}) =>
      removeElement(room, elementId, elementType, isOver),
    emitElementUpdate: (elementId, config) =>
      socket.emit('meeting-state:element-update', {
        meetingId,
        elementId,
        config,
        stageScope: currentScope(room),
      }),
    emitElementRuntime: runIn,
    // This and the next two differ only in the field they write, and share the wait for an element
    // on its way.
    emitVideoRuntimeUpdate: (elementId, runtime) => runIn(elementId, { _videoRuntime: runtime }),
    emitAudioRuntimeUpdate: (elementId, runtime) => runIn(elementId, { _audioRuntime: runtime }),
    emitSpinWheelSpin: (elementId, spin) => runIn(elementId, { _spinState: spin }),
    emitSceneChange(activeSceneId, layout, canvasItems, backgroundUrl, sceneTransition = 'cut') {
      const scene = {
        activeSceneId,
        activeLayout: layout ?? store.get().activeLayout,
        activeSceneCanvasItems: canvasItems ?? [],
        activeSceneBackgroundUrl: backgroundUrl ?? '',
        sceneTransition,
      }
      // Compared before the press changes the store. Pressing the scene that is already on keeps
      // its start time; another scene starts at the server's present time.
      const isShown = activeSceneId === store.get().activeSceneId
      return pressRoomControl(room, 'meeting-state:scene-change', scene, {
        key: 'press:scene',
        changes: {
          activeSceneId: () => scene.activeSceneId,
          activeSceneSince: (since) => (isShown ? since : getServerNow()),
          activeLayout: () => scene.activeLayout,
          activeSceneCanvasItems: () => scene.activeSceneCanvasItems,
          activeSceneBackgroundUrl: () => scene.activeSceneBackgroundUrl,
          sceneTransition: () => sceneTransition,
        },
      })
    },
    // A layout change is sent as a scene change that repeats the current scene. Both use
    // 'press:scene', so the later press replaces the earlier, and leaving out the scene's fields
    // would lose them.
    emitLayoutChange(activeLayout) {
      const { activeSceneId, activeSceneCanvasItems, activeSceneBackgroundUrl } = store.get()
      const scene = { activeSceneId, activeLayout, activeSceneCanvasItems, activeSceneBackgroundUrl }
      // Without a scene, the session's type decides the layout, so no change is shown ahead.
      const changes = activeSceneId ? { activeLayout: () => activeLayout } : {}
      return pressRoomControl(room, 'meeting-state:scene-change', scene, { key: 'press:scene', changes })
    },
    emitStageLayout(layout) {
      // Takes a bare layout id or an object with one or both ids. A null is not taken apart, but
      // becomes the layoutId.
      const { layoutId, shareLayoutId } = typeof layout === 'object' && layout ? layout : { layoutId: layout }
      const isForShareOnly = layoutId === undefined && shareLayoutId !== undefined
      // An absent part is left out, so the merge below keeps the held value. { shareLayoutId: 'x'
      // } sends only that, while an unknown layoutId is sent as null.
      const wanted = {
        ...(!isForShareOnly && { layoutId: isStageLayoutId(layoutId) ? layoutId : null }),
        ...(shareLayoutId !== undefined && { shareLayoutId }),
      }
      const changes = {
        stageLayout: (held: ReturnType<typeof store.get>['stageLayout']) => ({ ...held, ...wanted }),
      }
      // A change for shares alone has its own key, so it does not replace a stage layout that is
      // still on its way.
      const press = { key: isForShareOnly ? 'press:share-layout' : 'press:stage-layout', changes }
      return pressRoomControl(room, 'meeting-state:stage-layout-set', wanted, press)
    },
    emitPrompterSync,
    // The room's answer must not replace a prompter that it has not got yet, or could not get.
    emitPrompterRequest: () =>
      void prompterSync.then(({ ok }) => ok && socket.emit('meeting-state:prompter-request', { meetingId })),
    emitWhiteboardSessionUpdate: (session, stageScope = currentScope(room)) =>
      socket.emit('meeting-state:whiteboard-session', { meetingId, session, stageScope }),
    emitBrandKitUpdate: (brandKit, changedFields) =>
      socket.emit('meeting-state:brand-kit-update', { meetingId, brandKit, changedFields }),
    async renewWebOverlayToken(elementId, url) {
      const question = { meetingId, elementId, url }
      const answer = await emitRoomRequest(socket, 'meeting-state:web-overlay-token', question)
      // An answer without a token, such as a failed request, gives null.
      return 'token' in answer ? (answer.token ?? null) : null
    },
    noteRoomCustomButton: (roomCustomButton) => store.set({ roomCustomButton }),
  }
}
