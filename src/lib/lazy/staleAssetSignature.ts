const ASSET_ADDRESS = /(?:https?:\/\/[^/\s]+)?(\/?[^\s"'()?]*assets\/[^\s"'()?]*\.(?:js|mjs|css))\b/i

/** What browsers and we ourselves say when a file of the build cannot be loaded. */
const PHRASES = [
  /loading chunk [\w-]+ failed/i,
  /failed to fetch dynamically imported module/i,
  /error loading dynamically imported module/i,
  /importing a module script failed/i,
  /This page could not be loaded\. Please reload/i,
  /Unexpected end of script/i,
]

/** A short name for the missing file behind an error message; empty when the message is about something else. */
export function staleAssetSignature(message: unknown): string {
  if (typeof message !== 'string') return ''
  const asset = ASSET_ADDRESS.exec(message)?.[1]
  if (asset) return asset
  for (const phrase of PHRASES) {
    const found = phrase.exec(message)?.[0]
    if (found) return found
  }
  return /ChunkLoadError/i.test(message) ? 'ChunkLoadError' : ''
}
