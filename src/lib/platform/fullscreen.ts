type PrefixedDocument = Document & {
  webkitFullscreenElement?: Element | null
  webkitFullscreenEnabled?: boolean
  webkitExitFullscreen?: () => void
}
type PrefixedElement = Element & { webkitRequestFullscreen?: () => void }

export const getFullscreenElement = (doc: PrefixedDocument): Element | null =>
  doc.fullscreenElement ?? doc.webkitFullscreenElement ?? null

/** Calls whenever something begins or ends to fill the screen, until the answer is called. */
export function followFullscreen(onChange: () => void): () => void {
  const listening = new AbortController()
  for (const name of ['fullscreenchange', 'webkitfullscreenchange'])
    document.addEventListener(name, onChange, listening)
  return () => listening.abort()
}

/** Asks for full screen and says what came of it. Never fails. */
export async function requestElementFullscreen({
  doc,
  element,
}: {
  doc: PrefixedDocument
  element: PrefixedElement
}): Promise<'entered' | 'unsupported' | 'denied'> {
  try {
    if (doc.fullscreenEnabled) await element.requestFullscreen()
    else if (doc.webkitFullscreenEnabled && element.webkitRequestFullscreen) element.webkitRequestFullscreen()
    else return 'unsupported'
    return 'entered'
  } catch {
    return 'denied'
  }
}

/** Leaves full screen. Never fails. */
export async function exitFullscreen(doc: PrefixedDocument): Promise<void> {
  if (doc.fullscreenElement) await doc.exitFullscreen().catch(() => undefined)
  else doc.webkitExitFullscreen?.()
}
