/*
 * Answers from the flags of a role alone whether a person gets an entry, for lists to pass as
 * `isShown`.
 */
import type { StudioRole } from '../state/StudioRole'

/** The usual answers to a line's `isShown`. */
export const forPeople = ({ isRecorder }: StudioRole): boolean => !isRecorder
export const forSenders = ({ canPublish }: StudioRole): boolean => canPublish
/**
 * Managing isn't enough: the room must be webinar-like too.
 */
export const forStreamers = ({ canManage, isWebinarLike }: StudioRole): boolean => canManage && isWebinarLike
export const forManagers = ({ canManage }: StudioRole): boolean => canManage
export const forDoorkeepers = ({ managesDoor }: StudioRole): boolean => managesDoor
