import { recordKind } from '../../ground/storage/records'

/** The texts of a workspace, with the most characters that each may have. */
export const WORKSPACE_TEXTS = { companyName: 120, ownerName: 120, phone: 40, locale: 20 }

/** What the owner has said about the workspace. The record's owner is the workspace's, whatever it holds. */
export interface WorkspaceDetails extends Partial<Record<keyof typeof WORKSPACE_TEXTS, string>> {
  contactEmail?: string
  timezone?: string
  /** The zone holds for everybody's new sessions. */
  timezoneShared?: boolean
}

export const WORKSPACES = recordKind<WorkspaceDetails>('workspace', [])
