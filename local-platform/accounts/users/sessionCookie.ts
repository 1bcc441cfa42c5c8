/*
 * Reads, sets and clears the sign-in cookie through plain headers. Its path keeps browsers from
 * sending it with requests outside `/api/auth`.
 */
import type { FastifyReply, FastifyRequest } from 'fastify'

const NAME = 'halvo_session'
const PATH = '/api/auth'

/** The cookie that remembers a sign-in on this browser. No script can read it. */
export const readSessionCookie = (request: FastifyRequest) => readCookie(request, NAME)

export function readCookie(request: FastifyRequest, wanted: string): string {
  const pairs = (request.headers.cookie ?? '').split(';').map((pair) => pair.trim().split('='))
  // A missing cookie gives an empty string, not undefined.
  return pairs.find(([name]) => name === wanted)?.[1] ?? ''
}

export function setSessionCookie(reply: FastifyReply, token: string, expiresAt: string) {
  const maxAge = Math.floor((Date.parse(expiresAt) - Date.now()) / 1000)
  void reply.header('Set-Cookie', `${NAME}=${token}; Path=${PATH}; Max-Age=${maxAge}; HttpOnly; SameSite=Lax`)
}

export function clearSessionCookie(reply: FastifyReply) {
  // Browsers replace a cookie only if name and path match those it was set with.
  void reply.header('Set-Cookie', `${NAME}=; Path=${PATH}; Max-Age=0; HttpOnly; SameSite=Lax`)
}
