import type { FastifyReply, FastifyRequest } from 'fastify'
import { readCookie } from '../accounts/sessionCookie'
import type { User } from '../accounts/users'
import { digestOf, newSecret } from '../ground/oneTimeSecrets'
import type { Platform } from '../platform'
import type { Stored } from '../storage/records'

interface RememberedDevice {
  userId: string
  deviceDigest: string
  expiresAt: string
}

const COOKIE = 'halvo_device'
const REMEMBERED_SECONDS = 30 * 86_400

const devicesIn = ({ records }: Pick<Platform, 'records'>) =>
  records.of<RememberedDevice>('remembered-device')

/** Lets this browser skip the second factor for 30 days. Staff prove it every time. */
export function rememberDevice(
  platform: Platform,
  request: FastifyRequest,
  reply: FastifyReply,
  user: Stored<User>,
) {
  if (user.adminRole) return
  // Several people may share a browser: each has an entry of their own under its one secret.
  const secret = readCookie(request, COOKIE) || newSecret()
  const expiresAt = new Date(platform.clock.now() + REMEMBERED_SECONDS * 1000).toISOString()
  devicesIn(platform).create({
    ownerId: user.id,
    userId: user.id,
    deviceDigest: digestOf(secret),
    expiresAt,
  })
  const attributes = `Path=/api; Max-Age=${REMEMBERED_SECONDS}; HttpOnly; SameSite=Lax`
  void reply.header('Set-Cookie', `${COOKIE}=${secret}; ${attributes}`)
}

export function isDeviceRemembered(platform: Platform, request: FastifyRequest, user: Stored<User>): boolean {
  const secret = readCookie(request, COOKIE)
  if (!secret || user.adminRole) return false
  const entries = devicesIn(platform).list({ userId: user.id, deviceDigest: digestOf(secret) })
  return entries.some(({ expiresAt }) => Date.parse(expiresAt) > platform.clock.now())
}

/** After a new password or phone, a browser that somebody else may hold has to prove itself again. */
export function forgetDevices(platform: Pick<Platform, 'records'>, userId: string) {
  for (const { id } of devicesIn(platform).list({ userId })) devicesIn(platform).remove(id)
}
