import { asText } from '../socket/seat'
import type { GuestProofs } from './waitingRoom'

/** What a request says about its sender, at the waiting room and at the door alike. */
export const proofsIn = (payload: Record<string, unknown>, accountUserId: string | null): GuestProofs => ({
  email: asText(payload.odEmail ?? payload.email, 320)
    .trim()
    .toLowerCase(),
  registrationDevice: asText(payload.registrationDevice, 128),
  registrationToken: asText(payload.registrationToken, 500),
  accountUserId,
})

export const hasSameSeat = (one: GuestProofs, other: GuestProofs): boolean =>
  (one.registrationToken !== '' && one.registrationToken === other.registrationToken) ||
  (one.accountUserId !== null && one.accountUserId === other.accountUserId)

export const isSameBrowser = (one: GuestProofs, other: GuestProofs): boolean =>
  one.registrationDevice === other.registrationDevice
