/*
 * Serves list, create, read, change and delete for records of many kinds under one address
 * pattern. `openEntity` finds the rules of the kind and the caller, and `needEntity` adds the one
 * record, searched only within the caller's reach. A write then has its fields cleaned by
 * `contentOf`, revised by the rules of its kind and checked for links to foreign records before it
 * is stored. Only after that is the event announced, so listeners never hear of a write that was
 * refused. Most answers pass through `withoutPatients`.
 */
import type { FastifyRequest } from 'fastify'
import { type AnyRecord, recordOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { MB, upTo } from '../../ground/http/bodyLimits'
import { bodyOf } from '../../ground/http/fields'
import { sendList } from '../../ground/http/sendList'
import { badRequest, forbidden, notFound, Refusal } from '../../ground/refusal'
import { isId } from '../../ground/storage/ids'
import type { Stored } from '../../ground/storage/records'
import { mergeSpellings } from '../../ground/storage/spellings'
import type { Family, Platform } from '../../platform'
import { withoutDrawings, withRoomName } from '../elements/libraryRecords'
import { prepareElement } from '../elements/reviseElement'
import { withoutPatients } from '../elements/withoutPatients'
import { mayByRole, needOwnLinks, ownerFor, reachOf } from './entityReach'
import { ENTITY_RULES, type EntityAction, entityKind } from './entityRules'
import { needRemovable, reviseWrite } from './entityWrites'
import { needSpaceFor } from './needSpaceFor'
import { withoutOwnership } from './platformFields'
import { readListQuery } from './readListQuery'

/**
 * The routes for a whole kind have no id in their address, so there `id` is undefined in spite of
 * its type.
 */
interface EntityRoute {
  Params: { name: string; id: string }
}
export type EntityRequest = FastifyRequest<EntityRoute>

/** Stores and gives back the records of all kinds that need nothing more. */
export const entitiesFamily: Family = {
  routes(api, platform) {
    const { events, callers, records } = platform
    // Runs before the handler, because revising an element is synchronous and cannot wait for
    // anything. Other kinds return at once. Role and reach are not decided here but in the
    // handler.
    const preHandler = async (request: EntityRequest) => {
      const { name, id } = request.params
      if (name !== 'element') return
      // On a change the stored type decides whether a contract has to be prepared. A new element
      // has no record yet, so its own content decides.
      const stored = request.method === 'PUT' ? records.of(entityKind(name)).get(id) : null
      const content = contentOf(request, stored ?? undefined)
      await prepareElement({ platform, caller: callers.need(request), ip: request.ip, content, stored })
    }

    api.get('/entities/:name', (request: EntityRequest, reply) => {
      const { name, rule, caller, kind } = openEntity(platform, request)
      if (!mayByRole(rule, caller, 'view')) throw forbidden()
      const { match, listing } = readListQuery(entityKind(name), recordOf(request.query))
      // The reach is spread last, so where a query names the same field the reach wins, and a
      // condition can only narrow what the caller may see.
      const pieces = kind.listPieces({ ...match, ...reachOf(platform, rule, caller, 'view') }, listing)
      const show = (record: Stored<AnyRecord>) =>
        name === 'element-folder'
          ? withRoomName(platform, record)
          : withoutDrawings(withoutPatients(platform, caller, record))
      // The pieces hold ids. Their records are read and prepared piece by piece, which lets a
      // large library be listed while others are served.
      return sendList(reply, { pieces, read: (ids) => kind.getAll(ids).map(show) })
    })

    api.post<EntityRoute>('/entities/:name', { ...upTo(MB), preHandler }, (request, reply) => {
      const { name, rule, kind, ownerId, caller } = openEntity(platform, request)
      if (!mayByRole(rule, caller, 'change')) throw forbidden()
      const write = { platform, caller, ip: request.ip, content: contentOf(request), stored: null }
      const content = reviseWrite(name, write)
      // Checks the revised content, because that is what will be stored.
      needOwnLinks(platform, rule, caller, content)
      // Owner and maker come after the content, so nothing in it can replace them.
      const record = kind.create({ ...content, ownerId, createdBy: caller.user.id })
      events.announce('record.created', ownerId, { kind: name, id: record.id })
      void reply.code(201)
      return record
    })

    api.get('/entities/:name/:id', (request: EntityRequest) => {
      const { caller, record } = needEntity(platform, request, 'view')
      return withoutPatients(platform, caller, record)
    })

    api.put<EntityRoute>('/entities/:name/:id', { ...upTo(MB), preHandler }, (request) => {
      const { name, rule, caller, kind, record, ownerId } = needEntity(platform, request, 'change')
      // The stored record goes along, so that a field sent in another spelling can be matched to
      // the one it already has.
      const write = { platform, caller, ip: request.ip, content: contentOf(request, record), stored: record }
      const content = reviseWrite(name, write)
      needOwnLinks(platform, rule, caller, content, record)
      const changed = kind.update(record.id, content)
      events.announce('record.updated', ownerId, { kind: name, id: record.id })
      // The answer to a change hides as much as reading does. Otherwise an empty change would
      // reveal who signed a contract.
      return withoutPatients(platform, caller, changed)
    })

    api.delete('/entities/:name/:id', (request: EntityRequest) => {
      const { name, kind, record, ownerId } = needEntity(platform, request, 'remove')
      // Has to come before the removal, since it can still refuse.
      needRemovable(name, record)
      kind.remove(record.id)
      events.announce('record.deleted', ownerId, { kind: name, id: record.id })
      return { success: true }
    })
  },
}

/** Who asks, and for which kind of record. A family with routes of its own names its kind. */
export function openEntity(
  { callers, records }: Platform,
  request: EntityRequest,
  name = request.params.name,
) {
  // An unknown kind gets 404 before anybody is asked to sign in.
  const rule = ENTITY_RULES.get(name)
  if (!rule) throw notFound('There is no such kind of record.')
  const caller = callers.need(request)
  const opened = { name, rule, caller, ownerId: ownerFor(rule, caller), kind: records.of(entityKind(name)) }
  if (request.method === 'POST' || request.method === 'PUT') needSpaceFor({ records }, request, opened)
  return opened
}

/** A library is for everybody to use. */
const ofOtherRooms = () =>
  new Refusal(
    403,
    text('This belongs to no room of yours. Colleagues who work in all rooms can change it.'),
    {
      code: 'OTHER_ROOMS',
    },
  )

/**
 * The record that a request names. People who may not see it get the same answer as for a missing
 * one.
 */
export function needEntity(platform: Platform, request: EntityRequest, action: EntityAction, name?: string) {
  const { id } = request.params
  // Checked first, so an address ending in 'undefined' gets 400 whatever its kind and whoever
  // asks.
  if (!isId(id)) throw badRequest('This is not the id of a record.')
  const opened = openEntity(platform, request, name)
  const { rule, caller, kind } = opened
  // The reach is part of the search, so a record out of reach gives null just like one that does
  // not exist.
  const findFor = (wanted: EntityAction) =>
    mayByRole(rule, caller, wanted) ? kind.find({ id, ...reachOf(platform, rule, caller, wanted) }) : null
  const record = findFor(action)
  if (!record) {
    // Somebody who may not even see the record gets 404. If they see it and their role allows the
    // action, only the room stands in the way, as with a cohost who changes a poll of no room:
    // OTHER_ROOMS. Otherwise the role itself forbids it.
    if (action === 'view' || !findFor('view')) throw notFound()
    throw mayByRole(rule, caller, action) ? ofOtherRooms() : forbidden()
  }
  return { ...opened, record }
}

/** The fields of a request, without who owns the record and when it was made. */
export const contentOf = (request: FastifyRequest, stored?: AnyRecord): AnyRecord =>
  withoutOwnership(mergeSpellings(bodyOf(request).sent, stored))
