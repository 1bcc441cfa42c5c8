/** How the page and the platform spell the keys of records. Both sides must convert alike, so the rules stand here. */

/** Maps whose keys are data that somebody typed in: they never get a second spelling. */
const DATA_MAPS: ReadonlySet<string> = new Set([
  'customFields',
  'formData',
  'fieldValues',
  'mergeFields',
  'responseJsonSchema',
])

export const isDataMapKey = (key: string) => DATA_MAPS.has(toCamelCase(key))

/** "roomId" becomes "room_id"; a run of capitals is one word ("pollID" becomes "poll_id"). */
export const toSnakeCase = (key: string) =>
  key
    .replace(/([a-z0-9])([A-Z])/g, '$1_$2')
    .replace(/([A-Z])([A-Z][a-z])/g, '$1_$2')
    .toLowerCase()

/** "room_id" becomes "roomId"; leading underscores stay. */
export const toCamelCase = (key: string) =>
  key.replace(/(?<=[a-zA-Z0-9])_+([a-zA-Z0-9])/g, (_, after: string) => after.toUpperCase())
