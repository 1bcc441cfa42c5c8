/*
 * Registers the HTTP routes by which an account reads a room's library, lists folders shared
 * between accounts, copies a shared element into a folder of its own and reads poll results, and
 * fills the store at seeding. The handlers written here for shared bundles, copies and poll
 * results begin with needLibraryUser, which throws unless the caller's role may change the
 * library. A copy ends by announcing record.created. The listener set up in the same routes call
 * turns such events into messages to the managers of the account's running rooms.
 */
import { recordOf, textOf } from '@protocol/fields'
import { withoutPayees } from '../../commerce/account/payees'
import { withoutCatalog } from '../../commerce/products/products'
import { withOwnFile } from '../../contracts/element/storedContracts'
import { bodyOf, type IdRequest } from '../../ground/http/fields'
import { forbidden, notFound } from '../../ground/refusal'
import { liveOf } from '../../live/live'
import type { Family, Platform } from '../../platform'
import { withOwnFiles } from '../../services/files/withOwnFiles'
import { reachOf } from '../entities/entityReach'
import { LIBRARY } from '../entities/entityRules'
import { needWebhookToStore } from '../leads/needKnownWebhook'
import { assetRoutes } from './assetRoutes'
import { deckShareRoutes } from './deckShares'
import { ELEMENT_FOLDERS, ELEMENTS, openSharedLibrary, SHARED_LIBRARIES, sharedWith } from './libraryRecords'
import { needLibraryUser } from './needLibraryUser'
import { seedPacks } from './packs/seedPacks'
import { summarizePoll } from './pollResults'
import { roomLibrary } from './roomLibrary'
import { seedElements } from './seedElements'

/**
 * Maps the kind of a changed record to the message that rooms get. A kind that isn't listed
 * reaches no room, so a new kind of library record needs its entry here.
 */
const NOTICES = new Map<unknown, 'library:changed' | 'scenes:changed'>([
  ['element', 'library:changed'],
  ['element-folder', 'library:changed'],
  ['scene-template', 'scenes:changed'],
  ['webinar-scene', 'scenes:changed'],
  ['scene-overlay-binding', 'scenes:changed'],
])

/**
 * Tells the hosts of running rooms that their library or its scenes have changed. Otherwise they
 * would put on stage what a colleague has corrected since.
 */
function tellOfLibraryChanges(platform: Platform) {
  platform.events.on(['record.created', 'record.updated', 'record.deleted'], ({ ownerId, data }) => {
    const notice = NOTICES.get(data.kind)
    if (!notice) return
    for (const room of liveOf(platform).rooms.all())
      if (room.ownerId === ownerId && room.state)
        room.tellInSteps(notice, () => room.tell(notice, {}, { to: 'managers' }))
  })
}

/**
 * The parts of the element library that aren't plain records: a room's library, shared elements,
 * files and poll results.
 */
export const elementsFamily: Family = {
  seed(platform, seed) {
    seedPacks(platform, seed)
    return seedElements(platform, seed)
  },
  routes(api, platform) {
    const { records, events } = platform
    assetRoutes(api, platform)
    deckShareRoutes(api, platform)
    // Subscribes once for each call of routes. A second call on the same platform would add a
    // second listener.
    tellOfLibraryChanges(platform)

    api.get('/element/all-elements', async (request) => ({
      folders: await roomLibrary(platform, request, textOf(recordOf(request.query).meetingId)),
    }))

    api.get('/element/shared-bundles', (request) => {
      const { accountId: ownerId } = needLibraryUser(platform, request)
      // A library whose folder is gone opens as an empty list, so flatMap drops it here without a
      // gap or an error.
      const own = records
        .of(SHARED_LIBRARIES)
        .list({ ownerId })
        .flatMap((library) => openSharedLibrary(platform, library))
      return [...own.map((bundle) => ({ ...bundle, isOwner: true })), ...sharedWith(platform, ownerId)]
    })

    api.post('/element/:id/copy', async (request: IdRequest, reply) => {
      const caller = needLibraryUser(platform, request)
      const ownerId = caller.accountId
      // Looks only through what others share with this account, so the id of an element that is
      // merely in the caller's own library ends in notFound. The data found here has already
      // passed dataForOthers, which takes the signers out of a contract.
      const source = sharedWith(platform, ownerId)
        .flatMap(({ elements }) => elements)
        .find(({ id }) => id === request.params.id)
      const folder = records
        .of(ELEMENT_FOLDERS)
        .find({ id: bodyOf(request).text('folderId'), ...reachOf(platform, LIBRARY, caller, 'change') })
      if (!source || !folder) throw notFound()
      const { type, name } = source
      let data = recordOf(withoutPayees(source.data))
      if (type === 'checkout') data = withoutCatalog(platform, data)
      // The files are copied before the transaction opens, because its callback is synchronous and
      // can't wait for them.
      data =
        type === 'contract'
          ? await withOwnFile(platform, ownerId, data)
          : await withOwnFiles(platform.files, ownerId, data)
      // Checks the data as it will be stored, after the steps above have replaced it. Stored is
      // null because the copy has no earlier record.
      needWebhookToStore({ platform, caller, stored: null }, { type, data })
      const copy = records.transaction(() => {
        // A colleague may have deleted it while a large film was copied.
        if (!records.of(ELEMENT_FOLDERS).get(folder.id)) throw notFound()
        const made = records.of(ELEMENTS).create({
          ownerId,
          createdBy: caller.user.id,
          roomId: folder.roomId,
          folderId: folder.id,
          type,
          name,
          data,
        })
        // The kind must be one of the keys of NOTICES, or open rooms would not hear of the copy.
        events.announce('record.created', ownerId, { kind: 'element', id: made.id })
        return made
      })
      void reply.code(201)
      return copy
    })

    api.get('/polls/:id/results-summary', (request: IdRequest) => {
      const caller = needLibraryUser(platform, request)
      const reach = reachOf(platform, LIBRARY, caller, 'view')
      // An unknown id, a poll out of the caller's reach and an element of another type all end in
      // the same refusal, so the answer doesn't tell which it was.
      const poll = records.of(ELEMENTS).find({ ...reach, id: request.params.id, type: 'poll' })
      if (!poll) throw forbidden()
      return { success: true, data: summarizePoll(platform, caller, poll) }
    })
  },
}
