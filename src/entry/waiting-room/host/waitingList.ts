import type { WaitingGuest } from '@protocol/room/waitingRoom'

/** One waiting guest as the host's screens see it. */
export type WaitingRoomEntry = WaitingGuest

/** The id to admit or deny. */
export const getWaitingEntryId = ({ odId }: Pick<WaitingRoomEntry, 'odId'>): string => String(odId ?? '')

/** Whether a guest still waits for the host, and is not on the way in already. */
export const isWaitingGuestPending = ({ admissionStatus }: Pick<WaitingRoomEntry, 'admissionStatus'>) =>
  admissionStatus !== 'joining'

const TEXTS = ['odId', 'odName', 'odAvatar'] as const
const FLAGS = ['isRegistered', 'isHandoffClaimant', 'requiresHostDecision'] as const

const isSameWaitingEntry = (one: WaitingRoomEntry, other: WaitingRoomEntry): boolean =>
  one.admissionStatus === other.admissionStatus &&
  one.appointmentAt === other.appointmentAt &&
  TEXTS.every((name) => (one[name] ?? '') === (other[name] ?? '')) &&
  FLAGS.every((name) => Boolean(one[name]) === Boolean(other[name]))

export const isSameWaitingList = (
  one: readonly WaitingRoomEntry[],
  other: readonly WaitingRoomEntry[],
): boolean =>
  one.length === other.length &&
  one.every((entry, index) => {
    const counterpart = other[index]
    return counterpart !== undefined && isSameWaitingEntry(entry, counterpart)
  })

/** The prompt over the stage names this many of the waiting guests. */
export const WAITING_GUEST_PROMPT_LIMIT = 3
