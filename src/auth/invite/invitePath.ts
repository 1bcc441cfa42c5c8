/** The path of a team invite: that of its page, and in the API. */
export const invitePath = (token: string): string => `/invite/${encodeURIComponent(token)}`
