import { createElement, type ComponentType } from 'react'
import { MAIN_PAGE, PAGE_KEYS, type PageKey } from '@protocol/addressBook'
import { PlaceholderPage } from '@/pages/PlaceholderPage'

/** Pages that stand, by their key. Add a page: one entry here and one folder. */
const BUILT_PAGES: Partial<Record<PageKey, ComponentType>> = {}

const placeholderOf = (key: PageKey): ComponentType => {
  const Placeholder = () => createElement(PlaceholderPage, { name: key })
  return Placeholder
}

export const PAGES = Object.fromEntries(
  PAGE_KEYS.map((key) => [key, BUILT_PAGES[key] ?? placeholderOf(key)]),
) as Record<PageKey, ComponentType>

export const PAGE_REGISTRY = { Pages: PAGES, mainPage: MAIN_PAGE }
