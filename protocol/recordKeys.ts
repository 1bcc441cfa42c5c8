/** How the page and the platform spell the keys of records. Both sides must convert alike, so the rules stand here. */

/** Maps whose keys were typed by people. These keys are never converted. */
const DATA_MAPS: ReadonlySet<string> = new Set([
  'customFields',
  'formData',
  'fieldValues',
  'mergeFields',
  'responseJsonSchema',
])

export const isDataMapKey = (key: string) => DATA_MAPS.has(toCamelCase(key))

const MAX_REMEMBERED = 5000
const LONGEST_REMEMBERED = 64

/** The same few hundred keys are converted for every record. Keys come from outside too, so the memory has bounds. */
function remembering(convert: (key: string) => string) {
  const known = new Map<string, string>()
  return (key: string): string => {
    const remembered = known.get(key)
    if (remembered !== undefined) return remembered
    const converted = convert(key)
    if (known.size >= MAX_REMEMBERED) known.clear()
    if (key.length <= LONGEST_REMEMBERED) known.set(key, converted)
    return converted
  }
}

/** "roomId" becomes "room_id"; a run of capitals is one word ("pollID" becomes "poll_id"). */
export const toSnakeCase = remembering((key) =>
  key
    .replace(/([a-z0-9])([A-Z])/g, '$1_$2')
    .replace(/([A-Z])([A-Z][a-z])/g, '$1_$2')
    .toLowerCase(),
)

/** "room_id" becomes "roomId"; leading underscores stay. */
export const toCamelCase = remembering((key) =>
  key.replace(/(?<=[a-zA-Z0-9])_+([a-zA-Z0-9])/g, (_, after: string) => after.toUpperCase()),
)
