import type { StudioEntry } from './StudioEntry'

/**
 * Whether somebody may be a clinic's patient, as everybody is who doesn't run the room. Patients may use
 * one tablet after the other, where the front desk may be signed in: it must tell none of them what
 * another has typed.
 */
export const isPatient = ({ room, isVisitRoom }: Pick<StudioEntry, 'room' | 'isVisitRoom'>): boolean =>
  room.standing === null && (isVisitRoom || room.record.isOfClinic === true)
