import { PRODUCT_NAME } from './productBrand'

/** Stands in the tab while nobody knows yet whose page this is; the page shell writes it on room links too. */
export const NEUTRAL_TAB_TITLE = 'Loading…'

// Two hold the title of the tab: the brand of the site, and above it the owners of the pages on screen.
const ownerTitles = new Map<symbol, string>()
let siteTitle: string | null = null
let ownTitle: string | null = null

/** The title without any of them, remembered when the first arrives. */
const rememberOwnTitle = (): string =>
  (ownTitle ??= document.title === NEUTRAL_TAB_TITLE ? PRODUCT_NAME : document.title)

function showTitle(): void {
  const own = rememberOwnTitle()
  document.title = [...ownerTitles.values()].at(-1) ?? siteTitle ?? own
  if (ownerTitles.size === 0 && siteTitle === null) ownTitle = null
}

/** Names the tab after the brand of the site; null gives the title back. */
export function setSiteTitle(title: string | null): void {
  rememberOwnTitle()
  siteTitle = title
  showTitle()
}

/** Adds, changes or (with null) removes one owner's title; the newest owner is shown. */
export function setOwnerTitle(owner: symbol, title: string | null): void {
  rememberOwnTitle()
  if (title === null) ownerTitles.delete(owner)
  else ownerTitles.set(owner, title)
  showTitle()
}
