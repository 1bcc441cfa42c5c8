import type { FastifyReply, FastifyRequest } from 'fastify'
import { digestOf, newSecret } from '../../ground/oneTimeSecrets'
import { type Stored, recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { readCookie } from '../users/sessionCookie'
import type { User } from '../users/users'

interface RememberedDevice {
  userId: string
  secretDigest: string
  expiresAt: string
}

const DEVICES = recordKind<RememberedDevice>('remembered-device', ['userId'])

const REMEMBERED_SECONDS = 30 * 86_400

/** Several people may share a browser: each has a cookie of their own. */
const cookieOf = (user: Stored<User>) => `halvo_device_${user.id}`
const devicesIn = ({ records }: Pick<Platform, 'records'>) => records.of(DEVICES)

/** Lets this browser skip the second factor for 30 days. Staff prove it every time. */
export function rememberDevice(platform: Platform, reply: FastifyReply, user: Stored<User>) {
  if (user.adminRole) return
  const nowMs = platform.clock.now()
  const devices = devicesIn(platform)
  for (const { id, expiresAt } of devices.list({ userId: user.id })) {
    if (Date.parse(expiresAt) <= nowMs) devices.remove(id)
  }
  const secret = newSecret()
  devices.create({
    ownerId: user.id,
    userId: user.id,
    secretDigest: digestOf(secret),
    expiresAt: new Date(nowMs + REMEMBERED_SECONDS * 1000).toISOString(),
  })
  const attributes = `Path=/api; Max-Age=${REMEMBERED_SECONDS}; HttpOnly; SameSite=Lax`
  void reply.header('Set-Cookie', `${cookieOf(user)}=${secret}; ${attributes}`)
}

export function isDeviceRemembered(platform: Platform, request: FastifyRequest, user: Stored<User>): boolean {
  const secret = readCookie(request, cookieOf(user))
  if (!secret || user.adminRole) return false
  const device = devicesIn(platform).find({ userId: user.id, secretDigest: digestOf(secret) })
  return device !== null && Date.parse(device.expiresAt) > platform.clock.now()
}

/** After a new password or phone, a browser that somebody else may hold has to prove itself again. */
export function forgetDevices(platform: Pick<Platform, 'records'>, userId: string) {
  for (const { id } of devicesIn(platform).list({ userId })) devicesIn(platform).remove(id)
}
