import type { LiveRoom } from '../rooms/liveRoom'

/** The registration on whose seat somebody was inside before: they come back on it, also when they name none. */
export const formerRegistrationOf = ({ state }: LiveRoom, participantId: string): string | null =>
  Object.entries(state?.seats ?? {}).find(([, { heldBy }]) => heldBy?.includes(participantId))?.[0] ?? null
