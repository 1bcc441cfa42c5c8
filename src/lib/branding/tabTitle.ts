import { PRODUCT_NAME } from './productBrand'

/** Stands in the tab while nobody knows yet whose page this is; the page shell writes it on room links too. */
export const NEUTRAL_TAB_TITLE = 'Loading…'

// The tab shows the newest owner's title, else the site's brand, else the page's own title.
const ownerTitles = new Map<symbol, string>()
let siteTitle: string | null = null
let ownTitle: string | null = null

/** The page's own title, remembered before an owner or a brand replaces it. */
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
