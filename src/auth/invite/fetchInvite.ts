import { isRecord, textOf } from '@protocol/fields'
import { requestReply } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { invitePath } from './invitePath'

/** What the platform tells about a team invite; every field may be missing. */
export interface TeamInviteDetails {
  readonly acceptedAt?: string | number | null
  /** The invite stays open until its second factor is passed, so another sign-in can accept it. */
  readonly reopen?: boolean
  readonly orgName?: string
  readonly inviterName?: string
  readonly role?: string
  /** The role counts in all rooms, also in later ones. */
  readonly allRooms?: boolean
  readonly assignedRooms?: readonly string[]
  readonly email?: string
  readonly customMessage?: string
  readonly canCreateAccount?: boolean
  readonly needsConsent?: boolean
  /** "testers_only", "unavailable", "catcher", or anything else for normal delivery. */
  readonly resetDelivery?: string
}

/** "unreachable": the platform didn't answer, or not about the invite. */
type InviteStatus = 'ready' | 'expired' | 'invalid' | 'accepted' | 'unreachable'

export interface InviteLookup {
  readonly status: InviteStatus
  readonly invite: TeamInviteDetails | null
  readonly message: string
}

/**
 * Whether the sign-up form can accept an invite. An account that a reset email has created hasn't
 * agreed to the terms yet, and only the invite's own page asks for that.
 */
export const isForSignUp = ({ status, invite }: InviteLookup): boolean =>
  status === 'ready' && invite !== null && (invite.canCreateAccount !== false || !invite.needsConsent)

/** What a refusal says about the invite. */
export function readRefusedInvite(status: number, answer: Record<string, unknown>): InviteLookup {
  const message = textOf(answer.message)
  if (answer.code === 'invite_already_accepted') return { status: 'accepted', invite: null, message }
  return {
    status: status === 410 ? 'expired' : 'invalid',
    invite: isRecord(answer.data) ? (answer.data as TeamInviteDetails) : null,
    message: message || text('This invite link is no longer valid.'),
  }
}

/** Looks an invite up. Never rejects: whatever goes wrong is a state of the invite page. */
export async function fetchInvite(token: string, signal?: AbortSignal): Promise<InviteLookup> {
  const call = { token: null, cache: 'no-store', signal } as const
  const reply = await requestReply(invitePath(token), call).catch(() => null)
  if (!reply) {
    const message = text("Couldn't reach the server. Check your connection.")
    return { status: 'unreachable', invite: null, message }
  }
  const answer = reply.body ?? {}
  if (reply.status >= 500 || reply.status === 429) {
    const message =
      textOf(answer.message) || text('Something went wrong on our side. Please try again in a moment.')
    return { status: 'unreachable', invite: null, message }
  }
  if (reply.status >= 300 || answer.success === false) return readRefusedInvite(reply.status, answer)
  const invite = isRecord(answer.data) ? (answer.data as TeamInviteDetails) : null
  return { status: invite?.acceptedAt ? 'accepted' : 'ready', invite, message: '' }
}
