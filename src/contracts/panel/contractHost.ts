import { recordOf, textOf } from '@protocol/fields'
import { getBrowserTimeZone } from '@/lib/time/timeZones'

/** The signed-in person as the sender of contracts. */
export interface ContractHost {
  identityKey: string
  email: string
  name: string
  timeZone: string
}

export function contractHostOf(user: unknown, userId: string): ContractHost {
  const { email, name, display_name: displayName } = recordOf(recordOf(user).data ?? user)
  return {
    identityKey: `user:${userId}`,
    email: textOf(email),
    name: textOf(name) || textOf(displayName),
    timeZone: getBrowserTimeZone(),
  }
}
