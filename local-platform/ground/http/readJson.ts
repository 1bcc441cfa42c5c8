import type { FastifyInstance } from 'fastify'

/** Pages name JSON as the type of every request, also of those without a body. */
export function readJson(app: FastifyInstance) {
  const parse = app.getDefaultJsonParser('error', 'ignore')
  app.removeContentTypeParser('application/json')
  app.addContentTypeParser<string>('application/json', { parseAs: 'string' }, (request, text, done) => {
    if (text.trim() === '') done(null, undefined)
    else void parse(request, text, done)
  })
}
