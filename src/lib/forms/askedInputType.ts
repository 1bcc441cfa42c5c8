const INPUT_TYPES = new Map([
  ['phone', 'tel'],
  ...['tel', 'email', 'url', 'number', 'date', 'time'].map((type) => [type, type] as const),
])

/**
 * The `type` of the input for a question that a host has written. Browsers would fill the visitor's password for this
 * site into one of type "password", and one of type "hidden" or "submit" would not be a field at all.
 */
export const askedInputType = (type: string): string => INPUT_TYPES.get(type) ?? 'text'
