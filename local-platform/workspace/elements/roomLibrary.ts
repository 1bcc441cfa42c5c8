import type { FastifyRequest } from 'fastify'
import { isForTeam, publicFields } from '@protocol/elementViews'
import { idText } from '@protocol/fields'
import { type Caller, isRoomScoped } from '../../accounts/users/callers'
import { listInPieces, showInPieces } from '../../ground/inPieces'
import { forbidden, notFound } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import { identifyAsker } from '../../live/doors/identifyAsker'
import { grantIn } from '../../live/doors/tokenRoutes'
import { liveOf } from '../../live/live'
import { standingOf } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import { mayByRole, reachOf } from '../entities/entityReach'
import { entityKind, LIBRARY } from '../entities/entityRules'
import { anyColleagueOf, type Colleague } from '../rooms/pastMeetings'
import type { Room } from '../rooms/roomRecord'
import {
  dataForOthers,
  ELEMENT_FOLDERS,
  ELEMENTS,
  sharedWith,
  type ElementRecord,
  withoutDrawings,
} from './libraryRecords'
import { withoutPatients } from './withoutPatients'

/**
 * The owner's folders with the elements of this room. `withAccountWide` adds elements without a
 * room, even from a folder that belongs to another room.
 */
async function foldersOf(
  platform: Platform,
  reader: Colleague,
  { id, ownerId }: Stored<Room>,
  { withAccountWide }: { withAccountWide: boolean },
) {
  const { records } = platform
  const isHere = ({ roomId }: { roomId?: string | null }) => (roomId ? roomId === id : withAccountWide)
  const folders = await listInPieces(records.of(ELEMENT_FOLDERS), { ownerId })
  const shown = new Map(
    folders.filter(isHere).map((folder) => [folder.id, { ...folder, elements: [] as ElementRecord[] }]),
  )
  const hidden = new Set(folders.filter(({ roomId }) => roomId && roomId !== id).map((folder) => folder.id))
  const unfiled: ElementRecord[] = []
  const show = (stored: Stored<ElementRecord>) => withoutDrawings(withoutPatients(platform, reader, stored))
  for (const element of await showInPieces(records.of(ELEMENTS), { ownerId }, show)) {
    const folderId = idText(element.folderId)
    const folder = shown.get(folderId)
    if (folder) folder.elements.push(element)
    else if (isHere(element) && (withAccountWide || !hidden.has(folderId))) unfiled.push(element)
  }
  return [...shown.values(), { system: true, elements: unfiled }]
}

const readOnly = (folders: readonly { elements: readonly object[] }[]) =>
  folders.map((folder) => ({
    ...folder,
    readOnly: true,
    elements: folder.elements.map((element) => ({ ...element, readOnly: true })),
  }))

/**
 * An element for a co-host from outside the team, without codes and downloads that people have to
 * pay for or win.
 */
function forHelpers(element: ElementRecord, isOfRoom: boolean): ElementRecord {
  const { type = '', data = {} } = element
  const isShort = type === 'checkout' || (isForTeam({ type }) && !isOfRoom)
  const shown = isShort ? publicFields({ type, data }, element) : element
  return { ...shown, data: dataForOthers(shown) }
}

/**
 * Colleagues who work in some rooms can show elements for all rooms, but only change those of their
 * own rooms.
 */
async function withOthersReadOnly(
  platform: Platform,
  caller: Caller,
  folders: Awaited<ReturnType<typeof foldersOf>>,
) {
  if (!isRoomScoped(caller)) return folders
  const reach = reachOf(platform, LIBRARY, caller, 'change')
  const changeable = new Set(platform.records.of(entityKind('element')).listPieces(reach).flat())
  const marked = (element: ElementRecord & { id?: string }) =>
    changeable.has(element.id ?? '') ? element : { ...element, readOnly: true }
  return folders.map((folder) => ({ ...folder, elements: folder.elements.map(marked) }))
}

/**
 * The elements that can be put on a room's stage. The owner's team gets the account's library.
 * Co-hosts from outside get the elements of this room, without the right to change them.
 */
export async function roomLibrary(platform: Platform, request: FastifyRequest, meetingId: string) {
  const live = liveOf(platform)
  const found = live.rooms.find(meetingId)
  if (!found) throw notFound('This room does not exist.')
  const { record: room } = found
  const caller = platform.callers.find(request)
  if (caller && caller.accountId === room.ownerId && standingOf(caller, room)) {
    const own = await foldersOf(platform, caller, room, { withAccountWide: true })
    return [
      ...(mayByRole(LIBRARY, caller, 'change')
        ? await withOthersReadOnly(platform, caller, own)
        : readOnly(own)),
      ...sharedWith(platform, caller.accountId),
    ]
  }
  const { runsRoom, standing } = identifyAsker(live, found, caller, grantIn(request))
  if (!runsRoom && !standing) throw forbidden()
  const shown = await foldersOf(platform, anyColleagueOf(room.ownerId), room, { withAccountWide: false })
  const show = (element: ElementRecord) => forHelpers(element, standing !== null)
  return readOnly(shown.map((folder) => ({ ...folder, elements: folder.elements.map(show) })))
}
