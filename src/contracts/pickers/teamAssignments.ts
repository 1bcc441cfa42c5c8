import type { ContractTemplateRole } from '@protocol/contracts/records'

/** By team role id: who signs it, or null for nobody. A role that is not named keeps the template's member. */
export type TeamAssignments = Record<string, string | null>

export type AssignableRole = Pick<ContractTemplateRole, 'roleId' | 'name' | 'kind' | 'memberUserId'>

/** The user who signs a team role; null when it is left out, empty when nobody is chosen yet. */
export function assigneeOf(
  { roleId, memberUserId }: AssignableRole,
  assignments: TeamAssignments,
): string | null {
  return Object.hasOwn(assignments, roleId) ? (assignments[roleId] ?? null) : (memberUserId ?? '')
}
