import type { Platform } from '../../platform'

/** Proves that a page was let in: as this participant, with this media uid, into this sitting of the room. */
export interface AdmissionGrant {
  id: string
  roomId: string
  participantId: string
  agoraUid: string
  accountUserId: string | null
  /** The sign-in by which the account came; null for guests. */
  signInId?: string | null
  /** How often the sign-in had got a new token by then. */
  signInRenewals?: number
  sittingId: string
  /** The registration whose seat the person has. */
  registrationId: string | null
  /** The room's password at that time, as `passwordMarkOf` returns it. */
  passwordMark?: string
  /** The browser that was let in, as `deviceMarkOf` returns it. Grants from before this was kept have none. */
  device?: string
  /** In a clinic, the appointment by whose link the patient came. */
  appointmentId?: string
  /** Stands for the address to which that link was mailed. */
  invitee?: string
}

type Ground = Pick<Platform, 'seals'>

export const sealGrant = ({ seals }: Ground, grant: AdmissionGrant) => seals.seal('admission', grant)

export const readGrant = ({ seals }: Ground, grant: unknown) => seals.open<AdmissionGrant>('admission', grant)
