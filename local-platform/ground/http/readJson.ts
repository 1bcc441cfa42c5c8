import type { FastifyInstance, FastifyRequest } from 'fastify'
import { findExcess } from '../findExcess'
import { badRequest, tooLarge } from '../refusal'
import { readInTurn } from './answerInTurns'

const REFUSALS = {
  too_deep: () => badRequest('The request is nested too deeply.'),
  too_large: tooLarge,
  unreadable: () => badRequest('No field can be called “toString”.'),
}

/** In JSON: a backslash, a character of two halves, or one half alone. */
const ESCAPES = /\\(?:\\|u[dD][89abAB]\w\w\\u[dD][c-fC-F]\w\w|u[dD][89a-fA-F]\w\w)/g
const HALF = String.raw`\ud83d`

/**
 * A text that was cut inside an emoji ends with half a character. Pages can't put it into a link, so
 * they would fail.
 */
const replaceHalves = (json: string) =>
  json.replaceAll(ESCAPES, (escape) => (escape.length === HALF.length ? String.raw`\ufffd` : escape))

/** Reads JSON bodies. Pages name that type for every request, also for those without a body. */
export function readJson(app: FastifyInstance) {
  const parse = app.getDefaultJsonParser('error', 'ignore')
  const read = (request: FastifyRequest, text: string) => {
    let outcome: { error: Error | null; body?: unknown } = { error: null }
    // The callback is called synchronously.
    void parse(request, replaceHalves(text), (error, body: unknown) => {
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
