import type { LiveRoom } from '../rooms/liveRoom'

/**
 * The registration whose seat somebody had before. They get it back even if their page names none.
 */
export const formerRegistrationOf = ({ state }: LiveRoom, participantId: string): string | null =>
  Object.entries(state?.seats ?? {}).find(([, { heldBy }]) => heldBy?.includes(participantId))?.[0] ?? null
