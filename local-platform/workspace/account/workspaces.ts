import { recordKind } from '../../ground/storage/records'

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
