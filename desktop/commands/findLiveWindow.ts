import { parseUrl } from '../policies/addresses'

interface Place {
  path: string
  query: string
  roomId: string | null
}

function readPlace(address: string): Place | null {
  const url = parseUrl(address)
  if (!url) return null
  return {
    path: url.pathname.replace(/\/+$/, '') || '/',
    query: url.search,
    roomId: url.searchParams.get('roomId') || null,
  }
}

const isSamePathInAnyCase = (a: Place, b: Place) => a.path.toLowerCase() === b.path.toLowerCase()

/** From the surest sign of the same meeting to the weakest. */
const RULES: ((candidate: Place, target: Place) => boolean)[] = [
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
  if (typeof targetPath !== 'string' || !/^\/(?!\/)/.test(targetPath)) return null
  const target = readPlace(appOrigin + targetPath)
  if (!target) return null
  const places = candidates.flatMap((window) => {
    const place = readPlace(window.contents.getURL())
    return place ? [{ window, place }] : []
  })
  for (const isMatch of RULES) {
    const match = places.find(({ place }) => isMatch(place, target))
    if (match) return match.window
  }
  return null
}
