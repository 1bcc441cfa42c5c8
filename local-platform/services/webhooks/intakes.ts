import { MADE_BY_HAND, recordKind } from '../../ground/storage/records'

/** An address at which another system registers people for a webinar, and reads their personal links. */
export interface Intake {
  webinarId: string
  enabled: boolean
  secretDigest: string
  secretEnding: string
  requestCount: number
  /** Who was given the present secret. Earlier versions did not keep it. */
  createdBy?: string
  /** The key of the request that added it. */
  requestKey?: string
}

export const INTAKES = recordKind<Intake>('inbound-webhook', ['requestKey'], MADE_BY_HAND)
