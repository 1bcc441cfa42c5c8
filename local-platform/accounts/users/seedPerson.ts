import type { Platform } from '../../platform'
import { type User, USERS } from './users'

/** Makes people for checks by hand. They share the demo host's password. */
export function seedPerson({ records }: Pick<Platform, 'records'>, hostId: string) {
  const users = records.of(USERS)
  const { passwordHash } = users.need(hostId)
  return (name: string, more: Partial<User> = {}) =>
    users.create({
      name,
      email: `${name.split(' ', 1)[0]?.toLowerCase()}@example.com`,
      passwordHash,
      ownsWorkspace: false,
      ...more,
    })
}
