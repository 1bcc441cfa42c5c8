/** Pages may send anything; this is its text, and none is the empty one. */
export const toText = (value: unknown): string => String((value ?? '') as string | number | boolean)
