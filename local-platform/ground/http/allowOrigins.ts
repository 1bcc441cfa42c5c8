import type { FastifyInstance, FastifyRequest } from 'fastify'
import { forbidden } from '../refusal'

/** The desktop shell's pages come from its own scheme when installed, and from the usual port while developed. */
export const DESKTOP_ORIGINS = ['halvo-studio://app', 'http://127.0.0.1:3000']

export const isAllowedOrigin = (origin: string | undefined, host: string | undefined) =>
  origin !== undefined && (DESKTOP_ORIGINS.includes(origin) || origin.replace(/^https?:\/\//, '') === host)

/**
 * Whether a page of another site has sent a form here. That page couldn't read the answer, but the
 * browser would store its cookie. The visitor would then work in a stranger's account without
 * noticing.
 */
const isForeignForm = ({ method, headers }: FastifyRequest) =>
  !['GET', 'HEAD', 'OPTIONS'].includes(method) &&
  headers['sec-fetch-site'] === 'cross-site' &&
  !isAllowedOrigin(headers.origin, headers.host)

/** Lets the desktop shell's pages call the API with their session; pages of other origins read nothing. */
export function allowOrigins(app: FastifyInstance) {
  app.addHook('onRequest', async (request, reply) => {
    if (isForeignForm(request)) throw forbidden()
    const { origin, host } = request.headers
    if (isAllowedOrigin(origin, host)) {
      void reply.headers({
        'Access-Control-Allow-Origin': origin,
        'Access-Control-Allow-Credentials': 'true',
        'Access-Control-Expose-Headers':
          'Retry-After, Date, Content-Disposition, X-Content-Sha256, X-Contract-Source-Pages, X-Contract-Document-Pages',
        Vary: 'Origin',
      })
    }
    if (request.method !== 'OPTIONS') return
    void reply.headers({
      'Access-Control-Allow-Methods': 'GET, HEAD, POST, PUT, PATCH, DELETE',
      'Access-Control-Allow-Headers': allowedHeaders(request.headers['access-control-request-headers']),
      'Access-Control-Max-Age': '600',
    })
    return reply.code(204).send()
  })
}

const ALLOWED_HEADER =
  /^(authorization|content-type|idempotency-key|halvo-token|x-turnstile-[a-z-]+|x-halvo-[a-z-]+|x-contract-[a-z-]+|x-recording-[a-z-]+|x-support-[a-z-]+)$/i

const allowedHeaders = (asked = '') =>
  asked
    .split(',')
    .map((name) => name.trim())
    .filter((name) => ALLOWED_HEADER.test(name))
    .join(', ')
