import type { FastifyInstance, FastifyRequest } from 'fastify'
import { findExcess } from '../findExcess'
import { badRequest, tooLarge } from '../refusal'
import { readInTurn } from './answerInTurns'

const REFUSALS = {
  too_deep: () => badRequest('The request is nested too deeply.'),
  too_large: tooLarge,
  unreadable: () => badRequest('No field can be called “toString”.'),
}

/** Reads JSON bodies. Pages name that type for every request, also for those without a body. */
export function readJson(app: FastifyInstance) {
  const parse = app.getDefaultJsonParser('error', 'ignore')
  const read = (request: FastifyRequest, text: string) => {
    let outcome: { error: Error | null; body?: unknown } = { error: null }
    // The callback is called synchronously.
    void parse(request, text, (error, body: unknown) => {
      const excess = error ? null : findExcess(body)
      outcome = { error: excess ? REFUSALS[excess]() : error, body }
    })
    return outcome
  }
  app.removeContentTypeParser('application/json')
  app.addContentTypeParser<string>(
    'application/json',
    { parseAs: 'string' },
    async (request: FastifyRequest, text: string) => {
      if (text.trim() === '') return undefined
      const { error, body } = await readInTurn(request, () => read(request, text))
      if (error) throw error
      return body
    },
  )
}
