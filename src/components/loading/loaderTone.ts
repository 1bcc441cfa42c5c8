export type LoaderTone = 'dark' | 'light'

/** The tone that fits the theme of the page. */
export const getPageTone = (): LoaderTone =>
  document.documentElement.classList.contains('dark') ? 'dark' : 'light'
