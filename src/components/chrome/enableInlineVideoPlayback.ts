/*
 * Marks videos as inline in browsers like Safari: first those already in the document, then those
 * in each added subtree, through an observer that stays connected as long as the page lives.
 */
import { isSafariLike } from '@/lib/platform/isSafariLike'

const INLINE_ATTRIBUTES = ['playsinline', 'webkit-playsinline']

function playInline(video: HTMLVideoElement): void {
  // A video with only one of the attributes still gets both.
  if (INLINE_ATTRIBUTES.every((name) => video.hasAttribute(name))) return
  for (const name of INLINE_ATTRIBUTES) video.setAttribute(name, '')
  video.playsInline = true
}

function playAllInline(node: Node): void {
  // Added nodes can be plain text, which has no querySelectorAll. That method finds descendants
  // only, so the node itself is checked separately.
  if (!(node instanceof Element)) return
  if (node instanceof HTMLVideoElement) playInline(node)
  for (const video of node.querySelectorAll('video')) playInline(video)
}

/** Keeps iPhones from opening every video full screen, also those that libraries add. Installed once, at start-up. */
export function enableInlineVideoPlayback(): void {
  if (!isSafariLike()) return
  playAllInline(document.documentElement)
  new MutationObserver((changes) => {
    for (const { addedNodes } of changes) addedNodes.forEach(playAllInline)
  }).observe(document.documentElement, { childList: true, subtree: true })
}
