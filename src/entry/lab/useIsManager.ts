import { useMeetingState } from '@/realtime/room/useMeetingState'

/** Whether this person runs the room: its host or a co-host. */
export const useIsManager = (): boolean =>
  useMeetingState(
    ({ participantId, currentHostId, cohostIds }) =>
      !!participantId && (participantId === currentHostId || cohostIds.includes(participantId)),
  )
