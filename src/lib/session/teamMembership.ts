/** What the signed-in user is in the account's team. */
export interface TeamMembership {
  readonly userId?: string
  readonly email: string
  readonly accountId?: string
  readonly teamMemberId?: string
  readonly teamRole?: string
  readonly membershipStatus?: string
}

function optionalText(value: unknown): string | undefined {
  return value === null || value === undefined || value === '' ? undefined : String(value)
}

/** Reads a membership from an answer or its `data`; null without an e-mail address. */
export function normalizeTeamMembership(answer: unknown): TeamMembership | null {
  const outer = (answer ?? {}) as Readonly<Record<string, unknown>>
  const record = (outer.data ?? outer) as Readonly<Record<string, unknown>>
  const email = typeof record.email === 'string' ? record.email.trim().toLowerCase() : ''
  if (!email) return null
  return {
    userId: optionalText(record.id || record._id),
    email,
    accountId: optionalText(record.accountId || record.account_id),
    teamMemberId: optionalText(record.teamMemberId || record.team_member_id),
    teamRole: optionalText(record.teamRole || record.team_role),
    membershipStatus: optionalText(record.membershipStatus || record.membership_status),
  }
}
