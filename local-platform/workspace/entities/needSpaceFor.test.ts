import type { AnyRecord } from '@protocol/fields'
import type { FastifyRequest } from 'fastify'
import { expect, it } from 'vitest'
import { MB } from '../../ground/http/bodyLimits'
import type { RecordsOf } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { needSpaceFor } from './needSpaceFor'

it('lets a library grow until it could not be searched in a moment, and again once something is deleted', () => {
  let stored = 40 * MB
  const ground = { records: {} as Platform['records'] }
  const kind = { weigh: () => stored } as unknown as RecordsOf<AnyRecord>
  const add = () => {
    const request = { headers: { 'content-length': String(MB) } } as unknown as FastifyRequest
    needSpaceFor(ground, request, { name: 'element', ownerId: 'hana', kind, rule: { isLibrary: true } })
    stored += MB
  }
  for (let count = 0; count < 10; count += 1) add()
  expect(add).toThrow('too large')
  stored -= 2 * MB
  add()
})
