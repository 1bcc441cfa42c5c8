import { useSyncExternalStore } from 'react'

export type LoaderTone = 'dark' | 'light'

/** The tone that fits the theme of the page. */
export const getPageTone = (): LoaderTone =>
  document.documentElement.classList.contains('dark') ? 'dark' : 'light'

function subscribeToTheme(onChange: () => void): () => void {
  const observer = new MutationObserver(onChange)
  observer.observe(document.documentElement, { attributes: true, attributeFilter: ['class'] })
  return () => observer.disconnect()
}

/** The same, followed: a brand that arrives while something loads may turn a dark page light. */
export const usePageTone = (): LoaderTone => useSyncExternalStore(subscribeToTheme, getPageTone)
