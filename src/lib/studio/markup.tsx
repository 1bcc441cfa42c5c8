import type { ReactNode } from 'react'

/** A translated sentence with what stands between its `<b>` tags emphasised. Nothing in it is read as HTML. */
export const renderBoldMarkup = (sentence: string): ReactNode[] =>
  sentence
    .split(/<b>(.*?)<\/b>/s)
    .map((part, index) => (index % 2 ? <strong key={index}>{part}</strong> : part))
