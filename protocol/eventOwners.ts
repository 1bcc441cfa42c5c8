import { type AnyRecord, firstField } from './fields'

/**
 * Whether somebody may take a planned event from the people who are coming: the workspace's owner, and
 * whoever planned it.
 */
export const ownsEvent = (event: Readonly<AnyRecord>, userId: string): boolean =>
  userId !== '' &&
  [firstField(event, 'ownerId', 'owner_id'), firstField(event, 'createdBy', 'created_by')].includes(userId)
