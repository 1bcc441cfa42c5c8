import type { MfaHelpStatus } from '@protocol/staff'
import { recordKind } from '../../../ground/storage/records'

/** Somebody cannot pass the second factor. Staff check who they are, then clear it or dismiss the request. */
export interface HelpRequest {
  email: string
  phone: string
  status: MfaHelpStatus
  resolvedAt?: string
  /** The recovery that waits for the staff's word. */
  recoveryId?: string
  /** The end of that recovery's waiting period, in milliseconds: until then staff do not see the request. */
  heldUntil?: number
}

export const HELP_REQUESTS = recordKind<HelpRequest>('mfa-help', ['status', 'recoveryId', 'email'])
