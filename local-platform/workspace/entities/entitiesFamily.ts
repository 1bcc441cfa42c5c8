import type { AnyRecord } from '@protocol/fields'
import type { FastifyRequest } from 'fastify'
import type { Caller } from '../../accounts/users/callers'
import { bodyOf } from '../../ground/http/fields'
import { isId } from '../../ground/storage/ids'
import type { Stored } from '../../ground/storage/records'
import { badRequest, forbidden, notFound } from '../../ground/refusal'
import { settleBody } from '../../ground/storage/spellings'
import type { Family } from '../../platform'
import { ENTITY_RULES, type EntityRule } from './entityRules'
import { answerQuery } from './answerQuery'

type EntityRequest = FastifyRequest<{ Params: { name: string; id: string } }>

/** Who owns a record and when it was made is the platform's knowledge, whatever a request says. */
const OWN_FIELDS = ['id', 'ownerId', 'createdAt', 'updatedAt', 'createdBy'] as const

/** Stores and gives back the records of all kinds that need nothing more. */
export const entitiesFamily: Family = {
  routes(api, { callers, records, events }) {
    const open = (request: EntityRequest) => {
      const { name } = request.params
      const rule = ENTITY_RULES.get(name)
      if (!rule) throw notFound('There is no such kind of record.')
      const caller = callers.need(request)
      return { name, rule, caller, ownerId: ownerFor(rule, caller), kind: records.of(`entity:${name}`) }
    }
    /** Strangers get the same answer as for a record that does not exist. */
    const find = (request: EntityRequest) => {
      const { id } = request.params
      if (!isId(id)) throw badRequest('This is not the id of a record.')
      const opened = open(request)
      const record = opened.kind.need(id)
      if (!isSeenBy(opened.rule, record, opened.ownerId)) throw notFound()
      return { ...opened, record }
    }
    const findForChange = (request: EntityRequest) => {
      const found = find(request)
      if (found.rule.changedBy === 'platform' || found.record.ownerId !== found.ownerId) throw forbidden()
      return found
    }

    api.get('/entities/:name', (request: EntityRequest) => {
      const { rule, kind, ownerId } = open(request)
      const visible = rule.seenBy === 'everybody' ? kind.list() : kind.list({ ownerId })
      return answerQuery(visible, request.query as AnyRecord)
    })

    api.post('/entities/:name', (request: EntityRequest, reply) => {
      const { name, rule, kind, ownerId, caller } = open(request)
      if (rule.changedBy === 'platform') throw forbidden()
      const record = kind.create({ ...contentOf(request), ownerId, createdBy: caller.user.id })
      events.announce('record.created', ownerId, { kind: name, id: record.id })
      void reply.code(201)
      return record
    })

    api.get('/entities/:name/:id', (request: EntityRequest) => find(request).record)

    api.put('/entities/:name/:id', (request: EntityRequest) => {
      const { name, kind, record, ownerId } = findForChange(request)
      const changed = kind.update(record.id, contentOf(request, record))
      events.announce('record.updated', ownerId, { kind: name, id: record.id })
      return changed
    })

    /** Everybody who sees a record may vote for it, once. */
    api.post('/entities/:name/:id/upvote', (request: EntityRequest) => {
      const { name, rule, kind, record } = find(request)
      if (rule.changedBy === 'platform') throw forbidden()
      const voterId = bodyOf(request).needText('voterId', 'The vote names nobody.')
      const voters = readVoters(record)
      if (voters.includes(voterId)) return record
      const votes = (Number(record.votes) || 0) + 1
      const changed = kind.update(record.id, { votes, upvotedBy: [...voters, voterId] })
      events.announce('record.updated', record.ownerId ?? '', { kind: name, id: record.id })
      return changed
    })

    api.delete('/entities/:name/:id', (request: EntityRequest) => {
      const { name, kind, record, ownerId } = findForChange(request)
      kind.remove(record.id)
      events.announce('record.deleted', ownerId, { kind: name, id: record.id })
      return { success: true }
    })
  },
}

const ownerFor = (rule: EntityRule, { user, accountId }: Caller) =>
  rule.seenBy === 'person' ? user.id : accountId

const isSeenBy = (rule: EntityRule, record: Stored<AnyRecord>, ownerId: string) =>
  rule.seenBy === 'everybody' || record.ownerId === ownerId

const readVoters = ({ upvotedBy }: AnyRecord): string[] =>
  Array.isArray(upvotedBy) ? upvotedBy.map(String) : []

function contentOf(request: FastifyRequest, stored?: AnyRecord): AnyRecord {
  const content = settleBody(bodyOf(request).sent, stored)
  for (const field of OWN_FIELDS) delete content[field]
  return content
}
