import type { StudioRole } from '../state/StudioRole'

/** The usual answers to a line's `isShown`. */
export const forPeople = ({ isRecorder }: StudioRole): boolean => !isRecorder
export const forSenders = ({ canPublish }: StudioRole): boolean => canPublish
export const forManagers = ({ canManage }: StudioRole): boolean => canManage
