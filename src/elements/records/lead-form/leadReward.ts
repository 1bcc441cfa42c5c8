import { recordOf, textOf } from '@protocol/fields'

/** Where a sent form leads. Only those who have sent it learn of it. */
export interface LeadReward {
  downloadUrl: string
  redirectUrl: string
}

/** Reads it from the server's answer to a sent form. */
export function readLeadReward(answer: unknown): LeadReward {
  const { downloadUrl, redirectUrl } = recordOf(answer)
  return { downloadUrl: textOf(downloadUrl), redirectUrl: textOf(redirectUrl) }
}
