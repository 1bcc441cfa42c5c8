import { isValidElement, type ReactNode } from 'react'

/** The words of a notice, whatever it is drawn with: two notices are repeats when they say the same. */
export function noticeText(node: ReactNode): string {
  if (typeof node === 'string' || typeof node === 'number') return String(node)
  if (Array.isArray(node)) return node.map(noticeText).join('')
  return isValidElement<{ children?: ReactNode }>(node) ? noticeText(node.props.children) : ''
}
