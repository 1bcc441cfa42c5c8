import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { recordOf, textOf } from '@protocol/fields'
import type { AuditAction } from '@protocol/staff'
import type { Caller } from '../../accounts/users/callers'
import { MB, upTo } from '../../ground/http/bodyLimits'
import { bodyOf, type Fields, queryOf } from '../../ground/http/fields'
import type { Platform } from '../../platform'
import { AUDIT_ENTRIES, type AuditNote } from './auditEntries'
import { needStaff, type StaffRight } from './staffRights'

/** A request of a staff member whose right has been checked. */
export interface StaffCall {
  staff: Caller
  body: Fields
  query: Fields
  /** A `:name` of the path. */
  param: (name: string) => string
}

/**
 * The answer to a change, and its line in the audit log. That is null only if nothing was changed.
 */
export interface StaffChange {
  data?: object
  audit: AuditNote | null
}

interface ChangeRule<Loaded> {
  /** The key in the audit log. */
  action: AuditAction
  right?: StaffRight
  /** For asynchronous work. It runs before the transaction and must change nothing. */
  load?: (call: StaffCall) => Promise<Loaded>
}

interface Options {
  base?: string
  /** The answer's fields are next to `success`, not in `data`. */
  isFlat?: boolean
  /** Runs before each request that is let in, outside its transaction. */
  first?: () => void
}

const STAFF_BASE = '/admin/platform'

/**
 * Adds staff routes. Use only this: it checks the role, and stores each change together with its
 * audit entry.
 */
export function staffRoutes(api: FastifyInstance, platform: Platform, options: Options = {}) {
  const { base = STAFF_BASE, isFlat = false, first } = options
  const { records } = platform
  const answer = (data: object = {}) => (isFlat ? { success: true, ...data } : { success: true, data })

  function admit(request: FastifyRequest, right: StaffRight): StaffCall {
    const staff = needStaff(platform, request, right)
    first?.()
    const param = (name: string) => textOf(recordOf(request.params)[name])
    return { staff, body: bodyOf(request), query: queryOf(request), param }
  }

  return {
    read(path: string, find: (call: StaffCall) => object | Promise<object>, right: StaffRight = 'read') {
      api.get(base + path, async (request, reply) => {
        const call = admit(request, right)
        void reply.header('Cache-Control', 'no-store')
        return answer(await find(call))
      })
    },

    change<Loaded = undefined>(
      method: 'POST' | 'PUT' | 'PATCH' | 'DELETE',
      path: string,
      { action, right = 'write', load }: ChangeRule<Loaded>,
      work: (call: StaffCall, loaded: Loaded) => StaffChange,
    ) {
      const handler = async (request: FastifyRequest) => {
        const call = admit(request, right)
        const loaded = (load && (await load(call))) as Loaded
        const { id, name, email } = call.staff.user
        return records.transaction(() => {
          const { data, audit } = work(call, loaded)
          const actor = { id, name, email }
          if (audit) records.of(AUDIT_ENTRIES).create({ action, ...audit, actor, ip: request.ip })
          return answer(data)
        })
      }
      api.route({ method, url: base + path, handler })
    },

    /** A POST that changes nothing of a customer or of the platform, and writes its own answer. */
    ask(path: string, reply: (call: StaffCall, reply: FastifyReply) => unknown, right: StaffRight = 'read') {
      // Pellix is sent the whole conversation with each question.
      api.post(base + path, upTo(MB), (request, response) => reply(admit(request, right), response))
    },
  }
}

export type StaffRoutes = ReturnType<typeof staffRoutes>

const LARGEST_PAGE = 200

/** The `limit` and `offset` of a request, as a listing of the store. */
export function pageWanted(query: Fields, usualLimit = 50): { limit: number; skip: number } {
  const whole = (name: string, least: number, most: number) => {
    const value = query.number(name)
    return value === null ? null : Math.min(most, Math.max(least, Math.floor(value)))
  }
  return { limit: whole('limit', 1, LARGEST_PAGE) ?? usualLimit, skip: whole('offset', 0, 2 ** 31) ?? 0 }
}
