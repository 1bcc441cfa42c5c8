/** The page on which a team invite is accepted. */
export const invitePath = (token: string): string => `/invite/${encodeURIComponent(token)}`
