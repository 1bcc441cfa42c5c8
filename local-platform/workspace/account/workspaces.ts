import { textOf } from '@protocol/fields'
import { USERS } from '../../accounts/users/users'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'

/** The texts of a workspace, with the most characters that each may have. */
export const WORKSPACE_TEXTS = { companyName: 120, ownerName: 120, phone: 40, locale: 20 }

/** The owner's details about their workspace. The record belongs to the owner. */
export interface WorkspaceDetails extends Partial<Record<keyof typeof WORKSPACE_TEXTS, string>> {
  contactEmail?: string
  timezone?: string
  /** Whether the time zone is used for everybody's new sessions. */
  timezoneShared?: boolean
}

export const WORKSPACES = recordKind<WorkspaceDetails>('workspace', [])

/** The company of a workspace, as its owner has entered it there or in their profile. */
export const companyOf = ({ records }: Pick<Platform, 'records'>, ownerId: string): string =>
  records.of(WORKSPACES).find({ ownerId })?.companyName || textOf(records.of(USERS).get(ownerId)?.companyName)
