import { queryOptions, useQuery } from '@tanstack/react-query'
import { requestJson } from '@/lib/api/requestJson'
import { logger } from '@/lib/logging/logger'
import { isGone } from '@/public/model/event-state/eventPageQuery'
import type { RefusalScreenId } from '../refusals/refusalScreens'

/** Asks what became of the registration behind a personal link. Many pages ask; they share one answer. */

interface Registrant {
  name?: string | null
  firstName?: string | null
  lastName?: string | null
}

interface RegistrationLinkMeeting {
  id?: string
  title?: string
  meetingEnded?: boolean
  isLive?: boolean
}

export interface RegistrationLinkReply {
  success?: boolean
  registrant?: Registrant | null
  meeting?: RegistrationLinkMeeting | null
  /** The link is an invited speaker's, and leads onto the stage. */
  isSpeaker?: boolean
  code?: string
  rejected?: boolean
  cancelled?: boolean
  pending?: boolean
  waitlisted?: boolean
  registrationEmailsEnabled?: boolean
}

interface RegistrationLink {
  apiBase: string
  roomId?: string | null
  webinarId?: string | null
  token?: string | null
}

export interface RegistrationLinkParams extends RegistrationLink {
  enabled?: boolean
  refetchOnWindowFocus?: boolean
}

const LOOKUP_TIMEOUT_MS = 5_000
const FRESH_MS = 300_000
/** How soon somebody who waits for approval learns that they are in. */
const REGISTRATION_LINK_POLL_MS = 15_000

const registrationLinkKey = ({ roomId, webinarId, token }: RegistrationLink) =>
  ['registration-link', roomId || '', webinarId || '', token || ''] as const

function askForRegistration(
  { apiBase, roomId, webinarId, token }: RegistrationLink,
  signal: AbortSignal,
): Promise<RegistrationLinkReply> {
  const path = [roomId || webinarId || '', token || ''].map(encodeURIComponent).join('/')
  const query = webinarId ? `?webinarId=${encodeURIComponent(webinarId)}` : ''
  return requestJson<RegistrationLinkReply>(`/auth/registration-by-token/${path}${query}`, {
    base: apiBase,
    token: null,
    signal,
    timeoutMs: LOOKUP_TIMEOUT_MS,
    failsOn: 'status',
    fallbackText: 'Unable to verify this registration link right now.',
  })
}

function registrationLinkOptions({ enabled = true, refetchOnWindowFocus, ...link }: RegistrationLinkParams) {
  return queryOptions({
    queryKey: registrationLinkKey(link),
    enabled: enabled && !!link.token && !!(link.roomId || link.webinarId),
    // If the lookup fails, the page keeps the last answer and stops nobody: the room's door checks
    // again.
    queryFn: ({ signal, client, queryKey }) =>
      askForRegistration(link, signal).catch((error: unknown) => {
        if (!signal.aborted && !isGone(error)) logger.warn('Registration lookup failed:', error)
        return client.getQueryData<RegistrationLinkReply | null>(queryKey) ?? null
      }),
    // Without a network, the first answer is waited for.
    networkMode: 'online',
    retry: false,
    staleTime: FRESH_MS,
    refetchInterval: ({ state }) =>
      state.data?.pending || state.data?.waitlisted ? REGISTRATION_LINK_POLL_MS : false,
    ...(refetchOnWindowFocus === undefined ? {} : { refetchOnWindowFocus }),
  })
}

export const useRegistrationLinkQuery = (params: RegistrationLinkParams) =>
  useQuery(registrationLinkOptions(params))

export function registrantDisplayName(registrant: Registrant | null | undefined): string {
  const { name, firstName, lastName } = registrant ?? {}
  return (name || [firstName, lastName].filter(Boolean).join(' ')).trim()
}

/** The name that somebody registered with; empty while unknown. */
export const useRegistrationLinkName = (params: RegistrationLinkParams): string =>
  registrantDisplayName(useRegistrationLinkQuery(params).data?.registrant)

/** Which screen a registration's answer calls for; empty when it lets its owner in. */
export function registrationLinkRefusal(
  reply: RegistrationLinkReply | null | undefined,
): RefusalScreenId | '' {
  if (reply?.code === 'WEBINAR_CANCELLED') return 'event-cancelled'
  if (reply?.code === 'REGISTRATION_NOT_ON_LIST') return 'link-invalid'
  if (reply?.rejected) return 'not-approved'
  if (reply?.cancelled) return 'registration-cancelled'
  if (reply?.pending) return 'registration-pending'
  return reply?.waitlisted ? 'registration-waitlisted' : ''
}

export interface RegistrationLinkRefusal {
  /** Null while it is being looked up. */
  refusal: RefusalScreenId | '' | null
  registrationEmailsEnabled?: boolean
}

export function useRegistrationLinkRefusal(params: RegistrationLinkParams): RegistrationLinkRefusal {
  const { data, isLoading } = useRegistrationLinkQuery(params)
  return {
    refusal: isLoading ? null : registrationLinkRefusal(data),
    registrationEmailsEnabled: data?.registrationEmailsEnabled,
  }
}
