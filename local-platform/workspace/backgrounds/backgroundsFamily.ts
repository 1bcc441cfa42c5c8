/*
 * Keeps the virtual backgrounds of rooms, each as a record that points to a stored file. Pictures
 * come from an upload or are drawn from a prompt. Listing needs only a known caller and an
 * existing room, while adding and removing go through the check that the caller runs the room.
 * Single deletions and the deletion of a whole room share one helper, which takes away the records
 * and then those files that nothing else shows.
 */
import { textOf } from '@protocol/fields'
import type { Caller } from '../../accounts/users/callers'
import { bodyOf, type IdRequest } from '../../ground/http/fields'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { badRequest, notFound } from '../../ground/refusal'
import { MADE_BY_HAND, type Stored, recordKind } from '../../ground/storage/records'
import { standingIn } from '../../live/doors/identifyAsker'
import { liveOf } from '../../live/live'
import type { Family, Platform } from '../../platform'
import { contentTypeOf } from '../../services/files/fileTypes'
import { receiveUpload } from '../../services/files/receiveUpload'
import { removeUnlessShown } from '../../services/files/removeUnlessShown'
import { drawPicture } from '../../services/integrations/drawPicture'
import type { Room } from '../rooms/roomRecord'

/** A picture that people in a room can put behind themselves. */
interface VirtualBackground {
  /**
   * The id of the room's record. Requests may name a room otherwise, so it is looked up before
   * this is set or compared.
   */
  roomId: string
  name: string
  url: string
  isCustom: true
  isAI: boolean
}

const BACKGROUNDS = recordKind<VirtualBackground>('virtual-background', ['roomId'], MADE_BY_HAND)

/**
 * Applies to uploads only. Drawn pictures are SVG files and don't pass through this check.
 */
const PICTURE_TYPES = ['image/jpeg', 'image/png', 'image/webp', 'image/gif']
const LARGEST_PICTURE = 5 * 2 ** 20
const LONGEST_PROMPT = 2000

/** The pictures of each room: everybody in it may use them, those who run it add and remove them. */
export const backgroundsFamily: Family = {
  routes(api, platform) {
    const { callers, files, records, events } = platform
    const backgrounds = records.of(BACKGROUNDS)
    // The records go first, so these pictures are no longer listed when the files are checked for
    // other uses. An address without a stored file is skipped.
    const remove = (some: readonly Stored<VirtualBackground>[]) => {
      for (const { id } of some) backgrounds.remove(id)
      const pictures = some.flatMap(({ url }) => files.findByUrl(url) ?? [])
      // Another room may offer them.
      removeUnlessShown(platform, some[0]?.ownerId ?? '', pictures)
    }

    api.get('/virtual-backgrounds/room/:id', OPEN_TO_VISITORS, (request: IdRequest) => {
      callers.need(request)
      // Newest first. The fields are named one by one, so the owner's id stays out of the reply.
      return backgrounds
        .list({ roomId: needRoom(platform, request.params.id).record.id }, { descending: true })
        .map(({ id, roomId, name, url, isCustom, isAI, createdAt }) => ({
          id,
          roomId,
          name,
          url,
          isCustom,
          isAI,
          createdAt,
        }))
    })

    api.post('/virtual-backgrounds/upload', async (request) => {
      const { accountId: ownerId } = callers.need(request)
      // The file is already stored when this returns, before its room, type and size are checked,
      // because the room's name arrives in the same form.
      const { files: stored, fields } = await receiveUpload(request, files, { field: 'background', ownerId })
      const [picture] = stored
      // Whatever fails from here on, a refusal or the creation of the record, the stored files are
      // removed again, so none is left without a record.
      try {
        // They may have left the team during the upload.
        const room = needOwnRoom(platform, callers.need(request), fields.roomId ?? '')
        // The type follows from the file's name, not from its content. A size of exactly 5 MB
        // passes, and a form without a picture gets the same refusal.
        if (
          !picture ||
          !PICTURE_TYPES.includes(contentTypeOf(picture.name)) ||
          picture.size > LARGEST_PICTURE
        ) {
          throw badRequest('Choose a JPG, PNG, WebP or GIF under 5 MB.')
        }
        const { name } = picture
        const url = files.urlOf(picture)
        const data = backgrounds.create({ ownerId, roomId: room.id, name, url, isCustom: true, isAI: false })
        return { success: true, data }
      } catch (error) {
        for (const file of stored) files.remove(file)
        throw error
      }
    })

    api.post('/openai/generate-background', async (request) => {
      const caller = callers.need(request)
      const body = bodyOf(request)
      const prompt = body.needText('prompt', 'Describe the background first.')
      if (prompt.length > LONGEST_PROMPT)
        throw badRequest('Describe the background in 2000 characters or less.')
      // Comes before the picture is drawn and saved, so a refusal leaves no file behind, and no
      // cleanup is needed as for uploads.
      const room = needOwnRoom(platform, caller, body.text('roomId'))
      const ownerId = caller.accountId
      const url = files.urlOf(await files.save('background.svg', drawPicture(prompt), ownerId))
      // The start of the prompt serves as the name in the list.
      const name = prompt.slice(0, 60)
      return {
        success: true,
        background: backgrounds.create({ ownerId, roomId: room.id, name, url, isCustom: true, isAI: true }),
      }
    })

    api.delete('/virtual-backgrounds/:id', (request: IdRequest) => {
      const caller = callers.need(request)
      const background = backgrounds.need(request.params.id)
      // The room is taken from the record, so a caller can't name one of their own rooms to delete
      // a picture of another.
      needOwnRoom(platform, caller, background.roomId)
      remove([background])
      return { success: true }
    })

    // Runs for each deleted record of whatever kind, so the kind is checked first. The room itself
    // is gone by then, but its pictures are still found by its id.
    events.on('record.deleted', ({ data }) => {
      if (data.kind === 'room') remove(backgrounds.list({ roomId: textOf(data.id) }))
    })
  },
}

/**
 * Accepts the name in a room's address as well as the id of its record: the routes pass on both.
 */
function needRoom(platform: Platform, name: string) {
  const found = liveOf(platform).rooms.find(name)
  if (!found) throw notFound('This room does not exist.')
  return found
}

/**
 * A room that the caller runs. For others, the refusal is the same as for a room that doesn't
 * exist.
 */
function needOwnRoom(platform: Platform, caller: Caller, name: string): Stored<Room> {
  const found = needRoom(platform, name)
  // The standing is asked anew on each call, so a co-host who is banned from the running room
  // loses these rights at once.
  if (!standingIn(liveOf(platform), found, caller)) throw notFound('This room does not exist.')
  return found.record
}
