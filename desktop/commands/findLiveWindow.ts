/*
 * Picks, among windows that the caller already knows to be live, the one that shows the requested
 * path. Addresses are reduced to path, query and room, then compared rule by rule.
 */
import { parseUrl } from '../policies/addresses'

interface PageAddress {
  path: string
  query: string
  roomId: string | null
}

/**
 * "/demo/" becomes "/demo", while "/" stays "/". An empty `roomId` counts as no room.
 */
function readAddress(address: string): PageAddress | null {
  const url = parseUrl(address)
  if (!url) return null
  return {
    path: url.pathname.replace(/\/+$/, '') || '/',
    query: url.search,
    roomId: url.searchParams.get('roomId') || null,
  }
}

const isSamePathInAnyCase = (a: PageAddress, b: PageAddress) => a.path.toLowerCase() === b.path.toLowerCase()

/** From the surest sign of the same meeting to the weakest. */
const RULES: ((candidate: PageAddress, target: PageAddress) => boolean)[] = [
  (candidate, target) => candidate.path + candidate.query === target.path + target.query,
  (candidate, target) =>
    target.roomId !== null && isSamePathInAnyCase(candidate, target) && candidate.roomId === target.roomId,
  // A studio page without a room may be any room.
  (candidate, target) =>
    target.roomId === null &&
    target.path.toLowerCase() !== '/studio' &&
    candidate.roomId === null &&
    candidate.path === target.path,
]

/** Finds the window with the meeting that somebody wants to open. */
export function findLiveWindow<Window extends { contents: { getURL: () => string } }>(
  candidates: readonly Window[],
  targetPath: unknown,
  appOrigin: string,
): Window | null {
  // Exactly one leading slash is required. Without it, "demo" would run on into the host and give
  // "appdemo".
  if (typeof targetPath !== 'string' || !/^\/(?!\/)/.test(targetPath)) return null
  const target = readAddress(appOrigin + targetPath)
  if (!target) return null
  const pages = candidates.flatMap((window) => {
    const page = readAddress(window.contents.getURL())
    return page ? [{ window, page }] : []
  })
  // Rules form the outer loop, so an exact match in the last window beats a weaker one in the
  // first.
  for (const isMatch of RULES) {
    const match = pages.find(({ page }) => isMatch(page, target))
    if (match) return match.window
  }
  return null
}
