/*
 * Catches what routes and hooks throw in Fastify and answers it as JSON with `success: false`.
 * `describe` picks the status, message and details, then the handler logs unexpected server errors
 * and sends the answer.
 */
import type { FastifyError, FastifyInstance } from 'fastify'
import { text } from '@/lib/language/text'
import { Refusal } from '../refusal'
import { maskSecrets } from '../secrets'
import { isDiskFull } from '../storage/database'

/** Turns everything that goes wrong into a status, a sentence for people and a code for the page. */
export function answerErrors(app: FastifyInstance) {
  app.setErrorHandler((error: FastifyError | Refusal, request, reply) => {
    const { status, message, details } = describe(error)
    // A `Refusal` isn't logged, even with a status of 500 or more. A full disk logs only its
    // sentence, without the stack.
    if (status >= 500 && !(error instanceof Refusal)) {
      // The path is masked because invite links contain their secret there.
      const address = String(maskSecrets(request.url.split('?', 1)[0]))
      console.error(`${request.method} ${address} failed:`, isDiskFull(error) ? message : error)
    }
    if (typeof details.retryAfterSeconds === 'number')
      void reply.header('Retry-After', details.retryAfterSeconds)
    // `details` is spread last, so a `message` in it would replace the one before it.
    return reply.code(status).send({ success: false, message, ...details })
  })
}

function describe(error: FastifyError | Refusal): Pick<Refusal, 'status' | 'message' | 'details'> {
  if (error instanceof Refusal) return error
  if (isDiskFull(error)) {
    return {
      status: 507,
      message: text('The disk is full, so nothing was saved.'),
      details: { code: 'DISK_FULL' },
    }
  }
  const status = error.statusCode ?? 500
  if (status === 413) return { status, message: text('This is too large to be sent.'), details: {} }
  if (status === 415) return { status, message: text('The request must be JSON or a form.'), details: {} }
  if (status < 500) return { status, message: `The request cannot be read: ${error.message}`, details: {} }
  // Any other status from 500 up ends here: an error with 503 is answered with 500, and its own
  // text goes only to the log.
  return {
    status: 500,
    message: text('Something went wrong on the platform. Please try again.'),
    details: {},
  }
}
