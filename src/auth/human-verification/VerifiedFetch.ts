/**
 * A fetch that proves a human behind its request. Its attempts go through `fetchImpl`, the page's own fetch unless a
 * caller gives another.
 */
export type VerifiedFetch = (url: string, init?: RequestInit, fetchImpl?: typeof fetch) => Promise<Response>
