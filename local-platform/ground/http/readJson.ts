import type { FastifyInstance } from 'fastify'
import { findExcess } from '../findExcess'
import { badRequest } from '../refusal'

/** Reads JSON bodies. Pages name that type for every request, also for those without a body. */
export function readJson(app: FastifyInstance) {
  const parse = app.getDefaultJsonParser('error', 'ignore')
  app.removeContentTypeParser('application/json')
  app.addContentTypeParser<string>('application/json', { parseAs: 'string' }, (request, text, done) => {
    if (text.trim() === '') return done(null, undefined)
    void parse(request, text, (error, body: unknown) => {
      if (!error && findExcess(body)) done(badRequest('The request is nested too deeply.'))
      else done(error, body)
    })
  })
}
