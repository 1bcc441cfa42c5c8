import type { AnyRecord } from '@protocol/fields'
import { recordKind } from '../../ground/storage/records'
import type { Books } from './ledger'

/** Something about money that staff must look at. */
export interface SystemAlert {
  type: string
  status: 'new' | 'acknowledged' | 'resolved'
  message: string
  data: AnyRecord
  acknowledgedAt?: string
  resolvedAt?: string
  resolutionNotes?: string
}

export const SYSTEM_ALERTS = recordKind<SystemAlert>('system-alert', ['status'])

export const raiseAlert = ({ records }: Books, alert: Pick<SystemAlert, 'type' | 'message' | 'data'>) =>
  records.of(SYSTEM_ALERTS).create({ ...alert, status: 'new' })
