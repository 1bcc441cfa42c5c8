/*
 * Reads from a request what a guest can show about themselves, and compares two such sets of
 * proofs by seat or by browser. The same proofs also lead to the person as the door knows them,
 * where the token is tried as a registration first and as a speaker's link second.
 */
import { openRegistrationLink } from '../../events/registrations/personalLinks'
import { openSpeakerLink } from '../../events/speakers/speakers'
import type { Platform } from '../../platform'
import { deviceMarkOf } from '../people/personKey'
import { shortText } from '../socket/roomCaller'
import type { GuestProofs } from './waitingRoom'

/** What a request says about its sender, at the waiting room and at the door alike. */
export const proofsIn = (payload: Record<string, unknown>, accountUserId: string | null): GuestProofs => ({
  email: shortText(payload.odEmail ?? payload.email, 320)
    .trim()
    .toLowerCase(),
  registrationDevice: shortText(payload.registrationDevice, 128),
  registrationToken: shortText(payload.registrationToken, 500),
  accountUserId,
})

/**
 * An empty token or a missing account matches nothing, so two anonymous guests do not share a
 * seat. The email address is left out of the comparison.
 */
export const hasSameSeat = (one: GuestProofs, other: GuestProofs): boolean =>
  (one.registrationToken !== '' && one.registrationToken === other.registrationToken) ||
  (one.accountUserId !== null && one.accountUserId === other.accountUserId)

export const isSameBrowser = (one: GuestProofs, other: GuestProofs): boolean =>
  one.registrationDevice === other.registrationDevice

/** A guest as the door knows people. */
export const personOfGuest = (platform: Platform, participantId: string, proofs: GuestProofs) => ({
  participantId,
  accountUserId: proofs.accountUserId,
  registrationId:
    openRegistrationLink(platform, proofs.registrationToken)?.registration?.id ??
    openSpeakerLink(platform, proofs.registrationToken)?.speaker?.id,
  device: deviceMarkOf(platform, proofs.registrationDevice),
})
