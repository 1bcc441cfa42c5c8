/*
 * Keeps the links between scenes and overlays, each valid in one room, and serves them under
 * /scene-overlay-bindings. Every route first passes needOwnRoom, which checks the user and the
 * room before a binding is read or written. Creating and changing a binding both end in
 * setVisible, so they announce the change and answer in the same way. A listener on record.deleted
 * clears the bindings of rooms and scenes that are gone.
 */
import type { FastifyRequest } from 'fastify'
import { recordOf, textOf } from '@protocol/fields'
import { bodyOf, queryOf } from '../../ground/http/fields'
import { badRequest, notFound } from '../../ground/refusal'
import { oneOf } from '../../ground/storage/conditions'
import { isId } from '../../ground/storage/ids'
import { MADE_BY_HAND, recordKind, type Stored } from '../../ground/storage/records'
import type { Family } from '../../platform'
import { needLibraryUser } from '../elements/needLibraryUser'
import { entityKind } from '../entities/entityRules'
import { needRoom } from '../rooms/roomAccess'
import { seedScenes } from './seedScenes'

/** An overlay that is shown together with a scene, in one room. */
interface Binding {
  roomId: string
  sceneId: string
  overlayId: string
  isVisible: boolean
}

type BindingRequest = FastifyRequest<{ Params: { sceneId: string; overlayId: string } }>

const BINDINGS = recordKind<Binding>('scene-overlay-binding', ['roomId', 'sceneId'], MADE_BY_HAND)
const SCENE_KINDS = ['scene-template', 'webinar-scene']
/**
 * One to 100 letters, digits, underscores or hyphens. Only the form is checked; whether such an
 * overlay exists is not.
 */
const OVERLAY_ID = /^[\w-]{1,100}$/
const OF_SCENE = '/scene-overlay-bindings/scenes/:sceneId'

/**
 * The answer uses snake case and leaves out the room, which the caller has already named in the
 * request.
 */
const show = ({ id, sceneId, overlayId, isVisible }: Stored<Binding>) => ({
  id,
  scene_id: sceneId,
  overlay_id: overlayId,
  is_visible: isVisible,
})

/**
 * Only a literal false hides the overlay. A missing field, null or the string "false" all count as
 * visible, so a POST without the field shows it.
 */
const wantsVisible = (request: FastifyRequest) => recordOf(request.body).is_visible !== false

/** Which overlays a scene shows. The scenes themselves are plain entities. */
export const scenesFamily: Family = {
  seed: seedScenes,

  routes(api, platform) {
    const { records, events } = platform
    const bindings = records.of(BINDINGS)

    // The room id comes from the query unless it is passed in; the POST route passes the one from
    // its body.
    const needOwnRoom = (request: FastifyRequest, roomId = queryOf(request).text('roomId')) =>
      needRoom(platform, needLibraryUser(platform, request), roomId)

    // A missing binding is left to the caller to judge: the visibility route refuses it, while the
    // delete route treats it as done.
    function findBinding(request: BindingRequest) {
      const { sceneId, overlayId } = request.params
      return bindings.find({ roomId: needOwnRoom(request).id, sceneId, overlayId })
    }

    const announce = ({ id, ownerId }: Stored<Binding>) =>
      events.announce('record.updated', ownerId ?? '', { kind: BINDINGS.name, id })

    // The POST route also ends here, so a new binding is announced once, as an update, and a
    // repeated POST is announced again.
    function setVisible(id: string, isVisible: boolean) {
      const binding = bindings.update(id, { isVisible })
      announce(binding)
      return show(binding)
    }

    /** A scene of the account, or one that comes with the platform. */
    const hasScene = (id: string, ownerId: string | null) =>
      isId(id) &&
      SCENE_KINDS.some((kind) => records.of(entityKind(kind)).find({ id, ownerId: oneOf([ownerId, null]) }))

    api.get('/scene-overlay-bindings', (request) =>
      bindings.list({ roomId: needOwnRoom(request).id }).map(show),
    )

    api.get(OF_SCENE, (request: BindingRequest) =>
      bindings.list({ roomId: needOwnRoom(request).id, sceneId: request.params.sceneId }).map(show),
    )

    api.post(OF_SCENE, (request: BindingRequest) => {
      // The owner is the room's, not the caller's. The scene has to belong to that same owner or
      // to the platform, and the binding is stored under that owner too.
      const { id: roomId, ownerId } = needOwnRoom(request, bodyOf(request).text('roomId'))
      const link = { roomId, sceneId: request.params.sceneId, overlayId: bodyOf(request).text('overlayId') }
      if (!OVERLAY_ID.test(link.overlayId)) throw badRequest('This is not the id of an overlay.')
      if (!hasScene(link.sceneId, ownerId)) throw notFound('This scene does not exist.')
      const isVisible = wantsVisible(request)
      // The link is both the search and the content of a new record, which keeps one binding for
      // each room, scene and overlay. A repeated POST keeps the id and only sets the visibility.
      const { id } = bindings.find(link) ?? bindings.create({ ...link, isVisible, ownerId })
      return setVisible(id, isVisible)
    })

    api.patch(`${OF_SCENE}/:overlayId/visibility`, (request: BindingRequest) => {
      const binding = findBinding(request)
      if (!binding) throw notFound('This overlay is not bound to that scene.')
      return setVisible(binding.id, wantsVisible(request))
    })

    api.delete(`${OF_SCENE}/:overlayId`, (request: BindingRequest) => {
      const binding = findBinding(request)
      // Deleting twice succeeds both times, but only the call that removes something is announced.
      if (binding) {
        bindings.remove(binding.id)
        announce(binding)
      }
      return { success: true }
    })

    // Bindings refer to rooms and scenes by plain ids, so this listener is what keeps them from
    // outliving either. A deleted scene loses its bindings in every room at once.
    events.on('record.deleted', ({ data }) => {
      const [kind, id] = [textOf(data.kind), textOf(data.id)]
      if (kind === 'room') bindings.removeWhere({ roomId: id })
      else if (SCENE_KINDS.includes(kind)) bindings.removeWhere({ sceneId: id })
    })
  },
}
