import type { StudioEntry } from './StudioEntry'

/**
 * Whether somebody may be a clinic's patient, as everybody is who comes signed out. Patients may use
 * one tablet after the other: it must tell none of them what another has typed.
 */
export const isPatient = ({
  room,
  user,
  isVisitRoom,
}: Pick<StudioEntry, 'room' | 'user' | 'isVisitRoom'>): boolean =>
  user === null && (isVisitRoom || room.record.isOfClinic === true)
