import { recordOf } from '@protocol/fields'

/** Whether the person has been told of this failure already. */
export const isReported = (error: unknown): boolean =>
  recordOf(error).reportedToUser === true || recordOf(error).folderCreateReported === true

/** The error, marked so that nobody further up tells of it again. */
export const markReported = (error: unknown): Error =>
  Object.assign(error instanceof Error ? error : new Error(String(error)), { reportedToUser: true })
