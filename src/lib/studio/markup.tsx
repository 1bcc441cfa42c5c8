import type { ReactNode, SyntheticEvent } from 'react'

/** A translated sentence with what stands between its `<b>` tags emphasised. Nothing in it is read as HTML. */
export const renderBoldMarkup = (sentence: string): ReactNode[] =>
  sentence
    .split(/<b>(.*?)<\/b>/s)
    .map((part, index) => (index % 2 ? <strong key={index}>{part}</strong> : part))

/** For the click handler of a backdrop: closes unless the click was on something inside it. Answers whether it did. */
export function closeOnBackdropClick(event: SyntheticEvent, close: () => void): boolean {
  if (event.target !== event.currentTarget) return false
  event.preventDefault()
  close()
  return true
}
