/** What a host can do with the people on a registration list, one by one or many at once. */
export const REGISTRANT_ACTIONS = ['approve', 'turn_away', 'remove', 'resend'] as const
export type RegistrantAction = (typeof REGISTRANT_ACTIONS)[number]

/** What became of one person in an operation. */
export interface RegistrantOutcome {
  email: string
  name?: string
  outcome: string
  /** "retrying": the mail is delayed, and the server goes on trying. */
  emailed?: boolean | 'retrying'
  joinUrl?: string
  registrationVersion?: number
  /** Why the person was skipped, or what failed. */
  message?: string
}
