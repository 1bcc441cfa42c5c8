import type { FastifyRequest } from 'fastify'
import { isRecord, textOf, type AnyRecord } from '@protocol/fields'
import { badRequest } from '../refusal'
import { mergeSpellings } from '../storage/spellings'

/** A request whose address names one record. */
export type IdRequest = FastifyRequest<{ Params: { id: string } }>

/** The fields of a request, under their camelCase names, read with the type that a route needs. */
export class Fields {
  #all: AnyRecord | undefined
  /** As the request had them, for comparing with a stored record. */
  readonly sent: AnyRecord

  constructor(source: unknown) {
    if (source !== undefined && source !== null && !isRecord(source)) {
      throw badRequest('The request must hold a JSON record.')
    }
    this.sent = source ?? {}
  }

  get all(): AnyRecord {
    return (this.#all ??= mergeSpellings(this.sent))
  }

  /** A text as it was sent, or the empty text. */
  text(name: string): string {
    return textOf(this.all[name])
  }

  needText(name: string, message: string): string {
    const value = this.text(name).trim()
    if (!value) throw badRequest(message)
    return value
  }

  flag(name: string): boolean {
    return this.all[name] === true || this.all[name] === 'true'
  }

  /** A number, also one that was sent as text, or null. */
  number(name: string): number | null {
    const value = this.all[name]
    const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value
    return typeof number === 'number' && Number.isFinite(number) ? number : null
  }
}

export const bodyOf = (request: FastifyRequest) => new Fields(request.body)
export const queryOf = (request: FastifyRequest) => new Fields(request.query)

/** Email addresses are compared without letter case. */
export const normalizeEmail = (value: string) => value.trim().toLowerCase()
